import { createEmptyAddress } from '../../../maps/address.model';
import { corrected, lineOf, readAddress, typedOver } from './address-rules';

const stored = readAddress({
  address: 'Main St, Nith',
  city: 'Ayr',
  state: 'ON',
  zip: 'N0B 1E0',
  country: 'Canada',
  additionalInfo: 'Red gate',
  latitude: '43.28',
  longitude: '-80.45',
});

describe('an address that is given', () => {
  it('may be a text', () => {
    expect(readAddress('1 Elm, Ayr, ON, N0B, Red gate')).toMatchObject({
      address: '1 Elm',
      city: 'Ayr',
      state: 'ON',
      zip: 'N0B',
      additionalInfo: 'Red gate',
    });
  });

  it.each([
    [stored, 'Main St, Nith, Ayr, ON, N0B 1E0'],
    [{ address: 'Elm', city: 'Ayr', fullAddress: 'Elm, Ayr, Canada' }, 'Elm, Ayr, Canada'],
    [{ address: 'Elm', city: 'Ayr', zip: null }, 'Elm, Ayr'],
    [null, ''],
  ])('is shown in a line: %#', (given, line) => {
    expect(lineOf(readAddress(given))).toBe(line);
  });
});

describe('an address that is changed by hand', () => {
  it.each([
    [{ address: '14 Main St' }, 0],
    [{ zip: '' }, 0],
    [{ additionalInfo: 'Blue gate' }, 43.28],
    [{ city: 'Ayr ' }, 43.28],
  ])('with %j keeps its country, and lies at %d', (change, latitude) => {
    expect(corrected(stored, { ...stored, ...change })).toMatchObject({
      ...change,
      country: 'Canada',
      latitude,
    });
  });

  it.each([
    ['61 lark', '61 lark|||||'],
    ['1 Elm, Ayr, ', '1 Elm|Ayr||||'],
    ['1 Elm, Ayr, Ontario, N0B 1E0', '1 Elm|Ayr|Ontario|N0B 1E0||'],
    ['1 Elm, Ayr, ON N0B 1E0, canada', '1 Elm|Ayr|ON|N0B 1E0||Canada'],
    ['1 Elm, Ayr, ON, Canada', '1 Elm|Ayr|ON|||Canada'],
    ['1 Elm, Ayr, N0B 1E0', '1 Elm|Ayr||N0B 1E0||'],
    ['1 Elm, Troy, New York 12180, by the mill', '1 Elm|Troy|New York|12180|by the mill|'],
    ['Unit 4, 1 Elm, Ayr', 'Unit 4, 1 Elm|Ayr||||'],
    ['12 Elm St, Unit 4, Ayr, ON N0B 1E0', '12 Elm St, Unit 4|Ayr|ON|N0B 1E0||'],
    ['12 Elm St, Rear house, Ayr, ON, N0B', '12 Elm St, Rear house|Ayr|ON|N0B||'],
    ['12 Elm St, Suite 21000, Ayr, ON', '12 Elm St, Suite 21000|Ayr|ON|||'],
    ['12 Elm St, Ayr, ON N0B 1E0, gate code 1234', '12 Elm St|Ayr|ON|N0B 1E0|gate code 1234|'],
    ['12 Elm St, Ayr, Unit 4', '12 Elm St|Ayr|||Unit 4|'],
    ['12 Elm St, Unit 4', '12 Elm St, Unit 4|||||'],
    ['12 Elm St, Ayr, Apt B', '12 Elm St|Ayr|||Apt B|'],
    ['12 Elm St, Unit 4, Ayr ON N0B 1E0', '12 Elm St, Unit 4|Ayr|ON|N0B 1E0||'],
    ['1 Elm, New York NY', '1 Elm|New York|NY|||'],
    ['1 Elm, Austin, TX, USA', '1 Elm|Austin|TX||USA|'],
    ['12 rue Morin, Ste-Adèle, QC J8B 2P7', '12 rue Morin|Ste-Adèle|QC|J8B 2P7||'],
    ['10 Downing St, London SW1A 2AA', '10 Downing St|London||SW1A 2AA||'],
    ['شارع النيل، القاهرة', 'شارع النيل|القاهرة||||'],
  ])('in the line: "%s" is %s', (line, parts) => {
    const typed = typedOver(createEmptyAddress(), line, 'Canada');
    const { address, city, state, zip, additionalInfo, country } = typed;
    expect([address, city, state, zip, additionalInfo, country].join('|')).toBe(parts);
  });

  it("in the line keeps what the line doesn't show, and is itself again when the change is undone", () => {
    expect(typedOver(stored, '2 Main St, Nith, Ayr, ON, N0B 1E0')).toMatchObject({
      address: '2 Main St, Nith',
      city: 'Ayr',
      country: 'Canada',
      additionalInfo: 'Red gate',
      latitude: 0,
    });
    expect(typedOver(stored, lineOf(stored)).latitude).toBe(43.28);
  });
});
