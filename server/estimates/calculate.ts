/**
 * The rules for adding up lines, for both estimates and invoices. The app's editor has the same rules
 * in `src/app/estimates/pricing/totals.ts`.
 */
import type { Tax } from '../company/records.ts';
import type { Calculate } from './records.ts';

export const lineStatus = { new: 0, declined: 1, completed: 2 } as const;

interface CountedLine {
  kind: 'service' | 'product' | 'bundle';
  status: (typeof lineStatus)[keyof typeof lineStatus];
  price: number;
  nonTaxable: boolean;
}

interface Discount {
  amount: number;
  percent: boolean;
  comment: string;
}

interface Terms {
  tax: Tax;
  taxIncluded: boolean;
}

/**
 * Rounds an amount to cents. Half a cent is rounded up, even if its binary fraction is slightly smaller, as for 1.005.
 */
export const cents = (amount: number): number =>
  Math.round(Number((amount * 100).toPrecision(15))) / 100;

export const sumOf = (amounts: number[]): number =>
  cents(amounts.reduce((sum, amount) => sum + amount, 0));

/** Whether a line's price counts. That of a bundle doesn't: its lines are in the same list, each with its own price. */
export const counts = ({ kind, status }: Pick<CountedLine, 'kind' | 'status'>): boolean =>
  kind !== 'bundle' && status !== lineStatus.declined;

export function calculate(
  all: CountedLine[],
  discount: Discount,
  { tax, taxIncluded }: Terms,
): Calculate {
  const prices = (nonTaxable: boolean) =>
    sumOf(all.filter((line) => counts(line) && line.nonTaxable === nonTaxable).map((l) => l.price));
  const [taxable, untaxed] = [prices(false), prices(true)];
  const sum = cents(taxable + untaxed);
  const asked = discount.percent ? (sum * discount.amount) / 100 : discount.amount;
  const off = cents(Math.max(0, Math.min(asked, sum)));
  const taxed = cents(taxable - cents(off && (off * taxable) / sum));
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

const paidOff = (sums: Calculate, paid: { amount: number }[]): Calculate => {
  const payments = sumOf(paid.map(({ amount }) => amount));
  return {
    ...sums,
    payments_total: payments,
    total_due: cents(sums.total_with_tax - payments),
  };
};

const added = [
  ...(['sum_taxable', 'sum_non_taxable', 'discount_total', 'sum_for_services'] as const),
  ...(['total_tax', 'total_with_tax'] as const),
];

export interface ProjectSums {
  /** The sums of each invoice, by its id. */
  invoices: Map<number, Calculate>;
  /** The sums of the lines that aren't invoiced yet, with the unused part of a fixed discount. */
  open: Calculate;
  /**
   * The sums of the estimate, which are those of all invoices and open lines added up. If they were computed from all
   * lines at once, rounding could make them differ from what was billed, and a paid project could show an amount due.
   */
  whole: Calculate;
}

export function addUp(
  estimate: Terms & { discount: Discount },
  all: (CountedLine & { invoice: number | null })[],
  billed: { id: number; discount: Discount }[],
  paid: { invoice: number | null; amount: number }[],
): ProjectSums {
  const sums = new Map(
    billed.map(({ id, discount }) => {
      const covered = all.filter(({ invoice }) => invoice === id);
      const money = paid.filter(({ invoice }) => invoice === id);
      return [id, paidOff(calculate(covered, discount, estimate), money)];
    }),
  );

  const { discount } = estimate;
  const used = sumOf(billed.map((one) => one.discount.amount));
  const open = calculate(
    all.filter(({ invoice }) => !invoice),
    discount.percent ? discount : { ...discount, amount: discount.amount - used },
    estimate,
  );
  const parts = [...sums.values(), open];
  const total = added.map((name) => [name, sumOf(parts.map((part) => part[name]))]);
  const whole = paidOff({ ...open, ...Object.fromEntries(total) }, paid);
  return { invoices: sums, open, whole };
}
