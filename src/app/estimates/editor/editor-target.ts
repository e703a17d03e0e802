import type { ParamMap } from '@angular/router';
import { areIdsEqual } from '../../core/records';
import type { SaveType, WorkingEstimate } from '../working-estimate.model';

/** What an address of the editor asks for, from its parameters. */
export interface EditorTarget {
  type: SaveType;
  clientId: number;
  leadId: number;
  /** Id of the saved estimate that is changed; "" for a new one. */
  estimateId: string;
  /** Id of the job to which a crew adds work; "" in the estimator's editor. */
  jobId: string;
  jobDate: string;
}

export function targetOf(path: ParamMap, query: ParamMap): EditorTarget {
  return {
    type: (query.get('type') ?? 'estimate') as SaveType,
    clientId: Number(query.get('client_id')),
    leadId: Number(query.get('lead_id')),
    estimateId: query.get('estimate_id') ?? '',
    jobId: path.get('job_id') ?? '',
    jobDate: path.get('job_date') ?? '',
  };
}

/** Whether the estimate that is open is the one that the address asks for. */
export function isMeant(estimate: WorkingEstimate | undefined, target: EditorTarget): boolean {
  return (
    !!estimate &&
    areIdsEqual(estimate.leadId, target.leadId) &&
    (!target.estimateId || !!estimate._id)
  );
}

/** Translation key of the editor's title. */
export function titleOf({ type, estimateId, jobId }: EditorTarget): string {
  if (jobId) return 'b.additionalWork';
  if (type !== 'estimate') return type === 'invoice' ? 'e.createInvoice' : 'e.createWorkorder';
  return estimateId ? 'e.updateEstimate' : 'e.createEstimate';
}
