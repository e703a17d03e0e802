/*
 * Checks clocking in and out through the calls of a started server, and reads the results back
 * from the week that the tracker returns. Each test starts its own server, whose seed gives some
 * users two weeks of shifts. Hugo begins without any shift, so the expected sums for him come from
 * what a test sends and nothing else. Times are sent as local clock times of today or of a fixed
 * date, and no test waits for time to pass.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { addDays, today } from '../core/clock.ts';
import { start } from '../testing.ts';
import type { TrackerData } from './records.ts';

test('the week around any date shows who worked when, and today who is at work', async () => {
  const { get, tokenOf } = await start();
  const tracker = async (name: string, date: string): Promise<TrackerData> =>
    (await get(`app/tracker/${date}`, await tokenOf(name))).body.data;

  // Weeks begin on Monday, so a Sunday is the last day of its week: 3 March 2024 belongs to the
  // one from 26 February.
  const sunday = await tracker('diego.ramos', '2024-03-03');
  assert.deepEqual(
    [sunday.first_day, sunday.last_day, ...Object.keys(sunday.days)].slice(0, 4),
    ['2024-02-26', '2024-03-03', '2024-02-26', '2024-02-27'],
    'over the end of a leap February',
  );

  // These fields describe today even though a week of 2024 was asked for. Diego is the user whom
  // the seed leaves at work.
  const date = today();
  assert.equal(sunday.date, date);
  assert.ok(sunday.login_time && !sunday.logout_time, 'clocked in, whatever week is asked for');
  assert.equal(sunday.current_login_row?.id, sunday.login_rec_id);

  // The seed covers the 14 days before today without weekends. The week around the day seven days
  // ago begins at most 13 days ago and ends yesterday at the latest, so its five working days are
  // there on whatever day the test runs.
  const lastWeek = new Date(Date.parse(date) - 7 * 24 * 3600_000).toISOString().slice(0, 10);
  const days = Object.values((await tracker('lea.martin', lastWeek)).days);
  const worked = days.filter((day) => day.worked_tracked_seconds > 0);
  assert.equal(worked.length, 5);
  for (const { worked_start, worked_end, worked_lunch_seconds } of worked) {
    assert.ok('08:00:00' <= worked_start && worked_start < worked_end, worked_start);
    assert.ok(worked_lunch_seconds > 0);
  }
  assert.equal((await tracker('hugo.berg', date)).login_time, '');
  assert.equal((await get('app/tracker/2023-02-29', await tokenOf('hugo.berg'))).status, 400);
});

/**
 * Binds the tracker calls to one user's token. The server is passed in, so that two users can act
 * on the same data.
 */
async function clockOf(name: string, server: Awaited<ReturnType<typeof start>>) {
  const token = await server.tokenOf(name);
  return {
    send: (body: object) => server.post('app/tracker/timer', body, token),
    week: async (date: string): Promise<TrackerData> =>
      (await server.get(`app/tracker/${date}`, token)).body.data,
  };
}

test('clocking in and out counts once, also from two devices, and only for oneself', async () => {
  const server = await start();
  const [hugo, olivia] = [await clockOf('hugo.berg', server), await clockOf('olivia.hart', server)];
  const at = (clock: string) => `${today()}T${clock}`;

  // Without an `id`, `clockOut` takes the user's latest shift that began by then. Even a closed
  // shift of an earlier day would do, so the refusal depends on Hugo having none.
  assert.equal((await hugo.send({ logout: at('06:00:00') })).status, 409);
  const opened = (await hugo.send({ login: at('07:00:00') })).body.data;
  const id = opened.new_rec_id;
  // 07:05 lies within the open shift, so `clockIn` returns that shift and the reply is the same as
  // the first.
  assert.deepEqual((await hugo.send({ login: at('07:05:00') })).body.data, opened);
  assert.deepEqual((await hugo.week(today())).current_login_row, { id, login: '07:00:00' });
  // The `id` exists, but it is Hugo's shift: `clockOut` compares the owner before it changes
  // anything.
  assert.equal((await olivia.send({ logout: at('08:00:00'), id })).status, 409);

  const closed = { logout_time: '09:00:00', today_tracked_seconds: 7200 };
  assert.deepEqual((await hugo.send({ logout: at('09:00:00'), id })).body.data, closed);
  assert.deepEqual((await hugo.send({ logout: at('09:30:00'), id })).body.data, closed);

  // 08:50 is exactly 600 seconds before the end at 09:00, which is still within `CLOCKS_DIFFER`.
  // The clock-in is therefore moved to 09:00 instead of being swallowed by the first shift, and 2
  // + 1 hours make 10,800 seconds.
  const both = (await hugo.send({ login: at('08:50:00'), logout: at('10:00:00') })).body.data;
  assert.deepEqual([both.login_time, both.today_tracked_seconds], ['09:00:00', 10_800]);

  for (const body of [{}, { login: '7:00' }, { login: at('25:00:00') }]) {
    assert.equal((await hugo.send(body)).status, 400, JSON.stringify(body));
  }
});

