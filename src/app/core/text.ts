/** "mARIA" becomes "Maria". */
export function capitalize(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1).toLowerCase();
}

/** An address in one line. */
export function convertAddress(...parts: (string | null | undefined)[]): string {
  return parts.filter(Boolean).join(', ');
}

const localPart = /[^\s<>()[\]\\.,;:@"]+(?:\.[^\s<>()[\]\\.,;:@"]+)*|".+"/;
const domain = /\[\d{1,3}(?:\.\d{1,3}){3}\]|(?:[a-z\d-]+\.)+[a-z]+/;
const email = new RegExp(`^(?:${localPart.source})@(?:${domain.source})$`, 'i');

export const isEmail = (value: unknown) => email.test(String(value));

/** For the id of an element that is made from a name. */
export const removeSpace = (value: unknown) => String(value ?? '').replace(/\s+/g, '');
