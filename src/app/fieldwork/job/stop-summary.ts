import type { JobReport } from '../../../../server/fieldwork/records';
import type { Line } from '../../../../server/estimates/records';
import type { Payload } from '../../offline/offline-request';
import { COMPLETED } from '../job-items/job-line';
import type { JobRecord, JobService, WorkReport } from '../job.model';
import { addDays } from '../tracker/tracker.model';

/** What the crew leader enters when the work has ended. Times are "HH:mm". */
export interface SummaryValues {
  rideTime: string;
  startWork: string;
  finishWork: string;
  /** Whether the work is done; undefined until the leader has decided. */
  workIsDone?: boolean;
  details: string;
}

/** The body of `/jobs/stop_summary/{id}`. */
export interface StopSummary extends Omit<JobReport, 'ev_report_confirmed'> {
  ev_date: string;
  addons: { id: number; used: number }[];
}

/** The initial values of the summary's form. */
export const valuesOf = (report: WorkReport): SummaryValues => ({
  rideTime: timeOfDay(report.ev_start_travel),
  startWork: timeOfDay(report.ev_start_work),
  finishWork: timeOfDay(report.ev_end_work),
  workIsDone: report.work_done ? report.work_done === 'yes' : undefined,
  details: report.ev_description ?? '',
});

const timeOfDay = (time = '') => /[ T](\d\d:\d\d)/.exec(time)?.[1] ?? '';

/**
 * The day on which the work began; also the next day if the work was planned or recorded to end then, and the day
 * before if the crew set out then.
 */
function daysOf({ date, end, event_report }: Pick<JobRecord, 'date' | 'end' | 'event_report'>) {
  const { ev_start_travel, ev_start_work, ev_end_work } = event_report;
  const first = ev_start_work?.slice(0, 10) || date;
  const [before, next] = [addDays(first, -1), addDays(first, 1)];
  const isNight = [end, ev_end_work].some((time) => time?.startsWith(next));
  return {
    first,
    before: ev_start_travel?.startsWith(before) ? before : undefined,
    next: isNight ? next : undefined,
  };
}

/** The translation key of what is wrong with the times, or undefined. */
export function timeFault(
  job: Pick<JobRecord, 'date' | 'end' | 'event_report'>,
  { rideTime, startWork, finishWork }: SummaryValues,
): string | undefined {
  const { before, next } = daysOf(job);
  if (rideTime > startWork && !before) return 'a.startTravelTimeMustLessWorkTime';
  return startWork > finishWork && !next ? 'a.startWorkTimeMustLessFinishTime' : undefined;
}

export function summaryOf(
  job: Pick<JobRecord, 'date' | 'end' | 'event_report' | 'services'>,
  { rideTime, startWork, finishWork, workIsDone, details }: SummaryValues,
): StopSummary {
  const { first, before = first, next = first } = daysOf(job);
  return {
    ev_description: details,
    ev_end_work: `${finishWork < startWork ? next : first} ${finishWork}`,
    ev_start_travel: `${rideTime > startWork ? before : first} ${rideTime}`,
    ev_start_work: `${first} ${startWork}`,
    work_done: workIsDone === undefined ? '' : workIsDone ? 'yes' : 'no',
    ev_date: job.date,
    addons: usedAddons(job.services),
  };
}

/** The used amounts of all add-ons: a line's own before those of its bundled lines. */
export const usedAddons = (services: JobService[]): StopSummary['addons'] =>
  services.flatMap(({ addons = [], items = [] }) => [
    ...addons.map(({ id, used }) => ({ id: Number(id), used: Number(used) || 0 })),
    ...usedAddons(items),
  ]);

/** Marks an unsent line and its bundled lines as completed. */
export function asCompleted(line: Payload): Payload {
  const inside = ['items', 'bundles_services'].flatMap((name) => {
    const lines = line[name];
    return Array.isArray(lines) ? [[name, lines.map(asCompleted)]] : [];
  });
  return { ...line, ...Object.fromEntries(inside), service_status: COMPLETED };
}

/** The server's lines, with the statuses and used amounts from the screen. */
export const withWork = (lines: Line[], services: JobService[]): Line[] =>
  lines.map((line) => {
    const done = services.find(({ id }) => id === line.id);
    if (!done) return line;
    const used = new Map(done.addons?.map((addon) => [addon.id, Number(addon.used) || 0]));
    return {
      ...line,
      service_status: done.service_status as Line['service_status'],
      addons: line.addons.map((addon) => ({ ...addon, used: used.get(addon.id) ?? addon.used })),
      ...(line.items && { items: withWork(line.items, done.items ?? []) }),
    };
  });
