/*
 * Exercises how EventsService joins three sources for a job: the copy on the device, the work
 * noted there, and the server's answers. A test typically starts the app, puts a job or queued
 * requests in place, and then triggers a change, a discarded entry or a fetch. Requests stay open
 * until the test flushes them, so a fetch is started, answered and only then awaited. What counts
 * is the entry read back through `event`, or the requests that went out.
 */
import { TestBed } from '@angular/core/testing';
import type { AgendaEntry } from '../../../server/fieldwork/records';
import { ConfigService } from '../company/config.service';
import { JobDocumentsStore } from '../offline/cache/document-stores';
import { kindOfKey } from '../core/stored-keys';
import { LINE_STATUS } from '../offline/queue/temporary-ids';
import { ReplayService } from '../offline/replay/replay.service';
import { WaitingWorkService } from '../offline/queue/waiting-work.service';
import { COMPANY, signedIn, startApp, tokenOf } from '../signin/session.testing';
import { EventsService } from './events.service';

/**
 * Minimal entry that tests spread and extend. The cast is needed because it has just the fields
 * that matter here. State 0 means that no step has been taken yet.
 */
const job = { id: 1, event_state: 0, event_report: { ev_start_travel: '' } } as AgendaEntry;

// `change` merges the given fields under a mutex instead of writing back a whole record. Were it
// to store the record it had read, the second of two overlapping calls would wipe out the travel
// time or the state set by the first.
it('keeps all that is noted about a job at once', async () => {
  startApp();
  // `change` updates the device's copy only if there is one. Without this entry `event(1)` would
  // be undefined at the end.
  await TestBed.inject(JobDocumentsStore).mutate(job);
  const events = TestBed.inject(EventsService);
  const ev_start_travel = '2026-03-05 08:00:00';
  // Both calls start before either has finished, which is the overlap under test. Awaiting them
  // one by one would pass even with a store that overwrites.
  await Promise.all([
    events.change(1, { event_report: { ev_start_travel } }),
    events.change(1, { event_state: 1 }),
  ]);
  expect(await events.event(1)).toMatchObject({
    event_state: 1,
    event_report: { ev_start_travel },
  });
});

// Giving up a step returns the job to the highest step still queued for it. With ride and start
// queued, discarding the start leaves the ride, so the state goes from 2 to 1. Discarding the ride
// leaves nothing, so it becomes 0.
it('takes a job back to the step that still waits when the user gives up a refused one', async () => {
  startApp(signedIn(tokenOf(), { id: 7 }));
  await TestBed.inject(JobDocumentsStore).mutate(job);
  const events = TestBed.inject(EventsService);
  await events.change(1, { event_state: 2 });
  const work = TestBed.inject(WaitingWorkService);
  const steps = ['/jobs/ride/1', '/jobs/start/1'].map((url) => ({
    item: { url, doc: {} },
    note: { refusal: 'Only the leader of the crew can do this' },
  }));
  await work.edit('post_requests', () => steps);
  const replay = TestBed.inject(ReplayService);
  // Reads the queue anew for each call, because the previous discard has changed it. The path has
  // to be queued, or `find` yields undefined and the discard gets no entry.
  const giveUp = async (path: string) => {
    const { entries } = await work.readAll();
    await replay.discard(entries.find((entry) => entry.path === path)!);
  };
  const state = async () => (await events.event(1))!.event_state;
  await giveUp('/jobs/start/1');
  // Polls because the service takes the step back in a promise chain of its own, started by
  // `refusalOver$`. Neither `discard` nor `event` waits for that chain.
  await expect.poll(state).toBe(1);
  await giveUp('/jobs/ride/1');
  await expect.poll(state).toBe(0);
});

