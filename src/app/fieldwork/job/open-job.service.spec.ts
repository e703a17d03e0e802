/*
 * Takes a job through the crew's steps against the device's cache and queue, with a server whose
 * answers the cases give by hand. `openJob` first caches one agenda entry, as a load reads the
 * cache before it asks the server. It doesn't await that load, and returns once the cached job is
 * shown, while the server's answer is still open. The cases then check the shown job, the cached
 * event or the requests.
 */
import { TestBed } from '@angular/core/testing';
import type { Line } from '../../../../server/estimates/records';
import type { AgendaEntry } from '../../../../server/fieldwork/records';
import { ChangesService } from '../../offline/changes.service';
import { JobDocumentsStore } from '../../offline/cache/document-stores';
import { settled, startLists } from '../../offline/lists/lists.testing';
import { LINE_STATUS } from '../../offline/queue/temporary-ids';
import { ReplayService } from '../../offline/replay/replay.service';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { EventsService } from '../events.service';
import { NEW } from '../job-items/job-line';
import { FINISHED } from '../job.model';
import { OpenJobService } from './open-job.service';
import type { StopSummary } from './stop-summary';

async function openJob(entry: Partial<AgendaEntry>) {
  localStorage.clear();
  const { server } = startLists(undefined, [OpenJobService]);
  await TestBed.inject(JobDocumentsStore).mutate({ id: 1, ...entry } as AgendaEntry);
  const open = TestBed.inject(OpenJobService);
  void open.load(1, '2026-03-05');
  await vi.waitFor(() => expect(open.job()?.state).toBe(entry.event_state));
  return { open, server };
}

it("completes no line when the user has taken the other phone's answer that the work isn't done", async () => {
  const line: Partial<Line> = { id: 7, service_status: 0, addons: [] };
  const { open, server } = await openJob({ event_state: 2, estimate_services: [line as Line] });
  vi.spyOn(TestBed.inject(ChangesService), 'update').mockImplementation(async (_, { onTaken }) => {
    // `stop` merges these answers over the entered summary, so its 'yes' becomes 'no' although the
    // update itself succeeds.
    onTaken?.({}, { work_done: 'no' });
    return 'taken';
  });
  void open.stop({ work_done: 'yes', addons: [] as StopSummary['addons'] } as StopSummary, [7]);
  await vi.waitFor(() => expect(open.job()?.state).toBe(FINISHED));
  expect(open.job()?.services[0].service_status).toBe(NEW);
  expect(server.match(({ url }) => url.endsWith(LINE_STATUS))).toEqual([]);
});

it.each([
  ['9 Elm Street', 43],
  ['12 Oak Road', 0],
])(
  'keeps a position that was looked up only for its address: %s',
  async (lead_address, latitude) => {
    const { open, server } = await openJob({ event_state: 0, lead_address: '9 Elm Street' });
    // The lookup ends before the server answers with a job that has no position. The 43 is kept
    // while the address is the same; for 12 Oak Road it would point to the wrong street, so it
    // gives way to 0.
    open.update(1, { latitude: 43, longitude: -79 });
    const data = { id: 1, event_state: 0, lead_address };
    await vi.waitFor(() =>
      server.expectOne(({ url }) => url.includes('/jobs/fetch/1/')).flush({ status: true, data }),
    );
    await vi.waitFor(() => expect(open.isLoaded()).toBe(true));
    expect(open.job()).toMatchObject({ address: { street: lead_address }, latitude });
  },
);

it('starts a job on the device only once the start is in the queue, as the app may end right then', async () => {
  const { open } = await openJob({ event_state: 0 });

  const work = TestBed.inject(WaitingWorkService);
  let goOn!: () => void;
  const gate = new Promise<void>((resolve) => (goOn = resolve));
  const edit = work.edit.bind(work);
  // While the gate is closed nothing gets into the queue through `edit`, and `step` mustn't change
  // the cached event yet.
  vi.spyOn(work, 'edit').mockImplementation(async (...change) => {
    await gate;
    return edit(...change);
  });
  await open.noteTime('ev_start_work');
  void open.start();
  await settled();
  const state = async () => (await TestBed.inject(EventsService).event(1))?.event_state;
  expect(await state()).toBe(0);
  goOn();
  await expect.poll(state).toBe(2);
  expect(open.job()?.state).toBe(2);
});

// With the question open, the 07:30 ride stands: at 08:00 because of its tap, at 08:10 because it
// is earlier than the start noted that day. With it closed, the ride no longer counts, so 08:00
// becomes the time of both ride and start; as they are then equal, 08:10 replaces both.
it.each([
  ['open: the crew has driven off', false, '07:30'],
  ['closed: the crew has stayed', true, '08:10'],
])('counts a ride whose question is left %s', async (_, isClosed, begun) => {
  const { open } = await openJob({ event_state: 0 });
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-03-05T07:30:00-05:00') });
  await open.noteTime('ev_start_travel');
  if (isClosed) await open.forgetTap(1);
  // the crew leaves the safety form, and starts again
  for (const clock of ['08:00', '08:10']) {
    vi.setSystemTime(Date.parse(`2026-03-05T${clock}:00-05:00`));
    await open.noteTime('ev_start_work');
    await open.forgetTap(1);
  }
  vi.useRealTimers();
  expect(open.job()?.event_report).toMatchObject({
    ev_start_travel: expect.stringContaining(begun),
    ev_start_work: expect.stringContaining('08:10'),
  });
});

