import { isAbout } from '../calls';
import { idOf, kindOf, LINE_STATUS, namesIn } from '../queue/temporary-ids';
import { type Entry, type HeldJob, isRefused } from '../queue/waiting-work';

/** A job whose work the server refuses as a whole, as the job isn't this user's any more. Only the office can change that. */
export interface LostJob {
  id: string;
  /** Unknown for what an older version of the app has held. */
  job?: HeldJob;
  /** Whether the office has taken the job off the plan. Otherwise somebody else leads its crew now. */
  isOffPlan: boolean;
  /** The server's reason. */
  refusal: string;
  /** All that waits for the job, the oldest first. */
  entries: Entry[];
}

const GONE = 404;
const FORBIDDEN = 403;

/** Id of the job whose work an entry reports. A photo isn't such a report: it is of use without the job too. */
function jobOf(entry: Entry): string | undefined {
  const { list, item, path } = entry;
  if (list === 'formSubmitted') return item.job_id ? `${item.job_id}` : undefined;
  if (list !== 'post_requests' || !isAbout(path, 'work')) return undefined;
  const name = namesIn(entry).find((name) => kindOf(name) === 'job');
  return name && idOf(name);
}

/** Whether an entry was refused because of its job, and not because of a form or a line that is gone. */
const hasLostJob = ({ list, path, note }: Entry) =>
  isRefused(note) &&
  (note.status === GONE || note.status === FORBIDDEN) &&
  (list === 'formSubmitted' ? !!note.submitted : path !== LINE_STATUS);

/** Finds the jobs whose work the server refuses, each with all that waits for it. */
export function lostJobs(waiting: Entry[]): LostJob[] {
  const all = [...waiting].sort((a, b) => a.note.at - b.note.at);
  const found = new Map<string, LostJob>();
  for (const entry of all.filter(hasLostJob)) {
    const id = jobOf(entry);
    if (!id || found.has(id)) continue;
    const entries = all.filter((other) => jobOf(other) === id);
    const job = entries.find(({ note }) => note.job)?.note.job;
    const { status, refusal = '' } = entry.note;
    found.set(id, { id, job, isOffPlan: status === GONE, refusal, entries });
  }
  return [...found.values()];
}
