/*
 * Runs whole replays against the test server of a `Device`: each test fills the queue offline,
 * goes online, and compares the server's log or the device's storage with what was queued. The
 * cases cover cost, a kill at any writing, changes of the queue while a request is out, refusals
 * and a full device. `startOffline` sets the device, the server and its standard answer, so it has
 * to run before work is queued.
 */
import { TestBed } from '@angular/core/testing';
import { DATABASE } from '../../core/platform/database';
import { ChangesService } from '../changes.service';
import { Device, limitStorage, Server, stored } from '../offline.testing';
import { SyncService } from '../sync.service';
import { WaitingWorkService } from '../queue/waiting-work.service';

/**
 * Base of the ids that clients get on the device. The standard answer subtracts it again: the
 * client at place 2 is C + 2 here and 102 on the server.
 */
const C = 1709629200000;

describe('a long replay', () => {
  let device: Device;
  let server: Server;
  const sync = () => TestBed.inject(SyncService);
  const addClient = (place: number, name = 'Oak') =>
    sync().storeRequestOffline('/clients/create', 'post', {
      id: C + place,
      client_id: C + place,
      new_client_name: name,
    });
  const rename = (id: number, client_name: string) =>
    TestBed.inject(ChangesService).send(`/clients/update/${id}`, { client_id: id, client_name });
  // Taken before spies replace them, so that the test with the kills can still write through the
  // real methods.
  const { setItem, removeItem } = Storage.prototype;

  // Tests that need several rounds call it again. The mocks are restored first, or a spy of the
  // last round would go on in the new one.
  async function startOffline() {
    vi.restoreAllMocks();
    vi.spyOn(console, 'error').mockReturnValue();
    device = new Device();
    server = device.server;
    server.answer = (_, body) => ({ status: true, data: { client_id: body?.client_id - C + 100 } });
    await device.online(false);
  }
  beforeEach(startOffline);
  afterEach(() => vi.restoreAllMocks());

  it('reads and writes four times as much for four times the work', async () => {
    async function costOf(count: number): Promise<number> {
      await startOffline();
      for (let place = 0; place < count; place++) {
        await addClient(place);
        await rename(C + place, 'Elm');
      }
      // Set only now, so that filling the queue isn't counted. A missing key reads as null, which
      // `join` turns into an empty text.
      const reads = vi.spyOn(Storage.prototype, 'getItem');
      const writes = vi.spyOn(Storage.prototype, 'setItem');
      await device.online(true);
      expect(server.log).toHaveLength(2 * count);
      const texts = [
        ...reads.mock.results.map(({ value }) => value),
        ...writes.mock.calls.map(([, text]) => text),
      ];
      return texts.join('').length;
    }
    const few = await costOf(25);
    // Going through the whole queue at each step would cost about 16 times as much for 4 times the
    // work. The limit of 5 leaves a little room above 4.
    expect((await costOf(100)) / few).toBeLessThan(5);
  });

  it('loses nothing and repeats at most one step, wherever the app is killed', async () => {
    const expected = [0, 1, 2].flatMap((n) => ['/clients/create', `/clients/update/${100 + n}`]);
    // `last` is how many writings succeed before the kill. It starts at none and grows by one a
    // round, until a replay gets by with that many and the loop ends.
    for (let last = 0, isKilled = true; isKilled; last++) {
      await startOffline();
      for (const place of [0, 1, 2]) {
        await addClient(place);
        await rename(C + place, 'Elm');
      }
      let writings = 0;
      // A plain function, since the real method needs the `Storage` that it was called on.
      // `removeItem` passes no text, hence the default. Once the count is past `last`, all later
      // writings fail too.
      const unlessKilled = (write: (key: string, text: string) => void) =>
        function (this: Storage, key: string, text = '') {
          if (++writings <= last) return write.call(this, key, text);
          device.cutOff();
          throw new Error('killed');
        };
      const spies = [
        vi.spyOn(Storage.prototype, 'setItem').mockImplementation(unlessKilled(setItem)),
        vi.spyOn(Storage.prototype, 'removeItem').mockImplementation(unlessKilled(removeItem)),
      ];
      await device.online(true);
      isKilled = writings > last;
      for (const spy of spies) spy.mockRestore();
      device.start();
      await device.online(true);

      const sent = server.log.map((call) => JSON.stringify(call));
      // Drops a request only if it equals the one right before it. A repeat out of its place stays
      // in and fails the comparison.
      const once = server.paths.filter((_, place) => sent[place] !== sent[place - 1]);
      expect(once, `killed after ${last} writings`).toEqual(expected);
      expect(sent.length).toBeLessThanOrEqual(expected.length + 1);
      expect(['requests', 'post_requests', 'waiting_receipts_0'].map(stored)).toEqual([
        null,
        null,
        null,
      ]);
    }
  });

  it.each(['this', 'another'])('sends what %s tab has made of the list meanwhile', async (tab) => {
    for (const place of [0, 1, 2]) await addClient(place);
    const answer = server.waitWith('/clients/create');
    const replayed = device.online(true);
    await vi.waitFor(() => expect(server.log).toHaveLength(1));

    const { changed$ } = TestBed.inject(WaitingWorkService);
    if (tab === 'another') {
      const key = 'quorvin_requests_owners';
      // A browser fires `storage` only in the other tabs. Here the event replaces the direct
      // notice, as if the change had come from elsewhere.
      vi.spyOn(changed$, 'next').mockImplementation(() =>
        dispatchEvent(new StorageEvent('storage', { key })),
      );
    }
    await sync().removeStoredUnit(C + 1);
    await addClient(2, 'Mended');
    answer({ status: true, data: { client_id: 100 } });
    await replayed;
    const names = server.bodiesOf('/clients/create').map((body) => body.new_client_name);
    expect(names).toEqual(['Oak', 'Mended']);
  });

  it("holds a change under the server's id behind a refused one under the temporary id", async () => {
    await addClient(0);
    await rename(C, 'Refused');
    // The creation is answered with id 100, so this is the same client as C.
    await rename(100, 'Later');
    const others = server.answer;
    server.answer = (path, body) => (body.client_name === 'Refused' ? 409 : others(path, body));
    await device.online(true);
    expect(server.bodiesOf('/clients/update/100').map((body) => body.client_name)).toEqual([
      'Refused',
    ]);
  });

  it('notes that a creation was given up, so that its copies leave the lists', async () => {
    await addClient(0);
    server.answer = () => 409;
    await device.online(true);
    await device.replay.discard(device.replay.refused()[0]);
    expect(stored('temporary_ids')).toMatchObject([{ name: `client_${C}`, isGivenUp: true }]);
  });

  it('says that the device is full, and still sends all that fitted', async () => {
    const persist = vi.spyOn(TestBed.inject(DATABASE), 'persist');
    limitStorage(60_000);
    localStorage.setItem('quorvin_workorder_1', 'x'.repeat(40_000));
    let count = 0;
    // Ends at the first client that no longer fits, which isn't counted.
    while (await addClient(count)) count++;
    expect([count > 50, device.told.at(-1)]).toEqual([true, 'x.deviceFull']);
    // Something that can't give way takes the last of the room.
    const used = Object.values(localStorage).join('').length;
    localStorage.setItem('quorvin_local_form_lead', 'x'.repeat(60_000 - used));

    await device.online(true);
    expect([server.log.length, device.replay.waiting()]).toEqual([count, []]);
    const { ids } = await TestBed.inject(WaitingWorkService).readAll();
    expect(Object.values(ids).filter(Boolean)).toHaveLength(count);
    expect(persist).toHaveBeenCalled();
  });
});
