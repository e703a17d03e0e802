import { latinDigits } from '../../../core/text';
import type { MaskOptions } from '../input/mask-library';
import type { FormattedPhone, PhoneSettings } from './phone-format';
import { splitExtension } from './phone-text';

/**
 * The content of a phone field: a domestic number in the company's masks, or any number with "+" and a country code.
 */
export interface PhoneEntry {
  text: string;
  isLocal: boolean;
}

// ── masks ──

const maskOf = (mask: string | string[]): MaskOptions => ({
  mask,
  keepStatic: true,
  jitMasking: true,
  placeholder: '',
  definitions: { '#': { validator: '#' }, '*': { validator: '[0-9]' } },
});

/** Matches a mask that begins with a fixed 0, which is dialled only at home. */
const FIXED_ZERO = /^(\D*)0/;

const hasFixedZero = ({ mask }: PhoneSettings) =>
  mask.length > 0 && mask.every((one) => FIXED_ZERO.test(one));

/**
 * The company's phone masks; null if it has none. A 0 with which all begin counts as a digit here, as the mask library would
 * write its own before one that the user types. `lacksZero` tells when to add it.
 */
export const localMask = (settings: PhoneSettings) => {
  const { mask } = settings;
  if (!mask.length) return null;
  return maskOf(mask.map((one) => (hasFixedZero(settings) ? one.replace(FIXED_ZERO, '$19') : one)));
};

/** Whether all masks of the company write its country code, which replaces the 0 of a domestic number. */
const hasFixedCountry = ({ mask }: PhoneSettings) =>
  mask.length > 0 && mask.every((one) => one.startsWith('+'));

/** Whether a domestic number lacks the 0 with which all masks of the company begin. */
export const lacksZero = (number: string, settings: PhoneSettings) =>
  /^[1-9]/.test(number) && hasFixedZero(settings);

/** The mask for international numbers. Each 9 in the prefix is escaped, as it would stand for any digit. */
export const globalMask = (prefix?: string | null) =>
  maskOf(`${prefix?.replaceAll('9', '\\9') || '+'}*{1,${prefix ? 15 : 18}}[#*{0,9}]`);

// ── reading ──

/** Replaces words that begin an extension, such as "ext", by "#". */
export const markExtension = (text: string) =>
  text.replace(/(?<=\d.*)(?:ext|x|poste|تحويلة)/gi, '#');

