import { cents } from '../../core/money';
import type { CalculationModel } from '../../company/models/estimate.model';
import type { ServiceModel } from '../../company/models/service.model';
import { addUp, pricedLines, type Terms } from '../pricing/totals';

/** Whether the client has declined the line, or hasn't chosen it. */
export const isDeclined = ({ statusId, isOptional, optionalType }: ServiceModel) =>
  statusId === 1 || (isOptional && optionalType === 'unselected');

/** The lines that the client pays for. A bundle counts by its lines. */
export const countedLines = (items: ServiceModel[]) =>
  pricedLines(items.filter((line) => !isDeclined(line))).filter((line) => !isDeclined(line));

/** The parts of an estimate that the server's sums depend on. */
export interface Summed extends Terms {
  items: ServiceModel[];
  calculation: Partial<CalculationModel>;
}

/** Adds up the estimate as the server will. The editor's own sums count declined lines too. */
export function savedSums(estimate: Summed) {
  const { services, discount, tax, total } = addUp(countedLines(estimate.items), estimate);
  const totalPaid = estimate.calculation.totalPaid ?? 0;
  const calculation: CalculationModel = {
    total,
    totalPaid,
    totalInterests: 0,
    totalDue: cents(total - totalPaid),
    totalClearServices: services,
    totalServices: cents(services - discount),
  };
  return { calculation, discountTotal: discount, taxTotal: tax };
}
