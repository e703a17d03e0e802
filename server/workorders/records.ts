/**
 * Types of work orders, schedule events and teams in the server's replies. This file contains only types: see
 * core/records.ts.
 */
import type { Client } from '../clients/records.ts';
import type {
  Clock,
  DateTime,
  Day,
  Flag,
  Html,
  JsonText,
  Path,
  TextFlag,
  Url,
} from '../core/records.ts';
import type { Estimate, Line } from '../estimates/records.ts';
import type { JobReport, JobState } from '../fieldwork/records.ts';
import type { Crew } from '../company/records.ts';
import type { Person } from '../signin/records.ts';

/**
 * Within an event, eventRow adds the estimate and its lead to this.
 */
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
  /**
   * Within an event its estimates_service is empty; the booked lines are in schedule_event_service
   * of the event.
   */
  estimate?: Estimate;
}
/**
 * An event as seen from its work order. It is shorter than ScheduleEvent and names the team's
 * people and machines, but not its tools.
 */
export interface WorkorderSchedule {
  id: number;
  event_date_time: DateTime;
  event_end_date_time: DateTime;
  event_price: number;
  team: {
    team_id: number;
    /**
     * In the order of the team's items. A user for whom personRow returns nothing is left out.
     */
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

/**
 * Built by eventRow. Price, hours and the names of crews and equipment are worked out from the
 * booked lines for each reply; they aren't stored with the event.
 */
export interface ScheduleEvent {
  /**
   * If the id is taken, addEvent counts up until it finds a free one, so events made in the same
   * millisecond still differ.
   */
  id: number; // 13 digits: the time of its making in ms
  event_team_id: number;
  /**
   * 0 once the work order is deleted; event_wo_id always holds the same number.
   */
  event_workorder_id: number;
  event_wo_id: number;
  event_date_time: DateTime;
  event_end_date_time: DateTime;
  event_start: number;
  event_end: number; // also in seconds since 1970
  /**
   * Hours and minutes of both ends, such as "07:30 - 09:15".
   */
  event_time_interval_string: string;
  event_price: number;
  total_mhr: number;
  total_mh: number; // man-hours; hours
  /**
   * As booked: the id of a bundle stands for all lines in it.
   */
  event_services: number[]; // line ids
  event_crew: string;
  event_equipment: string;
  /**
   * The color of the crew type, which can differ from the team_color of the team.
   */
  color: string;
  event_state: JobState;
  event_note: string;
  event_report: JobReport | null;
  /**
   * Taken from the report, and 0 as long as there is none.
   */
  event_confirmed: Flag;
  event_complain: string;
  event_damage: string;
  event_expenses: number;
  event_total_expenses: number;
  schedule_event_service: Line[];
  /**
   * Found through the work order's lead, so it is null whenever workorder is null.
   */
  client: Client | null;
  workorder: Workorder | null; // null once the work order is deleted
}

/**
 * A team as it is on one day: events, team_amount and expenses belong to the day that teamRow is
 * given, while people, equipment and notes hold for all days of the team.
 */
export interface Team {
  team_id: number;
  team_crew_id: number;
  crew: Crew;
  /**
   * Null when team_leader_user_id is 0.
   */
  team_leader: Member | null;
  team_leader_user_id: number;
  team_color: string;
  /**
   * The same day as team_date_start.
   */
  team_date: Day;
  team_date_start: Day;
  team_date_end: Day;
  /**
   * A stored number, unlike team_estimated_hours, which is worked out from the number of members
   * and the company's hours.
   */
  team_man_hours: number;
  team_amount: number;
  team_amount_money_format: string;
  team_estimated_amount: number;
  team_estimated_hours: number;
  /**
   * Lunch and extra costs of the day. team_total_expenses holds the same sum.
   */
  team_expenses: number;
  team_total_expenses: number;
  bonuses: number;
  team_damage: number;
  team_note: Html;
  team_hidden_note: Html;
  /**
   * Tells whether the team is locked; checkUnlocked refuses such a team with a 409.
   */
  team_closed: TextFlag;
  members: Member[];
  schedule_teams_equipments: EquipmentItem[];
  tools: { eq_id: number; eq_name: string }[];
  /**
   * driver_id is 0 for a person, and the id of a user for equipment that has a driver.
   */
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
  /**
   * Set for the members of a Team. `weight` is the place among all items, equipment included, so
   * weights can have gaps.
   */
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
  /**
   * "" means that the day isn't known.
   */
  emp_birthday: Day | '';
  emp_sex: string;
  emp_sin: string;
  emp_position: string;
  emp_type: string;
  /**
   * "past" for an inactive user, otherwise "current".
   */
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
  /**
   * Place of the group in the list in equipment.ts, counted from 1.
   */
  group_id: number;
  group: {
    group_id: number;
    group_name: string;
    group_prefix: string;
    group_color: string;
    group_url: string;
    group_created_at: DateTime;
  };
  /**
   * Set for the equipment of a Team; the driver is given by user id.
   */
  pivot?: { equipment_id: number; equipment_team_id: number; equipment_driver_id: number };
}
