/** Types of leads in the server's replies. This file contains only types: see core/records.ts. */
import type { Client, Contact } from '../clients/records.ts';
import type { DateTime, Flag } from '../core/records.ts';
import type { Estimate } from '../estimates/records.ts';
import type { FileRow } from '../media/records.ts';
import type { CatalogueItem, Tag, Tax } from '../company/records.ts';
import type { Person } from '../signin/records.ts';

export interface Lead {
  id: number;
  lead_id: number;
  no: string;
  lead_no: string; // "<lead id>-L"
  client_id: number;
  lead_body: string;
  body: string; // line breaks as "<br />"
  address: string;
  lead_address: string;
  city: string;
  lead_city: string;
  state: string;
  lead_state: string;
  zip: string;
  lead_zip: string;
  country: string;
  lead_country: string;
  add_info: string;
  lead_add_info: string;
  lead_additionalInfo: string;
  latitude: number;
  longitude: number; // 0 = none
  date_created: DateTime;
  lead_date_created: DateTime;
  lead_estimator: number | null;
  estimator: Person | null;
  lead_status_id: number;
  lead_status_name: string;
  status: {
    id: number;
    lead_status_id: number;
    lead_status_name: string;
    lead_status_estimated: Flag;
    lead_status_declined: Flag;
    lead_status_default: Flag;
  };
  lead_reason_status_id: number | null;
  priority: Priority;
  lead_priority: Priority;
  call: 0 | 1 | 2;
  lead_call: 0 | 1 | 2; // e-mail, call, text message
  tags: Tag[];
  services: CatalogueLink[];
  products: CatalogueLink[];
  bundles: CatalogueLink[];
  lead_reffered_by: number | null; // spelt so, here and below
  reffered_client: { client_id: number; client_name: string } | null;
  reffered_user: { id: number; firstname: string; lastname: string } | null;
  lead_reffered_user: number | null;
  lead_reffered_other: string | null;
  contact: Contact | null;
  lead_contact: Contact | null;
  client_contact: Contact | null; // the project's contact
  tax?: Tax; // missing when none, never null
  lead_tax_name?: string;
  lead_tax_value?: number;
  lead_tax_rate?: number; // local tax
  files: FileRow[];
  estimate_id: number | null;
  estimate?: Estimate;
  client?: Client;
}
export type Priority = 'Regular' | 'Priority' | 'Emergency';
export type CatalogueLink = CatalogueItem & { id: number }; // id = service_id

/** Reply to a call that creates records, with the ids that later requests of the same chain need. */
export interface ChainReply {
  client_id: number;
  lead_id: number;
  estimate_id?: number;
  estimate_no?: string;
  estimate_status_id?: number;
  workorder_id?: number;
  workorder_no?: string;
  invoice_id?: number;
  invoice_no?: string;
}
