/*
 * These tests drive the crew schedule through its calls, signed in as users of a newly started
 * server, and read the results back from the plan of a day. Most of them book work on a day that
 * starts without crews, through a shared helper that makes one crew and hands out ready request
 * bodies. The others use crews and jobs that the server already has for today, because they need
 * work that is on its way or in progress. Ids such as 60017 and 40062 refer to records that exist
 * at the start, so the tests depend on that data.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { addDays, today } from '../core/clock.ts';
import { start } from '../testing.ts';
import type { ScheduleEvent, Team, Workorder } from './records.ts';

/**
 * No crew may exist on this day at the start, because `withTeam` takes the first team it finds
 * there for its own.
 */
const day = addDays(today(), 9);
const dayAfter = addDays(day, 1);
/**
 * User ids, as they are sent in `team_members` and come back in the lists of free members.
 */
const [diego, nia, amir] = [4, 5, 8];

/**
 * Unwraps two promises: `start()` resolves to a server, and its `as()` resolves to the signed-in
 * client that `planned` needs.
 */
type Office = Awaited<ReturnType<Awaited<ReturnType<typeof start>>['as']>>;

/**
 * Reads one day's plan. The events of all teams are joined in team order, and what remains of the
 * reply besides `teams` is gathered in `free`, so comparing two results also compares who and what
 * is available.
 */
async function planned(office: Office, date: string) {
  const { teams, ...free }: { teams: Team[] } & Record<string, { id: number }[]> = (
    await office.get(`/schedule/teams/get/${date}`)
  ).body;
  return { teams, events: teams.flatMap((team) => team.events), free };
}

/**
 * A missing list counts as empty, so a check on it fails as an assertion instead of a TypeError.
 */
const idsOf = (rows: { id: number }[] = []) => rows.map(({ id }) => id);

/**
 * Gives each test its own server with one crew on `day`. `create` returns the raw reply and checks
 * nothing itself, so a caller that cares about the status has to look at it.
 */
async function withTeam(...members: number[]) {
  const server = await start();
  const olivia = await server.as('olivia.hart');
  const create = (team_date: string, team: object) =>
    olivia.post('/schedule/team/create', { team_date, team_crew_id: 3, ...team });
  assert.equal((await create(day, { team_members: members })).status, 200);
  // Creating a team doesn't return its id, so it is read back from the plan.
  const team_id = (await planned(olivia, day)).teams[0]!.team_id;
  // The work order is named twice, at the top and in the line, as the server compares the two.
  // Tests spread this body and override one field to make it wrong.
  const book = (wo_id: number, line: number, from: string, to: string) => ({
    ...{ team_id, wo_id, date: day, start_date: `${day} ${from}`, end_date: `${day} ${to}` },
    services: [{ workorder_id: wo_id, estimate_service_id: line }],
  });
  return { server, olivia, create, team_id, book };
}

