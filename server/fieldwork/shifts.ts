/** When people worked, from each clocking in to the clocking out, and what it adds up to in a day. */
import { addDays, now } from '../core/clock.ts';
import type { DateTime, Day } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';

/** From a clocking in to the clocking out; somebody may have several in a day, and one may last over midnight. */
export interface Shift extends Row {
  user: number;
  login: DateTime;
  /** "" while it lasts. */
  logout: DateTime | '';
  /** Seconds of it that don't count as worked; they belong to its first day. */
  lunch: number;
}

export const shifts = table<Shift>('work_shifts');

export const dateOf = (time: DateTime) => time.slice(0, 10);
export const clockOf = (time: DateTime) => time.slice(11);
export const secondsOf = (time: DateTime) => Date.parse(`${time.replace(' ', 'T')}Z`) / 1000;
export const timeOf = (seconds: number): DateTime =>
  new Date(seconds * 1000).toISOString().slice(0, 19).replace('T', ' ');
export const later = (one: DateTime, other: DateTime) => (one > other ? one : other);

/** Also false for a day that the month doesn't have. */
export const isTime = (time: string) => !isNaN(secondsOf(time)) && timeOf(secondsOf(time)) === time;

/** What a day's share of the shifts adds up to; today, one that still lasts counts once it is over. */
export function dayTotals(all: Shift[], day: Day) {
  const [morning, midnight] = [`${day} 00:00:00`, `${addDays(day, 1)} 00:00:00`];
  const parts = all
    .filter(({ login, logout }) => login < midnight && (logout || later(now(), login)) >= morning)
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
      .reduce((sum, part) => sum + secondsOf(part.logout) - secondsOf(part.login) - part.lunch, 0),
  };
}
