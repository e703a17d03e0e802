/** Copies an estimate to a new project of the same client or another. */
import { clients } from '../clients/tables.ts';
import { type CallRequest, existing, Refusal, Reply, text } from '../core/domain.ts';
import { idOf, isGiven } from '../core/fields.ts';
import type { Store } from '../core/store.ts';
import { addLead, sentContact } from '../leads/leads.changes.ts';
import { leads } from '../leads/tables.ts';
import { estimateStatuses, invoiceStatuses, workorderStatuses } from '../company/statuses.ts';
import { workorders } from '../workorders/tables.ts';
import { setWorkorderStatus } from '../workorders/workorders.changes.ts';
import { setEstimateStatus } from './estimates.changes.ts';
import { addEstimate, type Goal, goOn } from './estimates.save.ts';
import { setInvoiceStatus } from '../clients/invoices/invoices.changes.ts';
import { invoices } from '../clients/invoices/tables.ts';
import { estimates, lines, lineStatus, type StoredEstimate } from './tables.ts';

/**
 * Maps the kind of copy that a request names to how far the copy goes. Any other word finds no
 * goal here, and the call ends before anything is created.
 */
const goals: Record<string, Goal> = {
  estimate: 'estimate',
  workorders: 'workorder',
  invoices: 'invoice',
};

/**
 * Everything that the request refers to is looked up before the first record is added. Then the
 * order matters: the lead, its estimate, the lines, the step to a work order or invoice, and last
 * the sent status, which needs the record that the step before made.
 */
export function copyEstimate(request: CallRequest): Reply {
  const { store, body } = request;
  const goal = existing(goals[text(body.to_status)], 'kind of copy');
  const source = existing(store.get(estimates, idOf(body.estimate_id)), 'estimate');
  const client = existing(store.get(clients, idOf(body.new_client_id)), 'client');
  // The search covers only invoices of the source estimate, so the id of another estimate's
  // invoice counts as unknown.
  const invoice = store
    .list(invoices, { estimate: source.id })
    .find(({ id }) => id === idOf(body.invoice_id));
  if (isGiven(body.invoice_id)) existing(invoice, 'invoice');

  const {
    description,
    items,
    tags,
    estimator,
    place,
    client: owner,
  } = store.need(leads, source.lead);
  // The place goes along only if the client stays the same; a project for another client starts
  // without it.
  const lead = addLead(request, client, {
    description,
    items,
    tags,
    estimator,
    contact: sentContact(store, client.id, body.new_client_contact_id),
    ...(client.id === owner && { place }),
  });
  // What isn't taken over keeps the values that addEstimate gives: no signature, no certified job,
  // the default status and a portal code of its own.
  const { brand, crewNotes, officeNotes, portalNotes, tax, taxIncluded } = source;
  // A copy of one invoice takes that invoice's discount, not the one of the whole estimate.
  const { discount } = invoice ?? source;
  const copy = store.change(estimates, addEstimate(request, lead).id, {
    brand,
    crewNotes,
    officeNotes,
    portalNotes,
    tax,
    taxIncluded,
    discount,
  });
  // Lines must be there before goOn, which refuses an invoice goal if finishing the work order
  // leads to no invoice.
  copyLines(store, source, copy, invoice?.id);
  goOn(request, copy, goal);
  setSentStatus(request, copy, goal);
  const made = goal === 'invoice' ? store.find(invoices, { estimate: copy.id })?.id : undefined;
  return new Reply({ status: true, result: { lead_id: lead.id, invoice_id: made } });
}

/** Copies all lines, or those of an invoice with their bundles. Completed lines are new again in the copy. */
function copyLines(store: Store, from: StoredEstimate, to: StoredEstimate, invoice?: number): void {
  const all = store.list(lines, { estimate: from.id });
  const wanted = all.filter((line) => !invoice || line.invoice === invoice);
  // Holds the bundles of the wanted lines, so that a bundle is copied even if it isn't on the
  // invoice itself.
  const bundles = new Set(wanted.map(({ bundle }) => bundle));
  const copies = new Map<number | null, number>();
  const bundlesFirst = all.toSorted((one, other) => Number(!!one.bundle) - Number(!!other.bundle));
  for (const line of bundlesFirst) {
    if (!wanted.includes(line) && !bundles.has(line.id)) continue;
    const { id, ...details } = line;
    const copy = store.add(lines, {
      ...details,
      estimate: to.id,
      bundle: copies.get(line.bundle) ?? null,
      status: line.status === lineStatus.declined ? line.status : lineStatus.new,
      invoice: null,
      suggested: '',
      tempId: null,
      heldPictures: '',
      kept: { ...line.kept, is_additional_work: false },
    });
    copies.set(id, copy.id);
  }
}

/**
 * Only the status field that belongs to the goal is read; the other two are ignored. If it isn't
 * given, the status that goOn left stays.
 */
function setSentStatus(request: CallRequest, estimate: StoredEstimate, goal: Goal): void {
  const { store, body } = request;
  const [sent, statuses] = {
    estimate: [body.est_status, estimateStatuses(store)] as const,
    workorder: [body.wo_status, workorderStatuses(store)] as const,
    invoice: [body.invoices_status, invoiceStatuses(store)] as const,
  }[goal];
  const status = idOf(sent);
  if (!isGiven(sent)) return;
  if (!statuses.has(status)) throw new Refusal(400, 'There is no such status');

  const own = { estimate: estimate.id };
  if (goal === 'estimate') setEstimateStatus(request, estimate, status);
  // The work order exists, as goOn creates it for this goal.
  if (goal === 'workorder') setWorkorderStatus(request, store.find(workorders, own)!, status);
  if (goal === 'invoice') {
    setInvoiceStatus(request, store.find(invoices, own)!, status, { refusedWith: 409 });
  }
}
