import { cents } from '../../core/money';
import type { ServiceModel } from '../../company/models/service.model';
import type { WorkingEstimate } from '../working-estimate.model';
import { sum } from './line-price';

/** The parts of an estimate that its sums depend on. */
export type Priced = Pick<
  WorkingEstimate,
  'items' | 'discount' | 'tax' | 'calculation' | 'invoices'
>;
type Discount = Pick<WorkingEstimate['discount'], 'amount' | 'isPercent'>;
type Tax = Partial<Pick<WorkingEstimate['tax'], 'value' | 'isInclude'>>;

/** The discount, tax and invoices by which an estimate's lines are added up. */
export interface Terms extends Pick<WorkingEstimate, 'invoices'> {
  discount: Discount;
  tax?: Tax;
}

/** The sums of an estimate, or of a part of it, in money. */
export interface Sums {
  /** The sum of the lines before the discount. */
  services: number;
  discount: number;
  tax: number;
  /** The amount that the client pays. */
  total: number;
}

/** The parts of a line that count for the sums. */
export type SummedLine = Pick<ServiceModel, 'price' | 'nonTaxable' | 'invoiceId'>;

/** The lines that have a price of their own. A bundle is replaced by its lines. */
export const pricedLines = (items: ServiceModel[]) =>
  items.flatMap((line) => (line.type === 'bundle' || line.items ? (line.items ?? []) : [line]));

/**
 * Adds up lines by the server's rules, to the cent. Each invoice is a sum of its own, with its part of a discount in
 * money, and so is what is still to be invoiced.
 */
export function addUp(lines: SummedLine[], { discount, tax, invoices = [] }: Terms): Sums {
  const { isPercent, amount } = discount;
  const usedBy = (invoice: (typeof invoices)[0]) => Number(invoice.discount?.amount) || 0;
  const isOpen = ({ invoiceId }: SummedLine) => !invoices.some(({ _id }) => _id === invoiceId);
  const parts = [
    ...invoices.map((invoice) => {
      const billed = lines.filter(({ invoiceId }) => invoiceId === invoice._id);
      return addPart(billed, { isPercent, amount: isPercent ? amount : usedBy(invoice) }, tax);
    }),
    addPart(
      lines.filter(isOpen),
      { isPercent, amount: isPercent ? amount : amount - sum(invoices, usedBy) },
      tax,
    ),
  ];
  const total = (name: keyof Sums) => cents(sum(parts, (part) => part[name]));
  return {
    services: total('services'),
    discount: total('discount'),
    tax: total('tax'),
    total: total('total'),
  };
}

/** Adds up the lines of one invoice, or those that are still to be invoiced. */
export function addPart(lines: SummedLine[], discount: Discount, tax?: Tax): Sums {
  const priceOf = (isNonTaxable: boolean) =>
    cents(
      sum(
        lines.filter(({ nonTaxable }) => !!nonTaxable === isNonTaxable),
        ({ price }) => cents(Number(price) || 0),
      ),
    );
  const taxable = priceOf(false);
  const services = cents(taxable + priceOf(true));
  const amount = Number(discount.amount) || 0;
  const asked = discount.isPercent ? (services * amount) / 100 : amount;
  // lines may have gone since the discount was given
  const off = cents(Math.max(0, Math.min(asked, services)));
  const taxed = cents(taxable - cents(off && (off * taxable) / services));
  const value = Number(tax?.value) || 0;
  const totalTax = cents((taxed * value) / (tax?.isInclude ? 100 + value : 100));
  return {
    services,
    discount: off,
    tax: totalTax,
    total: cents(services - off + (tax?.isInclude ? 0 : totalTax)),
  };
}

/**
 * Sums the estimate in place: its discount and tax in money, and `calculation`. Every line counts, also one that the client
 * may decline: `savedSums` leaves declined lines out.
 */
export function sumEstimate(estimate: Priced): void {
  const { items, discount, tax } = estimate;
  const lines = pricedLines(items);
  const sums = addUp(lines, estimate);
  discount.total = sums.discount;
  if (tax) tax.total = sums.tax;

  const bundles = items.filter((line) => !lines.includes(line));
  const companyCost = sum([...lines, ...bundles], (line) => line.companyCost);
  estimate.calculation = {
    ...estimate.calculation,
    totalServices: sums.services,
    totalDue: sums.total,
    companyCost,
    companyProfit: sums.services - sums.discount - companyCost - (tax?.isInclude ? sums.tax : 0),
  };
}
