/*
 * Tests the working day of a crew over a started server: the leader's dashboard, expenses, and
 * hours that arrive both from a member's tracker and from the leader's corrections. The tests
 * mostly write through one call and read back through the dashboard, where a member's times, total
 * and expenses meet. Each test that needs a server starts its own, so they share no records. Hours
 * are entered in the first minutes after midnight, and totals are in hours rounded to two places,
 * so one minute is 0.02.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { addDays, at, today } from '../core/clock.ts';
import { start } from '../testing.ts';
import { paydayOf } from './paydays.ts';
import type { FwDashboard, FwMember } from './records.ts';

/**
 * Diego leads today's crew and Nia belongs to it. Lea doesn't, which the refusals below depend on.
 */
const [diego, nia, lea] = [4, 5, 7];
const date = today();
/**
 * The last Friday before today, 1 to 7 days back. On a Wednesday (3) it is -1 - 4, five days ago;
 * on a Saturday it is yesterday, and on a Friday the one a week before. The date is parsed as UTC,
 * so the weekday must be read as UTC too.
 */
const lastFriday = addDays(date, -1 - ((new Date(date).getUTCDay() + 1) % 7));

/**
 * Starts a server with the leader signed in. `day` and `member` ask the server at each call, so
 * they show the state after the latest change.
 */
async function withCrew() {
  const server = await start();
  const leader = await server.as('diego.ramos');
  const day = async (asked = date): Promise<FwDashboard> => leader.data(`/jobs/dashboard/${asked}`);
  const member = async (id: number, asked = date): Promise<FwMember> =>
    (await day(asked)).members.find((one) => one.id === id)!;
  return { server, leader, day, member };
}

test('the dashboard shows the crew of the day with all that it needs', async () => {
  const { server, leader, day } = await withCrew();
  const shown = await day();
  // The empty logout means that Diego's time is still running; a later test closes this entry.
  assert.partialDeepStrictEqual(shown, {
    team: { team_leader_user_id: diego },
    members: [
      { id: diego, times: [{ logout: '' }], pivot: { employee_team_id: shown.teamId, weight: 0 } },
      { id: nia },
    ],
    equipment: [{ name: 'Bucket truck 1', pivot: { equipment_driver_id: diego } }],
    tools: [{ name: 'Climbing kit 1' }],
  });
  // The dashboard must list the same jobs in the same order as the agenda for this one day.
  const jobs = (await leader.data(`/jobs/agenda/${date}/${date}`)).jobs.events;
  assert.deepEqual(
    shown.events.map(({ id }) => id),
    jobs.map(({ id }: { id: number }) => id),
  );
  const names = shown.suggested_tools.map(({ name }) => name);
  // Suggestions may come from several jobs, but a tool is named once.
  assert.ok(names.length && new Set(names).size === names.length && shown.addons.length);
  // Without a crew the reply is an empty list, not a dashboard with empty fields.
  assert.deepEqual(await (await server.as('amir.saleh')).data(`/jobs/dashboard/${date}`), []);
});

// A locked date gets the day before itself as its pay day, as the 3rd gives the 2nd. An open date
// gets the next Friday, as the 5th gives the 11th. The last pay day itself, the 4th, is locked as
// well.
test('a date is locked once its wages are paid', () => {
  const cases = [
    // on Wednesday the 9th the last pay day was Friday the 4th
    ['2026-12-03', '2026-12-02'],
    ['2026-12-04', '2026-12-03'],
    ['2026-12-05', '2026-12-11'],
    ['2026-12-09', '2026-12-11'],
    ['2026-12-12', '2026-12-18'],
  ] as const;
  // The clock is held on a Wednesday, because the result depends on the present day as well as on
  // the date asked for.
  at('2026-12-09 10:00:00', () => {
    for (const [day, payday] of cases) assert.equal(paydayOf(day), payday, day);
  });
});

test('a leader keeps one record of expenses for each member and day', async () => {
  const { server, leader, day, member } = await withCrew();
  const { teamId } = await day();
  const save = (more: object) => ({ team_id: teamId, user_id: nia, date, lunch: 12.5, ...more });
  const first = await leader.data('/jobs/save_expenses/-1', save({}));
  // Again -1 is sent instead of the record's id, so the record must be found by member and day.
  // The amount sent as text comes back as a number.
  const again = await leader.data('/jobs/save_expenses/-1', save({ extra: '8', note: 'Fuel' }));
  assert.deepEqual(again, first);
  assert.partialDeepStrictEqual((await member(nia)).expenses, {
    ...{ expense_id: first.expense_id, lunch: 12.5, extra: 8, note: 'Fuel', lunch_approved: 0 },
  });

  // Uses that Friday's own team and its leader, so that the paid wages are what it is refused for.
  const old = {
    ...save({}),
    team_id: (await day(lastFriday)).teamId,
    user_id: diego,
    date: lastFriday,
  };
  // In this order: a member who isn't the leader, a day whose wages are paid, and somebody outside
  // the crew.
  const refusals = [
    [403, await server.as('nia.brooks'), save({})],
    [409, leader, old],
    [400, leader, save({ user_id: lea })],
  ] as const;
  for (const [status, user, body] of refusals) {
    assert.equal((await user.post('/jobs/save_expenses/-1', body)).status, status);
  }
});

