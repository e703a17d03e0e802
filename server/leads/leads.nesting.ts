/** A lead with the related records that a reply nests in it. Without them, it comes from leads.rows.ts. */
import { clientRow } from '../clients/clients.rows.ts';
import { clients } from '../clients/tables.ts';
import type { Reader } from '../core/domain.ts';
import { estimateAndBelow } from '../estimates/estimates.nesting.ts';
import { briefEstimate, type BriefEstimate } from '../estimates/estimates.rows.ts';
import { estimates } from '../estimates/tables.ts';
import { leadRow } from './leads.rows.ts';
import type { Lead } from './records.ts';
import type { StoredLead } from './tables.ts';

/** A lead for lists and maps, with its client and a short form of its estimate. */
export function listedLead(
  reader: Reader,
  lead: StoredLead,
  client = clientRow(reader.store, reader.store.need(clients, lead.client)),
): Omit<Lead, 'estimate'> & { estimate?: BriefEstimate } {
  const { store } = reader;
  const estimate = store.find(estimates, { lead: lead.id });
  return {
    ...leadRow(reader, lead),
    client,
    ...(estimate && { estimate: briefEstimate(store, estimate) }),
  };
}

/** A lead with its estimate, work order and invoices. */
export function wholeLead(reader: Reader, lead: StoredLead): Lead {
  const estimate = reader.store.find(estimates, { lead: lead.id });
  return {
    ...leadRow(reader, lead),
    ...(estimate && { estimate: estimateAndBelow(reader, estimate) }),
  };
}
