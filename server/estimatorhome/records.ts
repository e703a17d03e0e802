/** Types of tasks in the server's replies. This file contains only types: see core/records.ts. */
import type { Contact } from '../clients/records.ts';
import type { Clock, DateTime, Day, Flag, TextFlag } from '../core/records.ts';
import type { Lead, Priority } from '../leads/records.ts';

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

/** What an estimator has quoted in a period. */
export interface Figures {
  count: number;
  revenue: number;
  revenue_confirmed: number;
  confirmation_rate: number; // whole percent
}
export interface TodaysEstimate {
  estimate_id: number;
  estimate_no: string; // "20004-E": it begins with the lead's id
  client: string;
  sum_for_services: number;
  status: number;
}
export interface SalesFigures {
  today: Figures & { estimates: TodaysEstimate[] };
  this_week: Figures;
  last_week: Figures;
  this_month: Figures;
  last_month: Figures;
}

export interface SearchResult {
  item_module_name: 'clients' | 'leads' | 'estimates' | 'workorders' | 'invoices';
  item_id: number;
  item_no: string; // begins with the lead's id; a client's is its own
  item_name: string; // the client's
  item_title: string;
  item_cc_name: string;
  item_phone: string;
  item_email: string;
  item_address: string;
  item_add_info: string;
  item_status: string;
  item_date_created_timestamp: number; // seconds
  item_date_created: DateTime;
}
