/** Reads the fields of a request, which may be anything: ids and numbers may come as texts. */
import { type Body, Refusal, text } from './domain.ts';
import type { DateTime, Day } from './records.ts';

/** Reads a number; 0 for anything else, and for one so large that sums with it would be wrong. */
export function numberOf(value: unknown): number {
  const number = Number(text(value));
  return Math.abs(number) <= Number.MAX_SAFE_INTEGER ? number : 0;
}

/** Reads an id; 0, which no record has, for anything else. */
export function idOf(value: unknown): number {
  const number = numberOf(value);
  return Number.isSafeInteger(number) && number > 0 ? number : 0;
}

/** Whether a value was given: "", null and [] don't count. */
export const isGiven = (value: unknown): boolean => listOf(value).length > 0;

export const isOn = (value: unknown): boolean => ['true', '1'].includes(String(value));

export const objectOf = (value: unknown): Body =>
  value && typeof value === 'object' ? (value as Body) : {};

/** Reads a list. A single value counts as a list of one; empty entries are left out. */
export function listOf(value: unknown): unknown[] {
  return [value].flat().filter((entry) => entry != null && entry !== '');
}

/** Reads ids from a list, or from a text that joins them by "|" or ",". */
export function idsOf(value: unknown): number[] {
  return listOf(value)
    .flatMap((entry) => text(entry).split(/[|,]/))
    .map(idOf)
    .filter(Boolean);
}

/** Reads a day; "" for anything that isn't in the calendar. Some filters send a list of one. */
export function dayOf(value: unknown): Day | '' {
  const day = text(listOf(value)[0]).slice(0, 10);
  return /^\d{4}-\d\d-\d\d$/.test(day) && new Date(day).toJSON()?.startsWith(day) ? day : '';
}

/** Reads a day like `dayOf`, and refuses the request if there is none. */
export function sentDay(value: unknown): Day {
  const day = dayOf(value);
  if (!day) throw new Refusal(400, 'This is not a date');
  return day;
}

/** Reads a time from "YYYY-MM-DD HH:mm", also with seconds; "" for anything else. */
export function sentTime(value: unknown): DateTime | '' {
  const [, clock] =
    /^[\d-]{10}[ T]((?:[01]\d|2[0-3]):[0-5]\d(?::[0-5]\d)?)$/.exec(text(value)) ?? [];
  const day = dayOf(value);
  return day && clock ? `${day} ${clock}:00`.slice(0, 19) : '';
}

/** Reads a field of a change with `read`; undefined if it wasn't sent. */
export function ifSent<T>(value: unknown, read: (value: unknown) => T): T | undefined {
  return value === undefined ? undefined : read(value);
}
