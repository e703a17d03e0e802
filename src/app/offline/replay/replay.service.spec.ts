/*
 * Checks what reaches the server, in which order and for which user, when work that was stored
 * without network is sent later. A test stores work through the app's own services, sets what the
 * fake server replies, then goes online or calls `replay.sync()`, and compares `server.log`, whose
 * entries are user, path and body, with what still waits on the device. `device`, `server` and
 * `localStorage` are shared within a test, so the order of signing in, storing, answering and
 * going online is part of each case. A number as an answer is an HTTP status, and 0 stands for a
 * call whose answer was lost.
 */
import { TestBed } from '@angular/core/testing';
import { CoreService } from '../../core/core.service';
import { anyPath } from '../calls';
import { ChangesService } from '../changes.service';
import { HeldCallsService } from '../queue/held-calls.service';
import { NextToSyncService } from '../queue/next-to-sync.service';
import type { OfflineQueue, Payload } from '../queue/offline-request';
import { Answer, Device, Server, stored } from '../offline.testing';
import { MergeService } from '../merge/merge.service';
import { WaitingWorkService } from '../queue/waiting-work.service';
import { SyncService } from '../sync.service';
import { LINE_STATUS } from '../queue/temporary-ids';
import type { Note, StatusChangeHold } from '../queue/waiting-work';

/**
 * Temporary ids that the device gives to a client, a lead and an estimate before the server knows
 * them. They differ from each other and from the server's ids in `made`, so an id that is mixed up
 * or left untranslated shows in a sent body.
 */
const [C, L, E] = [1709629200001, 1709629200002, 1709629200003];
/**
 * Storage key under which a confirmed status waits. It is apart from `post_requests`, where other
 * held changes are kept.
 */
const HOLDS = 'wo_update_status_payload_holds';
/**
 * The answer to every path that a test doesn't name. It carries the ids of all three kinds of
 * record at once, so it suits any creation: the temporary C, L and E become 10001, 20001 and
 * 30001. The empty `not_accepted` means that each request in a `/sync` call was taken.
 */
const made = {
  status: true,
  data: { client_id: 10001, lead_id: 20001, estimate_id: 30001, not_accepted: [] },
};

