import { omitEmptyFilters } from '../offline/lists/list-rules';
import { workorderListBody, type WorkorderFilters } from './workorder-filters';

/**
 * The request body for the work orders on a map. It also accepts old saved filters, which have the statuses under
 * another name, and tags by name only.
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
