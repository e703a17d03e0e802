import { cents } from '../../core/money';
import type { CalculationModel } from '../../company/models/estimate.model';
import type { Project } from './project.model';

/** Lowers what is due on a record by a payment, until the server tells what else has changed. */
export function withPayment(project: Project, paidFor: number, amount: number): Project {
  const paid = <T extends { _id: number; calculation?: CalculationModel }>(record: T): T => {
    const { calculation } = record;
    if (record._id !== paidFor || !calculation) return record;
    const totalPaid = cents(calculation.totalPaid + Number(amount));
    const totalDue = cents(calculation.totalDue - Number(amount));
    return { ...record, calculation: { ...calculation, totalPaid, totalDue } };
  };
  const { estimate, invoices } = project;
  return { ...project, estimate: estimate && paid(estimate), invoices: invoices.map(paid) };
}
