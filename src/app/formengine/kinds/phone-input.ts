import metadata from 'libphonenumber-js/max/metadata';
import { latinDigits } from '../../core/text';

export interface Country {
  code: string;
  name: string;
  dial_code: string;
}

/** The countries of each calling code, the main one first. */
const countriesByCode: Record<string, string[]> = metadata.country_calling_codes;

/** All countries, by their names in a language. */
export function listCountries(language: string): Country[] {
  const names = new Intl.DisplayNames(language, { type: 'region' });
  return Object.entries(countriesByCode)
    .flatMap(([digits, codes]) =>
      codes.map((code) => ({ code, name: names.of(code) ?? code, dial_code: '+' + digits })),
    )
    .sort((a, b) => a.name.localeCompare(b.name, language));
}

/**
 * What is kept of a text typed for a phone number: up to 15 digits, then "#" and an extension of up to 9. A calling
 * code in front chooses the country and leaves the text; until it is whole, it stays there with its "+".
 */
export function readPhone(text: string, country: string): { number: string; country: string } {
  const latin = latinDigits(text);
  const [main, ...tail] = latin.replace(/[^\d#]/g, '').split('#');
  let digits = main;
  if (/^\D*\+/.test(latin)) {
    const code = [1, 2, 3].map((end) => main.slice(0, end)).find((code) => countriesByCode[code]);
    if (!code) return { number: '+' + main.slice(0, 3), country };
    if (!countriesByCode[code].includes(country)) country = countriesByCode[code][0];
    digits = main.slice(code.length);
  }
  const extension = digits && tail.length ? '#' + tail.join('').slice(0, 9) : '';
  return { number: digits.slice(0, 15) + extension, country };
}
