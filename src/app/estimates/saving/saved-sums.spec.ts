/*
 * Checks the sums that are kept with a saved estimate, the lines that an invoice bills, and the
 * payload of a save. Small builders make lines, bundles and estimates with just the fields that a
 * case needs, cast to the full types. The expected objects name only the keys that matter, so
 * other keys may change without failing a test.
 */
import type { ServiceModel } from '../../company/models/service.model';
import type { WorkingEstimate } from '../working-estimate.model';
import { estimateForBackend } from './estimate-payload';
import { countedLines, savedSums } from './saved-sums';

/**
 * The cast hides missing fields: code that starts to read another required field finds undefined
 * here.
 */
const line = (fields: Partial<ServiceModel>) =>
  ({ type: 'service', files: [], price: 0, ...fields }) as ServiceModel;
const declined = { statusId: 1 };
const unchosen = { isOptional: true, optionalType: 'unselected' } as const;
/**
 * The price of 999 would show up in a total if a bundle were ever counted by its own price instead
 * of its lines.
 */
const bundle = (...items: ServiceModel[]) => line({ type: 'bundle', price: 999, items });

/**
 * `fields` replaces whole entries, without merging: a case that gives `discount: { amount: 9 }`
 * has no `isPercent` at all. Unless a case says otherwise, the tax is 13 percent on top of the
 * prices.
 */
const estimate = (fields: object) =>
  ({
    ...{ clientId: 10001, leadId: 20001, lead: {}, tags: [{ id: 1, name: 'VIP' }], temporaryId: 7 },
    ...{ items: [], clientFiles: [], scheme: {}, calculation: {} },
    discount: { amount: 0, isPercent: false, comment: '' },
    tax: { name: 'HST', value: 13, isInclude: false },
    ...fields,
  }) as unknown as WorkingEstimate;

describe('the sums of a saved estimate', () => {
  const tenPercent = { amount: 10, isPercent: true };
  // In the first case 200 less 10 percent is 180; the taxed 150 shrinks to 135, whose tax is
  // 17.55, hence 197.55. In the second, the taxed 180 of 530 bears 33.96 of the discount, leaving
  // 146.04 with a tax of 18.99; added to 430 that makes 448.99. Without rounding that share to
  // cents it would be 448.98. Prices are rounded before they are added: twice 3.345 gives 6.70,
  // not 6.69.
  it.each<[string, object, object]>([
    [
      'a discount in percent over taxed and untaxed lines',
      {
        items: [line({ price: 150 }), line({ price: 50, nonTaxable: true })],
        discount: tenPercent,
      },
      { total: 197.55, totalServices: 180, totalClearServices: 200, totalDue: 197.55 },
    ],
    [
      'a discount in money',
      {
        items: [line({ price: 180 }), line({ price: 350, nonTaxable: true })],
        discount: { amount: 100 },
      },
      { total: 448.99 },
    ],
    [
      'a tax in the prices, and what has been paid',
      {
        items: [line({ price: 113 })],
        tax: { value: 13, isInclude: true },
        calculation: { totalPaid: 13 },
      },
      { total: 113, totalDue: 100 },
    ],
    [
      'no declined line, and bundles by their own',
      { items: [line({ price: 50, ...declined }), bundle(line({ price: 100 }), line(unchosen))] },
      { total: 113 },
    ],
    [
      'each price in cents',
      { items: [line({ price: 3.345 }), line({ price: 3.345 })] },
      { totalClearServices: 6.7 },
    ],
    [
      'a discount above the sum',
      { items: [line({ price: 5 })], discount: { amount: 9 } },
      { total: 0 },
    ],
  ])('have %s', (_, fields, sums) => {
    expect(savedSums(estimate(fields)).calculation).toMatchObject(sums);
  });
});

