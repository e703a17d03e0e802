/** Crews, their members and their events in the form in which replies contain them. */
import { clientRow } from '../clients/clients.rows.ts';
import { clients } from '../clients/tables.ts';
import { instantOf } from '../core/clock.ts';
import { flag, type Reader, textFlag } from '../core/domain.ts';
import type { Day } from '../core/records.ts';
import type { Store } from '../core/store.ts';
import { estimateRow } from '../estimates/estimates.rows.ts';
import { singleLines, someLines } from '../estimates/lines.rows.ts';
import type { Line } from '../estimates/records.ts';
import { sumOf } from '../estimates/sums.ts';
import { estimates, type StoredLine } from '../estimates/tables.ts';
import { expenses } from '../fieldwork/tables.ts';
import { leadRow } from '../leads/leads.rows.ts';
import { leads } from '../leads/tables.ts';
import { crewRow, crewTypes, transport } from '../company/catalogue.ts';
import { company, moneyText } from '../company/company.ts';
import { personRow, type User, userRow, users } from '../signin/users.ts';
import { equipment, equipmentRow } from './equipment.ts';
import type { EquipmentItem, Member, ScheduleEvent, Team, WorkorderSchedule } from './records.ts';
import { events, type StoredEvent, type StoredTeam, teams, workorders } from './tables.ts';
import { workorderRow } from './workorders.rows.ts';

/**
 * Start has the form "YYYY-MM-DD hh:mm:ss", so its first ten characters are the day. An event
 * belongs to the day on which it starts, whatever its end.
 */
export const dayOfEvent = ({ start }: Pick<StoredEvent, 'start'>): Day => start.slice(0, 10);

/** Ids of the users in a team. */
export const membersOf = ({ items }: Pick<StoredTeam, 'items'>): number[] =>
  items.filter(({ type }) => type === 'user').map(({ id }) => id);

/** The events of a team, sorted by start. */
export const eventsOf = (store: Store, team: number, day?: Day): StoredEvent[] =>
  store
    .list(events, { team })
    .filter((event) => !day || dayOfEvent(event) === day)
    .sort((one, other) => one.start.localeCompare(other.start));

/** Returns whether an event with these lines includes a line. A bundle includes its own lines. */
const covers =
  (booked: number[]) =>
  (line: number, bundle: number | null): boolean =>
    booked.includes(line) || (!!bundle && booked.includes(bundle));

/** The lines that are done at an event, without the bundles that contain them. */
export function workOf(store: Store, event: StoredEvent): StoredLine[] {
  // An event whose work order is deleted has null here. Both fallbacks to 0 then lead to an
  // estimate without lines, so the event has no work instead of failing.
  const { estimate = 0 } = store.get(workorders, event.workorder ?? 0) ?? {};
  const isCovered = covers(event.lines);
  return singleLines(store, estimate).filter(({ id, bundle }) => isCovered(id, bundle));
}

/** The lines of an event for a reply, within their bundles. `all` are the lines of the estimate. */
export function workRows(event: StoredEvent, all: Line[]): Line[] {
  // The same test as in workOf, with service_parent_id in the role of the bundle, so that the
  // lines shown and the lines summed up agree.
  const isCovered = covers(event.lines);
  return someLines(all, (line) => isCovered(line.id, line.service_parent_id));
}

/**
 * Worked out from the lines as they are now, so a later change of a line's price also changes the
 * price of past events.
 */
const priceOfEvent = (store: Store, event: StoredEvent): number =>
  sumOf(workOf(store, event).map(({ price }) => price));

/**
 * Drops missing names, then repeated ones, and keeps the order of first appearance: A, undefined,
 * B, A becomes "A, B".
 */
const joined = (names: (string | undefined)[]) =>
  [...new Set(names.filter((name) => !!name))].join(', ');

