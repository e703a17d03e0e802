/** The company's configuration, catalogue and tags, as the server sends them. Types only: see core/records.ts. */
import type { DateTime, Flag, Html, JsonText, TextFlag, Url } from '../core/records.ts';
import type { LineAddon } from '../estimates/records.ts';

export interface Tax {
  name: string;
  rate: number;
  value: number;
} // value in percent, rate = 1 + value / 100

export interface Brand {
  b_id: number;
  b_name: string;
  main_logo: Url | '';
  b_company_address: string;
  b_company_city: string;
  b_company_state: string;
  b_company_zip: string;
  b_company_country: string;
  b_estimate_ters: Html; // spelt so
  estimate_terms: { client_type: number; terms: Html }[]; // may hold "<pagebreak>"
  b_estimate_terms_by_type: Flag;
  b_is_default: TextFlag;
  contact: { bc_email: string; bc_phone: string };
  alternative_address?: {
    b_alternative_address_enable: Flag;
    b_alternative_company_address: string;
    b_alternative_company_city: string;
    b_alternative_company_state: string;
    b_alternative_company_zip: string;
    b_alternative_company_country: string;
  };
  deleted_at: DateTime | null;
}

export interface ClassNode {
  id: number;
  text: string;
  active: Flag;
  parent: number;
  children: ClassNode[];
}

export interface Addon {
  id: number;
  name: string;
  unit: string;
  price: number;
  typeId: number;
  type: { id: number; name: string };
} // typeId = type.id

export interface Configuration {
  // GET /configurations: the body itself, nothing around it; every member always present
  base_url: Url; // ends in "/"
  ws_server_url: Url;
  gmaps_keys: string[];
  logo: Url | '';
  support_email: string;
  support_phone: string;
  timezone: string; // IANA name
  date_format: 'mm/dd/yyyy' | 'dd/mm/yyyy' | 'yyyy-mm-dd' | 'MM dd, yyyy';
  time_format: 12 | 24;
  currency_symbol: string;
  currency_template: string; // template holds "{currency}" and "{amount}"
  currency_digit_separator: string;
  unit_of_measurement: string;
  country_code: string; // two capital letters
  autocomplete_restriction: string; // country, lower case
  phone_mask: JsonText; // text of a list of mask texts; "[" opens an optional part
  phone_min_length: number;
  phone_max_length: number;
  phone_country_code: string; // "+1"
  phone_format: '1' | '2';
  office_schedule_start: number;
  office_schedule_end: number; // whole hours
  crew_schedule_start: number;
  crew_schedule_end: number;
  appointment_task_length: number; // minutes
  lock_financial_period_date: string; // "YYYY.MM.DD" or ""
  office_address: string;
  office_city: string;
  office_state: string;
  office_zip: string;
  office_country: string;
  office_region: string;
  office_lat: number;
  office_lon: number;
  processing: boolean; // cards are processed
  update_available: boolean;
  formio_enabled: boolean;
  display_job_information: boolean;
  display_tax_in_estimate: Flag;
  show_crew_pdf_fieldworker: Flag;
  show_workorder_pdf_amounts: '0' | '1' | '2'; // never, crew leader, everybody
  payroll_pw_state: Flag;
  allow_tips: boolean;
  messenger: Flag; // text messages on
  auto_tax: number;
  overhead_rate: number;
  taxes: Tax[];
  default_tax: Tax;
  payment_methods: Record<'1' | '2' | '3' | '4' | '6', string>;
  default_cc: 1 | 2 | 3 | 4 | 6; // cash, credit card, cheque, debit card, ACH
  cc_extra_fee: number; // percent
  cc_fee_applies_on_above: number;
  cc_fee_not_charge_debit_cards: boolean;
  accounts: { id: number; text: string; code: number }[];
  max_file_size: number; // kilobytes, above 0
  brands: Brand[];
  crews: { crew_id: number; crew_name: string; crew_color: string }[];
  classes: ClassNode[];
  favourites: CatalogueItem[];
  addons: Addon[];
  client_references: {
    id: number;
    name: string;
    is_client_active: Flag;
    is_user_active: Flag;
    with_comment: Flag;
  }[];
  referred_by_default: number | null;
  task_categories: {
    category_id: number; // 0 = busy block
    category_name: string;
    category_color: string;
    is_schedule_appointment: Flag; // 1 = preselected
    default_description: string;
  }[];
  email_templates: {
    email_template_id: number;
    system_label: string | null;
    email_template_title: string;
  }[]; // titles may hold "[ADDRESS]"
  sms_templates: { sms_id: number; sms_name: string; system_label: string | null }[];
  pw_certified_jobs: { id: number; name: string }[];
  pw_work_classifications: { id: number; name: string }[];
  lead_statuses: {
    lead_status_id: number;
    lead_status_name: string;
    lead_status_estimated: Flag;
    lead_status_declined: Flag;
    lead_status_default: Flag;
  }[];
  lead_declined_reasons: Reason[];
  estimate_statuses: {
    est_status_id: number;
    est_status_name: string;
    est_status_confirmed: TextFlag;
    est_status_declined: TextFlag;
    est_status_default: TextFlag;
    est_status_sent: TextFlag;
  }[];
  estimate_declined_reasons: Reason[];
  workorder_statuses: {
    wo_status_id: number;
    wo_status_name: string;
    is_confirm_by_client: TextFlag;
    is_finished: TextFlag;
    is_default: TextFlag;
  }[];
  invoice_statuses: {
    invoice_status_id: number;
    invoice_status_name: string;
    completed: TextFlag;
    is_overdue: TextFlag;
    is_overpaid: TextFlag;
    default: TextFlag;
    is_sent: Flag;
  }[];
  estimate_service_statuses: { services_status_id: number; services_status_name: string }[]; // index = id
}
export interface Reason {
  reason_id: number;
  reason_name: string;
}