// The two bundles need both filters of `countedLines`: the first drops a declined bundle whose
// line isn't declined itself, the second a declined line within a bundle that stands.
it.each<[string, ServiceModel[], number]>([
  ['nothing', [], 0],
  ['declined and unchosen lines', [line(declined), line(unchosen)], 0],
  [
    'bundles that are declined, or whose lines are',
    [{ ...bundle(line({})), ...declined }, bundle(line(declined))],
    0,
  ],
  ['a chosen option', [line({ isOptional: true, optionalType: 'selected' })], 1],
])('an invoice of %s bills %s lines', (_, items, count) => {
  expect(countedLines(items)).toHaveLength(count);
});

describe('the payload of a save', () => {
  // No line in these tests has crews, so nothing needs to be found.
  const crew = () => undefined;
  // With a path and without `isNew`, such a photo counts as one that the server has already.
  const photo = (name: string, more: object = {}) => ({
    ...{ uuid: name, name, ext: 'png', filepath: `uploads/1/${name}`, show_client: true },
    ...more,
  });
  // There is no `entityId` yet, so the file belongs to an estimate but to none that is saved.
  const ofEstimate = { projectFileData: { entityType: 'estimate' } };

  // The prefix of the tax name is dropped, and a discount of 0 is not sent.
  it('names a new estimate by its temporary id, and leaves out what is as usual', () => {
    const body = estimateForBackend(estimate({ tax: { name: 'local_City', value: 5 } }), crew);
    expect(body).toMatchObject({ tmpEstId: 7, tmp_client: true, lead_id: 20001 });
    expect(body['estimate_tax_name']).toBe('City');
    for (const key of ['estimate_id', 'tmp_lead_id', 'discount', 'presave_scheme'])
      expect(body).not.toHaveProperty(key);
  });

  it('leaves the making of a lead that was made offline to the server', () => {
    const lead = 1_709_629_200_001;
    // The temporary id moves to `tmp_lead_id`, and `lead_id` is false rather than missing.
    const body = estimateForBackend(estimate({ leadId: lead }), crew);
    expect(body).toMatchObject({ lead_id: false, tmp_lead_id: lead });
  });

  it('tells which files the client sees, by their paths', () => {
    // The first path has a host and a query, which must both be gone from the payload.
    const files = [
      photo('a.png', { filepath: 'https://oak.example/uploads/1/a.png?5' }),
      photo('hidden.png', { show_client: false }),
    ];
    const clientFiles = [photo('b.png', ofEstimate), photo('of-lead.png')];
    const body = estimateForBackend(estimate({ items: [line({ files })], clientFiles }), crew);
    // The order counts: the estimate's own files come before those of its lines. The photo of the
    // lead is shown to the client, but isn't listed as uploaded for the estimate.
    expect(body).toMatchObject({
      estimate_pdf_files: ['uploads/1/b.png', 'uploads/1/of-lead.png', 'uploads/1/a.png'],
      hidden_photos: ['uploads/1/hidden.png'],
      pre_uploaded_client_files: [{ name: 'b.png' }],
    });
  });

  it('names only the new files of an estimate that the server has', () => {
    const known = line({ _id: 5, files: [photo('old.png')] });
    const uploaded = { projectFileData: { entityType: 'estimate', entityId: 30001 } };
    const save = (...clientFiles: WorkingEstimate['clientFiles']) =>
      estimateForBackend(estimate({ _id: 30001, items: [known], clientFiles }), crew);
    // The `entityId` is that of the estimate, so the file is already attached and the key is left
    // out.
    const body = save(photo('b.png', uploaded));
    expect(body).toMatchObject({ estimate_id: 30001, estimates_service: [{ id: 5, files: [] }] });
    expect(body).not.toHaveProperty('pre_uploaded_client_files');
    // from a draft that was made beside it
    expect(save(photo('b.png', uploaded), photo('c.png', ofEstimate))).toMatchObject({
      pre_uploaded_client_files: [{ name: 'c.png' }],
    });
  });
});
