/*
 * Turns a client's saved addresses into entries shaped like map predictions, each already carrying
 * its place. All addresses are converted first and then filtered by their finished description, so
 * a search can match the name as well as the address lines.
 */
import { convertAddress, hasAllWords } from '../../../core/text';
import type { GeocodingResult, Prediction } from '../../../maps/address.model';
import type { ClientAddress } from '../../../company/models/client.model';

export interface Suggestion extends Prediction {
  /** The place of a saved address, which needs no lookup when it is picked. */
  result?: GeocodingResult;
}

/** The saved addresses that a search finds by their names or lines. */
export function savedSuggestions(addresses: readonly ClientAddress[], text: string): Suggestion[] {
  return addresses.map(suggestionOf).filter(({ description }) => hasAllWords([description], text));
}

function suggestionOf(saved: ClientAddress): Suggestion {
  const { name, street, city, state, zip, country } = saved;
  // An empty stored address counts as missing too; the composed one leaves out the country.
  const fullAddress = saved.fullAddress || convertAddress(street, city, state, zip);
  // Each key becomes the type of one address component below, and a missing value stays in that
  // list as an empty `long_name`.
  const components = {
    route: street,
    postal_town: city,
    administrative_area_level_1: state,
    postal_code: zip,
    country,
  };
  return {
    description: name ? `${name}: ${fullAddress}` : fullAddress,
    place_id: 'custom',
    types: ['address', 'custom'],
    structured_formatting: name
      ? { main_text: name, secondary_text: fullAddress }
      : { main_text: street || fullAddress, secondary_text: convertAddress(city, state, zip) },
    result: {
      formatted_address: fullAddress,
      geometry: { location: { lat: saved.latitude ?? 0, lng: saved.longitude ?? 0 } },
      address_components: Object.entries(components).map(([type, value]) => ({
        long_name: value ?? '',
        types: [type],
      })),
    },
  };
}
