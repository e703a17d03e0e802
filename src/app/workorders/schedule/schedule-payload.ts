import type { ScheduleEventModel, TeamModel } from '../../signin/models/schedule.model';

/** What is booked for a team; a new event has no id yet. */
export interface NewEvent {
  teamId: number;
  startDate: string;
  endDate: string;
  servicesId: number[];
  workorder: { _id: number };
}

/** A team without `_id` is a new one, for `date`. */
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

/** An event whose work order was deleted names none. */
export const eventPayload = (event: ScheduleEventModel, date: string) => ({
  services: event.servicesId ?? [],
  date,
  id: event._id,
  team_id: event.teamId,
  start_date: event.startDate,
  end_date: event.endDate,
  wo_id: event.workorder?._id ?? event.workorderId,
});

export function teamPayload(team: EditedTeam, date: string) {
  const { _id, items = [], tools = [] } = team;
  // people and machines are counted together
  const weighted = items.map((item, weight) => ({ ...item, weight }));
  const people = weighted.filter(({ type }) => type === 'user');
  const machines = weighted.filter(({ type }) => type === 'equipment');
  const ids = (list: Pick<EditedTeam, '_id'>[]) => list.map(({ _id: id }) => id);
  return {
    team_id: _id,
    team_date: _id ? undefined : date,
    team_date_start: (_id && team.dateStart) || date,
    team_date_end: (_id && team.dateEnd) || date,
    team_crew_id: team.crewId,
    team_leader_user_id: team.leaderId ?? 0,
    team_color: team.color,
    team_members: ids(people),
    team_members_assoc: people.map(({ _id: user_id, weight }) => ({ user_id, weight })),
    team_tools: ids(tools),
    team_note: team.note ?? '',
    team_hidden_note: team.hiddenNote ?? '',
    team_items: ids(machines),
    team_items_assoc: machines.map(({ _id: equipment_id, driverId, weight }) => ({
      equipment_id,
      equipment_driver_id: driverId,
      weight,
    })),
  };
}
