/*
 * Applies the filters of the client list in two ways: as named request parameters, and as a test
 * of a client record at hand. The test covers only brand, type and tags, so a client that passes
 * it may still fail the dates, totals or search.
 */
import { matchesIdFilter, omitEmptyFilters } from '../offline/lists/list-rules';
import type { ClientFilters } from '../company/filters/filters.model';
import type { ClientModel } from '../company/models/client.model';

export function clientListFilters(filters: Partial<ClientFilters>): Record<string, unknown> {
  return omitEmptyFilters({
    brand_id: filters.brandId,
    brands: filters.brandsIds,
    date_from: filters.dateFrom,
    date_to: filters.dateTo,
    estimator_id: filters.estimatorsId,
    is_confirmed: filters.isConfirmed,
    tag_names: filters.tagNames,
    tags: filters.tagsId,
    total_from: filters.totalFrom,
    total_to: filters.totalTo,
    search: filters.search,
    user_type: filters.userType !== '0' && filters.userType,
    clients_taxes: filters.clientsTaxesObj,
  });
}

export function clientPasses(client: ClientModel, filters: Partial<ClientFilters>): boolean {
  // Both '0' and a missing type (NaN) are falsy and let each type pass; '2' is compared as the
  // number 2.
  const type = Number(filters.userType);
  // A tag that is plain text has no id and becomes false.
  const tagIds = client.tagNames?.map((tag) => typeof tag === 'object' && tag.tag_id);
  return (
    (!filters.brandId || filters.brandId === client.brandId) &&
    matchesIdFilter(filters.brandsIds, [client.brandId]) &&
    (!type || type === client.type) &&
    matchesIdFilter(filters.tagsId, tagIds)
  );
}
