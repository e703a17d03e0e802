import type { ScheduleEventModel } from '../../signin/models/schedule.model';

/**
 * The times of a crew's day, which is planned in whole steps. Times of day are "HH:mm", those of an event
 * "YYYY-MM-DD HH:mm". Nothing here changes the events that it is given.
 */

/** Minutes. */
export const STEP = 15;

export type Times = Pick<ScheduleEventModel, 'startDate' | 'endDate' | 'blocks' | 'isWaiting'>;

/** A free step of a team's day. It has no id, and only its times of day count. */
export interface FreeSlot {
  fake: true;
  startDate: string;
  endDate: string;
}

const two = (value: number) => String(value).padStart(2, '0');

export const minutesOf = (clock: string): number => {
  const [hours, minutes] = clock.split(':').map(Number);
  return hours * 60 + minutes;
};
export const clockAt = (minutes: number): string =>
  `${two(Math.floor(minutes / 60))}:${two(minutes % 60)}`;

const dayOf = (time = '') => time.slice(0, 10);
export const clockOf = (time = ''): string => time.slice(11, 16);

/** In minutes from the midnight before its start. What ends on a later day goes on past 24 hours. */
export interface Span {
  start: number;
  end: number;
}

export function spanOf({ startDate, endDate }: Times): Span {
  const [first, last] = [dayOf(startDate), dayOf(endDate)];
  const days = first === last ? 0 : (Date.parse(last) - Date.parse(first)) / 86_400_000 || 0;
  return {
    start: minutesOf(clockOf(startDate)),
    end: minutesOf(clockOf(endDate)) + days * 24 * 60,
  };
}

/** The event at another time of its day. */
export function at<T extends Times>(event: T, { start, end }: Span): T {
  const time = (minutes: number) => {
    const date = new Date(dayOf(event.startDate));
    date.setUTCMinutes(minutes);
    return date.toISOString().slice(0, 16).replace('T', ' ');
  };
  const length = event.blocks && { blocks: (end - start) / STEP };
  return { ...event, ...length, startDate: time(start), endDate: time(end) };
}

/** Those that only touch don't. */
const meet = (one: Span, other: Span) => one.start < other.end && other.start < one.end;
const holds = ({ start, end }: Span, time: number) => start <= time && time < end;

/** Whether the time of day lies in it; its end doesn't. */
export const isEventIncludeTime = (clock: string, event: Times): boolean =>
  holds(spanOf(event), minutesOf(clock));

/** Tells of a time of day whether none of the events takes place. */
function freeTimes(events: Times[]) {
  const spans = events.map(spanOf);
  return (clock: string) => !spans.some((span) => holds(span, minutesOf(clock)));
}

/** By the time of day. Those that start together keep their order. */
export const sortEventsByStartDate = <T extends Times>(events: T[]): T[] =>
  [...events].sort((one, other) => spanOf(one).start - spanOf(other).start);

/** The events with a free slot for each step in which none takes place. `steps` ends with the day. */
export function fillFakeEvents<T extends Times>(events: T[], steps: string[], day: string) {
  const free = steps
    .slice(0, -1)
    .filter(freeTimes(events))
    .map((step): FreeSlot => {
      const start = minutesOf(step);
      const slot = { fake: true as const, startDate: `${day} ${step}`, endDate: '' };
      return at(slot, { start, end: start + STEP });
    });
  return sortEventsByStartDate<T | FreeSlot>([...events, ...free]);
}

/** Every event that takes place at the same time as another one. Those that only touch don't. */
export function overlapping<T extends Times>(events: T[]): T[] {
  const spans = events.map(spanOf);
  return events.filter((_, index) =>
    spans.some((other, place) => place !== index && meet(other, spans[index])),
  );
}

export interface Placed<T> extends Span {
  event: T;
  /** Events at the same time share the width: its place from the start edge, and how many there are. */
  lane: number;
  lanes: number;
}

/** By their start. */
export function sideBySide<T extends Times>(events: T[]): Placed<T>[] {
  const placed: Placed<T>[] = [];
  /** Those that overlap one another, at least in a chain, and the end of the last one in each lane. */
  let group: Placed<T>[] = [];
  let ends: number[] = [];
  for (const event of sortEventsByStartDate(events)) {
    const { start, end } = spanOf(event);
    if (ends.every((time) => time <= start)) [group, ends] = [[], []];
    const free = ends.findIndex((time) => time <= start);
    const lane = free < 0 ? ends.length : free;
    ends[lane] = end;
    group.push({ event, start, end, lane, lanes: 1 });
    placed.push(group[group.length - 1]);
    for (const one of group) one.lanes = ends.length;
  }
  return placed;
}

const limits = (steps: string[]): Span => ({
  start: minutesOf(steps[0]),
  end: minutesOf(steps[steps.length - 1]),
});

const between = (value: number, least: number, most: number) =>
  Math.max(least, Math.min(value, most));

