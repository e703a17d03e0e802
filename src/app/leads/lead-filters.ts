/*
 * Turns one set of lead filters into a request body, and also tests a single lead against them in
 * memory. Both ways treat services, products and bundles as one list of ids.
 */
import { matchesIdFilter, isInDateRange, omitEmptyFilters } from '../offline/lists/list-rules';
import type { LeadFilters } from '../company/filters/filters.model';
import type { LeadModel } from '../company/models/lead.model';

/**
 * Drops 0 and other falsy ids after merging: services [3, 0] and bundles [7] give [3, 7].
 */
export function concatServicesIdsForBackend(filters: Partial<LeadFilters>): number[] {
  const { servicesId = [], productsId = [], bundlesId = [] } = filters;
  return [...servicesId, ...productsId, ...bundlesId].filter(Boolean);
}

export function leadListBody(filters: Partial<LeadFilters>): Record<string, unknown> {
  const listOfOne = (value?: string) => (value ? [value] : []);
  // A falsy estimator id means unassigned and is sent as 'none', so [4, null] becomes [4, 'none'].
  return omitEmptyFilters({
    status_ids: filters.status_ids,
    search_tags: filters.tagsId,
    filter_assigned_to: filters.estimatorsId?.map((id) => id || 'none'),
    filter_service: concatServicesIdsForBackend(filters),
    date_from: listOfOne(filters.dateFrom),
    date_to: listOfOne(filters.dateTo),
    lead_priority: listOfOne(filters.priority),
    search_input: filters.search,
    brands: filters.brandsIds,
  });
}

/**
 * Every condition must hold. A lead without an estimator is matched as null, and an unset priority
 * filter accepts any priority.
 */
export function leadPasses(lead: LeadModel, filters: Partial<LeadFilters>): boolean {
  const { tags = [], services = [], products = [], bundles = [] } = lead;
  const tagIds = tags.map(({ id }) => id);
  const itemIds = [...services, ...products, ...bundles].map(({ serviceId }) => serviceId);
  return (
    matchesIdFilter(filters.status_ids, [lead.statusId]) &&
    matchesIdFilter(filters.estimatorsId, [lead.estimatorId || null]) &&
    matchesIdFilter(filters.tagsId, tagIds) &&
    matchesIdFilter(concatServicesIdsForBackend(filters), itemIds) &&
    (!filters.priority || filters.priority === lead.priority) &&
    isInDateRange(lead.dateCreated, filters)
  );
}
