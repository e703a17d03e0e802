/**
 * A record as it may really come: any part can be missing or null. Where a text stands for a number or a number for a
 * text, the formatters convert.
 */
export type Raw<T> = T extends readonly (infer Element)[]
  ? Raw<Element>[]
  : T extends object
    ? { [Key in keyof T]?: Raw<T[Key]> | null }
    : T;

/** Makes one of the app's records; a record that isn't there stays so. */
export interface Formatter<Source, Model, More extends unknown[] = []> {
  (raw: Source, ...more: More): Model;
  (raw: Source | null | undefined, ...more: More): Model | undefined;
}

/** Fields of a server's record under the app's names. */
export type Renamed<Source, Names extends Record<string, keyof Source>> = {
  -readonly [Name in keyof Names]?: Source[Names[Name]] | null;
};

/** Copies fields as they come; `names` tells the server's name for each of the app's. */
export function renameFields<Source, Names extends Record<string, keyof Source>>(
  raw: Source,
  names: Names,
): Renamed<Source, Names> {
  const renamed: Renamed<Source, Names> = {};
  for (const name in names) renamed[name] = raw[names[name]];
  return renamed;
}

/** The server sends a flag as a number, a string or a boolean. */
export const isFlagSet = (flag: unknown) => flag === true || String(flag) === '1';

/** The server may send a list as an object keyed by id, or not at all. */
export function toArray<T>(list: T[] | Record<string, T> | null | undefined): T[] {
  return Array.isArray(list) ? list : Object.values(list ?? {});
}

/** A list that may come as JSON text. One that can't be read is empty. */
export function parseList<T>(json: unknown): T[] {
  try {
    const value: unknown = typeof json === 'string' ? JSON.parse(json) : json;
    return Array.isArray(value) ? (value as T[]) : [];
  } catch {
    return [];
  }
}

/**
 * A copy of the record without the members whose values `drop` accepts. Every record of a reply goes through it: a loop takes
 * a fifth of the time that lists of entries take.
 */
export function omitBy<T extends object>(record: T, drop: (value: unknown) => boolean): T {
  const kept = {} as T;
  for (const key of Object.keys(record) as (keyof T)[]) {
    if (!drop(record[key])) kept[key] = record[key];
  }
  return kept;
}

/** An event's time as the schedule's steps have it: "YYYY-MM-DD HH:mm". */
export const toMinute = (time: string | null | undefined) => time?.slice(0, 16);

export const isFalsy = (value: unknown) => !value;

/** The record without what is missing, or a number that isn't one. */
export const clearUndefined = <T extends object>(record: T) =>
  omitBy(record, (value) => value === undefined || Number.isNaN(value));

/** Neither missing, null nor an empty text: 0 is a value. */
export const hasValue = (value: unknown) => value != null && value !== '';
