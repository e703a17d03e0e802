import type { Clock, Day } from '../../../../server/core/records';
import type { TimerReply, TrackerData } from '../../../../server/fieldwork/records';
import { format, parseDate, readDate, toTzDate } from '../../core/dates';
import { instantIn } from '../../core/zones';
import type { UserModel } from '../../signin/user.model';

export type Week = Pick<TrackerData, 'days' | 'first_day' | 'last_day'>;
export type WorkedDay = TrackerData['days'][Day];
export type TimeFormat = 'hh:mm' | 'hh:mm:ss' | 'h:m';

/** A day in the chart of a week's working times. */
export interface TrackerDay {
  fullDate: Day;
  /** Working time of the day, "hh:mm". */
  workTime: string;
  /** Name of the weekday. */
  name: string;
  /** Date as "MM/DD". */
  date: string;
  /** Working time as a percentage of 24 hours. */
  percentage: number;
  isToday: boolean;
}

/**
 * Request to clock in or out. Without a position both `lat` and `lng` are null. Times are "YYYY-MM-DDTHH:mm:ss" in the
 * company's time zone.
 */
export interface TimerRequest {
  lat: number | null;
  lng: number | null;
  login?: string;
  office?: 1;
  logout?: string;
  id?: number | null;
  /** Set only when the request was queued on the device. */
  action?: 'start' | 'stop';
}

// ── times as texts ──

export function transformTrackedSeconds(seconds: number | undefined, as: TimeFormat): string {
  const all = Math.max(0, Math.floor(Number(seconds) || 0));
  const parts = [Math.floor(all / 3600), Math.floor(all / 60) % 60, all % 60];
  if (as === 'h:m') return `${parts[0]}h ${parts[1]}min`;
  const shown = as === 'hh:mm' ? parts.slice(0, 2) : parts;
  return shown.map((part) => String(part).padStart(2, '0')).join(':');
}

/** Converts "hh:mm" or "hh:mm:ss" to seconds. */
export function secondsOf(time: string): number {
  const [hours, minutes, seconds = 0] = time.split(':').map(Number);
  return hours * 3600 + minutes * 60 + seconds;
}

export function clockText(clock: Clock | undefined): string {
  const date = readDate(`2000-01-01 ${clock}`);
  return clock && !isNaN(+date) ? format(date, 'hh:mm A') : '---';
}

export const wallClock = (now: number, zone: string) =>
  format(toTzDate(zone)(now), 'YYYY-MM-DDTHH:mm:ss');

// ── days ──

export function addDays(day: Day, count: number): Day {
  const date = parseDate(day);
  date.setDate(date.getDate() + count);
  return format(date, 'YYYY-MM-DD');
}

export const percentageOfDay = (seconds: number) => Math.min(100, (seconds / 86_400) * 100);

export function trackerDays(days: Week['days'], today: Day, language: string): TrackerDay[] {
  const weekday = new Intl.DateTimeFormat(language, { weekday: 'short' });
  return Object.entries(days).map(([fullDate, worked]) => {
    const date = parseDate(fullDate);
    const seconds = Number(worked.worked_tracked_seconds) || 0;
    return {
      fullDate,
      workTime: transformTrackedSeconds(seconds, 'hh:mm'),
      name: weekday.format(date),
      date: format(date, 'MM/DD'),
      percentage: percentageOfDay(seconds),
      isToday: fullDate === today,
    };
  });
}

// ── today ──

export const isRunning = (data: TrackerData) => !!data.login_time && !data.logout_time;

/** Whether the running time began after `time`. One that goes on since an earlier day begins at midnight. */
export function hasBegunAfter(time: string, { date, current_login_row }: TrackerData): boolean {
  const login = current_login_row?.login ?? '00:00:00';
  return login !== '00:00:00' && `${date}T${login}` > time;
}

/**
 * Whether the running time has ended by a correction, and not as the user clocked out on another device: its start is another
 * one, or it is gone. Amir forgot to clock out on Monday, and is at work on Tuesday when Diego enters Monday's end: his work has
 * ended there, and nothing counts since.
 */
export function isEndedByCorrection(known: TrackerData, now: TrackerData): boolean {
  const { id, login = '' } = known.current_login_row ?? {};
  if (!id || known.date !== now.date || !isRunning(known) || isRunning(now)) return false;
  const [before, after] = [known, now].map(({ login_time }) => login_time.slice(0, 5));
  return before !== after || now.logout_time < login;
}

