/** A phone number as records store it, with "#" before an extension. */
export type PhoneInput = string | number | null | undefined;

export function splitExtension(input: PhoneInput): [number: string, extension?: string] {
  const [number, extension] = String(input || '').split('#');
  return [number, extension];
}

export function withExtension(number: string, extension?: string, pretifyExt = true): string {
  return extension === undefined ? number : number + (pretifyExt ? ' ext. ' : '#') + extension;
}

/**
 * The `tel:` and `sms:` links for a number. They contain only digits, as diallers convert letters; a comma is the pause
 * before an extension.
 */
export function phoneLinks(number: string, extension = ''): { call: string; message: string } {
  const digits = (text: string) => text.replace(/\D/g, '');
  const line = (/^\D*\+/.test(number) ? '+' : '') + digits(number);
  const rest = digits(extension);
  return { call: `tel:${line}${rest && `,${rest}`}`, message: `sms:${line}` };
}
