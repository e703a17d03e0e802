import { cents } from '../../core/money';
import type { CalculationModel } from '../../signin/models/estimate.model';
import type { ServiceModel } from '../../signin/models/service.model';
import { sum } from '../pricing/line-price';
import { pricedLines } from '../pricing/totals';
import type { WorkingEstimate } from '../working-estimate.model';

/** The client has declined the line, or hasn't chosen it. */
export const isDeclined = ({ statusId, isOptional, optionalType }: ServiceModel) =>
  statusId === 1 || (isOptional && optionalType === 'unselected');

/** A bundle counts by its lines. */
export const countedLines = (items: ServiceModel[]) =>
  pricedLines(items.filter((line) => !isDeclined(line))).filter((line) => !isDeclined(line));

/**
 * What the server will make of the estimate. The editor's own sums count declined lines too, and may differ by a cent or
 * two.
 */
export function savedSums({ items, discount, tax, calculation }: WorkingEstimate) {
  const priceOf = (isNonTaxable: boolean) =>
    cents(
      sum(
        countedLines(items).filter(({ nonTaxable }) => !!nonTaxable === isNonTaxable),
        ({ price }) => cents(Number(price) || 0),
      ),
    );
  const [taxable, nonTaxable] = [priceOf(false), priceOf(true)];
  const totalClearServices = cents(taxable + nonTaxable);
  const amount = Number(discount.amount) || 0;
  const asked = discount.isPercent ? (totalClearServices * amount) / 100 : amount;
  const off = cents(Math.max(0, Math.min(asked, totalClearServices)));
  const taxed = taxable - cents(off && (off * taxable) / totalClearServices);
  const value = Number(tax.value) || 0;
  const totalTax = cents((taxed * value) / (tax.isInclude ? 100 + value : 100));

  const totalServices = cents(totalClearServices - off);
  const total = cents(totalServices + (tax.isInclude ? 0 : totalTax));
  const totalPaid = calculation.totalPaid ?? 0;
  const sums: CalculationModel = {
    ...{ total, totalPaid, totalServices, totalClearServices, totalInterests: 0 },
    totalDue: cents(total - totalPaid),
  };
  return { calculation: sums, discountTotal: off, taxTotal: totalTax };
}
