/*
 * Signs in as seeded users and asks the tracker for the weeks of several dates, then checks the
 * week's bounds, the state of today and the hours worked. It depends on the seeded users and their
 * work times.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { today } from './clock.ts';
import type { TrackerData } from './records.ts';
import { start } from './testing.ts';

test('the week around any date shows who worked when, and today who is at work', async () => {
  const { get, tokenOf } = await start();
  const tracker = async (name: string, date: string): Promise<TrackerData> =>
    (await get(`app/tracker/${date}`, await tokenOf(name))).body.data;

  // This date is a Sunday, so its week began on Monday, 26 February.
  const sunday = await tracker('diego.ramos', '2024-03-03');
  assert.deepEqual(
    [sunday.first_day, sunday.last_day, ...Object.keys(sunday.days)].slice(0, 4),
    ['2024-02-26', '2024-03-03', '2024-02-26', '2024-02-27'],
    'over the end of a leap February',
  );

  const date = today();
  assert.equal(sunday.date, date);
  assert.ok(sunday.login_time && !sunday.logout_time, 'clocked in, whatever week is asked for');
  assert.equal(sunday.current_login_row?.id, sunday.login_rec_id);

  // Parsed and printed in UTC, so the local time zone can't shift the day.
  const lastWeek = new Date(Date.parse(date) - 7 * 24 * 3600_000).toISOString().slice(0, 10);
  const days = Object.values((await tracker('lea.martin', lastWeek)).days);
  const worked = days.filter((day) => day.worked_tracked_seconds > 0);
  assert.equal(worked.length, 5);
  for (const { worked_start, worked_end, worked_lunch_seconds } of worked) {
    // Times of the form HH:MM:SS sort as text in the order of the clock.
    assert.ok('08:00:00' <= worked_start && worked_start < worked_end, worked_start);
    assert.ok(worked_lunch_seconds > 0);
  }
  assert.equal((await tracker('hugo.berg', date)).login_time, '');
  assert.equal((await get('app/tracker/2024-13-01', await tokenOf('hugo.berg'))).status, 400);
});
