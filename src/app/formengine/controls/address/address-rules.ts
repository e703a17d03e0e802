import { convertAddress, plain } from '../../../core/text';
import { isCountryName } from '../country/countries';
import { type AddressInfo, createEmptyAddress } from '../../../maps/address.model';

/** An address as screens provide it: parts may be missing, and coordinates may be text. */
export type GivenAddress = { [Name in keyof AddressInfo]?: AddressInfo[Name] | string | null };

/** The parts of an address that have a field of their own. */
export type AddressPart = 'address' | 'city' | 'state' | 'zip' | 'additionalInfo';

/** The parts of an address that describe the place. */
const placeParts = ['address', 'city', 'state', 'zip'] as const;

const piecesOf = (text: string) => text.split(/[,،]/).map((piece) => piece.trim());

/** Patterns for address endings written without commas, and their replacements with commas. */
const ENDINGS: [RegExp, string][] = [
  // "Gatineau (Québec) J9H 3L1"
  [/^(\P{Nd}+?)\s*\((\P{Nd}+)\)/u, '$1, $2'],
  // "75002 Paris"
  [/^(\d{4,5}) (\P{Nd}+)$/u, '$2, $1'],
  // "Sydney NSW 2000"
  [/^(.+) ((?:ACT|NSW|NT|QLD|SA|TAS|VIC|WA) \d{4})$/, '$1, $2'],
];
/** Matches a house number that stands alone, such as "45" in "45, rue Principale". */
const HOUSE_NUMBER = /^\p{Nd}+ ?(?:\p{L}|bis|ter)?$/u;

/** Splits a typed or pasted address line into its pieces. */
function typedPieces(line: string): string[] {
  const [number, ...others] = piecesOf(line.replace(/\s+/g, ' ')).filter(Boolean);
  const isStreet = (piece: string) => /\p{Nd}/u.test(piece) && !UNIT.test(piece);
  // behind "Unit 7", "1250 Main Street" is the street itself
  const pieces = others.flatMap((piece, at) =>
    [number, ...others.slice(0, at)].some(isStreet)
      ? piecesOf(ENDINGS.reduce((text, [ending, parts]) => text.replace(ending, parts), piece))
      : piece,
  );
  if (!HOUSE_NUMBER.test(number)) return number ? [number, ...pieces] : [];
  const [street, ...place] = pieces;
  return street ? [`${number}, ${street}`, ...place] : [number];
}

const placeOf = (address: GivenAddress) => placeParts.map((part) => address[part]?.trim());

const fullAddressOf = (address: AddressInfo) =>
  convertAddress(...placeOf(address), address.additionalInfo.trim());

/** Converts the address that a screen provides to a complete record. In a text, the parts are separated by commas. */
export function readAddress(given?: GivenAddress | string | null): AddressInfo {
  if (typeof given === 'string') {
    const [address, city, state, zip, additionalInfo] = piecesOf(given);
    return readAddress({ address, city, state, zip, additionalInfo, fullAddress: given });
  }
  const address = createEmptyAddress();
  for (const name of [...placeParts, 'country', 'additionalInfo', 'fullAddress'] as const) {
    address[name] = String(given?.[name] ?? '');
  }
  const [latitude, longitude] = [Number(given?.latitude), Number(given?.longitude)];
  if (latitude && longitude) Object.assign(address, { latitude, longitude });
  address.fullAddress ||= fullAddressOf(address);
  return address;
}

/** The text that shows an address in one line. */
export function lineOf(address?: GivenAddress | null): string {
  const place = placeOf(address ?? {});
  return place.every(Boolean) ? convertAddress(...place) : (address?.fullAddress ?? '');
}

/** Tells a place from all others. */
export const placeKey = (address: GivenAddress) => String(placeOf(address));

export const isSamePlace = (one: GivenAddress, other: GivenAddress) =>
  placeKey(one) === placeKey(other);

/** Whether two names mean the same state, such as "ON" and "Ontario", or "QC" and "Québec". */
function isSameState(one: string, other: string): boolean {
  const [long, short] = [one, other]
    .map((text) => plain(text.trim()))
    .sort((a, b) => b.length - a.length);
  let place = -1;
  const isInOrder = (letter: string) => (place = long.indexOf(letter, place + 1)) >= 0;
  return long[0] === short[0] && [...short].every(isInOrder);
}

