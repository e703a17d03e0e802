/**
 * The records as the company server sends them. The app reads them by `import type`.
 *
 * - Twin names (`id` and `lead_id`, `address` and `lead_address`) both go out, with the same value.
 * - Types are meant strictly: a `Flag` is a number, a `TextFlag` a text.
 * - Times without a zone are in the company's time zone; money is in currency units, rounded to cents.
 * - Lists are never missing or null.
 */

export type Flag = 1 | 0;
export type TextFlag = '1' | '0';
export type Day = string; // "YYYY-MM-DD"
export type DateTime = string; // "YYYY-MM-DD HH:mm:ss"
export type Clock = string; // "HH:mm:ss"
export type Path = string; // server path: begins with "uploads/", no address in front, no query
export type Url = string; // full address
export type Html = string;
export type JsonText = string;

// ── People and company ──

export interface UserRow {
  // GET /allUsers, /users, /users/chat
  id: number;
  firstname: string;
  lastname: string;
  full_name: string;
  initials: string;
  user_email: string;
  emp_phone: string;
  picture: Url | ''; // full address: it is loaded as it stands
  color: string; // "#rrggbb"
  emp_field_estimator: TextFlag;
  emp_feild_worker: TextFlag; // spelt so
  emp_check_work_time: Flag; // 1: time before emp_start_time is not counted
  emp_start_time: Clock;
  inactive: boolean;
}

export interface Permissions {
  // token claim
  CL: 0 | 1 | 2;
  GPS: Flag;
  FWSS: Flag;
  FWI: Flag;
  TLCSTE: Flag;
  RVCRO: Flag;
  ATCPI: Flag;
  ALCS: Flag;
  isADPC: Flag;
  CHNGESTS: Flag;
  fwAdditionalWork: 0 | 1 | 2;
  SCPI: Flag;
}

export interface TokenClaims {
  // payload of the access token
  exp: number; // seconds since 1970
  user_id: number;
  chatusername: string;
  user_pic: Url | '';
  firstname: string;
  lastname: string;
  user_email: string;
  emp_phone: string;
  color: string;
  emp_check_work_time: Flag;
  emp_start_time: Clock;
  permissions: Permissions;
  roles: { estimator: boolean; fieldworker: boolean };
}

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

// ── Catalogue ──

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

// ── Files ──

export interface FileRow {
  // one record for uploads, library, leads, estimates, lines, notes, trees
  id: number;
  filepath: Path;
  full_path: Path; // the same
  url: Url;
  message: Url; // the same full address
  name: string;
  filename: string; // the same: the name as sent, cleaned
  original_filename: string; // exactly as sent: held pictures are matched by it
  extension: string; // lower case, no dot
  mime_type: string;
  type: string; // MIME type; of a chat attachment its kind
  checked: boolean; // shown to the client
  client_id: number;
  group: 'clients_files';
  type_file: 'lead' | 'estimate' | 'workorder' | 'invoice';
  paint_id: number | null;
  paint_path: Path;
  paint_source_path: Path | null;
  paint_source_data: JsonText | null;
  created_at: DateTime;
  updated_at: DateTime;
  error?: string; // only in an upload reply: this file was refused
}

// ── Clients and leads ──

export interface Tag {
  tag_id: number;
  id: number;
  name: string;
  text: string;
}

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

export interface Person {
  id: number;
  firstname: string;
  lastname: string;
  full_name: string;
  initials: string;
  color: string;
  picture: Url | '';
}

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

/** What a call that makes records answers; a later request of a chain carries it on. */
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

// ── Estimates ──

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

export interface Email {
  email_status: EmailState;
  email_created_at: DateTime;
  email_subject: string;
  email_to: string[];
}
export type EmailState =
  | 'accepted'
  | 'delivered'
  | 'opened'
  | 'clicked'
  | 'rejected'
  | 'bounce'
  | 'complained'
  | 'unsubscribed'
  | 'error';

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

