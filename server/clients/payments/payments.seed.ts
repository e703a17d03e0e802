/** The payments that a new company starts with. Estimates are identified by their index in the seed's history. */
import { at, daysSince, instantOf, now } from '../../core/clock.ts';
import type { Actor } from '../../core/domain.ts';
import { leads } from '../../leads/tables.ts';
import { addFile } from '../../media/files.ts';
import { daysAgo, png } from '../../seeding.ts';
import { invoiceSums, sumOf } from '../../estimates/sums.ts';
import type { StoredEstimate } from '../../estimates/tables.ts';
import { addPayment, cardFee, type Share } from './payments.changes.ts';
import type { PaymentMethod } from '../invoices/records.ts';
import { invoices } from '../invoices/tables.ts';

/**
 * One payment as the tables below describe it. `amount` goes to each invoice in `on`, not to all
 * of them together.
 */
interface Received {
  method: PaymentMethod;
  /** Indexes of the project's invoices that were paid. */
  on?: number[];
  /** The amount paid; without it, everything that was due. */
  amount?: number;
  /** Amount that was paid in excess. */
  above?: number;
  tips?: number;
  notes?: string;
  hasReceipt?: true;
}

/**
 * Names for the numbers of `PaymentMethod`, which has no 5. `as const` keeps them as literal
 * types, so that they fit that type and can serve as keys.
 */
const [cash, card, cheque, debit, bank] = [1, 2, 3, 4, 6] as const;

/** Payments before there was an invoice, by the index of the estimate. The last estimate still has none. */
const deposits: Record<number, Received> = {
  9: { method: cheque, amount: 300, notes: 'Half of the stump, as agreed' },
  21: { method: cash, amount: 250 },
  22: { method: debit, amount: 100 },
};

/**
 * Payments for invoices, by the index of the estimate. The numbers in `on` are positions among the
 * estimate's invoices, not ids. Payments of one estimate are received in the order given here, and
 * a later one without an amount pays what is still due by then.
 */
const received: Record<number, Received[]> = {
  1: [{ method: card, on: [0, 1], notes: 'Both invoices at once' }],
  2: [
    { method: cheque, on: [0], hasReceipt: true, notes: 'Cheque no. 118' },
    { method: cheque, on: [1] },
    { method: cash, on: [2], amount: 100, notes: 'The rest comes at the end of the month' },
  ],
  4: [
    { method: cash, on: [0], tips: 20 },
    { method: cash, on: [1] },
  ],
  5: [{ method: bank, on: [0, 1] }],
  7: [
    { method: bank, on: [0] },
    { method: bank, on: [1], above: 33, notes: 'Rounded up by mistake' },
  ],
  8: [{ method: debit, on: [0], tips: 15 }],
  9: [{ method: cheque, on: [1], amount: 800 }],
  11: [{ method: bank, on: [0] }],
  12: [{ method: cash, on: [0], tips: 30, notes: 'For the crew.\nThank you!' }],
  13: [{ method: debit, on: [0] }],
  14: [{ method: cheque, on: [0], hasReceipt: true }],
};

/**
 * Has to run before the estimate's invoices are created: a deposit waits without an invoice until
 * `addInvoice` uses it for the next one.
 */
export function seedDeposit(actor: Actor, estimate: StoredEstimate, index: number): void {
  const deposit = deposits[index];
  if (!deposit) return;
  // The assertion holds because each entry of `deposits` has an amount. A new entry needs one too,
  // as there is no invoice yet from which to take a sum.
  const share = { estimate: estimate.id, invoice: null, amount: deposit.amount! };
  // Five days after the estimate was created: for one that is 40 days old, this is 35 days ago.
  at(daysAgo(daysSince(estimate.created) - 5, index), () =>
    receive(actor, estimate, deposit, [share]),
  );
}

/**
 * Has to run after the invoices exist, as it finds them by position. An estimate without an entry
 * in `received` gets no payments.
 */
export function seedPayments(actor: Actor, estimate: StoredEstimate, index: number): void {
  const { store } = actor;
  for (const payment of received[index] ?? []) {
    const paid = store
      .list(invoices, { estimate: estimate.id })
      .filter((_, place) => payment.on?.includes(place));
    const parts = paid.map((invoice): Share => {
      // Calculated anew for each payment, so it takes into account deposits and the payments
      // stored in earlier rounds.
      const due = invoiceSums(store, invoice, estimate).total_due;
      return { estimate: estimate.id, invoice: invoice.id, amount: payment.amount ?? due };
    });
    // within twelve days, and never later than yesterday
    const days = Math.max(1, daysSince(paid.at(-1)!.created) - 12);
    // For a last invoice of 30 days ago this is 18 days ago; for one of 5 days ago, 12 days later
    // would be in the future, so it becomes yesterday.
    at(daysAgo(days, index), () => receive(actor, estimate, payment, parts));
  }
}

function receive(actor: Actor, { lead }: StoredEstimate, payment: Received, parts: Share[]): void {
  const { store, user } = actor;
  const { method, above = 0, tips = 0, notes = '', hasReceipt } = payment;
  const { client } = store.need(leads, lead);
  // The excess is part of the total but of no share. `addPayment` finds it as the difference and
  // adds it to the last share, which makes that invoice overpaid.
  const amount = sumOf([...parts.map((part) => part.amount), above]);
  // Only card and bank payments have digits; the others get an empty text. `now()` follows the
  // time set by `at`, so the payment is dated in the past, and dividing by 1000 turns milliseconds
  // into seconds.
  const { id } = addPayment(
    actor,
    {
      client,
      amount,
      method,
      tips,
      notes,
      account: 4000,
      digits: { [card]: '4242', [bank]: '6789' }[method as number] ?? '',
      fee: method === card ? cardFee(store, amount, 'CREDIT') : 0,
      time: instantOf(now()) / 1000,
    },
    parts,
  );
  if (!hasReceipt) return;
  addFile(store, {
    name: 'cheque.png',
    bytes: (picture ??= drawCheque()),
    uploader: user.id,
    client,
    owner: { kind: 'payment', id },
  });
}

/**
 * The drawn cheque, made when the first receipt needs it and then used again for the others.
 */
let picture: Buffer | undefined;

/** Draws a picture of a cheque, with lines of writing on pale green paper. */
function drawCheque(): Buffer {
  // Each entry is a stroke of writing: its left end, its height on the paper and its right end, in
  // pixels.
  const lines = [
    [30, 24, 130],
    [230, 24, 290],
    [30, 60, 220],
    [30, 84, 250],
    [200, 116, 290],
  ] as const;
  return png(320, 150, (x, y) => {
    // The smallest distance to an edge decides, which gives a border of four pixels on all sides.
    if (Math.min(x, y, 319 - x, 149 - y) < 4) return [120, 160, 140];
    // Strokes are five pixels thick: one at height 24 covers the rows 22 to 26.
    const isInk = lines.some(([from, top, to]) => x > from && x < to && Math.abs(y - top) < 3);
    return isInk ? [50, 60, 90] : [226, 240, 230];
  });
}
