import { saysSame } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/queue/offline-request';
import { toArray } from '../../company/models/raw';
import type { ScheduleEventModel, TeamModel } from '../../company/models/schedule.model';
import { NEW } from '../../fieldwork/job-items/job-line';
import { sortEventsByStartDate, Times } from './schedule-times';

/** An event in a request that changes it. If `wo_id` or `services` is missing, the server keeps the old value. */
export interface EventRow {
  id: number;
  date: string;
  team_id: number;
  start_date: string;
  end_date: string;
  wo_id?: number;
  services?: number[];
}

export const timesOf = ({ startDate, endDate }: Times) => `${startDate} ${endDate}`;

const placeOf = (event: ScheduleEventModel) => `${event.teamId} ${timesOf(event)}`;

const servicesOf = ({ servicesId }: ScheduleEventModel) =>
  [...(servicesId ?? [])].sort((one, other) => one - other).join();

const withId = (events: ScheduleEventModel[], id: ScheduleEventModel['_id']) =>
  events.find(({ _id }) => _id === id);

/** The events whose time, crew or lines differ from what the user has seen, except new and queued ones. */
export function changedEvents(
  events: ScheduleEventModel[],
  seen: ScheduleEventModel[],
): ScheduleEventModel[] {
  return events.filter((event) => {
    const before = withId(seen, event._id);
    const isSame = (of: (event: ScheduleEventModel) => string) =>
      before && of(before) === of(event);
    return !!before && !event.isWaiting && !(isSame(placeOf) && isSame(servicesOf));
  });
}

/** Converts an event to the server's format. It has no `wo_id` if its work order was deleted. */
export const eventPayload = (event: ScheduleEventModel, date: string) => ({
  id: event._id!,
  date,
  team_id: event.teamId!,
  start_date: event.startDate!,
  end_date: event.endDate!,
  wo_id: event.workorder?._id ?? event.workorderId,
  services: event.servicesId ?? [],
});

/** What the user has seen of the schedule when they change events in it: the changed ones have to fit into that. */
export interface SeenSchedule {
  /** The day's events of the same crews, and those with the same lines. */
  day: DayRow[];
  /** The user's own latest bookings, of which they may not have seen the server's ids. */
  own: OwnBooking[];
  /** Ids of the events on all days, by work order, and its lines, as far as the screen has loaded them. */
  planned: { wo_id: number; ids: number[]; work?: SeenWork }[];
}

export function seenSchedule(
  events: ScheduleEventModel[],
  changed: ScheduleEventModel[],
  own: OwnBooking[],
  ownIds: number[],
  date: string,
): SeenSchedule {
  const isNear = ({ teamId, servicesId = [] }: ScheduleEventModel) =>
    changed.some((one) => one.teamId === teamId || hasLine(one.servicesId, servicesId));
  return {
    day: events
      .filter(isNear)
      .map((event) => ({ ...eventPayload(event, date), state: event.state ?? 0 })),
    own,
    planned: changed.flatMap(({ workorder }) => {
      const ids = workorder?.schedules?.map(({ _id }) => _id);
      if (!ids) return [];
      const work = workOf(workorder);
      // lines that are new since don't concern a job that is planned already
      const known = work && { ...work, isChanged: true };
      return [{ wo_id: workorder!._id, ids: [...ids, ...ownIds], work: known }];
    }),
  };
}

/**
 * Whether a colleague has planned something of the same crew or lines that the user hasn't seen. Until the day shows it, they
 * would be asked about it at each change.
 */
export function hasUnseen(seen: Payload, now: Payload): boolean {
  const [list, day] = [seen.list, seen.day] as [EventRow[], DayRow[]];
  const planned = [now.day, now.elsewhere].flatMap((rows) => toArray(rows as DayRow[]));
  return planned.some(
    ({ id, team_id, services }) =>
      !day.some((row) => saysSame(row.id, id)) &&
      list.some((row) => saysSame(row.team_id, team_id) || hasLine(row.services, services)),
  );
}

/** Whether two events have a line in common. */
export const hasLine = (one: Lines, other: Lines) =>
  !!one?.some((id) => other?.some((it) => Number(it) === Number(id)));

type Lines = readonly number[] | null | undefined;

/** An event of a day, and how far its crew is with it: see `app-job-state`. */
export type DayRow = ReturnType<typeof eventPayload> & { state: number };

/** The events that a changed one overlaps in a day, once the changes of its call are made. */
export function overlapped(changed: EventRow, all: EventRow[], day: DayRow[]): DayRow[] {
  const planned = day.map((row) => ({ ...row, ...all.find(({ id }) => saysSame(id, row.id)) }));
  const { slot } = inTheWay(changed, planned);
  return planned.filter(({ id }) => slot.includes(Number(id)) && !saysSame(id, changed.id));
}

/**
 * What the user has seen of an event that they delete, to compare with the server's. `state`: how far its crew is with it.
 * An event that hasn't begun has none, nor has one that an older version of the app has noted.
 */
export const seenEvent = ({ date, services = [], ...row }: EventRow, state?: number | null) => {
  const { team_id, start_date, end_date } = row;
  const lines = services.map(Number).sort((one, other) => one - other);
  return {
    date,
    event: { team_id, start_date, end_date, services: lines, state: state || undefined },
  };
};

