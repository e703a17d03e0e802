/** A number as records hold it: "#" stands before an extension. */
export type PhoneInput = string | number | null | undefined;

export function splitExtension(input: PhoneInput): [number: string, extension?: string] {
  const [number, extension] = String(input || '').split('#');
  return [number, extension];
}

export function withExtension(number: string, extension?: string, pretifyExt = true): string {
  return extension === undefined ? number : number + (pretifyExt ? ' ext. ' : '#') + extension;
}

/** A dialler takes letters for digits, so only digits go into a link. The comma is the pause before an extension. */
export function phoneLinks(number: string, extension = ''): { call: string; message: string } {
  const digits = (text: string) => text.replace(/\D/g, '');
  const line = (/^\D*\+/.test(number) ? '+' : '') + digits(number);
  const rest = digits(extension);
  return { call: `tel:${line}${rest && `,${rest}`}`, message: `sms:${line}` };
}