/**
 * The events after one of them was dropped at a time of day. On free time it moves alone. One that it would lie over makes room
 * once its middle is covered: it moves towards the place that was left, no further than it has to. Before that, the dropped event
 * stops at its edge. Where there isn't room for all, nothing moves, nor where one would make room that the server doesn't have yet.
 */
export function moveEvent<T extends Times>(
  events: T[],
  moved: T,
  clock: string,
  steps: string[],
): T[] {
  const day = limits(steps);
  const from = spanOf(moved);
  const length = from.end - from.start;
  const wanted = between(minutesOf(clock), day.start, Math.max(day.start, day.end - length));
  // an event that moves up moves down on a day that is turned upside down
  const turn = ({ start, end }: Span): Span =>
    wanted < from.start ? { start: -end, end: -start } : { start, end };

  const left = turn(from);
  const target = turn({ start: wanted, end: wanted + length });
  const others = events
    .map((event) => ({ event, ...turn(spanOf(event)) }))
    .filter(({ event, start }) => event !== moved && start >= left.end);
  const places = new Map<T, Span>([[moved, target]]);
  if (others.some((other) => meet(other, target))) {
    const isPassed = ({ start, end }: Span) => (start + end) / 2 < target.end;
    const passed = others.filter(isPassed).sort((one, other) => other.end - one.end);
    const ahead = others.filter((other) => !isPassed(other));
    const start = between(
      target.start,
      Math.max(left.start, ...passed.map(({ end }) => end - length)),
      Math.min(...ahead.map((other) => other.start)) - length,
    );
    places.set(moved, { start, end: start + length });
    for (const [index, { event, ...span }] of passed.entries()) {
      const later = passed.slice(0, index).filter((other) => other.start >= span.end);
      const room = Math.min(
        start,
        ...later.map((other) => (places.get(other.event) ?? other).start),
      );
      const shift = span.end - room;
      if (shift > 0) places.set(event, { start: span.start - shift, end: span.end - shift });
    }
  }
  const arranged = events.map((event) => {
    const place = places.get(event);
    return place ? at(event, turn(place)) : event;
  });
  const isPossible =
    areApart(events, arranged) && !events.some((event) => event.isWaiting && places.has(event));
  return isPossible ? arranged : events;
}

/** Whether no two events take place at the same time that didn't before. */
function areApart(before: Times[], after: Times[]): boolean {
  const [was, is] = [before.map(spanOf), after.map(spanOf)];
  return is.every((one, index) =>
    is.slice(0, index).every((other, place) => !meet(one, other) || meet(was[index], was[place])),
  );
}

/**
 * The event after one of its ends was pulled to a time of day. It keeps at least a step, and grows neither into the next event
 * nor out of the day.
 */
export function resizeEvent<T extends Times>(
  events: T[],
  resized: T,
  side: 'start' | 'end',
  clock: string,
  steps: string[],
): T {
  const day = limits(steps);
  const { start, end } = spanOf(resized);
  const others = events.filter((event) => event !== resized).map(spanOf);
  const wanted = Math.round(minutesOf(clock) / STEP) * STEP;
  if (side === 'end') {
    const next = others.map((other) => other.start).filter((time) => time >= end);
    const most = Math.max(end, Math.min(day.end, ...next));
    return at(resized, { start, end: between(wanted, start + STEP, most) });
  }
  const previous = others.map((other) => other.end).filter((time) => time <= start);
  const least = Math.min(start, Math.max(day.start, ...previous));
  return at(resized, { start: between(wanted, least, end - STEP), end });
}

/** One after the other from the beginning of the day, in the order given. */
export function backToBack<T extends Times>(events: T[], day: string, clock: string): T[] {
  let time = minutesOf(clock);
  return events.map((event) => {
    const { start, end } = spanOf(event);
    const placed = { start: time, end: (time += end - start) };
    return at({ ...event, startDate: `${day} ${clock}` }, placed);
  });
}

/**
 * When a new event of so many minutes takes place: at the time that was asked for, or else in the first free stretch that is
 * longer, the first free step, or the first step of a full day. It ends when the next event begins, and with the day.
 */
export function newEventTimes(
  events: Times[],
  day: string,
  steps: string[],
  minutes: number,
  asked?: string,
): { startDate: string; endDate: string } {
  const length = Math.max(1, Math.ceil(minutes / STEP));
  const isFree = freeTimes(events);
  const clock =
    asked ||
    steps.find((_, place) => {
      const stretch = steps.slice(place, place + length + 1);
      return stretch.length > length && stretch.every(isFree);
    }) ||
    steps.slice(0, -1).find(isFree) ||
    steps[0];

  const start = minutesOf(clock);
  const bounds = [limits(steps).end, ...events.map((event) => spanOf(event).start)];
  const end = Math.min(start + length * STEP, ...bounds.filter((time) => time > start));
  return at({ startDate: `${day} ${clock}`, endDate: '' }, { start, end });
}
