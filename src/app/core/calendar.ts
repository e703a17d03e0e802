import { DateInput, format, readDate } from './dates';

/** A day as text, such as "2025-03-14", which can be sorted and compared directly. */
export type Day = string;

/** The day of a date or timestamp; empty when it can't be read. */
export function dayOf(input: DateInput): Day {
  const date = readDate(input || '');
  return isNaN(+date) ? '' : format(date, 'YYYY-MM-DD');
}

export function addDays(day: Day, days: number): Day {
  const date = readDate(day);
  return dayOf(new Date(date.getFullYear(), date.getMonth(), date.getDate() + days));
}

/** The same day in another month, or that month's last day if it is shorter. */
export function addMonths(day: Day, months: number): Day {
  const date = readDate(day);
  const other = new Date(date.getFullYear(), date.getMonth() + months + 1, 0);
  other.setDate(Math.min(date.getDate(), other.getDate()));
  return dayOf(other);
}

export const firstOfMonth = (day: Day): Day => day.slice(0, 8) + '01';
const mondayOf = (day: Day): Day => addDays(day, -((readDate(day).getDay() + 6) % 7));

/** The weeks that a calendar shows for a month: always six, starting on a Monday, so that its height is constant. */
export function weeksAround(day: Day): Day[][] {
  const first = mondayOf(firstOfMonth(day));
  return Array.from({ length: 6 }, (_, week) =>
    Array.from({ length: 7 }, (_, weekday) => addDays(first, week * 7 + weekday)),
  );
}

/** The day to which a key moves in the calendar; undefined for other keys. */
export function dayByKey(
  day: Day,
  { key, shiftKey }: { key: string; shiftKey?: boolean },
  isRtl: boolean,
): Day | undefined {
  const right = isRtl ? -1 : 1;
  const page = shiftKey ? 12 : 1;
  const ways: Record<string, (() => Day) | undefined> = {
    ArrowLeft: () => addDays(day, -right),
    ArrowRight: () => addDays(day, right),
    ArrowUp: () => addDays(day, -7),
    ArrowDown: () => addDays(day, 7),
    Home: () => mondayOf(day),
    End: () => addDays(mondayOf(day), 6),
    PageUp: () => addMonths(day, -page),
    PageDown: () => addMonths(day, page),
  };
  return ways[key]?.();
}

// ── ranges at one tap ──

/** Predefined date ranges. Each is also the key of its name among the texts of group `c`. */
export type StaticRange = 'upToToday' | 'today' | 'thisWeek' | 'thisMonth';

/** The first day of a range that has no real start. */
export const EARLIEST_DAY = '2000-01-01';

export function getStaticDateRangeValues(range: StaticRange, today: Day): Day[] {
  switch (range) {
    case 'upToToday':
      return [EARLIEST_DAY, addDays(today, -1)];
    case 'today':
      return [today];
    case 'thisWeek':
      return [mondayOf(today), addDays(mondayOf(today), 6)];
    case 'thisMonth':
      return [firstOfMonth(today), addDays(addMonths(firstOfMonth(today), 1), -1)];
  }
}

/** The predefined range that equals the chosen days, if there is one. */
export function staticRangeOf(days: readonly Day[], ranges: StaticRange[], today: Day) {
  return ranges.find((range) => getStaticDateRangeValues(range, today).join() === days.join());
}