export interface Payment {
  payment_id: number;
  amount: number; // part that fell to this estimate or invoice
  estimate_id: number;
  invoice_id: number | null;
  payment: {
    payment_notes: string;
    payment_tips: number;
    payment_date: number; // seconds since 1970
    payment_type: string;
    pay_method_string: string;
    file_path: Url | '';
    file: { name: string; extension: string } | null;
  };
}

export interface Invoice {
  id: number;
  invoice_no: string; // "<lead id>-I" or "<lead id>-I-<digit>"
  estimate_id: number;
  workorder_id: number;
  lead_id: number;
  date_created: DateTime;
  due_date: Day;
  in_status: number;
  status: { invoice_status_id: number; invoice_status_name: string };
  total_due: number;
  total_with_tax: number;
  discount: Discount;
  discount_total: number;
  calculate: Calculate;
  services: Line[];
  invoice_pdf_files: Path[];
  user_id: number | null;
  user_firstname: string;
  user_lastname: string;
  cc_phone: string;
  lastemail: Email[];
  portal_link: Url;
  lead?: Lead;
  estimate?: Estimate;
}

// ── Work orders, crews, jobs ──

export interface Workorder {
  id: number;
  workorder_no: string; // "<lead id>-W"
  date_created: DateTime;
  days_from_creation: number;
  wo_status_id: number;
  status: { wo_status_id: number; wo_status_name: string };
  client_id: number;
  lead_id: number;
  estimate_id: number;
  address: string;
  city: string;
  state: string;
  latitude: number;
  longitude: number; // the lead's
  estimator: string; // "First Last", "" when nobody
  total_due: number;
  estimate_crew_notes: Html;
  estimate_office_notes: Html;
  require_start_form: boolean;
  require_finish_form: boolean;
  files_array: Path[];
  wo_pdf_files: JsonText; // text of a list of paths
  schedules?: WorkorderSchedule[]; // only in /workorders/fetch and /workorders/get
  client?: Client;
  estimate?: Estimate;
}
export interface WorkorderSchedule {
  id: number;
  event_date_time: DateTime;
  event_end_date_time: DateTime;
  event_price: number;
  team: {
    team_id: number;
    schedule_teams_members_user: Person[];
    schedule_teams_equipments: { eq_id: number; eq_name: string }[];
  };
}

export interface WorkorderRow {
  // /workorders/list: flat row of maps and pickers
  id: number;
  workorder_no: string;
  lead_id: number;
  client_id: number;
  client_name: string;
  lead_address: string;
  lead_city: string;
  lead_add_info: string;
  latitude: number;
  longitude: number; // 0 = no position
  sum_actual_without_tax: number;
  total_time: number;
  crew_name: string[];
  days_from_creation: number;
}

export interface ScheduleEvent {
  id: number; // 13 digits: the time of its making in ms
  event_team_id: number;
  event_workorder_id: number;
  event_wo_id: number;
  event_date_time: DateTime;
  event_end_date_time: DateTime;
  event_start: number;
  event_end: number; // also in seconds since 1970
  event_time_interval_string: string;
  event_price: number;
  total_mhr: number;
  total_mh: number; // man-hours; hours
  event_services: number[]; // line ids
  event_crew: string;
  event_equipment: string;
  color: string;
  event_state: 0 | 1 | 2 | 3;
  event_note: string;
  event_report: JobReport | null;
  event_confirmed: Flag;
  event_complain: string;
  event_damage: string;
  event_expenses: number;
  event_total_expenses: number;
  schedule_event_service: Line[];
  client: Client | null;
  workorder: Workorder | null; // null once the work order is deleted
}

export interface Team {
  team_id: number;
  team_crew_id: number;
  crew: Crew;
  team_leader: Member | null;
  team_leader_user_id: number;
  team_color: string;
  team_date: Day;
  team_date_start: Day;
  team_date_end: Day;
  team_man_hours: number;
  team_amount: number;
  team_amount_money_format: string;
  team_estimated_amount: number;
  team_estimated_hours: number;
  team_expenses: number;
  team_total_expenses: number;
  bonuses: number;
  team_damage: number;
  team_note: Html;
  team_hidden_note: Html;
  team_closed: TextFlag;
  members: Member[];
  schedule_teams_equipments: EquipmentItem[];
  tools: { eq_id: number; eq_name: string }[];
  items: { id: number; type: 'user' | 'equipment'; name: string; driver_id: number }[]; // members and equipment in one order
  events: ScheduleEvent[];
}

