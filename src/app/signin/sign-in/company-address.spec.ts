/*
 * Checks how a typed company ID becomes a server address. An ID is lowercased and put into the
 * template, other characters than letters, digits and hyphens give an empty address, and without
 * `forceCompany` the typed text itself is the base.
 */
import { companyAddress } from './company-address';

const company_address = 'https://{company}.example.com/app';

it.each([
  ['fernhollow', 'https://fernhollow.example.com/app'],
  ['Oak-and-Sons2', 'https://oak-and-sons2.example.com/app'],
  ['evil.test/x', ''],
  ['evil.test#', ''],
  ['user@evil', ''],
  ['two words', ''],
])('%s', (company, address) => {
  expect(companyAddress(company, { forceCompany: true, company_address })).toBe(address);
});

it('where the company does not name the server, its address is typed', () => {
  const settings = { forceCompany: false, company_address };
  expect(companyAddress('https://trees.test', settings)).toBe('https://trees.test/app');
});