/** An event for a reply, with its client and its work order, which contains estimate and lead. */
export function eventRow(reader: Reader, event: StoredEvent): ScheduleEvent {
  const { store } = reader;
  const { id, team, start, end, report } = event;
  // Each of the next steps needs the one before: work order, estimate, lead and, further down,
  // client. When the work order is gone, `&&` hands undefined on, and the reply gets null for
  // client and work order. While it exists, its estimate and lead are expected to exist too.
  const workorder = store.get(workorders, event.workorder ?? 0);
  const estimate = workorder && store.need(estimates, workorder.estimate);
  const lead = estimate && store.need(leads, estimate.lead);
  // Built once and used for the event's lines, for workorderRow and for the nested estimate, whose
  // own list of lines is emptied below.
  const row = estimate && estimateRow(reader, estimate);
  // Single lines only: adding the price of a bundle to the prices of its lines would count the
  // work twice.
  const work = workOf(store, event);
  // The team is needed even when the work order is deleted, because the color comes from its crew
  // type.
  const crew = store.need(crewTypes, store.need(teams, team).crew);
  // instantOf returns milliseconds, while event_start and event_end are in seconds. Characters 11
  // to 15 of a time are hours and minutes, so "2024-05-06 07:30:00" gives "07:30".
  return {
    id,
    event_team_id: team,
    event_workorder_id: workorder?.id ?? 0,
    event_wo_id: workorder?.id ?? 0,
    event_date_time: start,
    event_end_date_time: end,
    event_start: instantOf(start) / 1000,
    event_end: instantOf(end) / 1000,
    event_time_interval_string: [start, end].map((time) => time.slice(11, 16)).join(' - '),
    event_price: sumOf(work.map(({ price }) => price)),
    total_mhr: sumOf(work.map(({ kept }) => kept.manHrs)),
    total_mh: sumOf(work.map(({ kept }) => kept.service_time + kept.service_travel_time)),
    event_services: event.lines,
    event_crew: joined(
      work.flatMap((line) => line.crews.map((type) => store.get(crewTypes, type)?.crew_name)),
    ),
    event_equipment: joined(
      work.flatMap((line) =>
        line.equipment.map(({ vehicle }) => store.get(transport, vehicle ?? 0)?.vehicle_name),
      ),
    ),
    color: crew.crew_color,
    event_state: event.state,
    event_note: event.note,
    event_report: report,
    event_confirmed: report?.ev_report_confirmed ?? 0,
    event_complain: '',
    event_damage: '',
    event_expenses: 0,
    event_total_expenses: 0,
    schedule_event_service: workRows(event, row?.estimates_service ?? []),
    client: lead ? clientRow(store, store.need(clients, lead.client)) : null,
    workorder:
      workorder && row
        ? {
            ...workorderRow(store, workorder, row),
            estimate: { ...row, estimates_service: [], lead: leadRow(reader, lead!) },
          }
        : null,
  };
}

/** The events of a work order, sorted by start. */
export const workorderSchedules = (reader: Reader, workorder: number): WorkorderSchedule[] =>
  reader.store
    .list(events, { workorder })
    .sort((one, other) => one.start.localeCompare(other.start))
    .map((event) => {
      // The items mix people and machines. Each flatMap below returns [] for the other kind, which
      // filters and converts in one pass and keeps the order.
      const { id, items } = reader.store.need(teams, event.team);
      return {
        id: event.id,
        event_date_time: event.start,
        event_end_date_time: event.end,
        event_price: priceOfEvent(reader.store, event),
        team: {
          team_id: id,
          schedule_teams_members_user: items.flatMap((item) =>
            item.type === 'user' ? (personRow(reader, item.id) ?? []) : [],
          ),
          schedule_teams_equipments: items.flatMap((item) =>
            item.type === 'equipment' ? machineName(reader.store, item.id) : [],
          ),
        },
      };
    });

/**
 * Serves for tools as well, since they are rows of the same table.
 */
function machineName(store: Store, id: number): Pick<EquipmentItem, 'eq_id' | 'eq_name'> {
  return { eq_id: id, eq_name: store.need(equipment, id).name };
}

/** A team member for a reply. Personnel data is empty, as this server doesn't store it. */
export function memberRow({ web }: Reader, user: User): Member {
  const { id, firstname, lastname, full_name, initials, color, picture } = userRow(user, web);
  // No date of joining is stored, so this fixed time fills added_on and emp_updated_on.
  const added = '2023-04-03 09:00:00';
  // Some stored values fill several fields: the email is also the user name, and `inactive`
  // decides both active_status and emp_status. A new use of such a value has to keep these in
  // step.
  return {
    id,
    firstname,
    lastname,
    full_name,
    initials,
    color,
    picture,
    personal_email: user.email,
    emailid: user.email,
    rate: 0,
    active_status: user.inactive ? 'no' : 'yes',
    added_on: added,
    during: '',
    duty: '',
    is_appointment: 0,
    is_payroll_user: '1',
    is_require_payment_details: 0,
    is_tracked: textFlag(!!user.permissions.GPS),
    system_user: 0,
    last_login: null,
    last_online: null,
    employee: {
      employee_id: id,
      added_on: added,
      deductions_amount: 0,
      deductions_desc: '',
      deductions_state: '',
      emp_user_id: id,
      emp_name: full_name,
      emp_username: user.email,
      emp_email: user.email,
      emp_phone: user.phone,
      emp_address1: '',
      emp_address2: '',
      emp_city: '',
      emp_state: '',
      emp_birthday: '',
      emp_sex: '',
      emp_sin: '',
      emp_position: '',
      emp_type: 'employee',
      emp_status: user.inactive ? 'past' : 'current',
      emp_date_hire: '',
      emp_date_fired: '',
      emp_updated_on: added,
      emp_hourly_rate: 0,
      emp_yearly_rate: 0,
      emp_pay_frequency: '',
      emp_message_on_account: '',
      emp_no_dayoff: 0,
      emp_start_time: user.startTime,
      emp_check_work_time: flag(user.checkWorkTime),
      emp_autologout: 0,
      emp_autologout_hrs: 0,
      emp_climber: 0,
      emp_driver: 0,
      emp_ground: 0,
      emp_technique: 0,
      emp_feild_worker: textFlag(user.fieldworker),
      emp_field_estimator: textFlag(user.estimator),
    },
  };
}

