/** An estimate with the related records that a reply nests in it. Without them, it comes from estimates.rows.ts. */
import { clientRow } from '../clients/clients.rows.ts';
import type { Client } from '../clients/records.ts';
import { clients } from '../clients/tables.ts';
import type { Reader } from '../core/domain.ts';
import { leadRow } from '../leads/leads.rows.ts';
import type { Lead } from '../leads/records.ts';
import { leads } from '../leads/tables.ts';
import { workorders } from '../workorders/tables.ts';
import { workorderRow } from '../workorders/workorders.rows.ts';
import { estimateRow } from './estimates.rows.ts';
import { invoiceRow } from '../clients/invoices/invoices.rows.ts';
import { invoices } from '../clients/invoices/tables.ts';
import type { Estimate } from './records.ts';
import type { StoredEstimate } from './tables.ts';

/** An estimate with its work order and invoices. */
export function estimateAndBelow(reader: Reader, estimate: StoredEstimate): Estimate {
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

export function leadAndClient(
  reader: Reader,
  estimate: StoredEstimate,
): { lead: Lead; client: Client } {
  const { store } = reader;
  const lead = store.need(leads, estimate.lead);
  return {
    lead: leadRow(reader, lead),
    client: clientRow(store, store.need(clients, lead.client)),
  };
}

/** An estimate with its client and lead, its work order and its invoices. */
export function wholeEstimate(reader: Reader, estimate: StoredEstimate): Estimate {
  return { ...estimateAndBelow(reader, estimate), ...leadAndClient(reader, estimate) };
}