export interface Member extends Person {
  personal_email: string;
  emailid: string;
  rate: number;
  active_status: string;
  added_on: DateTime;
  during: string;
  duty: string;
  is_appointment: Flag;
  is_payroll_user: TextFlag;
  is_require_payment_details: Flag;
  is_tracked: TextFlag;
  system_user: Flag;
  last_login: DateTime | null;
  last_online: DateTime | null;
  employee: Employee;
  pivot?: { employee_team_id: number; user_id: number; weight: number };
}
export interface Employee {
  // never a password
  employee_id: number;
  added_on: DateTime;
  deductions_amount: number;
  deductions_desc: string;
  deductions_state: string;
  emp_user_id: number;
  emp_name: string;
  emp_username: string;
  emp_email: string;
  emp_phone: string;
  emp_address1: string;
  emp_address2: string;
  emp_city: string;
  emp_state: string;
  emp_birthday: Day | '';
  emp_sex: string;
  emp_sin: string;
  emp_position: string;
  emp_type: string;
  emp_status: string;
  emp_date_hire: Day | '';
  emp_date_fired: Day | '';
  emp_updated_on: DateTime;
  emp_hourly_rate: number;
  emp_yearly_rate: number;
  emp_pay_frequency: string;
  emp_message_on_account: string;
  emp_no_dayoff: Flag;
  emp_start_time: Clock;
  emp_check_work_time: Flag;
  emp_autologout: Flag;
  emp_autologout_hrs: number;
  emp_climber: Flag;
  emp_driver: Flag;
  emp_ground: Flag;
  emp_technique: Flag;
  emp_feild_worker: TextFlag;
  emp_field_estimator: TextFlag;
}

export interface EquipmentItem {
  // machine, vehicle or tool of the company
  eq_id: number;
  eq_name: string;
  eq_code: string;
  eq_code_num: number;
  eq_prefix: string;
  eq_color: string;
  eq_cost: number;
  eq_counter_type: number;
  eq_counter_type_str: string;
  eq_description: string;
  eq_photo_url: Url | '';
  eq_url: string;
  eq_created_at: DateTime;
  eq_repair: Flag;
  eq_schedule: Flag;
  eq_schedule_tool: Flag;
  trashed: Flag;
  user_id: number;
  group_id: number;
  group: {
    group_id: number;
    group_name: string;
    group_prefix: string;
    group_color: string;
    group_url: string;
    group_created_at: DateTime;
  };
  pivot?: { equipment_id: number; equipment_team_id: number; equipment_driver_id: number };
}

export interface JobReport {
  // times "YYYY-MM-DD HH:mm:ss" or ""
  ev_report_confirmed: Flag;
  ev_start_travel: string;
  ev_start_work: string;
  ev_end_work: string;
  ev_description: Html;
  work_done: 'yes' | 'no' | '';
}
export interface FormDescriptor {
  form_id: string;
  form_title: string;
  used_as: 'in' | 'out' | 'start' | 'created' | 'safety' | 'finish' | null;
  entity: 'clock' | 'app' | 'estimate' | 'general' | 'event';
  mandatory: boolean;
}
export interface FormRef {
  form_id: string;
  submission_id: string;
}

