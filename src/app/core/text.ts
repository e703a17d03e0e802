/** Replaces the digits of an Arabic keyboard by Latin ones. */
export const latinDigits = (text: string) =>
  text.replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) % 16));

/** Normalizes a text for a comparison: lower case, Latin digits, no accents, no marks of its direction. */
export const plain = (text: string) =>
  latinDigits(text)
    .normalize('NFD')
    .replace(/[\p{M}\p{Cf}]/gu, '')
    .replace(/[‘’ʼ]/g, "'") // a phone's keyboard curls the apostrophe
    .toLowerCase();

const PHONE_NUMBER = /^[+(]*\d[\d\s().-]*(?:(?:#|x|ext\.?)\s*\d+)?$/;
const PART_OF_NUMBER = /^[+(#]*\d[\d().#-]*$/;
/** The 1 before North American numbers, as a phone's list of calls writes them ("+1 705…"), or a letterhead ("1-705-555-0176"). */
const COUNTRY_CODE =
  /(?:\+1(?=[\s(.-]*\d{3})|(?<!\S)1(?=[\s(.-]*\d{3}[\s).-]*\d{3}[\s.-]*\d{4}(?!\d)))[\s.-]*/g;
/** The country code before other numbers, which records write with a 0 in its place: "+33 6 12 34 56 78" is 0612345678. */
const OTHER_COUNTRY_CODE =
  /\+(?:7|2[07]|3[0-469]|4[013-9]|5[1-8]|6[0-6]|8[1246]|9[0-58]|[2-9]\d\d)(?=[\s(.-]*\d)[\s.-]*/g;
/** A Canadian or British post code without the blank before its last three characters. */
const JOINED_POST_CODE = /^([a-z]{1,2}\d[a-z\d]?)(\d[a-z][a-z\d])$/;
/** The street types whose abbreviations aren't the beginning of the word, as "St" is that of "Street". */
const STREET_TYPES = new Map([
  ['blvd', 'boulevard'],
  ['ct', 'court'],
  ['hwy', 'highway'],
  ['ln', 'lane'],
  ['pkwy', 'parkway'],
  ['rd', 'road'],
]);
/**
 * The state in a whole address: ", ON, L9F 2B2", or ", ON" at the end of one without a post code. It isn't searched, as nearly all
 * clients share it.
 */
const STATE = /,\s*[a-z]{2}(?=,|\s+(?:[a-z]\d|\d{5}))|(?<=,.*),\s*[a-z]{2}\s*$/g;
const digitsOf = (text: string) => text.replace(/\D/g, '');

/** Joins the texts of a record in the form that `searchFor` looks into, in which a phone number has only digits. */
export const searchedText = (...texts: (string | null | undefined)[]): string =>
  texts
    .map((text) => plain(text ?? ''))
    .map((text) => (PHONE_NUMBER.test(text) ? digitsOf(text) : text))
    .join(' ');

/** The spellings in which a word of a search may stand in a record. */
const spellingsOf = (word: string): string[] => [
  word,
  ...(PART_OF_NUMBER.test(word) ? [digitsOf(word)] : []),
  ...(JOINED_POST_CODE.test(word) ? [word.replace(JOINED_POST_CODE, '$1 $2')] : []),
  ...(STREET_TYPES.has(word) ? [STREET_TYPES.get(word)!] : []),
];

/**
 * Makes the test for a record's `searchedText`: every word must occur in it, whatever the case and the accents, and a
 * phone number in whatever form it is written. Undefined for a search without words. The app searches the records on the
 * device with it, and the development server all of them.
 */
export function searchFor(search: string): ((text: string) => boolean) | undefined {
  const words = plain(search)
    .replace(/\bext\.?\s*(?=\d)/g, ' ') // "705-555-0123 ext. 204"
    .replace(COUNTRY_CODE, ' ')
    .replace(OTHER_COUNTRY_CODE, ' ')
    .replace(STATE, ' ')
    .replace(/,|\.(?![^\s,])/g, ' ') // "54 Elm St., Fernhollow", as lists and letters write an address
    .split(/\s+/)
    .filter(Boolean)
    .map(spellingsOf);
  if (!words.length) return undefined;
  return (text) => words.every((spellings) => spellings.some((word) => text.includes(word)));
}

/** Whether a search finds a record with these texts. */
export function hasAllWords(texts: (string | null | undefined)[], search: string): boolean {
  const isFound = searchFor(search);
  return !isFound || isFound(searchedText(...texts));
}

/** Joins the parts of an address in one line. */
export function convertAddress(...parts: (string | null | undefined)[]): string {
  return parts.filter(Boolean).join(', ');
}

/**
 * Reads the address in a server's record, from fields such as "lead_address" and "lead_city". Its post code doesn't
 * break.
 */
export function addressIn(record: Record<string, unknown>, prefix: 'lead' | 'client'): string {
  const part = (name: string) => String(record[`${prefix}_${name}`] ?? '');
  const zip = part('zip').replaceAll(' ', '\u00a0');
  return convertAddress(part('address'), part('city'), part('state'), zip);
}

/** Whether an address is that of a web page, and not of a script, a file or another app. */
export const isWebAddress = (address: string) => /^https?:\/\//i.test(address);

/** Converts typed text into HTML that shows just that text. */
export const typedHtml = (text: string): string =>
  text.trim().replaceAll('&', '&amp;').replaceAll('<', '&lt;').replace(/\r?\n/g, '<br>');

/** Texts that name a record, such as its client and its number, as far as they are known. */
export type RecordNames = (string | null | undefined)[];

/** Puts the names of the record that a question is about above the question. Each name keeps its own text direction. */
export function questionAbout(question: string, ...names: RecordNames): string {
  const known = names.flatMap((name) => (name?.trim() ? [byItsLetters(name)] : []));
  return known.length ? `${known.join(', ')}\n${question}` : question;
}

/** How many names a phone has room for above a question. */
const MOST_NAMES = 12;

/** Shortens a long list of names, such as the lines of an estimate for ninety trees, and adds how many more there are. */
export const briefNames = (names: RecordNames): RecordNames =>
  names.length > MOST_NAMES
    ? [...names.slice(0, MOST_NAMES), `(+${names.length - MOST_NAMES})`]
    : names;

/** Marks a name or an address, so that it runs as its own letters do within a text of another direction. */
export const byItsLetters = (text: string): string => `\u2068${text}\u2069`;

/** Marks a number or an amount, so that it keeps its order within a text that runs from right to left. */
export const leftToRight = (text: string): string => `\u2066${text}\u2069`;

// Part of this file's interface, not used by the app's screens.

/** Capitalizes the first letter only: "mARIA" becomes "Maria". */
export function capitalize(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1).toLowerCase();
}
