import type { Flag } from '../../../../server/core/records';
import type { ScheduleEvent, Team } from '../../../../server/workorders/records';
import { SCHEDULE_STEP } from '../configuration.model';
import type { ClientModel } from './client.model';
import { CrewModel, getFormattedCrew } from './crew.model';
import { EquipmentModel, getFormattedEquipment } from './equipment.model';
import { getFormattedMember, MemberModel } from './member.model';
import type { Formatters } from './formatters.service';
import type { LeadModel } from './lead.model';
import {
  isFalsy,
  isFlagSet,
  toArray,
  Raw,
  Renamed,
  renameFields,
  renameFilledFields,
  toMinute,
  omitBy,
} from './raw';
import type { ServiceModel } from './service.model';
import type { WorkorderModel } from './workorder.model';

const eventNames = {
  _id: 'id',
  unixStart: 'event_start',
  unixEnd: 'event_end',
  timeIntervalString: 'event_time_interval_string',
  price: 'event_price',
  estimatedAmount: 'team_estimated_amount',
  estimatedHours: 'team_estimated_hours',
  totalMhr: 'total_mhr',
  totalMh: 'total_mh',
  servicesId: 'event_services',
  crewNames: 'event_crew',
  equipmentNames: 'event_equipment',
  color: 'color',
  state: 'event_state',
  note: 'event_note',
  report: 'event_report',
  reportConfirmed: 'event_confirmed',
  complain: 'event_complain',
  damage: 'event_damage',
  expenses: 'event_expenses',
  totalExpenses: 'event_total_expenses',
} as const;

/** An event of the schedule. Some replies add the team's estimated figures to it. */
type EventReply = ScheduleEvent & Pick<Team, 'team_estimated_amount' | 'team_estimated_hours'>;

/** A block of a crew's day in the schedule. Fields that are empty, zero or false are left out. */
export interface ScheduleEventModel extends Renamed<Raw<EventReply>, typeof eventNames> {
  workorderId?: number;
  teamId?: number;
  /** Start of the block as "YYYY-MM-DD HH:mm", in the company's zone. */
  startDate?: string;
  endDate?: string;
  /** Length of the block in steps of the schedule. */
  blocks?: number;
  scheduleEventService?: ServiceModel[];
  client?: Partial<ClientModel>;
  workorder?: Pick<WorkorderModel, '_id'> &
    Partial<Omit<WorkorderModel, 'lead'>> & { lead?: Partial<LeadModel> };
  /** Whether the block was scheduled without network: the server doesn't have it yet, so nobody can open or move it. */
  isWaiting?: boolean;
}

const teamNames = {
  _id: 'team_id',
  crewId: 'team_crew_id',
  leaderId: 'team_leader_user_id',
  color: 'team_color',
  date: 'team_date',
  dateStart: 'team_date_start',
  dateEnd: 'team_date_end',
  amountMoneyFormat: 'team_amount_money_format',
  estimatedAmount: 'team_estimated_amount',
  estimatedHours: 'team_estimated_hours',
  manHours: 'team_man_hours',
  expenses: 'team_expenses',
  totalExpenses: 'team_total_expenses',
  bonuses: 'bonuses',
  damage: 'team_damage',
  note: 'team_note',
  hiddenNote: 'team_hidden_note',
} as const;

/** A crew on one day of the schedule. Fields that are empty or false are left out, numbers stay. */
export interface TeamModel extends Renamed<Team, typeof teamNames> {
  amount: number;
  crew?: CrewModel;
  leader?: MemberModel;
  isClosed?: boolean;
  /** Whether the team is locked: 1 while nobody may change it. */
  team_closed: Flag;
  total: number;
  blockTime: object;
  tools: TeamTool[];
  events: ScheduleEventModel[];
  equipments?: EquipmentModel[];
  members?: MemberModel[];
  items?: TeamItem[];
}

const toolNames = { _id: 'eq_id', name: 'eq_name' } as const;

export type TeamTool = Renamed<Team['tools'][number], typeof toolNames>;

/** A member or a piece of equipment of a team, which shows both in one order. */
export interface TeamItem {
  _id: number;
  name?: string;
  type?: 'user' | 'equipment' | null;
  /** Id of the user who drives this vehicle. */
  driverId?: number;
}

export function getFormattedEvent(raw: Raw<EventReply>, models: Formatters): ScheduleEventModel {
  const event: ScheduleEventModel = {
    ...getEventWithoutProject(raw),
    scheduleEventService: raw.schedule_event_service?.map((line) =>
      models.getFormattedService(line),
    ),
    client: models.getFormattedClient(raw.client),
    workorder: models.getFormattedWorkorder(raw.workorder),
  };
  return omitBy(event, isFalsy);
}

/** Converts an event without its client, work order and lines, which are most of the data. */
export function getEventWithoutProject(raw: Raw<EventReply>): ScheduleEventModel {
  const startDate = toMinute(raw.event_date_time);
  const endDate = toMinute(raw.event_end_date_time);
  const others: ScheduleEventModel = {
    workorderId: raw.event_workorder_id || raw.event_wo_id || undefined,
    teamId: Number(raw.event_team_id),
    startDate,
    endDate,
    blocks: _getBlocksCount(startDate, endDate),
  };
  return { ...renameFilledFields(raw, eventNames), ...omitBy(others, isFalsy) };
}

export function getFormattedTeam(raw: Raw<Team>, models: Formatters): TeamModel {
  const team: TeamModel = {
    ...renameFields(raw, teamNames),
    amount: Number(raw.team_amount),
    crew: raw.crew ? getFormattedCrew(raw.crew) : undefined,
    leader: models.getFormattedMember(raw.team_leader),
    isClosed: isFlagSet(raw.team_closed),
    team_closed: isFlagSet(raw.team_closed) ? 1 : 0,
    total: 0,
    blockTime: {},
    tools: toArray(raw.tools).map(getFormattedTool),
    events: toArray(raw.events).map((event) => getFormattedEvent(event, models)),
    equipments: raw.schedule_teams_equipments?.map(getFormattedEquipment),
    members: raw.members?.map(getFormattedMember),
    items: raw.items?.map(getFormattedItem),
  };
  return omitBy(team, (value) => typeof value !== 'number' && isFalsy(value));
}

export function getFormattedTool(raw: Raw<Team['tools'][number]>): TeamTool {
  return renameFields(raw, toolNames);
}

export function getFormattedItem(raw: Raw<Team['items'][number]>): TeamItem {
  return {
    _id: Number(raw.id),
    driverId: Number(raw.driver_id) || undefined,
    name: raw.name?.replaceAll("'  '", ''), // stands for a nickname that isn't there
    type: raw.type,
  };
}

const STEPS_OF_DAY = (24 * 60) / SCHEDULE_STEP;

/** Counts the schedule's steps from one time of day to another. */
export function _getBlocksCount(start = '', end = ''): number {
  const [from, to] = [start, end].map((time) => {
    const [hours, minutes] = time.split(' ')[1]?.split(':') ?? [];
    return Math.floor((Number(hours) * 60 + Number(minutes)) / SCHEDULE_STEP);
  });
  return to < from ? to + STEPS_OF_DAY - from : to - from; // until midnight
}
