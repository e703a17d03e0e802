/*
 * Tests of reading, converting and writing dates, mostly as tables of inputs and results. Two
 * clocks matter throughout: results built with the local Date constructor follow the device's
 * zone, while those given in UTC or with an offset are fixed instants. Tests that depend on the
 * present moment freeze the clock and release it afterwards.
 */
import { DateMode, DateTz, format, formatDate, newDate, parseDate, toTzDate } from './dates';

describe('parseDate', () => {
  // Months count from 0 in the Date constructor, so 2 is March. A day past the month's end rolls
  // over: 30 February 2024 becomes 1 March, as that February has 29 days.
  it.each([
    ['2024.3.5', new Date(2024, 2, 5)],
    ['2024-03-05', new Date(2024, 2, 5)],
    ['03/05/2024', new Date(2024, 2, 5)],
    ['2024-03', new Date(2024, 2, 1)],
    ['2024', new Date(2024, 0, 1)],
    ['2024-02-30', new Date(2024, 2, 1)],
    ['2024-03-05T10:00:00Z', new Date(Date.UTC(2024, 2, 5, 10))],
    ['2024-03-05 10:00:00', new Date(2024, 2, 5, 10)],
    ['Mar 05 2024', new Date(2024, 2, 5)],
    [1709632800000, new Date(Date.UTC(2024, 2, 5, 10))],
  ])('reads %s', (input, date) => expect(parseDate(input)).toEqual(date));

  it.each([
    ['2024-13-01', 'Error: Invalid date'],
    ['01/32/2024', 'Error: Invalid date'],
    ['3/5', 'Error'],
    ['soon', 'Error'],
    [new Date(NaN), 'Error'],
  ])('refuses %s', (input, reason) => {
    // An Error object makes toThrow compare the whole message. A plain string would only have to
    // be contained, and the reason "Error" is also the beginning of "Error: Invalid date".
    expect(() => parseDate(input)).toThrow(new Error(`Invalid Date object provided. ${reason}`));
  });

  // A bare day means midnight in the given zone: Paris is one hour ahead of UTC in March and two
  // in July, hence 23:00 and 22:00 of the day before. A text with its own offset ignores the zone.
  it.each([
    ['2024-03-05', 'Europe/Paris', '2024-03-04T23:00:00.000Z'],
    ['2024-07-05', 'Europe/Paris', '2024-07-04T22:00:00.000Z'],
    ['2024-03-05', 'Pacific/Auckland', '2024-03-04T11:00:00.000Z'],
    ['2024-03-05T10:00:00Z', 'Pacific/Auckland', '2024-03-05T10:00:00.000Z'],
  ])('takes %s for a day in %s', (input, zone, instant) => {
    expect(parseDate(input, zone).toISOString()).toBe(instant);
  });
});

describe('the stamps of records', () => {
  // At this instant it is five seconds past midnight on 1 January in Auckland (UTC+13), but still
  // 06:00:05 on 31 December in Toronto (UTC-5).
  beforeEach(() => vi.useFakeTimers({ now: Date.UTC(2024, 11, 31, 11, 0, 5) }));
  afterEach(() => vi.useRealTimers());

  it("follow the company's clock, not the device's", () => {
    expect(DateTz.getDateInTz('Pacific/Auckland')).toBe('2025-01-01');
    expect(DateTz.getDateTimeInTz('Pacific/Auckland')).toBe('2025-01-01 00:00:05');
    expect(DateTz.getDateTimeInTz('America/Toronto')).toBe('2024-12-31 06:00:05');
    expect(DateTz.getDateInTz('America/Toronto', '3/5/2024')).toBe('2024-03-05');
  });

  it("follow the device's clock without a zone", () => {
    expect(DateTz.getDateTime(new Date(2024, 2, 5, 13, 7))).toBe('2024-03-05 13:07:00');
    expect(+newDate({ asDate: true, asFormat: 'yyyy' })).toBe(Date.now());
  });

  it('show an instant by the clock of another zone', () => {
    const date = toTzDate('Asia/Kolkata')('2024-03-05T10:00:00Z');
    // The getters show the zone's clock, 10:00 plus 5:30, while the instant behind the date stays
    // the same.
    expect([date.getHours(), date.getMinutes(), +date]).toEqual([15, 30, Date.UTC(2024, 2, 5, 10)]);
  });
});

