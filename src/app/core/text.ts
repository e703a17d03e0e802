/** "mARIA" becomes "Maria". */
export function capitalize(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1).toLowerCase();
}

/** An Arabic keyboard has digits of its own. */
export const latinDigits = (text: string) =>
  text.replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) % 16));

/** Without case and accents. */
export const plain = (text: string) =>
  latinDigits(text).normalize('NFD').replace(/\p{M}/gu, '').toLowerCase();

/** Searches as the server does: every word must occur in one of the texts, whatever the case and the accents. */
export function hasAllWords(texts: (string | null | undefined)[], search: string): boolean {
  const held = plain(texts.join(' '));
  return plain(search)
    .split(/\s+/)
    .every((word) => held.includes(word));
}

/** An address in one line. */
export function convertAddress(...parts: (string | null | undefined)[]): string {
  return parts.filter(Boolean).join(', ');
}

/** The address in a record of the server's, such as "lead_address" and "lead_city". Its post code doesn't break. */
export function addressIn(record: Record<string, unknown>, prefix: 'lead' | 'client'): string {
  const part = (name: string) => String(record[`${prefix}_${name}`] ?? '');
  const zip = part('zip').replaceAll(' ', '\u00a0');
  return convertAddress(part('address'), part('city'), part('state'), zip);
}

/** A page of the web: no script, no file, no other app. */
export const isWebAddress = (address: string) => /^https?:\/\//i.test(address);

/** What was typed, as HTML that shows just that. */
export const typedHtml = (text: string): string =>
  text.trim().replaceAll('&', '&amp;').replaceAll('<', '&lt;').replace(/\r?\n/g, '<br>');

/** What names a record, such as its client and its number, as far as it is known. */
export type RecordNames = (string | null | undefined)[];

/** A question below the record that it is about. Each of its names keeps its own direction. */
export function questionAbout(question: string, ...names: RecordNames): string {
  const known = names.filter((name) => name?.trim()).map((name) => `\u2068${name}\u2069`);
  return known.length ? `${known.join(', ')}\n${question}` : question;
}

/** Marks a number or an amount, so that it keeps its order within a text that runs from right to left. */
export const leftToRight = (text: string): string => `\u2066${text}\u2069`;
