/*
 * Checks how addresses are read, compared and shown, with tables of inputs and expected results. A
 * frozen-in example, `stored`, serves as the original in the tests of edits, and each edit is
 * spread over a copy, so no test changes what the next one sees. Edits of single parts go through
 * `corrected`, whole lines through `typedOver`, which splits the line and then hands the parts to
 * `corrected` as well. Latitude stands for the whole position: 43.28 means that it was kept, 0
 * that it was reset to that of an empty address.
 */
import { createEmptyAddress } from '../../../maps/address.model';
import { corrected, lineOf, readAddress, typedOver } from './address-rules';

/**
 * The coordinates are given as text, and `readAddress` turns them into numbers, which is why the
 * tests below expect 43.28 and not '43.28'. The street contains a comma itself, so a line made
 * from this address has five pieces for four parts.
 */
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
  // `readAddress` assigns the pieces of a text purely by position: street, city, state, post code,
  // additional info. It doesn't look for a post code or a country as `typedOver` does.
  it('may be a text', () => {
    expect(readAddress('1 Elm, Ayr, ON, N0B, Red gate')).toMatchObject({
      address: '1 Elm',
      city: 'Ayr',
      state: 'ON',
      zip: 'N0B',
      additionalInfo: 'Red gate',
    });
  });

  // Only the first row has all four place parts, so its line is built from them, without country
  // and additional info. The others fall back on `fullAddress`: the given one in the second row,
  // and one that `readAddress` has joined from the filled parts in the third.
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
  // The stored street has no number, so adding 14 counts as a further number and not as another
  // house. Post code and additional info aren't compared at all.
  it.each([[{ address: '14 Main St' }], [{ zip: '' }], [{ additionalInfo: 'Blue gate' }]])(
    'with %j keeps its country and its position',
    (change) => {
      // Spreading `change` into the expectation also checks that an emptied part stays empty and
      // doesn't fall back to the stored one.
      expect(corrected(stored, { ...stored, ...change })).toMatchObject({
        ...change,
        country: 'Canada',
        latitude: 43.28,
      });
    },
  );

  // An emptied street matches, since every name contains the empty text. "Ontario" has the letters
  // of "ON" in order, but "OH" and "ON" differ in their second letter.
  it.each([
    [{ address: '300 Station Road' }, 0],
    [{ address: `Unit 7, ${stored.address}` }, 43.28],
    [{ address: '' }, 43.28],
    [{ state: 'Ontario' }, 43.28],
    [{ state: 'OH' }, 0],
  ])('with %j it lies at %d', (change, latitude) =>
    expect(corrected(stored, { ...stored, ...change }).latitude).toBe(latitude),
  );

  // A side of town counts only if both streets name one, so adding "E" to "120 King St" keeps the
  // position, while W to E loses it. House numbers are compared apart from the rest: taken
  // together, the numbers 5 and 5 of "5 5th Ave" would all be found in "6 5th Ave". A further
  // number is accepted in either place, as in "7-1250" or "Lot 9".
  it.each([
    ['120 King St W', '120 King Street West', 43.28],
    ['120 King St W', '120 King St E', 0],
    ['120 King St W', '120 King Street East', 0],
    ['120 boul. René-Lévesque O', '120 boul. René-Lévesque Est', 0],
    ['1600 Peachtree St NE', '1600 Peachtree St NW', 0],
    ['120 King St', '120 King St E', 43.28],
    ['5 5th Ave', '6 5th Ave', 0],
    ['5 5th Ave', '5 6th Ave', 0],
    ['1250 Main St', '7-1250 Main St', 43.28],
    ['12 Quarry Lane', '12 Quarry Lane, Lot 9', 43.28],
  ])('from %s to %s lies at %d', (address, now, latitude) =>
    expect(corrected({ ...stored, address }, { ...stored, address: now }).latitude).toBe(latitude),
  );

  // The second column lists street, city, state, post code, additional info and country, separated
  // by bars. Similar rows differ in one deciding detail. "USA 78701" is split into country and
  // post code because "TX" stands before it, whereas "Georgia 30309" follows only a city and stays
  // a state. In "ON N0B 1E0, gate code 1234" the post code has at least five characters and so
  // wins over the later 1234. "London SW1A 2AA" gives a city, as "London" is longer than three
  // letters, but "ON N0B 1E0" straight after the street gives a state.
  it.each([
    ['61 lark', '61 lark|||||'],
    ['1 Elm, Ayr, ', '1 Elm|Ayr||||'],
    ['1 Elm, Ayr, Ontario, N0B 1E0', '1 Elm|Ayr|Ontario|N0B 1E0||'],
    ['1 Elm, Ayr, ON N0B 1E0, canada', '1 Elm|Ayr|ON|N0B 1E0||Canada'],
    ['1 Elm, Ayr, ON, Canada', '1 Elm|Ayr|ON|||Canada'],
    ['1 Elm, Ayr, N0B 1E0', '1 Elm|Ayr||N0B 1E0||'],
    ['1 Elm, Ayr, ON, Canada N0B 1E0', '1 Elm|Ayr|ON|N0B 1E0||Canada'],
    ['1 Elm, Ayr, ON, Canada, N0B 1E0', '1 Elm|Ayr|ON|N0B 1E0||Canada'],
    ['1 Elm, Ayr, Canada N0B 1E0', '1 Elm|Ayr||N0B 1E0||Canada'],
    ['1 Elm, Austin, TX, USA 78701', '1 Elm|Austin|TX|78701||USA'],
    ['1 Elm, Atlanta, Georgia 30309', '1 Elm|Atlanta|Georgia|30309||'],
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
    ['1 Elm, Austin, TX, USA', '1 Elm|Austin|TX|||USA'],
    ['12 rue Morin, Ste-Adèle, QC J8B 2P7', '12 rue Morin|Ste-Adèle|QC|J8B 2P7||'],
    ['10 Downing St, London SW1A 2AA', '10 Downing St|London||SW1A 2AA||'],
    ['شارع النيل، القاهرة', 'شارع النيل|القاهرة||||'],
    [
      '45, rue Principale, Gatineau (Québec) J9H 3L1',
      '45, rue Principale|Gatineau|Québec|J9H 3L1||',
    ],
    ['45, rue Principale, Gatineau (Québec)', '45, rue Principale|Gatineau|Québec|||'],
    [
      '1250 boul. René-Lévesque O, Montréal, QC H3B 4W8',
      '1250 boul. René-Lévesque O|Montréal|QC|H3B 4W8||',
    ],
    [
      '4521 rue Saint-Denis, app. 3, Montréal (QC) H2J 2L4',
      '4521 rue Saint-Denis, app. 3|Montréal|QC|H2J 2L4||',
    ],
    ['12 bis, rue de la Paix, 75002 Paris, France', '12 bis, rue de la Paix|Paris||75002||France'],
    [
      'Unit 7, 61 Larkspur Crescent, Fernhollow, ON L9F 1B9',
      'Unit 7, 61 Larkspur Crescent|Fernhollow|ON|L9F 1B9||',
    ],
    ['Unit 7, 1250 Main Street, Ayr, ON N0B 1E0', 'Unit 7, 1250 Main Street|Ayr|ON|N0B 1E0||'],
    ['Unit 7, 1250 Main Street, Ayr, ON', 'Unit 7, 1250 Main Street|Ayr|ON|||'],
    ['7-61 Larkspur Crescent, Fernhollow, ON', '7-61 Larkspur Crescent|Fernhollow|ON|||'],
    ['#7 61 Larkspur Cres, Fernhollow, Ontario', '#7 61 Larkspur Cres|Fernhollow|Ontario|||'],
    ['Suite 200, 1 Elm St, Ayr, ON N0B1E0', 'Suite 200, 1 Elm St|Ayr|ON|N0B1E0||'],
    ['1 Elm St Ayr, ON N0B 1E0', '1 Elm St Ayr||ON|N0B 1E0||'],
    [
      '742 Evergreen Terrace, Springfield, IL 62704, USA',
      '742 Evergreen Terrace|Springfield|IL|62704||USA',
    ],
    [
      '742 Evergreen Terrace, Springfield, IL 62704-1234',
      '742 Evergreen Terrace|Springfield|IL|62704-1234||',
    ],
    ['1600 Peachtree St NE, Atlanta, Georgia', '1600 Peachtree St NE|Atlanta|Georgia|||'],
    [
      '1600 Peachtree St NE, Atlanta, Georgia 30309, United States',
      '1600 Peachtree St NE|Atlanta|Georgia|30309||United States',
    ],
    ['221B Baker Street, London NW1 6XE, UK', '221B Baker Street|London||NW1 6XE||UK'],
    ['10 Downing Street, London, SW1A 2AA, England', '10 Downing Street|London||SW1A 2AA||England'],
    ['RR 2, Ayr, ON N0B 1E0', 'RR 2|Ayr|ON|N0B 1E0||'],
    ['PO Box 12, Ayr, ON N0B 1E0', 'PO Box 12|Ayr|ON|N0B 1E0||'],
    ['Lot 4, Concession Road 7, Ayr, ON', 'Lot 4, Concession Road 7|Ayr|ON|||'],
    ['1234 County Road 7, Ayr, ON', '1234 County Road 7|Ayr|ON|||'],
    ['Calle Mayor 5, 28013 Madrid, España', 'Calle Mayor 5|Madrid||28013||España'],
    [
      'Av. Insurgentes Sur 300, Ciudad de México, CDMX 06700, México',
      'Av. Insurgentes Sur 300|Ciudad de México|CDMX|06700||México',
    ],
    ['Hauptstraße 5, 10115 Berlin', 'Hauptstraße 5|Berlin||10115||'],
    ['5 George St, Sydney NSW 2000, Australia', '5 George St|Sydney|NSW|2000||Australia'],
    ['12 Elm St., Ayr ON, N0B 1E0', '12 Elm St.|Ayr|ON|N0B 1E0||'],
    ['12 Elm St, AYR, ONTARIO, N0B 1E0', '12 Elm St|AYR|ONTARIO|N0B 1E0||'],
    ['12 elm st, ayr, on n0b 1e0', '12 elm st|ayr|on|n0b 1e0||'],
    ['12 Elm St, Ayr, Ont.', '12 Elm St|Ayr|Ont.|||'],
    ['12 Elm St, St. Jacobs, ON N0B 2N0', '12 Elm St|St. Jacobs|ON|N0B 2N0||'],
    ['12 Elm St (rear), Ayr, ON', '12 Elm St (rear)|Ayr|ON|||'],
    ['The Old Mill, 5 Water St, Elora, ON N0B 1S0', 'The Old Mill, 5 Water St|Elora|ON|N0B 1S0||'],
    ['300 Station Road, Fernhollow, ON, L9F 1C1', '300 Station Road|Fernhollow|ON|L9F 1C1||'],
    ['300 Station Road, Fernhollow', '300 Station Road|Fernhollow||||'],
    ['300 Station Road', '300 Station Road|||||'],
    ['300 Station Road, L9F 1C1', '300 Station Road|||L9F 1C1||'],
    ['Corner of King and Queen, Ayr, ON', 'Corner of King and Queen|Ayr|ON|||'],
    [
      '61 Larkspur Crescent, Fernhollow, ON L9F 1B9, gate code 4711, Canada',
      '61 Larkspur Crescent|Fernhollow|ON|L9F 1B9|gate code 4711|Canada',
    ],
    ['١٢ شارع النيل، القاهرة، مصر', '١٢ شارع النيل|القاهرة|مصر|||'],
    ['12 Elm St, Ayr, ON  N0B 1E0 ', '12 Elm St|Ayr|ON|N0B 1E0||'],
  ])('in the line: "%s" is %s', (line, parts) => {
    // 'Canada' is only a country to recognize: "canada" comes back in this spelling, but a line
    // without a country leaves the part empty.
    const typed = typedOver(createEmptyAddress(), line, 'Canada');
    const { address, city, state, zip, additionalInfo, country } = typed;
    expect([address, city, state, zip, additionalInfo, country].join('|')).toBe(parts);
  });

  it("in the line keeps what the line doesn't show, and is itself again when the change is undone", () => {
    // The line names neither country nor additional info, so both come from `stored`. Read from
    // the end, "N0B 1E0", "ON" and "Ayr" are taken off, and what remains, comma included, is the
    // street.
    expect(typedOver(stored, '2 Main St, Nith, Ayr, ON, N0B 1E0')).toMatchObject({
      address: '2 Main St, Nith',
      city: 'Ayr',
      country: 'Canada',
      additionalInfo: 'Red gate',
      latitude: 43.28,
    });
    // A line equal to the one shown for the original returns before any splitting, so its parts
    // can't be read differently.
    expect(typedOver(stored, lineOf(stored)).latitude).toBe(43.28);
  });
});