export interface CatalogueItem {
  // no `id`: a copied item would otherwise pass for a saved line
  service_id: number; // one number range for services, products and bundles
  service_name: string;
  service_description: string;
  is_product: TextFlag;
  is_bundle: TextFlag; // here texts
  cost: number;
  service_price: number;
  quantity: number;
  service_markup: number;
  service_markup_rate: number; // the same
  service_overhead_rate: number;
  service_time: number;
  service_travel_time: number;
  category_id: number;
  service_class_id: number;
  accounting_code: string;
  non_taxable: boolean;
  service_parent_id: number | null;
  service_priority: number;
  service_status: 0; // a new line takes it over
  service_default_crews: number[];
  crews: Crew[];
  service_attachments: JsonText; // [{tool: {toolId: [option]}, transport: {vehicles: {tool_id, option}, trailers: {tool_id, option}}}]
  addons: LineAddon[];
  service_is_collapsed: TextFlag;
  service_is_favourite: TextFlag;
  service_favourite_icon: string;
  favouriteShortcut: string;
  service_integration_id: number | null;
  service_last_integration_sync_result: string | null;
  service_last_integration_time_log: string | null;
  bundle_records?: CatalogueItem[] | JsonText; // only on bundles; the JSON text in `favourites`
  _disabled?: 1; // switched off
}
export interface CategoryNode {
  text: string;
  children: (CategoryNode | CatalogueItem)[];
} // an element with `text` is a category

export interface TransportRow {
  // vehicle, trailer or tool
  vehicle_id: number;
  vehicle_name: string;
  vehicle_disabled: Flag;
  vehicle_per_hour_price: number;
  vehicle_trailer: Flag;
  vehicle_tool: Flag;
  vehicle_options: string[];
}

export interface Crew {
  crew_id: number;
  crew_name: string;
  crew_full_name: string;
  crew_color: string;
  crew_rate: number; // money per hour
  crew_leader: number;
  crew_priority: number;
  crew_return_priority: number;
  crew_status: number;
  crew_weight: number;
}

export interface Tag {
  tag_id: number;
  id: number;
  name: string;
  text: string;
}
