import { newTemporaryId } from '../../core/records';
import type { ScheduleEventModel, TeamItem, TeamModel } from '../../company/models/schedule.model';

/** An event to be booked for a team, which has no id yet. */
export interface NewEvent {
  teamId: number;
  startDate: string;
  endDate: string;
  servicesId: number[];
  workorder: NonNullable<ScheduleEventModel['workorder']>;
}

/** Changed fields of a team. Without `_id` it is a new team. */
export type EditedTeam = Partial<TeamModel>;

export function newEventPayload(event: NewEvent, date: string) {
  const { teamId, startDate, endDate, servicesId, workorder } = event;
  return {
    services: servicesId.map((id) => ({ workorder_id: workorder._id, estimate_service_id: id })),
    text: 'New event',
    details: 'New event',
    date,
    team_id: teamId,
    start_date: startDate,
    end_date: endDate,
    wo_id: workorder._id,
  };
}

export type Booking = ReturnType<typeof newEventPayload>;

/** A booking with its lines as an event has them. */
export const eventOf = ({ team_id, start_date, end_date, services }: Booking) => ({
  ...{ team_id, start_date, end_date },
  services: services.map((line) => Number(line.estimate_service_id)),
});

/** Converts a queued booking to an event that the schedule can show. */
export const bookedEvent = (
  { team_id, start_date, end_date, services }: Booking,
  workorder: ScheduleEventModel['workorder'],
): ScheduleEventModel => ({
  _id: -newTemporaryId(),
  teamId: team_id,
  startDate: start_date,
  endDate: end_date,
  servicesId: services.map(({ estimate_service_id }) => estimate_service_id),
  workorder,
  client: workorder?.client,
  isWaiting: true,
});

/** The fields of a team that say whether it is locked. */
export const lockOf = (isClosed: boolean) => ({ isClosed, team_closed: isClosed ? 1 : 0 }) as const;

export function teamPayload(team: EditedTeam, date: string) {
  const { _id, items = [], tools = [] } = team;
  return {
    team_id: _id,
    team_date: _id ? undefined : date,
    team_date_start: (_id && team.dateStart) || date,
    team_date_end: (_id && team.dateEnd) || date,
    team_crew_id: team.crewId,
    team_leader_user_id: team.leaderId ?? 0,
    team_color: team.color,
    team_tools: tools.map(({ _id: id }) => id),
    team_note: team.note ?? '',
    team_hidden_note: team.hiddenNote ?? '',
    ...itemsPayload(items),
  };
}

/** Converts a team's members and machines to the server's lists. Their order is counted together. */
export function itemsPayload(items: TeamItem[]) {
  const weighted = items.map((item, weight) => ({ ...item, weight }));
  const people = weighted.filter(({ type }) => type === 'user');
  const machines = weighted.filter(({ type }) => type === 'equipment');
  return {
    team_members: people.map(({ _id }) => _id),
    team_members_assoc: people.map(({ _id: user_id, weight }) => ({ user_id, weight })),
    team_items: machines.map(({ _id }) => _id),
    team_items_assoc: machines.map(({ _id: equipment_id, driverId, weight }) => ({
      equipment_id,
      equipment_driver_id: driverId,
      weight,
    })),
  };
}

export interface TeamNotesBody {
  team_id?: number | null;
  team_note: string;
  hidden_team_note: string;
}

/** Shows the user's notes in their team. A locked team shows those that it has, as nobody can change them. */
export const withNotes =
  ({ team_id, team_note: note, hidden_team_note: hiddenNote }: TeamNotesBody) =>
  ({ _id, isClosed }: TeamModel): EditedTeam | undefined =>
    _id === team_id && !isClosed ? { note, hiddenNote } : undefined;

/** What the user has seen of a team that they delete, to compare with the server's. */
export const seenTeam = ({ items = [], note, hiddenNote }: EditedTeam, date: string) => ({
  date,
  crew: { items: items.map(({ type, _id }) => `${type} ${_id}`).sort(), note, hiddenNote },
});
