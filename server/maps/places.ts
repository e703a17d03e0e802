/** Where a client lives, a lead stands or a task takes place. */
import { type Body, text } from '../core/domain.ts';
import { numberOf } from '../core/fields.ts';

export interface Place {
  address: string;
  city: string;
  state: string;
  zip: string;
  country: string;
  /** How to find it. */
  info: string;
  /** Both 0 without a position. */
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

/** Each call has its own `names` for a place's members. What it didn't send stays as `before`. */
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
