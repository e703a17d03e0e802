/*
 * Plays the days of a crew against a started server: reading the agenda, reporting ride, start,
 * stop and summary, and sending queued requests late. Each test gets its server and signed-in
 * users from withCrew: the leader of a crew, a member who doesn't lead it, and someone from
 * another crew. Jobs are taken from today's agenda by position, so the tests depend on the order
 * and states that the first test checks. Office users are signed in where a test needs to see or
 * change the other side.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { addDays, today } from '../core/clock.ts';
import { flatLines } from '../estimates/lines.rows.ts';
import { start } from '../testing.ts';
import type { ScheduleEvent, Team } from '../workorders/records.ts';
import type { AgendaEntry } from './records.ts';

/**
 * What signing in gives, derived from start itself, so it follows any change there.
 */
type Person = Awaited<ReturnType<Awaited<ReturnType<typeof start>>['as']>>;

const date = today();

const jobsOf = async (user: Person, from = date, to = date): Promise<AgendaEntry[]> =>
  (await user.data(`/jobs/agenda/${from}/${to}`)).jobs.events;

async function withCrew() {
  const server = await start();
  // The function is passed without its server object, so it has to work without "this".
  const [diego, nia, tomasz] = await Promise.all(
    ['diego.ramos', 'nia.brooks', 'tomasz.wolny'].map(server.as),
  );
  const jobs = await jobsOf(diego!);
  const job = async (id: number): Promise<AgendaEntry> => diego!.data(`/jobs/fetch/${id}/${date}`);
  return { server, diego: diego!, nia: nia!, tomasz: tomasz!, jobs, job };
}

test('a crew sees its own jobs of the asked days, in their order', async () => {
  const { server, diego, nia, tomasz, jobs, job } = await withCrew();
  // One finished job, one in progress and two that are still scheduled. The second value is true
  // only if a job requires both forms.
  assert.deepEqual(
    jobs.map((one) => [one.event_state, one.require_start_form && one.require_finish_form]),
    [
      [3, false],
      [2, false],
      [0, true],
      [0, true],
    ],
  );
  assert.equal(jobs.filter((one) => one.event_state === 0 && one.pw_certified_job_id).length, 1);
  assert.deepEqual(
    (await jobsOf(nia)).map(({ id }) => id),
    jobs.map(({ id }) => id),
  );
  // Only the first entry of an agenda has formsConfig, so it is taken off before the comparison.
  // The rest has to be equal, including the index, which fetch works out by itself.
  const { formsConfig: _, ...first } = jobs[0]!;
  assert.deepEqual(await job(first.id), first);

  // Today's four jobs come first, so place 4 holds the first of the three of tomorrow.
  const twoDays = await jobsOf(diego, date, addDays(date, 1));
  assert.deepEqual(
    [twoDays.length, twoDays[4]?.formatted_event_start.slice(0, 10)],
    [7, addDays(date, 1)],
  );
  // A field worker without jobs gets an empty list, not a refusal.
  assert.deepEqual(await jobsOf(await server.as('amir.saleh')), []);

  // In order: a job of another crew, an id that is no job, a day that the calendar doesn't have,
  // and a user who is no field worker. The last 403 can't come from a crew check, as the agenda
  // has none.
  const statuses = await Promise.all([
    tomasz.get(`/jobs/fetch/${first.id}/${date}`),
    diego.get(`/jobs/fetch/1/${date}`),
    diego.get(`/jobs/agenda/2026-02-30/${date}`),
    (await server.as('hugo.berg')).get(`/jobs/agenda/${date}/${date}`),
  ]);
  assert.deepEqual(
    statuses.map(({ status }) => status),
    [403, 404, 400, 403],
  );

  const begun = jobs[1]!;
  // Deleting the work order makes the event stop being a job. It leaves the agenda, and fetching
  // it gives a 404, since the user still passes the crew check.
  await (await server.as('olivia.hart')).post('/workorders/delete', { id: begun.event_wo_id });
  assert.ok((await jobsOf(diego)).every(({ id }) => id !== begun.id));
  assert.equal((await diego.get(`/jobs/fetch/${begun.id}/${date}`)).status, 404);
});

