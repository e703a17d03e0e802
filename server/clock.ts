/** The company's clock: its days and times, wherever the server stands. */
import type { DateTime, Day } from './records.ts';

export const timezone = 'America/Toronto';

// Swedish writes dates as the records do: "2026-03-05 09:07:00"
const format = new Intl.DateTimeFormat('sv-SE', {
  timeZone: timezone,
  dateStyle: 'short',
  timeStyle: 'medium',
});

export function now(): DateTime {
  return format.format(new Date());
}

export function today(): Day {
  return now().slice(0, 10);
}

/** The day that comes so many days later. */
export function addDays(day: Day, count: number): Day {
  const date = new Date(day);
  date.setUTCDate(date.getUTCDate() + count);
  return date.toISOString().slice(0, 10);
}
