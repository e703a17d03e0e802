/** What lines add up to, for estimates and invoices alike. */
import type { Store } from '../core/store.ts';
import { invoices, type StoredInvoice } from './invoices/tables.ts';
import type { Calculate } from './records.ts';
import {
  lines,
  lineStatus,
  type StoredDiscount,
  type StoredEstimate,
  type StoredLine,
} from './tables.ts';

/** Half a cent goes up, also where the binary fraction lies just below it (1.005). */
export const cents = (amount: number): number =>
  Math.round(Number((amount * 100).toPrecision(15))) / 100;

export const sumOf = (amounts: number[]): number =>
  cents(amounts.reduce((sum, amount) => sum + amount, 0));

/** A bundle counts by its own lines. */
export const counts = ({ kind, status }: StoredLine): boolean =>
  kind !== 'bundle' && status !== lineStatus.declined;

export function calculate(
  all: StoredLine[],
  discount: StoredDiscount,
  { tax, taxIncluded }: Pick<StoredEstimate, 'tax' | 'taxIncluded'>,
): Calculate {
  const prices = (nonTaxable: boolean) =>
    sumOf(all.filter((line) => counts(line) && line.nonTaxable === nonTaxable).map((l) => l.price));
  const [taxable, untaxed] = [prices(false), prices(true)];
  const sum = cents(taxable + untaxed);
  const asked = discount.percent ? (sum * discount.amount) / 100 : discount.amount;
  const off = cents(Math.max(0, Math.min(asked, sum)));
  const taxed = taxable - cents(off && (off * taxable) / sum);
  const totalTax = cents((taxed * tax.value) / (taxIncluded ? 100 + tax.value : 100));
  const total = cents(sum - off + (taxIncluded ? 0 : totalTax));
  return {
    sum_taxable: taxable,
    sum_non_taxable: untaxed,
    discount_total: off,
    discount_comment: discount.comment,
    sum_for_services: cents(sum - off),
    tax_rate: tax.rate,
    tax_value: tax.value,
    total_tax: totalTax,
    total_with_tax: total,
    payments_total: 0, // the server takes no payments
    interests_total: 0,
    total_due: total,
  };
}

export function estimateSums(store: Store, estimate: StoredEstimate): Calculate {
  return calculate(store.list(lines, { estimate: estimate.id }), estimate.discount, estimate);
}

export function invoiceSums(
  store: Store,
  invoice: StoredInvoice,
  estimate: StoredEstimate,
): Calculate {
  const billed = store.list(lines, { estimate: estimate.id, invoice: invoice.id });
  return calculate(billed, invoice.discount, estimate);
}

/** What the invoices have left of a discount in money. */
export function freeDiscount(store: Store, estimate: StoredEstimate): number {
  if (estimate.discount.percent) return 0;
  const used = store.list(invoices, { estimate: estimate.id }).map((one) => one.discount.amount);
  return Math.max(0, cents(estimateSums(store, estimate).discount_total - sumOf(used)));
}