/** What a team could earn on a day, and the amount that is booked. */
export function teamFigures(store: Store, team: StoredTeam, day: Day) {
  // Both are hours of the day, so their difference is the length of a working day in hours.
  const { crew_schedule_start: opens, crew_schedule_end: closes } = company(store);
  // Only people count, not machines. Two members and a day from 7 to 17 give 2 * 10 = 20 hours; at
  // a crew rate of 60 the team could earn 1200.
  const hours = membersOf(team).length * (closes - opens);
  // Only team_amount depends on `day`. The estimated figures are those of a single day, even if
  // the team is out for several.
  return {
    team_amount: sumOf(eventsOf(store, team.id, day).map((event) => priceOfEvent(store, event))),
    team_estimated_amount: sumOf([hours * store.need(crewTypes, team.crew).crew_rate]),
    team_estimated_hours: hours,
  };
}

/** A team for a reply, with its events on this day. */
export function teamRow(reader: Reader, team: StoredTeam, day: Day): Team {
  const { store } = reader;
  const { id, crew, items, firstDay, lastDay } = team;
  // Expects the user to exist, whereas workorderSchedules leaves out a person whom it can't find.
  const member = (user: number) => memberRow(reader, store.need(users, user));
  const figures = teamFigures(store, team, day);
  // Adds up all expense rows of the team on exactly this day: rows with 40 and 15, and with 10 and
  // 0, give 65.
  const spent = sumOf(
    store.list(expenses, { team: id, date: day }).flatMap(({ lunch, extra }) => [lunch, extra]),
  );
  // members, schedule_teams_equipments and items are three views of the same stored list. For a
  // person, a machine and another person, the members get the weights 0 and 2, so their places in
  // the mixed list aren't lost. Tools are stored apart and have no place in it.
  return {
    team_id: id,
    team_crew_id: crew,
    crew: crewRow(store.need(crewTypes, crew)),
    team_leader: team.leader ? member(team.leader) : null,
    team_leader_user_id: team.leader,
    team_color: team.color,
    team_date: firstDay,
    team_date_start: firstDay,
    team_date_end: lastDay,
    team_man_hours: team.manHours,
    ...figures,
    team_amount_money_format: moneyText(company(store), figures.team_amount),
    team_expenses: spent,
    team_total_expenses: spent,
    bonuses: 0,
    team_damage: 0,
    team_note: team.note,
    team_hidden_note: team.hiddenNote,
    team_closed: textFlag(team.locked),
    members: items.flatMap((item, weight) =>
      item.type === 'user'
        ? { ...member(item.id), pivot: { employee_team_id: id, user_id: item.id, weight } }
        : [],
    ),
    schedule_teams_equipments: items.flatMap((item) =>
      item.type === 'equipment'
        ? {
            ...equipmentRow(store.need(equipment, item.id)),
            pivot: {
              equipment_id: item.id,
              equipment_team_id: id,
              equipment_driver_id: item.driver,
            },
          }
        : [],
    ),
    tools: team.tools.map((tool) => machineName(store, tool)),
    items: items.map((item) =>
      item.type === 'user'
        ? { id: item.id, type: item.type, name: member(item.id).full_name, driver_id: 0 }
        : {
            id: item.id,
            type: item.type,
            name: store.need(equipment, item.id).name,
            driver_id: item.driver,
          },
    ),
    events: eventsOf(store, id, day).map((event) => eventRow(reader, event)),
  };
}