test('hours are corrected by the leader or the member, and the tracker follows', async () => {
  const { server, leader, member } = await withCrew();
  const helper = await server.as('nia.brooks');
  const time = (login: string, logout: string, more: object = {}) => ({
    ...{ date, member: nia, data: { login, logout, ...more } },
  });
  // Returns the body even of a refusal, since the reason stands in its `error`.
  const set = async (body: object, user = leader) =>
    (await user.post('/payroll/setTeamMemberTime', body)).body;

  const { login_id, total_hrs } = await set(time('00:00', '00:01'));
  assert.equal(total_hrs, 0.02);
  // The same time entered by the member herself gives the same record, neither a second one nor an
  // overlap.
  assert.equal((await set(time('00:00', '00:01'), helper)).login_id, login_id);
  assert.equal((await helper.data(`/tracker/${date}`)).today_tracked_seconds, 60);

  // Taken before the refusals, to show later that closing the entry keeps its id.
  const open = (await member(diego)).login_id!;
  // Each case breaks one rule, and the pattern tells which one answered. 00:00 to 00:02 overlaps
  // the minute entered above because it names no entry to replace. Where no user is given, the
  // leader asks.
  const refusals: [RegExp, object, typeof leader?][] = [
    [/before/, time('00:01', '00:01')],
    [/overlaps/, time('00:00', '00:02')],
    [/to come/, { ...time('07:00', '08:00'), date: addDays(date, 1) }],
    [/paid/, { ...time('04:00', '05:00'), date: lastFriday }],
    [/leader/, { ...time('00:00', '00:01'), member: diego }, helper],
    [/leader/, { ...time('00:00', '00:01'), member: lea }],
    [/missing/, time('', '00:01')],
  ];
  for (const [why, body, user] of refusals) assert.match((await set(body, user)).error, why);
  // The same request, with the same mark, is sent again at the end of the test and must then
  // succeed: a refusal must not be kept as the answer to its mark.
  const held = { ...time('00:00', '00:02'), request_mark: 'held' };
  assert.match((await set(held)).error, /overlaps/);

  // the entry that is still open is closed
  const closed = { ...time('00:00', '00:01', { login_id: open }), member: diego };
  assert.equal((await set(closed)).login_id, open);
  assert.equal((await leader.data(`/tracker/${date}`)).current_login_row, null);

  const entry = { date, member: nia, login_id };
  // A second tap on delete finds nothing to remove and must get the same answer as the first.
  for (let tap = 0; tap < 2; tap++) {
    assert.deepEqual((await leader.post('/payroll/delTeamMemberTime', entry)).body, {
      total_hrs: 0,
    });
  }
  // nothing is in the way any more
  assert.equal((await set(held)).total_hrs, 0.03);
});

test('a time may follow directly on one that has ended within the same minute, and no second counts twice', async () => {
  const { server, leader, member } = await withCrew();
  const helper = await server.as('nia.brooks');
  // Ends at 00:01:20, which is shown as 00:01, so the leader's entry from 00:01 seems to follow
  // directly although it shares 20 seconds with this one.
  const [login, logout] = [`${date}T00:00:00`, `${date}T00:01:20`];
  await helper.data('/tracker/timer', { login, logout });
  const data = { login: '00:01', logout: '00:03' };
  await leader.post('/payroll/setTeamMemberTime', { date, member: nia, data });
  // 80 seconds and the remaining 100 make 180, which is 0.05 hours. Counting the shared 20 seconds
  // twice would give 200 seconds and 0.06.
  assert.partialDeepStrictEqual(await member(nia), { times: [{}, data], total_hrs: 0.05 });
});

