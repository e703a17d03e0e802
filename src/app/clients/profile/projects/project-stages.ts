import { isFreeLine } from '../../../estimates/lines/line-states';
import type { ConfigurationLookups } from '../../../company/configuration-lookups';
import type { EstimateModel } from '../../../company/models/estimate.model';
import type { InvoiceModel } from '../../../company/models/invoice.model';
import type { ProjectStage } from '../../projects/project.model';
import type { ClientProject } from '../client-profile.service';

type Company = Pick<
  ConfigurationLookups,
  'leadStatus' | 'estimateStatus' | 'workorderStatus' | 'invoiceStatus'
>;

/** How far a project is with one of its stages. */
export interface ProjectStep {
  /** The stage that the step is about; "invoices" if the project has several. */
  stage: ProjectStage | 'invoices';
  icon: string;
  /** How far the stage is; "none" if its record is still to be made. */
  state: 'none' | 'begun' | 'done' | 'declined';
  /** The record's status, in the company's words. */
  status?: string | null;
}

/** Whether all of a project's invoices are completed; true without any. */
export const checkInvoiceStatuses = (
  invoices: Pick<InvoiceModel, 'statusId'>[],
  company: Pick<Company, 'invoiceStatus'>,
): boolean => invoices.every(({ statusId }) => company.invoiceStatus(statusId).completed);

/** The steps of a project from its lead to its invoices. A declined one ends there, but keeps what was invoiced. */
export function stepsOf(project: ClientProject, company: Company): ProjectStep[] {
  const { estimate } = project;
  const { workorder, invoices = [], items = [] } = estimate ?? {};
  const isLeadDeclined = !!company.leadStatus(project.statusId).declined;
  const estimateStatus = company.estimateStatus(estimate?.statusId ?? -1);
  const isDeclined = isLeadDeclined || !!estimateStatus.declined;
  const stateOf = (isMade: boolean, isDone: boolean, hasEnded = false) =>
    hasEnded ? 'declined' : !isMade ? 'none' : isDone ? 'done' : 'begun';

  const steps: ProjectStep[] = [
    {
      stage: 'lead',
      icon: 'phone-incoming',
      status: project.statusName,
      state: stateOf(true, !!estimate, isLeadDeclined),
    },
  ];
  if (!isLeadDeclined)
    steps.push({
      stage: 'estimate',
      icon: 'clipboard',
      status: estimateStatus.name || estimate?.statusName,
      state: stateOf(!!estimate, !!workorder, isDeclined),
    });
  if (!isDeclined)
    steps.push({
      stage: 'workorder',
      icon: 'briefcase',
      status: company.workorderStatus(workorder?.statusId).name || workorder?.status.woStatusName,
      state: stateOf(!!workorder, invoices.length > 0 && !items.some(isFreeLine)),
    });
  if (invoices.length || !isDeclined)
    steps.push({
      stage: invoices.length > 1 ? 'invoices' : 'invoice',
      icon: 'dollar-sign',
      status: company.invoiceStatus(invoices[0]?.statusId).name,
      state: stateOf(invoices.length > 0, checkInvoiceStatuses(invoices, company)),
    });
  return steps;
}

export interface SignedAmount {
  /** Translation key of the amount's short name. */
  label: string;
  amount: number;
}

/** The amounts from what was estimated to what is due: the last one is the sum of the others. */
export function amountsOf({ calculation, discount, tax }: EstimateModel): SignedAmount[] {
  const changes = [
    { label: 'cl.dis', amount: -(discount.total || 0) },
    { label: 'cl.tax', amount: tax.isInclude ? 0 : tax.total },
    { label: 'cl.paid', amount: -calculation.totalPaid },
    { label: 'cl.int', amount: calculation.totalInterests },
  ];
  return [
    { label: 'cl.est', amount: calculation.totalClearServices },
    ...changes.filter(({ amount }) => amount),
    { label: 'cl.due', amount: calculation.totalDue },
  ];
}
