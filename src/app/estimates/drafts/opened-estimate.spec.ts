/*
 * Checks how an estimate opens in the editor, whether new, saved, or read from the device's cached
 * copy. The builders lay saved values over defaults taken from client, lead and company.
 * completeEstimate then changes that object in place, so expectations after it read the same
 * variable.
 */
import type { ClientModel } from '../../company/models/client.model';
import type { EstimateModel } from '../../company/models/estimate.model';
import type { LeadModel } from '../../company/models/lead.model';
import { blankEstimate, completeEstimate, savedEstimate, storedEstimate } from './opened-estimate';

const taxOf = (name: string, value = 5) => ({ name, value, title: `${name} (${value}%)` });
/**
 * `Old` is listed here at 0%, while the tests set it at 5%. Taxes match by name and value
 * together, so theirs counts as unknown to the company.
 */
const company = {
  ...{ brandId: 3, formerBrands: [6] },
  ...{ tax: taxOf('HST', 13), taxes: [taxOf('HST', 13), taxOf('Old', 0)] },
};
const client = { _id: 5, brandId: 0 } as ClientModel;
const lead = { _id: 7, tags: [{ id: 1, name: 'Stump' }], files: [], tax: {} } as never as LeadModel;

// Each row after the first adds a stronger source and keeps a weaker one that must lose: company,
// place, client, project.
it.each<[string, Partial<ClientModel>, Partial<LeadModel>, string, boolean]>([
  ["the company's", {}, {}, 'HST', false],
  ['that of the place', {}, { locationTax: taxOf('Ohio') }, 'Ohio', true],
  ["the client's", { tax: taxOf('Exempt') }, { locationTax: taxOf('Ohio') }, 'Exempt', false],
  ["the project's", { tax: taxOf('Exempt') }, { tax: taxOf('GST') }, 'GST', false],
])('begins with the tax that applies: %s', (_, ofClient, ofLead, name, taxByLocation) => {
  const estimate = blankEstimate({ ...client, ...ofClient }, { ...lead, ...ofLead }, company);
  expect(estimate).toMatchObject({ brandId: 3, tax: { name }, taxByLocation });

  // the same after a tax that the company has given up since
  estimate.tax = { ...taxOf('Old'), isInclude: true };
  // completeEstimate leaves a local tax alone, so in the Ohio row `Old` would stay if the flag
  // were still true.
  estimate.taxByLocation = false;
  completeEstimate(estimate, company);
  expect(estimate).toMatchObject({ tax: { name, isInclude: false }, taxByLocation });
});

it("begins with the client's brand, unless the company has given it up", () => {
  const brandOf = (brandId: number, saved?: number) =>
    savedEstimate({ brandId: saved }, { ...client, brandId }, lead, company).brandId;
  // Brand 4 is current and is taken; 6 is a former brand, so the company's 3 replaces it; a 6
  // saved on the estimate itself stays.
  expect([brandOf(4), brandOf(6), brandOf(4, 6)]).toEqual([4, 3, 6]);
});

it("keeps a saved estimate's tax, and a local one", () => {
  const local = { ...blankEstimate(client, lead, company), taxByLocation: true };
  // Either condition alone prevents the replacement: the first estimate has no `_id` but a local
  // tax, the second has an `_id` and no local tax.
  for (const estimate of [local, savedEstimate({ _id: 9 }, client, lead, company)]) {
    estimate.tax = { ...taxOf('Old'), isInclude: true };
    completeEstimate(estimate, company);
    expect(estimate.tax.name).toBe('Old');
  }
});

it('opens the scheme of an estimate whose save waits with what was drawn on it', () => {
  const schemeState = { original: 'data:a', result: 'data:b', elements: '{"objects":{}}' };
  const copy = { _id: 9, files: [], tax: {}, scheme: 'data:b', schemeState } as never;
  // The plain `scheme` string alone would give only a `result`, without the original and the drawn
  // elements.
  expect(storedEstimate(copy).scheme).toEqual(schemeState);
});

it('opens the copy of a saved estimate with all that its next save needs', () => {
  const copy = {
    ...{ _id: 9, brandId: 4, officeNotes: 'Gate', items: [{ name: 'Prune' }] },
    tax: { name: 'GST', value: 5, rate: 1.05, total: 1, isInclude: true },
    discount: { amount: 10, isPercent: true },
    calculation: { total: 100, totalPaid: 40 },
    files: [{ uuid: 'a', file: 'uploads/a.png', show_client: true }],
    scheme: 'uploads/scheme.png',
  } as never as EstimateModel;
  const contacts = [{ _id: 2, email: 'ann@oak.example', phone: '2' }];
  const owner = { ...client, contacts, primaryContact: { email: 'bob@oak.example', phone: '1' } };
  const photo = { uuid: 'b', file: 'uploads/b.png' };
  // Contact 2 is the project's, so its email and phone must win over those of the primary contact.
  const ofLead = { ...lead, projectContactId: 2, files: [photo] };
  const estimate = savedEstimate(storedEstimate(copy), owner, ofLead, company);
  completeEstimate(estimate, company);
  // The lead's photo comes first, as missing files go before those already shown. The blank
  // estimate supplies `totalDue` and the empty discount comment.
  expect(estimate).toMatchObject({
    ...{ _id: 9, leadId: 7, clientId: 5, brandId: 4, officeNotes: 'Gate', tags: lead.tags },
    tax: { name: 'GST', title: 'GST (5%)', isInclude: true },
    discount: { amount: 10, isPercent: true, comment: '' },
    calculation: { total: 100, totalPaid: 40, totalDue: 0 },
    ...{ emails: ['ann@oak.example'], phones: ['2'], scheme: { result: 'uploads/scheme.png' } },
    clientFiles: [photo, { filepath: 'uploads/a.png', projectFileData: { entityId: 9 } }],
    items: [{ name: 'Prune', position: 0, serviceIndex: 0 }],
  });
});
