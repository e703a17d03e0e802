/** What lines add up to, for estimates and invoices alike. */
import type { Store } from '../core/store.ts';
import { invoices, shares, type StoredInvoice, type StoredShare } from './invoices/tables.ts';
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
    payments_total: 0,
    interests_total: 0,
    total_due: total,
  };
}

const paidOff = (sums: Calculate, paid: StoredShare[]): Calculate => {
  const payments = sumOf(paid.map(({ amount }) => amount));
  return {
    ...sums,
    payments_total: payments,
    total_due: cents(sums.total_with_tax - payments),
  };
};

export function invoiceSums(
  store: Store,
  invoice: StoredInvoice,
  estimate: StoredEstimate,
): Calculate {
  const billed = store.list(lines, { estimate: estimate.id, invoice: invoice.id });
  const paid = store.list(shares, { estimate: estimate.id, invoice: invoice.id });
  return paidOff(calculate(billed, invoice.discount, estimate), paid);
}

/** What is still to be invoiced, with what the invoices have left of a discount in money. */
function openSums(store: Store, estimate: StoredEstimate): Calculate {
  const { id, discount } = estimate;
  const used = store.list(invoices, { estimate: id }).map((one) => one.discount.amount);
  const left = discount.percent ? discount : { ...discount, amount: discount.amount - sumOf(used) };
  return calculate(store.list(lines, { estimate: id, invoice: null }), left, estimate);
}

const added = [
  ...(['sum_taxable', 'sum_non_taxable', 'discount_total', 'sum_for_services'] as const),
  ...(['total_tax', 'total_with_tax'] as const),
];

/**
 * The invoices and what is still to be invoiced, added up: worked out over all lines at once, tax and
 * discount could differ from what the client was billed, and a project that is paid would show a rest.
 */
export function estimateSums(store: Store, estimate: StoredEstimate): Calculate {
  const open = openSums(store, estimate);
  const parts = store
    .list(invoices, { estimate: estimate.id })
    .map((invoice) => invoiceSums(store, invoice, estimate))
    .concat(open);
  const sums = added.map((name) => [name, sumOf(parts.map((part) => part[name]))]);
  const paid = store.list(shares, { estimate: estimate.id });
  return paidOff({ ...open, ...Object.fromEntries(sums) }, paid);
}

/** What the invoices have left of a discount in money, as far as there is something to invoice. */
export const freeDiscount = (store: Store, estimate: StoredEstimate): number =>
  estimate.discount.percent ? 0 : openSums(store, estimate).discount_total;
