import type { Route } from '../../../maps/map-provider.service';
import type { ScheduleEventModel } from '../../../signin/models/schedule.model';
import { backToBack } from '../schedule-times';

export type RouteState = 'OPTIMIZABLE' | 'OPTIMIZED' | 'UNOPTIMIZABLE';

/** Where the crew has to be; nothing for an event whose work order was deleted. */
export function placeOf({ workorder }: ScheduleEventModel): string {
  const { address, state } = workorder?.lead ?? {};
  return address ? [address, state].filter(Boolean).join(',') : '';
}

/** `order`: the indexes of the stops, as the map provider would drive. */
export const checkIfRoutesOptimized = (order: Route['waypoint_order']): RouteState =>
  order.every((stop, place) => !place || stop > order[place - 1]) ? 'OPTIMIZED' : 'OPTIMIZABLE';

/** The events in that order, one after the other from the beginning of the day. Those that are no stops follow. */
export function reordered(
  events: ScheduleEventModel[],
  order: Route['waypoint_order'],
  day: string,
  clock: string,
): ScheduleEventModel[] {
  const stops = events.filter(placeOf);
  const others = events.filter((event) => !placeOf(event));
  return backToBack([...order.map((stop) => stops[stop]), ...others], day, clock);
}
