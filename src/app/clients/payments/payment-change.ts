import { cents } from '../../core/money';
import type { CalculationModel } from '../../company/models/estimate.model';
import type { Project } from '../projects/project.model';
import { paidShares, type PaymentShare } from './payment';

/**
 * Lowers what is due on a project's records by their parts of a payment, until the server tells what else has changed. `seen`:
 * the project before the payment; what has another sum by now includes it.
 */
export function withPayment(
  project: Project,
  amount: number,
  shares: PaymentShare[],
  seen: Project,
): Project {
  const paidFor = paidShares(amount, shares);
  const before = [seen.estimate, ...seen.invoices];
  const paid = <T extends { _id: number; calculation?: CalculationModel }>(
    record: T,
    name: 'estimateId' | 'invoiceId',
  ): T => {
    const { _id, calculation } = record;
    const known = before.find((one) => one?._id === _id)?.calculation;
    if (!calculation || calculation.totalPaid !== known?.totalPaid) return record;
    const own = paidFor.filter((share) => share[name] === _id);
    const part = own.reduce((sum, share) => sum + share.amount, 0);
    const totalPaid = cents(calculation.totalPaid + part);
    const totalDue = cents(calculation.totalDue - part);
    return { ...record, calculation: { ...calculation, totalPaid, totalDue } };
  };
  const { estimate, invoices } = project;
  return {
    ...project,
    // the sums of an estimate include those of its invoices
    estimate: estimate && paid(estimate, 'estimateId'),
    invoices: invoices.map((invoice) => paid(invoice, 'invoiceId')),
  };
}