/** The request row for a changed event. It contains the event's lines only if they have changed. */
export function eventChange(
  event: ScheduleEventModel,
  seen: ScheduleEventModel[],
  date: string,
): EventRow {
  const { wo_id: _, services, ...row } = eventPayload(event, date);
  const isSame = servicesOf(withId(seen, event._id) ?? {}) === servicesOf(event);
  return isSame ? row : { ...row, services };
}

/** A crew's events after the user's changes; undefined when none of these concerns the crew. */
export function withEvents(
  { _id: team, events }: TeamModel,
  changed: ScheduleEventModel[],
  seen: ScheduleEventModel[],
): Pick<TeamModel, 'events'> | undefined {
  const come = changed.filter(
    ({ _id, teamId }) =>
      teamId === team && withId(seen, _id)?.teamId !== team && !withId(events, _id),
  );
  if (!come.length && !events.some(({ _id }) => withId(changed, _id))) return undefined;
  const stay = events.flatMap((event) => {
    const own = withId(changed, event._id);
    if (!own) return event;
    if (own.teamId !== team) return [];
    const { startDate, endDate, blocks, servicesId } = own;
    const isSame = servicesOf(withId(seen, event._id) ?? {}) === servicesOf(own);
    return { ...event, startDate, endDate, blocks, ...(!isSame && { servicesId }) };
  });
  return { events: sortEventsByStartDate([...stay, ...come]) };
}

/**
 * A crew's events with a queued booking; undefined when it is another crew's, or the server has the booking already.
 */
export function withBooked(
  { _id, events }: TeamModel,
  event: ScheduleEventModel,
): Pick<TeamModel, 'events'> | undefined {
  const isIt = (one: ScheduleEventModel) =>
    timesOf(one) === timesOf(event) && servicesOf(one) === servicesOf(event);
  if (event.teamId !== _id || events.some(isIt)) return undefined;
  return { events: sortEventsByStartDate([...events, event]) };
}

/** Ids of events that conflict with a new one: those at the same time, and those with the same lines. */
export interface InTheWay {
  slot: number[];
  lines: number[];
}

/** What the user has seen when they book an event. */
export interface SeenBookings extends InTheWay {
  /** The user's own latest bookings, of which they may not have seen the server's ids. Older versions haven't noted them. */
  own?: OwnBooking[];
  /** Ids of the work order's events on all days. Missing where the user hasn't seen them. */
  planned?: number[];
  work?: SeenWork;
}

/** What a crew is booked for: the status of its work order, and the lines of that. */
export interface SeenWork {
  status: number;
  lines: { id: number; name: string; status: number }[];
  /** Whether a save of the user's own waits, which may bring more lines. */
  isChanged?: boolean;
}

/** Undefined if the work order came without its lines, as it does in a list. */
export const workOf = (workorder: ScheduleEventModel['workorder']): SeenWork | undefined =>
  workorder?.estimate?.items && {
    status: Number(workorder.statusId),
    lines: workorder.estimate.items.map(({ _id, name, statusId }) => ({
      ...{ id: Number(_id), name, status: statusId ?? NEW },
    })),
  };

/** The lines that are no longer as the user has seen them when they booked some, each with its former and its present state. */
export function changedWork(
  seen: SeenWork,
  now: SeenWork,
  booked: number[],
): { name: string; before?: number; after?: number }[] {
  const isIn = ({ lines }: SeenWork, id: number) => lines.some((line) => line.id === id);
  const lost = seen.lines
    .filter(({ id }) => booked.includes(id))
    .map(({ id, name, status }) => {
      const after = now.lines.find((line) => line.id === id)?.status;
      return { name, before: status, after };
    })
    .filter(({ before, after }) => before !== after && after !== NEW);
  const added = now.lines.filter(
    ({ id, status }) => !seen.isChanged && !isIn(seen, id) && status === NEW,
  );
  return [...lost, ...added.map(({ name, status }) => ({ name, after: status }))];
}

type Booked = Omit<ReturnType<typeof eventPayload>, 'wo_id'>;
export type OwnBooking = Omit<Booked, 'id' | 'date'>;

/** Whether two bookings are of the same lines, for the same crew and time. */
export const isSameBooking = (one: OwnBooking, other: OwnBooking) =>
  saysSame(
    [one.team_id, one.start_date, one.end_date, one.services],
    [other.team_id, other.start_date, other.end_date, other.services],
  );

export function inTheWay(
  event: Pick<EventRow, 'team_id' | 'start_date' | 'end_date' | 'services'>,
  booked: Booked[],
): InTheWay {
  const isAtTheTime = ({ team_id, start_date, end_date }: Booked) =>
    saysSame(team_id, event.team_id) && start_date < event.end_date && event.start_date < end_date;
  const isAgain = ({ services }: Booked) => hasLine(services, event.services);
  const idsOf = (found: Booked[]) => found.map(({ id }) => Number(id));
  return {
    slot: idsOf(booked.filter(isAtTheTime)),
    lines: idsOf(booked.filter((one) => isAgain(one) && !isAtTheTime(one))),
  };
}

/** The conflicts that have appeared since the user looked. Where there are none, the ones that the user saw. */
export function bookedSince(seen: InTheWay, now: InTheWay): InTheWay {
  const known = [...seen.slot, ...seen.lines];
  const since = (name: keyof InTheWay) =>
    now[name].some((id) => !known.includes(id)) ? now[name] : seen[name];
  return { slot: since('slot'), lines: since('lines') };
}
