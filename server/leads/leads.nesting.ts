/** A lead with the related records that a reply nests in it; leads.rows.ts gives it alone. */
import { clientRow } from '../clients/clients.rows.ts';
import { clients } from '../clients/tables.ts';
import type { Reader } from '../core/domain.ts';
import { estimateAndBelow } from '../estimates/estimates.nesting.ts';
import { briefEstimate, type BriefEstimate } from '../estimates/estimates.rows.ts';
import { estimates } from '../estimates/tables.ts';
import { leadRow } from './leads.rows.ts';
import type { Lead } from './records.ts';
import type { StoredLead } from './tables.ts';

/** For lists and maps: with its client, and a word on its estimate. */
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

/** With all that follows from it. */
export function wholeLead(reader: Reader, lead: StoredLead): Lead {
  const estimate = reader.store.find(estimates, { lead: lead.id });
  return {
    ...leadRow(reader, lead),
    ...(estimate && { estimate: estimateAndBelow(reader, estimate) }),
  };
}
