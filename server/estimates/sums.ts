/** The sums of stored estimates and invoices. */
import type { Store } from '../core/store.ts';
import { addUp, type ProjectSums } from './calculate.ts';
import { invoices, shares, type StoredInvoice } from '../clients/invoices/tables.ts';
import type { Calculate } from './records.ts';
import { lines, type StoredEstimate } from './tables.ts';

export { calculate, cents, counts, type ProjectSums, sumOf } from './calculate.ts';

export function projectSums(store: Store, estimate: StoredEstimate): ProjectSums {
  const own = { estimate: estimate.id };
  const [all, billed, paid] = [
    store.list(lines, own),
    store.list(invoices, own),
    store.list(shares, own),
  ];
  return addUp(estimate, all, billed, paid);
}

export const estimateSums = (store: Store, estimate: StoredEstimate): Calculate =>
  projectSums(store, estimate).whole;

export const invoiceSums = (
  store: Store,
  { id }: StoredInvoice,
  estimate: StoredEstimate,
): Calculate => projectSums(store, estimate).invoices.get(id)!;

/** The part of a fixed discount that the invoices haven't used, limited by the open amount. */
export const freeDiscount = (store: Store, estimate: StoredEstimate): number =>
  estimate.discount.percent ? 0 : projectSums(store, estimate).open.discount_total;
