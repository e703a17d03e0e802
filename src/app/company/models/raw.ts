/**
 * A record as it may really arrive: any part can be missing or null. The formatters convert texts to numbers and
 * numbers to texts where necessary.
 */
export type Raw<T> = T extends readonly (infer Element)[]
  ? Raw<Element>[]
  : T extends object
    ? { [Key in keyof T]?: Raw<T[Key]> | null }
    : T;

/** Converts a server's record into one of the app's models; a missing record stays undefined. */
export interface Formatter<Source, Model, More extends unknown[] = []> {
  (raw: Source, ...more: More): Model;
  (raw: Source | null | undefined, ...more: More): Model | undefined;
}

/** Fields of a server's record under the app's names. */
export type Renamed<Source, Names extends Record<string, keyof Source>> = {
  -readonly [Name in keyof Names]?: Source[Names[Name]] | null;
};

/** Copies fields unchanged; `names` maps each of the app's names to the server's. */
export function renameFields<Source, Names extends Record<string, keyof Source>>(
  raw: Source,
  names: Names,
): Renamed<Source, Names> {
  const renamed: Renamed<Source, Names> = {};
  for (const name in names) renamed[name] = raw[names[name]];
  return renamed;
}

/**
 * As `renameFields`, but leaves out what is empty, zero or false. For records that come by the hundred: to remove that from
 * a copy takes twice as long.
 */
export function renameFilledFields<Source, Names extends Record<string, keyof Source>>(
  raw: Source,
  names: Names,
): Renamed<Source, Names> {
  const renamed: Renamed<Source, Names> = {};
  for (const name in names) {
    const value = raw[names[name]];
    if (value) renamed[name] = value;
  }
  return renamed;
}

/** Whether a flag is set, which the server sends as a number, a string or a boolean. */
export const isFlagSet = (flag: unknown) => flag === true || String(flag) === '1';

/** Returns a list that the server may also send as an object keyed by id, or not at all. */
export function toArray<T>(list: T[] | Record<string, T> | null | undefined): T[] {
  return Array.isArray(list) ? list : Object.values(list ?? {});
}

/** Reads a list that may come as JSON text. One that can't be read is empty. */
export function parseList<T>(json: unknown): T[] {
  try {
    const value: unknown = typeof json === 'string' ? JSON.parse(json) : json;
    return Array.isArray(value) ? (value as T[]) : [];
  } catch {
    return [];
  }
}

/**
 * Copies a record without the members whose values `drop` accepts. It runs for every record of a reply, so it uses a
 * loop, which takes a fifth of the time of `Object.entries`.
 */
export function omitBy<T extends object>(record: T, drop: (value: unknown) => boolean): T {
  const kept = {} as T;
  for (const key of Object.keys(record) as (keyof T)[]) {
    if (!drop(record[key])) kept[key] = record[key];
  }
  return kept;
}

/** Cuts a time to minutes, as the schedule needs it: "YYYY-MM-DD HH:mm". */
export const toMinute = (time: string | null | undefined) => time?.slice(0, 16);

export const isFalsy = (value: unknown) => !value;

/** Copies a record without the members that are undefined or NaN. */
export const clearUndefined = <T extends object>(record: T) =>
  omitBy(record, (value) => value === undefined || Number.isNaN(value));

/** Whether a value is neither missing, null nor an empty text: 0 is a value. */
export const hasValue = (value: unknown) => value != null && value !== '';
