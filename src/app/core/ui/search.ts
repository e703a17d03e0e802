import { isRecord } from '../records';

export type SearchQuery = string | string[] | Record<string, unknown> | null | undefined;

/** Search texts in lower case: a text, a list of them, or the keys of a record that are true. */
function words(query: SearchQuery): string[] {
  const texts = isRecord(query) ? Object.keys(query).filter((key) => query[key]) : [query].flat();
  return texts.filter((text) => text).map((text) => String(text).toLowerCase());
}

/** What stands at a dotted path; a list on the way stands for each of its elements. */
function valuesAt(value: unknown, path: string[]): unknown[] {
  if (!path.length) return [value];
  if (Array.isArray(value)) return value.flatMap((element) => valuesAt(element, path));
  if (!value || typeof value !== 'object') return [];
  return valuesAt((value as Record<string, unknown>)[path[0]], path.slice(1));
}

/**
 * The items in which one of the fields holds a search text, or is held by it. `fields` may also be the limit.
 * Without a query everything comes back as it is.
 */
export function search<T>(
  items: T[] | Record<string, T> | null | undefined,
  query?: SearchQuery,
  fields: string | string[] | number = 'name',
  limit = 0,
  skip = false,
): T[] | Record<string, T> | null | undefined {
  const texts = words(query);
  if (!texts.length) return items;
  if (typeof fields === 'number') [fields, limit] = ['name', fields];
  const cut = (list: T[]) => (limit ? list.slice(0, limit) : list);
  if (!items) return [];
  if (skip) return Array.isArray(items) ? cut(items) : items;

  const paths = (typeof fields === 'string' ? fields.split(' ') : fields).map((path) =>
    path.split('.'),
  );
  const matches = (value: unknown) => {
    if (!value || (typeof value !== 'string' && typeof value !== 'number')) return false;
    const held = String(value).toLowerCase();
    return texts.some((text) => held.includes(text) || text.includes(held));
  };
  return cut(
    Object.values(items).filter((item) => paths.some((path) => valuesAt(item, path).some(matches))),
  );
}