/** The side of the town in a street's name: "w" for "120 King Street West" and for "120 King St W". */
const sideOf = (street: string) =>
  /(?<![\p{L}\p{Nd}])([ns][ew]|[nsewo])(?:orth|ord|outh|ud|ast|st|est|uest)?(?!\p{L})/iu
    .exec(street)?.[1]
    .toLowerCase()
    .replace('o', 'w'); // "Ouest"

/** Whether two streets have the same numbers, or one of them a further one, such as that of a unit. */
function haveSameNumbers(one: string, other: string): boolean {
  const [numbers, others] = [one, other].map((street): string[] => street.match(/\p{Nd}+/gu) ?? []);
  return (
    others.every((number) => numbers.includes(number)) ||
    numbers.every((number) => others.includes(number))
  );
}

/** Whether two streets have the same house number. "5 5th Avenue" and "6 5th Avenue" only share that of the street. */
function isSameHouse(one: string, other: string): boolean {
  const [house, otherHouse] = [one, other].map((street) => /^\s*\p{Nd}\S*/u.exec(street)?.[0]);
  if (!house || !otherHouse) return haveSameNumbers(one, other);
  return (
    haveSameNumbers(house, otherHouse) &&
    haveSameNumbers(one.slice(house.length), other.slice(otherHouse.length))
  );
}

/**
 * Whether an edit makes an address another place: another house, street, city or state. A changed unit, post code or
 * part of the name is only a correction.
 */
export function isElsewhere(
  { address: one, city, state }: Pick<AddressInfo, AddressPart>,
  { address: other, city: otherCity, state: otherState }: AddressInfo,
): boolean {
  const nameOf = (street: string) =>
    street
      .toLowerCase()
      .match(/\p{L}{2,}/gu)
      ?.join(' ') ?? '';
  const [name, otherName] = [nameOf(one), nameOf(other)];
  const hasSameName = name.includes(otherName) || otherName.includes(name);
  const isOnSameSide = new Set([sideOf(one), sideOf(other)].filter(Boolean)).size < 2;
  const cities = [city, otherCity].map((text) => text.trim().toLowerCase()).filter(Boolean);
  const isInState = !state || !otherState || isSameState(state, otherState);
  const isSameStreet = hasSameName && isOnSameSide && new Set(cities).size < 2 && isInState;
  return !isSameStreet || !isSameHouse(one, other);
}

/**
 * An address after the user has edited its parts. Its country stays, and after a mere correction its position too,
 * until a better one is found.
 */
export function corrected(
  original: AddressInfo,
  parts: Pick<AddressInfo, AddressPart>,
): AddressInfo {
  const { latitude, longitude } = isElsewhere(parts, original) ? createEmptyAddress() : original;
  const address = { ...original, ...parts, latitude, longitude };
  return { ...address, fullAddress: fullAddressOf(address) };
}

/**
 * Matches a unit, such as "Unit 1204" or "Apt B", so that it isn't taken for a post code or a city. The word needs a
 * number or letter after it: "Ste-Adèle" is a city.
 */
