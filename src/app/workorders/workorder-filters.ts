/*
 * Applies the same work order filters in two ways: as the request body for the server's list, and
 * as a test of a single work order on the device. Both ways read the status ids through
 * `statusIdsOf`, so the different spellings of that filter are resolved in one place. A new filter
 * has to be considered on both sides, or the two lists may differ.
 */
import { matchesIdFilter, isInDateRange, omitEmptyFilters } from '../offline/lists/list-rules';
import type { WorkorderSelectFilters } from '../company/filters/filters.model';
import type { WorkorderModel } from '../company/models/workorder.model';
import { NOT_ASSIGNED } from '../signin/user.model';

export type WorkorderFilters = Partial<WorkorderSelectFilters>;

/** Id with which the server filters work orders without an estimator. */
const NOBODY = 9999;

function statusIdsOf({ status_ids, statusIds, statusId }: WorkorderFilters): number[] {
  // `status_ids` wins over `statusIds` even when it is an empty array, as `??` skips only null and
  // undefined.
  const ids = status_ids ?? statusIds ?? [];
  // With `statusIds` [2, 3] and `statusId` 5 the result is [2, 3, 5]. It is a new array, so the
  // caller's filter isn't changed.
  return Number.isInteger(statusId) ? [...ids, Number(statusId)] : ids;
}

export function workorderListBody(filters: WorkorderFilters): Record<string, unknown> {
  return omitEmptyFilters({
    date_from: filters.dateFrom,
    date_to: filters.dateTo,
    filter_estimator: filters.estimatorsId?.map((id) => (id && id !== NOT_ASSIGNED ? id : NOBODY)),
    filter_service: filters.servicesId,
    filter_product: filters.productsId,
    filter_bundle: filters.bundlesId,
    filter_crew: filters.crewsId,
    search_tags: filters.tagsId,
    status_ids: statusIdsOf(filters),
    search_input: filters.search,
    filter_schedules: filters.isScheduled && [1],
    suggest_date_from: filters.suggestDateFrom,
    suggest_date_to: filters.suggestDateTo,
    brands: filters.brandsIds,
    service_description: filters.workorderDescription,
    totalFrom: filters.totalFrom,
    totalTo: filters.totalTo,
  });
}

/**
 * Whether a work order on the device passes the filters. It knows its estimator only by the first two words of their
 * name.
 */
export function workorderPasses(
  workorder: WorkorderModel,
  filters: WorkorderFilters,
  estimators: { id?: number; name?: string }[],
): boolean {
  const name = workorder.estimator?.fullName;
  // Shortens each name the same way before comparing: "Anna Maria Smith" becomes "Anna Maria".
  // Users who share these two words all match, so the work order may carry several candidate ids.
  const named = estimators.filter((user) => user.name?.split(/\s+/, 2).join(' ') === name);
  const estimatorIds = name === 'Not assigned' ? [null] : named.map(({ id }) => id);
  // One list of ids serves the service, product and bundle filters below, each of which has to
  // pass.
  const itemIds = workorder.estimate?.items?.map(({ serviceId }) => serviceId);
  const tagIds = workorder.lead?.tags?.map(({ id }) => id);
  const { servicesId, productsId, bundlesId } = filters;
  return (
    isInDateRange(workorder.dateCreated, filters) &&
    matchesIdFilter(filters.estimatorsId, estimatorIds) &&
    matchesIdFilter(statusIdsOf(filters), [workorder.statusId]) &&
    [servicesId, productsId, bundlesId].every((wanted) => matchesIdFilter(wanted, itemIds)) &&
    matchesIdFilter(filters.tagsId, tagIds)
  );
}
