import { areIdsEqual } from '../../../core/records';
import type { ConfigService } from '../../../company/config.service';
import type { ProjectStage } from '../project.model';

/** The fields of a record that say whether its status may change. */
export interface StatusBearer {
  statusId?: number;
  /** Those of an estimate. */
  statuses?: { confirmed: string };
  dateCreated?: string | null;
}

/**
 * Whether the user may change the status of a record. That of a confirmed estimate or a paid invoice takes a right of
 * its own. In a closed accounting period these stay as they are, and so does a finished work order.
 */
export function mayChangeStatus(
  config: ConfigService,
  type: ProjectStage,
  { statusId, statuses, dateCreated }: StatusBearer,
): boolean {
  const isPaid = type === 'invoice' && areIdsEqual(statusId, config.invoice_status_done());
  const isConfirmed = type === 'estimate' && Number(statuses?.confirmed) === 1;
  if ((isPaid || isConfirmed) && !config.permissions().isADPC) return false;
  const isOver =
    isConfirmed ||
    (type === 'invoice' && !!config.invoiceStatus(statusId).completed) ||
    (type === 'workorder' && !!config.workorderStatus(statusId).finished);
  return !isOver || !dateCreated || !config.financialLocked(dateCreated);
}