const UNIT =
  /^(?:#|(?:unit|unité|apt|app|apartment|appartement|suite|ste|bureau|floor|building|bldg|lot|(?:p\.?o\.? )?box|rr|piso|depto|شقة)(?:\s+no)?[\s.#:]*(?:\p{Nd}|(?<!\p{L})\p{L}(?!\p{L})))/iu;
/** Matches a post code, optionally after the state, such as "ON N0B 1E0". */
const REGION = /^(?:(\P{Nd}+)\s+)?(\S*\p{Nd}\S*(?:\s(?:\S*\p{Nd}\S*|\p{Lu}{2}))?)$/u;
/** Matches a state's abbreviation, optionally after the city, such as "Ayr ON". */
const STATE_CODE = /^(?:(\P{Nd}+)\s)?([A-Z]{2}|ACT|NSW|QLD|TAS|VIC)$/u;
/** Length from which a number counts as a post code wherever it stands in the line. */
const CERTAIN_ZIP_LENGTH = 5;

/** Whether a piece of an address can be the name of a city or a state, as it has no number. */
const isName = (piece: string) => !/\p{Nd}/u.test(piece) && !UNIT.test(piece);

/** Index of the piece with the post code, or -1. */
function findZip(pieces: string[]): number {
  const zips = pieces.map(
    (piece, at) => (at && !UNIT.test(piece) && REGION.exec(piece)?.[2]) || '',
  );
  const certain = zips.map((zip) => zip.length >= CERTAIN_ZIP_LENGTH).lastIndexOf(true);
  return certain > 0 ? certain : zips.findIndex((zip, at) => zip && at > 1);
}

/**
 * Index after the last piece of the place in a line without a post code: after the state's code, or else after the last
 * name.
 */
function findEnd(pieces: string[]): number {
  const behindLast = (test: (piece: string, at: number) => boolean) =>
    pieces.map(test).lastIndexOf(true) + 1;
  return (
    behindLast((piece, at) => at > 1 && /^[A-Z]{2}$/.test(piece)) ||
    behindLast((piece, at) => at > 0 && isName(piece)) ||
    pieces.length
  );
}

/**
 * Reads the pieces of an address line from the end, as only the street can contain commas: post code, state, city, and
 * all before them as the street. `rest` is what follows the place.
 */
function readPieces(pieces: string[], knownCity: string) {
  const zipAt = findZip(pieces);
  const end = zipAt > 0 ? zipAt : findEnd(pieces);
  const street = pieces.slice(0, end);
  const rest = pieces.slice(zipAt > 0 ? end + 1 : end);
  const [, region = '', zip = ''] = REGION.exec(pieces[zipAt] ?? '') ?? [];

  const [, city, code] = STATE_CODE.exec(region || (end > 1 ? street[end - 1] : '')) ?? [];
  if (city && (region || isName(street[end - 1]))) {
    return { city, street: region ? street : street.slice(0, -1), state: code, zip, rest };
  }

  const endsInNames = (count: number) =>
    street.length > count && street.slice(-count).every(isName);
  const hasState = !region && endsInNames(2) && street.at(-1) !== knownCity;
  const state = hasState ? street.pop()! : region;
  if (endsInNames(1)) return { city: street.pop()!, street, state, zip, rest };
  // "10 Downing St, London SW1A 2AA" has no state
  const isCity = state.length > 3;
  return { city: isCity ? state : '', street, state: isCity ? '' : state, zip, rest };
}

/** Puts a country that stands before the post code, as in "ON, Canada M5V 3L9", behind it. */
function withCountryLast(pieces: string[], expected: string[]): string[] {
  const [, name, zip] = REGION.exec(pieces.at(-1) ?? '') ?? [];
  const place = pieces.slice(0, name ? -1 : -2);
  const country = name ?? pieces.at(-2) ?? '';
  // "Atlanta, Georgia 30301" names a state
  const isCountry =
    expected.some((known) => known && known.toLowerCase() === country.toLowerCase()) ||
    (isCountryName(country) && place.slice(1).some((piece) => STATE_CODE.test(piece)));
  return zip && isCountry ? [...place, zip, country] : pieces;
}

/**
 * The country at the end of an address line. A country other than the expected ones counts only after a state or post
 * code, as Georgia is a state too.
 */
function countryIn(pieces: string[], expected: string[]): string | undefined {
  const last = pieces.length > 2 ? pieces[pieces.length - 1] : '';
  const known = expected.find((name) => name && name.toLowerCase() === last.toLowerCase());
  if (known || !isCountryName(last)) return known;
  const hasRegion = pieces
    .slice(1, -1)
    .some((piece) => STATE_CODE.test(piece) || REGION.test(piece));
  return hasRegion || pieces.length > 3 ? last : undefined;
}

/**
 * Reads an address line that the user typed or pasted over `original` without picking a suggestion, such as "12 Elm
 * Street, Ayr, ON N0B 1E0, Canada". Every piece ends up in some part.
 */
export function typedOver(original: AddressInfo, line: string, homeCountry = ''): AddressInfo {
  if (line.trim() === lineOf(original)) return { ...original, fullAddress: line.trim() };

  const info = piecesOf(original.additionalInfo);
  const countries = [original.country, homeCountry];
  const typed = typedPieces(line).filter((piece) => !info.includes(piece));
  const pieces = withCountryLast(typed, countries);
  const country = countryIn(pieces, countries);
  if (country) pieces.pop();

  const { street, rest, ...place } = readPieces(pieces, original.city);
  const address = corrected(original, {
    ...place,
    address: convertAddress(...street),
    additionalInfo: convertAddress(original.additionalInfo, ...rest),
  });
  return { ...address, country: country ?? original.country, fullAddress: line.trim() };
}

/** Whether `typedOver` had to guess which piece of the line is the city, the state or the post code. */
export function isGuessed(typed: AddressInfo, original: AddressInfo): boolean {
  return (['city', 'state', 'zip'] as const).some(
    (part) => typed[part] && typed[part] !== original[part],
  );
}
