/*
 * Checks how a change ends when the server takes it, refuses it or gives no answer, and what is
 * then left in the queue. `server.answer` decides the reply to the calls that follow, and
 * `server.log` records user, path and body, from which the tests read order, repeats and marks.
 * The outcome of `send` is compared with that log, with the texts in `device.told` and with what
 * is stored under "post_requests". Where the replay runs by itself, a test has to wait for it
 * before it looks.
 */
import { TestBed } from '@angular/core/testing';
import { CoreService } from '../core/core.service';
import { EventsService } from '../fieldwork/events.service';
import { ChangesService } from './changes.service';
import { Answer, Device, Server, stored } from './offline.testing';
import { madeAt } from './queue/waiting-work';
import { WaitingWorkService } from './queue/waiting-work.service';

const STATUS = '/leads/update_status';
const WAITS = 'a.yourDataWillSynchronized';

describe('a change that is made with network', () => {
  let device: Device;
  let server: Server;
  const send = (status: number, lead_id = 20001) =>
    TestBed.inject(ChangesService).send(STATUS, { lead_id, status });
  const statuses = () => server.bodiesOf(STATUS).map(({ status }) => status);
  const marks = () => server.log.map(([, , body]) => body.request_mark);
  // A call is logged before its answer is worked out, so a length of 1 means the first call of the
  // test. Later ones are taken.
  const answerFirst = (answer: Answer) =>
    (server.answer = () => (server.log.length === 1 ? answer : { status: true }));
  const allSent = () => vi.waitFor(() => expect(stored('post_requests')).toBeNull());

  beforeEach(() => {
    vi.spyOn(console, 'error').mockReturnValue();
    device = new Device();
    server = device.server;
  });
  afterEach(() => {
    // `restoreAllMocks` resets neither fake timers nor a clock set with `setSystemTime`, which
    // would leak into the next test.
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  // A bare status is no usable answer, not even 200. The server may or may not have made the
  // change, so it waits instead of failing.
  it.each([0, 200, 502])(
    'is held under the mark of its first try after status %i',
    async (code) => {
      answerFirst(code);
      expect(await send(1)).toBe('waiting');
      await allSent();
      expect(marks()).toEqual([expect.any(String), marks()[0]]);
      expect(device.told[0]).toBe(WAITS);
    },
  );

  it('is held likewise by `post`, whose caller hears of no failure', async () => {
    answerFirst(0);
    const heard = vi.fn();
    // One spy serves as both callbacks, so its empty list of calls shows that neither ran.
    TestBed.inject(EventsService).post('/tasks/create_task', { lead_id: 5 }, heard, heard);
    await vi.waitFor(() => expect(marks()).toEqual([expect.any(String), marks()[0]]));
    expect([device.told[0], heard.mock.calls]).toEqual([WAITS, []]);
  });

  // Status 2 is for the same record as 1, and 9 for another. If 1 is taken, 2 follows it: 1, 9, 2.
  // If 1 gets no answer, both wait and the replay sends them in order: 1, 9, 1, 2.
  it.each([
    { answer: { status: true }, outcomes: ['taken', 'taken'], sent: [1, 9, 2] },
    { answer: 0, outcomes: ['waiting', 'waiting'], sent: [1, 9, 1, 2] },
  ])('is not overtaken while it hangs, and ends $outcomes', async ({ answer, outcomes, sent }) => {
    let end!: (answer: Answer) => void;
    // Hangs once: after that `end` is set, so a repeat of status 1 in the replay is answered at
    // once.
    server.answer = ((_: string, { status }: { status: number }) =>
      status === 1 && !end ? new Promise((give) => (end = give)) : { status: true }) as never;
    const both = Promise.all([send(1), send(2)]);
    expect(await send(9, 20002)).toBe('taken'); // another record's goes on
    await device.replay.sync();
    expect([statuses(), device.replay.waiting(), device.replay.unsent()]).toEqual([[1, 9], [], 2]);
    end(answer);
    expect(await both).toEqual(outcomes);
    await allSent();
    expect(statuses()).toEqual(sent);
  });

  it('goes now or never, if it is right only now', async () => {
    const erase = () => TestBed.inject(ChangesService).sendNow('/leads/delete', { id: 20001 });
    server.answer = () => 0;
    // The call reached the server but got no answer. `send` would queue its change now; this
    // leaves nothing stored.
    expect([await erase(), stored('post_requests')]).toEqual(['failed', null]);
    // nor does it go past earlier work, such as a change that was refused after it had waited
    await device.online(false);
    await send(1);
    server.answer = (path) => (path === STATUS ? 409 : { status: true });
    await device.online(true);
    expect([await erase(), device.told.at(-1)]).toEqual(['failed', 'a.earlierWorkFirst']);
    await device.replay.discard(device.replay.refused()[0]);
    expect(await erase()).toBe('taken');
    // These are the unanswered first try and the last one; the try that was blocked in between
    // didn't reach the server.
    expect(server.bodiesOf('/leads/delete')).toHaveLength(2);
  });

  it.each(['the end of the app', 'a sign-out'])('outlasts %s while it hangs', async (blow) => {
    server.waitWith(STATUS);
    const outcome = send(1);
    await vi.waitFor(() => expect(statuses()).toEqual([1]));
    server.answer = () => ({ status: true });
    if (blow === 'a sign-out') {
      device.signOut();
      device.signIn('bob');
      expect(await outcome).toBe('failed');
      await device.replay.sync();
      // The change belongs to the user who made it: a sync under another one sends nothing and
      // tells nothing.
      expect([statuses(), device.told]).toEqual([[1], []]);
      device.signIn('ann');
    } else device.start();
    await device.replay.sync();
    expect(server.log.map(([user]) => user)).toEqual(['ann', 'ann']);
    expect(marks()[1]).toBe(marks()[0]);
  });

  it('tells what waits for a new contact or tree the id that it has got', async () => {
    server.answer = () => ({ status: true, data: { ti_id: 7 } }) as Answer;
    const tree = { tmp_ti_id: 1_798_344_622_235 };
    expect(await TestBed.inject(ChangesService).send('/treeinventory/save', tree)).toBe('taken');
    const { ids } = await TestBed.inject(WaitingWorkService).readAll();
    // Nothing had to wait here, yet the pair of temporary id 1798344622235 and 7 is kept for work
    // that still names the temporary one.
    expect(ids).toEqual({ [`tree_${tree.tmp_ti_id}`]: 7 });
  });

  it('hands on a refusal with its body, and is not kept', async () => {
    const refusal = { status: 'error', message: 'Too late', errors: { end: 'Before the start' } };
    server.answer = () => refusal;
    const [onTaken, onRefused] = [vi.fn(), vi.fn()];
    const outcome = TestBed.inject(ChangesService).send(STATUS, {}, onTaken, onRefused);
    expect(await outcome).toBe('failed');
    // `onRefused` returns nothing here, so `send` tells the user the refusal's message as well. If
    // it returned true, `device.told` would stay empty.
    expect([onTaken.mock.calls, onRefused.mock.calls]).toEqual([[], [[refusal]]]);
    expect([device.told, stored('post_requests')]).toEqual([['Too late'], null]);
  });

  it.each([true, false])('never waits when it is a payment (online: %s)', async (isOnline) => {
    await device.online(isOnline);
    server.answer = () => 0;
    const [path, failed] = ['/projects/process-payment', vi.fn()];
    const events = TestBed.inject(EventsService);
    expect(await events.storeRequestOffline(path, 'post', {})).toBe(false);
    events.post(path, {}, undefined, failed);
    await vi.waitFor(() => expect(failed).toHaveBeenCalled());
    expect([stored('post_requests'), stored('requests')]).toEqual([null, null]);
  });

  it.each(['the user', 'a returning network'])(
    'is sent again as soon as %s ends a replay that hangs',
    async (who) => {
      vi.useFakeTimers();
      answerFirst(0);
      await send(1);
      server.waitWith(STATUS);
      // The replay starts by itself within these three seconds and hangs on its call, hence the
      // second 1.
      await vi.advanceTimersByTimeAsync(3000);
      expect(statuses()).toEqual([1, 1]);
      server.answer = () => ({ status: true });
      if (who === 'the user') void device.replay.tryAgain();
      else for (const online of [false, true]) TestBed.inject(CoreService).emit('online', online);
      await vi.advanceTimersByTimeAsync(100);
      expect([statuses(), stored('post_requests')]).toEqual([[1, 1, 1], null]);
    },
  );

  it.each([
    { cancelled: 'before', end: 'failed', left: ['Oak'] },
    { cancelled: 'after', end: 'waiting', left: ['Elm'] },
  ])(
    'that is cancelled without network $cancelled it is stored leaves the latest one in the queue',
    async ({ cancelled, end, left }) => {
      await device.online(false);
      const edit = (lead_body: string, isWanted?: () => boolean) => {
        const body = { lead_id: 20001, lead_body };
        const changes = TestBed.inject(ChangesService);
        return changes.send('/leads/update_lead', body, undefined, undefined, { isWanted });
      };
      await edit('Oak');
      const isStored = () => JSON.stringify(stored('post_requests')).includes('Elm');
      // With "before", the answer is no from the start, so Oak stays queued. With "after", it is
      // yes until Elm is in the storage; by then Elm has replaced Oak, and the later no doesn't
      // take it out.
      expect(await edit('Elm', () => cancelled === 'after' && !isStored())).toBe(end);
      const { entries } = await TestBed.inject(WaitingWorkService).readAll();
      expect(entries.map(({ body }) => body.lead_body)).toEqual(left);
    },
  );

  it('keeps the time at which it was made, and its order although the clock was set back', async () => {
    await device.online(false);
    // By the clock, the second change is made a year before the first. Sorting by time would swap
    // them, but the queue keeps 2031 before 2030.
    const times = [Date.UTC(2031, 0, 1), Date.UTC(2030, 0, 1)];
    for (const time of times) {
      vi.setSystemTime(time);
      await send(1);
    }
    await device.replay.sync();
    expect(device.replay.waiting().map(({ note }) => madeAt(note))).toEqual(times);
  });
});