// The classifications normally travel with the start. A finished job won't be started again, so
// `sendClasses` has to send them separately. It does so only if the device's copy is in state 3.
it('sends the work classifications that came with a refused start which the user gives up after the work', async () => {
  localStorage.clear();
  const server = startApp(signedIn(tokenOf(), { id: 7 }));
  // Builds members with user ids counted up from 4, so the position in the argument list decides
  // whom a classification belongs to.
  const classes = (...ids: (number | null)[]) =>
    ids.map((id, index) => ({ user_id: index + 4, pw_work_classification_id: id }));
  // the leader has corrected one since
  const finished = { ...job, event_state: 3, members: classes(null, 1, null) } as AgendaEntry;
  await TestBed.inject(JobDocumentsStore).mutate(finished);
  // Injected for its constructor, which subscribes to `refusalOver$`. If the service were created
  // after the discard, it would not hear of it and nothing would be sent.
  TestBed.inject(EventsService);
  const work = TestBed.inject(WaitingWorkService);
  // The device's value wins over the one in the refused start. User 4 has null on the device and
  // gets 2 from here, user 5 keeps the corrected 1 instead of 2, and user 6 has null in both, so
  // nothing is sent for them.
  const body = { form_id: 'f', entity_id: 1, members: classes(2, 2, null) };
  const form = { job_id: 1, kind: 'safety' as const, _fid: 'f', _submitionId: '', body: {} };
  const item = { ...form, report: { path: '/jobs/start/1', body } };
  await work.edit('formSubmitted', () => [{ item, note: { refusal: 'Invalid' } }]);
  const [entry] = (await work.readAll()).entries;
  void TestBed.inject(ReplayService).discard(entry);
  // Declared outside the callback because `match` takes the requests it finds out of the open
  // ones. A retry sees only new requests, so earlier ones must be remembered here.
  const sent: object[] = [];
  await vi.waitFor(() => {
    for (const call of server.match(`${COMPANY}/jobs/change_pw_work_classification`)) {
      sent.push(call.request.body);
      call.flush({ status: true });
    }
    // Matching an array also compares its length, so a request for user 6 among those collected
    // would fail here.
    expect(sent).toMatchObject([
      { event_id: 1, user_id: 4, pw_work_classification_id: 2 },
      { event_id: 1, user_id: 5, pw_work_classification_id: 1 },
    ]);
  });
});

// A job without its summary is still in progress as long as its start time is noted. The first
// round therefore ends in state 2 with the crew's own 08:10. In the second, the start is given up
// first, so there is no work to return to and the state is 0.
it("returns to the crew's work and its times when the user gives up a refused summary", async () => {
  // The work noted for a job is kept in localStorage and joined with the server's answer. What
  // another test noted for job 1 would otherwise show up here.
  localStorage.clear();
  const server = startApp(signedIn(tokenOf(), { id: 7 }));
  const events = TestBed.inject(EventsService);
  const work = TestBed.inject(WaitingWorkService);
  const ev_start_work = '2026-03-05 08:10:00';
  // No copy of the job is stored, so this goes into the noted work alone. `takeBack` reads the
  // start time from there.
  await events.change(1, { event_state: 3, event_report: { ev_start_work } });
  const giveUp = async (url: string) => {
    await work.edit('post_requests', () => [{ item: { url }, note: { refusal: '' } }]);
    const [entry] = (await work.readAll()).entries;
    await TestBed.inject(ReplayService).discard(entry);
  };
  // the start has waited, so the server has a later time
  const event_report = { ev_start_work: '2026-03-05 12:00:00' };
  // The state passed in is the server's. The later start, 12:00, is sent every time, to show
  // whether the crew's 08:10 survives the join.
  const fetched = async (event_state: number) => {
    const answer = events.fetch(1, '2026-03-05');
    const data = { ...job, event_state, event_report };
    server.expectOne(`${COMPANY}/jobs/fetch/1/2026-03-05`).flush({ status: true, data });
    // `fetch` waits for steps being taken back before it stores the answer, so no polling is
    // needed after `giveUp`.
    await answer;
    return events.event(1);
  };
  await giveUp('/jobs/stop_summary/1');
  expect(await fetched(2)).toMatchObject({ event_state: 2, event_report: { ev_start_work } });

  await giveUp('/jobs/start/1');
  await giveUp('/jobs/stop_summary/1');
  expect(await fetched(0)).toMatchObject({ event_state: 0 });
});

