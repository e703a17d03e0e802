import { areIdsEqual } from '../../core/records';
import type { Payload } from '../../offline/queue/offline-request';
import { listIn } from '../../offline/queue/save-body';
import { SyncEndpoints } from '../../offline/queue/sync-endpoints';
import { type Entry, isRefused } from '../../offline/queue/waiting-work';
import type { JobService } from '../job.model';

/** The lines that the crew has added to a job, as long as the queue holds them. */
export function addedLines(entries: Entry[], job: number): JobService[] {
  const isOfJob = ({ path, body, note }: Entry) =>
    path === SyncEndpoints.estimates.addWork &&
    !isRefused(note) &&
    areIdsEqual(body.schedule_event_id, job);
  return linesIn(
    entries.filter(isOfJob).flatMap(({ body }) => listIn<Payload>(body.estimates_service)),
  );
}

/** The server gives out the ids of lines. Until then negative ones tell them apart. */
const linesIn = (lines: Payload[]): JobService[] =>
  lines.map((line, place) => ({
    ...(line as Partial<JobService>),
    id: -1 - place,
    service_status: Number(line.service_status),
    addons: listIn(line.addons),
    items: linesIn(listIn(line.items)),
    isWaiting: true,
  }));
