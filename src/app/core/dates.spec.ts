import { DateTz, newDate, parseDate, toTzDate } from './dates';

describe('parseDate', () => {
  it.each([
    ['2024.3.5', new Date(2024, 2, 5)],
    ['2024-03-05', new Date(2024, 2, 5)],
    ['03/05/2024', new Date(2024, 2, 5)],
    ['2024-03', new Date(2024, 2, 1)],
    ['2024', new Date(2024, 0, 1)],
    ['2024-02-30', new Date(2024, 2, 1)],
    ['2024-03-05T10:00:00Z', new Date(Date.UTC(2024, 2, 5, 10))],
    [1709632800000, new Date(Date.UTC(2024, 2, 5, 10))],
  ])('reads %s', (input, date) => expect(parseDate(input)).toEqual(date));

  it.each([
    ['2024-13-01', 'Error: Invalid date'],
    ['01/32/2024', 'Error: Invalid date'],
    ['3/5', 'Error'],
    ['soon', 'Error'],
    [new Date(NaN), 'Error'],
  ])('refuses %s', (input, reason) => {
    expect(() => parseDate(input)).toThrow(new Error(`Invalid Date object provided. ${reason}`));
  });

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
    expect([date.getHours(), date.getMinutes(), +date]).toEqual([15, 30, Date.UTC(2024, 2, 5, 10)]);
  });
});
