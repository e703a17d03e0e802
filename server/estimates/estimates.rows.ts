/** Estimates in the form in which replies contain them. */
import { flag, type Reader, textFlag } from '../core/domain.ts';
import type { Store } from '../core/store.ts';
import { contactOf, estimateNo } from '../leads/project.ts';
import { leads } from '../leads/tables.ts';
import { fileRows } from '../media/files.ts';
import { emailRows } from '../messaging/emails.ts';
import { estimateStatuses } from '../company/statuses.ts';
import { taxTitle } from '../company/taxes.ts';
import { personRow } from '../signin/users.ts';
import { workorders } from '../workorders/tables.ts';
import { paymentRows } from '../clients/payments/payments.rows.ts';
import { invoices } from '../clients/invoices/tables.ts';
import { flatLines, lineRows, shownPaths } from './lines.rows.ts';
import type { Discount, Estimate } from './records.ts';
import { estimateSums, freeDiscount } from './sums.ts';
import type { StoredDiscount, StoredEstimate } from './tables.ts';

/**
 * The amount is a percentage or a sum of money depending on the flag beside it, so the two must be
 * read together: 10 with the flag set means ten percent.
 */
export const discountRow = ({ amount, percent, comment }: StoredDiscount): Discount => ({
  discount_amount: amount,
  discount_percents: flag(percent),
  discount_comment: comment,
});

/**
 * Picked from the full type, so both forms keep the same field names and types, and estimateRow
 * can spread the short form into its own result.
 */
export type BriefEstimate = Pick<
  Estimate,
  'estimate_id' | 'estimate_no' | 'status' | 'estimate_status'
>;

/** A short form of an estimate, for lists of leads. */
export function briefEstimate(store: Store, estimate: StoredEstimate): BriefEstimate {
  // The number shown is built from the lead's id, not the estimate's. The reason is null unless
  // the status is a declined one, as setEstimateStatus clears it otherwise.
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

/** An estimate for a reply, with its lines but without client, lead, work order and invoices. */
export function estimateRow(reader: Reader, estimate: StoredEstimate): Estimate {
  const { store, web } = reader;
  const { id, tax, reason } = estimate;
  const lead = store.need(leads, estimate.lead);
  const contact = contactOf(store, lead);
  const workorder = store.find(workorders, { estimate: id });
  const calculate = estimateSums(store, estimate);
  // Lines are needed in two forms: nested for the reply, and flat to reach the crews and files of
  // every line, including those within bundles.
  const tree = lineRows(reader, estimate);
  const all = flatLines(tree);
  // Keyed by id, so a crew that works on several lines is listed once. Crews 3, 5 and 3 give 3 and
  // 5, where the later row of crew 3 replaces the earlier one.
  const crews = new Map(all.flatMap((line) => line.crews).map((crew) => [crew.crew_id, crew]));
  const files = fileRows(store, { kind: 'estimate', id }, web);
  // One list serves both payment fields of the reply.
  const paid = paymentRows(reader, id);

  // Invoices stay empty here; estimateAndBelow spreads this row first and then sets them, so its
  // values win. The tax field holds 2 if tax is included and 0 if not, which matches saveFields,
  // where only 2 counts as included. The portal link puts the web address directly before its
  // path, so that address has to bring its own closing slash. Files of a work order are listed
  // only if there is one.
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
    tax_label: taxTitle(tax),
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
    lastemail: emailRows(store, { estimate: id }),
    portal_link: `${web}portal/estimates/${estimate.portalCode}`,
    client_payments: paid,
    payment_projects: paid,
    invoices: [],
    invoice: null,
  };
}
