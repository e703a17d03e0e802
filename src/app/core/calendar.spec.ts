/*
 * Checks the calendar's day arithmetic with days at the edges of weeks, months and years, where an
 * offset by one would show.
 */
import { dayByKey, getStaticDateRangeValues, weeksAround } from './calendar';

it.each([
  ['2025-09-17', '2025-09-01', '2025-10-12'], // begins on a Monday
  ['2025-06-30', '2025-05-26', '2025-07-06'], // begins on a Sunday
  ['2027-02-01', '2027-02-01', '2027-03-14'], // four weeks exactly
  ['2025-12-31', '2025-12-01', '2026-01-11'],
  ['2026-01-01', '2025-12-29', '2026-02-08'],
])('the weeks around %s run from %s to %s', (day, first, last) => {
  // The set would be smaller than 42 if a day came twice in the six weeks.
  const days = weeksAround(day).flat();
  expect([days[0], days.at(-1), new Set(days).size]).toEqual([first, last, 42]);
});

// `getDay` gives 0 for a Sunday, so `mondayOf` goes back (0 + 6) % 7 = 6 days, from the 16th to
// the 10th.
it.each([
  ['thisWeek', '2025-03-16', ['2025-03-10', '2025-03-16']], // a Sunday ends its week
  ['thisWeek', '2024-12-30', ['2024-12-30', '2025-01-05']],
  ['thisMonth', '2024-02-10', ['2024-02-01', '2024-02-29']],
  ['upToToday', '2025-03-01', ['2000-01-01', '2025-02-28']],
] as const)('%s on %s is %j', (range, today, days) =>
  expect(getStaticDateRangeValues(range, today)).toEqual(days),
);

// This 31st is a Wednesday: End goes back to Monday the 29th and then six days on. PageDown finds
// no 31st in February, and takes its last day.
it.each([
  [{ key: 'ArrowRight' }, false, '2024-02-01'],
  [{ key: 'ArrowRight' }, true, '2024-01-30'],
  [{ key: 'End' }, false, '2024-02-04'],
  [{ key: 'PageDown' }, false, '2024-02-29'],
  [{ key: 'PageUp', shiftKey: true }, false, '2023-01-31'],
  [{ key: 'Tab' }, false, undefined],
])('%j (right to left: %s) leads from the 31st of January to %s', (key, isRtl, day) =>
  expect(dayByKey('2024-01-31', key, isRtl)).toBe(day),
);
