import { convertAddress } from '../../../core/text';
import { type AddressInfo, createEmptyAddress } from '../../../maps/address.model';

/** An address as screens have it: parts may be missing, and a position may be text. */
export type GivenAddress = { [Name in keyof AddressInfo]?: AddressInfo[Name] | string | null };

/** What can be typed, a field each. */
export type AddressPart = 'address' | 'city' | 'state' | 'zip' | 'additionalInfo';

/** The parts that say where it is. */
const placeParts = ['address', 'city', 'state', 'zip'] as const;

const piecesOf = (text: string) => text.split(/[,،]/).map((piece) => piece.trim());

const placeOf = (address: GivenAddress) => placeParts.map((part) => address[part]?.trim());

const fullAddressOf = (address: AddressInfo) =>
  convertAddress(...placeOf(address), address.additionalInfo.trim());

/** A whole record of what a screen gives. A text has its parts between commas. */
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

/** What the one line shows of an address. */
export function lineOf(address?: GivenAddress | null): string {
  const place = placeOf(address ?? {});
  return place.every(Boolean) ? convertAddress(...place) : (address?.fullAddress ?? '');
}

/** An address with parts changed by hand. It stays in its country, but its position holds for the old place only. */
export function corrected(
  original: AddressInfo,
  parts: Pick<AddressInfo, AddressPart>,
): AddressInfo {
  const isSamePlace = String(placeOf(parts)) === String(placeOf(original));
  const address = {
    ...original,
    ...parts,
    latitude: isSamePlace ? original.latitude : 0,
    longitude: isSamePlace ? original.longitude : 0,
  };
  return { ...address, fullAddress: fullAddressOf(address) };
}

/**
 * What the line says when it was typed or pasted over `original`, and no suggestion was picked:
 * "12 Elm Street, Ayr, ON N0B 1E0, Canada". No piece of it is left out.
 */
export function typedOver(original: AddressInfo, line: string, homeCountry = ''): AddressInfo {
  if (line.trim() === lineOf(original)) return { ...original, fullAddress: line.trim() };

  const pieces = piecesOf(line).filter((piece) => piece && piece !== original.additionalInfo);
  const last = pieces.length > 2 ? pieces.at(-1)?.toLowerCase() : undefined;
  const country = [original.country, homeCountry].find((name) => name.toLowerCase() === last);
  if (country) pieces.pop();

  // a street line may have commas of its own: "Unit 4, 12 Elm Street"
  const street = pieces.splice(0, Math.max(1, pieces.indexOf(original.city)));
  while (/^\p{Nd}/u.test(pieces[0] ?? '')) street.push(...pieces.splice(0, 1));

  const [city = '', region = '', ...rest] = pieces;
  const [, state = region, zip = rest.shift() ?? ''] =
    /^(?:(\P{Nd}+)\s+)?(\S*\p{Nd}.*)$/u.exec(region)?.map((found) => found ?? '') ?? [];
  const address = corrected(original, {
    address: convertAddress(...street),
    city,
    state,
    zip,
    additionalInfo: convertAddress(original.additionalInfo, ...rest),
  });
  return { ...address, country: country ?? original.country, fullAddress: line.trim() };
}
