/*
 * Checks how numbers are written, dialled and validated against the real numbering plans of
 * libphonenumber and the real mask library, with nothing mocked. Each company is a tuple of region
 * and settings, so that a test can spread it into the last parameters of `formatPhone` or
 * `linksOfPhone`.
 */
import { formatPhone, isValidPhone, linksOfPhone, PhoneSettings } from './phone-format';

type Company = [region: string, settings: PhoneSettings];

const company = (region: string, prefix: string, format: string, ...mask: string[]): Company => [
  region,
  { prefix, min: 10, max: 10, format, mask },
];
const canada = company('CA', '+1', '1', '999-9999', '(999) 999-9999[ #99999]');
const oneMask = company('CA', '+1', '1', '(999) 999-9999');
/**
 * The 44 in these masks is left out when digits are counted, so the second one takes ten digits.
 */
const britain = company('GB', '+44', '1', '+44 999 9999', '+44 9999 999999');
const australia = company('AU', '+61', '2', '999 999 999', '0999 999 999');

// Several masks are tried by digit count, a single one is used unchecked. The result must still
// end with the whole national number: "+17055550100" first fills the mask with the wrong digits,
// so its national number is tried next. "4532123456" is read as "+14532123456" first, which isn't
// valid, and then as "+4532123456".
it.each<[string, string | number, Company, string]>([
  ['at home', 7055550100, canada, '(705) 555-0100'],
  ['with the company’s prefix', '17055550100', canada, '(705) 555-0100'],
  ['with an extension', '7055550100#12#3', canada, '(705) 555-0100 ext. 12'],
  ['toll-free, which neighbours share', '8002345678', canada, '(800) 234-5678'],
  ['the neighbour’s', '2125550100', canada, '+1 212 555 0100'],
  ['the neighbour’s, by the only mask', '2125550100', oneMask, '(212) 555-0100'],
  ['too long for every mask by its hyphens', '705-555-0100', canada, '+1 705 555 0100'],
  ['valid only after the company’s prefix', '8765550100', canada, '+1 876 555 0100'],
  ['foreign, without its plus', '442079460958', canada, '+44 20 7946 0958'],
  ['foreign, with it', '+442079460958', canada, '+44 20 7946 0958'],
  ['foreign and as long as one at home', '4532123456', canada, '+45 32 12 34 56'],
  ['no style yet', '7055550100', company('CA', '', '', '9999999999'), '+1 705 555 0100'],
  ['no masks', '7055550100', company('CA', '+1', '1'), '+1 705 555 0100'],
  ['a prefix in the mask', '2079460958', britain, '+44 2079 460958'],
  ['a zero that the mask has no room for', '02079460958', britain, '+44 2079 460958'],
  ['a plus that it has no room for', '+17055550100', oneMask, '(705) 555-0100'],
  ['too short a mask', '7055550100', company('CA', '+1', '1', '999-9999'), '+1 705 555 0100'],
  ['a zero first', '0412345678', australia, '0412 345 678'],
  ['no zero first', '61412345678', australia, '412 345 678'],
])('writes a valid number: %s', (_, input, company, phone) => {
  expect(formatPhone(input, ...company)).toEqual({ phone, isValid: true });
});

// Without a region even a complete international number isn't recognised, as both ways of reading
// it need one.
it.each([
  [null, 'CA', ''],
  ['#12', 'CA', ' ext. 12'],
  ['555', 'CA', '555'],
  ['ask Ann', 'CA', 'ask Ann'],
  ['+17055550100', '', '+17055550100'],
])('leaves %s in "%s" as it is, not valid', (input, region, phone) => {
  expect(formatPhone(input, region, canada[1])).toEqual({ phone, isValid: false });
});

it('keeps the "#" for a field', () => {
  expect(formatPhone('7055550100#12', ...canada, false).phone).toBe('(705) 555-0100#12');
});

// "ext. 12" has no "#", so the extension comes from the library's own parsing. An empty extension
// after "#" adds no comma.
it.each([
  ['7055550100#12', 'tel:+17055550100,12', 'sms:+17055550100'],
  ['705-555-0100 ext. 12', 'tel:+17055550100,12', 'sms:+17055550100'],
  ['442079460958', 'tel:+442079460958', 'sms:+442079460958'],
  ['555-0100 home#', 'tel:5550100', 'sms:5550100'],
])('dials %s', (input, call, message) => {
  expect(linksOfPhone(input, ...canada)).toEqual({ call, message });
});

// The neighbour's numbers count just when the region asked for is the company's own, so
// "2125550100" passes for CA in a Canadian company but not in a British one. Sharing "+1" isn't
// enough, as "8765550100" shows.
it.each([
  ['2125550100', 'CA', 'CA', true],
  ['7055550100', 'US', 'US', true],
  ['2125550100', 'CA', 'GB', false],
  ['8765550100', 'CA', 'CA', false],
  ['+442079460958', 'CA', 'CA', false],
  ['+442079460958', 'international', 'CA', true],
  ['442079460958', 'int', 'CA', false],
  ['', 'CA', 'CA', false],
])('%s for %s, in a company of %s, is valid: %s', (number, region, companyRegion, isValid) => {
  expect(isValidPhone(number, region, companyRegion)).toBe(isValid);
});
