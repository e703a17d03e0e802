/*
 * Checks how replies of the server become a crew's day and how changes are laid over that day.
 * `day` sends raw records through `toFwDashboardData`, so the tests of `withChange` start from the
 * same normalised shape that the app uses. The changes are built as calls with a path and a body,
 * with or without a reply. Sorting, the checks of entered times and the shortening of notes are
 * tested on plain values.
 */
import type { FwMember } from '../../../../server/fieldwork/records';
import { beginningOf } from './beginning-of';
import {
  DELETE_TIME,
  faultOf,
  getDefaultFwDashboardData,
  SAVE_EXPENSES,
  SAVE_TIME,
  sortByStart,
  toFwDashboardData,
  withChange,
} from './dashboard.model';

const DAY = '2026-05-04';

/**
 * The 4 hours match the single entry from 08:00 to 12:00. Keep them in step, as the expected
 * totals below are counted from them.
 */
const member = (id: number, fields: object = {}) =>
  ({
    id,
    total_hrs: 4,
    times: [{ login: '08:00', logout: '12:00', login_id: 7 }],
    ...fields,
  }) as FwMember;
const day = (fields: object = {}) =>
  toFwDashboardData({ teamId: 3, members: [member(4), member(5)], ...fields }, DAY);

describe("a crew's day", () => {
  // A crew id of 0 is falsy and becomes `DEFAULT_TEAM_ID`. The `id` comes from the clock, so only
  // its type can be compared.
  it.each([[[]], [undefined], [null], [{ teamId: 0 }]])('has no crew when %o came', (data) => {
    expect(toFwDashboardData(data, DAY)).toEqual({
      ...getDefaultFwDashboardData(DAY),
      id: expect.any(Number),
    });
  });

  it('takes what comes in other shapes', () => {
    const events = { a: { id: 1, tags: { x: { name: 'Cable' } } } };
    const tags = [[{ name: 'Wasps' }, { name: 'Dog' }], [{ name: 'Gate' }]];
    const spent = { expense_id: 9, lunch: '12.50', extra: null };
    // Member 4 has an empty list for expenses and gets the defaults with id -1. Member 5 has a
    // record, whose "12.50" becomes 12.5 and whose null becomes 0. The weights 0 and 1 are the
    // places in the list, as no `pivot` is sent.
    const members = [
      member(4, { expenses: [] }),
      member(5, { expenses: spent, employee_worked: [] }),
    ];
    const made = day({ events, tags, members, suggested_tools: { 1: { name: 'Rope' } } });
    expect(made).toMatchObject({
      events: [{ id: 1, tags: [{ name: 'Cable' }], addons: [] }],
      tags: ['Wasps', 'Dog', 'Gate'],
      suggested_tools: [{ name: 'Rope' }],
      members: [
        {
          pivot: { employee_team_id: 3, user_id: 4, weight: 0 },
          expenses: { lunch: 0, expense_id: -1 },
        },
        { pivot: { weight: 1 }, expenses: { lunch: 12.5, extra: 0, note: '', expense_id: 9 } },
      ],
    });
    // An empty list here means no record, so the key is left out rather than set to undefined.
    expect(made.members[1]).not.toHaveProperty('employee_worked');
    expect(day({ tags: ['Wasps'] }).tags).toEqual(['Wasps']);
  });

  // The pay day must lie before the day shown: 3 May locks 4 May, but 4 May doesn't lock itself.
  // An empty pay day would sort before any date, so it is ruled out first.
  it.each([
    ['2026-05-03', true],
    ['2026-05-04', false],
    ['', false],
  ])('with the pay day %o is locked: %s', (payday, lock) => {
    expect(day({ payday }).lock).toBe(lock);
  });

  it('has its jobs by their time', () => {
    const jobs = ['10:00', '07:30'].map((time) => ({ start_formatted: `${DAY} ${time}:00` }));
    expect(sortByStart(jobs as never)).toEqual([jobs[1], jobs[0]]);
    expect(sortByStart(undefined)).toEqual([]);
  });
});