// The noted work outlives the job's copy. As long as it is ahead of the server, its state and
// times are laid over the answer; once the server is further, the server's values count and the
// note is dropped.
it('knows the times of a job without a summary when its copy has gone', async () => {
  localStorage.clear();
  const server = startApp(signedIn(tokenOf(), { id: 7 }));
  const events = TestBed.inject(EventsService);
  const ev_start_travel = '2026-03-05 08:00:00';
  await events.change(1, { event_state: 1, event_report: { ev_start_travel } });
  expect(kindOfKey(Object.keys(localStorage).find((key) => key.includes('job_work'))!)).toBe(
    'work',
  );
  const fetched = async (sent: object) => {
    const answer = events.fetch(1, '2026-03-05');
    server
      .expectOne(`${COMPANY}/jobs/fetch/1/2026-03-05`)
      .flush({ status: true, data: { ...job, ...sent } });
    await answer;
    const { event_state, event_report } = (await events.event(1))!;
    return [event_state, event_report.ev_start_travel];
  };
  // The server still says state 0, so the device's state 1 and its 08:00 are shown.
  expect(await fetched({})).toEqual([1, ev_start_travel]);

  // another phone has gone further: its times count, and this one has nothing left to keep
  const event_report = { ev_start_travel: '2026-03-05 07:50:00' };
  expect(await fetched({ event_state: 2, event_report })).toEqual([
    2,
    event_report.ev_start_travel,
  ]);
  // Looks through keys and values alike, so the note must be gone from localStorage altogether.
  expect(JSON.stringify({ ...localStorage })).not.toContain('job_work ');
});

// In the second case the state is still 0 and only `tapped` tells that the ride began. Both must
// protect the travel time in the same way.
it.each([
  ['that is under way', { event_state: 1 }],
  // the user hasn't said yet whether to tell the client
  ['that was tapped', { event_state: 0, tapped: 'ev_start_travel' }],
] as const)(
  'keeps a ride %s when the other phone has started the work, and this one finishes it',
  async (_, ride) => {
    localStorage.clear();
    const server = startApp(signedIn(tokenOf(), { id: 7 }));
    await TestBed.inject(JobDocumentsStore).mutate(job);
    const events = TestBed.inject(EventsService);
    const at = (time: string) => `2026-03-05 ${time}`;
    await events.change(1, { ...ride, event_report: { ev_start_travel: at('07:30') } });
    const fetched = async () => {
      const answer = events.fetch(1, '2026-03-05');
      const event_report = { ev_start_travel: at('07:50'), ev_start_work: at('07:50') };
      const data = { ...job, event_state: 2, event_report };
      server.expectOne(`${COMPANY}/jobs/fetch/1/2026-03-05`).flush({ status: true, data });
      await answer;
      return (await events.event(1))!.event_report;
    };
    // The result is ignored, but the call matters: storing an answer also settles the noted work
    // against it. The 07:30 has to survive that, though the server is already at state 2.
    await fetched();
    await events.change(1, { event_state: 2, event_report: { ev_end_work: at('12:00') } });
    // Each time comes from whoever noted it first-hand: the ride and the end from this phone, the
    // start of work from the other one, whose 07:50 for the ride is not taken.
    expect(await fetched()).toMatchObject({
      ev_start_travel: at('07:30'),
      ev_start_work: at('07:50'),
      ev_end_work: at('12:00'),
    });
  },
);

