/*
 * Reduces a lead to a flat record of its address and defines the store that holds such records.
 * The store takes its document type from what `leadDocument` returns, so changing a field there
 * also changes the type of what is stored.
 */
import { Service } from '@angular/core';
import { convertAddress } from '../core/text';
import { DocumentStore } from '../offline/cache/document-store.base';
import type { LeadModel } from '../company/models/lead.model';

/** The addresses of the leads that were listed or shown on the map. */
@Service()
export class LeadDocuments extends DocumentStore<ReturnType<typeof leadDocument>> {
  protected override readonly limit = 1000;

  constructor() {
    super('lead');
  }
}

type Located = Pick<
  LeadModel,
  | '_id'
  | 'no'
  | 'dateCreated'
  | 'address'
  | 'city'
  | 'state'
  | 'zip'
  | 'additionalInfo'
  | 'clientId'
>;

/**
 * `full_address` is built from the same four parts that are copied beside it.
 */
export function leadDocument(lead: Located) {
  const { address, city, state, zip } = lead;
  return {
    id: lead._id,
    no: lead.no,
    date_created: lead.dateCreated,
    address,
    city,
    state,
    zip,
    add_info: lead.additionalInfo,
    full_address: convertAddress(address, city, state, zip),
    client_id: lead.clientId,
  };
}
