/** The tables of estimates and their lines. Sums aren't stored, but computed in sums.ts. */
import type { Body } from '../core/domain.ts';
import type { DateTime, Day, Html, JsonText, Path } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';
import type { Tax } from '../company/records.ts';
import type { lineStatus } from './calculate.ts';
import type { Line } from './records.ts';

export { lineStatus } from './calculate.ts';

export interface StoredDiscount {
  /** An amount of money, or a percentage. */
  amount: number;
  percent: boolean;
  comment: string;
}

export interface StoredEstimate extends Row {
  lead: number;
  status: number;
  /** Id of the reason why the estimate was declined. */
  reason: number | null;
  estimator: number | null;
  brand: number;
  crewNotes: Html;
  officeNotes: Html;
  portalNotes: Html;
  /** Id of the type of certified job; 0 for none. */
  certifiedJob: number;
  discount: StoredDiscount;
  tax: Tax;
  /** Whether the prices include the tax. */
  taxIncluded: boolean;
  /** Digest of the client's signature, whose picture is among the files; "" without one. */
  signature: string;
  portalCode: string;
  created: DateTime;
}

export interface StoredLine extends Row {
  estimate: number;
  /** Id of the bundle that contains the line. */
  bundle: number | null;
  /** Position of the line in its list. */
  order: number;
  /** Id of the catalogue item from which the line was created. The item may have changed since. */
  item: number;
  kind: 'service' | 'product' | 'bundle';
  name: string;
  description: string;
  quantity: number;
  /** Price of a single unit. */
  unitPrice: number;
  /** Price of the whole quantity. A bundle is counted by its own lines. */
  price: number;
  nonTaxable: boolean;
  /** Status of the line. An optional line that the client didn't choose is declined. */
  status: (typeof lineStatus)[keyof typeof lineStatus];
  optional: boolean;
  invoice: number | null;
  /** The suggested day for the work. */
  suggested: Day | '';
  class: number | null;
  crews: number[];
  equipment: EquipmentSet[];
  /** The editor's temporary id of the line, under which pictures are uploaded before it is saved. */
  tempId: number | null;
  /** Key that is set if pictures of the line are still queued on the device, and arrive after the save. */
  heldPictures: string;
  /** Fields that the server only stores for the app, under the app's names. */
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
  /** The chosen options of each tool. */
  tools: Record<string, string[]>;
}

/** The unsaved content of the estimate editor. */
export interface StoredDraft extends Row {
  lead: number;
  /** Fields of the estimate, under the app's names and as the app sent them. */
  fields: Body;
  /** Lines as the app sent them. A bundle has its own lines in `items`. */
  lines: Body[];
  created: DateTime;
}

/** A picture of the client's property with drawings. The estimate has its own copy of the result. */
export interface StoredScheme extends Row {
  lead: number;
  /** Path of the picture without drawings; "" if only the result was sent. */
  original: Path | '';
  result: Path | '';
  /** The drawings, which only the app interprets. */
  elements: JsonText | '';
}

export const estimates = table<StoredEstimate>('estimates', { firstId: 30001, indexes: ['lead'] });
export const lines = table<StoredLine>('lines', { firstId: 40001, indexes: ['estimate'] });
export const drafts = table<StoredDraft>('drafts', { indexes: ['lead'] });
export const schemes = table<StoredScheme>('schemes', { indexes: ['lead'] });
