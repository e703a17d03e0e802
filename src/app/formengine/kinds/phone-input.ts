import { latinDigits } from '../../core/text';
import { countryDialCodeTable, countryOfDialCode } from '../controls/country/countries';
import { markExtension } from '../controls/phone/phone-entry';

/**
 * Reads a typed phone number: up to 15 digits, then "#" and an extension of up to 9 digits. A dial code at the start
 * chooses the country and is removed; while it is incomplete, it stays with its "+".
 */
export function readPhone(text: string, country: string): { number: string; country: string } {
  const latin = markExtension(latinDigits(text));
  const [main, ...tail] = latin.replace(/[^\d#]/g, '').split('#');
  let digits = main;
  if (/^\D*\+/.test(latin)) {
    const found = [1, 2, 3]
      .map((end) => countryOfDialCode('+' + main.slice(0, end), country))
      .find(Boolean);
    if (!found) return { number: '+' + main.slice(0, 3), country };
    country = found.code;
    digits = main.slice(found.dial_code.length - 1);
  }
  // North Americans write the 1 of their calling code without the "+".
  const dialCode = countryDialCodeTable.find(({ code }) => code === country)?.dial_code;
  if (dialCode === '+1') digits = digits.replace(/^1(?=\d{10}$)/, '');
  const extension = digits && tail.length ? '#' + tail.join('').slice(0, 9) : '';
  return { number: digits.slice(0, 15) + extension, country };
}
