import type { WaitingPath } from '../../../offline/calls';
import type {
  EstimateStatus,
  InvoiceStatus,
  LeadStatus,
  Named,
  WorkorderStatus,
} from '../../../company/configuration.model';
import type { ProjectStage } from '../project.model';

/** The status of any kind of record, with the flags that matter for a change. */
export type Status = Named &
  Partial<
    Pick<LeadStatus, 'estimated' | 'declined'> &
      Pick<EstimateStatus, 'confirmed'> &
      Pick<WorkorderStatus, 'default' | 'finished'> &
      Pick<InvoiceStatus, 'completed'>
  >;

/** Statuses to choose from. One that isn't listed any more has a negative id, and is only for records that have it. */
export const statusesFor = (statuses: Status[], current: number): Status[] =>
  statuses.filter(({ id }) => id >= 0 || -id === current);

export const needsReason = (type: ProjectStage, status?: Status): boolean =>
  (type === 'lead' || type === 'estimate') && !!status?.declined;

/** The chosen reason; the company's first stands in for one that it doesn't list. */
export const reasonIn = (reasons: Named[], chosen?: number | null): Named | undefined =>
  reasons.find(({ id }) => id === chosen) ?? reasons.find(({ id }) => id === 1);

/**
 * Whether a change of status may delete records, or undo what a colleague has decided: that depends on the project at
 * the time, so such a change is never queued. A finished work order only gets its invoice.
 */
export const mayUndo = (type: ProjectStage, to: Status): boolean =>
  type === 'workorder' ? !to.finished : type !== 'invoice' || !to.completed;

/** Whether a work order with this status waits for something, such as a permit or the client's word. */
export const isWaiting = ({ confirmed, default: isUsual, finished }: Status): boolean =>
  !confirmed && !isUsual && !finished;

/** The path and the body of the request that changes a status. */
export function statusRequest(
  type: ProjectStage,
  id: number,
  status: number,
  reason: number | null,
): [path: WaitingPath, body: Record<string, number | null>] {
  const bodies = {
    lead: { lead_id: id, status_id: status, lead_reason_status_id: reason },
    estimate: { estimate_id: id, status_id: status, reason_id: reason },
    workorder: { workorder_id: id, workorder_status_id: status },
    invoice: { id, status_id: status },
  };
  return [`/${type}s/update_status`, bodies[type]];
}