test('what a phone without network sends late counts no minute twice, and keeps nobody at work', async () => {
  const server = await start();
  // In a story, ", " separates requests, and "in … out …" is a single request with both times.
  // `hours` is today's closed working time, and `since` the start of the shift that is still open,
  // if there is one. In the first story, the late 08:00 is closed at 08:10, where the known shift
  // begins: 10 minutes and 7:50 hours make 8.
  const cases: [story: string, hours: number, since?: string][] = [
    // a late clock-in ends where the other phone's entry begins
    ['in 08:10, out 16:00, in 08:00', 8],
    ['in 08:10, in 08:00', 1 / 6, '08:10:00'],
    ['in 13:00, in 08:00 out 12:00', 4, '13:00:00'],
    ['in 08:10, in 08:00 out 12:00', 4],
    // the user was at work already
    ['in 08:10, out 16:00, in 08:20', 47 / 6],
    // the other phone has closed the entry and opened another one, which lasted at that time or didn't
    ['in 08:00, out 12:00, in 13:00, out 16:00 of first', 7],
    ['in 08:00, out 12:00, in 13:00, out 12:30 of first', 4, '13:00:00'],
    // this one has never heard which entry its clock-in has opened
    ['in 08:00, out 12:00, in 13:00, out 12:30 of unknown', 4, '13:00:00'],
    ['in 08:00, out 12:00, out 12:10 of unknown', 4],
    // a break on the phone without network, while the other one has ended the day
    ['in 08:00, out 17:00, out 12:00 of first, in 13:00', 8],
    ['in 08:00, out 17:00, out 12:00 of first, in 13:00 out 16:00', 8],
    // the same, if it has clocked in a little earlier than the other one
    ['in 08:10, out 17:00, in 08:00 out 12:00, in 13:00 out 17:00', 8],
  ];
  for (const [story, hours, since] of cases) {
    // The sums start from zero in each story, so the shifts of the one before must be gone. The
    // token is fetched after the reset.
    await server.post('dev/reset');
    const hugo = await clockOf('hugo.berg', server);
    const timeIn = (step: string, word: string) => {
      const [, clock] = new RegExp(`${word} (\\S+)`).exec(step) ?? [];
      return clock && `${today()}T${clock}:00`;
    };
    // Ids of the replies to clock-ins, in the order of the story. A reply names the open shift if
    // there is one, so an id may be in here twice.
    const ids: number[] = [];
    for (const step of story.split(', ')) {
      const [login, logout] = [timeIn(step, 'in'), timeIn(step, 'out')];
      // Only a clock-out on its own names a shift. With a clock-in in the same request, the server
      // uses the shift of that clock-in; for "unknown" it has to find one by the time.
      const isNamed = logout && !login && !step.endsWith('unknown');
      const id = isNamed ? ids.at(step.endsWith('first') ? 0 : -1) : undefined;
      const { new_rec_id } = (await hugo.send({ login, logout, id })).body.data;
      if (new_rec_id) ids.push(new_rec_id);
    }
    const { today_tracked_seconds, current_login_row } = await hugo.week(today());
    // Comparing fractions exactly works here, because both sides are the same quotient: 28,200 /
    // 3600 and 47 / 6 round to the same number.
    assert.deepEqual(
      [today_tracked_seconds / 3600, current_login_row?.login],
      [hours, since],
      story,
    );
  }
});

test('time before the start of the working day is not counted for whom it is checked', async () => {
  const lea = await clockOf('lea.martin', await start());
  assert.equal((await lea.send({ login: `${today()}T07:10:00` })).body.data.login_time, '08:00:00');
  // The clock-out at 07:40 is before the shift's counted start. `clockOut` finds the shift only
  // because it raises 07:40 to 08:00 for the search, and it then ends it at its own start, so that
  // the day gets 0 and not a negative time.
  assert.deepEqual((await lea.send({ logout: `${today()}T07:40:00` })).body.data, {
    logout_time: '08:00:00',
    today_tracked_seconds: 0,
  });
});

test('work over midnight goes on, and each day gets its share', async () => {
  const hugo = await clockOf('hugo.berg', await start());
  const yesterday = addDays(today(), -1);
  await hugo.send({ login: `${yesterday}T22:00:00` });
  const running = await hugo.week(yesterday);
  // It stays one shift in the table. `dayTotals` cuts it at midnight for each day: today shows it
  // from 00:00, and yesterday has 22:00 to 24:00, which counts although the shift is still open.
  assert.equal(running.current_login_row?.login, '00:00:00');
  assert.equal(running.days[yesterday]?.worked_tracked_seconds, 7200);

  await hugo.send({ logout: `${today()}T01:30:00` });
  const over = await hugo.week(yesterday);
  assert.deepEqual(
    [over.days[yesterday]?.worked_tracked_seconds, over.today_tracked_seconds, over.login_rec_id],
    [7200, 5400, null],
  );
});

test('a night in which the clock is put forward or back has the hours that were worked', async () => {
  const hugo = await clockOf('hugo.berg', await start());
  for (const [date, hours] of [
    ['2026-03-08', 5],
    ['2025-11-02', 7],
  ] as const) {
    // Both shifts last six hours by the clock on the wall. Subtracting the times as if they were
    // UTC, as `secondsOf` reads them, would give 6 twice; the real instants give 5 and 7.
    await hugo.send({ login: `${date}T00:00:00`, logout: `${date}T06:00:00` });
    const { days } = await hugo.week(date);
    assert.equal(days[date]?.worked_tracked_seconds, hours * 3600, date);
  }
});
