/** Invoices as they are stored. A line points to the invoice that covers it. */
import type { DateTime, Day } from '../../core/records.ts';
import { type Row, table } from '../../core/store.ts';
import type { StoredDiscount } from '../tables.ts';

export interface StoredInvoice extends Row {
  estimate: number;
  /** 0 when it covers the whole project, else which part of it. */
  part: number;
  /** As it was set: see `invoiceStatusOf` for the one that shows. */
  status: number;
  /** The estimate's percentage, or this invoice's share of its money. */
  discount: StoredDiscount;
  due: Day;
  portalCode: string;
  created: DateTime;
}

export const invoices = table<StoredInvoice>('invoices', { firstId: 50001, indexes: ['estimate'] });
