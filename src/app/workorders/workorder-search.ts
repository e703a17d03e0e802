import { omitEmptyFilters } from '../offline/lists/list-rules';
import { workorderListBody, type WorkorderFilters } from './workorder-filters';

/**
 * The request for the work orders of a map. Filters that were saved long ago may have the statuses under another name, and
 * tags by their names alone.
 */
export function workorderSearchBody(
  filters: WorkorderFilters,
  tagId: (name: string) => number | undefined,
): Record<string, unknown> {
  const { totalFrom, totalTo, statusIds, status_ids, tagsId, tagNames, ...others } = filters;
  return {
    ...workorderListBody({
      ...others,
      status_ids: statusIds?.length ? statusIds : status_ids,
      tagsId: tagsId?.length ? tagsId : tagNames?.flatMap((name) => tagId(name) ?? []),
    }),
    filter_estimate_price: omitEmptyFilters({ from: totalFrom, to: totalTo }),
  };
}
