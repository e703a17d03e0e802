/** Estimates and their lines, as they are stored. Their sums are computed, in sums.ts. */
import type { Body } from '../core/domain.ts';
import type { DateTime, Day, Html, JsonText, Path } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';
import type { Tax } from '../signin/company/records.ts';
import type { lineStatus } from './calculate.ts';
import type { Line } from './records.ts';

export { lineStatus } from './calculate.ts';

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

/** What the editor has of an estimate that isn't saved yet. */
export interface StoredDraft extends Row {
  lead: number;
  /** Under the app's names, as it sent them. */
  fields: Body;
  /** As the app sent them; a bundle has its own in `items`. */
  lines: Body[];
  created: DateTime;
}

/** A picture of the client's property, drawn on. An estimate keeps a copy of its own of the result. */
export interface StoredScheme extends Row {
  lead: number;
  /** The untouched picture; "" when only the result was ever sent. */
  original: Path | '';
  result: Path | '';
  /** What is drawn on it; never looked into. */
  elements: JsonText | '';
}

export const estimates = table<StoredEstimate>('estimates', { firstId: 30001, indexes: ['lead'] });
export const lines = table<StoredLine>('lines', { firstId: 40001, indexes: ['estimate'] });
export const drafts = table<StoredDraft>('drafts', { indexes: ['lead'] });
export const schemes = table<StoredScheme>('schemes', { indexes: ['lead'] });