export interface AgendaEntry {
  // a job: one schedule event as its crew sees it
  id: number;
  index: number;
  event_state: 0 | 1 | 2 | 3; // scheduled, on the way, in progress, finished
  formatted_event_start: DateTime;
  formatted_event_end: DateTime;
  event_start: number;
  event_end: number;
  ev_start_time: Clock;
  latitude: number;
  longitude: number;
  lead_address: string;
  lead_city: string;
  lead_state: string;
  lead_zip: string;
  client_id: number;
  client_name: string;
  client_type: number;
  client_contact: Contact;
  lead_id: number;
  estimate_id: number;
  invoice_id: number | null;
  event_wo_id: number;
  workorder_no: string;
  estimate_creation_date: DateTime;
  estimate_crew_notes: Html;
  pw_certified_job_id: number;
  firstname: string;
  lastname: string; // the estimator's
  team_leader_user_id: number;
  members: { user_id: number; pw_work_classification_id: number | null }[];
  estimate_services: Line[];
  addons: { name: string; qty: number; unit: string }[];
  suggested_tools: { name: string }[];
  tags: Tag[];
  files: Path[]; // the job's own files, not those of its lines
  category_color: string;
  require_start_form: boolean;
  require_finish_form: boolean;
  forms: { safety?: FormRef; finish?: FormRef };
  pdfs: { safety?: Url; finish?: Url; report?: Url }; // only documents that exist
  event_report: JobReport;
  formsConfig?: { event: FormDescriptor[] }; // first entry of a list only
}

export interface FwDashboard {
  id: number;
  client_id: number;
  teamId: number;
  events: {
    id: number;
    start_formatted: DateTime;
    end_formatted: DateTime;
    address: string;
    event_state: number;
    suggested_tools: { name: string }[];
    tags: Tag[];
    addons: { name: string; qty: number; unit: string }[];
  }[];
  tags: string[];
  suggested_tools: { name: string }[];
  addons: { name: string; qty: number; unit: string }[];
  payday: Day | ''; // the app locks a date later than this. Date not paid yet: the coming pay day; paid: the day before the date
  team: { team_note: Html; team_leader_user_id: number };
  members: FwMember[];
  equipment: { eq_id: number; name: string; pivot: { equipment_driver_id: number } }[];
  tools: { eq_id: number; name: string }[];
}
export interface FwMember {
  id: number;
  name: string;
  firstname: string;
  lastname: string;
  initials: string;
  picture: Url | '';
  total_hrs: number;
  times: { login: string; logout: string; login_id: number }[]; // "HH:mm", logout "" while clocked in
  login_id: number | null; // open or latest entry of the date
  pivot: { employee_team_id: number; user_id: number; weight: number };
  expenses:
    | {
        expense_id: number;
        user_id: number;
        lunch: number;
        extra: number;
        note: string;
        lunch_approved: Flag;
        lunch_date: Day;
        extra_approved: Flag;
        extra_expense_date: Day;
      }
    | [];
  employee_worked: { worked_hours: number; worked_lunch: number } | [];
}

export interface TrackerData {
  date: Day;
  login_time: Clock | '';
  logout_time: Clock | ''; // date = today; logout_time "" while clocked in
  today_tracked_seconds: number; // closed periods only
  today_lunch_seconds: number;
  login_rec_id: number | null;
  current_login_row: { id: number; login: Clock } | null;
  first_day: Day;
  last_day: Day; // Monday to Sunday around the asked date
  days: Record<
    Day,
    {
      worked_tracked_seconds: number;
      worked_lunch_seconds: number;
      worked_start: Clock | '';
      worked_end: Clock | '';
    }
  >;
}

/** A clock-in is answered with the first two, a clock-out with the others. */
export interface TimerReply {
  login_time?: Clock;
  new_rec_id?: number;
  logout_time?: Clock;
  today_tracked_seconds?: number;
}

// ── Trees ──

