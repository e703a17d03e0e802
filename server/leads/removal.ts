/** Functions that delete a record of a project with everything that depends on it. */
import { type Actor, Refusal } from '../core/domain.ts';
import type { Store } from '../core/store.ts';
import {
  invoices,
  shares,
  type StoredInvoice,
  type StoredShare,
} from '../clients/invoices/tables.ts';
import { drafts, estimates, lines, schemes } from '../estimates/tables.ts';
import { tasks } from '../estimatorhome/tables.ts';
import { removeFilesOf } from '../media/files.ts';
import { noteOnProject } from '../messaging/notes.ts';
import { events, eventState, workorders } from '../workorders/tables.ts';
import { estimateNo, invoiceNo, leadNo, workorderNo } from './project.ts';
import { leads, type StoredLead } from './tables.ts';

export function removeLine(store: Store, id: number): void {
  removeFilesOf(store, { kind: 'line', id });
  store.remove(lines, id);
}

/** Refuses the deletion of records for which there are payments. */
function checkUnpaid(store: Store, on: Partial<StoredShare>): void {
  const paid = store.find(shares, on);
  if (!paid) return;
  const { lead } = store.need(estimates, paid.estimate);
  const invoice = store.get(invoices, paid.invoice ?? 0);
  const name = invoice
    ? `Invoice ${invoiceNo(lead, invoice.part)}`
    : `Estimate ${estimateNo(lead)}`;
  throw new Refusal(200, `${name} has payments, so it cannot be deleted`);
}

/** Deletes an invoice. Its lines can be invoiced again, and stay completed. */
export function removeInvoice(actor: Actor, { id, estimate, part }: StoredInvoice): void {
  const { store } = actor;
  checkUnpaid(store, { estimate, invoice: id });
  for (const line of store.list(lines, { estimate, invoice: id })) {
    store.change(lines, line.id, { invoice: null });
    // a bundle is invoiced only when all of its lines are
    if (line.bundle) store.change(lines, line.bundle, { invoice: null });
  }
  removeFilesOf(store, { kind: 'invoice', id });
  store.remove(invoices, id);
  const lead = store.need(leads, store.need(estimates, estimate).lead);
  noteOnProject(actor, lead, `Invoice ${invoiceNo(lead.id, part)} was deleted`, {
    type: 'Invoice',
    id,
  });
}

export function removeEvent(store: Store, id: number): void {
  removeFilesOf(store, { kind: 'job', id });
  store.remove(events, id);
}

/**
 * Deletes a project's work order with its invoices and planned events. Work that a crew has begun stays in the
 * schedule.
 */
export function removeWorkorderOf(actor: Actor, lead: StoredLead): void {
  const { store } = actor;
  const estimate = store.find(estimates, { lead: lead.id })?.id ?? 0;
  const workorder = store.find(workorders, { estimate });
  if (!workorder) return;
  for (const invoice of store.list(invoices, { estimate })) removeInvoice(actor, invoice);
  for (const { id, state } of store.list(events, { workorder: workorder.id })) {
    if (state < eventState.inProgress) removeEvent(store, id);
    else store.change(events, id, { workorder: null, lines: [] });
  }
  removeFilesOf(store, { kind: 'workorder', id: workorder.id });
  store.remove(workorders, workorder.id);
  noteOnProject(actor, lead, `Work order ${workorderNo(lead.id)} was deleted`);
}

/** Deletes a lead's estimate with its work order and invoices. The caller must change the lead's status. */
export function removeEstimateOf(actor: Actor, lead: StoredLead): void {
  const { store } = actor;
  const estimate = store.find(estimates, { lead: lead.id });
  if (!estimate) return;
  removeWorkorderOf(actor, lead);
  // what was paid ahead
  checkUnpaid(store, { estimate: estimate.id });
  for (const { id } of store.list(lines, { estimate: estimate.id })) removeLine(store, id);
  removeFilesOf(store, { kind: 'estimate', id: estimate.id });
  store.remove(estimates, estimate.id);
  noteOnProject(actor, lead, `Estimate ${estimateNo(lead.id)} was deleted`);
}

/** Deletes a lead's draft and its map of trees. Files that were uploaded for it are kept for a later save. */
export function removeDraftOf(store: Store, lead: number): void {
  removeFilesOf(store, { kind: 'treeMap', id: lead });
  for (const { id } of store.list(drafts, { lead })) store.remove(drafts, id);
}

export function removeSchemeOf(store: Store, lead: number): void {
  removeFilesOf(store, { kind: 'scheme', id: lead });
  for (const { id } of store.list(schemes, { lead })) store.remove(schemes, id);
}

/** Deletes a lead and its project. Its tasks stay with the client. */
export function removeLead(actor: Actor, lead: StoredLead): void {
  const { store } = actor;
  removeEstimateOf(actor, lead);
  removeDraftOf(store, lead.id);
  removeSchemeOf(store, lead.id);
  for (const { id } of store.list(tasks, { lead: lead.id }))
    store.change(tasks, id, { lead: null });
  removeFilesOf(store, { kind: 'lead', id: lead.id });
  store.remove(leads, lead.id);
  noteOnProject(actor, lead, `Lead ${leadNo(lead.id)} was deleted`);
}
