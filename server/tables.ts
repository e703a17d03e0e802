/**
 * The chain of records as it is stored: client → lead → one estimate with its lines → one work order
 * → invoices; contacts and tasks beside it. A lead is a project, and its id numbers all that follows.
 * Each row points up the chain. Nothing is kept twice: sums, numbers and counts are computed.
 */
import type { Clock, DateTime, Day, Html } from './core/records.ts';
import { type Row, table } from './core/store.ts';
import type { Line } from './estimates/records.ts';
import type { Priority } from './leads/records.ts';
import type { Tax } from './signin/company/records.ts';

export interface Place {
  address: string;
  city: string;
  state: string;
  zip: string;
  country: string;
  /** How to find it. */
  info: string;
  /** Both 0 without a position. */
  lat: number;
  lng: number;
}

export interface StoredClient extends Row {
  name: string;
  /** Residential, commercial, municipal. */
  type: 1 | 2 | 3;
  place: Place;
  brand: number;
  tags: number[];
  tax: Tax | null;
  created: DateTime;
  /** The lead that the client came with; it may be gone since. */
  firstLead: number | null;
  madeOffline: boolean;
}

export interface StoredContact extends Row {
  client: number;
  title: string;
  name: string;
  email: string;
  phone: string;
  /** Exactly one of a client's contacts is. */
  primary: boolean;
}

export interface StoredLead extends Row {
  client: number;
  /** Null: whoever is the client's primary one. */
  contact: number | null;
  description: string;
  place: Place;
  estimator: number | null;
  status: number;
  /** Why it was declined. */
  reason: number | null;
  priority: Priority;
  /** How the client wants to hear from us: e-mail, call, text message. */
  call: 0 | 1 | 2;
  tags: number[];
  /** What the client asks for, from the catalogue. */
  items: number[];
  /** One of the company's sources, and by its kind who or what it was. */
  referral: { source: number; client: number | null; user: number | null; other: string } | null;
  tax: Tax | null;
  created: DateTime;
}

export interface StoredTask extends Row {
  /** 0: a busy block. */
  category: number;
  status: 'new' | 'cancelled' | 'done';
  description: string;
  assignee: number;
  creator: number;
  day: Day;
  start: Clock;
  end: Clock;
  place: Place;
  client: number | null;
  lead: number | null;
  created: DateTime;
}

export interface StoredDiscount {
  /** Money, or a percentage. */
  amount: number;
  percent: boolean;
  comment: string;
}

export interface StoredEstimate extends Row {
  lead: number;
  status: number;
  /** Why it was declined. */
  reason: number | null;
  estimator: number | null;
  brand: number;
  crewNotes: Html;
  officeNotes: Html;
  portalNotes: Html;
  /** 0: none. */
  certifiedJob: number;
  discount: StoredDiscount;
  tax: Tax;
  /** The prices contain the tax. */
  taxIncluded: boolean;
  /** Digest of the client's signature, whose picture is among the files; "" without one. */
  signature: string;
  portalCode: string;
  created: DateTime;
}

export const lineStatus = { new: 0, declined: 1, completed: 2 } as const;

export interface StoredLine extends Row {
  estimate: number;
  /** The line of the bundle that it stands in. */
  bundle: number | null;
  /** Its place in its own list. */
  order: number;
  /** What it was made from; the catalogue may have changed since. */
  item: number;
  kind: 'service' | 'product' | 'bundle';
  name: string;
  description: string;
  quantity: number;
  /** For one. */
  unitPrice: number;
  /** For all. A bundle counts by its own lines. */
  price: number;
  nonTaxable: boolean;
  /** An optional line that the client didn't choose is declined. */
  status: (typeof lineStatus)[keyof typeof lineStatus];
  optional: boolean;
  invoice: number | null;
  /** The day suggested for the work. */
  suggested: Day | '';
  class: number | null;
  crews: number[];
  equipment: EquipmentSet[];
  /** What the editor calls the line until it has an id; pictures are uploaded under it. */
  tempId: number | null;
  /** Set where pictures were held on the device: they come after the save. */
  heldPictures: string;
  /** What the server only keeps for the app, under the app's names. */
  kept: Pick<
    Line,
    | 'estimate_service_ti_title'
    | 'is_additional_work'
    | 'is_view_in_pdf'
    | 'accounting_code'
    | 'quantity_old'
    | 'quantity_addons'
    | 'service_time'
    | 'service_travel_time'
    | 'hrs'
    | 'manHrs'
    | 'mhr'
    | 'company_cost'
    | 'service_markup_rate'
    | 'service_overhead_rate'
    | 'expenses'
    | 'areas'
    | 'addons'
    | 'tree_inventory'
  >;
}

export interface EquipmentSet {
  vehicle: number | null;
  vehicleOptions: string[];
  trailer: number | null;
  trailerOptions: string[];
  /** Chosen options by tool. */
  tools: Record<string, string[]>;
}

export interface StoredWorkorder extends Row {
  estimate: number;
  status: number;
  needsStartForm: boolean;
  needsFinishForm: boolean;
  created: DateTime;
}

export interface StoredInvoice extends Row {
  estimate: number;
  /** 0 when it covers the whole project, else which part of it. */
  part: number;
  /** As it was set: see `invoiceStatusOf` for the one that shows. */
  status: number;
  /** The estimate's percentage, or this invoice's share of its money. */
  discount: StoredDiscount;
  due: Day;
  portalCode: string;
  created: DateTime;
}

export const clients = table<StoredClient>('clients', { firstId: 10001 });
export const contacts = table<StoredContact>('contacts', { firstId: 15001, indexes: ['client'] });
export const leads = table<StoredLead>('leads', { firstId: 20001, indexes: ['client'] });
export const estimates = table<StoredEstimate>('estimates', { firstId: 30001, indexes: ['lead'] });
export const lines = table<StoredLine>('lines', { firstId: 40001, indexes: ['estimate'] });
export const invoices = table<StoredInvoice>('invoices', { firstId: 50001, indexes: ['estimate'] });
export const workorders = table<StoredWorkorder>('workorders', {
  firstId: 60001,
  indexes: ['estimate'],
});
export const tasks = table<StoredTask>('tasks', { firstId: 70001, indexes: ['client'] });
