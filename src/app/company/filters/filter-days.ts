import { isRecord } from '../../core/records';
import {
  type Day,
  getStaticDateRangeValues,
  type StaticRange,
  staticRangeOf,
} from '../../core/calendar';

const RANGES: StaticRange[] = ['today', 'thisWeek', 'thisMonth'];

/** The days by which filters select records. A map of leads has them one level deeper. */
export function daysIn(filters: object): Day[] {
  const { dateFrom, dateTo, leads } = filters as { dateFrom?: Day; dateTo?: Day; leads?: object };
  if (isRecord(leads)) return daysIn(leads);
  return [...new Set([dateFrom, dateTo])].filter((day) => !!day) as Day[];
}

/** The filters with today's "Today", "This week" or "This month", if that is what was chosen on another day. */
export function withDaysOf<F extends object>(filters: F, chosenOn: Day, today: Day): F {
  const range = staticRangeOf(daysIn(filters), RANGES, chosenOn);
  if (!range || chosenOn === today) return filters;
  const days = getStaticDateRangeValues(range, today);
  if (days.join() === daysIn(filters).join()) return filters;
  const changes = { dateFrom: days[0], dateTo: days.at(-1)! };
  const { leads } = filters as { leads?: object };
  return isRecord(leads)
    ? { ...filters, leads: { ...leads, ...changes } }
    : { ...filters, ...changes };
}
