import type { ParamMap } from '@angular/router';
import type { ScheduleEventModel } from '../../../company/models/schedule.model';
import { changedEvents, timesOf } from '../event-changes';
import { at, minutesOf, overlapping, spanOf } from '../schedule-times';

/** What the URL of the appointment screen asks for. */
export interface AppointmentRequest {
  teamId: number;
  /** The day as "YYYY-MM-DD"; today if missing. */
  date?: string;
  /** Id of a booked event to open; 0 to create a new one. */
  eventId: number;
  /** Id of the work order for a new event. */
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

/** State of a browser history entry on the way to an appointment. */
export interface BookingStep {
  /**
   * How many entries of the browser's history lie between here and the schedule; missing if the user came from
   * elsewhere.
   */
  fromSchedule?: number;
  /** Whether the user is booking a certain work order: the day can't be saved until the new event has one. */
  needsWorkorder?: boolean;
}

/** State of the history entry that follows when the user chooses a work order. */
export const nextStep = ({ fromSchedule }: BookingStep): BookingStep => ({
  fromSchedule: fromSchedule && fromSchedule + 1,
  needsWorkorder: true,
});

/** Temporary id of the event that isn't saved yet. */
export const NEW_EVENT = 0;

export const isNew = ({ _id }: ScheduleEventModel): boolean => _id === NEW_EVENT;

export type Side = 'start' | 'end';

/** Moves an end of an event to another time of day. If it passes the other end, the two swap. */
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

/** The overlapping events, if the user has caused an overlap that wasn't saved before. */
export function clashes(
  events: ScheduleEventModel[],
  saved: ScheduleEventModel[],
): ScheduleEventModel[] {
  const isSaved = (event: ScheduleEventModel) =>
    saved.some((before) => before._id === event._id && timesOf(before) === timesOf(event));
  const found = overlapping(events);
  return found.every(isSaved) ? [] : found;
}

/** Whether an event has no checked lines, although it had some or its work order has some to choose. */
export function lacksServices(event: ScheduleEventModel, saved: ScheduleEventModel[]): boolean {
  if (event.servicesId?.length) return false;
  if (isNew(event)) return !!event.workorder;
  return !!saved.find(({ _id }) => _id === event._id)?.servicesId?.length;
}

/**
 * The translation key of what prevents the day from being saved. With `canLeaveOut`, a new event without a work order
 * is ignored.
 */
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
