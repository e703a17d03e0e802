import type { AgendaEntry, JobReport } from '../../../../server/fieldwork/records';
import type { Line } from '../../../../server/estimates/records';
import type { Payload } from '../../offline/queue/offline-request';
import { isRefused, type Waiting } from '../../offline/queue/waiting-work';
import { titleOf } from '../job-items/job-line';
import {
  isLate,
  isRideOver,
  type JobRecord,
  type JobService,
  NIGHT_ENDS,
  pretify,
  type WorkReport,
} from '../job.model';
import { addDays, secondsOf } from '../tracker/tracker.model';

const HALF_A_DAY = 12 * 3600;
const HALF_AN_HOUR = 1800;
/** By how many seconds a crew may tell the next client that it is on its way before it leaves. */
const READY_TO_LEAVE = 600;
/** Seconds in which a crew sees that it has started the wrong job. */
const WRONG_TAP = 600;
/** Seconds within which a crew taps "Start work" and "Finish work" if it does both only at the end. */
const BOTH_TAPS = 300;

/** What the crew leader enters when the work has ended. Times are "HH:mm". */
export interface SummaryValues {
  rideTime: string;
  startWork: string;
  finishWork: string;
  /** Whether the work is done; undefined until the leader has decided. */
  workIsDone?: boolean;
  details: string;
}

type SummaryReport = Omit<JobReport, 'ev_report_confirmed'>;

/**
 * The body of `/jobs/stop_summary/{id}`. A new field begins in `JobReport`, and the compiler asks for most of the rest. It
 * also needs its control in `components` (`job-summary.component.ts`). On the server, `stopSummary` in `jobs.ts` stores it,
 * and `reportPaper` in `job-files.ts` prints it.
 */
export interface StopSummary extends SummaryReport {
  ev_date: string;
  addons: UsedAddon[];
}

/**
 * How much of an add-on was used. Several lines may have the same one, and the office may move them to another job, so the
 * device notes the line too. The server takes the amounts without it, in the order of the job's lines.
 */
export interface UsedAddon {
  id: number;
  used: number;
  /** Missing in what older versions of the app have kept: then only the order tells the lines apart. */
  line?: number;
}

/** Used amounts as the device keeps them, each with what it was `before` the user entered theirs. Older versions lack that. */
export type KeptUse = (UsedAddon & { before?: number })[];

/** What the device knows beside a job's report. All times are "YYYY-MM-DD HH:mm:ss". */
export interface Surroundings {
  /** Whether the leader has entered the times of the report, which are only those of the crew's taps before. */
  isEntered?: boolean;
  /** When the crew has begun its other jobs. */
  otherStarts?: string[];
  /** When the crew has set out for them. */
  otherRides?: string[];
  /** When the crew has finished them. */
  otherEnds?: string[];
  /** When the job begins by the plan. */
  plannedStart?: string;
  /** When the leader has clocked out today, or else on the day before. */
  clockedOutAt?: string;
  /** When the leader has clocked in today for the last time. Empty if they are clocked out, or at work since yesterday. */
  clockedInAt?: string;
  /** When the job begins by the plan, if the office has put it off to another day after its start (`isPutOff`). */
  putOffTo?: string;
  /**
   * Whether "Work is done" would complete a line. After a summary that has completed them all, that is one which somebody has set
   * back to "New" or added since.
   */
  hasNewLine?: boolean;
}

/**
 * The initial values of the summary's form. A time is left out if only the leader can say it. Diego sets out for one job,
 * is called to another one first, and comes back: when did the ride begin that counts? Or he drives on without a tap on
 * "Finish work", and finishes the job in the evening: when did it end?
 */
export function valuesOf(report: WorkReport, known: Surroundings = {}): SummaryValues {
  const { isEntered, otherStarts = [] } = known;
  const { ev_end_work: end } = report;
  const putOffTo = isEntered ? undefined : known.putOffTo;
  const leftOther = isEntered ? undefined : endOfOther(report, known);
  const isLeftOut = !!putOffTo || !!leftOther || (!isEntered && mayBeMistake(report, known));
  const [ride, start] = isLeftOut ? ['', ''] : [report.ev_start_travel, report.ev_start_work];
  const wasElsewhere = (from = '', to = '', longerThan = 0) =>
    !isEntered &&
    !!from &&
    otherStarts.some((time) => from < time && secondsBetween(time, to) > longerThan);
  const isOldRide = isRideOver(ride, start) || wasElsewhere(ride, start, WRONG_TAP);
  const since = putOffTo || leftOther || report.ev_start_work;
  const isOldEnd = !isEntered && (isForgotten(since, end, known) || wasElsewhere(since, end));
  return {
    rideTime: isOldRide ? '' : timeOfDay(ride),
    startWork: !isEntered && wasStartedAtEnd(report) ? '' : timeOfDay(start),
    finishWork: isOldEnd ? '' : timeOfDay(end),
    workIsDone: report.work_done ? report.work_done === 'yes' && !known.hasNewLine : undefined,
    details: report.ev_description ?? '',
  };
}

