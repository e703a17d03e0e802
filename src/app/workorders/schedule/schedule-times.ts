import { SCHEDULE_STEP } from '../../company/configuration.model';
import type { ScheduleEventModel } from '../../company/models/schedule.model';

/**
 * The times of a crew's day, which is planned in whole steps. Times of day are "HH:mm", those of an event
 * "YYYY-MM-DD HH:mm". Nothing here changes the events that it is given.
 */

export type Times = Pick<
  ScheduleEventModel,
  'startDate' | 'endDate' | 'blocks' | 'isWaiting' | 'state'
>;

/** Whether the crew has set out for a job or finished it. Such a job makes no room for others. */
export const isBegun = ({ state }: Times) => !!state;

/** A free step of a team's day. It has no id, and only the times of day in its dates count. */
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

/** A period in minutes since the midnight before its start. If it ends on a later day, `end` exceeds 24 hours. */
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

/** Moves an event to another time of its day. */
export function at<T extends Times>(event: T, { start, end }: Span): T {
  const time = (minutes: number) => {
    const date = new Date(dayOf(event.startDate));
    date.setUTCMinutes(minutes);
    return date.toISOString().slice(0, 16).replace('T', ' ');
  };
  const length = event.blocks && { blocks: (end - start) / SCHEDULE_STEP };
  return { ...event, ...length, startDate: time(start), endDate: time(end) };
}

/** Whether two periods overlap. Periods that only touch don't. */
const meet = (one: Span, other: Span) => one.start < other.end && other.start < one.end;
const holds = ({ start, end }: Span, time: number) => start <= time && time < end;

/** Returns a function that tells whether a time of day is free of events. */
function freeTimes(events: Times[]) {
  const spans = events.map(spanOf);
  return (clock: string) => !spans.some((span) => holds(span, minutesOf(clock)));
}

/** Events with their times, sorted by the time of day at which they start. Those that start together keep their order. */
const inOrder = <T extends Times>(events: T[]) =>
  events
    .map((event) => ({ event, ...spanOf(event) }))
    .sort((one, other) => one.start - other.start);

export const sortEventsByStartDate = <T extends Times>(events: T[]): T[] =>
  inOrder(events).map(({ event }) => event);

/** Adds a free slot for each step without an event. The last of the `steps` is the end of the day. */
export function fillFakeEvents<T extends Times>(events: T[], steps: string[], day: string) {
  const free = steps
    .slice(0, -1)
    .filter(freeTimes(events))
    .map((step): FreeSlot => {
      const start = minutesOf(step);
      const slot = { fake: true as const, startDate: `${day} ${step}`, endDate: '' };
      return at(slot, { start, end: start + SCHEDULE_STEP });
    });
  return sortEventsByStartDate<T | FreeSlot>([...events, ...free]);
}

/** The events that overlap with another one. Events that only touch don't. */
export function overlapping<T extends Times>(events: T[]): T[] {
  const spans = events.map(spanOf);
  return events.filter((_, index) =>
    spans.some((other, place) => place !== index && meet(other, spans[index])),
  );
}

export interface Placed<T> extends Span {
  event: T;
  /** Index of the column for the event, counted from the start edge, as overlapping events share the width. */
  lane: number;
  lanes: number;
}

/** Places overlapping events in columns side by side, sorted by start. */
export function sideBySide<T extends Times>(events: T[]): Placed<T>[] {
  const placed: Placed<T>[] = [];
  /** The events that overlap one another, directly or through others. */
  let group: Placed<T>[] = [];
  let ends: number[] = [];
  for (const { event, start, end } of inOrder(events)) {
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
 * Moves an event to a time of day. Another event makes room once its middle is covered, by moving as little as possible
 * towards the freed place; before that, the moved event stops at its edge. Nothing moves if there isn't room for all,
 * or if a queued event or a begun job would have to make room. An event outside the day may come into it step by step.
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
  const first = Math.min(day.start, from.start);
  const last = Math.max(day.start, day.end - length, from.start);
  const wanted = between(minutesOf(clock), first, last);
  // a move upwards is computed as a move downwards on a mirrored day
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
  const isFixed = (event: T) => event.isWaiting || (event !== moved && isBegun(event));
  const isPossible =
    areApart(events, arranged) && !events.some((event) => isFixed(event) && places.has(event));
  return isPossible ? arranged : events;
}

/** Whether no two events overlap that didn't overlap before. */
function areApart(before: Times[], after: Times[]): boolean {
  const [was, is] = [before.map(spanOf), after.map(spanOf)];
  return is.every((one, index) =>
    is.slice(0, index).every((other, place) => !meet(one, other) || meet(was[index], was[place])),
  );
}

/**
 * Moves one end of an event to a time of day. The event keeps at least one step, and doesn't extend into the next event
 * or out of the day.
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
  const wanted = Math.round(minutesOf(clock) / SCHEDULE_STEP) * SCHEDULE_STEP;
  if (side === 'end') {
    const next = others.map((other) => other.start).filter((time) => time >= end);
    const most = Math.max(end, Math.min(day.end, ...next));
    return at(resized, { start, end: between(wanted, start + SCHEDULE_STEP, most) });
  }
  const previous = others.map((other) => other.end).filter((time) => time <= start);
  const least = Math.min(start, Math.max(day.start, ...previous));
  return at(resized, { start: between(wanted, least, end - SCHEDULE_STEP), end });
}

/** Places events one after another from the given time, in the given order. */
export function backToBack<T extends Times>(events: T[], day: string, clock: string): T[] {
  let time = minutesOf(clock);
  return events.map((event) => {
    const { start, end } = spanOf(event);
    const placed = { start: time, end: (time += end - start) };
    return at({ ...event, startDate: `${day} ${clock}` }, placed);
  });
}

/**
 * The times of a new event of `minutes`: at the time asked for, or in the first free period that is longer, at the
 * first free step, or at the first step of a full day. The event ends at the latest when the next one begins, or with
 * the day.
 */
export function newEventTimes(
  events: Times[],
  day: string,
  steps: string[],
  minutes: number,
  asked?: string,
): { startDate: string; endDate: string } {
  const length = Math.max(1, Math.ceil(minutes / SCHEDULE_STEP));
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
  const end = Math.min(start + length * SCHEDULE_STEP, ...bounds.filter((time) => time > start));
  return at({ startDate: `${day} ${clock}`, endDate: '' }, { start, end });
}

// Part of this file's interface, not used by the app's screens.

/** Whether an event is taking place at this time of day. At its end it no longer is. */
export const isEventIncludeTime = (clock: string, event: Times): boolean =>
  holds(spanOf(event), minutesOf(clock));
