import type { EquipmentItem, Team } from '../../../../../server/workorders/records';
import type { Read } from '../../../offline/merge/shared-record';
import { toArray } from '../../../company/models/raw';

interface DayNow {
  teams: Team[];
  free_items?: EquipmentItem[];
}

/** Reads a day of the schedule from the server. */
export async function readDay(day: unknown, read: Read): Promise<DayNow> {
  const { teams, ...others } = await read<DayNow>(`/schedule/teams/get/${day}`);
  return { ...others, teams: toArray(teams) };
}

/** Name of a crew as the schedule shows it: its type and its leader. */
export const crewName = ({ crew, team_leader: leader }: Team): string =>
  [crew?.crew_name, leader?.full_name].filter(Boolean).join(', ');
