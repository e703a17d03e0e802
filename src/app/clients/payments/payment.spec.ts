/*
 * Checks the rules by which a payment counts as complete, gets a fee, is turned into request
 * fields and is known again after it was sent. The plain functions are called directly, with the
 * settings, entries and shares below as a base that the tables vary. These values depend on each
 * other: the shares of 100.1 and 49.9 make up the 150 of the entries, and the expected sums
 * further down follow from them.
 */
import {
  containsTip,
  hasCardFee,
  isComplete,
  newPayment,
  type PaymentEntry,
  paymentFields,
  surplusOf,
} from './payment';
import { identityOf, isRepeated, isStillDue, mayHavePaid, type SentPayment } from './sent-payments';

/**
 * As there is an account, a payment has to name one. Method 2 is the one by card, with a fee of 3
 * percent from 100 on, but not for debit cards.
 */
const company = {
  accounts: () => [{}],
  defaultPaymentMethod: () => 2,
  cc_extra_fee: () => 3,
  cc_fee_applies_on_above: () => 100,
  cc_fee_not_charge_debit_cards: () => true,
};
const cash = { paymentMethod: 1, amount: 150, paymentAccountId: 4, clientId: 10002 };
const card = { ...cash, paymentMethod: 2, cardId: 7 };
const bank = {
  ...{ ...cash, paymentMethod: 6, bankName: 'Fern Bank', routingNumber: '123' },
  ...{ accountNumber: '998877', accountType: 'savings', accountName: 'M. Whitlock' },
};
const entry = (values: Partial<PaymentEntry>): PaymentEntry => ({ ...newPayment(), ...values });
/**
 * Once paid, they leave 300.3 - 100.1 = 200.2 and 60 - 49.9 = 10.1 due, which the last table
 * relies on.
 */
const shares = [
  { type: 'invoice' as const, estimateId: 30002, invoiceId: 50002, amount: 100.1, due: 300.3 },
  { type: 'estimate' as const, estimateId: 30010, amount: 49.9, due: 60 },
];

// Each refused case spoils a single value of an entry that can be sent. The account name of one
// space counts as empty, since it is trimmed.
it.each<[boolean, Partial<PaymentEntry>]>([
  [true, cash],
  [false, { ...cash, paymentMethod: null }],
  [false, { ...cash, amount: 0 }],
  [false, { ...cash, paymentAccountId: null }],
  [true, card],
  [false, { ...card, cardId: null }],
  [true, bank],
  [false, { ...bank, accountName: ' ' }],
])('can be sent: %s, for %j', (can, values) => {
  expect(isComplete(entry(values), company)).toBe(can);
});

// The limit itself is included: 100 has a fee, 99.99 has none.
it.each<[boolean, Partial<PaymentEntry>, boolean]>([
  [true, card, false],
  [false, card, true],
  [true, { ...card, amount: 100 }, false],
  [false, { ...card, amount: 99.99 }, false],
  [false, cash, false],
])('a fee is charged: %s, for %j (debit card: %s)', (is, values, isDebit) => {
  expect(hasCardFee(entry(values), company, { isDebit })).toBe(is);
});

it('sends what is filled in, and bank fields only of a bank payment', () => {
  const dates = {
    dateFormat: () => 'MM/DD/YYYY',
    timeFormat: () => 'HH:mm',
    timezone: () => 'Pacific/Kiritimati',
  };
  // Kiritimati is 14 hours ahead of UTC, so noon on 5 March is 02:00 on 6 March there. A date
  // formed in another zone would fail below.
  vi.setSystemTime('2026-03-05T12:00Z');
  onTestFinished(() => void vi.useRealTimers());
  const fieldsOf = (values: Partial<PaymentEntry>) =>
    Object.fromEntries(paymentFields(entry(values), shares, dates));
  // The bank's fields are still filled in although the method is 1, and the tip is 0: neither may
  // get into the request.
  const { projects, ...fields } = fieldsOf({ ...bank, paymentMethod: 1, tips: 0 });
  expect(fields).toEqual({
    ...{ amount: '150', payment_account: '4', payment_method_int: '1', client_id: '10002' },
    payment_date: '03/06/2026 02:00',
  });
  expect(JSON.parse(projects)).toEqual([
    { estimate_id: 30002, invoice_id: 50002, amount: 100.1, type: 'invoice' },
    { estimate_id: 30010, amount: 49.9, type: 'estimate' },
  ]);
  expect(fieldsOf(bank)).toMatchObject({
    ...{ aba_routing_number: '123', account_number: '998877', bank_account_type: 'savings' },
    ...{ bank_account_name: 'M. Whitlock', bank_name: 'Fern Bank' },
  });
  // In floating point this sum is 0.30000000000000004, so it shows that the amount is rounded to
  // cents.
  expect(fieldsOf({ ...card, amount: 0.1 + 0.2 })).toMatchObject({ amount: '0.3', cc_id: '7' });
});

