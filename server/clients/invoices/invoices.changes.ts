/** Creating invoices and changing their status, shared by all calls that do this. */
import { randomUUID } from 'node:crypto';
import { addDays, now, today } from '../../core/clock.ts';
import { type Actor, Refusal } from '../../core/domain.ts';
import type { Store } from '../../core/store.ts';
import { invoiceNo } from '../../leads/project.ts';
import { leads } from '../../leads/tables.ts';
import { noteOnProject } from '../../messaging/notes.ts';
import { invoiceStatuses } from '../../company/statuses.ts';
import { followContents } from '../../estimates/lines.changes.ts';
import { cents, counts, invoiceSums } from '../../estimates/sums.ts';
import {
  estimates,
  lines,
  lineStatus,
  type StoredEstimate,
  type StoredLine,
} from '../../estimates/tables.ts';
import { invoices, shares, type StoredInvoice } from './tables.ts';

/** The lines of an estimate that can be invoiced: neither declined nor invoiced already. */
export const billableLines = (store: Store, estimate: number): StoredLine[] =>
  store.list(lines, { estimate, invoice: null }).filter(counts);

/**
 * Creates an invoice for some of the billable lines. A percentage discount applies to it too; of a fixed discount, it
 * gets the amount `discount`.
 */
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
  return passDeposits(actor, estimate, invoice);
}

/** Uses deposits for a new invoice, the oldest first. What exceeds it is kept for the next invoice. */
function passDeposits(
  actor: Actor,
  estimate: StoredEstimate,
  invoice: StoredInvoice,
): StoredInvoice {
  const { store } = actor;
  const deposits = store.list(shares, { estimate: estimate.id, invoice: null });
  let due = invoiceSums(store, invoice, estimate).total_due;
  for (const { id, ...deposit } of deposits) {
    const amount = Math.min(deposit.amount, due);
    if (amount <= 0) break;
    due = cents(due - amount);
    store.add(shares, { ...deposit, invoice: invoice.id, amount });
    if (amount === deposit.amount) store.remove(shares, id);
    else store.change(shares, id, { amount: cents(deposit.amount - amount) });
  }
  return deposits.length ? settleInvoice(actor, invoice) : invoice;
}

/** Marks an invoice as paid or overpaid if nothing is due any more. Call it after each payment. */
export function settleInvoice(actor: Actor, invoice: StoredInvoice): StoredInvoice {
  const { store } = actor;
  const due = invoiceSums(store, invoice, store.need(estimates, invoice.estimate)).total_due;
  if (due > 0) return invoice;
  const status = invoiceStatuses(store).first(due < 0 ? 'overpaid' : 'paid');
  return setInvoiceStatus(actor, invoice, status);
}

/** Changes the status of an invoice. "Paid" needs actual payments. `refusedWith` is the HTTP status of a refusal. */
export function setInvoiceStatus(
  actor: Actor,
  invoice: StoredInvoice,
  status: number,
  { refusedWith = 200 } = {},
): StoredInvoice {
  const { store } = actor;
  const statuses = invoiceStatuses(store);
  if (!statuses.has(status)) throw new Refusal(refusedWith, 'There is no such status');
  const isPaid = statuses.is(status, 'paid') || statuses.is(status, 'overpaid');
  const estimate = store.need(estimates, invoice.estimate);
  if (isPaid && invoiceSums(store, invoice, estimate).total_due > 0) {
    throw new Refusal(refusedWith, 'This invoice is not paid yet');
  }
  if (status === invoice.status) return invoice;
  const lead = store.need(leads, estimate.lead);
  const words = `is now "${statuses.nameOf(status)}"`;
  noteOnProject(actor, lead, `Invoice ${invoiceNo(lead.id, invoice.part)} ${words}`, {
    type: 'Invoice',
    id: invoice.id,
  });
  return store.change(invoices, invoice.id, { status });
}
