import { type DateSettings, formatDate, parseDate } from '../../core/dates';
import type { MediaFile } from '../../core/media-file';
import { cents } from '../../core/money';
import { PaymentMethod } from '../../company/configuration.model';
import type { CreditCard } from '../cards/credit-card';

/** What the user enters for a payment, by the names of the form's fields. */
export interface PaymentEntry {
  clientId?: number;
  paymentMethod?: number | null;
  cardId?: number | null;
  bankName: string;
  routingNumber: string;
  accountNumber: string;
  accountType: string;
  accountName: string;
  amount: number | null;
  paymentAccountId?: number | null;
  tips: number | null;
  note: string;
  /** The receipt's file, at most one. */
  file: MediaFile[];
}

/** The part of a payment that is for an invoice, or for an estimate as its deposit. */
export interface PaymentShare {
  type: 'estimate' | 'invoice';
  estimateId: number;
  invoiceId?: number;
  amount: number;
  /** The amount that was due when the user saw it. */
  due: number;
}

/** The part of a payment that exceeds the dues it is for. */
export const surplusOf = ({ amount }: PaymentEntry, shares: PaymentShare[]) =>
  cents((amount ?? 0) - shares.reduce((sum, { due, amount }) => sum + Math.min(due, amount), 0));

/**
 * Whether the amount seems to contain the tip, which the server counts besides it: without the tip, it is just what the
 * client owes for all that it pays off. Somebody who owes $1,469 gives $1,500 for both.
 */
export function containsTip({ amount, tips }: PaymentEntry, shares: PaymentShare[]): boolean {
  const paidOff = shares.filter((share) => share.amount >= share.due);
  const owed = paidOff.reduce((sum, { due }) => sum + due, 0);
  return !!tips && cents(owed + tips) === cents(amount ?? 0);
}

/** The shares as the server pays them: what exceeds them all goes to the last one. */
export function paidShares(amount: number, shares: PaymentShare[]): PaymentShare[] {
  const rest = shares.reduce((left, share) => left - share.amount, amount);
  const last = shares.at(-1);
  return shares.map((share) =>
    share === last ? { ...share, amount: share.amount + rest } : share,
  );
}

/** The company's settings for payments, as `ConfigService` has them. */
export interface PaymentSettings {
  accounts(): readonly unknown[];
  /** Id of the method "by card". */
  defaultPaymentMethod(): number;
  /** The fee for payments by card, in percent; 0 without one. */
  cc_extra_fee(): number;
  cc_fee_applies_on_above(): number;
  cc_fee_not_charge_debit_cards(): boolean;
}

const BANK_FIELDS = [
  'bankName',
  'routingNumber',
  'accountNumber',
  'accountType',
  'accountName',
] as const;

export const newPayment = (clientId?: number): PaymentEntry => ({
  clientId,
  paymentMethod: null,
  cardId: null,
  bankName: '',
  routingNumber: '',
  accountNumber: '',
  accountType: '',
  accountName: '',
  amount: 0,
  paymentAccountId: null,
  tips: null,
  note: '',
  file: [],
});

export const isByCard = ({ paymentMethod }: PaymentEntry, settings: PaymentSettings) =>
  paymentMethod === settings.defaultPaymentMethod();

export const isByBank = ({ paymentMethod }: PaymentEntry) => paymentMethod === PaymentMethod.ACH;

/** Whether a receipt can be added: what the company's server collects by itself, by card or bank, has none. */
export const hasReceipt = (entry: PaymentEntry, settings: PaymentSettings) =>
  !!entry.paymentMethod && !isByCard(entry, settings) && !isByBank(entry);

/** Whether the payment can be sent. */
export function isComplete(entry: PaymentEntry, settings: PaymentSettings): boolean {
  return (
    !!entry.paymentMethod &&
    !!entry.amount &&
    (!settings.accounts().length || !!entry.paymentAccountId) &&
    (!isByCard(entry, settings) || !!entry.cardId) &&
    (!isByBank(entry) || BANK_FIELDS.every((name) => !!entry[name].trim()))
  );
}

/** Whether the server charges the card's fee on top of the amount. */
export function hasCardFee(
  entry: PaymentEntry,
  settings: PaymentSettings,
  card?: Pick<CreditCard, 'isDebit'>,
): boolean {
  return (
    isByCard(entry, settings) &&
    !!settings.cc_extra_fee() &&
    !!entry.amount &&
    entry.amount >= settings.cc_fee_applies_on_above() &&
    !(settings.cc_fee_not_charge_debit_cards() && card?.isDebit)
  );
}

/** The fields of the request that sends a payment, without those that are empty. */
export function paymentFields(
  entry: PaymentEntry,
  shares: PaymentShare[],
  dates: DateSettings,
): [name: string, value: string][] {
  const bank = isByBank(entry) ? entry : undefined;
  const projects = shares.map(({ type, estimateId, invoiceId, amount }) => ({
    estimate_id: estimateId,
    ...(type === 'invoice' && { invoice_id: invoiceId }),
    amount: cents(amount),
    type,
  }));
  const fields = {
    amount: cents(entry.amount ?? 0),
    payment_account: entry.paymentAccountId,
    payment_method_int: entry.paymentMethod,
    // it names no zone, so the server reads it by the company's clock
    payment_date: formatDate(dates, parseDate(null, dates.timezone()), 'all'),
    payment_notes: entry.note.trim(),
    client_id: entry.clientId,
    aba_routing_number: bank?.routingNumber.trim(),
    account_number: bank?.accountNumber.trim(),
    bank_account_name: bank?.accountName.trim(),
    bank_account_type: bank?.accountType,
    bank_name: bank?.bankName.trim(),
    projects: JSON.stringify(projects),
    tips: cents(entry.tips ?? 0),
    cc_id: entry.cardId,
  };
  return Object.entries(fields).flatMap(([name, value]) =>
    value ? [[name, String(value)] satisfies [string, string]] : [],
  );
}
