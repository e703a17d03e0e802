import type { SearchResult } from '../../../../server/estimatorhome/records';

export type Kind = SearchResult['item_module_name'];

/** In the order of their sections. */
export const KINDS: { kind: Kind; label: string; icon: string }[] = [
  { kind: 'clients', label: 'c.clients', icon: 'users' },
  { kind: 'leads', label: 'c.leads', icon: 'phone-incoming' },
  { kind: 'estimates', label: 'c.estimates', icon: 'clipboard' },
  { kind: 'workorders', label: 'c.workorders', icon: 'briefcase' },
  { kind: 'invoices', label: 'c.invoices', icon: 'dollar-sign' },
];

export type Results = Record<Kind, SearchResult[]>;

/** Results of a kind that the app doesn't know are left out. */
export const resultsOf = (found: SearchResult[]): Results =>
  Object.fromEntries(
    KINDS.map(({ kind }) => [kind, found.filter((one) => one.item_module_name === kind)]),
  ) as Results;

/** A search that was answered, with how much it found. */
export type HistoryEntry = Record<Kind, number> & { query: string };

/** Oldest first. A text that was searched for before stays as it is. */
export function withSearch(
  history: HistoryEntry[],
  query: string,
  results: Results,
): HistoryEntry[] {
  if (history.some((entry) => entry.query === query)) return history;
  const counts = Object.fromEntries(KINDS.map(({ kind }) => [kind, results[kind].length]));
  return [...history, { ...counts, query } as HistoryEntry];
}

const PROJECT = '/estimator/client/project';

/** The address of what was found. A number begins with the id of its project. */
export function pathOf({ item_module_name, item_id, item_no }: SearchResult): unknown[] {
  const project = item_no.split('-')[0];
  switch (item_module_name) {
    case 'clients':
      return ['/estimator/client/profile', item_id];
    case 'leads':
      return [PROJECT, 'lead', item_id];
    case 'estimates':
      return [PROJECT, 'estimate', project];
    case 'workorders':
      return [PROJECT, 'workorder', project];
    case 'invoices':
      return [PROJECT, 'invoice', project, item_id];
  }
}

export const countText = (count: number) => (count < 100 ? `(${count})` : '(100+)');
