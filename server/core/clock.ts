/** The company's clock: its days and times, in whatever time zone the server runs. */
import type { DateTime, Day } from './records.ts';

export const timezone = 'America/Toronto';

// Swedish writes dates as the records do: "2026-03-05 09:07:00"
const format = new Intl.DateTimeFormat('sv-SE', {
  timeZone: timezone,
  dateStyle: 'short',
  timeStyle: 'medium',
});

let pretended: DateTime | undefined;

/** Date and time in the company's zone at an instant, given in milliseconds since 1970. */
export const companyTime = (instant: number): DateTime => format.format(instant);

/** Converts a time in the company's zone into milliseconds since 1970. */
export function instantOf(time: DateTime): number {
  const asUtc = (clock: DateTime) => Date.parse(`${clock.replace(' ', 'T')}Z`);
  const behind = (instant: number) => instant - asUtc(companyTime(instant));
  // the clock may have been changed between the first guess and the instant
  const guess = asUtc(time) + behind(asUtc(time));
  return asUtc(time) + behind(guess);
}

export function now(): DateTime {
  return pretended ?? companyTime(Date.now());
}

/** Runs a function as if it were that time, because the seed's records were made in the past. */
export function at<R>(time: DateTime, work: () => R): R {
  const before = pretended;
  pretended = time;
  try {
    return work();
  } finally {
    pretended = before;
  }
}

export function today(): Day {
  return now().slice(0, 10);
}

/** Whole calendar days since a time. */
export function daysSince(time: DateTime): number {
  return (Date.parse(today()) - Date.parse(time.slice(0, 10))) / (24 * 3600_000);
}

export function addDays(day: Day, count: number): Day {
  const date = new Date(day);
  date.setUTCDate(date.getUTCDate() + count);
  return date.toISOString().slice(0, 10);
}

/** The Monday of a day's week. */
export const mondayOf = (day: Day): Day => addDays(day, -((new Date(day).getUTCDay() + 6) % 7));

/** Formats a day: "March 5, 2026". */
export const longDay = (day: Day): string =>
  new Date(day).toLocaleDateString('en-CA', { dateStyle: 'long', timeZone: 'UTC' });
