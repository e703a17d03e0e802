import { isTemporaryId } from '../../core/records';
import { isFilled } from '../../core/ui/filter-keys';
import { omitBy } from '../../company/models/raw';
import type { Listed, Page } from './pager';

/** What stands beside the rows in the reply of every paged list. */
export interface Paging {
  total?: unknown;
  last_page?: unknown;
  has_more_pages?: unknown;
}

export function pageOf<T>(rows: T[], page: number, paging: Paging = {}): Page<T> {
  const { total, last_page, has_more_pages = Number(last_page) > page } = paging;
  return {
    rows,
    total: Number.isInteger(total) ? Number(total) : 0,
    hasMore: !!has_more_pages && rows.length > 0,
  };
}

/** Leaves out the filters that aren't set, as the server expects. */
export const omitEmptyFilters = (filters: Record<string, unknown>) =>
  omitBy(filters, (value) => !isFilled(value));

/** Whether one of a record's ids is among the wanted ones. An empty filter matches every record. */
export function matchesIdFilter(
  wanted: unknown[] | undefined,
  values: unknown[] | undefined,
): boolean {
  return !wanted?.length || !!values?.some((value) => wanted.includes(value));
}

/** Whether a time "YYYY-MM-DD HH:mm:ss" lies in the range; the first and last day are included. */
export function isInDateRange(
  time: string | null | undefined,
  { dateFrom, dateTo }: { dateFrom?: string; dateTo?: string },
): boolean {
  const day = time?.slice(0, 10) ?? '';
  return (!dateFrom || day >= dateFrom) && (!dateTo || (!!day && day <= dateTo));
}

export const newestFirst = <T extends Listed>(records: T[]) =>
  [...records].sort((a, b) => b._id - a._id);

/** The first ids up to the limit, and all temporary ones: their records are only on the device. */
export function idsToKeep(ids: number[], limit: number): Set<number> {
  return new Set([...new Set(ids)].filter((id, place) => place < limit || isTemporaryId(id)));
}
