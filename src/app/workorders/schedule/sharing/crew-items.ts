import type { Payload } from '../../../offline/queue/offline-request';
import type { TeamItem } from '../../../company/models/schedule.model';
import { itemsPayload } from '../schedule-payload';

/** A member, a machine or a tool of a crew, such as "user 5". */
export interface MergedItem {
  item: string;
  /** Id of the member who drives the machine. */
  driver?: number;
}

/**
 * A crew in the form in which changes by two people are merged. Members and machines share one order, and a tool may be
 * listed twice.
 */
export interface MergedCrew {
  items: MergedItem[];
  tools: MergedItem[];
  team_leader_user_id?: unknown;
}

interface ItemLists extends ReturnType<typeof itemsPayload> {
  team_tools: number[];
}

export function withItems(body: Payload): Payload {
  const { team_members, team_members_assoc, team_items, team_items_assoc, team_tools, ...others } =
    body as unknown as ItemLists;
  const weighted = [
    ...team_members_assoc.map(({ user_id: id, weight }) => ({ item: `user ${id}`, weight })),
    ...team_items_assoc.map(({ equipment_id: id, equipment_driver_id: driver, weight }) => ({
      item: `equipment ${id}`,
      driver,
      weight,
    })),
  ].sort((one, other) => one.weight - other.weight);
  const timesBefore = (place: number) =>
    team_tools.slice(0, place).filter((id) => id === team_tools[place]).length;
  return {
    ...others,
    items: weighted.map(({ weight: _, ...item }) => item),
    tools: team_tools.map((id, place) => ({ item: `tool ${id} ${timesBefore(place)}` })),
  };
}

const chosenIn = (crew: MergedCrew) =>
  [crew.team_leader_user_id, ...crew.items.map(({ driver }) => driver)].map(Number);
const isIn = (crew: MergedCrew, id: number) => crew.items.some((it) => it.item === `user ${id}`);

/** Leaders and drivers of a merged crew whom one of the two has removed while the other has chosen them. */
function missingIn(merged: MergedCrew, theirs: MergedCrew): number[] {
  const wasOutside = (id: number) => chosenIn(theirs).includes(id) && !isIn(theirs, id);
  const chosen = new Set(chosenIn(merged));
  return [...chosen].filter((id) => id && !isIn(merged, id) && !wasOutside(id));
}

/** Members whom the user has removed, and who stay because a colleague has made them leader or driver meanwhile. */
export const keptByColleague = (merged: Payload, theirs: Payload): number[] => {
  const now = theirs as unknown as MergedCrew;
  return missingIn(merged as unknown as MergedCrew, now).filter((id) => isIn(now, id));
};

/**
 * Converts a merged crew back to the request's form. A chosen leader or driver stays a member, even if a colleague has
 * removed them.
 */
export function withItemLists(merged: Payload, theirs: Payload): Payload {
  const crew = merged as unknown as MergedCrew;
  const { items, tools, ...others } = crew;
  const missing = missingIn(crew, theirs as unknown as MergedCrew);
  const all = [...items, ...missing.map((id) => ({ item: `user ${id}` }))];
  return {
    ...others,
    team_tools: tools.map(idOf),
    ...itemsPayload(
      all.map((it: MergedItem) => ({
        _id: idOf(it),
        driverId: it.driver,
        type: it.item.split(' ')[0] as TeamItem['type'],
      })),
    ),
  };
}

export const idOf = ({ item }: MergedItem): number => Number(item.split(' ')[1]);