// State 1 is a ride under way. The one from 15:00 is over by the next morning, so 07:30 takes its
// place with either tap; the one from 23:50 isn't, and keeps its time.
it.each([
  ['rides again', '2026-03-04 15:00:00', 'ev_start_travel', '07:30'],
  ['starts without riding again', '2026-03-04 15:00:00', 'ev_start_work', '07:30'],
  ['has ridden through the night', '2026-03-04 23:50:00', 'ev_start_work', '23:50'],
] as const)('a crew that set out on the day before %s', async (_, ride, tap, begun) => {
  const event_report = { ev_start_travel: ride } as AgendaEntry['event_report'];
  const { open } = await openJob({ event_state: 1, event_report });
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-03-05T07:30:00-05:00') });
  await open.noteTime(tap);
  vi.useRealTimers();
  expect(open.job()?.event_report.ev_start_travel).toContain(begun);
});

it("shows that the leader's other phone has begun the work, also while something else waits to be sent", async () => {
  const { open, server } = await openJob({ event_state: 0 });
  await TestBed.inject(WaitingWorkService).edit('post_requests', () => [
    { item: { url: '/tracker/timer', doc: {} } },
  ]);
  // With unsent work, a quiet load takes over only the state and the report, and only if the state
  // is further on, here 2 after 0.
  await expect.poll(() => TestBed.inject(ReplayService).hasUnsent()).toBe(true);
  const looking = open.load(1, '2026-03-05', true);
  const isJob = ({ url }: { url: string }) => url.includes('/jobs/fetch/1/');
  const data = { id: 1, event_state: 2, estimate_services: [] };
  // `openJob` has asked for the same job, so the last match is taken; while there is none, the
  // call throws and `waitFor` tries again.
  await vi.waitFor(() => server.match(isJob).at(-1)!.flush({ status: true, data }));
  await looking;
  expect(open.job()?.state).toBe(2);
  // the user has only now said whether to tell the client that the crew is on its way
  await open.ride();
  // Past the ride, `ride` only forgets the tap; a step would have set the job back to an earlier
  // state.
  expect(open.job()?.state).toBe(2);
});

it('opens the job that the device has while the server has an error of its own', async () => {
  const { open, server } = await openJob({ event_state: 2 });
  const opening = open.load(1, '2026-03-05');
  const fault = { status: 500, statusText: 'Internal Server Error' };
  const isJob = ({ url }: { url: string }) => url.includes('/jobs/fetch/1/');
  await vi.waitFor(() => server.match(isJob).at(-1)!.flush({ status: false }, fault));
  // Undefined means that the job can be shown, here from the cache.
  expect(await opening).toBeUndefined();
  expect(open.job()?.id).toBe(1);
});

it('adds kept amounts to what another crew has used meanwhile, and saved ones only once', async () => {
  const line = { id: 7, service_status: 0, addons: [{ id: 4, used: 7 }] } as Line;
  const { open } = await openJob({ event_state: 2, estimate_services: [line] });
  // The crew had raised 5 to 6, so its own share is 1; added to the 7 that the device knows now,
  // that makes 8.
  open.use(1, [{ id: 4, used: 6, before: 5 }]);
  expect(open.used()).toMatchObject([{ id: 4, used: 8, before: 7 }]);

  vi.spyOn(TestBed.inject(ChangesService), 'update').mockResolvedValue('taken');
  await open.stop({ work_done: 'no', addons: [{ id: 4, used: 8 }] } as StopSummary, []);
  // Once saved, 8 is the starting point too, so it isn't added again.
  expect(open.used()).toMatchObject([{ id: 4, used: 8, before: 8 }]);
});

it('leaves kept amounts at their lines when the office has taken one off the job', async () => {
  const lines = [2, 3].map((id) => ({ id, service_status: 0, addons: [{ id: 4, used: 1 }] }));
  const { open } = await openJob({ event_state: 2, estimate_services: lines as Line[] });
  open.use(
    1,
    [11, 12, 13].map((used, place) => ({ id: 4, line: place + 1, used, before: 1 })),
  );
  expect(open.used().map(({ used }) => used)).toEqual([12, 13]);
});

it('completes the work that the crew has added and the queue has sent, and leaves the amounts that are being entered', async () => {
  const known = { id: 7, service_status: 0, addons: [{ id: 4, used: 0 }] } as Line;
  const { open, server } = await openJob({ event_state: 2, estimate_services: [known] });
  // `showSentLines` asks the server only if a line was waiting.
  open.addedLines.set([{ id: -1, service_status: 0, isWaiting: true }]);
  const [shown] = open.job()!.services;
  const reading = open.showSentLines();
  const added = { id: 8, service_status: 0, addons: [{ id: 5, used: 0 }] } as Line;
  const data = { id: 1, event_state: 2, estimate_services: [known, added] };
  const isJob = ({ url }: { url: string }) => url.includes('/jobs/fetch/1/');
  await vi.waitFor(() => server.match(isJob).at(-1)!.flush({ status: true, data }));
  await reading;
  expect(open.job()?.services.map(({ id }) => id)).toEqual([7, 8]);
  // It must be the same object, as the user's entries change the line in place and a fresh copy
  // would lose them.
  expect(open.job()?.services[0]).toBe(shown);
  expect(open.addedLines()).toEqual([]);
  expect(open.used().map(({ id }) => id)).toEqual([4, 5]);
});