test('a crew sees the tags of the project and those of its client, each once', async () => {
  const { server, diego, jobs, job } = await withCrew();
  const { id, lead_id } = jobs[0]!; // its client is "Commercial"
  const olivia = await server.as('olivia.hart');
  // "Commercial" is now on both the project and the client, so it would appear twice if the tags
  // were just joined.
  const names = ['Power line', 'Commercial'];
  await olivia.post('/leads/update_lead', { lead_id, tags: names });
  assert.deepEqual(
    (await job(id)).tags.map(({ name }) => name),
    names,
  );
  assert.deepEqual((await diego.data(`/jobs/dashboard/${date}`)).tags.slice(0, 2), names);
});

test('a leader takes a job from ride to summary, and the office sees each step', async () => {
  const { server, diego, nia, jobs, job } = await withCrew();
  const olivia = await server.as('olivia.hart');
  const { id, members } = jobs[3]!;
  // Reads the same event the way the schedule shows it to the office.
  const inOffice = async (): Promise<ScheduleEvent> => {
    const { teams }: { teams: Team[] } = (await olivia.get(`/schedule/teams/get/${date}`)).body;
    return teams.flatMap(({ events }) => events).find((event) => event.id === id)!;
  };
  // The report calls store these ids as they are sent, so made-up ones will do here.
  const form = (submission_id: string) => ({ form_id: 'f', submission_id, entity: 'event' });

  await diego.data(`/jobs/ride/${id}`, {});
  const travel = (await job(id)).event_report.ev_start_travel;
  assert.ok((await inOffice()).event_state === 1 && travel.startsWith(date));

  const crew = members.map(({ user_id }) => ({ user_id, pw_work_classification_id: 2 }));
  // An entry for someone outside the crew would be dropped on the server, so only those of the
  // crew are expected back.
  const body = {
    entity_id: `${id}`,
    members: [...crew, { user_id: 6, pw_work_classification_id: 1 }],
  };
  await diego.data(`/jobs/start/${id}`, { ...body, ...form('s1') });
  const started = await job(id);
  // The travel time is still that of the ride: a start doesn't replace a time that is known.
  assert.partialDeepStrictEqual(started, {
    event_state: 2,
    members: crew,
    forms: { safety: { form_id: 'f', submission_id: 's1' } },
    event_report: { ev_start_travel: travel },
  });
  await diego.data('/jobs/change_pw_work_classification', {
    event_id: id,
    user_id: crew[0]!.user_id,
    pw_work_classification_id: 1,
  });

  // The start of work sent here is ignored, as the job has had one since its start.
  await diego.data(`/jobs/stop/${id}`, { ...form('s2'), event_start_work: `${date} 00:00` });
  // one that waited on the device comes after all the others
  await diego.data(`/jobs/start/${id}`, { ...form('s3'), members: [] });
  const stopped = await job(id);
  // The late start changes neither the state nor the times, but its form replaces "s1". Its empty
  // member list leaves the classifications alone, so the first member keeps the 1 that was set in
  // between.
  assert.partialDeepStrictEqual(stopped, {
    event_state: 3,
    members: [{ pw_work_classification_id: 1 }, { pw_work_classification_id: 2 }],
    forms: { safety: { submission_id: 's3' }, finish: { submission_id: 's2' } },
    event_report: { ev_start_work: started.event_report.ev_start_work },
  });
  assert.deepEqual((await inOffice()).event_report, stopped.event_report);
  // There is no report yet, since a stop alone isn't a summary.
  assert.deepEqual(Object.keys(stopped.pdfs), ['safety', 'finish']);

  const paths = ['ride', 'start', 'stop', 'stop_summary'].map((step) => `/jobs/${step}/${id}`);
  // This user sees the same agenda but doesn't lead the crew, and reporting takes the leader. The
  // id is in the path for the four steps and in the body for the last call.
  for (const path of [...paths, '/jobs/change_pw_work_classification']) {
    assert.equal((await nia.post(path, { event_id: id })).status, 403, path);
  }
});

