/*
 * Renames the set filters of the estimate list to snake_case parameters, and tests an estimate
 * that is at hand against the same filters. Both functions read the same fields of
 * `EntityFilters`, so a filter that is added to one belongs in the other too, or the two ways
 * would select different estimates.
 */
import { isInDateRange, matchesIdFilter, omitEmptyFilters } from '../../offline/lists/list-rules';
import type { EntityFilters } from '../../company/filters/filters.model';
import type { EstimateModel } from '../../company/models/estimate.model';

export const estimateListFilters = (filters: Partial<EntityFilters>): Record<string, unknown> =>
  omitEmptyFilters({
    status_ids: filters.status_ids,
    date_from: filters.dateFrom,
    date_to: filters.dateTo,
    estimator_id: filters.estimatorsId,
    service_id: filters.servicesId,
    total_from: filters.totalFrom,
    total_to: filters.totalTo,
    lead_tags: filters.tagsId,
    brands: filters.brandsIds,
  });

export function estimatePasses(estimate: EstimateModel, filters: Partial<EntityFilters>): boolean {
  const { lead, items = [], calculation } = estimate;
  // Without a calculation the total counts as 0, so such an estimate fails once `totalFrom` is
  // above 0.
  const total = calculation?.totalServices ?? 0;
  return (
    matchesIdFilter(filters.status_ids, [estimate.statusId]) &&
    matchesIdFilter(filters.estimatorsId?.filter(Boolean), [estimate.estimator?._id]) &&
    matchesIdFilter(
      filters.tagsId,
      lead?.tags?.map(({ id }) => id),
    ) &&
    matchesIdFilter(
      filters.servicesId,
      items.flatMap((line) => [line, ...(line.items ?? [])]).map(({ serviceId }) => serviceId),
    ) &&
    matchesIdFilter(filters.brandsIds, [estimate.brandId]) &&
    total >= (filters.totalFrom || -Infinity) &&
    total <= (filters.totalTo || Infinity) &&
    isInDateRange(estimate.dateCreated, filters)
  );
}
