/** "mARIA" becomes "Maria". */
export function capitalize(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1).toLowerCase();
}

/** An Arabic keyboard has digits of its own. */
export const latinDigits = (text: string) =>
  text.replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) % 16));

/** An address in one line. */
export function convertAddress(...parts: (string | null | undefined)[]): string {
  return parts.filter(Boolean).join(', ');
}

/** A page of the web: no script, no file, no other app. */
export const isWebAddress = (address: string) => /^https?:\/\//i.test(address);
