/*
 * Checks how typed text is split into a number and a country, and how the list of countries is
 * sorted.
 */
import { listCountries, readPhone } from './phone-input';

// An extension without a number is dropped. "+35" waits for more digits, "+351" selects PT, and
// "+1" keeps CA but turns FR into US or CA by the digits that follow.
it.each([
  ['(416) 555-0142', 'CA', '4165550142', 'CA'],
  ['1234567890123456', 'CA', '123456789012345', 'CA'],
  ['5550142#12#34567890', 'CA', '5550142#123456789', 'CA'],
  ['#12', 'CA', '', 'CA'],
  ['٠٥٠١٢٣٤٥٦٧', 'AE', '0501234567', 'AE'],
  ['+35', 'CA', '+35', 'CA'],
  ['+351 912 345 678', 'CA', '912345678', 'PT'],
  ['(+44) 20 7946 0000', 'CA', '2079460000', 'GB'],
  ['+1 416 555 0142', 'CA', '4165550142', 'CA'],
  ['+1 212 555 0142', 'FR', '2125550142', 'US'],
  ['+999 123456789', 'CA', '+999', 'CA'],
])('%s, typed in %s, is the number "%s" in %s', (text, before, number, country) => {
  expect(readPhone(text, before)).toEqual({ number, country });
});

// É sorts like E; by character codes, États-Unis would come after France.
it('countries are named and sorted in the language of the user', () => {
  const chosen = listCountries('fr').filter(({ code }) => ['CA', 'DE', 'US', 'FR'].includes(code));
  expect(chosen.map(({ name, dial_code }) => `${name} ${dial_code}`)).toEqual([
    'Allemagne +49',
    'Canada +1',
    'États-Unis +1',
    'France +33',
  ]);
});