/** Reduces a phone number to its digits, with "+" before a country code and "#" before an extension. */
export function plainPhone(text: string): string {
  const [number, ...extension] = markExtension(latinDigits(text))
    .replace(/^(\D*\+[\d\s]+)\(0\)/, '$1') // "+44 (0)20": that zero is dialled only at home
    .split(/(?<=\d.*)#/);
  const digits = (part: string) => part.replace(/\D/g, '');
  const rest = digits(extension.join(''));
  return (
    digits(number) && (/^\D*\+/.test(number) ? '+' : '') + digits(number) + (rest && `#${rest}`)
  );
}

/** Whether a number can receive text messages. One with an extension belongs to a switchboard, which receives none. */
export const receivesTexts = (phone: string) => !plainPhone(phone).includes('#');

/** Minimum number of digits in a phone number; fewer are only a part of one. */
const SHORTEST = 7;

/** The complete phone numbers in a pasted text. */
export function phonesIn(text: string): string[] {
  return text
    .replace(/[,;]\s*(?=#|ext|x|poste|تحويلة)/gi, ' ')
    .split(/[,;،\n]/)
    .map(plainPhone)
    .filter((phone) => splitExtension(phone)[0].replace('+', '').length >= SHORTEST);
}

/** Matches the prefix for international calls: 00, and in North America also 011. */
const exitCode = ({ prefix }: PhoneSettings) => (prefix === '+1' ? /^(?:00|011)/ : /^00/);

/** Whether the typed text is exactly the prefix for international calls. */
export const isExitCode = (text: string, settings: PhoneSettings) =>
  plainPhone(text).replace(exitCode(settings), '+') === '+';

/**
 * Removes the company's country code, and adds the 0 that replaces it at home if the masks have a digit for it. North America
 * has no such 0, and a mask such as "+1 (999) 999-9999" writes the country code itself.
 */
function withoutCountry(phone: string, settings: PhoneSettings): string {
  const { prefix, mask } = settings;
  const national = phone.slice(prefix.length);
  const { length } = splitExtension(national)[0];
  const needsZero = (one: string) => {
    const digits = one.split('[')[0].replace(/\D/g, '');
    return digits.startsWith('9') && digits.length === length + 1;
  };
  const hasZero = prefix !== '+1' && mask.length > 0 && mask.every(needsZero);
  return hasZero || lacksZero(national, settings) ? `0${national}` : national;
}

/**
 * Converts a complete phone number to a field's content. It switches to the international mask if the domestic one
 * would cut the number off or misread its country code.
 */
export function entryOf(phone: string, isLocal: boolean, settings: PhoneSettings): PhoneEntry {
  const { prefix, max } = settings;
  let text = plainPhone(phone).replace(exitCode(settings), '+');
  const hasCountry = splitExtension(text)[0].replace(/^0/, '').length > max;
  if (hasCountry && !text.startsWith('+')) text = `+${text}`;
  if (lacksZero(text, settings)) text = `0${text}`;
  const isTooLong = splitExtension(text)[0].length > max;
  if (isTooLong && text.startsWith('0') && hasFixedCountry(settings)) text = text.slice(1);
  if (!text.startsWith('+')) return { text, isLocal: true };
  return isLocal && prefix && text.startsWith(prefix)
    ? { text: withoutCountry(text, settings), isLocal }
    : { text, isLocal: false };
}

/** The field's content for a stored number whose kind isn't known. `written` is the number in the company's format. */
export function storedEntry(
  phone: string,
  written: FormattedPhone,
  settings: PhoneSettings,
): PhoneEntry {
  const { prefix, format } = settings;
  const plain = plainPhone(phone);
  const shown = plainPhone(written.phone);
  const abroad = { text: plain.replace(/^\+?/, '+'), isLocal: false };
  if (!written.isValid) return abroad;
  if (shown.startsWith('+')) return entryOf(shown, format === '1', settings);
  const isStoredWithCountry = abroad.text.startsWith(prefix) && plain[0] !== shown[0];
  return format !== '1' && isStoredWithCountry ? abroad : { text: written.phone, isLocal: true };
}

/** Switches a phone field between the domestic and the international mask, with the same digits. */
export function switchEntry({ text, isLocal }: PhoneEntry, settings: PhoneSettings): PhoneEntry {
  const { prefix } = settings;
  const plain = plainPhone(text);
  if (isLocal) return { text: plain && plain.replace(/^\+?/, '+'), isLocal: false };
  const national = prefix && plain.startsWith(prefix) ? withoutCountry(plain, settings) : plain;
  return { text: national.replace('+', ''), isLocal: true };
}

// ── typing ──

/** The text before and after the caret, without characters that the mask adds. */
export interface PhoneEdit {
  head: string;
  tail: string;
}

const typedOf = (text: string) => text.replace(/[^\d#+]/g, '');

/** Applies an edit to the text of a phone field. Without `typed` it deletes a digit, not the bracket beside it. */
export function editPhone(
  text: string,
  [from, to]: [number, number],
  typed: string,
  isForward: boolean,
): PhoneEdit {
  const [head, tail] = [typedOf(text.slice(0, from)), typedOf(text.slice(to))];
  if (typed || from < to) return { head: head + typedOf(typed), tail };
  return isForward ? { head, tail: tail.slice(1) } : { head: head.slice(0, -1), tail };
}

/**
 * Removes the company's country code from a typed domestic number once the number has too many digits, and a 0 after the country
 * code that the mask has written.
 */
export function dropTypedPrefix(edit: PhoneEdit, { prefix, max }: PhoneSettings): PhoneEdit {
  const code = prefix.replace(/\D/g, '');
  // The mask may have written a beginning of its own, such as "0" or "+1".
  const start = new RegExp(`^(\\+${code}|0)?`).exec(edit.head)![0];
  const head = edit.head.slice(start.length);
  const isTooLong = splitExtension(head + edit.tail)[0].length > max;
  const extra = [code, start.startsWith('+') ? '0' : ''].find((one) => one && head.startsWith(one));
  if (!code || !isTooLong || !extra) return edit;
  return { head: start + head.slice(extra.length), tail: edit.tail };
}

/** Removes a typed prefix for international calls such as "00", as the field shows "+" already. */
export function dropTypedExit({ head, tail }: PhoneEdit, settings: PhoneSettings): PhoneEdit {
  const digits = head.replace('+', '');
  const abroad = digits.replace(exitCode(settings), '+');
  return { head: abroad === digits ? head : abroad, tail };
}

/** The position in a masked text after this number of digits. */
export function caretAfter(text: string, count: number): number {
  let caret = 0;
  while (caret < text.length && typedOf(text.slice(0, caret)).length < count) caret++;
  return caret;
}
