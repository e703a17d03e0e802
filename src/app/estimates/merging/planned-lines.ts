import type { Read } from '../../offline/merge/shared-record';
import { noneIfRefused } from '../../offline/replay/outcome';
import { toArray } from '../../company/models/raw';
import type { RawWorkorder } from '../../company/models/workorder.model';
import { readDay } from '../../workorders/schedule/sharing/day-now';

/**
 * The days for which lines of a work order were planned after `time`, by the ids of the lines. The id of a job is the time at
 * which it was planned, in milliseconds.
 */
export async function plannedSince(
  time: number,
  workorderId: number,
  read: Read,
): Promise<Map<number, string>> {
  const path = `/workorders/fetch/${workorderId}`;
  const workorder = await read<{ data?: RawWorkorder }>(path).catch(noneIfRefused);
  const isNew = ({ id }: { id: number | string }) => Number(id) > time;
  const jobs = (workorder?.data?.schedules ?? []).filter((job) => isNew(job as { id: number }));
  const days = [...new Set(jobs.map((job) => String(job.event_date_time).slice(0, 10)))];
  const planned = await Promise.all(
    days.map(async (day) => {
      const { teams } = await readDay(day, read);
      const events = teams.flatMap(({ events }) => toArray(events)).filter(isNew);
      return events.flatMap((event) =>
        toArray(event.event_services).map((line): [number, string] => [Number(line), day]),
      );
    }),
  );
  return new Map(planned.flat());
}
