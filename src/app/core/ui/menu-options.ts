import type { MenuItem } from './menu-actions';

/** How the caller of a record's menu adapts one of its entries. */
export interface EntryOptions {
  /** Whether the entry is hidden, whatever its own conditions say. */
  hidden?: boolean;
  /** Replaces the entry's own action. */
  click?: () => unknown;
}

/** Options of a record's menu by the names of its entries. */
export type MenuOptions<Entry extends string> = Partial<Record<Entry, EntryOptions>> & {
  /** Object whose `refresh` is called after each change made from the menu. An open project updates by itself. */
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
