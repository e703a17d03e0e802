/** Whether a value is a plain record: not a list, a date or another built-in object. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  if (!value || typeof value !== 'object') return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

/** Merges the source into the target, record by record; lists, dates and plain values are replaced. */
export function copy(source: object, target: object): void {
  const into = target as Record<string, unknown>;
  for (const [key, value] of Object.entries(source)) {
    if (key === '__proto__') continue;
    if (!isRecord(value)) into[key] = value;
    else {
      if (!isRecord(into[key])) into[key] = {};
      copy(value, into[key] as object);
    }
  }
}

/** Whether two values hold the same, whatever the order of their members. */
export function deepEqual(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (!a || !b || typeof a !== 'object' || typeof b !== 'object') return false;
  if (a instanceof Date && b instanceof Date) return +a === +b;
  const [one, other] = [a as Record<string, unknown>, b as Record<string, unknown>];
  const keys = Object.keys(one);
  return (
    keys.length === Object.keys(other).length &&
    keys.every(
      (key) =>
        (Number.isNaN(one[key]) && Number.isNaN(other[key])) ||
        (hasOwn(other, key) && deepEqual(one[key], other[key])),
    )
  );
}

export function deepClone<T>(value: T): T {
  if (!value || typeof value !== 'object') return value;
  return 'structuredClone' in globalThis
    ? structuredClone(value)
    : (JSON.parse(JSON.stringify(value)) as T);
}

export function hasOwn(record: object, key: string): boolean {
  return Object.prototype.hasOwnProperty.call(record, key);
}

/** Whether an id was made on the device. Such an id is the time in milliseconds; the server's ids are short. */
export const isTemporaryId = (id: unknown) =>
  (typeof id === 'string' || typeof id === 'number') && /^\d{12,}$/.test(String(id));

/** Whether two ids are the same, be they numbers or texts. Two missing ids aren't the same. */
export function areIdsEqual(a: unknown, b: unknown): boolean {
  return [a, b].every((id) => id && typeof id !== 'object') && String(a) === String(b);
}

let lastTemporaryId = 0;

/** Makes an id for a record that is created on the device: the time in milliseconds, but never the same one twice. */
export function newTemporaryId(): number {
  return (lastTemporaryId = Math.max(Date.now(), lastTemporaryId + 1));
}

/**
 * Returns the new value with those parts of the former one that are equal, so that computed signals which depend on
 * them don't recompute. Records in a list are matched by their `_id`.
 */
export function reuseParts<T>(former: T, value: T): T {
  if (former === value) return former;
  if (Array.isArray(former) && Array.isArray(value)) {
    const twinOf = (item: unknown, place: number) =>
      isRecord(item) && item['_id']
        ? former.find((one) => one?._id === item['_id'])
        : former[place];
    const items = value.map((item, place) => reuseParts(twinOf(item, place), item));
    const isSame =
      items.length === former.length && items.every((it, place) => it === former[place]);
    return isSame ? former : (items as T);
  }
  if (!isRecord(former) || !isRecord(value)) return value;
  const parts = Object.entries(value).map(([key, part]) => [key, reuseParts(former[key], part)]);
  const isSame =
    parts.length === Object.keys(former).length &&
    parts.every(([key, part]) => hasOwn(former, key as string) && part === former[key as string]);
  return isSame ? former : (Object.fromEntries(parts) as T);
}

// Part of this file's interface, not used by the app's screens.

/** Finds the first key that has this very value. */
export function keyOf(record: object, value: unknown): string | undefined {
  return Object.entries(record).find(([, member]) => member === value)?.[0];
}

/** Matches a text that may hold a serialized list or record with texts in it. */
const SERIALIZED = /"[[{]|\\"[\]}]/;

/**
 * Copies a value deeply, and replaces each text that holds a serialized record by that record. A record that contains
 * itself is cut off, as "[Circular]".
 */
export function deepParse<T>(value: T): T {
  return parsed(value, []) as T;
}

function parsed(value: unknown, around: object[]): unknown {
  if (typeof value === 'string' && SERIALIZED.test(value)) {
    try {
      return JSON.parse(value);
    } catch {
      return value; // a text that only looks like one
    }
  }
  if (!Array.isArray(value) && !isRecord(value)) return value;
  if (around.includes(value)) return '[Circular]';
  const within = (member: unknown) => parsed(member, [...around, value]);
  return Array.isArray(value)
    ? value.map(within)
    : Object.fromEntries(Object.entries(value).map(([key, member]) => [key, within(member)]));
}
