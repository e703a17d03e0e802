/*
 * Checks whether a creation goes out at once, waits or fails, and which calls reach the server for
 * it. The server answers with `made` unless a test replaces `answer`, and its log shows what was
 * sent, in which order and for which user. `create` uses the same temporary lead id throughout, so
 * calling it twice in a test means the same record, tried or changed again. Creations that wait
 * are stored under "requests".
 */
import { TestBed } from '@angular/core/testing';
import { CreationsService } from './creations.service';
import type { Payload } from './queue/offline-request';
import { Device, limitStorage, stored } from './offline.testing';
import { WaitingWorkService } from './queue/waiting-work.service';

/**
 * The two temporary ids differ so that a mix-up would show. C serves as client id in one test and
 * as estimate id in another.
 */
const [C, L] = [1709629200001, 1709629200002];
const made = { status: true, data: { client_id: 10001, lead_id: 20001 } };
const path = '/leads/create_lead';

describe('a creation', () => {
  let device: Device;
  const create = (body: Payload = {}) =>
    TestBed.inject(CreationsService).create(path, {
      client_id: 10001,
      tmp_lead_id: L,
      new_client_lead: 'Oak',
      ...body,
    });

  beforeEach(() => {
    vi.spyOn(console, 'error').mockReturnValue();
    device = new Device();
    device.server.answer = () => made;
  });
  afterEach(() => vi.restoreAllMocks());

  it('goes out at once, and again after a refusal', async () => {
    device.server.answer = () => ({ status: false, message: 'No such client' });
    expect([await create(), device.told]).toEqual(['failed', ['No such client']]);
    device.server.answer = () => made;
    // A creation that is taken at once resolves to the ids from the server, not to "taken".
    expect(await create()).toEqual(made.data);
    expect(device.server.paths).toEqual([path, path]);
    expect(device.replay.waiting()).toEqual([]);
  });

  it('that is a refused save leaves the ids that its lead and estimate have', async () => {
    const waits = TestBed.inject(CreationsService);
    const save = (line: string) =>
      waits.create('/estimates/save', {
        ...{ client_id: 10001, lead_id: false, tmp_lead_id: L, tmpEstId: C },
        estimates_service: [{ service_name: line }],
      });
    device.server.answer = () => ({ status: true, data: { lead_id: 20001, estimate_id: 30001 } });
    await save('Prune');
    device.server.answer = () => ({ status: false, errors: ['No tax'] });
    expect(await save('Fell')).toBe('failed');
    const { ids } = await TestBed.inject(WaitingWorkService).readAll();
    // Both saves carry the same temporary ids. The first got 20001 and 30001 for them, and the
    // refusal of the second must not drop these pairs.
    expect(ids).toEqual({ [`lead_${L}`]: 20001, [`estimate_${C}`]: 30001 });
  });

  it.each<[string, Payload]>([
    ['its client', { client_id: C }],
    ['one of its files', { pre_uploaded_files: [{ uuid: 'a', fileName: 'a.png' }] }],
  ])('waits with network too while the server lacks %s', async (_, body) => {
    const waits = TestBed.inject(CreationsService);
    // Only the client's creation gets no answer. The lead's would get `made`, so its "waiting"
    // means that it was held back.
    device.server.answer = (asked) => (asked === '/clients/create' ? 0 : made);
    const client = await waits.create('/clients/create', { client_id: C, new_client_name: 'Ann' });
    expect([client, await create(body)]).toEqual(['waiting', 'waiting']);
  });

  it('goes out again as it was when its answer is lost, and needs no change after that', async () => {
    device.server.answer = () => (device.server.log.length === 1 ? 0 : made);
    expect([await create(), device.told]).toEqual(['waiting', ['a.yourDataWillSynchronized']]);
    await vi.waitFor(() => expect(stored('requests')).toBeNull());
    // These are the lost call and its repeat. A third would be an update, for which nothing has
    // changed.
    expect(device.server.paths).toEqual([path, path]);
  });

  it('can be made again, with the same id, when its answer is lost and the device is full', async () => {
    limitStorage();
    device.server.answer = () => (device.server.log.length === 1 ? 0 : made);
    // The creation can't be stored for a replay, so it ends as failed although the server may have
    // it.
    expect([await create(), device.told]).toEqual(['failed', ['x.deviceFull']]);
    expect(await create()).toEqual(made.data);
    expect(device.server.bodiesOf(path).map((body) => body.tmp_lead_id)).toEqual([L, L]);
  });

  it("stays its user's when they sign out during its first try", async () => {
    const answer = device.server.waitWith(path);
    const outcome = create();
    await vi.waitFor(() => expect(device.server.log).toHaveLength(1));
    device.signOut();
    expect(await outcome).toBe('failed');
    // This answer comes after the sign-out and doesn't settle the creation, which goes out again
    // under its own user: hence the second "ann" in the log.
    answer(made);
    for (const user of ['bob', 'ann']) {
      device.signIn(user);
      await device.replay.sync();
      device.signOut();
    }
    expect(device.server.log.map(([user]) => user)).toEqual(['ann', 'ann']);
    expect(device.told).toEqual(['a.allDelayedRequestsSaved']);
  });

  it('becomes one record when the app ends during its first try, as the user has changed it since', async () => {
    device.server.waitWith(path);
    void create();
    // it waits, but not for the replay
    await vi.waitFor(() => expect(device.replay.unsent()).toBe(1));
    await device.replay.sync();
    expect([device.replay.waiting(), device.server.paths]).toEqual([[], [path]]);
    device.cutOff();
    device.start();
    // Service 5 belongs to a product, so the update takes it out of '1|5|2' and sends est_services
    // '1,2' and est_products '5'.
    const items = { est_services: '1|5|2', products: [{ serviceId: 5 }], bundles: [] };
    const nobody = { lead_estimator: null, lead_reffered_client: null };
    expect(await create({ new_client_lead: 'Elm', ...items, ...nobody })).toBe('waiting');
    device.server.answer = () => made;
    await device.online(true);
    // The slice skips the call that hung. `toMatchObject` also compares the length of the list, so
    // exactly two calls follow: the creation under its temporary id, then an update with the 20001
    // that it got.
    expect(device.server.log.slice(1).map(([, ...call]) => call)).toMatchObject([
      [path, { tmp_lead_id: L }],
      [
        '/leads/update_lead',
        {
          ...{
            lead_id: 20001,
            lead_body: 'Elm',
            lead_estimator: 99999,
            lead_reffered_client: null,
          },
          ...{ est_services: '1,2', est_products: '5', est_bundles: '' },
        },
      ],
    ]);
  });
});