// `fetch` lays a queued summary over the answer before storing it. The start becomes 08:00 instead
// of 08:40, `work_done` "no" instead of "yes", and the use of addon 9 goes from 1 to 3 inside the
// job's line, though the summary lists addons without their line.
it('shows the corrected summary that waits, and not the one that the server has', async () => {
  localStorage.clear();
  const server = startApp(signedIn(tokenOf(), { id: 7 }));
  const events = TestBed.inject(EventsService);
  const times = (start: string) => ({
    ev_start_travel: '2026-03-05 07:30',
    ev_start_work: `2026-03-05 ${start}`,
    ev_end_work: '2026-03-05 12:00',
  });
  const lineWith = (used: number) => [{ id: 4, addons: [{ id: 9, used }] }];
  const summary = { ...times('08:00'), work_done: 'no', addons: [{ id: 9, used: 3 }] };
  await TestBed.inject(WaitingWorkService).edit('post_requests', () => [
    { item: { url: '/jobs/stop_summary/1', doc: summary }, note: {} },
  ]);
  const answer = events.fetch(1, '2026-03-05');
  // The request may not be open yet right after `fetch` is called, so the poll repeats until one
  // is found, and answers it in the same pass.
  await expect
    .poll(() =>
      server.match(`${COMPANY}/jobs/fetch/1/2026-03-05`).map((request) => {
        const event_report = { ...times('08:40'), work_done: 'yes' };
        const sent = { event_state: 3, event_report, pdfs: { report: 'a' } };
        request.flush({ status: true, data: { ...job, ...sent, estimate_services: lineWith(1) } });
        return true;
      }),
    )
    .toEqual([true]);
  await answer;
  expect(await events.event(1)).toMatchObject({
    event_report: { ...times('08:00'), work_done: 'no' },
    estimate_services: lineWith(3),
  });
});

it('shows the statuses of lines that wait, but completes no line that the office has declined', async () => {
  localStorage.clear();
  const server = startApp(signedIn(tokenOf(), { id: 7 }));
  const [chosen, done, declined] = [11, 12, 13];
  const queued = [chosen, done, declined].map((line) => ({
    item: {
      url: LINE_STATUS,
      doc: { estimates_services_id: line, estimates_services_status_id: 2 },
    },
    note: { isOfSummary: line !== chosen },
  }));
  await TestBed.inject(WaitingWorkService).edit('post_requests', () => queued);
  const events = TestBed.inject(EventsService);
  const answer = events.fetch(1, '2026-03-05');
  const lines = [
    [chosen, 1],
    [done, 0],
    [declined, 1],
  ];
  const estimate_services = lines.map(([id, service_status]) => ({ id, service_status }));
  await vi.waitFor(() =>
    server
      .expectOne(`${COMPANY}/jobs/fetch/1/2026-03-05`)
      .flush({ status: true, data: { ...job, estimate_services } }),
  );
  await answer;
  const shown = (await events.event(1))!.estimate_services!;
  expect(shown.map(({ service_status }) => service_status)).toEqual([2, 2, 1]);
});

// The queued address and latitude replace the server's, matched by `lead_id`.
it('has the address to which the user has corrected a job while that waits', async () => {
  localStorage.clear();
  const server = startApp(signedIn(tokenOf(), { id: 7 }));
  const doc = { lead_id: 3, lead_address: '12 Oak Road', latitude: 44 };
  // Neither may disturb the result: the first belongs to another lead, and the second is a later
  // change of the same lead that has no address, so it must not undo the earlier one.
  const others = [
    { lead_id: 4, lead_address: '2 Lake Road' },
    { lead_id: 3, tags: 'ash' },
  ];
  await TestBed.inject(WaitingWorkService).edit('post_requests', () =>
    [doc, ...others].map((doc) => ({ item: { url: '/leads/update_lead', doc }, note: {} })),
  );
  const events = TestBed.inject(EventsService);
  const answer = events.fetch(1, '2026-03-05');
  const data = { ...job, lead_id: 3, lead_address: '9 Elm Street', latitude: 43 };
  await vi.waitFor(() =>
    server.expectOne(`${COMPANY}/jobs/fetch/1/2026-03-05`).flush({ status: true, data }),
  );
  await answer;
  expect(await events.event(1)).toMatchObject(doc);
});

