import type { Route } from '../../../maps/map-provider.service';
import type { ScheduleEventModel } from '../../../signin/models/schedule.model';
import { backToBack, clockAt, minutesOf, sortEventsByStartDate, spanOf } from '../schedule-times';

export type RouteState = 'OPTIMIZABLE' | 'OPTIMIZED' | 'UNOPTIMIZABLE';

/** Where the crew has to be; nothing for an event whose work order was deleted. */
export function placeOf({ workorder }: ScheduleEventModel): string {
  const { address, state } = workorder?.lead ?? {};
  return address ? [address, state].filter(Boolean).join(',') : '';
}

/** `order`: the indexes of the stops, as the map provider would drive. */
export const checkIfRoutesOptimized = (order: Route['waypoint_order']): RouteState =>
  order.every((stop, place) => !place || stop > order[place - 1]) ? 'OPTIMIZED' : 'OPTIMIZABLE';

/** Jobs that the crew has set out for or finished stay where they are; the others can be planned anew. */
export const isBegun = ({ state }: ScheduleEventModel) => !!state;

/**
 * The events in that order, one after the other from the beginning of the day, or from the end of what is begun. Those that are no
 * stops follow.
 */
export function reordered(
  events: ScheduleEventModel[],
  order: Route['waypoint_order'],
  day: string,
  clock: string,
): ScheduleEventModel[] {
  const begun = sortEventsByStartDate(events.filter(isBegun));
  const free = events.filter((event) => !isBegun(event));
  const stops = free.filter(placeOf);
  const others = free.filter((event) => !placeOf(event));
  const start = Math.max(minutesOf(clock), ...begun.map((event) => spanOf(event).end));
  const planned = [...order.map((stop) => stops[stop]), ...others];
  return [...begun, ...backToBack(planned, day, clockAt(start))];
}
