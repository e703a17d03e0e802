/** Places: the address and position of a client, a lead or a task. */
import { type Body, text } from '../core/domain.ts';
import { numberOf } from '../core/fields.ts';

export interface Place {
  address: string;
  city: string;
  state: string;
  zip: string;
  country: string;
  /** Further information on how to find the place. */
  info: string;
  /** Latitude; 0 without a position, as is `lng`. */
  lat: number;
  lng: number;
}

export const nowhere: Place = {
  address: '',
  city: '',
  state: '',
  zip: '',
  country: '',
  info: '',
  lat: 0,
  lng: 0,
};

/**
 * Reads a place from a request. Each call has its own `names` for the fields. Those that weren't sent stay as in
 * `before`.
 */
export function sentPlace(
  body: Body,
  names: Partial<Record<keyof Place, string>>,
  before = nowhere,
): Place {
  const place = { ...before };
  for (const [member, name] of Object.entries(names) as [keyof Place, string][]) {
    const value = body[name];
    if (value === undefined) continue;
    if (member !== 'lat' && member !== 'lng') place[member] = text(value).trim();
    else if (value !== null) place[member] = numberOf(value);
  }
  return place;
}

export const fullAddress = ({ address, city, state, zip, country }: Place): string =>
  [address, city, state, zip, country].filter(Boolean).join(', ');
