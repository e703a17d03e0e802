import type { ParamMap } from '@angular/router';
import type { ScheduleEventModel } from '../../../signin/models/schedule.model';
import { changedEvents, timesOf } from '../event-changes';
import { at, minutesOf, overlapping, spanOf } from '../schedule-times';

/** What the address asks for. */
export interface AppointmentRequest {
  teamId: number;
  /** "YYYY-MM-DD"; without it today. */
  date?: string;
  /** An event that is booked already. Without it a new one is made. */
  eventId: number;
  /** Of a new event: its work order, its start as "HH:mm", and the lines that are checked from the start. */
  workorderId: number;
  startTime?: string;
  services: number[];
}

export function readRequest(query: ParamMap): AppointmentRequest {
  const id = (name: string) => Number(query.get(name)) || 0;
  const match = (name: string, form: RegExp) => form.exec(query.get(name) ?? '')?.[0];
  return {
    teamId: id('team_id'),
    date: match('date', /^\d{4}-\d\d-\d\d$/),
    eventId: id('event_id'),
    workorderId: id('workorder_id'),
    startTime: match('start_time', /^([01]\d|2[0-3]):[0-5]\d/),
    services: (query.get('select_services') ?? '').split(',').map(Number).filter(Boolean),
  };
}

/** What a step of the browser's history knows of the way to it. */
export interface BookingStep {
  /** How many steps the schedule lies behind. Missing when the user came from elsewhere. */
  fromSchedule?: number;
}

export const nextStep = ({ fromSchedule }: BookingStep): BookingStep => ({
  fromSchedule: fromSchedule && fromSchedule + 1,
});

/** The id of the event that isn't saved yet. */
export const NEW_EVENT = 0;

export const isNew = ({ _id }: ScheduleEventModel): boolean => _id === NEW_EVENT;

export type Side = 'start' | 'end';

/** The event with one of its ends at another time of day. An end that passes the other one takes its place. */
export function pullSide(
  event: ScheduleEventModel,
  side: Side,
  clock: string,
): { event: ScheduleEventModel; side: Side } {
  const span = spanOf(event);
  const fixed = side === 'start' ? span.end : span.start;
  const time = minutesOf(clock);
  if (time === fixed) return { event, side };
  const moved = at(event, { start: Math.min(time, fixed), end: Math.max(time, fixed) });
  return { event: moved, side: time < fixed ? 'start' : 'end' };
}

/** The events at the same time as others, once the user has made one of them so. */
export function clashes(
  events: ScheduleEventModel[],
  saved: ScheduleEventModel[],
): ScheduleEventModel[] {
  const isSaved = (event: ScheduleEventModel) =>
    saved.some((before) => before._id === event._id && timesOf(before) === timesOf(event));
  const found = overlapping(events);
  return found.every(isSaved) ? [] : found;
}

/** The event had work, or has a work order to choose from, and nothing is checked. */
export function lacksServices(event: ScheduleEventModel, saved: ScheduleEventModel[]): boolean {
  if (event.servicesId?.length) return false;
  if (isNew(event)) return !!event.workorder;
  return !!saved.find(({ _id }) => _id === event._id)?.servicesId?.length;
}

/** The key of what keeps the day from being saved. A new event without work may be left out if `canLeaveOut`. */
export function saveFault(
  events: ScheduleEventModel[],
  saved: ScheduleEventModel[],
  canLeaveOut: boolean,
): string | undefined {
  const isLeftOut = (event: ScheduleEventModel) => canLeaveOut && isNew(event) && !event.workorder;
  const sent = events.filter((event) => !isLeftOut(event));
  const hasNoTime = (event: ScheduleEventModel) => {
    const { start, end } = spanOf(event);
    return end <= start;
  };
  const changed = [...sent.filter(isNew), ...changedEvents(sent, saved)];
  if (clashes(sent, saved).length || changed.some(hasNoTime)) return 'a.chooseAnotherTimeForEvents';
  if (sent.some((event) => lacksServices(event, saved))) return 'a.chooseServiceMakeEvent';
  return sent.some((event) => isNew(event) && !event.workorder)
    ? 'a.chooseWorkorderMakeEvent'
    : undefined;
}
