/** The common parts of all lists: access, filters, search and pages. */
import { searchFor, searchedText } from '../../src/app/core/text.ts';
import type { User } from '../signin/users.ts';
import { type CallRequest, Refusal, Reply, text } from './domain.ts';
import { dayOf, idOf, isGiven, numberOf } from './fields.ts';
import type { DateTime } from './records.ts';

/** Refuses a user who has no right to see the clients. */
export function checkBookAccess(user: User): void {
  if (!user.permissions.CL) throw new Refusal(403, 'You have no access to the clients');
}

/** Whether a record that is assigned to somebody is in this user's lists. */
export const isListedFor = (user: User, assignee: number | null): boolean =>
  user.permissions.CL !== 2 || assignee === user.id;

/** A filter of a list; undefined if it isn't set. */
export type Filter<T> = ((row: T) => boolean) | undefined;

/** Returns the rows that pass all filters. The filters run in their order: put the slow ones last. */
export function narrow<T>(rows: T[], filters: Filter<T>[]): T[] {
  const set = filters.filter((filter) => !!filter);
  return rows.filter((row) => set.every((filter) => filter(row)));
}

/** Makes a filter for rows that have one of the wanted values. */
export function anyOf<T, V>(wanted: V[], values: (row: T) => V | V[]): Filter<T> {
  if (!wanted.length) return undefined;
  return (row) => ([values(row)].flat() as V[]).some((value) => wanted.includes(value));
}

/** Makes a filter for rows that have a time on these days or between them. */
export function inDays<T>(
  from: unknown,
  to: unknown,
  times: (row: T) => DateTime | DateTime[],
): Filter<T> {
  const [first, last] = [dayOf(from), dayOf(to)];
  if (!first && !last) return undefined;
  const isIn = (time: string) => !!time && time >= first && (!last || time.slice(0, 10) <= last);
  return (row) => [times(row)].flat().some(isIn);
}

export function inRange<T>(from: unknown, to: unknown, amountOf: (row: T) => number): Filter<T> {
  if (!isGiven(from) && !isGiven(to)) return undefined;
  return (row) => {
    const amount = amountOf(row);
    return (!isGiven(from) || amount >= numberOf(from)) && (!isGiven(to) || amount <= numberOf(to));
  };
}

export { searchedText };

/** Makes a filter for rows whose `searchedText` contains every word. */
export function saying<T>(search: unknown, textOf: (row: T) => string): Filter<T> {
  const isFound = searchFor(text(search));
  return isFound && ((row) => isFound(textOf(row)));
}

/** The page of a list that the path names, newest first. `rows` come in the order of their ids. */
export function paged<T>(
  { params }: CallRequest,
  rows: T[],
  dataOf: (page: T[]) => unknown,
): Reply {
  const size = params.size === undefined ? 20 : Math.min(idOf(params.size), 9999);
  const page = idOf(params.page) || 1;
  const last = (size && Math.ceil(rows.length / size)) || 1;
  return new Reply({
    status: true,
    data: dataOf(rows.toReversed().slice((page - 1) * size, page * size)),
    total: rows.length,
    last_page: last,
    has_more_pages: page < last,
  });
}
