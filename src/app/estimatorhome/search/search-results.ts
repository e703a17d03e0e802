import type { SearchResult } from '../../../../server/estimatorhome/records';

export type Kind = SearchResult['item_module_name'];

/** The types of records that the search finds, in the order of their sections. */
export const KINDS: { kind: Kind; label: string; icon: string }[] = [
  { kind: 'clients', label: 'c.clients', icon: 'users' },
  { kind: 'leads', label: 'c.leads', icon: 'phone-incoming' },
  { kind: 'estimates', label: 'c.estimates', icon: 'clipboard' },
  { kind: 'workorders', label: 'c.workorders', icon: 'briefcase' },
  { kind: 'invoices', label: 'c.invoices', icon: 'dollar-sign' },
];

export type Results = Record<Kind, SearchResult[]>;

/** Groups search results by their type. Unknown types are left out. */
export const resultsOf = (found: SearchResult[]): Results =>
  Object.fromEntries(
    KINDS.map(({ kind }) => [kind, found.filter((one) => one.item_module_name === kind)]),
  ) as Results;

/** The texts of a result in which the search has looked. */
export const textsOf = (one: SearchResult) => [
  ...[one.item_no, one.item_name, one.item_title, one.item_cc_name],
  ...[one.item_phone, one.item_email, one.item_address, one.item_add_info],
];

/** A previous search, with the number of results of each type. */
export type HistoryEntry = Record<Kind, number> & { query: string };

/**
 * Adds a search to the history, which is sorted from old to new. A text that is in the history already isn't added
 * again.
 */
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

/** The path of a search result's screen. A record's number begins with the id of its project. */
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