test('a break counts whose end arrives after the leader has entered the evening', async () => {
  const { server, leader, member } = await withCrew();
  const helper = await server.as('nia.brooks');
  const clock = (login: string, logout: string) =>
    helper.data('/tracker/timer', { login: `${date}T${login}`, logout: `${date}T${logout}` });
  await clock('00:00:00', '00:01:00');
  const { login_id } = await member(nia);
  // The leader stretches the only known entry to 00:03, not knowing of a break from 00:01 to
  // 00:02.
  const data = { login: '00:00', logout: '00:03', login_id };
  await leader.post('/payroll/setTeamMemberTime', { date, member: nia, data });
  // The second clock-in reveals the break, so the stretched entry has to be split around it.
  await clock('00:02:00', '00:03:00');
  const times = [
    { login: '00:00', logout: '00:01' },
    { login: '00:02', logout: '00:03' },
  ];
  assert.partialDeepStrictEqual(await member(nia), { times });
});

test('a clock-in that arrives late leaves a time alone which the leader has moved behind its former end', async () => {
  const { server, leader, member } = await withCrew();
  const helper = await server.as('nia.brooks');
  await helper.data('/tracker/timer', { login: `${date}T00:00:00`, logout: `${date}T00:01:00` });
  const { login_id } = await member(nia);
  // Moves the entry from the first minute to 00:02 to 00:04, behind the end that the tracker had
  // reported.
  const data = { login: '00:02', logout: '00:04', login_id };
  await leader.post('/payroll/setTeamMemberTime', { date, member: nia, data });
  // This start lies within the moved time. It must neither cut it short nor add another entry, so
  // the total stays at two minutes, 0.03 hours.
  await helper.data('/tracker/timer', { login: `${date}T00:03:00` });
  assert.partialDeepStrictEqual(await member(nia), { times: [data], total_hrs: 0.03 });
});

test('a forgotten clock-out that came on the next morning is corrected on each of the two days', async () => {
  const { server, leader, member } = await withCrew();
  const helper = await server.as('nia.brooks');
  const tomorrow = addDays(date, 1);
  const timesOn = async (day: string) =>
    (await member(nia, day)).times.map(({ login, logout }) => `${login} ${logout}`);
  // Clocks in today and out at 06:30 tomorrow, which shows as a time on both days, divided at
  // midnight.
  const forget = async (login: string) => {
    await helper.data('/tracker/timer', {
      ...{ login: `${date}T${login}:00`, logout: `${tomorrow}T06:30:00` },
    });
    return (await member(nia)).login_id;
  };
  // Reads the id from the dashboard of the day concerned, as the part to be removed is the one
  // shown there.
  const remove = async (day: string) => {
    const { login_id } = await member(nia, day);
    await leader.post('/payroll/delTeamMemberTime', { date: day, member: nia, login_id });
  };

  // Shortening today's part must leave the morning's part, 00:00 to 06:30, to be corrected on its
  // own day.
  const data = { login: '00:00', logout: '00:01', login_id: await forget('00:00') };
  const { body } = await leader.post('/payroll/setTeamMemberTime', { date, member: nia, data });
  assert.equal(body.total_hrs, 0.02);
  assert.deepEqual(
    [await timesOn(date), await timesOn(tomorrow)],
    [['00:00 00:01'], ['00:00 06:30']],
  );
  await remove(tomorrow);
  assert.deepEqual([await timesOn(date), await timesOn(tomorrow)], [['00:00 00:01'], []]);

  // Now the morning is removed without correcting the evening first. Today's part then ends at
  // midnight, shown as 00:00. The start at 00:05 keeps clear of the minute entered before.
  await forget('00:05');
  await remove(tomorrow);
  assert.deepEqual(
    [await timesOn(date), await timesOn(tomorrow)],
    [['00:00 00:01', '00:05 00:00'], []],
  );
});

test('a clock-out that a member has forgotten can be entered for the next day, too', async () => {
  const { server, leader, member } = await withCrew();
  const helper = await server.as('nia.brooks');
  const yesterday = addDays(date, -1);
  // Clocked in yesterday and not out, so today's dashboard shows the same entry as running since
  // 00:00.
  await helper.data('/tracker/timer', { login: `${yesterday}T21:00:00` });
  const { login_id, times } = await member(nia);
  assert.deepEqual(times, [{ login: '00:00', logout: '', login_id }]);

  // Uses the id of yesterday's clock-in, so this closes the running entry instead of adding one.
  const data = { login: '00:00', logout: '00:01', login_id };
  const { body } = await leader.post('/payroll/setTeamMemberTime', { date, member: nia, data });
  // The total covers today's minute, not the three hours of the evening before.
  assert.deepEqual(body, { login_id, total_hrs: 0.02 });
  assert.equal((await helper.data(`/tracker/${date}`)).current_login_row, null);
});
