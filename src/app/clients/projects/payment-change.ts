import { cents } from '../../core/money';
import type { CalculationModel } from '../../company/models/estimate.model';
import type { Project } from './project.model';

/**
 * Lowers what is due on a record by a payment, until the server tells what else has changed. `seen`: the project before the
 * payment; what has another sum by now includes it.
 */
export function withPayment(
  project: Project,
  paidFor: number,
  amount: number,
  seen: Project,
): Project {
  const before = [seen.estimate, ...seen.invoices].find((record) => record?._id === paidFor);
  const paid = <T extends { _id: number; calculation?: CalculationModel }>(record: T): T => {
    const { calculation } = record;
    if (record._id !== paidFor || !calculation) return record;
    if (calculation.totalPaid !== before?.calculation?.totalPaid) return record;
    const totalPaid = cents(calculation.totalPaid + Number(amount));
    const totalDue = cents(calculation.totalDue - Number(amount));
    return { ...record, calculation: { ...calculation, totalPaid, totalDue } };
  };
  const { estimate, invoices } = project;
  return { ...project, estimate: estimate && paid(estimate), invoices: invoices.map(paid) };
}