/**
 * Whether the crew may have started this job by mistake: Diego taps "Start work" on the job of the afternoon, and a minute
 * later he does so on the right one, or sets out for it. As the second tap may be the mistake as well, a late end isn't sure
 * either.
 */
function mayBeMistake(
  { ev_start_work: start = '', ev_end_work: end = '' }: WorkReport,
  { otherStarts = [], otherRides = [] }: Surroundings,
): boolean {
  const isSoon = (time: string) => start < time && secondsBetween(start, time) < WRONG_TAP;
  // after a short job, the crew only sets out for the next one
  const hasGoneOn = (time: string) => secondsBetween(time, end) > READY_TO_LEAVE;
  return [...otherRides, ...otherStarts].some((time) => isSoon(time) && hasGoneOn(time));
}

/**
 * When the crew was done with another job, if it had started this one by mistake before that: Diego taps "Start work" on the job
 * of the afternoon, and sees it only an hour later. The other job was over before this one was due.
 */
function endOfOther(
  { ev_start_work: start = '', ev_end_work: end = '' }: WorkReport,
  { otherEnds = [], plannedStart = '' }: Surroundings,
): string | undefined {
  const wasAtOther = (time: string) =>
    time <= plannedStart && time < end && secondsBetween(start, time) > WRONG_TAP;
  return start ? otherEnds.filter(wasAtOther).sort().at(-1) : undefined;
}

/**
 * Whether the crew had forgotten to start the job on its arrival: Diego sets out at 07:10, and taps "Start work" and "Finish
 * work" one after the other at 09:30. Only he can say when the ride ended and the work began.
 */
function wasStartedAtEnd({
  ev_start_travel: ride = '',
  ev_start_work: start = '',
  ev_end_work: end = '',
}: WorkReport): boolean {
  if (!ride || !start || end < start) return false;
  return secondsBetween(start, end) < BOTH_TAPS && secondsBetween(ride, start) > HALF_AN_HOUR;
}

/**
 * The values that a summary gets which the leader has begun, as there are other ones `now` than those `from` which it was
 * begun. Until it is saved, another tap on "Finish work" doesn't replace what the leader has typed. After a tap much later, only
 * the leader can say when the work ended: Diego enters 15:30 at 15:40, and taps again at 16:20. The crew may have worked on, or
 * have driven back to the yard.
 */
export function newValues(
  typed: SummaryValues,
  from: SummaryValues,
  now: SummaryValues,
  isSaved: boolean,
): Partial<SummaryValues> {
  const isMuchLater = secondsOf(now.finishWork) - secondsOf(from.finishWork) > HALF_AN_HOUR;
  const names = Object.keys(now) as (keyof SummaryValues)[];
  const changes = names.flatMap((name) => {
    if (now[name] === from[name]) return [];
    // an end that was taken away stays empty until the leader enters it
    const mayBeOwn = !!typed[name] || name === 'finishWork';
    const isOwn = !isSaved && mayBeOwn && typed[name] !== from[name];
    if (!isOwn) return [[name, now[name]]];
    return name === 'finishWork' && isMuchLater ? [[name, '']] : [];
  });
  return Object.fromEntries(changes);
}

/**
 * Whether the leader had forgotten to finish the job, and did so long after they had clocked out or set out for another
 * one, just after a break, or on a later day. Diego starts at 09:45 and finishes on the next morning at 06:50, which would
 * make 21 hours of it. A crew that works through the night may end it in the morning, though.
 */
