import { cents } from '../../core/money';
import { PaymentMethod } from '../../company/configuration.model';
import { paidShares, type PaymentEntry, type PaymentShare } from './payment';

/** What the device remembers of a payment that it has sent. */
export interface SentPayment {
  /** Digest of the payment: who pays, how much, how and for what. */
  payment: string;
  /** Digest of the client who paid. */
  client: string;
  /** Idempotency key: the server carries out a payment once for each. */
  mark: string;
  /** When the payment was last sent, in milliseconds. */
  sentAt: number;
  /** When the server was first known to have taken the payment, in milliseconds; undefined without such an answer. */
  takenAt?: number;
}

/** Milliseconds that a payment is remembered: a user who has lost an answer tries again on the same day, or never. */
const REMEMBERED_FOR = 24 * 60 * 60_000;

export const stillKnown = (sent: SentPayment[], now: number) =>
  sent.filter(({ sentAt }) => now - sentAt < REMEMBERED_FOR);

/**
 * The text by which two payments are the same one. It leaves out the note, receipt, date and the company's own account:
 * with another note it would still be the same money.
 */
export function identityOf(entry: PaymentEntry, shares: PaymentShare[]): string {
  const { clientId, amount, tips, paymentMethod, cardId, accountNumber } = entry;
  const sources: Record<number, unknown> = {
    [PaymentMethod.CreditCard]: cardId,
    [PaymentMethod.ACH]: accountNumber.trim(),
  };
  const parts = shares.map((share) => [share.invoiceId ?? share.estimateId, share.amount]);
  const source = sources[paymentMethod ?? 0];
  return JSON.stringify([clientId, amount, tips || 0, paymentMethod, source, parts]);
}

/**
 * Whether sending this payment again is a repeat, because the user can't know that it was taken: its answer was lost,
 * or the dues that they see are older than it, such as those in another tab.
 */
export const isRepeated = ({ takenAt }: SentPayment, duesFrom: number) =>
  !takenAt || takenAt >= duesFrom;

/** Whether the client may have paid already in another way, such as by another card, because that answer was lost. */
export const mayHavePaid = (sent: SentPayment[], client: string, payment: string) =>
  sent.some((one) => one.client === client && one.payment !== payment && !one.takenAt);

/**
 * Whether the present dues, in the order of the shares, are those that the user has seen. `amount`: that of the same
 * payment, when the server may have taken it since.
 */
export function isStillDue(shares: PaymentShare[], now: number[], amount?: number): boolean {
  const isDue = (paid: number[]) =>
    shares.every(({ due }, place) => cents(due - paid[place]) === cents(now[place]));
  if (isDue(shares.map(() => 0))) return true;
  return amount !== undefined && isDue(paidShares(amount, shares).map((share) => share.amount));
}
