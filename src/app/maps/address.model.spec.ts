/*
 * Checks how a geocoding result becomes an address. The helper builds a result from "types=name"
 * strings, so that each case lists just the components that matter, in the order in which they
 * arrive.
 */
import { getFormattedAddress } from './address.model';

/** Formats an address from components, each given as "types=name". */
function format(...components: string[]) {
  return getFormattedAddress({
    formatted_address: 'All of it',
    geometry: { location: { lat: '44.5', lng: -79 } },
    address_components: components.map((component) => {
      // Several types are split at spaces: "political locality=Ayr" gives the types "political"
      // and "locality".
      const [types, long_name] = component.split('=');
      return { long_name, short_name: 'short', types: types.split(' ') };
    }),
  });
}

describe('the address of a place', () => {
  it('has the long names, and the position in numbers', () => {
    expect(
      format(
        'street_number=12',
        'route=Main St',
        'political locality=Ayr',
        'administrative_area_level_2=Waterloo',
        'administrative_area_level_1=Ontario',
        'country political=Canada',
        'postal_code=N0B 1E0',
      ),
    ).toEqual({
      address: '12 Main St',
      city: 'Ayr',
      state: 'Ontario',
      zip: 'N0B 1E0',
      country: 'Canada',
      additionalInfo: '',
      fullAddress: 'All of it',
      latitude: 44.5,
      longitude: -79,
    });
  });

  // Without a town, the first sublocality becomes the city and leaves the street line, so
  // "Brooklyn" isn't repeated there. With a town it joins the street, after a comma only if there
  // is a route. Of a locality and a postal town, the later component wins.
  it.each([
    [['subpremise=4B', 'street_number=12', 'route=Main St'], '4B / 12 Main St', ''],
    [['street_number=12', 'route=Main St', 'subpremise=4B'], '4B / 12 Main St', ''],
    [['route=Main St', 'sublocality=Nith', 'locality=Ayr'], 'Main St, Nith', 'Ayr'],
    [['establishment=Old Mill', 'sublocality=Nith', 'locality=Ayr'], 'Old Mill Nith', 'Ayr'],
    [['route=Brooklyn Ave', 'sublocality=Brooklyn'], 'Brooklyn Ave', 'Brooklyn'],
    [['sublocality=Brooklyn'], '', 'Brooklyn'],
    [['locality=Alloway', 'postal_town=Ayr'], '', 'Ayr'],
  ])('%j is at "%s" in "%s"', (components, address, city) => {
    expect(format(...components)).toMatchObject({ address, city });
  });
});
