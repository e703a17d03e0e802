/** What can happen to a work order, and the invoices that come of it, by whichever call. */
import { randomUUID } from 'node:crypto';
import { addDays, now, today } from '../core/clock.ts';
import { type Actor, Refusal } from '../core/domain.ts';
import type { Store } from '../core/store.ts';
import { invoices, type StoredInvoice } from '../estimates/invoices/tables.ts';
import { followContents } from '../estimates/lines.changes.ts';
import { counts, freeDiscount, sumOf } from '../estimates/sums.ts';
import {
  estimates,
  lines,
  lineStatus,
  type StoredEstimate,
  type StoredLine,
} from '../estimates/tables.ts';
import { invoiceNo, workorderNo } from '../leads/project.ts';
import { leads } from '../leads/tables.ts';
import { noteOnProject } from '../messaging/notes.ts';
import { invoiceStatuses, workorderStatuses } from '../signin/company/statuses.ts';
import { type StoredWorkorder, workorders } from './tables.ts';

/** The estimate's work order; it is made when there is none. */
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

function noteOnWorkorder(actor: Actor, { id, estimate }: StoredWorkorder, words: string): void {
  const lead = actor.store.need(leads, actor.store.need(estimates, estimate).lead);
  noteOnProject(actor, lead, `Work order ${workorderNo(lead.id)} ${words}`, {
    type: 'Workorder',
    id,
  });
}

/** Neither declined nor invoiced. */
export const billableLines = (store: Store, estimate: number): StoredLine[] =>
  store.list(lines, { estimate, invoice: null }).filter(counts);

/** Over some of the billable lines. It takes a percentage along, or `discount` of the money. */
export function addInvoice(
  actor: Actor,
  estimate: StoredEstimate,
  billed: StoredLine[],
  discount: number,
): StoredInvoice {
  const { store } = actor;
  const own = { estimate: estimate.id };
  const parts = store.list(invoices, own).map(({ part }) => part);
  const isWhole = !parts.length && billed.length === billableLines(store, estimate.id).length;
  const part = isWhole ? 0 : [1, 2, 3, 4, 5, 6, 7, 8, 9].find((part) => !parts.includes(part));
  if (part === undefined) throw new Refusal(200, 'A project cannot have more than nine parts');

  const invoice = store.add(invoices, {
    ...own,
    part,
    status: invoiceStatuses(store).first('default'),
    discount: { ...estimate.discount, ...(!estimate.discount.percent && { amount: discount }) },
    due: addDays(today(), 30),
    portalCode: randomUUID(),
    created: now(),
  });
  for (const { id } of billed) {
    store.change(lines, id, { invoice: invoice.id, status: lineStatus.completed });
  }
  // a bundle is invoiced with the last of its lines
  const left = billableLines(store, estimate.id);
  for (const id of new Set(billed.flatMap(({ bundle }) => bundle ?? []))) {
    const isDone = !left.some(({ bundle }) => bundle === id);
    followContents(store, store.change(lines, id, { invoice: isDone ? invoice.id : null }));
  }

  const lead = store.need(leads, estimate.lead);
  noteOnProject(actor, lead, `Invoice ${invoiceNo(lead.id, part)} was created`, {
    type: 'Invoice',
    id: invoice.id,
  });
  return invoice;
}

/** A finished one invoices whatever is left, each time that it is set; that invoice is given. */
export function setWorkorderStatus(
  actor: Actor,
  workorder: StoredWorkorder,
  status: number,
): StoredInvoice | undefined {
  const { store } = actor;
  const statuses = workorderStatuses(store);
  if (!statuses.has(status)) throw new Refusal(200, 'There is no such status');
  if (status !== workorder.status) {
    store.change(workorders, workorder.id, { status });
    noteOnWorkorder(actor, workorder, `is now "${statuses.nameOf(status)}"`);
  }

  const estimate = store.need(estimates, workorder.estimate);
  const left = billableLines(store, estimate.id);
  if (!statuses.is(status, 'finished') || !left.length) return undefined;
  const discount = Math.min(freeDiscount(store, estimate), sumOf(left.map(({ price }) => price)));
  return addInvoice(actor, estimate, left, Math.max(0, discount));
}
