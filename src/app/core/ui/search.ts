import { isRecord } from '../records';
import { plain, searchedText, searchFor } from '../text';

export type SearchQuery = string | string[] | Record<string, unknown> | null | undefined;

/** Lists the search texts. The query is a text, a list of them, or a record whose true members count. */
function words(query: SearchQuery): string[] {
  const texts = isRecord(query) ? Object.keys(query).filter((key) => query[key]) : [query].flat();
  return texts.filter((text) => text).map(String);
}

/** Lists the values at a dotted path; a list on the way stands for each of its elements. */
function valuesAt(value: unknown, path: string[]): unknown[] {
  if (!path.length) return [value];
  if (Array.isArray(value)) return value.flatMap((element) => valuesAt(element, path));
  if (!value || typeof value !== 'object') return [];
  return valuesAt((value as Record<string, unknown>)[path[0]], path.slice(1));
}

/**
 * Finds the items in which one of the fields contains the words of a search text, or is contained in it. `fields` may
 * also be the limit. Without a query all items are returned.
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
  const searches = texts.map((text) => ({ text: plain(text), isFound: searchFor(text) }));
  const matches = (value: unknown) => {
    if (!value || (typeof value !== 'string' && typeof value !== 'number')) return false;
    const held = searchedText(String(value));
    return searches.some(({ text, isFound }) => isFound?.(held) || text.includes(held));
  };
  return cut(
    Object.values(items).filter((item) => paths.some((path) => valuesAt(item, path).some(matches))),
  );
}
