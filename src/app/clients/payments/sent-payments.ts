import { cents } from '../../core/money';
import { PaymentMethod } from '../../signin/configuration.model';
import type { PaymentEntry, PaymentShare } from './payment';

/** What the device remembers of a payment that it has sent. */
export interface SentPayment {
  /** Digest of what was paid. */
  payment: string;
  /** Digest of who paid. */
  client: string;
  /** The server carries out a payment once for each mark. */
  mark: string;
  /** Times in milliseconds. That of the last try. */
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
 * Whether a user who sends this payment once more can't know that it was taken: its answer was lost, or the dues that they
 * see are older than it, such as those in another tab.
 */
export const isRepeated = ({ takenAt }: SentPayment, duesFrom: number) =>
  !takenAt || takenAt >= duesFrom;

/** Whether the client may have paid already in another way, such as by another card, as that answer was lost. */
export const mayHavePaid = (sent: SentPayment[], client: string, payment: string) =>
  sent.some((one) => one.client === client && one.payment !== payment && !one.takenAt);

/**
 * Whether the dues of now, in the order of the shares, are those that the user has seen. `amount`: of the same payment,
 * when the server may have taken it since they were seen; what no share names goes to the last one.
 */
export function isStillDue(shares: PaymentShare[], now: number[], amount?: number): boolean {
  const isDue = (paid: number[]) =>
    shares.every(({ due }, place) => cents(due - paid[place]) === cents(now[place]));
  if (isDue(shares.map(() => 0))) return true;
  if (amount === undefined) return false;
  const paid = shares.map((share) => share.amount);
  paid[paid.length - 1] += amount - paid.reduce((sum, part) => sum + part, 0);
  return isDue(paid);
}