function isForgotten(
  start = '',
  end = '',
  { otherRides = [], clockedOutAt = '', clockedInAt = '' }: Surroundings,
): boolean {
  if (!start) return false;
  const hasLeft = (ride: string) => start < ride && secondsBetween(ride, end) > READY_TO_LEAVE;
  if (otherRides.some(hasLeft)) return true;
  if (start < clockedOutAt && secondsBetween(clockedOutAt, end) > HALF_AN_HOUR) return true;
  const hadBreak = start < clockedInAt && clockedInAt < end;
  // a clock-in at night ends a break
  const isNextDay =
    start.slice(0, 10) < clockedInAt.slice(0, 10) && timeOfDay(clockedInAt) >= NIGHT_ENDS;
  if (hadBreak && (isNextDay || secondsBetween(clockedInAt, end) < HALF_AN_HOUR)) return true;
  if (end.slice(0, 10) <= start.slice(0, 10)) return false;
  const isNight = timeOfDay(end) < NIGHT_ENDS;
  return secondsBetween(start, end) >= (isNight ? 2 * HALF_A_DAY : HALF_A_DAY);
}

function secondsBetween(from: string, to: string): number {
  const at = (time: string) => Date.parse(`${time.replace(' ', 'T')}Z`) / 1000;
  return at(to) - at(from);
}

const timeOfDay = (time = '') => /[ T](\d\d:\d\d)/.exec(time)?.[1] ?? '';

type Dated = Pick<JobRecord, 'date' | 'end' | 'event_report'>;
type Times = Pick<SummaryValues, 'startWork' | 'finishWork'>;

/**
 * The day of the start that the leader has entered. It is the recorded one, unless the start was corrected across
 * midnight: from the night to the evening on which the job was planned or the crew set out, or to the morning on which it
 * finished.
 */
function firstDay({ date, event_report }: Dated, { startWork, finishWork }: Times): string {
  const { ev_start_travel, ev_start_work, ev_end_work } = event_report;
  const day = ev_start_work?.slice(0, 10) || date;
  const [recorded, end] = [timeOfDay(ev_start_work), timeOfDay(ev_end_work)];
  if (!recorded || !startWork) return day;
  const later = secondsOf(startWork) - secondsOf(recorded);
  const [before, next] = [addDays(day, -1), addDays(day, 1)];
  const wasEvening = date === before || ev_start_travel?.startsWith(before);
  if (later > HALF_A_DAY && wasEvening && recorded < NIGHT_ENDS) return before;
  // on the recorded day, the work would have ended before it was started
  const isTooEarly = startWork <= finishWork && finishWork < recorded;
  // leaders round up
  const isSameEnd = secondsOf(finishWork) - secondsOf(end) <= HALF_AN_HOUR;
  return isTooEarly && ev_end_work?.startsWith(next) && isSameEnd ? next : day;
}

/**
 * The day on which the work began; also the next day if the work was planned or recorded to end then, or in the evening before
 * it, and the day before if the crew set out then, whether it tapped or not.
 */
function daysOf(job: Dated, times: Times & Pick<SummaryValues, 'rideTime'>) {
  const { ev_start_travel, ev_start_work, ev_end_work } = job.event_report;
  const first = firstDay(job, times);
  const [before, next] = [addDays(first, -1), addDays(first, 1)];
  const isNight = [job.end, ev_end_work].some(
    (time = '') =>
      time.startsWith(next) ||
      // the leader may correct 23:58 to 00:15
      (time.startsWith(first) && isLate(time) && times.finishWork < NIGHT_ENDS),
  );
  const isRideOfNight =
    (times.startWork < NIGHT_ENDS && isLate(`${before} ${times.rideTime}`)) ||
    (ev_start_travel?.startsWith(before) &&
      !isRideOver(ev_start_travel, `${first} ${times.startWork}`));
  return {
    first,
    before: isRideOfNight ? before : undefined,
    next: isNight ? next : undefined,
    isEarlier: !!ev_start_work && first < ev_start_work.slice(0, 10),
  };
}

type Planned = Pick<JobRecord, 'date' | 'start' | 'end' | 'event_report'>;

/**
 * Whether the office has put the job off to a later day after the crew had started it: rain ends the work on Thursday, and
 * the crew finishes it on Friday. The report is about the day that the plan names, so only the leader can say when they began
 * on that day.
 */
export function isPutOff({ date, start, event_report }: Planned): boolean {
  const { ev_start_work: begun, ev_end_work: end = '' } = event_report;
  if (!begun || begun.slice(0, 10) >= date) return false;
  return secondsBetween(begun, start) > HALF_A_DAY && end.slice(0, 10) >= date;
}

