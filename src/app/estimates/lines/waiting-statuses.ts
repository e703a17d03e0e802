import { LINE_STATUS } from '../../offline/queue/temporary-ids';
import { isRefused, type Waiting } from '../../offline/queue/waiting-work';
import type { ServiceModel } from '../../company/models/service.model';
import { withLineStatus } from './line-states';

/** A status that the user has chosen for a line, and that the server may not have yet. */
interface WaitingStatus {
  status: number;
  /** Whether a line with this id and status gets the new one. "Work is done" only completes lines that are still new. */
  isFor: (id: unknown, status: unknown) => boolean;
}

/** The queued statuses of lines, oldest first. `after`: the place in the queue of a save that names the earlier ones. */
export const waitingStatuses = ({ entries }: Waiting, after = -1): WaitingStatus[] =>
  entries
    .filter(({ path, note }) => path === LINE_STATUS && !isRefused(note) && note.at > after)
    .map(({ body, note: { isOfSummary } }) => ({
      status: Number(body.estimates_services_status_id),
      isFor: (id, status) =>
        Number(id) === Number(body.estimates_services_id) && !(isOfSummary && Number(status)),
    }));

/** The lines as they will be once the server has these statuses; the same list if none is for them. */
export const withWaitingStatuses = (lines: ServiceModel[], statuses: WaitingStatus[]) =>
  statuses.reduce((now, { status, isFor }) => {
    const line = now.find(({ _id, statusId }) => isFor(_id, statusId));
    return line ? withLineStatus(now, line._id, status) : now;
  }, lines);
