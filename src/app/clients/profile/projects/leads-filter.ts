/*
 * Picks the projects of a tab from their lines, invoices and statuses. The tabs are tested
 * independently, so a project paid in full and declined afterwards is in both "completed" and
 * "declined".
 */
import { isOpenLine } from '../../../estimates/lines/line-states';
import type { LeadModel } from '../../../company/models/lead.model';

export type ProjectsTab = 'inProgress' | 'completed' | 'declined' | 'all';

/** The company's statuses, as `ConfigService` has them. */
export interface ProjectStatuses {
  leadStatus(id?: number): { declined?: boolean };
  estimateStatus(id?: number): { declined?: boolean };
  invoiceStatus(id?: number): { completed?: boolean };
  invoiceStatuses(): { id: number; completed: boolean }[];
}

/** The projects of one tab. Some projects are in two tabs, and a few only in "all". */
export function leadsFilter<P extends Pick<LeadModel, 'statusId' | 'estimate'>>(
  projects: readonly P[] | null | undefined,
  tab: ProjectsTab,
  statuses: ProjectStatuses,
): P[] {
  // The first completed status stands for "paid". With 4 and 5 both completed, an invoice at 5
  // doesn't make a project completed.
  const completed = statuses.invoiceStatuses().find((status) => status.completed);
  return (projects ?? []).filter(({ statusId, estimate }) => {
    const { items = [], invoices = [] } = estimate ?? {};
    const hasOpenLines = items.some(isOpenLine);
    // A project without an estimate is looked up with -1 as its estimate's status.
    const isDeclined =
      !!statuses.leadStatus(statusId).declined ||
      !!statuses.estimateStatus(estimate?.statusId ?? -1).declined;
    switch (tab) {
      case 'completed':
        // The length is checked because `every` is true for an empty list.
        return (
          !hasOpenLines &&
          !!invoices.length &&
          invoices.every((invoice) => invoice.statusId === completed?.id)
        );
      case 'declined':
        return isDeclined;
      case 'inProgress':
        return (
          !isDeclined &&
          (hasOpenLines ||
            !invoices.length ||
            invoices.some((invoice) => !statuses.invoiceStatus(invoice.statusId).completed))
        );
      default:
        return true;
    }
  });
}