test('a ride and a start that have waited bring their own times', async () => {
  const { diego, jobs, job } = await withCrew();
  const { id } = jobs[2]!;
  const [ride, start] = [`${date} 00:01:10`, `${date} 00:02:20`];
  await diego.data(`/jobs/ride/${id}`, { event_start_travel: ride });
  // The ride has set the travel time already, so only the start of work is taken from this
  // request.
  await diego.data(`/jobs/start/${id}`, { event_start_travel: start, event_start_work: start });
  // A second start with an earlier time must not move the start of work from 00:02:20 to 00:01:10.
  await diego.data(`/jobs/start/${id}`, { event_start_work: ride });
  assert.partialDeepStrictEqual(await job(id), {
    event_state: 2,
    event_report: { ev_start_travel: ride, ev_start_work: start },
  });
});

test('a summary alone tells all of a job, until the office has confirmed it', async () => {
  const { diego, jobs, job } = await withCrew();
  const { id, estimate_services } = jobs[2]!;
  // The times are sent without seconds and are expected back with ":00" added.
  const summary = {
    ...{ ev_start_travel: `${date} 07:00`, ev_start_work: `${date} 07:30` },
    ...{ ev_end_work: `${date} 09:00`, ev_date: date, work_done: 'yes', ev_description: 'Done' },
    addons: flatLines(estimate_services).flatMap(({ addons }) =>
      addons.map((addon, index) => ({ id: addon.id, used: 3 + index })),
    ),
  };
  // The work would end at 07:10, before its start at 07:30. The refusal comes in the body, with
  // status false and a message, and the job stays scheduled.
  const early = { ...summary, ev_end_work: `${date} 07:10` };
  const refused = (await diego.post(`/jobs/stop_summary/${id}`, early)).body;
  assert.ok(refused.status === false && refused.message);
  assert.equal((await job(id)).event_state, 0);

  const entry = (url: string) => ({
    id: 1,
    created_at: '2026-3-5 9:7',
    url,
    post: true,
    obj: summary,
  });
  const sync = (path: string) =>
    diego.data('/sync', { requests: [entry(`https://x.test/app${path}`)] });
  assert.deepEqual(await sync(`/jobs/stop_summary/${id}`), { not_accepted: [] });
  // A start can't be sent through the queue call. The refusal is read at 1, the id of the entry.
  assert.match((await sync(`/jobs/start/${id}`)).not_accepted[1], /cannot be synchronized/);
  const done = await job(id);
  assert.partialDeepStrictEqual(done, {
    event_state: 3,
    event_report: {
      ev_start_travel: `${date} 07:00:00`,
      ev_end_work: `${date} 09:00:00`,
      work_done: 'yes',
      ev_description: 'Done',
    },
  });
  // The amounts have to come back line by line in the order in which they were sent.
  assert.deepEqual(
    flatLines(done.estimate_services).flatMap(({ addons }) => addons.map(({ used }) => used)),
    summary.addons.map(({ used }) => used),
  );
  assert.ok(done.pdfs.report);

  // Jobs of the past week have reports that the office has confirmed, so even a complete summary
  // is turned down.
  const [old] = await jobsOf(diego, addDays(date, -7), addDays(date, -1));
  const late = (await diego.post(`/jobs/stop_summary/${old!.id}`, summary)).body;
  assert.match(late.message, /confirmed/);
});

test('every crew knows the places of the company', async () => {
  const { nia } = await withCrew();
  const places: Record<string, unknown>[] = await nia.data('/jobs/staticObjects');
  assert.equal(places.length, 3);
  assert.ok(places.some(({ object_name }) => String(object_name).length > 30));
});
