import { PaymentMethod } from '../../signin/configuration.model';
import type { PaymentEntry, PaymentShare } from './payment';

/** What the device remembers of a payment that it has sent. */
export interface SentPayment {
  /** Digest of what was paid. */
  payment: string;
  /** The server carries out a payment once for each mark. */
  mark: string;
  /** Times in milliseconds. */
  sentAt: number;
  /** Nothing while no answer has said so. */
  takenAt?: number;
}

/** Whoever has lost an answer tries again on the same day, or never. */
const REMEMBERED_FOR = 24 * 60 * 60_000;

export const stillKnown = (sent: SentPayment[], now: number) =>
  sent.filter(({ sentAt }) => now - sentAt < REMEMBERED_FOR);

/**
 * What makes two payments the same one. Note, receipt, date and the company's own account don't: with another note it
 * would still be the same money.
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
 * The payment that is being sent once more by a user who can't know that it was taken: its answer was lost, or the dues
 * that they see are older than it, such as those in another tab.
 */
export const repeated = (sent: SentPayment[], payment: string, duesFrom: number) =>
  sent.find((one) => one.payment === payment && (!one.takenAt || one.takenAt >= duesFrom));
