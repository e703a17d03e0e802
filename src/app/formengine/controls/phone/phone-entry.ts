import { latinDigits } from '../../../core/text';
import type { MaskOptions } from '../input/mask-library';
import type { FormattedPhone, PhoneSettings } from './phone-format';
import { splitExtension } from './phone-text';

/** What a phone field holds: a number at home, in the company's masks, or any number, with "+" and its country's code. */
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

/** None while the company has none. */
export const localMask = ({ mask }: PhoneSettings) => (mask.length ? maskOf([...mask]) : null);

/** In a mask a 9 stands for any digit, unless it is escaped. */
export const globalMask = (prefix?: string | null) =>
  maskOf(`${prefix?.replaceAll('9', '\\9') || '+'}*{1,${prefix ? 15 : 18}}[#*{0,9}]`);

// ── reading ──

/** A text with a "#" in place of each word that begins an extension, such as "ext". */
export const markExtension = (text: string) =>
  text.replace(/(?<=\d.*)(?:ext|x|poste|تحويلة)/gi, '#');

/** Digits, with "+" before a country's code and "#" before an extension. */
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

/** No number is shorter; fewer digits are a piece of one. */
const SHORTEST = 7;

/** The whole numbers in a pasted text. */
export function phonesIn(text: string): string[] {
  return text
    .replace(/[,;]\s*(?=#|ext|x|poste|تحويلة)/gi, ' ')
    .split(/[,;،\n]/)
    .map(plainPhone)
    .filter((phone) => splitExtension(phone)[0].replace('+', '').length >= SHORTEST);
}

/** What people dial before a country's code: in North America 011, nearly everywhere else 00. */
const exitCode = ({ prefix }: PhoneSettings) => (prefix === '+1' ? /^(?:00|011)/ : /^00/);

/** Whether the digits typed so far begin a number abroad. */
export const isExitCode = (text: string, settings: PhoneSettings) =>
  plainPhone(text).replace(exitCode(settings), '+') === '+';

/**
 * A whole number for a field. Where the field's mask would cut it short, or read a country into its first digits, it
 * asks for the other mask.
 */
export function entryOf(phone: string, isLocal: boolean, settings: PhoneSettings): PhoneEntry {
  const { prefix, max } = settings;
  let text = plainPhone(phone).replace(exitCode(settings), '+');
  const hasCountry = splitExtension(text)[0].replace(/^0/, '').length > max;
  if (hasCountry && !text.startsWith('+')) text = `+${text}`;
  if (!text.startsWith('+')) return { text, isLocal: true };
  return isLocal && prefix && text.startsWith(prefix)
    ? { text: text.slice(prefix.length), isLocal }
    : { text, isLocal: false };
}

/** A record's number where nobody has said of which kind it is. `written` is how the company shows it. */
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

/** The same digits under the other mask. */
export function switchEntry({ text, isLocal }: PhoneEntry, { prefix }: PhoneSettings): PhoneEntry {
  const plain = plainPhone(text);
  if (isLocal) return { text: plain && plain.replace(/^\+?/, '+'), isLocal: false };
  const national = prefix && plain.startsWith(prefix) ? plain.slice(prefix.length) : plain;
  return { text: national.replace('+', ''), isLocal: true };
}

// ── typing ──

/** What stands before and behind the caret, without the signs that a mask writes. */
export interface PhoneEdit {
  head: string;
  tail: string;
}

const typedOf = (text: string) => text.replace(/[^\d#+]/g, '');

/** Without `typed` it is a deletion, which takes a digit and not the bracket beside it. */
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

/** A number at home that was typed with the country's code in front loses that code once it has too many digits. */
export function dropTypedPrefix(edit: PhoneEdit, { prefix, max }: PhoneSettings): PhoneEdit {
  const code = prefix.replace(/\D/g, '');
  // The mask may have written a beginning of its own, such as "0" or "+1".
  const start = new RegExp(`^(\\+${code}|0)?`).exec(edit.head)![0];
  const head = edit.head.slice(start.length);
  const isTooLong = splitExtension(head + edit.tail)[0].length > max;
  if (!code || !isTooLong || !head.startsWith(code)) return edit;
  return { head: start + head.slice(code.length), tail: edit.tail };
}

/** In front of a country's code, people dial an exit code where they write "+", which stands there already. */
export function dropTypedExit({ head, tail }: PhoneEdit, settings: PhoneSettings): PhoneEdit {
  const digits = head.replace('+', '');
  const abroad = digits.replace(exitCode(settings), '+');
  return { head: abroad === digits ? head : abroad, tail };
}

/** The place in a masked text behind so many of its digits. */
export function caretAfter(text: string, count: number): number {
  let caret = 0;
  while (caret < text.length && typedOf(text.slice(0, caret)).length < count) caret++;
  return caret;
}
