import type { MenuItem } from './menu-actions';

/** How the caller of a record's menu adapts one of its entries. */
export interface EntryOptions {
  /** Hides it, whatever its own conditions say. */
  hidden?: boolean;
  /** Takes the place of what it does. */
  click?: () => unknown;
}

/** Stands under the names of the entries. */
export type MenuOptions<Entry extends string> = Partial<Record<Entry, EntryOptions>> & {
  /** `refresh` is called after each change that was made from the menu. A project that is open follows by itself. */
  refresh?: { refresh: () => unknown };
};

export type MenuEntry<Entry> = MenuItem & { name: Entry };

export function withOptions<Entry extends MenuItem['name']>(
  entries: MenuEntry<Entry>[],
  options: MenuOptions<Entry>,
): MenuItem[] {
  return entries.map((entry) => {
    const { hidden, click }: EntryOptions = options[entry.name] ?? {};
    return { ...entry, hidden: entry.hidden || hidden, click: click ?? entry.click };
  });
}