// Each share counts up to its due of 300.3 or 60. In the last row that is 100.1 + 60 = 160.1, and
// 180.1 is 20 above it.
it.each([
  [0, 150, [100.1, 49.9]],
  [0.1, 150.1, [100.1, 49.9]], // above what the shares name
  [20, 180.1, [100.1, 80]], // above what is due on one of them
])('is %d above the dues with %d in shares of %j', (surplus, amount, amounts) => {
  const parts = shares.map((share, place) => ({ ...share, amount: amounts[place] }));
  expect(surplusOf(entry({ amount }), parts)).toBe(surplus);
});

// Only shares that pay off their due count as owed. In the second row, 31 of 800 doesn't, so 1469
// + 31 is still 1500; in the fourth, 1469 + 20 is just 1489.
it.each([
  [true, 1500, 31, [1469]], // above the only due
  [true, 1500, 31, [1469, 31]], // the rest went to another project by itself
  [false, 1469, 31, [1469]],
  [false, 1500, 20, [1469, 31]],
  [false, 1500, 0, [1469]],
])('seems to contain the tip: %s, for %d with a tip of %d', (is, amount, tips, amounts) => {
  const parts = amounts.map((amount, place) => ({
    ...shares[place],
    amount,
    due: [1469, 800][place],
  }));
  expect(containsTip(entry({ amount, tips }), parts)).toBe(is);
});

it('knows the same payment again until the user has seen that it was taken', () => {
  const identity = (values: Partial<PaymentEntry>) => identityOf(entry(values), shares);
  const isSame = (values: Partial<PaymentEntry>) => identity(values) === identity(card);
  // A changed note leaves it the same payment; another amount, card or method makes it a different
  // one.
  expect(
    [{ note: 'By phone' }, { amount: 151 }, { cardId: 8 }, { paymentMethod: 1 }].map((change) =>
      isSame({ ...card, ...change }),
    ),
  ).toEqual([true, false, false, false]);

  const sent = (takenAt?: number): SentPayment => ({
    ...{ payment: 'a', client: 'ann', mark: 'm', sentAt: 100, takenAt },
  });
  expect(isRepeated(sent(), 500)).toBe(true); // no answer yet
  expect(isRepeated(sent(200), 150)).toBe(true); // the user of another tab sees the old dues
  expect(isRepeated(sent(200), 0)).toBe(true);
  expect(isRepeated(sent(200), 300)).toBe(false);

  // Only an unanswered payment of the same client with another identity counts here.
  expect(mayHavePaid([sent()], 'ann', 'b')).toBe(true); // by another card
  expect(mayHavePaid([sent()], 'ann', 'a')).toBe(false);
  expect(mayHavePaid([sent()], 'bob', 'b')).toBe(false);
  expect(mayHavePaid([sent(200)], 'ann', 'b')).toBe(false);
});

it.each<[boolean, now: number[], ownAmount?: number]>([
  [true, [300.3, 60]],
  [false, [200.2, 10.1]], // somebody has paid as much
  [false, [300.3, 80]],
  [true, [200.2, 10.1], 150], // this payment, whose answer was lost
  [true, [200.2, -89.9], 250], // the last one gets what is above
  [true, [300.3, 60], 150], // it hasn't arrived
  [false, [100.1, 10.1], 150],
])('is still what the user saw to be due: %s, for %j after %s', (is, now, amount) => {
  expect(isStillDue(shares, now, amount)).toBe(is);
});
