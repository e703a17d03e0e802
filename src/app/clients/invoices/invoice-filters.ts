/*
 * Puts the user's filters to use in two ways, as the request for the server's list and as a check
 * of a single invoice, where the overpaid filter makes the request ask for that one status
 * whatever statuses were chosen.
 */
import { isInDateRange, matchesIdFilter, omitEmptyFilters } from '../../offline/lists/list-rules';
import type { EntityFilters } from '../../company/filters/filters.model';
import type { InvoiceModel } from '../../company/models/invoice.model';

/** Converts filters to those of the server's list. `overpaidId`: the company's status for overpaid invoices. */
export const invoiceListFilters = (
  filters: Partial<EntityFilters>,
  overpaidId?: number,
): Record<string, unknown> =>
  omitEmptyFilters({
    date_from: filters.dateFrom,
    date_to: filters.dateTo,
    estimator_id: filters.estimatorsId,
    statuses_ids: filters.isOverpaid ? [overpaidId] : filters.status_ids,
    lead_tag_names: filters.tagNames,
    tags: filters.tagsId,
    search: filters.search,
    overpaid: filters.isOverpaid,
    projects_taxes: filters.leadsTaxesObj,
    brands: filters.brandsIds,
  });

/**
 * All four checks must hold. Falsy estimator ids are taken out before the comparison, so [0, 12]
 * is matched as [12].
 */
export function invoicePasses(invoice: InvoiceModel, filters: Partial<EntityFilters>): boolean {
  const tags = invoice.lead?.tags?.map(({ id }) => id);
  return (
    isInDateRange(invoice.dateCreated, filters) &&
    matchesIdFilter(filters.estimatorsId?.filter(Boolean), [invoice.estimator?._id]) &&
    matchesIdFilter(filters.status_ids, [invoice.statusId]) &&
    matchesIdFilter(filters.tagsId, tags)
  );
}
