/*
 * Checks invoices and payments by tables, where a row changes the usual record and names the
 * fields it expects. `cases` merges the row at the top level and passes the result through JSON,
 * so a nested record is replaced whole and an `undefined` member disappears before the formatter
 * runs.
 */
import { cases } from './formatters.testing';
import { estimate, invoice, lead, payment } from './records.testing';

describe('Invoices', () => {
  // The sum before discount is 180 + 15 = 195 with the money discount and 180 without one. With
  // `user_id` null the key is present and the invoice is nobody's; with undefined the key is gone,
  // so the estimate's estimator is taken.
  cases(invoice, (models, raw) => models.getFormattedInvoice(raw), [
    [
      'with its project',
      { lead, estimate },
      {
        _id: 50001,
        statusId: 2,
        overdueDate: '2026-06-07',
        totalForList: 197.55,
        phoneForList: '0555550102',
        calculation: { totalServices: 180, totalClearServices: 200, totalDue: 147.55 },
        tax: { value: 13, total: 17.55 },
        client: { _id: 10001 },
        lead: { _id: 20001 },
        estimate: { _id: 30001 },
        // the invoice shows other photos than the estimate
        items: [{ files: [{ show_client: false }, { show_client: true }] }],
      },
    ],
    [
      'a discount in money, as text',
      { discount: { discount_amount: '15', discount_percents: 0 } },
      { discount: { amount: 15, isPercent: false }, calculation: { totalClearServices: 195 } },
    ],
    [
      'no discount',
      { discount: null },
      { discount: undefined, calculation: { totalClearServices: 180 } },
    ],
    [
      'no sums',
      { calculate: undefined, total_due: undefined },
      { totalDue: 0, calculation: undefined, tax: undefined },
    ],
    [
      'nobody’s',
      { user_id: null, user_firstname: '', user_lastname: '', estimate },
      { estimator: { fullName: 'Not assigned', initials: 'Na' } },
    ],
    [
      'no word of whose it is',
      { user_id: undefined, user_firstname: '', estimate },
      { estimator: { fullName: 'Olivia Hart' } },
    ],
  ]);
});

describe('Payments', () => {
  // Copies the inner payment along with the changes, as a bare `{ payment: changes }` would drop
  // its other members.
  const made = (changes: object) => ({ payment: { ...payment.payment, ...changes } });

  cases(payment, (models, raw) => models.getFormattedPayment(raw), [
    [
      'with a receipt',
      {},
      {
        _id: 65001,
        amount: 50,
        tips: 5,
        method: 'Cheque',
        date: '2026-05-06 14:30',
        file: { name: 'cheque.pdf', type: 'pdf' },
      },
    ],
    [
      'texts for numbers',
      { amount: '50.50', ...made({ payment_date: `${payment.payment.payment_date}`, file: null }) },
      { amount: 50.5, date: '2026-05-06 14:30', file: undefined },
    ],
    ['a date that is none', made({ payment_date: 'soon' }), { date: '' }],
  ]);
});
