import type { EquipmentItem, Team } from '../../../../../server/workorders/records';
import type { Read } from '../../../offline/merge/shared-record';
import { toArray } from '../../../signin/models/raw';

interface DayNow {
  teams: Team[];
  free_items?: EquipmentItem[];
}

/** A day of the schedule as the server has it now. */
export async function readDay(day: unknown, read: Read): Promise<DayNow> {
  const { teams, ...others } = await read<DayNow>(`/schedule/teams/get/${day}`);
  return { ...others, teams: toArray(teams) };
}

/** By its kind and its leader, as the schedule names it. */
export const crewName = ({ crew, team_leader: leader }: Team): string =>
  [crew?.crew_name, leader?.full_name].filter(Boolean).join(', ');
