/*
 * Pins down three pure rules of signing with tables of inputs and results: whose name and address
 * stand on the offer, who gets the mail, and how a tax rate is written.
 */
import type { BrandModel } from '../../company/configuration.model';
import type { EstimateModel } from '../../company/models/estimate.model';
import { senderOf, taxPercent, withClient } from './sign-rules';

/**
 * The empty zip is filtered out before joining, so the expected address ends in ON without a
 * trailing comma.
 */
const main: Partial<BrandModel> = {
  name: 'Fernhollow',
  contact: { email: 'office@example.com', phone: '1' },
  companyAddress: '12 Millrace Road',
  companyCity: 'Fernhollow',
  companyState: 'ON',
  companyZip: '',
};
const nursery = {
  enable: 1,
  address: '3 Nursery Lane',
  city: 'Weir',
  country: '',
  state: 'ON',
  zip: 'L9F',
};
const plants: Partial<BrandModel> = {
  name: 'Plants',
  contact: { email: 'plants@example.com', phone: '2' },
  alternative_address: nursery,
  deletedAt: null,
};

it.each<[string, Partial<BrandModel>, string | undefined, string]>([
  ['an address of its own', plants, 'Plants', '3 Nursery Lane, Weir, ON, L9F'],
  [
    'one that is switched off',
    { ...plants, alternative_address: { ...nursery, enable: 0 } },
    'Plants',
    '12 Millrace Road, Fernhollow, ON',
  ],
  [
    'a brand that is gone',
    { ...plants, deletedAt: '2024-01-01' },
    'Fernhollow',
    '12 Millrace Road, Fernhollow, ON',
  ],
  ['a company without brands', {}, undefined, '1 Office Park, Weir, ON'],
])('names who offers the work: %s', (_, brand, name, address) => {
  const office = { address: '1 Office Park', city: 'Weir', state: 'ON', zip: '' };
  // The row without brands passes an empty main brand too; as that has no name, the office address
  // is used.
  expect(senderOf(brand, brand.name ? main : {}, office)).toMatchObject({ name, address });
});

// In the second row the son is the project's contact and already a recipient, so the client isn't
// added; in the third he is left out, and the client goes first.
it.each<[emails: string[], contact: string | undefined, expected: string[]]>([
  [[], undefined, ['client']],
  [['son'], 'son', ['son']],
  [['other'], 'son', ['client', 'other']],
  [['other', 'client'], 'son', ['other', 'client']],
])('sends to %o, and to the client unless %s gets it', (emails, contact, expected) => {
  const lead = contact && { projectContact: { email: contact } };
  const estimate = { lead, client: { primaryContact: { email: 'client' } } };
  expect(withClient(emails, estimate as EstimateModel)).toEqual(expected);
});

// 7.1203 is cut to 120 and loses its closing zero, while 5.5 is padded to two decimals.
it.each([
  [13, '13'],
  ['5.5', '5.50'],
  [8.875, '8.875'],
  [7.12345, '7.123'],
  [7.1203, '7.12'],
  ['13.000', '13'],
  [null, '0'],
])('writes a tax of %s as %s', (value, expected) => {
  expect(taxPercent(value)).toBe(expected);
});
