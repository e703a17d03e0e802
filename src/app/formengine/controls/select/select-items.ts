import { search } from '../../../core/ui/search';

/** An item to choose. Any record is possible, as the screen names the fields for its name and value. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any
export type SelectItem = any;

export interface SelectGroup<T = SelectItem> {
  /** Header of the group. Without one, the group is always open. */
  title?: string;
  expanded?: boolean;
  items: readonly T[];
}

export type SelectItems = readonly SelectItem[] | { groups: readonly SelectGroup[] };

/** The names of the fields that contain an item's name and its value. */
export interface ItemFields {
  name: string;
  value: string;
}

/** A line of the popup: an item, or the header of a group, given by the group's index. */
export type SelectLine =
  | { item: SelectItem; level: number; group?: undefined }
  | { group: number; title: string; expanded: boolean };

/** The object that holds a choice, as the rows of its popup use it. */
export interface Choosing<T = SelectItem> {
  multiple(): boolean;
  nameOf(item: T): string;
  isChosen(item: T): boolean;
  isDisabled(item: T): boolean;
  item_onclick(item: T): void;
}

/** The text by which values are compared, so that "5" matches the item 5. */
export const keyOfValue = (value: unknown) => String(value ?? '');

/** Converts a select's items to groups of records; a flat list becomes one group. The given lists aren't changed. */
export function readGroups(items: SelectItems | null | undefined, fields: ItemFields) {
  const groups = items && 'groups' in items ? items.groups : [{ items: items ?? [] }];
  const toRecord = (item: SelectItem) =>
    typeof item === 'string' ? { name: item, [fields.name]: item, [fields.value]: item } : item;
  return groups.map((group): SelectGroup => ({ ...group, items: group.items.map(toRecord) }));
}

/** The keys of a chosen value or record, or of a list of either. */
export function keysOf(set: unknown, valueField: string): string[] {
  const values = [set]
    .flat()
    .map((one) => (one && typeof one === 'object' ? (one as SelectItem)[valueField] : one))
    .filter((value) => typeof value === 'string' || typeof value === 'number');
  return [...new Set(values.map(keyOfValue))];
}

/** The lines of the popup for a search text. A search includes closed groups, and hides groups without a match. */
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

/** The text that counts chosen items, such as "1 service is selected" or "2 classes are selected". */
export function countingTitle(count: number, noun: string): string {
  if (count === 1) return `1 ${noun} is selected`;
  return `${count} ${noun}${noun.endsWith('s') ? 'es' : 's'} are selected`;
}

/** Adds the initials for the avatar to a chosen user. */
export function withInitials(item: SelectItem, nameField: string): SelectItem {
  if (item?.type !== 'user' || item.initials) return item;
  const words = String(item[nameField] ?? '').match(/\S+/g) ?? [];
  const letters = words.slice(0, 2).map((word) => [...word][0]);
  return { ...item, initials: letters.join('').toUpperCase() };
}
