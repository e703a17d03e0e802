import { round } from './line-price';

/**
 * The travel time that a line is charged for its work time, in hours. Ten hours are a day's work, and each day has its
 * trip; a short job shares the trip with others. `trip`: hours there and back.
 */
export function travelTimeOf(time: number, trip: number): number {
  const days = Math.trunc(time / 10);
  const rest = time - 10 * days;
  return trip ? round(days * trip + (rest > 0 ? round(trip / shareOf(rest)) : 0)) : 0;
}

function shareOf(hours: number): number {
  if (hours > 5) return 1;
  if (hours >= 3) return 1.5;
  return hours >= 2 ? 2 : 2.5;
}

/** Converts seconds of driving to the hours that lines are charged. */
export const travelHours = (seconds: number) => round(round(seconds / 3600 / 15, 3) * 15, 1);

const WEDNESDAY = 3;

/** The next Wednesday at 7:30, for the traffic of a usual working day. */
export function usualDeparture(now: Date): Date {
  const days = (WEDNESDAY - now.getDay() + 7) % 7 || 7;
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + days, 7, 30);
}