/**
 * Whether the crew had forgotten to start the job on the day for which it was planned: Diego sets out on Monday, and taps
 * "Start work" and "Finish work" on Tuesday at 07:00. Work until 12:00 was that of Monday then, as is any that had ended
 * before the tap.
 */
function wasStartForgotten(
  { start, end, event_report }: Planned,
  { startWork, finishWork }: Times,
  now: string,
): boolean {
  // a crew that has worked past midnight wasn't there on the planned day, which ends before that
  if (startWork > finishWork) return false;
  const begun = event_report.ev_start_work ?? '';
  const day = begun.slice(0, 10);
  if (day <= end.slice(0, 10) || secondsBetween(start, begun) < HALF_A_DAY) return false;
  return finishWork < timeOfDay(begun) || isToCome(`${day} ${finishWork}`, now);
}

/**
 * The job without the recorded times that are of another day than the entered ones, so that these count for the day of the
 * plan. After the office has put the job off, an end that would be still to come there is one of the first day, on which the
 * crew had only forgotten to finish.
 */
export function onItsDay<T extends Planned>(job: T, times: Times, now: string): T {
  if (wasStartForgotten(job, times, now)) return { ...job, event_report: {} };
  if (!isPutOff(job) || isToCome(`${job.date} ${times.finishWork}`, now)) return job;
  return { ...job, event_report: { ev_end_work: job.event_report.ev_end_work } };
}

/** Up to half an hour counts as now, as leaders round up and the clocks of two devices differ. */
const isToCome = (time: string, now: string) => secondsBetween(now, time) > HALF_AN_HOUR;

/**
 * The translation key of what is wrong with the times, or undefined. `now` is "YYYY-MM-DD HH:mm:ss". An end may not be
 * still to come, but a recorded one always counts.
 */
export function timeFault(
  job: Dated & Pick<JobRecord, 'services'>,
  values: SummaryValues,
  now: string,
): string | undefined {
  const { rideTime, startWork, finishWork } = values;
  const { before, next, isEarlier } = daysOf(job, values);
  // the start was corrected to the evening before, but not the ride, which was after midnight
  const isRideLater = isEarlier && secondsOf(startWork) - secondsOf(rideTime) > HALF_A_DAY;
  if (isRideLater || (rideTime > startWork && !before)) return 'a.startTravelTimeMustLessWorkTime';
  if (startWork > finishWork && !next) return 'a.startWorkTimeMustLessFinishTime';
  const end = summaryOf(job, values).ev_end_work;
  const isRecorded = !!job.event_report.ev_end_work?.startsWith(end);
  return isToCome(end, now) && !isRecorded ? 'a.finishWorkGreaterThanNow' : undefined;
}

