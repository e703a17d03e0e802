/** Invoices and payments as they are stored. A line points to the invoice that covers it. */
import type { DateTime, Day } from '../../core/records.ts';
import { type Row, table } from '../../core/store.ts';
import type { StoredDiscount } from '../../estimates/tables.ts';
import type { PaymentMethod } from './records.ts';

export interface StoredInvoice extends Row {
  estimate: number;
  /** 0 when it covers the whole project, else which part of it. */
  part: number;
  /** As it was set: see `shownStatus` for the one that shows. */
  status: number;
  /** The estimate's percentage, or this invoice's share of its money. */
  discount: StoredDiscount;
  due: Day;
  portalCode: string;
  created: DateTime;
}

export const invoices = table<StoredInvoice>('invoices', { firstId: 50001, indexes: ['estimate'] });

export interface StoredPayment extends Row {
  client: number;
  /** Who took it. */
  user: number;
  /** The sum of its shares. */
  amount: number;
  method: PaymentMethod;
  /** The company's account that it went to. */
  account: number | null;
  /** The last four of the card's or the bank account's number, "" for the other methods. */
  digits: string;
  /** For the use of a card, charged on top. */
  fee: number;
  tips: number;
  notes: string;
  /** When it was paid, in seconds since 1970. */
  time: number;
}

/** What of a payment fell to a project, or to one of its invoices. */
export interface StoredShare extends Row {
  payment: number;
  estimate: number;
  /** None while it is a deposit: that passes to the next invoice. */
  invoice: number | null;
  /** Paid before there was an invoice. */
  isDeposit: boolean;
  amount: number;
}

export const payments = table<StoredPayment>('payments', { firstId: 65001, indexes: ['client'] });
export const shares = table<StoredShare>('payment_shares', { indexes: ['estimate', 'payment'] });
