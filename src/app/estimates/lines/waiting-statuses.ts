import { LINE_STATUS } from '../../offline/queue/temporary-ids';
import { isRefused, type Waiting } from '../../offline/queue/waiting-work';

/** A status that the user has chosen for a line, and that the server may not have yet. */
export interface WaitingStatus {
  status: number;
  /** Place of the change in the queue. */
  at: number;
  /** Whether a line with this id and status gets the new one. "Work is done" only completes lines that are still new. */
  isFor: (id: unknown, status: unknown) => boolean;
}

/** The queued statuses of lines, oldest first. */
export const waitingStatuses = ({ entries }: Waiting): WaitingStatus[] =>
  entries
    .filter(({ path, note }) => path === LINE_STATUS && !isRefused(note))
    .map(({ body, note: { at, isOfSummary } }) => ({
      status: Number(body.estimates_services_status_id),
      at,
      isFor: (id, status) =>
        Number(id) === Number(body.estimates_services_id) && !(isOfSummary && Number(status)),
    }));
