/** Estimates, and the work orders and invoices that follow from them, as they go out. */
import { daysSince } from '../core/clock.ts';
import { flag, type Reader, textFlag } from '../core/domain.ts';
import type { Store } from '../core/store.ts';
import { contactOf, estimateNo, invoiceNo, workorderNo } from '../leads/project.ts';
import { leads } from '../leads/tables.ts';
import { fileRows } from '../media/files.ts';
import {
  estimateStatuses,
  invoiceStatuses,
  invoiceStatusOf,
  workorderStatuses,
} from '../signin/company/statuses.ts';
import { personRow } from '../signin/users.ts';
import type { Workorder } from '../workorders/records.ts';
import { type StoredWorkorder, workorders } from '../workorders/tables.ts';
import type { Invoice } from './invoices/records.ts';
import { invoices, type StoredInvoice } from './invoices/tables.ts';
import { flatLines, lineRows, shownPaths, someLines } from './lines.rows.ts';
import type { Discount, Estimate } from './records.ts';
import { estimateSums, freeDiscount, invoiceSums } from './sums.ts';
import { estimates, type StoredDiscount, type StoredEstimate } from './tables.ts';

const discountRow = ({ amount, percent, comment }: StoredDiscount): Discount => ({
  discount_amount: amount,
  discount_percents: flag(percent),
  discount_comment: comment,
});

export type BriefEstimate = Pick<
  Estimate,
  'estimate_id' | 'estimate_no' | 'status' | 'estimate_status'
>;

/** As much as a list of leads shows. */
export function briefEstimate(store: Store, estimate: StoredEstimate): BriefEstimate {
  const { id, lead, status, reason } = estimate;
  const statuses = estimateStatuses(store);
  return {
    estimate_id: id,
    estimate_no: estimateNo(lead),
    status,
    estimate_status: {
      est_status_id: status,
      est_status_name: statuses.nameOf(status),
      est_status_confirmed: textFlag(statuses.is(status, 'confirmed')),
      est_status_declined: textFlag(statuses.is(status, 'declined')),
      reason_id: reason,
    },
  };
}

/** With its lines; without client, lead, work order and invoices. */
export function estimateRow(reader: Reader, estimate: StoredEstimate): Estimate {
  const { store, web } = reader;
  const { id, tax, reason } = estimate;
  const lead = store.need(leads, estimate.lead);
  const contact = contactOf(store, lead);
  const workorder = store.find(workorders, { estimate: id });
  const calculate = estimateSums(store, estimate);
  const tree = lineRows(reader, estimate);
  const all = flatLines(tree);
  const crews = new Map(all.flatMap((line) => line.crews).map((crew) => [crew.crew_id, crew]));
  const files = fileRows(store, { kind: 'estimate', id }, web);

  return {
    ...briefEstimate(store, estimate),
    client_id: lead.client,
    lead_id: lead.id,
    workorder_id: workorder?.id ?? null,
    date_created: estimate.created,
    estimate_review_date: null,
    estimate_reason_decline: reason,
    estimate_reason_status: reason ? { reason_id: reason } : null,
    estimate_brand_id: estimate.brand,
    estimate_crew_notes: estimate.crewNotes,
    estimate_office_notes: estimate.officeNotes,
    estimate_portal_client_notes: estimate.portalNotes,
    pw_certified_job_id: estimate.certifiedJob,
    user: personRow(reader, estimate.estimator),
    discount: discountRow(estimate.discount),
    discount_total: calculate.discount_total,
    free_discount: freeDiscount(store, estimate),
    tax_name: tax.name,
    tax_value: tax.value,
    tax_rate: tax.rate,
    tax_label: `${tax.name} (${tax.value}%)`,
    estimate_hst_disabled: estimate.taxIncluded ? 2 : 0,
    calculate,
    estimates_service: tree,
    estimates_services_crew: [...crews.values()],
    files: files.map(({ filepath }) => filepath),
    client_files: files,
    client_files_entity: files,
    estimate_pdf_files: shownPaths([...files, ...all.flatMap((line) => line.files)]),
    payment_files: workorder ? fileRows(store, { kind: 'workorder', id: workorder.id }, web) : [],
    client_files_invoices: store
      .list(invoices, { estimate: id })
      .flatMap((invoice) => fileRows(store, { kind: 'invoice', id: invoice.id }, web)),
    pre_uploaded_files: [],
    emails: contact?.email ? [contact.email] : [],
    phones: contact?.phone ? [contact.phone] : [],
    lastemail: [],
    portal_link: `${web}portal/estimates/${estimate.portalCode}`,
    client_payments: [],
    payment_projects: [],
    invoices: [],
    invoice: null,
  };
}

/** Without client, estimate and schedules. `estimate` is the row of the one that it follows from. */
export function workorderRow(store: Store, one: StoredWorkorder, estimate: Estimate): Workorder {
  const { id, status, created } = one;
  const { place } = store.need(leads, estimate.lead_id);
  return {
    id,
    workorder_no: workorderNo(estimate.lead_id),
    date_created: created,
    days_from_creation: daysSince(created),
    wo_status_id: status,
    status: { wo_status_id: status, wo_status_name: workorderStatuses(store).nameOf(status) },
    client_id: estimate.client_id,
    lead_id: estimate.lead_id,
    estimate_id: estimate.estimate_id,
    address: place.address,
    city: place.city,
    state: place.state,
    latitude: place.lat,
    longitude: place.lng,
    estimator: estimate.user?.full_name ?? '',
    total_due: estimate.calculate.total_due,
    estimate_crew_notes: estimate.estimate_crew_notes,
    estimate_office_notes: estimate.estimate_office_notes,
    require_start_form: one.needsStartForm,
    require_finish_form: one.needsFinishForm,
    files_array: estimate.payment_files.map(({ filepath }) => filepath),
    wo_pdf_files: JSON.stringify([
      ...estimate.estimate_pdf_files,
      ...shownPaths(estimate.payment_files),
    ]),
  };
}

/** With its lines; without lead and estimate. `estimate` is the row of the one that it follows from. */
export function invoiceRow(
  { store, web }: Reader,
  one: StoredInvoice,
  estimate: Estimate,
): Invoice {
  const { id } = one;
  const status = invoiceStatusOf(store, one);
  const calculate = invoiceSums(store, one, store.need(estimates, one.estimate));
  const services = someLines(estimate.estimates_service, (line) => line.invoice_id === id);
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
    lastemail: [],
    portal_link: `${web}portal/invoices/${one.portalCode}`,
  };
}
