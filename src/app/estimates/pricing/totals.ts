import { cents } from '../../core/money';
import type { ServiceModel } from '../../signin/models/service.model';
import type { WorkingEstimate } from '../working-estimate.model';
import { sum } from './line-price';

type Priced = Pick<WorkingEstimate, 'items' | 'discount' | 'tax' | 'calculation'>;

/** The lines that have a price of their own: a bundle stands for its lines. */
export const pricedLines = (items: ServiceModel[]) =>
  items.flatMap((line) => (line.type === 'bundle' || line.items ? (line.items ?? []) : [line]));

/**
 * Sums the estimate in place: its discount and tax in money, and `calculation`. Every line counts, also one that the client
 * may decline: what the server sums after the save leaves declined lines out.
 */
export function sumEstimate(estimate: Priced): void {
  const { items, discount, tax } = estimate;
  const lines = pricedLines(items);
  const taxable = sum(
    lines.filter(({ nonTaxable }) => !nonTaxable),
    ({ price }) => price,
  );
  const totalServices = sum(lines, ({ price }) => price);
  const nonTaxable = totalServices - taxable;

  const amount = Number(discount.amount) || 0;
  const asked = discount.isPercent ? (totalServices * amount) / 100 : amount;
  // lines may have gone since the discount was given
  discount.total = cents(Math.min(asked, totalServices));
  const share = (part: number) => cents((part * discount.total) / totalServices) || 0;
  const taxed = taxable - share(taxable);

  const value = Number(tax?.value) || 0;
  const taxTotal = cents((taxed * value) / (tax?.isInclude ? 100 + value : 100));
  if (tax) tax.total = taxTotal;

  const companyCost =
    sum(lines, (line) => line.companyCost) +
    sum(
      items.filter((line) => !lines.includes(line)),
      (bundle) => bundle.companyCost,
    );
  estimate.calculation = {
    ...estimate.calculation,
    totalServices,
    totalDue: taxed + nonTaxable - share(nonTaxable) + (tax?.isInclude ? 0 : taxTotal),
    companyCost,
    companyProfit: totalServices - discount.total - companyCost - (tax?.isInclude ? taxTotal : 0),
  };
}
