/**
 * Types of jobs, the crew's day and working times in the server's replies. This file contains only types: see
 * core/records.ts.
 */
import type { Contact } from '../clients/records.ts';
import type { Clock, DateTime, Day, Flag, Html, Path, Url } from '../core/records.ts';
import type { Line } from '../estimates/records.ts';
import type { Tag } from '../company/records.ts';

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
/** The address of the form service, the user's token for it, and their forms. */
export interface FormServiceConfig {
  projectUrl: Url;
  token: string;
  forms: Partial<Record<'clock' | 'app' | 'estimate' | 'general', FormDescriptor[]>>;
  /** Named values that are added to the `properties` of every form definition. */
  formProperties: Record<string, string>;
}
/** A form as its author has created it on the form service. */
export interface FormDefinition {
  _id: string;
  title: string;
  name: string;
  path: string;
  type: 'form';
  display: 'form' | 'pdf';
  components: FormComponent[];
  properties: Record<string, unknown>;
  settings?: { pdf?: { src?: Url } };
}
export interface FormComponent {
  type: string;
  key: string;
  label?: string;
  input?: boolean;
  defaultValue?: unknown;
  validate?: { required?: boolean; custom?: string };
  components?: FormComponent[];
  columns?: { components: FormComponent[] }[];
  [setting: string]: unknown;
}
/** A form that a user has filled. */
export interface FormSubmission {
  _id: string;
  form: string;
  data: Record<string, unknown>;
  created: string;
  modified: string;
}
/** Why the form service has refused a submission. */
export interface FormError {
  message?: string;
  details?: {
    message: string;
    path: (string | number)[];
    context?: { label?: string; key?: string };
  }[];
}
export interface FormRef {
  form_id: string;
  submission_id: string;
}

/** Scheduled, on the way, in progress, finished. The order counts: see `src/app/fieldwork/job.model.ts`. */
export type JobState = 0 | 1 | 2 | 3;

export interface AgendaEntry {
  // a job: one schedule event as its crew sees it
  id: number;
  index: number;
  event_state: JobState;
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

/** A job at which an incident may have happened, of any crew. */
export interface IncidentJob {
  id: number;
  workorder_no: string;
  lead_address: string;
  lead_city: string;
}
export interface RepairType {
  repair_type_id: number;
  repair_type_name: string;
}

/** A place that every crew sees on its map. */
export interface StaticObject {
  object_name: string;
  object_street: string;
  object_city: string;
  object_latitude: number;
  object_longitude: number;
  object_color: string; // "#rrggbb"
  object_desc: string;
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

/** Reply to clocking in (the first two fields) or out (the others). */
export interface TimerReply {
  login_time?: Clock;
  new_rec_id?: number;
  logout_time?: Clock;
  today_tracked_seconds?: number;
}
