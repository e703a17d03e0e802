/** Invoices in the form in which replies contain them. */
import { today } from '../../core/clock.ts';
import type { Reader } from '../../core/domain.ts';
import type { Store } from '../../core/store.ts';
import { invoiceNo } from '../../leads/project.ts';
import { fileRows } from '../../media/files.ts';
import { emailRows } from '../../messaging/emails.ts';
import { invoiceStatuses } from '../../company/statuses.ts';
import { discountRow } from '../../estimates/estimates.rows.ts';
import { flatLines, shownPaths, someLines } from '../../estimates/lines.rows.ts';
import type { Estimate } from '../../estimates/records.ts';
import { invoiceSums } from '../../estimates/sums.ts';
import { estimates } from '../../estimates/tables.ts';
import type { Invoice } from './records.ts';
import type { StoredInvoice } from './tables.ts';

/** The status to show: an invoice that isn't paid by its due date is overdue, whatever status was set. */
export function shownStatus(store: Store, invoice: StoredInvoice): number {
  const { status, due } = invoice;
  // The date is compared first, so the sums are calculated only for invoices past their due date.
  // Days are text with the year first, which sorts them by time. An invoice that is due today
  // isn't overdue yet.
  const isOverdue =
    due < today() &&
    invoiceSums(store, invoice, store.need(estimates, invoice.estimate)).total_due > 0;
  // The stored status isn't touched: once the invoice is paid or gets a later due date, the stored
  // status shows again.
  return isOverdue ? invoiceStatuses(store).first('overdue') : status;
}

/**
 * An invoice for a reply, with its lines but without lead and estimate. `estimate` is the row of the invoice's
 * estimate.
 */
export function invoiceRow(
  { store, web }: Reader,
  one: StoredInvoice,
  estimate: Estimate,
): Invoice {
  const { id } = one;
  const status = shownStatus(store, one);
  // The sums need the stored estimate, while everything else about the estimate comes from its
  // row. Both must be the same estimate, or the lines wouldn't match the totals.
  const calculate = invoiceSums(store, one, store.need(estimates, one.estimate));
  const services = someLines(estimate.estimates_service, (line) => line.invoice_id === id);
  // Overdue shows in both `in_status` and `status`, as both use the calculated status. What the
  // estimate lacks gets a fixed substitute: 0 for no work order, null and empty names for no user,
  // and an empty text for no phone.
  return {
    id,
    invoice_no: invoiceNo(estimate.lead_id, one.part),
    estimate_id: estimate.estimate_id,
    workorder_id: estimate.workorder_id ?? 0,
    lead_id: estimate.lead_id,
    date_created: one.created,
    due_date: one.due,
    in_status: status,
    status: {
      invoice_status_id: status,
      invoice_status_name: invoiceStatuses(store).nameOf(status),
    },
    total_due: calculate.total_due,
    total_with_tax: calculate.total_with_tax,
    discount: discountRow(one.discount),
    discount_total: calculate.discount_total,
    calculate,
    services,
    invoice_pdf_files: shownPaths([
      ...fileRows(store, { kind: 'invoice', id }, web),
      ...flatLines(services).flatMap((line) => line.files),
    ]),
    user_id: estimate.user?.id ?? null,
    user_firstname: estimate.user?.firstname ?? '',
    user_lastname: estimate.user?.lastname ?? '',
    cc_phone: estimate.phones[0] ?? '',
    lastemail: emailRows(store, { invoice: id }),
    portal_link: `${web}portal/invoices/${one.portalCode}`,
  };
}
