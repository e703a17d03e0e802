/**
 * Types of clients, their contacts and addresses in the server's replies. This file contains only types: see
 * core/records.ts.
 */
import type { Flag } from '../core/records.ts';
import type { Task } from '../estimatorhome/records.ts';
import type { Lead } from '../leads/records.ts';
import type { Tag } from '../company/records.ts';

export interface Contact {
  cc_id: number;
  cc_client_id: number;
  cc_title: string;
  cc_name: string;
  cc_email: string;
  cc_phone: string;
  cc_phone_clean: string; // digits only
  cc_phone_view: string; // as shown locally
  cc_print: Flag; // 1 = primary, exactly one a client
  cc_email_check: Flag;
  cc_email_manual_approve: Flag;
}

export interface Client {
  id: number;
  client_id: number;
  name: string;
  client_name: string;
  client_type: 1 | 2 | 3; // residential, commercial, municipal
  client_address: string;
  client_city: string;
  client_state: string;
  client_zip: string;
  client_country: string;
  client_main_intersection: string; // additional information
  client_lat: number;
  client_lng: number;
  brand_id: number;
  client_brand_id: number;
  tags: Tag[];
  client_tags: Tag[];
  contacts: Contact[];
  primary_contact: Contact | null;
  client_contact: Contact | null;
  primary_contact_id: number | null;
  cc_name: string;
  cc_email: string;
  cc_phone: string; // of the primary contact
  workorders_count: number;
  client_tax_name?: string;
  client_tax_value?: number;
  client_tax_rate?: number; // all three or none
  estimates_totals: {
    estimates_total: number;
    confirmed_total: number;
    inprogress_total: number;
    declined_total: number;
  };
  sales_totals: { total: number; paid: number; inprogress: number; paid_percent: number };
  leads?: Lead[];
  tasks?: Task[];
}

export interface ClientAddress {
  id: number;
  client_id: number;
  name: string; // name up to 50 characters, "" when none
  full_address: string;
  address: string;
  city: string;
  state: string;
  zip: string;
  country: string;
  latitude: number;
  longitude: number;
  leads: { lead_id: number; lead_no: string }[];
}

export interface Card {
  card_id: number;
  card_type: string; // in lower case: "visa", "mastercard", "amex", "discover", "jcb", "diners" or another
  card_species: 'DEBIT' | 'CREDIT';
  expiry_month: string; // "09"
  expiry_year: string; // "2028"
  name: string;
  number: string; // the last four digits only
}