// Both jobs are led by user 7, in progress, and between 2026-02-26 and 2026-03-03, so
// `refreshBegun` asks for them. No request is answered, so if they were asked for in turn, the
// second would never go out.
it('asks for all unfinished jobs of the last week at once', async () => {
  localStorage.clear();
  const server = startApp(signedIn(tokenOf(), { id: 7 }));
  const begun = ['2026-03-01 08:00:00', '2026-03-02 08:00:00'].map((formatted_event_start, id) => ({
    ...job,
    ...{ id: id + 1, event_state: 2, team_leader_user_id: 7, formatted_event_start },
  }));
  await TestBed.inject(JobDocumentsStore).mutateMany(begun as AgendaEntry[]);
  void TestBed.inject(EventsService).refreshBegun('2026-03-05', '2026-03-05');
  const asked: string[] = [];
  await vi.waitFor(() => {
    const calls = server.match(({ url }) => url.includes('/jobs/fetch/'));
    asked.push(...calls.map(({ request }) => request.url));
    expect(asked).toHaveLength(2);
  });
});

// The job began the evening before, so `goesOn` decides. An end at 21:00 still counts at 01:00 but
// not at 07:00, when the night is over; an end at 02:00 is over by then too, while one at 09:00
// lies ahead. For the first row, `lastDayOf` has to reach into the next day.
it.each([
  ['2026-03-05 21:00:00', '2026-03-06 01:00', true],
  ['2026-03-05 21:00:00', '2026-03-06 07:00', false],
  ['2026-03-06 02:00:00', '2026-03-06 07:00', false],
  ['2026-03-06 09:00:00', '2026-03-06 07:00', true],
])('lists what was planned until %s, and not begun, at %s: %s', async (end, now, isListed) => {
  // Fakes only the date. With faked timers too, asynchronous work that relies on them would stand
  // still. The "Z" agrees with the company's time zone, set to UTC below.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(`${now}Z`) });
  localStorage.clear();
  startApp(signedIn(tokenOf(), { id: 7 }));
  TestBed.inject(ConfigService).timezone.set('UTC');
  const times = { formatted_event_start: '2026-03-05 20:00:00', formatted_event_end: end };
  await TestBed.inject(JobDocumentsStore).mutate({ ...job, event_state: 0, ...times });
  const listed = await TestBed.inject(EventsService).begun('2026-03-06', '2026-03-06');
  // Comes before the expectation, so that a failing row doesn't leave the fake date to the next
  // one.
  vi.useRealTimers();
  expect(listed).toHaveLength(+isListed);
});

// The server has the new plan, so `move` fetches the job on its new day. The answer says it is
// gone, and a job in state 0 has no work to report, so `canReport` is false and the copy is
// deleted.
it('forgets a job that its planner has moved to another crew', async () => {
  localStorage.clear();
  const server = startApp(signedIn(tokenOf(), { id: 7 }));
  await TestBed.inject(JobDocumentsStore).mutate({ ...job, id: 9, event_state: 0 });
  const events = TestBed.inject(EventsService);
  const moved = events.move(9, '2026-03-05 08:00', '2026-03-05 09:00', true);
  // `move` stores the new times before it asks, so the request appears a little later.
  const call = await vi.waitFor(() => server.expectOne(`${COMPANY}/jobs/fetch/9/2026-03-05`));
  call.flush({ status: false, message: 'There is no such job' });
  await moved;
  expect(await events.event(9)).toBe(undefined);
});

it('keeps the work that a crew has just added when an earlier question is answered late', async () => {
  localStorage.clear();
  const server = startApp(signedIn(tokenOf(), { id: 7 }));
  const events = TestBed.inject(EventsService);
  // Each call takes the next number. An answer is stored only if no question with the same or a
  // higher number has been answered for that job.
  const both = [1, 2].map(() => events.fetch(1, '2026-03-05'));
  const calls = await vi.waitFor(() => {
    const found = server.match(`${COMPANY}/jobs/fetch/1/2026-03-05`);
    expect(found).toHaveLength(2);
    return found;
  });
  // `pop` answers the later question first, with two lines. The earlier one then brings a single
  // line and is skipped, as 1 is not above the 2 already noted.
  for (const lines of [[{ id: 5 }, { id: 6 }], [{ id: 5 }]]) {
    calls.pop()!.flush({ status: true, data: { ...job, estimate_services: lines } });
    await both.pop();
  }
  expect((await events.event(1))?.estimate_services).toHaveLength(2);
});
