/** The numbers of a project's records, and functions that lead from one of them to the others. */
import { contacts, type StoredContact } from '../clients/tables.ts';
import type { Store } from '../core/store.ts';
import { invoices } from '../clients/invoices/tables.ts';
import { estimates, type StoredEstimate } from '../estimates/tables.ts';
import { workorders } from '../workorders/tables.ts';
import type { ChainReply } from './records.ts';
import { leads, type StoredLead } from './tables.ts';

export const leadNo = (lead: number) => `${lead}-L`;
export const estimateNo = (lead: number) => `${lead}-E`;
export const workorderNo = (lead: number) => `${lead}-W`;
/**
 * Part 0 adds no suffix: lead 20001 gives "20001-I" for part 0 and "20001-I-2" for part 2.
 */
export const invoiceNo = (lead: number, part: number) => `${lead}-I${part ? `-${part}` : ''}`;

export function contactOf(store: Store, lead: StoredLead): StoredContact | undefined {
  // A null contact is looked up as 0, which is no id, so the client's primary contact is used. The
  // same happens if the stored contact no longer exists. The result is undefined if there is no
  // primary contact either.
  return (
    store.get(contacts, lead.contact ?? 0) ??
    store.find(contacts, { client: lead.client, primary: true })
  );
}

export function estimatesOfClient(store: Store, client: number): StoredEstimate[] {
  // An estimate refers to its lead and not to a client, so the way to it goes through the client's
  // leads.
  return store.list(leads, { client }).flatMap(({ id }) => store.list(estimates, { lead: id }));
}

/** The ids of all records that a project has so far. */
export function chainReply(store: Store, client: number, lead: number): ChainReply {
  const estimate = store.find(estimates, { lead });
  // Work orders and invoices both hang on the estimate, so without one neither is looked up. Of
  // several invoices, the last in the list is reported.
  const workorder = estimate && store.find(workorders, { estimate: estimate.id });
  const invoice = estimate && store.list(invoices, { estimate: estimate.id }).at(-1);
  // Spreading undefined adds nothing, so the fields of a record that doesn't exist yet are missing
  // from the reply rather than null.
  return {
    client_id: client,
    lead_id: lead,
    ...(estimate && {
      estimate_id: estimate.id,
      estimate_no: estimateNo(lead),
      estimate_status_id: estimate.status,
    }),
    ...(workorder && { workorder_id: workorder.id, workorder_no: workorderNo(lead) }),
    ...(invoice && { invoice_id: invoice.id, invoice_no: invoiceNo(lead, invoice.part) }),
  };
}
