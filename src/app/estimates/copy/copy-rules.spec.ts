/*
 * Runs the copy dialog's rules as plain functions on small literals, so no Angular setup is
 * needed. The cases follow the order in which the dialog uses the rules: the choices and the
 * preselected one, the contact, the tax, the first statuses and finally the request body. In the
 * tables, the first entry of a row only completes the test's name.
 */
import type { ClientModel } from '../../company/models/client.model';
import type { EstimateModel } from '../../company/models/estimate.model';
import { copyBody, copyKinds, firstStatuses, kindOf, missedTax, usualContact } from './copy-rules';

const invoices = [
  { _id: 1, no: '7-I' },
  { _id: 2, no: '8-I' },
];
const estimate = (invoices: object[], workorder?: object) =>
  ({ invoices, workorder }) as EstimateModel;

it.each([
  ['without more', undefined, ['estimate', '-workorder', '-invoice']],
  ['with one invoice', estimate([invoices[0]], { _id: 3 }), ['estimate', 'workorder', 'invoice']],
  [
    'with two invoices',
    estimate(invoices, { _id: 3 }),
    ['estimate', 'workorder', 'invoice 7-I', 'invoice 8-I'],
  ],
])('an estimate %s can be copied as what it has become', (_, estimate, expected) => {
  // Turns each choice into one text: a minus if it is disabled, the type, then the number if there
  // is one. A single invoice carries no number, hence plain 'invoice'.
  const names = copyKinds(estimate).map(({ type, no, disabled }) =>
    [(disabled ? '-' : '') + type, no].filter(Boolean).join(' '),
  );
  expect(names).toEqual(expected);
});

it('begins with the record that the copy was asked for', () => {
  const all = copyKinds(estimate(invoices, { _id: 3 }));
  // The id has to win over the type, which alone would find 7-I first. Without an estimate the
  // invoice choice is disabled, so the last case falls back to the first choice.
  expect(kindOf(all, 'invoice', 2).no).toBe('8-I');
  expect(kindOf(all, 'workorder').type).toBe('workorder');
  expect(kindOf(copyKinds(undefined), 'invoice').type).toBe('estimate');
});

it('goes to the primary contact, or else to the first', () => {
  const [ann, bob] = [{ _id: 1 }, { _id: 2, isPrimary: 1 as const }];
  expect([[ann, bob], [ann], []].map((list) => usualContact(list)?._id)).toEqual([2, 1, undefined]);
});

const vat = (value: number) => ({ name: 'VAT', value, rate: 1 + value / 100, title: '' });

// After the name come the copied rate, the client's own rate, whether the client stays the same,
// and the rate expected in the question.
it.each([
  ['another client', 21, 5, false, 5],
  ['another client without an own tax', 5, undefined, false, 21],
  ['another client with the same tax', 5, 5, false, undefined],
  ['the same client, for whom it was chosen', 5, 21, true, undefined],
  ['the same client, but the company has given it up', 20, undefined, true, 21],
])('compares the tax of a copy for %s', (_, copied, own, isSame, expected) => {
  const company = {
    taxes: () => [vat(21), vat(5)],
    defaultTax: () => vat(21),
    // Zero keeps automatic tax out of the last row: 20 is neither 21 nor 5, so the usual 21 is
    // returned. Any other number here would give undefined for the same client.
    auto_tax: () => 0,
    companyTax: () => undefined,
  };
  const client = { ...(own && { tax: vat(own) }) } as ClientModel;
  expect(missedTax(vat(copied), client, isSame, company)?.value).toBe(expected);
});

it('begins with a status that nothing has led to yet, or with the default one', () => {
  const status = (id: number, more: object) => ({ id, name: '', default: false, ...more });
  const workorderStatuses = () => [
    status(1, {}),
    status(2, { default: true, confirmed: true }),
    status(3, { finished: true }),
    status(4, { confirmed: true }),
  ];
  const company = { workorderStatuses } as unknown as Parameters<typeof firstStatuses>[0];
  // Status 2 is confirmed like 4, but stays because it is the default.
  expect(firstStatuses(company, 'workorder').map(({ id }) => id)).toEqual([1, 2]);
});

it('sends the status under the name of its record', () => {
  const to = { clientId: 10, contactId: 11, statusId: 12 };
  const sent = { estimate_id: 5, new_client_id: 10, new_client_contact_id: 11 };
  expect(copyBody(5, { type: 'workorder' }, to)).toEqual({
    ...sent,
    ...{ to_status: 'workorders', wo_status: 12 },
  });
  expect(copyBody(5, { type: 'invoice', invoiceId: 2 }, to)).toEqual({
    ...sent,
    ...{ to_status: 'invoices', invoices_status: 12, invoice_id: 2 },
  });
});
