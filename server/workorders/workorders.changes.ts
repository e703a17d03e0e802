/** Changes of work orders, shared by all calls that make them. */
import { now } from '../core/clock.ts';
import { type Actor, Refusal } from '../core/domain.ts';
import { addInvoice, billableLines } from '../clients/invoices/invoices.changes.ts';
import { invoices, type StoredInvoice } from '../clients/invoices/tables.ts';
import { freeDiscount } from '../estimates/sums.ts';
import { estimates, type StoredEstimate } from '../estimates/tables.ts';
import { workorderNo } from '../leads/project.ts';
import { removeInvoice } from '../leads/removal.ts';
import { leads } from '../leads/tables.ts';
import { noteOnProject } from '../messaging/notes.ts';
import { workorderStatuses } from '../company/statuses.ts';
import { type StoredWorkorder, workorders } from './tables.ts';

/** Returns the estimate's work order, and creates it if there is none. */
export function workorderFor(actor: Actor, estimate: StoredEstimate): StoredWorkorder {
  const { store } = actor;
  const known = store.find(workorders, { estimate: estimate.id });
  if (known) return known;
  const workorder = store.add(workorders, {
    estimate: estimate.id,
    status: workorderStatuses(store).first('default'),
    needsStartForm: false,
    needsFinishForm: false,
    created: now(),
  });
  noteOnWorkorder(actor, workorder, 'was created');
  return workorder;
}

export function noteOnWorkorder(
  actor: Actor,
  { id, estimate }: StoredWorkorder,
  words: string,
): void {
  const lead = actor.store.need(leads, actor.store.need(estimates, estimate).lead);
  noteOnProject(actor, lead, `Work order ${workorderNo(lead.id)} ${words}`, {
    type: 'Workorder',
    id,
  });
}

/**
 * Changes the status of a work order. "Finished" invoices the remaining lines every time it is set, and returns that
 * invoice. A work order that is no longer finished loses its invoices, but its lines stay completed.
 */
export function setWorkorderStatus(
  actor: Actor,
  workorder: StoredWorkorder,
  status: number,
): StoredInvoice | undefined {
  const { store } = actor;
  const statuses = workorderStatuses(store);
  if (!statuses.has(status)) throw new Refusal(200, 'There is no such status');
  const isFinished = statuses.is(status, 'finished');
  if (statuses.is(workorder.status, 'finished') && !isFinished) {
    const { estimate } = workorder;
    for (const invoice of store.list(invoices, { estimate })) removeInvoice(actor, invoice);
  }
  if (status !== workorder.status) {
    store.change(workorders, workorder.id, { status });
    noteOnWorkorder(actor, workorder, `is now "${statuses.nameOf(status)}"`);
  }

  const estimate = store.need(estimates, workorder.estimate);
  const left = billableLines(store, estimate.id);
  if (!isFinished || !left.length) return undefined;
  return addInvoice(actor, estimate, left, freeDiscount(store, estimate));
}