describe('the replay', () => {
  let device: Device;
  let server: Server;
  // Asks the injector at each use, because this body runs before any test is set up and an
  // instance kept here would outlive its test.
  const sync = () => TestBed.inject(SyncService);
  // Stores creations and saves under `requests`. `hold` below takes the other way in, whose
  // entries lie under `post_requests`, and many cases are about the order between the two.
  const queue = (path: string, body: Payload) => sync().storeRequestOffline(path, 'post', body);
  // Sends at once if it can, and tells what came of it: "taken" by the server, "waiting" on the
  // device, or "failed" when the server has answered with an error.
  const hold = (path: string, body: Payload = {}) =>
    TestBed.inject(ChangesService).send(anyPath(path), body);
  const confirm = (hold: StatusChangeHold) => TestBed.inject(ChangesService).confirm(hold, {});
  const keep = (key: string, value: unknown) =>
    localStorage.setItem(`quorvin_${key}`, JSON.stringify(value));
  // Replaces all answers, so a path named in an earlier call goes back to `made`, and `answer({})`
  // makes the server accept everything. The `??` matters: with `||` the answer 0 would turn into a
  // success.
  const answer = (answers: Record<string, Answer>) =>
    (server.answer = (path) => answers[path] ?? made);

  // Every test starts without network, so that what it stores stays on the device until it goes
  // online itself.
  beforeEach(async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    device = new Device();
    server = device.server;
    answer({});
    await device.online(false);
  });
  // Fake timers would stop the waits of later tests, and a `setItem` left replaced on
  // `Storage.prototype` would go on failing there.
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  // Queues a client and an estimate that know each other by temporary ids only. The payload has no
  // lead of its own (`lead_id: false`); it comes from the estimate's `tmp_lead_id`. Of the two
  // files, `blob:a` is an address that is valid only in the page that made it, so just `uploads/b`
  // is expected to be sent.
  async function newClientWithEstimate() {
    const client = { id: C, client_id: C, tmp_lead_id: L, new_client_name: 'Oak' };
    await queue('/clients/create', client);
    const payload = { client_id: C, lead_id: false, estimate_pdf_files: ['blob:a', 'uploads/b'] };
    await sync().processEstimateDraftSAveToSync(
      payload,
      { _id: E, lead: { tmp_lead_id: L } },
      'estimate',
    );
  }

  it('carries ids along a chain, over a restart, and clears what the device kept for it', async () => {
    await newClientWithEstimate();
    await sync().storeConfirmedEstPayloads({ data: 'signed', lead_id: L, is_email: 0 });
    // The newest request comes first in storage, while sending follows the links: C names E as its
    // next, and E names C as the one before.
    expect(stored<OfflineQueue>('requests').requests).toMatchObject([
      { id: E, nextToSync: { prevId: C }, syncSeparately: true },
      {
        id: C,
        nextToSync: { nextId: E, singleUploadUrl: '/clients/create' },
        syncSeparately: true,
      },
    ]);

    // The client is created, but its estimate is refused. The signature behind it is then not even
    // tried, which is why its refusal below is undefined. The two errors become one text, joined
    // by a space in `refusalMessage`.
    answer({ '/estimates/save': { status: false, errors: ['No line', 'No tax'] } });
    await device.online(true);
    expect(server.paths).toEqual(['/clients/create', '/estimates/save']);
    expect(device.replay.waiting().map(({ note }) => note.refusal)).toEqual([
      'No line No tax',
      undefined,
    ]);

    // A restart between the two halves: 10001 and 20001 were given before it, so the estimate and
    // the signature can only get them from what the device has stored.
    answer({});
    device.start();
    await device.replay.sync();
    const request_mark = expect.any(String);
    expect(server.log.slice(2)).toEqual([
      [
        'ann',
        '/estimates/save',
        {
          client_id: 10001,
          lead_id: 20001,
          tmp_lead_id: L,
          tmpEstId: E,
          estimate_pdf_files: ['uploads/b'],
          request_mark,
        },
      ],
      ['ann', '/estimates/confirm', { data: 'signed', lead_id: 20001, is_email: 0, request_mark }],
    ]);
    // Lists the keys that still hold something, so an empty list means that nothing of the chain
    // is left behind.
    expect(['requests', 'estimatesConfirmed', `nextToSync_${E}`].filter(stored)).toEqual([]);
  });

  it('sends as changes what was edited in a creation whose answer was lost', async () => {
    const client = { id: C, client_id: C, new_client_name: 'Oak', client_name: ['Al', 'Bo'] };
    await queue('/clients/create', client);
    answer({ '/clients/create': 0 });
    await device.online(true);
    await device.online(false);
    await queue('/clients/create', {
      ...client,
      new_client_name: 'Elm',
      new_client_lead: 'Fell it',
      client_name: ['Bo', 'Cy'],
      contacts: [{ _id: 0 }, { _id: 5 }],
    });
    // The server lists the contacts in another order than they were entered, so they have to be
    // found by name. The first one, "Al" with id 7, was renamed to "Bo"; "Cy" is new; the old "Bo"
    // with id 8 is gone from the edited list and is deleted. "Zoe" with id 9 was never part of
    // this creation and stays untouched.
    answer({
      '/clients/details/10001': {
        data: {
          contacts: [
            { cc_id: 8, cc_name: 'Bo' },
            { cc_id: 9, cc_name: 'Zoe' },
            { cc_id: 7, cc_name: 'Al' },
          ],
        },
      },
    });
    await device.online(true);
    expect(server.log.slice(3).map(([, ...call]) => call)).toMatchObject([
      ['/leads/update_lead', { lead_id: 20001, lead_body: 'Fell it' }],
      ['/clients/update/10001', { client_name: 'Elm' }],
      ['/contacts/update/7', { cc_name: 'Bo' }],
      ['/contacts/create', { cc_name: 'Cy' }],
      // the server refuses to delete a client's last contact
      ['/contacts/delete/8', {}],
    ]);
  });

  // The estimator is set to 1 in the creation, to 2 by a change and to 3 by an edit of the
  // creation. Were the 3 written into the waiting creation, the change would be sent after it and
  // the lead would end with 2. So the edit goes out as an update of its own, behind the change.
  it('lets the last edit of a new lead win over a change that was made before it', async () => {
    const lead = { tmp_lead_id: L, new_client_lead: 'Fell it', lead_estimator: 1 };
    await queue('/leads/create_lead', lead);
    await hold('/leads/assign_lead', { lead_id: L, lead_estimator: 2 });
    await queue('/leads/create_lead', { ...lead, lead_estimator: 3 });
    await device.online(true);
    expect(server.paths).toEqual([
      '/leads/create_lead',
      '/leads/assign_lead',
      '/leads/update_lead',
    ]);
    // Only the field that differs is sent, as `toEqual` allows no other: the unchanged text of the
    // lead would show here.
    expect(server.log[2][2]).toEqual({
      lead_id: 20001,
      lead_estimator: 3,
      request_mark: expect.any(String),
    });
  });

  it('puts no change in the place of one that has left without an answer, and may still arrive', async () => {
    const rename = (client_name: string) =>
      hold('/clients/update/10001', { client_id: 10001, client_name });
    await rename('Oak');
    answer({ '/clients/update/10001': 0 });
    await device.online(true);
    await device.online(false);
    // "Elm" has not left the device when "Ash" comes, so "Ash" takes its place and "Elm" is never
    // sent. "Oak" has left and must stay ahead: if it were dropped and still arrived late, it
    // could overwrite the newer name.
    for (const name of ['Elm', 'Ash']) await rename(name);
    answer({});
    await device.online(true);
    const names = server.log.map(([, , body]) => body.client_name);
    expect([new Set(names), names.at(-1)]).toEqual([new Set(['Oak', 'Ash']), 'Ash']);
  });

  it('gives a prepared step to the next request that makes a record, and to no other', async () => {
    TestBed.inject(NextToSyncService).setNextProperty('photos', 'lead', 'backupImagesKey');
    await queue('/tracker/timer', {});
    await queue('/leads/create_lead', { tmp_lead_id: L });
    await queue('/leads/create_lead', { tmp_lead_id: L + 1 });
    // Newest first again: the second lead, the first lead, the timer. The step has passed over the
    // timer, which makes no such record, and was used up by the first lead.
    const steps = stored<OfflineQueue>('requests').requests.map(
      ({ nextToSync }) => nextToSync?.backupImagesKey,
    );
    expect(steps).toEqual([undefined, 'photos', undefined]);
  });

  // The work order has the temporary id E in two places, the held change of its notes and the
  // project kept on the device. Both must get 60001, which is known only from the answer to the
  // status, so the status has to go first.
  it("gives a work order that was confirmed without network the server's id", async () => {
    keep('project_20001', { workorder: { _id: E } });
    const updateStatusPayload = { estimate_id: 30001, status_id: 6 };
    const project = { clientId: 10001, leadId: 20001, projectId: 20001 };
    await confirm({ ...project, workorderId: E, updateStatusPayload });
    await hold('/workorders/update_notes', { workorder_id: E });
    answer({
      '/estimates/update_status': {
        status: true,
        lead: { estimate: { workorder: { id: 60001 } } },
      },
    });
    await device.online(true);
    expect(server.log.map(([, , body]) => body)).toMatchObject([
      updateStatusPayload,
      { workorder_id: 60001 },
    ]);
    expect(stored('project_20001')).toEqual({ workorder: { _id: 60001 } });
    expect(Object.keys(localStorage).filter((key) => key.includes('wo_update'))).toEqual([]);
  });

  it('confirms once for one tap, also when the answer is lost', async () => {
    await device.online(true);
    answer({ '/estimates/update_status': 0 });
    const hold = { clientId: 10001, leadId: 20001, projectId: 20001, workorderId: E };
    const updateStatusPayload = { estimate_id: 30001, status_id: 6 };
    expect(await confirm({ ...hold, updateStatusPayload })).toBe('waiting');
    // The hold stays in its own list, as one entry, and is not stored a second time among the
    // ordinary changes.
    expect([stored('post_requests'), stored(HOLDS)]).toEqual([null, [expect.any(String)]]);
    answer({});
    await device.replay.sync();
    const sent = server.bodiesOf('/estimates/update_status');
    expect(sent.length).toBeGreaterThan(1);
    // The call was sent more than once, but under one `request_mark`, by which a server can tell a
    // repeat from a second confirmation.
    expect(new Set(sent.map(({ request_mark }) => request_mark)).size).toBe(1);
    expect(device.replay.waiting()).toEqual([]);
  });

  it('asks a server that is away less and less often, and keeps the order', async () => {
    await hold('/a');
    await hold('/b');
    vi.useFakeTimers();
    server.isAway = true;
    await device.online(true);
    // The waits double: tries at 0, 2, 6 and 14 seconds make four. The next wait is 16 seconds, of
    // which 15 have passed here, so the fifth try comes at second 30, after one more second. `/b`
    // is not tried before `/a` has got through.
    await vi.advanceTimersByTimeAsync(2000 + 4000 + 8000 + 15_000);
    expect([server.paths, device.replay.refused()]).toEqual([['/a', '/a', '/a', '/a'], []]);
    server.isAway = false;
    await vi.advanceTimersByTimeAsync(1000);
    expect(server.paths.slice(4)).toEqual(['/a', '/b']);
  });

  it('goes past a request that alone is never answered, and says so once', async () => {
    await hold('/hangs');
    await hold('/b');
    device.told = [];
    vi.useFakeTimers();
    server.waitWith('/hangs');
    // Not awaited, since the call hangs until the fake clock is moved, and the next line does
    // that.
    void device.online(true);
    await vi.advanceTimersByTimeAsync(9 * 60_000);
    expect(server.paths).toEqual(['/hangs', '/hangs', '/hangs', '/b', '/hangs', '/hangs']);
    expect(device.told).toEqual(['1 a.itemsNotSavedTryAgain']);
  });

  // Refusal blocks by record, not the whole queue. The change of lead 5 waits although there is
  // network, while the one of lead 6 is taken at once. Discarding the refused entry lets the
  // waiting change go without a further call.
  it('lets a change wait behind a refused one of its record, until the user gives that up', async () => {
    await hold('/leads/update_status', { lead_id: 5 });
    answer({ '/leads/update_status': 409 });
    await device.online(true);
    expect(await hold('/leads/assign_lead', { lead_id: 5 })).toBe('waiting');
    expect(await hold('/leads/delete', { id: 6 })).toBe('taken');
    await device.replay.discard(device.replay.refused()[0]);
    expect(server.paths).toEqual(['/leads/update_status', '/leads/delete', '/leads/assign_lead']);
    expect(device.replay.waiting()).toEqual([]);
  });

  // The default id 30001 is one that the server knows; passing E makes it an estimate that so far
  // exists only on this device.
  const saveProject = (notes: string, type: 'estimate' | 'workorder' = 'estimate', _id = 30001) =>
    sync().processEstimateDraftSAveToSync(
      { client_id: 10001, lead_id: 20001, notes },
      { _id },
      type,
    );
  /** What has reached the server, in `/sync` or by itself. */
  const notes = () =>
    server.log
      .flatMap(([, , body]) => body.requests?.map(({ obj }: Payload) => obj).reverse() ?? body)
      .map((body) => body.notes ?? body.data);

  // A later save may replace an earlier one only if nothing of the same estimate lies between
  // them. "last" takes the place of "replaced", but not of "first": moved there, a signature made
  // in between would stand under content that was not signed. Three saves thus give two calls,
  // with the other work between them.
  it.each<[string, number, () => Promise<unknown>]>([
    ['a save as a work order', E, () => saveProject('between', 'workorder', E)],
    ['a signature', 30001, () => hold('/estimates/confirm', { lead_id: 20001, data: 'between' })],
    [
      'a change',
      30001,
      () => hold('/estimates/hide_photo', { estimate_id: 30001, notes: 'between' }),
    ],
    [
      'a change of a new one',
      E,
      () => hold('/estimates/hide_photo', { estimate_id: E, notes: 'between' }),
    ],
  ])('takes no later save of an estimate past %s', async (_, id, between) => {
    await saveProject('first', 'estimate', id);
    await between();
    await saveProject('replaced', 'estimate', id);
    await saveProject('last', 'estimate', id);
    await device.online(true);
    expect(notes()).toEqual(['first', 'between', 'last']);
  });

  // `seen` holds the states the user's version builds on. The last save was made from "before",
  // but "first" will have reached the server ahead of it, so both belong in the list; without
  // "first" the user's own save could look like somebody else's change.
  it('knows that the server will have an earlier save when a later one stays behind it', async () => {
    const save = (text: string) =>
      sync().processEstimateDraftSAveToSync(
        { client_id: 10001, lead_id: 20001, text },
        { _id: 30001 },
        'estimate',
        undefined,
        undefined,
        [{ text: 'before' }],
      );
    await save('first');
    await hold('/estimates/hide_photo', { estimate_id: 30001 });
    await save('last');
    const { entries } = await TestBed.inject(WaitingWorkService).readAll();
    const last = entries.find(({ body }) => body.text === 'last');
    expect(last?.note.seen?.map(({ text }) => text)).toEqual(['before', 'first']);
  });

  // Here a later save does move ahead of the signature, unlike above, because the server has
  // refused the first one. Put behind the signature, it would wait for the signature, which itself
  // waits for a save that can't succeed.
  it('lets a mended save take the place of the refused one that others wait for', async () => {
    await saveProject('faulty', 'estimate', E);
    await hold('/estimates/confirm', { lead_id: 20001, data: 'signed' });
    answer({ '/estimates/save': { status: false } });
    await device.online(true);
    await device.online(false);
    await saveProject('mended', 'estimate', E);
    answer({});
    await device.online(true);
    expect(notes()).toEqual(['faulty', 'mended', 'signed']);
  });

  // When the signed save is discarded, its signature is not sent for the estimate that the server
  // already has under that lead. It becomes a refused entry, so that the user learns of it. The
  // signature for lead 20002 is not affected.
  it('never puts a signature under another estimate than the one that was signed', async () => {
    await saveProject('own', 'estimate', E);
    await sync().storeConfirmedEstPayloads({ data: 'signed', lead_id: 20001, is_email: 0 });
    await sync().storeConfirmedEstPayloads({ data: 'elsewhere', lead_id: 20002, is_email: 0 });
    answer({ '/estimates/save': { status: false, message: 'Estimate Already Exists' } });
    await device.online(true);
    await device.replay.discard(device.replay.refused()[0]);
    await device.replay.sync();
    expect(notes()).toEqual(['own', 'elsewhere']);
    expect(device.replay.refused()).toMatchObject([{ body: { data: 'signed' } }]);
  });

  // The two confirmations differ only in `estimate_id`. The one for E has lost its estimate and
  // goes with it, although it was stored before the save; the one for 30002 is sent.
  it('gives up the confirmation of an estimate together with the estimate', async () => {
    const ids = { clientId: 10001, leadId: 20001, projectId: E };
    for (const estimate_id of [E, 30002])
      await confirm({ ...ids, updateStatusPayload: { estimate_id, status_id: 6 } });
    await saveProject('own', 'estimate', E);
    answer({ '/estimates/save': { status: false } });
    await device.online(true);
    await device.replay.discard(device.replay.refused()[0]);
    expect(device.replay.waiting()).toEqual([]);
    expect(server.bodiesOf('/estimates/update_status')).toMatchObject([{ estimate_id: 30002 }]);
  });

  it('gives a signature without a lead the lead of the save that was signed', async () => {
    await newClientWithEstimate();
    const { obj } = (await sync().getStoredUnitById(E))!;
    await sync().editRequest(E, { obj: { ...obj, data: 'signed' } });
    // Without a lead, the equal `data` is what ties this signature to its save. The later save of
    // the same estimate has other content and must stay behind the signature.
    await sync().storeConfirmedEstPayloads({ data: 'signed', is_email: 0 });
    const estimate = { _id: E, lead: { tmp_lead_id: L } };
    await sync().processEstimateDraftSAveToSync(
      { client_id: C, notes: 'later' },
      estimate,
      'estimate',
    );
    await device.online(true);
    expect(server.log.slice(1).map(([, ...call]) => call)).toMatchObject([
      ['/estimates/save', { data: 'signed' }],
      ['/estimates/confirm', { lead_id: 20001 }],
      ['/estimates/save', { notes: 'later' }],
    ]);
  });

  // The translation from temporary to real ids has to outlast the queue: nothing waits any more,
  // yet an open screen still sends L, which must leave as 20001.
  it("writes the server's ids into a change whose screen still has the temporary ones", async () => {
    await newClientWithEstimate();
    await device.online(true);
    expect(await hold('/leads/assign_lead', { lead_id: L })).toBe('taken');
    expect(server.bodiesOf('/leads/assign_lead')).toMatchObject([{ lead_id: 20001 }]);
  });

  it("doesn't count a change as done if the server has answered with an error", async () => {
    await device.online(true);
    device.told = [];
    // An HTTP success can still be a refusal: `isRefusal` goes by `status: 'error'`, and
    // `refusalMessage` digs the text out of the nested `errors`.
    answer({ '/leads/update_task': { status: 'error', errors: { end: ['Too late'] } } });
    expect([await hold('/leads/update_task'), device.told]).toEqual(['failed', ['Too late']]);
  });

  // `status` is true here, so `isRefusal` alone would count the call as done. The entry stays with
  // the joined warnings as its reason, but doesn't hold up the next change of the crew, as other
  // refusals do. It is gone once an answer comes without warnings.
  it("doesn't count a crew as copied if the server has only given warnings, and sends later work on it", async () => {
    await hold('/schedule/copy_team', { crew_id: 7 });
    await hold('/schedule/close_team', { team_id: 7 });
    const warnings = ['Diego is in another crew', 'So is Nia'];
    answer({ '/schedule/copy_team': { status: true, warnings } });
    await device.online(true);
    expect(device.replay.waiting().map(({ note }) => note.refusal)).toEqual([warnings.join(' ')]);
    expect(server.paths).toEqual(['/schedule/copy_team', '/schedule/close_team']);
    answer({ '/schedule/copy_team': { status: true, warnings: [] } });
    await device.replay.sync();
    expect(device.replay.waiting()).toEqual([]);
  });

  it.each([
    ['new task', '/tasks/create_task'],
    ['clock-in', '/tracker/timer'],
  ])(
    'lets a %s be changed unless the server may have it, as a new version would become a second one',
    async (_, path) => {
      await queue(path, { description: 'Elm' });
      const [{ id }] = (await sync().getStoredRequestsByURL(path))!;
      const change = (description: string) => sync().editRequest(id, { obj: { description } });
      expect(await change('Oak')).toBe(true);
      // One round of sending with the given reply. It ends offline, so the next edit meets the
      // stored request and isn't sent at once.
      const sendWith = async (reply: Answer) => {
        answer({ '/sync': reply });
        await device.online(true);
        await device.online(false);
      };
      // From here the server may have the request, so neither an edit nor a removal is allowed. A
      // later refusal of the whole call changes nothing about that; only `not_accepted` naming
      // this very id shows that the server doesn't have it, and makes it editable again.
      await sendWith(0);
      expect([await change('Ash'), await sync().removeStoredUnit(id)]).toEqual([false, false]);
      // this says nothing about the try that had no answer
      await sendWith({ status: false, message: 'Not now' });
      expect(await change('Ash')).toBe(false);
      await sendWith({ status: true, data: { not_accepted: { [id]: 'Closed' } } });
      expect(await change('Ash')).toBe(true);
      await sendWith(made);
      const sent = server.bodiesOf('/sync').map(({ requests }) => requests[0].obj.description);
      expect([new Set(sent), sent.at(-1)]).toEqual([new Set(['Oak', 'Ash']), 'Ash']);
    },
  );

  // A reply of `null` is no record, so `isRefusal` finds no refusal in it, but it is no success
  // either. The entry must stay, and without being shown as refused.
  it('keeps a call that a public network has answered with nothing', async () => {
    await hold('/a');
    server.answer = () => null!;
    await device.online(true);
    expect([device.replay.waiting().length, device.replay.refused()]).toEqual([1, []]);
  });

  it('finds the one request for which a whole call is turned down', async () => {
    for (const notes of ['a', 'huge', 'c']) await queue('/templates/sendEmail', { notes });
    // Any call that contains "huge" gets 413, so the three requests fail as long as they travel
    // together. The other two can only get through if they are sent apart from it.
    server.answer = (_, body) => (JSON.stringify(body).includes('huge') ? 413 : made);
    await device.online(true);
    await device.replay.sync();
    expect(device.replay.waiting().map(({ body }) => body.notes)).toEqual(['huge']);
  });

  // Both confirmations are for estimate 30001, so an entry found by that id alone would let one
  // user's status replace the other's. Each is sent only while its own user is signed in.
  it('sends each company its own status, although their estimates have one id', async () => {
    const confirmWith = (status_id: number) =>
      confirm({
        ...{ clientId: 10001, leadId: 20001, projectId: 20001 },
        updateStatusPayload: { estimate_id: 30001, status_id },
      });
    await confirmWith(6);
    device.signOut();
    device.signIn('bob', 'elm');
    await confirmWith(9);
    await device.online(true);
    device.signOut();
    device.signIn('ann');
    await device.replay.sync();
    expect(server.log.map(([user, , body]) => [user, body.status_id])).toEqual([
      ['bob', 9],
      ['ann', 6],
    ]);
  });

  it('has the screens load again after another tab has sent something, but not after the user has deleted a new contact', async () => {
    // Taken before anything is held. Putting it back later makes the entries vanish from storage
    // as if another tab had sent them.
    const before = { ...localStorage };
    const waits = (count: number) =>
      vi.waitFor(() => expect(device.replay.waiting()).toHaveLength(count));
    await hold('/same');
    await hold('/contacts/create', { tmp_contact_id: C, cc_name: 'Ola' });
    await waits(2);
    const told = vi.fn();
    TestBed.inject(CoreService).on('sync').subscribe(told);
    // The contact was never sent, so its deletion just takes the creation out of the queue. The
    // server has nothing new, and the screens have no reason to load again.
    await hold(`/contacts/delete/${C}`);
    await waits(1);
    expect(told).not.toHaveBeenCalled();

    localStorage.clear();
    Object.assign(localStorage, before);
    await hold('/new');
    await vi.waitFor(() => expect(told).toHaveBeenCalledTimes(1));
    expect(device.replay.waiting().map(({ path }) => path)).toEqual(['/new']);
  });

  // Holds the status of one line of job 5. `isOfSummary` in the note marks a status that follows
  // from the job's summary, as opposed to one the user set by itself.
  const setLine = (line: number, note?: Partial<Note>) =>
    TestBed.inject(HeldCallsService).tryOrHold(
      { url: LINE_STATUS, doc: { estimates_services_id: line, job_id: 5 } },
      async () => undefined,
      { note },
    );

  // The corrected summary takes the refused one's place and so stays ahead of the line status that
  // waits behind it. In the second case a try without an answer came first; the refusal after it
  // settles the matter, so 07:00 isn't sent again.
  it.each([{ answers: [409] }, { answers: [0, 409] }])(
    'sends a corrected summary in the place of one that has got $answers',
    async ({ answers }) => {
      const summary = '/jobs/stop_summary/5';
      await hold(summary, { ev_end_work: '07:00' });
      await setLine(1, { isOfSummary: true });
      for (const status of answers) {
        answer({ [summary]: status });
        await device.online(true);
      }
      answer({});
      server.log.length = 0;
      expect(await hold(summary, { ev_end_work: '17:00' })).toBe('waiting');
      await vi.waitFor(() => expect(device.replay.waiting()).toEqual([]));
      expect(server.paths).toEqual([summary, LINE_STATUS]);
      expect(server.bodiesOf(summary)).toMatchObject([{ ev_end_work: '17:00' }]);
    },
  );

  it.each([
    { how: 'gives it up' },
    { how: "takes a colleague's answer that the work isn't done", settled: { work_done: 'no' } },
  ])(
    'drops what a summary says of the lines of its job when the user $how',
    async ({ settled }) => {
      await hold('/jobs/stop_summary/5');
      await setLine(1, { isOfSummary: true });
      await setLine(2);
      answer({ '/jobs/stop_summary/5': 409 });
      await device.online(true);
      const [summary] = device.replay.refused();
      if (settled) {
        answer({});
        // A fixed decision in place of the real `settle`, so that the case tests only what
        // `settleClash` does with the result.
        const decided = { body: settled, seen: [{}] };
        vi.spyOn(TestBed.inject(MergeService), 'settle').mockResolvedValue(decided);
        await device.replay.settleClash(summary);
      } else await device.replay.discard(summary);
      expect(server.bodiesOf(LINE_STATUS)).toMatchObject([{ estimates_services_id: 2 }]);
      expect(device.replay.waiting()).toEqual([]);
    },
  );

  it('completes added work that the server has taken before it was completed, when only the answer was lost', async () => {
    const work = '/estimatesservices/add_additional_services';
    const lines = [0, 2].map((service_status, place) => ({ tempId: C + place, service_status }));
    await hold(work, { estimate_id: 7, estimates_service: lines });
    const estimates_service = [
      { id: 70, tempId: C, service_status: 0 },
      { id: 71, tempId: C + 1, service_status: 0 },
    ];
    answer({ '/estimates/fetch/7': { status: true, data: { estimates_service } } });
    await device.online(true);
    expect(server.paths).toEqual([work, '/estimates/fetch/7', LINE_STATUS]);
    expect(server.bodiesOf(LINE_STATUS)).toMatchObject([
      { estimates_services_id: 71, estimates_services_status_id: 2 },
    ]);
  });

  it('has the screens load again once when the user gives up an entry, and not because another user has fewer entries', async () => {
    for (const path of ['/a', '/b']) await hold(path);
    answer({ '/a': 409, '/b': 409 });
    await device.online(true);
    const told = vi.fn();
    TestBed.inject(CoreService).on('sync').subscribe(told);
    await device.replay.discard(device.replay.refused()[0]);
    expect([device.replay.waiting().length, told.mock.calls.length]).toEqual([1, 1]);
    // The count falls from 1 to 0 because the entry belongs to another user, not because something
    // was sent, so no further event may follow.
    localStorage.setItem('quorv_user_id', 'bob'); // signed in in another tab
    await device.replay.sync();
    expect([device.replay.waiting().length, told.mock.calls.length]).toEqual([0, 1]);
  });

  // A 500 is a `Fault`, not a refusal, so the change is tried again. After three tries `/b` gets
  // its turn; the change is listed with a reason, the user is told once, and a later try succeeds
  // without the user doing anything.
  it('sends a change again by itself after an error of the server, and says why it is not saved yet', async () => {
    await hold('/jobs/ride/1');
    await hold('/b');
    device.told = [];
    vi.useFakeTimers();
    answer({ '/jobs/ride/1': 500 });
    await device.online(true);
    await vi.advanceTimersByTimeAsync(30_000);
    expect(server.paths.slice(0, 4)).toEqual([...Array(3).fill('/jobs/ride/1'), '/b']);
    expect(device.replay.refused()).toMatchObject([{ note: { refusal: 'a.somethingWrong' } }]);
    expect(device.told).toEqual(['1 a.itemsNotSavedTryAgain']);
    answer({});
    await vi.advanceTimersByTimeAsync(60_000);
    expect(device.replay.waiting()).toEqual([]);
  });

  // Unlike the change above, a repeated addition could make a second event, so after a 500 it is
  // left for the user to decide.
  it('sends an addition only once if the server had an error, as it may have been made', async () => {
    await hold('/schedule/event/create');
    answer({ '/schedule/event/create': 500 });
    await device.online(true);
    expect([server.paths, device.replay.refused().length]).toEqual([['/schedule/event/create'], 1]);
  });

  it("sends nothing for a user who has signed in in another tab, as this tab has the former user's token", async () => {
    device.signIn('bob');
    await hold('/of-bob');
    device.signIn('ann');
    localStorage.setItem('quorv_user_id', 'bob');
    // Browsers fire this event only in the other tabs, so the test has to dispatch it itself.
    dispatchEvent(new StorageEvent('storage', { key: 'quorv_user_id' }));
    await device.online(true); // this tab runs on until its new page is there
    expect(server.log).toEqual([]);
  });

  it('empties the queue of a device that has no room for one more letter', async () => {
    for (const path of ['/refused', '/a', '/b', '/c']) await hold(path);
    answer({ '/refused': 409 });
    const { setItem } = Storage.prototype;
    // Full storage, simulated: a text may shrink or keep its length, but never grow, and a new key
    // can't be written at all. Sending must therefore be able to remove entries without first
    // writing anything longer. The original `setItem` is kept above, as the replacement would
    // otherwise call itself.
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, text) {
      if (text.length > (this.getItem(key) ?? '').length) throw new Error('full');
      setItem.call(this, key, text);
    });
    await device.online(true);
    expect(server.paths).toEqual(['/refused', '/a', '/b', '/c']);
    expect(stored('post_requests')).toMatchObject([{ url: '/refused' }]);
  });

  // Damage to one key may cost only what depends on it. Without `post_requests` or its owners `/a`
  // can't be sent, as its content or its user is unknown, while the creation lies under another
  // key. Where `isWorkLost` is false, the user isn't told and no copy is put aside.
  it.each([
    { damaged: 'post_requests', sent: ['/clients/create', '/new'], isWorkLost: true },
    { damaged: 'post_requests_owners', sent: ['/clients/create', '/new'], isWorkLost: true },
    { damaged: 'formSubmitted', sent: ['/clients/create', '/a', '/new'], isWorkLost: true },
    { damaged: 'temporary_ids', sent: ['/clients/create', '/a', '/new'], isWorkLost: true },
    { damaged: 'waiting_last', sent: ['/clients/create', '/a', '/new'], isWorkLost: false },
    { damaged: 'waiting_receipts_0', sent: ['/clients/create', '/a', '/new'], isWorkLost: false },
  ])(
    'sends all that can be read beside a damaged "$damaged", which it keeps',
    async ({ damaged, sent, isWorkLost }) => {
      await queue('/clients/create', { id: C, client_id: C });
      await hold('/a');
      // Replaces the last character with a comma, so that the text is no longer valid JSON:
      // `[{"a":1}]` becomes `[{"a":1},`. The sample serves where the key has no content yet.
      const text =
        `${localStorage.getItem(`quorvin_${damaged}`) ?? '[{"a":1}]'}`.slice(0, -1) + ',';
      localStorage.setItem(`quorvin_${damaged}`, text);
      device.start();
      await device.replay.sync();
      await hold('/new');
      expect(device.told.includes('a.workUnreadable')).toBe(isWorkLost);
      await device.online(true);
      expect([server.paths, device.replay.waiting()]).toEqual([sent, []]);
      const aside = Object.keys(localStorage).filter(
        (key) => key.includes('waiting_aside_') && key.endsWith(`_${damaged}`),
      );
      const texts = new Set(aside.map((key) => localStorage.getItem(key)));
      expect([...texts]).toEqual(isWorkLost ? [text] : []);
    },
  );

  it.each([1, 2, 3])(
    'still knows the owner of each entry after the app has ended at writing number %i of an edit',
    async (count) => {
      await hold('/same');
      device.signOut();
      device.signIn('bob');
      await hold('/same');
      const { setItem } = Storage.prototype;
      let writings = 0;
      const dying = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (
        this: Storage,
        key,
        text,
      ) {
        // The writing with this number and all after it fail, as nothing more can be stored once
        // an app has ended. The owners' key contains the same name and is counted too, so the
        // break can fall between the entries and their owners.
        if (key.includes('post_requests') && ++writings >= count) throw new Error('killed');
        setItem.call(this, key, text);
      });
      await device.online(true);
      dying.mockRestore();

      device.start();
      await device.replay.sync();
      device.signOut();
      device.signIn('ann');
      await device.replay.sync();
      // Keyed by mark, so a call repeated after the restart counts once. The paths are the same on
      // purpose: only the user tells the entries apart, and each must have gone out under its own.
      const sent = new Map(server.log.map(([user, , body]) => [body.request_mark, user]));
      expect([[...sent.values()], stored('post_requests')]).toEqual([['bob', 'ann'], null]);
    },
  );
});