test('a day is planned from nothing, and every list shows it', async () => {
  const { olivia, team_id, book } = await withTeam(diego);
  // The weights 0, 1 and 2 put machine 503 between the two people, although members and machines
  // are sent in separate lists. Tool 521 is sent twice and must stay twice.
  await olivia.data('/schedule/team/update', {
    team_id,
    team_leader_user_id: diego,
    team_members: [diego, nia],
    team_members_assoc: [
      { user_id: diego, weight: 0 },
      { user_id: nia, weight: 2 },
    ],
    team_items: [503],
    team_items_assoc: [{ equipment_id: 503, equipment_driver_id: nia, weight: 1 }],
    team_tools: [521, 521],
  });
  // the set of 60022 holds three lines
  const { id } = await olivia.data('/schedule/event/create', book(60022, 40072, '10:00', '12:00'));
  // Booked second but starting first, so the order expected below shows that events are sorted by
  // start and not by creation.
  const other = await olivia.data('/schedule/event/create', book(60017, 40062, '07:00', '08:00'));
  assert.match(String(id), /^\d{13}$/);

  const { teams, events, free } = await planned(olivia, day);
  assert.partialDeepStrictEqual(teams, [
    {
      items: [
        { id: diego, type: 'user' },
        { id: 503, type: 'equipment', driver_id: nia },
        { id: nia, type: 'user' },
      ],
      tools: [{ eq_id: 521 }, { eq_id: 521 }],
      team_estimated_hours: 20,
      team_closed: '0',
    },
  ]);
  assert.deepEqual(idsOf(events), [other.id, id]);
  const [, event] = events as [ScheduleEvent, ScheduleEvent];
  const { bundles_services: work = [] } = event.schedule_event_service[0]!;
  const price = work.reduce((sum, line) => sum + line.service_price, 0);
  // Without this check, an empty bundle would give a sum of 0, and the price comparison below
  // could pass without proving anything.
  assert.ok(price > 0 && work.length === 3);
  assert.partialDeepStrictEqual(event, {
    event_services: [40072],
    event_price: price,
    event_crew: 'CL1, GM, BM1, STU, REP',
    event_equipment: 'Bucket truck, Chip truck',
    workorder: { id: 60022, estimate: { estimates_service: [], lead: { id: 20029 } } },
  });
  // Nia joined the crew through the update and is no longer free; Amir is in no crew that day.
  assert.ok(!idsOf(free.free_members).includes(nia) && idsOf(free.free_members).includes(amir));
  const { teams: figures } = await olivia.data('/schedule/statistics', { date: day });
  assert.equal(figures[team_id].team_amount, teams[0]!.team_amount);

  // A function, because the list is fetched again after the event is deleted.
  const scheduled = async (): Promise<number[]> =>
    idsOf((await olivia.post('/workorders/list/1/99', { filter_schedules: [1] })).body.data);
  assert.ok((await scheduled()).includes(60017));
  const { schedules }: Workorder = await olivia.data('/workorders/fetch/60017');
  assert.deepEqual(idsOf(schedules), [other.id]);

  // a bare list; the one that is gone stops nobody
  const moved = { start_date: `${day} 12:00`, end_date: `${day} 13:30` };
  await olivia.data('/schedule/event/update', [{ id: 1 }, { id: other.id, team_id, ...moved }]);
  const after = (await planned(olivia, day)).events;
  assert.deepEqual(
    after.map((one) => [one.id, one.event_time_interval_string, one.event_services]),
    [
      [id, '10:00 - 12:00', [40072]],
      [other.id, '12:00 - 13:30', [40062]],
    ],
  );
  // The second round finds no event and must succeed too, so a repeated tap does no harm.
  for (let tap = 0; tap < 2; tap++) await olivia.data('/schedule/event/delete', { id: other.id });
  assert.ok(!(await scheduled()).includes(60017));
});

