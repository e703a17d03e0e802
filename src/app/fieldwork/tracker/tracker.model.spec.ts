/*
 * Pins down how working time is written and counted, including taps on the clock that still wait
 * to be sent. The moments are fixed and carry their UTC offset, and the company's zone is passed
 * along, so the hours don't depend on the clock or zone of the machine that runs the tests.
 * Expected hours include those already tracked in the sample data, not just the time since the
 * login.
 */
import {
  asOf,
  clockText,
  elapsedSeconds,
  trackerDays,
  transformTrackedSeconds,
  wallClock,
  withWaiting,
} from './tracker.model';
import { atWork, trackerData } from './tracker.testing';

describe('working time', () => {
  // 3725 seconds are 1 hour, 2 minutes and 5 seconds. Negative or absent values are written as
  // zero, and hours don't wrap at 24: 360,000 seconds give 100.
  it.each([
    [3725, '01:02', '01:02:05', '1h 2min'],
    [-5, '00:00', '00:00:00', '0h 0min'],
    [undefined, '00:00', '00:00:00', '0h 0min'],
    [360_000, '100:00', '100:00:00', '100h 0min'],
  ])('writes %s seconds', (seconds, ...texts) => {
    const formats = ['hh:mm', 'hh:mm:ss', 'h:m'] as const;
    expect(formats.map((as) => transformTrackedSeconds(seconds, as))).toEqual(texts);
  });

  it.each([
    ['00:05:00', '12:05 AM'],
    ['15:30', '03:30 PM'],
    ['', '---'],
    ['25:61:00', '---'],
  ])('writes the time of day "%s"', (clock, text) => expect(clockText(clock)).toBe(text));

  // The sample brings 1 tracked hour, so 07:00 to 09:30 gives 1 + 2.5 = 3.5. In the night of the
  // clock change, 01:00 to 04:00 is only 2 hours, hence 3. Work since yesterday counts from
  // midnight, without yesterday's tracked hour.
  it.each([
    ['at work', atWork('07:00:00'), '2025-03-19T09:30:00-04:00', 3.5],
    [
      'clocked out',
      { ...atWork('07:00:00'), logout_time: '08:00:00' },
      '2025-03-19T09:30:00-04:00',
      1,
    ],
    ['before the working day begins', atWork('08:00:00'), '2025-03-19T07:30:00-04:00', 1],
    ['a login that is no time', atWork('soon'), '2025-03-19T09:30:00-04:00', 1],
    [
      'the night when clocks go forward',
      { ...atWork('01:00:00'), date: '2025-03-09' },
      '2025-03-09T04:00:00-04:00',
      3,
    ],
    ['at work since yesterday', atWork('22:00:00'), '2025-03-20T00:30:00-04:00', 0.5],
    [
      'known from yesterday only',
      { ...atWork('07:00:00'), logout_time: '08:00:00' },
      '2025-03-20T09:00:00-04:00',
      0,
    ],
  ])("counts today's hours on the company's clock: %s", (_, changes, time, hours) => {
    const [now, zone] = [Date.parse(time), 'America/Toronto'];
    // The day is taken from the company's wall clock, so data of an earlier date is first brought
    // to today before the seconds are counted.
    const today = asOf(wallClock(now, zone).slice(0, 10), trackerData(changes));
    expect(elapsedSeconds(today, now, zone)).toBe(hours * 3600);
  });

  it("counts a clock-in of today behind yesterday's clock-out, when both wait", () => {
    const sinceYesterday = {
      login_time: '00:00:00',
      current_login_row: { id: 41, login: '00:00:00' },
    };
    // The order matters, as `reduce` applies each tap to the result of the one before: yesterday's
    // clock-out ends the shift that seemed to run since midnight, then the new one begins at 07:00
    // with nothing tracked.
    const waiting = [{ logout: '2025-03-18T17:00:00' }, { login: '2025-03-19T07:00:00' }];
    const today = waiting
      .map((times) => ({ lat: null, lng: null, ...times }))
      .reduce(
        (data, one) => withWaiting(data, one, 'America/Toronto'),
        trackerData(sinceYesterday),
      );
    expect(today).toMatchObject({ logout_time: '', current_login_row: { login: '07:00:00' } });
    expect(today.today_tracked_seconds).toBe(0);
  });

  // The wall clock shows 3 hours between the taps, but 2 have passed; with the sample's tracked
  // hour that makes 3, not 4.
  it('counts a clock-out that waits by the hours that have passed when the clocks went forward', () => {
    const night = trackerData({ ...atWork('01:00:00'), date: '2025-03-09' });
    const request = { lat: null, lng: null, logout: '2025-03-09T04:00:00' };
    expect(withWaiting(night, request, 'America/Toronto').today_tracked_seconds).toBe(3 * 3600);
  });

  it("makes the week's columns in the user's language", () => {
    // Only today's column is compared. Its 3 hours are 12.5 percent of 24.
    const days = trackerDays(trackerData().days, '2025-03-19', 'es');
    expect(days.filter((day) => day.isToday)).toEqual([
      {
        fullDate: '2025-03-19',
        workTime: '03:00',
        name: 'mié',
        date: '03/19',
        percentage: 12.5,
        isToday: true,
      },
    ]);
  });
});
