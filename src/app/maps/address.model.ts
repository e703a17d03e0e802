import type { LatLng } from './map-marker';

/** An address as every address input passes it to its form. The position 0, 0 means that there is none. */
export interface AddressInfo {
  /** Street and house number. */
  address: string;
  country: string;
  state: string;
  zip: string;
  city: string;
  /** What the user adds to the address, such as the main intersection. */
  additionalInfo: string;
  fullAddress: string;
  latitude: number;
  longitude: number;
}

export interface AddressComponent {
  long_name: string;
  short_name?: string;
  types: string[];
}

/** A place as the map provider describes it. */
export interface GeocodingResult {
  formatted_address: string;
  geometry: { location: { lat: number | string; lng: number | string } };
  address_components: AddressComponent[];
  place_id?: string;
  types?: string[];
}

/** A place that the map provider suggests for an unfinished text. */
export interface Prediction {
  description: string;
  place_id: string;
  types: string[];
  structured_formatting: { main_text: string; secondary_text?: string };
}

export function createEmptyAddress(): AddressInfo {
  return {
    address: '',
    country: '',
    state: '',
    zip: '',
    city: '',
    additionalInfo: '',
    fullAddress: '',
    latitude: 0,
    longitude: 0,
  };
}

export function positionOf({ geometry: { location } }: GeocodingResult): LatLng {
  return { lat: Number(location.lat) || 0, lng: Number(location.lng) || 0 };
}

export function getFormattedAddress(result: GeocodingResult): AddressInfo {
  const components = result.address_components;
  const ofType = (...wanted: string[]) =>
    components.filter(({ types }) => wanted.some((type) => types.includes(type)));
  const name = (...types: string[]) => ofType(...types).at(-1)?.long_name ?? '';

  // a district stands in for a missing town; otherwise it belongs to the street line
  const city = ofType('locality', 'postal_town').at(-1) ?? ofType('sublocality').at(0);
  const hasRoute = ofType('route').length > 0;
  const street = ofType('street_number', 'establishment', 'route', 'sublocality')
    .filter((component) => component !== city)
    .reduce((line, { long_name, types }) => {
      const separator = hasRoute && types.includes('sublocality') ? ', ' : ' ';
      return line ? line + separator + long_name : long_name;
    }, '');
  const { lat, lng } = positionOf(result);

  return {
    address: [name('subpremise'), street].filter(Boolean).join(' / '),
    country: name('country'),
    state: name('administrative_area_level_1'),
    zip: name('postal_code'),
    city: city?.long_name ?? '',
    additionalInfo: '',
    fullAddress: result.formatted_address,
    latitude: lat,
    longitude: lng,
  };
}
