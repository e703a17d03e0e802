/** What the lists have in common: who may see them, filters, search and pages. */
import type { User } from '../signin/users.ts';
import { type CallRequest, Refusal, Reply, text } from './domain.ts';
import { dayOf, idOf, isGiven, numberOf } from './fields.ts';
import type { DateTime } from './records.ts';

/** The client book is for those with the right to it. */
export function checkBookAccess(user: User): void {
  if (!user.permissions.CL) throw new Refusal(403, 'You have no access to the clients');
}

/** Whether a record that is assigned to somebody is in this user's lists. */
export const isListedFor = (user: User, assignee: number | null): boolean =>
  user.permissions.CL !== 2 || assignee === user.id;

/** A filter that isn't set is `undefined`. */
export type Filter<T> = ((row: T) => boolean) | undefined;

/** Filters narrow together. They are asked in their order: put the costly ones last. */
export function narrow<T>(rows: T[], filters: Filter<T>[]): T[] {
  const set = filters.filter((filter) => !!filter);
  return rows.filter((row) => set.every((filter) => filter(row)));
}

/** The row has one of the wanted values. */
export function anyOf<T, V>(wanted: V[], values: (row: T) => V | V[]): Filter<T> {
  if (!wanted.length) return undefined;
  return (row) => ([values(row)].flat() as V[]).some((value) => wanted.includes(value));
}

/** The row has a time on these days or between them. */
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

/** Without case and accents; a phone's keyboard curls the apostrophe. */
export const folded = (...texts: string[]): string =>
  texts.join(' ').normalize('NFD').replace(/\p{M}/gu, '').replaceAll('’', "'").toLowerCase();

/** Every word occurs in the row's `folded` text. Phones stand there as digits, however they are asked for. */
export function saying<T>(search: unknown, textOf: (row: T) => string): Filter<T> {
  const spellings = folded(text(search))
    .split(/\s+/)
    .filter(Boolean)
    .map((word) => (/^[+(]*\d[\d().#-]*$/.test(word) ? [word, word.replace(/\D/g, '')] : [word]));
  if (!spellings.length) return undefined;
  return (row) => {
    const said = textOf(row);
    return spellings.every((word) => word.some((spelling) => said.includes(spelling)));
  };
}

/** The page that the path names, newest first. `rows` come in the order of their ids. */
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
