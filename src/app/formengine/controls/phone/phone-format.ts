import Inputmask from 'inputmask';
import {
  getCountryCallingCode,
  isSupportedCountry,
  parsePhoneNumberFromString,
  PhoneNumber,
} from 'libphonenumber-js/max';
import { PhoneInput, phoneLinks, splitExtension, withExtension } from './phone-text';

/** How a company writes its phone numbers. */
export interface PhoneSettings {
  /** Its dial prefix, such as "+1". */
  prefix: string;
  /** The shortest and the longest number at home. */
  min: number;
  max: number;
  mask: string[];
  /** "1" or "2": the way a mask is chosen. Anything else: no masks. */
  format: string;
}

export interface FormattedPhone {
  phone: string;
  isValid: boolean;
}

/** They dial each other as at home. */
const neighbours: Record<string, string | undefined> = { CA: 'US', US: 'CA' };

/** A number at home by the company's masks, any other in the international form, a wrong one as it came. */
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

/** With its country's code a valid number gets through from anywhere, whatever a mask makes of it. */
export function linksOfPhone(input: PhoneInput, region: string, settings: PhoneSettings) {
  const [text, extension] = splitExtension(input);
  const number = readAtHome(text, region, neighbours[region]) ?? readAbroad(text, region, settings);
  return phoneLinks(number?.number ?? text, extension ?? number?.ext);
}

/** For a region that begins with "int" the number must bring its own "+" and country code. */
export function isValidPhone(text: string, region: string, companyRegion: string): boolean {
  if (region.startsWith('int')) return !!parse(text)?.isValid();
  return !!readAtHome(text, region, region === companyRegion ? neighbours[region] : undefined);
}

// ── reading ──

function parse(text: string, region = ''): PhoneNumber | undefined {
  return parsePhoneNumberFromString(text, isSupportedCountry(region) ? region : undefined);
}

/** By the region's own plan: the library gives numbers that countries share, such as toll-free ones, to one of them. */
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

/** Records often hold foreign numbers without their "+". */
function readAbroad(text: string, region: string, { prefix, min, max }: PhoneSettings) {
  if (!region) return undefined;
  const candidates = [text.includes('+') ? text : `+${text}`];
  if (text.length >= min && text.length <= max) candidates.unshift(prefix + text);
  return candidates.map((candidate) => parse(candidate)).find((number) => number?.isValid());
}

// ── masks ──

const digitsOf = (text: string) => text.replace(/\D/g, '');
/** What follows "[" is optional. */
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

/** The library takes milliseconds for a number, too long for the rows of a list, so a full plain mask is filled here. */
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
