/** Records within records. Those in *.rows.ts stand alone; what a reply hangs on them is said here. */
import { clientRow } from '../clients/clients.rows.ts';
import type { Client } from '../clients/records.ts';
import { clients, type StoredClient } from '../clients/tables.ts';
import type { Reader } from '../core/domain.ts';
import { tasks } from '../estimatorhome/tables.ts';
import { taskRow } from '../estimatorhome/tasks.rows.ts';
import { leadRow } from '../leads/leads.rows.ts';
import type { Lead } from '../leads/records.ts';
import { leads, type StoredLead } from '../leads/tables.ts';
import type { Workorder } from '../workorders/records.ts';
import { type StoredWorkorder, workorders } from '../workorders/tables.ts';
import {
  briefEstimate,
  type BriefEstimate,
  estimateRow,
  invoiceRow,
  workorderRow,
} from './estimates.rows.ts';
import { invoices } from './invoices/tables.ts';
import type { Estimate } from './records.ts';
import { estimates, type StoredEstimate } from './tables.ts';

/** For lists and maps: with its client, and a word on its estimate. */
export function listedLead(
  reader: Reader,
  lead: StoredLead,
): Omit<Lead, 'estimate'> & { estimate?: BriefEstimate } {
  const { store } = reader;
  const estimate = store.find(estimates, { lead: lead.id });
  return {
    ...leadRow(reader, lead),
    client: clientRow(store, store.need(clients, lead.client)),
    ...(estimate && { estimate: briefEstimate(store, estimate) }),
  };
}

/** With its work order and its invoices. */
function estimateAndBelow(reader: Reader, estimate: StoredEstimate): Estimate {
  const { store } = reader;
  const row = estimateRow(reader, estimate);
  const own = { estimate: estimate.id };
  const workorder = store.find(workorders, own);
  const billed = store.list(invoices, own).map((invoice) => invoiceRow(reader, invoice, row));
  return {
    ...row,
    ...(workorder && { workorder: workorderRow(store, workorder, row) }),
    invoices: billed,
    invoice: billed.at(-1) ?? null,
  };
}

function leadAndClient(reader: Reader, estimate: StoredEstimate): { lead: Lead; client: Client } {
  const { store } = reader;
  const lead = store.need(leads, estimate.lead);
  return {
    lead: leadRow(reader, lead),
    client: clientRow(store, store.need(clients, lead.client)),
  };
}

/** With all that follows from it. */
export function wholeLead(reader: Reader, lead: StoredLead): Lead {
  const estimate = reader.store.find(estimates, { lead: lead.id });
  return {
    ...leadRow(reader, lead),
    ...(estimate && { estimate: estimateAndBelow(reader, estimate) }),
  };
}

/** With all its projects and tasks, the newest first. */
export function wholeClient(reader: Reader, client: StoredClient): Client {
  const { store } = reader;
  const own = { client: client.id };
  return {
    ...clientRow(store, client),
    leads: store
      .list(leads, own)
      .reverse()
      .map((lead) => wholeLead(reader, lead)),
    tasks: store
      .list(tasks, own)
      .reverse()
      .map((task) => taskRow(reader, task)),
  };
}

/** At the top of a reply: with the records above and below it. */
export function wholeEstimate(reader: Reader, estimate: StoredEstimate): Estimate {
  return { ...estimateAndBelow(reader, estimate), ...leadAndClient(reader, estimate) };
}

export function wholeWorkorder(reader: Reader, workorder: StoredWorkorder): Workorder {
  const stored = reader.store.need(estimates, workorder.estimate);
  const estimate = { ...estimateRow(reader, stored), ...leadAndClient(reader, stored) };
  return {
    ...workorderRow(reader.store, workorder, estimate),
    schedules: [], // the server plans no work
    client: estimate.client,
    estimate,
  };
}
