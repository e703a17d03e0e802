/** Calls for payments that the app takes from clients. */
import { DECLINING_NUMBER } from '../cards.ts';
import { cards, clients } from '../tables.ts';
import { forFieldWorkers } from '../../core/access.ts';
import { instantOf, now } from '../../core/clock.ts';
import {
  type CallRequest,
  digestOf,
  type Domain,
  existing,
  Refusal,
  sentFiles,
  text,
} from '../../core/domain.ts';
import { idOf, isGiven, listOf, numberOf, objectOf } from '../../core/fields.ts';
import type { DateTime } from '../../core/records.ts';
import { type Row, table } from '../../core/store.ts';
import { leads } from '../../leads/tables.ts';
import { addFile } from '../../media/files.ts';
import { checkSize } from '../../media/sent-files.ts';
import { realId } from '../../offline/temporary-ids.ts';
import { company } from '../../company/company.ts';
import type { Configuration } from '../../company/records.ts';
import { cents } from '../../estimates/sums.ts';
import { estimates } from '../../estimates/tables.ts';
import { addPayment, cardFee, type Share } from './payments.changes.ts';
import type { PaymentMethod } from '../invoices/records.ts';
import { invoices, type StoredPayment } from '../invoices/tables.ts';

/**
 * Ids of the two payment methods that need further fields, see `checkedMethod`.
 */
const byCard = 2;
const byBank = 6;

/** Payments of the last seconds, to recognise repeated requests from apps that don't mark these. */
const recent = table<Row & { digest: string; time: number }>('recent_payments', {
  purpose: 'traffic',
  indexes: ['digest'],
});
/**
 * In milliseconds, counted from the request that was accepted. A repeat doesn't extend it: after a
 * payment at 0 s, a copy at 9 s is dropped, but one at 11 s pays again.
 */
const REPEATED_WITHIN = 10_000;

/**
 * Tells whether the same user sent the same fields and files within the last seconds, and
 * remembers the request if not. Calling it twice for one request would therefore report a repeat.
 */
function isRepeat({ store, user, body }: CallRequest): boolean {
  const { payment_date: _, ...fields } = body; // a minute may end between the two
  const files = sentFiles(body).map(({ name, bytes }) => [name, bytes.length]);
  const digest = digestOf([user.id, fields, files]);
  const time = Date.now();
  // Old entries must go before the search, which compares digests and doesn't look at the time.
  for (const former of store.list(recent)) {
    if (time - former.time > REPEATED_WITHIN) store.remove(recent, former.id);
  }
  if (store.find(recent, { digest })) return true;
  store.add(recent, { digest, time });
  return false;
}

/** Reads a time in the company's format, such as "03/05/2026 02:30 PM". */
function timeOf({ date_format }: Pick<Configuration, 'date_format'>, written: string): DateTime {
  // Date reads such dates with the month first, so "05/03/2026" in a company with dd/mm/yyyy
  // becomes "03/05/2026".
  const english =
    date_format === 'dd/mm/yyyy' ? written.replace(/^(\d+)\/(\d+)/, '$2/$1') : written;
  // Reading the time as UTC keeps its digits, whatever the server's time zone: "03/05/2026 02:30
  // PM" gives "2026-03-05 14:30:00". `instantOf` turns that into an instant later. Text without a
  // four-digit year and a time becomes an invalid date and is refused, and so is the year 275000,
  // which Date itself could hold.
  const time = new Date(/\b\d{4}\b.*\d:\d\d/.test(english) ? `${english} UTC` : '');
  if (isNaN(+time)) throw new Refusal(400, 'The date of the payment cannot be read');
  return time.toISOString().slice(0, 19).replace('T', ' ');
}

/**
 * Reads the list of what is paid for from its JSON and resolves each entry to an estimate, with an
 * invoice or, for a deposit, null. One bad entry refuses the whole payment.
 */