export function summaryOf(
  job: Dated & Pick<JobRecord, 'services'>,
  values: SummaryValues,
): StopSummary {
  const { rideTime, startWork, finishWork, workIsDone, details } = values;
  const { first, before = first, next = first } = daysOf(job, values);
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

/**
 * Whether work that has lasted until the next day may be a mistake. If no end was `proposed`, the leader may have forgotten to finish
 * the job, and enter the time at which they ended today's. Or they correct a `recorded` end of the evening, and take 4 AM for 4 PM.
 */
export function isDoubtfulNight(
  { ev_start_work: start, ev_end_work: end }: Pick<StopSummary, 'ev_start_work' | 'ev_end_work'>,
  proposed: string,
  recorded = '',
): boolean {
  const [day, lastDay] = [start.slice(0, 10), end.slice(0, 10)];
  if (day >= lastDay) return false;
  return !proposed || (!recorded.startsWith(lastDay) && secondsBetween(start, end) > HALF_A_DAY);
}

/** All lines, each before those that are bundled in it. */
const linesIn = (services: JobService[]): JobService[] =>
  services.flatMap((line) => [line, ...linesIn(line.items ?? [])]);

export const usedAddons = (services: JobService[]): UsedAddon[] =>
  linesIn(services).flatMap(({ id: line, addons = [] }) =>
    addons.map(({ id, used }) => ({ id: Number(id), line, used: Number(used) || 0 })),
  );

/** Names for the user, such as "Brush hauling: Brush at the transfer station", by `placeOf` an add-on. */
export const addonTitles = (services: JobService[]): Record<string, string> =>
  Object.fromEntries(
    linesIn(services).flatMap((line) =>
      (line.addons ?? []).map(({ id, name }) => [
        placeOf({ id: Number(id), line: line.id }),
        `${titleOf(line)}: ${name}`,
      ]),
    ),
  );

export const placeOf = ({ id, line }: Omit<UsedAddon, 'used'>) => `${line} ${id}`;

/**
 * Gives a function that finds the amount of an add-on of a line; undefined where the list lacks it. Each amount is found
 * once, so ask for all add-ons in the order of their lines.
 */
export function amountsIn(list: UsedAddon[]) {
  const left = [...list];
  return ({ id, line }: Omit<UsedAddon, 'used'>): number | undefined => {
    const isSameLine = (one: UsedAddon) => !one.line || !line || one.line === line;
    const place = left.findIndex((one) => one.id === id && isSameLine(one));
    return place < 0 ? undefined : left.splice(place, 1)[0].used;
  };
}

/**
 * The used amounts as they are now, with what a crew has entered itself: it saw 0 loads and enters 1, and another crew has
 * made it 3 meanwhile, so 4 are used.
 */
export function withOwnUse(now: UsedAddon[], entered: UsedAddon[], seen: UsedAddon[]): UsedAddon[] {
  const [enteredOf, seenOf] = [entered, seen].map(amountsIn);
  return now.map((addon) => {
    const before = seenOf(addon) ?? 0;
    const own = (enteredOf(addon) ?? before) - before;
    return { ...addon, used: Math.max(0, Number((addon.used + own).toFixed(8))) };
  });
}

/** The lines with these used amounts of their add-ons. */
export function withUsed(services: JobService[], used: UsedAddon[]): JobService[] {
  const amountOf = amountsIn(used);
  const changed = (lines: JobService[]): JobService[] =>
    lines.map((line) => ({
      ...line,
      addons: line.addons?.map((addon) => {
        const amount = amountOf({ id: Number(addon.id), line: line.id });
        return amount === undefined ? addon : { ...addon, used: amount };
      }),
      items: changed(line.items ?? []),
    }));
  return changed(services);
}

/**
 * What a job says of its summary, as members of `StopSummary`. Until the server has one, the times are only those that the
 * device or the server has noted of the crew's steps, which nobody has entered: they are empty. Without them, a waiting
 * summary that is corrected would lend its times to this version.
 */
export function knownSummary({
  event_report,
  pdfs,
  services,
}: JobRecord): Omit<StopSummary, 'ev_date'> {
  const { ev_description = '', work_done = '', ...times } = event_report;
  const toMinute = (time = '') => (pdfs.report ? time.slice(0, 'YYYY-MM-DD HH:mm'.length) : '');
  return {
    ev_description,
    work_done,
    addons: usedAddons(services),
    ev_start_travel: toMinute(times.ev_start_travel),
    ev_start_work: toMinute(times.ev_start_work),
    ev_end_work: toMinute(times.ev_end_work),
  };
}

/** The part of a summary that belongs to the job's report. */
export const reportOf = (summary: StopSummary): SummaryReport => {
  const { ev_description, ev_end_work, ev_start_travel, ev_start_work, work_done } = summary;
  return { ev_description, ev_end_work, ev_start_travel, ev_start_work, work_done };
};

/** Gives an unsent line and its bundled lines a status. */
export function withStatus(line: Payload, service_status: number): Payload {
  const inside = ['items', 'bundles_services'].flatMap((name) => {
    const lines = line[name];
    return Array.isArray(lines)
      ? [[name, lines.map((it: Payload) => withStatus(it, service_status))]]
      : [];
  });
  return { ...line, ...Object.fromEntries(inside), service_status };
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

/**
 * The server's job with its summary that still waits, so that the next correction starts from that one, and not from an
 * earlier one that the server has.
 */
export function withQueuedSummary(job: AgendaEntry, { entries }: Waiting): AgendaEntry {
  const path = `/jobs/stop_summary/${job.id}`;
  const queued = entries.filter((entry) => entry.path === path && !isRefused(entry.note)).at(-1);
  if (!queued) return job;
  const summary = queued.body as unknown as StopSummary;
  const services = withUsed(pretify(job).services, summary.addons);
  return {
    ...job,
    event_report: { ...job.event_report, ...reportOf(summary) },
    estimate_services: withWork(job.estimate_services ?? [], services),
  };
}