it.each([
  ['YYYY-MM-DD hh:mm A [at]', '2024-03-05 12:07 AM at'],
  ['yyyy-MM-dd HH:mm:ss', '2024-03-05 00:07:09'],
  ['MMM dd, y HH:mm', 'Mar 05, 2024 00:07'],
  ['ddd, MMMM D', 'Tue, March 5'],
  ['', '2024-03-05T00:07:09+05:30'],
])('writes a date by the pattern "%s"', (pattern, text) => {
  // 18:37:09 UTC on 4 March is 00:07:09 on 5 March in Kolkata, so a pattern that used UTC would
  // show the wrong day.
  const date = toTzDate('Asia/Kolkata')(Date.UTC(2024, 2, 4, 18, 37, 9));
  expect(format(date, pattern)).toBe(text);
});

describe('formatDate', () => {
  const settings = (dateFormat: string, timeFormat = 'hh:mm A') => ({
    dateFormat: () => dateFormat,
    timeFormat: () => timeFormat,
    timezone: () => 'America/Toronto',
  });
  const us = settings('MM/DD/YYYY');
  const iso = settings('YYYY-MM-DD', 'HH:mm');

  // Unlike parseDate, formatDate refuses 30 February instead of rolling it over. Numbers, and
  // texts of digits, are seconds rather than milliseconds. With both formats empty, the mode "all"
  // leaves just the space between date and time.
  it.each<[DateMode, ReturnType<typeof settings>, Date | string | number | null, string]>([
    ['all', us, '2025-07-05 14:30:00', '07/05/2025 02:30 PM'],
    ['all', iso, '2025-07-05T14:30:00', '2025-07-05 14:30'],
    ['all', settings('', ''), '2025-07-05', ' '],
    ['date', us, +new Date(2025, 6, 5, 23) / 1000, '07/05/2025'],
    ['date', us, String(+new Date(2025, 6, 5, 23) / 1000), '07/05/2025'],
    ['date', us, new Date(2025, 6, 5), '07/05/2025'],
    ['date', us, 'soon', 'Invalid date'],
    ['date', us, '2025-13-01', 'Invalid date'],
    ['date', us, '0000-00-00', 'Invalid date'],
    ['all', us, '2025-02-30 10:00:00', 'Invalid date'],
    ['date', us, '2024-02-29', '02/29/2024'],
    ['date', us, 'Jul 05 2025', '07/05/2025'],
    ['date', us, null, ''],
    ['time', us, '14:30', '02:30 PM'],
    ['time', us, '14:30:59', '02:30 PM'],
    ['time', iso, '2025-07-05 09:05:00', '09:05'],
    ['dayMonth', us, '2025-07-05', '07/05'],
    ['dayMonth', settings('MMM DD, YYYY'), '2025-07-05', 'Jul 05'],
    ['dayMonth', iso, '2025-07-05', '05 Jul'],
    ['dateChat', us, '2025-07-05', '05 Jul'],
  ])('in the mode "%s" by %o writes %s as "%s"', (mode, company, value, text) =>
    expect(formatDate(company, value, mode)).toBe(text),
  );

  it("counts the days that have passed by the company's clock", () => {
    // Toronto's clock went forward in the night to the 10th
    vi.useFakeTimers({ now: Date.parse('2024-03-10T12:00:00-04:00') });
    const days = (value: string) => formatDate(us, value, 'expire');
    // Only 23 hours have passed, but Toronto's clock shows noon again, so this counts as a full
    // day; one minute less gives 0. Days still to come are negative.
    expect(days('2024-03-09T12:00:00-05:00')).toBe(1);
    expect(days('2024-03-09T12:01:00-05:00')).toBe(0);
    expect(days('2024-03-12T12:00:00-04:00')).toBe(-2);
    // An unknown time zone must not make the count fail: exactly 72 hours still give 3.
    const nowhere = { ...us, timezone: () => 'Mars/Olympus' };
    expect(formatDate(nowhere, '2024-03-07T12:00:00-04:00', 'expire')).toBe(3);
    vi.useRealTimers();
  });
});
