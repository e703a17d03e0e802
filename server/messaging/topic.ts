/** The records that a message to a client is about. */
import { clients, type StoredClient } from '../clients/tables.ts';
import { existing } from '../core/domain.ts';
import type { Store } from '../core/store.ts';
import { type StoredTask, tasks } from '../estimatorhome/tables.ts';
import { invoices, type StoredInvoice } from '../clients/invoices/tables.ts';
import { estimates, type StoredEstimate } from '../estimates/tables.ts';
import { leads, type StoredLead } from '../leads/tables.ts';
import { isTemporary } from '../offline/temporary-ids.ts';
import { events, type StoredEvent, workorders } from '../workorders/tables.ts';

export interface Topic {
  client?: StoredClient;
  lead?: StoredLead;
  task?: StoredTask;
  event?: StoredEvent;
  estimate?: StoredEstimate;
  /** The invoice that the message is about. The estimate is then the one that the invoice was made from. */
  invoice?: StoredInvoice;
}

export interface Named {
  /** Id of any kind of record; each kind has a range of its own. */
  id?: number;
  invoice?: number;
  client?: number;
  workorder?: number;
  /** Whether an estimate's id stands for its latest invoice. */
  isInvoice?: boolean;
}

/**
 * Finds the records that a message is about. Refuses a message about one that a colleague has deleted: its text would speak of
 * nothing, or of the project's latest other invoice.
 */
export function topicOf(store: Store, named: Named): Topic {
  const { id = 0, isInvoice } = named;
  if (named.invoice) existing(store.get(invoices, named.invoice), 'invoice');
  let invoice = store.get(invoices, named.invoice ?? 0) ?? store.get(invoices, id);
  const estimate = store.get(estimates, invoice?.estimate ?? id);
  if (isInvoice && estimate) invoice ??= store.list(invoices, { estimate: estimate.id }).at(-1);

  const task = store.get(tasks, id);
  const event = store.get(events, id);
  const workorder = store.get(workorders, named.workorder || (event?.workorder ?? id));
  const project = estimate ?? store.get(estimates, workorder?.estimate ?? 0);
  const lead = store.get(leads, project?.lead ?? task?.lead ?? id);
  const client = store.get(clients, lead?.client ?? task?.client ?? (named.client || id));
  const found = project ?? lead ?? task ?? event ?? workorder ?? store.get(clients, id);
  // a job is written about before it is saved, too
  if (id && !isTemporary(id)) existing(found, 'record');
  return { client, lead, task, event, estimate, invoice };
}

/** Whether a template is about an invoice, by its label. */
export const isAboutInvoice = (label: string): boolean => /(^|_)invoice(_|$)/.test(label);