/**
 * The day that still begins with work at midnight, although a correction has ended the work of the day before. Nia forgot to clock
 * out on Monday, and did so on Tuesday morning. Diego enters Monday's end, but can't see the night if she is in another crew on Tuesday.
 */
export function nightAfterCorrection(known: TrackerData, now: TrackerData): Day | undefined {
  return Object.keys(now.days).find((day) => {
    const [before, end] = [known, now].map(({ days }) => days[addDays(day, -1)]?.worked_end);
    const isCorrected = before === '00:00:00' && end !== undefined && end !== before;
    // who has worked on past midnight gets the last minute that can be entered
    return isCorrected && end !== '23:59:00' && now.days[day].worked_start === '00:00:00';
  });
}

/** Converts the last known tracker data to today's: figures of an earlier day are reset, but a running time goes on. */
export function asOf(today: Day, data: TrackerData | null): TrackerData {
  if (data && data.date >= today) return data;
  const open = data && isRunning(data) ? data.current_login_row : null;
  return {
    date: today,
    login_time: open ? '00:00:00' : '',
    logout_time: '',
    today_tracked_seconds: 0,
    today_lunch_seconds: 0,
    login_rec_id: open?.id ?? null,
    current_login_row: open && { id: open.id, login: '00:00:00' },
    first_day: data?.first_day ?? '',
    last_day: data?.last_day ?? '',
    days: data?.days ?? {},
  };
}

/**
 * Seconds worked today. They are computed from the clock, as a phone in the pocket stops timers; a login in the future
 * counts as zero.
 */
export function elapsedSeconds(data: TrackerData, now: number, zone: string): number {
  const closed = Number(data.today_tracked_seconds) || 0;
  if (!isRunning(data) || !data.current_login_row) return closed;
  const shown = Date.parse(data.date) + secondsOf(data.current_login_row.login) * 1000;
  const login = instantIn(zone, shown);
  return closed + Math.max(0, Math.floor((now - login) / 1000) || 0);
}

/** Whether the time is before the user's working hours, if the company checks these. */
export function isBeforeWorkHours(user: UserModel, time: string): boolean {
  return Number(user.emp_check_work_time) === 1 && time.slice(11) < (user.emp_start_time ?? '');
}

/** Moves a clock-in that is too early to the start of the user's checked working hours, as the server does. */
export function asCounted(user: UserModel, request: TimerRequest): TimerRequest {
  const { login } = request;
  if (!login || !isBeforeWorkHours(user, login)) return request;
  return { ...request, login: `${login.slice(0, 10)}T${user.emp_start_time}` };
}

/** Today's tracker data after a clock-in or clock-out; what the reply leaves out is taken from the request. */
export function afterTimer(
  data: TrackerData,
  request: TimerRequest,
  reply: TimerReply,
): TrackerData {
  if (request.login) {
    const row = { id: reply.new_rec_id ?? 0, login: reply.login_time ?? request.login.slice(11) };
    return {
      ...data,
      login_time: data.login_time || row.login,
      logout_time: '',
      login_rec_id: row.id || null,
      current_login_row: row,
    };
  }
  const [login, logout] = [data.current_login_row?.login ?? '', request.logout!.slice(11)];
  return {
    ...data,
    logout_time: reply.logout_time || (login > logout ? login : logout),
    today_tracked_seconds: reply.today_tracked_seconds ?? data.today_tracked_seconds,
    login_rec_id: null,
    current_login_row: null,
  };
}

/** Adds a queued clock-in or clock-out to the server's data, unless that includes it already. */
export function withWaiting(known: TrackerData, request: TimerRequest, zone: string): TrackerData {
  const clockOf = (time: string) => (time.slice(0, 10) < known.date ? '00:00:00' : time.slice(11));
  const { login, logout } = request;
  let data = known;
  if (login && !isRunning(data) && clockOf(login) >= data.logout_time) {
    data = afterTimer(data, request, { login_time: clockOf(login) });
  }
  if (!logout || !isRunning(data)) return data;
  const begun = data.current_login_row?.login ?? '';
  // It ended the work that had gone on since that day. What began today goes on.
  if (logout.slice(0, 10) < known.date) {
    if (begun > '00:00:00') return data;
    return { ...data, login_time: '', login_rec_id: null, current_login_row: null };
  }
  const end = instantIn(zone, Date.parse(`${logout}Z`));
  const today_tracked_seconds = elapsedSeconds(data, end, zone);
  return afterTimer(data, { ...request, login: undefined }, { today_tracked_seconds });
}