function sentShares(request: CallRequest, client: number): Share[] {
  const { store, body } = request;
  const unclear = () => new Refusal(400, 'It cannot be read what the payment is for');
  let sent: unknown;
  try {
    sent = JSON.parse(text(body.projects));
  } catch {
    // reported below
  }
  const shares = listOf(sent)
    .map(objectOf)
    .map(({ type, estimate_id, invoice_id, amount }): Share => {
      // a missing amount must not be read as 0, as the last share gets what the others leave
      const part = isGiven(amount) ? Number(text(amount)) : NaN;
      // Written as a negation because NaN fails each comparison: `part < 0` would let it through.
      // A share of 0 is allowed.
      if (!(part >= 0) || !['estimate', 'invoice'].includes(text(type))) throw unclear();
      const estimate = store.get(estimates, realId(request, 'estimate', estimate_id));
      const invoice =
        type === 'invoice'
          ? store.get(invoices, realId(request, 'invoice', invoice_id))
          : undefined;
      // The client is found through the estimate's lead. An unknown estimate gets the same refusal
      // as one of another client.
      const isTheirs = estimate && store.need(leads, estimate.lead).client === client;
      // The invoice must also belong to the estimate that is named with it, or money for one
      // project could be booked on another.
      if (!isTheirs || (type === 'invoice' && invoice?.estimate !== estimate.id)) {
        throw new Refusal(200, 'This project belongs to another client');
      }
      return {
        estimate: estimate.id,
        invoice: invoice?.id ?? null,
        amount: cents(part),
      };
    });
  // Also reached when the JSON couldn't be parsed, since `sent` is then undefined.
  if (!shares.length) throw unclear();
  return shares;
}

/** Checks the fields that the payment method needs. Of a card's or account's number, only the last digits are kept. */
function checkedMethod(
  { store, body }: CallRequest,
  client: number,
  amount: number,
): Pick<StoredPayment, 'method' | 'digits' | 'fee'> {
  const settings = company(store);
  const method = idOf(body.payment_method_int) as PaymentMethod;
  if (!settings.payment_methods[method]) {
    throw new Refusal(400, 'There is no such method of payment');
  }
  if (method === byCard) {
    const card = store.get(cards, idOf(body.cc_id));
    // A card that doesn't exist gives undefined here and is refused like another client's card.
    if (card?.client !== client) throw new Refusal(200, 'The client has no such card');
    if (card.number === DECLINING_NUMBER) throw new Refusal(200, 'The card was declined');
    return { method, digits: card.number, fee: cardFee(store, amount, card.species) };
  }
  if (method === byBank) {
    const { aba_routing_number, account_number, bank_account_name, bank_name } = body;
    const isWhole =
      [aba_routing_number, account_number, bank_account_name, bank_name].every((field) =>
        text(field).trim(),
      ) && ['checking', 'savings'].includes(text(body.bank_account_type));
    if (!isWhole) throw new Refusal(200, 'The details of the bank account are not complete');
    // "1234567" is kept as "4567".
    return { method, digits: text(account_number).slice(-4), fee: 0 };
  }
  return { method, digits: '', fee: 0 };
}

function processPayment(request: CallRequest): void {
  const { store, user, body } = request;
  // Returns without an error, so the app sees a repeat as a success. Requests with a mark skip
  // this check, as two equal payments with different marks are both meant.
  if (!isGiven(body.request_mark) && isRepeat(request)) return;

  const settings = company(store);
  const client = existing(store.get(clients, idOf(body.client_id)), 'client', 200).id;
  const amount = cents(numberOf(body.amount));
  if (amount <= 0) throw new Refusal(200, 'The amount of the payment is missing');
  if (amount >= 1e12) throw new Refusal(200, 'The amount of the payment is too large');
  const shares = sentShares(request, client);
  const [receipt] = sentFiles(body);
  // Checked before the payment is added, so that a receipt of the wrong size is refused before any
  // money is booked.
  if (receipt) checkSize(store, receipt);

  // An unknown account is stored as null and negative tips as 0. Without a date, the payment
  // counts as made now. Dividing by 1000 turns milliseconds into seconds.
  const payment = addPayment(
    request,
    {
      client,
      amount,
      ...checkedMethod(request, client, amount),
      account: settings.accounts.find(({ id }) => id === idOf(body.payment_account))?.id ?? null,
      tips: Math.max(0, cents(numberOf(body.tips))),
      notes: text(body.payment_notes),
      time:
        instantOf(isGiven(body.payment_date) ? timeOf(settings, text(body.payment_date)) : now()) /
        1000,
    },
    shares,
  );
  // Comes last because the file is filed under the id of the new payment.
  if (receipt) {
    const owner = { kind: 'payment', id: payment.id } as const;
    addFile(store, { ...receipt, uploader: user.id, client, owner });
  }
}

export const paymentsDomain: Domain = {
  calls: { 'POST /projects/process-payment': forFieldWorkers(processPayment) },
};
