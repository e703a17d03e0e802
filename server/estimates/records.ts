/** Types of estimates and their lines in the server's replies. This file contains only types: see core/records.ts. */
import type { Client } from '../clients/records.ts';
import type { DateTime, Day, Flag, Html, Path, TextFlag, Url } from '../core/records.ts';
import type { Lead } from '../leads/records.ts';
import type { FileRow } from '../media/records.ts';
import type { Email } from '../messaging/records.ts';
import type { Crew, TransportRow } from '../company/records.ts';
import type { Person } from '../signin/records.ts';
import type { TreePriority } from '../treeinventory/records.ts';
import type { Workorder } from '../workorders/records.ts';
import type { Invoice, Payment } from '../clients/invoices/records.ts';

export interface LineAddon {
  id: number;
  addon: { id: number; name: string; unit: string; price: number; typeId: number };
  name: string;
  unit: string;
  qty: number;
  originalQty: number;
  price: number;
  cost: number;
  used: number;
  updated_at: DateTime | null;
}

export interface Equipment {
  // one equipment set of a line
  name: string; // the vehicle's, "" without one
  equipment: TransportRow | null;
  equipment_item_id: number | null;
  equipment_item_option: string[];
  attachment: TransportRow | null;
  equipment_attach_id: number | null;
  equipment_attach_option: string[];
  equipment_tools_option: Record<string, string[]>; // tool id: chosen options
}

export interface Line {
  // a line of an estimate, work order, invoice or job
  id: number;
  estimate_id: number;
  service_id: number; // catalogue id
  service: {
    service_id: number;
    service_name: string;
    is_product: Flag;
    is_bundle: Flag;
    service_markup: number;
    optional: Flag;
    service_status: 0 | 1 | 2;
  }; // the line's own values, not the catalogue's: readers put them over the line's
  service_name: string;
  service_description: string;
  job_service_description: string;
  estimate_service_ti_title: string;
  job_estimate_service_ti_title: string; // "" unless made from a tree
  is_product: Flag;
  is_bundle: Flag;
  is_additional_work: boolean;
  service_price: number;
  cost: number;
  quantity: number;
  quantity_old: number;
  quantity_addons: number;
  service_status: 0 | 1 | 2; // new, declined, completed
  optional: Flag;
  isOptional: string; // "Opt. selected" | "Opt. unselected" | ""
  is_view_in_pdf: Flag;
  non_taxable: boolean;
  accounting_code: string;
  position: number; // depth first over all lines, from 0
  serviceIndex: number;
  parentIndex: number | null; // place in its own list; place of its bundle
  service_priority: number;
  service_parent_id: number | null;
  suggest_schedule_date: Day | '';
  estimate_service_class_id: number | null;
  classes: {
    class_id: number;
    class_name: string;
    class_integration_id: number | null;
    class_active: Flag;
  } | null;
  service_time: number;
  service_travel_time: number;
  hrs: number;
  manHrs: number;
  mhr: number;
  company_cost: number;
  service_markup: number;
  service_markup_rate: number;
  service_overhead_rate: number;
  expenses: { ese_title: string; ese_price: number }[];
  areas: {
    area_measure: string;
    area_size: number;
    cost: number;
    price: number;
    points: unknown[];
  }[];
  addons: LineAddon[];
  crews: Crew[];
  equipments: Equipment[];
  files: FileRow[];
  invoice_pdf_files: Path[];
  bundles_services?: Line[];
  items?: Line[]; // the same list; ONLY on bundles: its mere presence makes a line a bundle
  invoice_id: number | null;
  parent_invoice_id: number | null;
  invoice_no: string | null;
  tree_inventory?: {
    tree_inventory_work_types: {
      work_type: { ip_id: number; ip_name: string; ip_name_short: string };
    }[];
    work_types_string: string;
    estimate_service_ti_title: string;
    ties_number: string;
    ties_type: number;
    ties_size: string;
    ties_priority: TreePriority;
    ties_cost: number;
    ties_stump_cost: number;
    ti_id?: number; // the tree that the line was made from
    // what the tree itself had cost, once the user has priced its line by hand; 0 = not noted, null = nothing
    ti_cost?: number | null;
    ti_stump_cost?: number;
    ti_description?: string; // what the tree had given the line as its description, once the user has changed that
  };
  tempId?: number;
  backupImagesKey?: string;
}

export interface Discount {
  discount_amount: number;
  discount_percents: Flag;
  discount_comment: string;
}

export interface Calculate {
  sum_taxable: number;
  sum_non_taxable: number; // before the discount
  discount_total: number;
  discount_comment: string;
  sum_for_services: number; // after the discount
  tax_rate: number;
  tax_value: number;
  total_tax: number;
  total_with_tax: number;
  payments_total: number;
  interests_total: number;
  total_due: number;
}

export interface Estimate {
  estimate_id: number;
  estimate_no: string; // "<lead id>-E"
  client_id: number;
  lead_id: number;
  workorder_id: number | null;
  date_created: DateTime;
  estimate_review_date: DateTime | null;
  status: number;
  estimate_status: {
    est_status_id: number;
    est_status_name: string;
    est_status_confirmed: TextFlag;
    est_status_declined: TextFlag;
    reason_id: number | null;
  };
  estimate_reason_decline: number | null;
  estimate_reason_status: { reason_id: number } | null;
  estimate_brand_id: number;
  estimate_crew_notes: Html;
  estimate_office_notes: Html;
  estimate_portal_client_notes: Html;
  pw_certified_job_id: number; // 0 = none
  user: Person | null; // estimator
  discount: Discount;
  discount_total: number; // as in calculate
  free_discount: number; // money discount not yet used by invoices
  tax_name: string;
  tax_value: number;
  tax_rate: number;
  tax_label: string;
  estimate_hst_disabled: 2 | 0; // 2 = prices contain the tax
  calculate: Calculate;
  estimates_service: Line[];
  estimates_services_crew: Crew[];
  files: Path[]; // every stored file, the property scheme's result among them (its path contains "scheme")
  client_files: FileRow[];
  client_files_entity: FileRow[]; // the same rows, the scheme's result among them
  estimate_pdf_files: Path[];
  payment_files: FileRow[]; // work order's files (odd name)
  client_files_invoices: FileRow[];
  pre_uploaded_files: FileRow[];
  emails: string[];
  phones: string[];
  lastemail: Email[];
  portal_link: Url;
  client_payments: Payment[];
  payment_projects: Payment[];
  workorder?: Workorder;
  invoices: Invoice[];
  invoice: Invoice | null; // invoice = the latest
  client?: Client;
  lead?: Lead;
}
