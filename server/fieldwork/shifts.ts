/** The users' working times, and their totals for a day. */
import { addDays, instantOf, now } from '../core/clock.ts';
import type { DateTime, Day } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';

/**
 * The time between clocking in and clocking out. A user may have several shifts on a day, and one may last past
 * midnight.
 */
export interface Shift extends Row {
  user: number;
  login: DateTime;
  /** Time of clocking out; "" while the shift lasts. */
  logout: DateTime | '';
  /** A clock-out during the shift that isn't its end any more. A clock-in that arrives after it makes a break of it. */
  left?: DateTime | '';
  /** Seconds of the shift that don't count as working time. They are subtracted on its first day. */
  lunch: number;
}

export const shifts = table<Shift>('work_shifts');

export const dateOf = (time: DateTime) => time.slice(0, 10);
export const clockOf = (time: DateTime) => time.slice(11);
export const secondsOf = (time: DateTime) => Date.parse(`${time.replace(' ', 'T')}Z`) / 1000;
export const timeOf = (seconds: number): DateTime =>
  new Date(seconds * 1000).toISOString().slice(0, 19).replace('T', ' ');
/** Seconds that pass from one time to another, also in a night in which the clock is put forward or back. */
const secondsBetween = (login: DateTime, logout: DateTime) =>
  (instantOf(logout) - instantOf(login)) / 1000;
export const later = (one: DateTime, other: DateTime) => (one > other ? one : other);

/** Whether a text is a valid time; false also for days that don't exist. */
export const isTime = (time: string) => !isNaN(secondsOf(time)) && timeOf(secondsOf(time)) === time;

/** The totals of a day. A shift that hasn't ended yet doesn't count in today's working time. */
export function dayTotals(all: Shift[], day: Day) {
  const [morning, midnight] = [`${day} 00:00:00`, `${addDays(day, 1)} 00:00:00`];
  const parts = all
    .filter(
      ({ login, logout }) => login < midnight && (login >= morning || (logout || now()) > morning),
    )
    .map(({ id, login, logout, lunch }) => ({
      id,
      login: later(login, morning),
      logout: (logout || now()) >= midnight ? midnight : logout,
      lunch: login >= morning ? lunch : 0,
    }))
    .sort((one, other) => one.login.localeCompare(other.login));
  const open = parts.find(({ logout }) => !logout);
  return {
    parts,
    open,
    start: clockOf(parts[0]?.login ?? ''),
    end: open ? '' : clockOf(parts.at(-1)?.logout ?? ''),
    lunch: parts.reduce((sum, { lunch }) => sum + lunch, 0),
    worked: parts
      .filter(({ logout }) => logout)
      .reduce((sum, part) => sum + secondsBetween(part.login, part.logout) - part.lunch, 0),
  };
}