test('the schedule refuses what cannot be, and then nothing has changed', async () => {
  const { server, olivia, create, team_id, book } = await withTeam(diego);
  const { id } = await olivia.data('/schedule/event/create', book(60017, 40062, '08:00', '09:00'));
  // A valid change. Sent in one list ahead of a broken one, it must not survive the refusal: the
  // event has to stay at 08:00.
  const good = { id, start_date: `${day} 10:00`, end_date: `${day} 11:00` };
  const crew = { team_crew_id: 3, team_members: [diego] };
  const [running] = (await planned(olivia, today())).events.filter((one) => one.event_state === 2);
  // Taken after the booking and before the first refusal; the comparison at the end relies on
  // that.
  const before = await planned(olivia, day);

  // Each row is meant to fail for one reason. The crew from `day` - 1 to `dayAfter` would have
  // Diego twice on `day`, and moving the team to `dayAfter` would leave its 08:00 event outside
  // the team's days.
  const refusals: [status: number, path: string, body: object][] = [
    [400, 'event/create', book(60017, 40062, '09:00', '09:00')],
    [400, 'event/create', { ...book(60017, 40062, '09:00', '10:00'), services: [] }],
    [400, 'event/create', book(60017, 40072, '09:00', '10:00')],
    [400, 'event/create', { ...book(60017, 40062, '09:00', '10:00'), start_date: today() }],
    [409, 'event/create', { ...book(60017, 40062, '09:00', '10:00'), wo_id: '1796567400000' }],
    [404, 'event/create', { ...book(60017, 40062, '09:00', '10:00'), team_id: 99 }],
    [400, 'event/update', [good, { ...good, end_date: `${day} 09:00` }]],
    [
      400,
      'event/update',
      [{ ...good, start_date: `${dayAfter} 10:00`, end_date: `${dayAfter} 11:00` }],
    ],
    [409, 'event/delete', { id: running!.id }],
    [409, `team/delete/${team_id}`, {}],
    [409, 'team/create', { ...crew, team_date: addDays(day, -1), team_date_end: dayAfter }],
    [409, 'team/update', { team_id, team_date_start: dayAfter, team_date_end: dayAfter }],
    [400, 'team/create', { ...crew, team_date: 'tomorrow' }],
    [400, 'team/create', { team_date: dayAfter, team_crew_id: 99 }],
  ];
  for (const [status, path, body] of refusals) {
    const reply = await olivia.post(`/schedule/${path}`, body);
    // The message names the call and its body, since a bare status wouldn't tell which row failed.
    assert.equal(reply.status, status, `${path} ${JSON.stringify(body)}`);
    assert.ok(reply.body.message && reply.body.error === reply.body.message);
  }

  const lock = (team_closed: number) => ({ team_id, team_closed });
  // Set before Marcus signs in. His attempt must leave the crew unlocked, and then Olivia locks
  // it.
  await server.post('dev/users/2', { permissions: { ALCS: 0 } });
  const marcus = await server.as('marcus.lind');
  assert.equal((await marcus.post('/schedule/close_team', lock(1))).status, 403);
  await olivia.data('/schedule/close_team', lock(1));
  // `close_team` is not in this list: it has to work on a locked crew, or no crew could be
  // unlocked again.
  const locked: [path: string, body: object][] = [
    ['event/create', book(60017, 40062, '09:00', '10:00')],
    ['event/update', [good]],
    ['event/delete', { id }],
    ['team/update', { team_id, team_color: '#000000' }],
    ['change_team_man_hours', { team_id, team_man_hours: 8 }],
    ['save_team_note', { team_id, team_note: 'Late' }],
    [`team/delete/${team_id}`, {}],
  ];
  for (const [path, body] of locked) {
    assert.equal((await olivia.post(`/schedule/${path}`, body)).status, 409, path);
  }
  // The snapshot holds an unlocked crew, so the lock has to go before the two are compared.
  await olivia.data('/schedule/close_team', lock(0));
  assert.deepEqual(await planned(olivia, day), before);

  // nobody is in two crews, on whichever of their days
  await create(dayAfter, { team_members: [amir], team_date_end: addDays(day, 2) });
  // Amir is free on `day`, but his own crew already covers `day` + 2. That one conflict must stop
  // the copy for both days, which is why `day` still has one team below.
  const warned = await olivia.post('/schedule/copy_team', {
    crew_id: (await planned(olivia, dayAfter)).teams[0]!.team_id,
    date: `${day}|${addDays(day, 2)}`,
  });
  assert.match(warned.body.warnings[0], /^Amir Saleh is in another crew/);
  assert.equal((await planned(olivia, day)).teams.length, 1);
});

test('a crew is copied with its people, but without its work and its lock', async () => {
  const { olivia, team_id, book } = await withTeam(diego, nia);
  await olivia.data('/schedule/event/create', book(60017, 40062, '08:00', '09:00'));
  const notes = { team_note: 'Ropes!', hidden_team_note: 'Late start' };
  await olivia.data('/schedule/save_team_note', { team_id, ...notes });
  await olivia.data('/schedule/change_team_man_hours', { team_id, team_man_hours: '12.5' });
  // Locking comes last, because the calls for notes and hours refuse a locked crew. Copying it
  // must still work.
  await olivia.data('/schedule/close_team', { team_id, team_closed: 1 });

  const copy = { crew_id: team_id, date: `${dayAfter}|${addDays(day, 2)}`, request_mark: 'tap' };
  // Both taps carry the same `request_mark`. If the second were run as a new request, it would
  // find Diego and Nia in the copies of the first and return warnings.
  for (let tap = 0; tap < 2; tap++) {
    assert.deepEqual((await olivia.post('/schedule/copy_team', copy)).body.warnings, []);
  }
  const { teams } = await planned(olivia, dayAfter);
  assert.partialDeepStrictEqual(teams, [
    {
      members: [{ id: diego }, { id: nia }],
      ...{ team_note: 'Ropes!', team_hidden_note: 'Late start', team_closed: '0' },
      ...{ team_man_hours: 0, events: [], team_date_start: dayAfter, team_date_end: dayAfter },
    },
  ]);
  // The partial comparison above would accept further teams, so the count shows that the second
  // tap added none.
  assert.equal(teams.length, 1);
});