export type TreePriority = 'low' | 'medium' | 'high';
export interface TreeProject {
  // tis_id, ids of species and work types: numbers, they are compared by type
  tis_id: number;
  tis_client_id: number;
  tis_name: string;
  tis_address: string;
  tis_city: string;
  tis_state: string;
  tis_zip: string;
  tis_country: string;
  tis_lat: number;
  tis_lng: number; // 0 = none
  tis_overlay_path: string; // "/" + path, "" when none
  points: Tree[];
}
export interface Tree {
  ti_id: number;
  ti_tis_id: number;
  ti_client_id: number;
  ti_tree_number: string;
  ti_lat: number;
  ti_lng: number;
  ti_tree_type: number; // species, 0 = none
  ti_tree_priority: TreePriority;
  ti_size: string;
  ti_remark: string;
  ti_cost: number;
  ti_stump_cost: number;
  ti_file: Url | '';
  ti_files: Url[]; // first photo; all photos
  tree_type: TreeSpecies | null;
  work_types: { tiwt_work_type_id: number }[];
}
export interface TreeSpecies {
  trees_id: number;
  trees_name_eng: string;
  trees_name_lat: string;
  trees_color: string;
}
export interface TreeWorkType {
  ip_id: number;
  ip_name: string;
  ip_name_short: string;
}

// ── Tasks, notes, chat ──

export interface Task {
  // in client records, /tasks/fetch, /leads/agenda, /leads/get: one flat record
  task_id: number;
  task_status: 'new' | 'cancelled' | 'done';
  task_category: number;
  category_id: number;
  category_name: string;
  category_color: string; // 0 = busy block
  task_desc: string;
  task_add_info: string;
  task_date: Day;
  task_date_clear: Day;
  task_start: Clock;
  task_end: Clock;
  task_start_date: DateTime;
  task_end_date: DateTime;
  task_date_created: DateTime;
  task_address: string;
  task_city: string;
  task_state: string;
  task_zip: string;
  task_latitude: number;
  task_longitude: number;
  task_assigned_user: number;
  ass_id: number;
  ass_firstname: string;
  ass_lastname: string;
  ass_email: string;
  ass_color: string;
  user_email: string;
  emp_phone: string; // the assignee's
  firstname: string;
  lastname: string; // who made it
  client_id: number | '';
  cc_client_id: number | '';
  client_name: string;
  client_type: 0 | 1 | 2 | 3 | '';
  cc_name: string;
  cc_email: string;
  cc_phone: string;
  client_contact: Contact | null;
  task_lead_id: number | '';
  lead: Lead | null;
  lead_priority: Priority | '';
  lead_call: 0 | 1 | 2 | '';
  lead_address: string;
  lead_city: string;
  lead_state: string;
  lead_zip: string;
  latitude: number;
  longitude: number; // the lead's, else the task's
  lead_status_estimated: Flag;
  estimate_id: number | '';
  estimate: { estimate_id: number } | null;
  est_status_declined: TextFlag;
}

export interface Note {
  id: number;
  client_id: number;
  lead_id: number | null;
  causer_id: number;
  user: Person | null; // null: written by the system
  log_name: 'info' | 'attachment' | 'system' | 'email' | 'client_info';
  subject_type: '' | 'Lead' | 'Estimate' | 'Workorder' | 'Invoice';
  subject_id: number | null;
  subject: { invoice_no: string } | null;
  description: Html;
  create_at_origin: DateTime;
  created_at_timestamp: string; // the second one ISO with offset
  is_top: Flag;
  files: FileRow[];
}
export interface CallNote {
  call_id: number;
  call_client_id: number;
  call_user_id: number;
  call_text: string;
  call_type: 'in' | 'out';
  call_date: DateTime;
  call_from: string;
  call_to: string;
  call_voice: Url | '';
  call_duration: number;
  emailid: string;
  full_name: string;
  user: Person;
}
export interface SmsNote {
  sms_id: number;
  sms_client_id: number;
  sms_user_id: number;
  sms_body: string;
  sms_status: string;
  sms_date: DateTime;
  sms_number: string;
}

export interface ChatMessage {
  id: number;
  from: number;
  to: number;
  message: string;
  type: string;
  sent: DateTime;
} // type "text" or a file kind

export interface Card {
  card_id: number;
  card_type: string;
  card_species: 'DEBIT' | 'CREDIT';
  expiry_month: string;
  expiry_year: string;
  name: string;
  number: string;
} // number: last four digits only