// The clock reads 10:30:59 and is cut to 10:30, so an end at 10:30 passes and one at 10:31
// doesn't. On another date the clock isn't looked at, which lets 23:00 pass. The start is checked
// before the end, so the last row reports the start though both are too late.
it.each([
  ['08:00', '08:00', '2026-05-01', 'a.clockInGreaterThanOut'],
  ['08:00', '23:00', '2026-05-01', ''],
  ['08:00', '10:30', DAY, ''],
  ['08:00', '10:31', DAY, 'a.clockOutGreaterThanNow'],
  ['10:31', '10:40', DAY, 'a.clockInGreaterThanNow'],
])('times from %s to %s on %s: %o', (login, logout, date, fault) => {
  expect(faultOf({ login, logout }, date, `${DAY}T10:30:59`)).toBe(fault);
});

describe('a change', () => {
  const time = (data: object, login_id?: number) => ({
    path: login_id ? DELETE_TIME : SAVE_TIME,
    body: { date: DAY, member: 4, data, login_id },
  });

  // Adding 2.5 hours to 4 gives 6.5, replacing 4 hours by 3 gives 3, and deleting them gives 0.
  it.each([
    ['adds a time', time({ login: '13:00', logout: '15:30' }), 6.5, 2],
    ['changes a time', time({ login: '08:00', logout: '11:00', login_id: 7 }), 3, 1],
    ['deletes a time', time({}, 7), 0, 0],
  ])(
    '%s once, however often it comes, and takes what the server counts',
    (_, change, hours, count) => {
      // Applied twice, since the day may include the change already. The second pass finds the
      // entry by its id, or by its start and end if it has none, and takes off its hours before
      // adding them again.
      const changed = withChange(withChange(day(), change), change);
      expect(changed.members[0]).toMatchObject({ total_hrs: hours });
      expect(changed.members[0].times).toHaveLength(count);
      expect(changed.members[1]).toEqual(day().members[1]);
      // A reply's total replaces the local count, even where the two differ.
      const taken = withChange(changed, change, { login_id: 8, total_hrs: 2 });
      expect(taken.members[0]).toMatchObject({ total_hrs: 2 });
      expect(taken.members[0].times).toHaveLength(count);
    },
  );

  // The end 00:00 counts as 24, so the old entry has 24 - 3.75 = 20.25 hours and the corrected one
  // 16 - 3.75 = 12.25.
  it('of a time that had no end on its day takes off the hours until midnight', () => {
    const times = [{ login: '03:45', logout: '00:00', login_id: 7 }];
    const forgotten = day({ members: [member(4, { total_hrs: 20.25, times })] });
    const corrected = withChange(forgotten, time({ login: '03:45', logout: '16:00', login_id: 7 }));
    expect(corrected.members[0].total_hrs).toBe(12.25);
  });

  it('of expenses belongs to its day and crew, and takes the id of the reply', () => {
    const body = { team_id: 3, user_id: 5, date: DAY, lunch: 11, extra: 2, note: 'Ferry' };
    // The -1 is the id of expenses that aren't saved yet; the reply's 12 takes its place.
    const change = { path: `${SAVE_EXPENSES}/-1`, body };
    expect(
      withChange(day(), change, { data: { expense_id: 12 } }).members[1].expenses,
    ).toMatchObject({ lunch: 11, extra: 2, note: 'Ferry', expense_id: 12 });
    for (const other of [{ date: '2026-05-05' }, { team_id: 8 }]) {
      expect(withChange(day(), { ...change, body: { ...body, ...other } }).members).toEqual(
        day().members,
      );
    }
  });
});

// The text has 499 + 1 = 500 letters and stays whole although its tags make the string longer. One
// more paragraph gets it cut after the é, with the dots inside the closed paragraph.
it('cuts a long note between its characters, not within its markup', () => {
  const note = `<p><b>${'a'.repeat(499)}</b>é</p>`;
  expect(beginningOf(note)).toBe(note);
  expect(beginningOf(`${note}<p>x</p>`)).toBe(`<p><b>${'a'.repeat(499)}</b>é...</p>`);
});
