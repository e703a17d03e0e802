import type { Route } from '../../../maps/map-provider.service';
import type { ScheduleEventModel } from '../../../company/models/schedule.model';
import {
  backToBack,
  clockAt,
  isBegun,
  minutesOf,
  sortEventsByStartDate,
  spanOf,
} from '../schedule-times';

export type RouteState = 'OPTIMIZABLE' | 'OPTIMIZED' | 'UNOPTIMIZABLE';

/** Address of an event for the route; "" when its work order was deleted. */
export function placeOf({ workorder }: ScheduleEventModel): string {
  const { address, state } = workorder?.lead ?? {};
  return address ? [address, state].filter(Boolean).join(',') : '';
}

/**
 * Whether the crew's stops are already in the best order. `order` has the stops' indexes in the map provider's order.
 */
export const checkIfRoutesOptimized = (order: Route['waypoint_order']): RouteState =>
  order.every((stop, place) => !place || stop > order[place - 1]) ? 'OPTIMIZED' : 'OPTIMIZABLE';

/**
 * Arranges events in the order of the route, one after another from the start of the day or the end of the begun jobs.
 * Events without an address come last.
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
