/** The tables of invoices and payments. A line refers to the invoice that covers it. */
import type { DateTime, Day } from '../../core/records.ts';
import { type Row, table } from '../../core/store.ts';
import type { StoredDiscount } from '../../estimates/tables.ts';
import type { PaymentMethod } from './records.ts';

export interface StoredInvoice extends Row {
  estimate: number;
  /** Number of the part of the project that the invoice covers; 0 for the whole project. */
  part: number;
  /** The status that was set. The one to show comes from `shownStatus`. */
  status: number;
  /** The estimate's percentage discount, or this invoice's share of a fixed discount. */
  discount: StoredDiscount;
  due: Day;
  portalCode: string;
  created: DateTime;
}

export const invoices = table<StoredInvoice>('invoices', { firstId: 50001, indexes: ['estimate'] });

export interface StoredPayment extends Row {
  client: number;
  /** Id of the user who took the payment. */
  user: number;
  /** The amount paid, which is the sum of the payment's shares. */
  amount: number;
  method: PaymentMethod;
  /** Id of the company's account that received the payment. */
  account: number | null;
  /** The last four digits of the card or bank account; "" for other payment methods. */
  digits: string;
  /** The fee for paying by card, which is charged in addition to the amount. */
  fee: number;
  tips: number;
  notes: string;
  /** Time of the payment, in seconds since 1970. */
  time: number;
}

/** The share of a payment that belongs to a project, or to one of its invoices. */
export interface StoredShare extends Row {
  payment: number;
  estimate: number;
  /** Id of the invoice; null for a deposit, which is used for the next invoice. */
  invoice: number | null;
  /** Whether this was paid before there was an invoice. */
  isDeposit: boolean;
  amount: number;
}

export const payments = table<StoredPayment>('payments', { firstId: 65001, indexes: ['client'] });
export const shares = table<StoredShare>('payment_shares', { indexes: ['estimate', 'payment'] });
