import { search } from '../../../core/ui/search';

/** Any record can be offered: the screen says which of its fields give the name and the value. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any
export type SelectItem = any;

export interface SelectGroup<T = SelectItem> {
  /** A group without one has no header, and is always open. */
  title?: string;
  expanded?: boolean;
  items: readonly T[];
}

export type SelectItems = readonly SelectItem[] | { groups: readonly SelectGroup[] };

/** The fields of an item that give what the user sees, and what stands for it. */
export interface ItemFields {
  name: string;
  value: string;
}

/** A line of the popup: an item, or the header of the group at that position. */
export type SelectLine =
  | { item: SelectItem; level: number; group?: undefined }
  | { group: number; title: string; expanded: boolean };

/** Whoever holds a choice, as the rows of its popup see him. */
export interface Choosing<T = SelectItem> {
  multiple(): boolean;
  nameOf(item: T): string;
  isChosen(item: T): boolean;
  isDisabled(item: T): boolean;
  item_onclick(item: T): void;
}

/** Values are compared as texts: "5" is the item 5. */
export const keyOfValue = (value: unknown) => String(value ?? '');

/** What a screen offers as groups of records; a flat list is one group. The screen's own lists stay as they are. */
export function readGroups(items: SelectItems | null | undefined, fields: ItemFields) {
  const groups = items && 'groups' in items ? items.groups : [{ items: items ?? [] }];
  const toRecord = (item: SelectItem) =>
    typeof item === 'string' ? { name: item, [fields.name]: item, [fields.value]: item } : item;
  return groups.map((group): SelectGroup => ({ ...group, items: group.items.map(toRecord) }));
}

/** The keys of what a screen has set: a value, a record, or a list of either. */
export function keysOf(set: unknown, valueField: string): string[] {
  const values = [set]
    .flat()
    .map((one) => (one && typeof one === 'object' ? (one as SelectItem)[valueField] : one))
    .filter((value) => typeof value === 'string' || typeof value === 'number');
  return [...new Set(values.map(keyOfValue))];
}

/** A search looks into closed groups too; a group in which nothing is found isn't shown. */
export function linesOf(
  groups: SelectGroup[],
  text: string,
  searchBy: readonly string[],
  toggled: ReadonlyMap<number, boolean>,
): SelectLine[] {
  return groups.flatMap(({ title, expanded: given, items }, group): SelectLine[] => {
    const found = search(items as SelectItem[], text, [...searchBy]) as SelectItem[];
    const lines = found.map((item) => ({ item, level: title ? 2 : 1 }));
    if (!title || !lines.length) return lines;
    const expanded = toggled.get(group) ?? (!!text || !!given);
    return [{ group, title, expanded }, ...(expanded ? lines : [])];
  });
}

/** "1 service is selected", "2 classes are selected". */
export function countingTitle(count: number, noun: string): string {
  if (count === 1) return `1 ${noun} is selected`;
  return `${count} ${noun}${noun.endsWith('s') ? 'es' : 's'} are selected`;
}

/** A user comes back with initials for his avatar. */
export function withInitials(item: SelectItem, nameField: string): SelectItem {
  if (item?.type !== 'user' || item.initials) return item;
  const words = String(item[nameField] ?? '').match(/\S+/g) ?? [];
  const letters = words.slice(0, 2).map((word) => [...word][0]);
  return { ...item, initials: letters.join('').toUpperCase() };
}