test('with its work order goes what is planned, not what a crew has begun', async () => {
  const olivia = await (await start()).as('olivia.hart');
  // Picks today's events whose first line is 40072, which belongs to work order 60022.
  const eventsToday = async () =>
    (await planned(olivia, today())).events.filter(({ event_services: [line] }) => line === 40072);
  const [running, coming] = await eventsToday();
  assert.deepEqual([running?.event_state, coming?.event_state], [2, 0]);
  assert.equal((await olivia.post('/workorders/delete', { id: 60022 })).body.status, 'ok');
  const { events } = await planned(olivia, today());
  assert.ok(!idsOf(events).includes(coming!.id));
  // The begun job is found by its id, because it has lost the line by which `eventsToday`
  // recognizes it.
  const left = events.find(({ id }) => id === running?.id);
  const bare = { client: null, workorder: null, event_services: [], schedule_event_service: [] };
  assert.partialDeepStrictEqual(left, bare);
});

test('a crew that takes a job over from one on its way sets out itself', async () => {
  const server = await start();
  const [olivia, leader] = [await server.as('olivia.hart'), await server.as('diego.ramos')];
  const { teams } = await planned(olivia, today());
  const team_id = teams.find(({ team_leader_user_id }) => team_leader_user_id === diego)!.team_id;
  // This job must belong to another crew than Diego's, or the second move would change no team and
  // the state would stay 1.
  const { id } = teams.flatMap(({ events }) => events).find((one) => one.event_state === 1)!;
  // Sends just the fields to change and returns the event as the plan shows it afterwards.
  const move = async (change: object) => {
    await olivia.data('/schedule/event/update', [{ id, ...change }]);
    const { events } = await planned(olivia, today());
    return events.find((one) => one.id === id)!;
  };
  const times = { start_date: `${today()} 11:00`, end_date: `${today()} 12:00` };
  // New times alone keep state 1; a new team sets it back to 0.
  assert.equal((await move(times)).event_state, 1, 'the same crew rides on');
  assert.equal((await move({ team_id })).event_state, 0);
  const event_start_travel = `${today()} 11:10:00`;
  // Diego leads the crew that took over. The report must show his 11:10 and nothing of the former
  // crew's ride.
  await leader.data(`/jobs/ride/${id}`, { event_start_travel });
  const job = await leader.data(`/jobs/fetch/${id}/${today()}`);
  assert.deepEqual(
    [job.event_state, job.event_report.ev_start_travel],
    [1, event_start_travel],
    'its own ride',
  );
});

test('work that is added on a job belongs to it', async () => {
  const server = await start();
  const [olivia, diegos] = [await server.as('olivia.hart'), await server.as('diego.ramos')];
  // Looks the running job up anew each time, so that lines and price are current.
  const job = async () =>
    (await planned(olivia, today())).events.find(({ event_state }) => event_state === 2)!;
  const { id, event_price, workorder } = await job();
  // `schedule_event_id` ties the new service to the job; the estimate alone wouldn't say which
  // event it belongs to.
  await diegos.data('/estimatesservices/add_additional_services', {
    estimate_id: workorder?.estimate_id,
    schedule_event_id: id,
    estimates_service: [{ service_name: 'One more stump', service_price: 80 }],
  });
  const after = await job();
  assert.equal(after.event_services.length, 2);
  assert.equal(after.event_price, event_price + 80);
});
