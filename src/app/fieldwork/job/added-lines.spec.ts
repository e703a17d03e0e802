/*
 * Checks which queued requests become lines of a job.
 */
import { SyncEndpoints } from '../../offline/queue/sync-endpoints';
import type { Entry } from '../../offline/queue/waiting-work';
import { addedLines } from './added-lines';

/**
 * The job's id is a string here but a number in the call below, so the match must not depend on
 * the type.
 */
const added = (job: string, names: string[], refusal?: string) => {
  const estimates_service = names.map((service_name) => ({ service_name, service_status: 0 }));
  const body = { estimate_id: 30001, schedule_event_id: job, estimates_service };
  return { path: SyncEndpoints.estimates.addWork, body, note: { refusal } } as unknown as Entry;
};

it('lists what waits to be added to this job, each line with an id of its own', () => {
  const entries = [
    added('1', ['Extra limb', 'Mulch']),
    added('2', ['Hedge']),
    added('1', ['Stump']),
    added('1', ['Refused'], 'The job is over'),
  ];
  const lines = addedLines(entries, 1);
  expect(lines.map((line) => line.service_name)).toEqual(['Extra limb', 'Mulch', 'Stump']);
  // Ids count down across all requests: -1, -2, -3. Counting anew in each request would give
  // "Stump" the id of "Extra limb".
  expect(new Set(lines.map(({ id }) => id)).size).toBe(3);
});
