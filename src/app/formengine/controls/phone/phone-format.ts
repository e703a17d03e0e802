import Inputmask from 'inputmask';
import {
  getCountryCallingCode,
  isSupportedCountry,
  parsePhoneNumberFromString,
  PhoneNumber,
} from 'libphonenumber-js/max';
import { PhoneInput, phoneLinks, splitExtension, withExtension } from './phone-text';

/** The company's settings for phone numbers. */
export interface PhoneSettings {
  /** The company's dial code, such as "+1". */
  prefix: string;
  /** Minimum length of a domestic number. */
  min: number;
  max: number;
  mask: string[];
  /** How a mask is chosen: "1" or "2". With any other value, masks aren't used. */
  format: string;
}

export interface FormattedPhone {
  phone: string;
  isValid: boolean;
}

/** Countries that share a numbering plan, so that numbers of the other count as domestic. */
const neighbours: Record<string, string | undefined> = { CA: 'US', US: 'CA' };

/**
 * Formats a domestic number by the company's masks, others in the international format. An invalid number stays as it
 * is.
 */
export function formatPhone(
  input: PhoneInput,
  region: string,
  settings: PhoneSettings,
  pretifyExt = true,
): FormattedPhone {
  const [text, extension] = splitExtension(input);
  const home = readAtHome(text, region, neighbours[region]);
  const number = home ?? readAbroad(text, region, settings);
  const written = (home && masked(text, home, region, settings)) ?? number?.formatInternational();
  return { phone: withExtension(written ?? text, extension, pretifyExt), isValid: !!number };
}

/** The `tel:` and `sms:` links for a number. A valid number gets its country code, so that it works from anywhere. */
export function linksOfPhone(input: PhoneInput, region: string, settings: PhoneSettings) {
  const [text, extension] = splitExtension(input);
  const number = readAtHome(text, region, neighbours[region]) ?? readAbroad(text, region, settings);
  return phoneLinks(number?.number ?? text, extension ?? number?.ext);
}

/** Whether a number is valid in a region. If the region begins with "int", the number needs "+" and a country code. */
export function isValidPhone(text: string, region: string, companyRegion: string): boolean {
  if (region.startsWith('int')) return !!parse(text)?.isValid();
  return !!readAtHome(text, region, region === companyRegion ? neighbours[region] : undefined);
}

// ── reading ──

function parse(text: string, region = ''): PhoneNumber | undefined {
  return parsePhoneNumberFromString(text, isSupportedCountry(region) ? region : undefined);
}

/**
 * Whether a number is valid in exactly this region. The library assigns shared numbers, such as toll-free ones, to only
 * one country.
 */
function isValidIn(number: PhoneNumber, region = ''): boolean {
  return (
    isSupportedCountry(region) &&
    number.countryCallingCode === getCountryCallingCode(region) &&
    Object.assign(new PhoneNumber(number.number), { country: region }).isValid()
  );
}

function readAtHome(text: string, region: string, neighbour?: string): PhoneNumber | undefined {
  const number = parse(text, region);
  return number && (isValidIn(number, region) || isValidIn(number, neighbour)) ? number : undefined;
}

/** Reads an international number. Its "+" may be missing, as in many stored records. */
function readAbroad(text: string, region: string, { prefix, min, max }: PhoneSettings) {
  if (!region) return undefined;
  const candidates = [text.includes('+') ? text : `+${text}`];
  if (text.length >= min && text.length <= max) candidates.unshift(prefix + text);
  return candidates.map((candidate) => parse(candidate)).find((number) => number?.isValid());
}

// ── masks ──

const digitsOf = (text: string) => text.replace(/\D/g, '');
/** Number of required digits in a mask. What follows "[" is optional. */
const digitCount = (mask: string) => digitsOf(mask.split('[')[0]).length;
const hasTrunkZero = (mask: string) => digitsOf(mask).startsWith('0');

function masked(text: string, number: PhoneNumber, region: string, settings: PhoneSettings) {
  const { prefix } = settings;
  const national = `+${text}`.startsWith(prefix) ? text.slice(prefix.slice(1).length) : text;
  const mask = chooseMask(national, isValidIn(number, region), settings);
  if (!mask) return undefined;
  // a mask cuts off what it has no room for, and that would be somebody else's number
  return [national, number.nationalNumber]
    .map((value) => fillMask(mask, value))
    .find((written) => digitsOf(written).endsWith(number.nationalNumber));
}

/**
 * Fills a mask with digits. Simple masks are filled here, as the library takes milliseconds, too long for the rows of a
 * list.
 */
function fillMask(mask: string, value: string): string {
  const [required] = mask.split('[');
  const isPlain = /^[9 ()./-]*9$/.test(required) && digitCount(mask) === value.length;
  if (!isPlain || /\D/.test(value)) return Inputmask.format(value, { mask, jitMasking: true });
  let place = 0;
  return required.replace(/9/g, () => value[place++]);
}

function chooseMask(
  text: string,
  isOfRegion: boolean,
  { mask: masks, format, prefix, max }: PhoneSettings,
): string | undefined {
  if (format !== '1' && format !== '2') return undefined;
  if (masks.length < 2) return masks[0];
  const { length } = text;
  const startsWithZero = text.startsWith('0');
  if (format === '1') {
    return masks.find((mask) => {
      const count = digitCount(mask.replace(prefix, ''));
      return (
        (isOfRegion && count === length) || (startsWithZero && length > max && count === length - 1)
      );
    });
  }
  if (!isOfRegion) return undefined;
  const fitting = masks.filter(
    (mask) =>
      digitCount(mask) === length || (hasTrunkZero(mask) && digitCount(mask) === length - 1),
  );
  return fitting.find((mask) => hasTrunkZero(mask) === startsWithZero) ?? fitting[0];
}
