/*
 * Runs two services against a simulated device and server, and checks what local storage holds,
 * what the server was sent and what the user was told. The usual path is to cut the network, make
 * calls, wait until they show up in storage, then restore the network and watch the lists empty.
 * Plain calls land in `post_requests` and `get_requests`, while requests queued through
 * `storeRequestOffline` land in `requests` and go out together to `/sync`. Storing is
 * asynchronous, so a test has to wait for the stored state before it changes the network or the
 * user.
 */
import { Service } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { firstValueFrom } from 'rxjs';
import { CoreService } from '../core/core.service';
import { EventsService } from '../fieldwork/events.service';
import { OfflineCrudService } from './offline-crud.service';
import { emptyStep, OfflineQueue, SyncStep } from './queue/offline-request';
import { Answer, Device, Server, stored } from './offline.testing';
import { WaitingWorkService } from './queue/waiting-work.service';

/**
 * A bare subclass with nothing but a name, so that a second service besides `EventsService` writes
 * to the same stored lists.
 */
@Service()
class ClientsService extends OfflineCrudService {
  constructor() {
    super('clients');
  }
}

describe('OfflineCrudService', () => {
  let device: Device;
  let server: Server;
  let events: EventsService;
  let clients: ClientsService;

  // Called again within a test, this stands for a restart of the app: local storage and the
  // server's log carry over, what the services had in memory does not. Both variables are assigned
  // anew, since a test would otherwise go on talking to the services from before the restart.
  const start = () => {
    device.start();
    events = TestBed.inject(EventsService);
    clients = TestBed.inject(ClientsService);
  };
  // Drops the promise, so that a test can act while requests are still on their way. Tests that
  // need the sending to be over await `device.online` itself.
  const online = (value: boolean) => void device.online(value);
  const signIn = (user: string, company?: string) => device.signIn(user, company);
  const signOut = () => device.signOut();
  // Reads the raw list, so it shows the waiting calls of other users too, not just those of the
  // signed-in one. A missing key counts as an empty list.
  const held = () => stored<{ url: string }[]>('post_requests')?.map(({ url }) => url) ?? [];
  const queued = () => stored<OfflineQueue>('requests')?.requests ?? [];
  const sent = () => server.paths;

  beforeEach(() => {
    vi.spyOn(console, 'error').mockReturnValue();
    device = new Device();
    server = device.server;
    start();
  });
  afterEach(() => vi.restoreAllMocks());

  describe('calls without network', () => {
    it('wait in one list for all services, and leave it one by one, in order', async () => {
      online(false);
      const heard = vi.fn();
      const body = { id: 1 };
      events.post('/a', body, heard);
      body.id = 2; // the form goes on being filled
      clients.post('/b', {}, heard);
      events.post('/c', {}, heard);
      events.get('/d', heard);
      // The GET is the last call made, and it is kept in a list of its own.
      await vi.waitFor(() => expect(stored('get_requests')).toEqual([{ url: '/d' }]));
      expect(stored('post_requests')).toEqual([
        { url: '/a', doc: { id: 1 } },
        { url: '/b', doc: {} },
        { url: '/c', doc: {} },
      ]);

      // Notes which posts are still stored at the moment the server handles a request. A post has
      // to be there while its own request runs, or it would be lost if the app died before the
      // answer.
      const left: string[][] = [];
      server.answer = async () => {
        const posts = await TestBed.inject(WaitingWorkService).read('post_requests');
        left.push(posts.map(({ item }) => item.url));
        return { status: true };
      };
      online(true);
      await vi.waitFor(() => expect(sent()).toEqual(['/a', '/b', '/c', '/d']));
      await vi.waitFor(() => expect(stored('get_requests')).toBeNull());
      // Four requests give four snapshots: `/a` still sees itself and the two after it, `/c` sees
      // just itself, and the GET `/d` sees an empty list because it goes out after the posts.
      expect(left).toEqual([['/a', '/b', '/c'], ['/b', '/c'], ['/c'], []]);
      // The callbacks belong to the moment of the call; a later replay does not run them.
      expect(heard).not.toHaveBeenCalled();
    });

    it('are sent again, with the same mark, when the app was killed before the answer had its effect', async () => {
      online(false);
      for (const path of ['/a', '/b', '/c']) events.post(path, {});
      await vi.waitFor(() => expect(held()).toHaveLength(3));
      // The answer to `/b` is held back, so the restart below happens when the server has the
      // request but the device doesn't know it yet.
      server.waitWith('/b');
      online(true);
      await vi.waitFor(() => expect(sent()).toEqual(['/a', '/b']));

      start();
      server.answer = () => ({ status: true });
      online(true);
      await vi.waitFor(() => expect(held()).toEqual([]));
      expect(sent()).toEqual(['/a', '/b', '/b', '/c']);
      // Four requests carry three different marks: the second and third are both `/b` and share
      // one, by which a server can recognise the repeat.
      const marks = server.log.map(([, , body]) => body.request_mark);
      expect([marks[2], new Set(marks).size]).toEqual([marks[1], 3]);
    });

    it('stay when the network goes in the middle of the list, and when the server refuses them', async () => {
      online(false);
      for (const path of ['/a', '/refused', '/b', '/c']) events.post(path, {});
      await vi.waitFor(() => expect(held()).toHaveLength(4));
      const answers: Record<string, Answer> = { '/refused': { status: false }, '/b': 0 };
      // `??` matters here: the answer 0, which stands for a lost network, must get through, and
      // `||` would turn it into a success.
      server.answer = (path) => answers[path] ?? { status: true };
      online(true);
      await vi.waitFor(() => expect(sent()).toEqual(['/a', '/refused', '/b']));
      // A refusal doesn't stop the list, as `/b` is still tried after it. A lost network does, so
      // `/c` isn't sent in this round.
      expect(held()).toEqual(['/refused', '/b', '/c']);

      answers['/b'] = {};
      online(true);
      await vi.waitFor(() => expect(held()).toEqual(['/refused']));
      expect(device.told).toContain('1 a.itemsNotSavedTryAgain');
      // The second round starts again from the front of what was left, so the refused call is
      // tried once more before `/b` and `/c`.
      expect(sent()).toEqual(['/a', '/refused', '/b', '/refused', '/b', '/c']);
    });

    it('are only sent for the user who made them', async () => {
      online(false);
      events.post('/of-ann', {});
      await vi.waitFor(() => expect(held()).toHaveLength(1));
      signOut();
      signIn('bob');
      events.post('/of-bob', {});
      await vi.waitFor(() => expect(held()).toHaveLength(2));
      online(true);
      await vi.waitFor(() => expect(held()).toEqual(['/of-ann']));

      signOut();
      signIn('ann', 'elm'); // a namesake at another company
      // Made with network, so it goes straight out and is not held. Ann's own call must stay
      // behind even though the user name is the same, because the company differs.
      await firstValueFrom(events.post('/of-elm', {})!);
      online(false);
      events.post('/of-elm-too', {});
      await vi.waitFor(() => expect(held()).toHaveLength(2));
      online(true);
      await vi.waitFor(() => expect(held()).toEqual(['/of-ann']));

      signOut();
      start();
      signIn('ann');
      online(true);
      await vi.waitFor(() => expect(held()).toEqual([]));
      expect(server.log.map(([user, path]) => `${user} ${path}`)).toEqual([
        'bob /of-bob',
        'ann /of-elm',
        'ann /of-elm-too',
        'ann /of-ann',
      ]);
    });

    it('stop at a sign-out, whoever signs in before the answer comes', async () => {
      online(false);
      for (const path of ['/a', '/b']) events.post(path, {});
      await vi.waitFor(() => expect(held()).toHaveLength(2));
      const answer = server.waitWith('/a');
      online(true);
      await vi.waitFor(() => expect(sent()).toEqual(['/a']));
      online(false);
      events.post('/c', {}); // the last call before signing out
      signOut();
      signIn('bob');
      events.post('/of-bob', {});
      online(true);
      answer({ status: true });
      // The late answer still removes `/a`, which Ann had sent, but her remaining calls wait for
      // her and don't go out in Bob's session.
      await vi.waitFor(() => expect(held()).toEqual(['/b', '/c']));
      signOut();
      signIn('ann');
      online(true);
      await vi.waitFor(() => expect(held()).toEqual([]));
      expect(server.log.map(([user, path]) => `${user} ${path}`)).toEqual([
        'ann /a',
        'bob /of-bob',
        'ann /b',
        'ann /c',
      ]);
    });

    // Path and client must both match: `/leads/get` carries the same body and stays. The newer
    // change goes to the end of the list and does not take the old one's position. Of two equal
    // GETs one is kept.
    it('replace an earlier change of the same client by the same path', async () => {
      online(false);
      clients.post('/clients/update/5', { client_id: 5, name: 'Oak' });
      clients.post('/leads/get', { client_id: 5, name: 'Oak' });
      clients.post('/clients/update/5', { client_id: 5, name: 'Elm' });
      events.get('/tags');
      events.get('/tags');
      await vi.waitFor(() => expect(stored('get_requests')).toEqual([{ url: '/tags' }]));
      expect(stored('post_requests')).toEqual([
        { url: '/leads/get', doc: { client_id: 5, name: 'Oak' } },
        { url: '/clients/update/5', doc: { client_id: 5, name: 'Elm' } },
      ]);
    });

    it('are not overtaken by a change of their record that is made with network', async () => {
      await device.online(false);
      events.post('/workorders/update_notes', { workorder_id: 5, notes: 'old' });
      const answer = server.waitWith('/workorders/update_notes');
      const sending = device.online(true);
      await vi.waitFor(() => expect(sent()).toHaveLength(1));

      const heard = vi.fn();
      events.post('/workorders/update_notes', { workorder_id: 5, notes: 'new' }, heard);
      events.post('/workorders/get/1', { workorder_id: 5 }, heard);
      events.post('/workorders/update_status', { workorder_id: 6 }, heard);
      // Two of the three calls are heard: the one for the same work order under another path and
      // the one for another work order. The new notes have to wait, since the old ones, still
      // under way, could otherwise arrive last and overwrite them.
      await vi.waitFor(() => expect(heard).toHaveBeenCalledTimes(2));
      expect(server.bodiesOf('/workorders/update_notes')).toHaveLength(1);
      answer({ status: true });
      await sending;
      await device.replay.sync();
      expect(server.bodiesOf('/workorders/update_notes')).toMatchObject([
        { notes: 'old' },
        { notes: 'new' },
      ]);
    });

    // A password must not be written to the device, and `FormData` doesn't survive being stored as
    // JSON. Both calls are therefore tried at once, and their failure reaches the caller.
    it('go out all the same when the device must not or cannot keep them', async () => {
      online(false);
      server.answer = () => 0;
      const failed = vi.fn();
      events.post('/auth', { password: 'secret' }, undefined, failed);
      events.post('/notes', new FormData(), undefined, failed);
      expect(await events.storeRequestOffline('/auth', 'post', { password: 'secret' })).toBe(false);
      await vi.waitFor(() => expect(failed).toHaveBeenCalledTimes(2));
      // Covers the stored keys and values together, so the password would be found under whatever
      // name it had been kept.
      expect(JSON.stringify(localStorage)).not.toContain('secret');
    });

    it('are not taken for kept when the storage is full', async () => {
      online(false);
      events.post('/a', {});
      await vi.waitFor(() => expect(held()).toEqual(['/a']));
      // Storage fills up after `/a` was written, so the failing write must leave the earlier list
      // as it was.
      fillStorage('post_requests');
      events.post('/b', {});
      await vi.waitFor(() => expect(device.told).toEqual(['x.deviceFull']));
      expect(held()).toEqual(['/a']);
    });
  });

  // Makes writes to one key fail as a full device would, while other keys go through to the real
  // method. That method is taken out before the spy is set, or the call below would end in the spy
  // again. `afterEach` puts it back.
  const fillStorage = (key: string) => {
    const { setItem } = Storage.prototype;
    // A `function` and not an arrow, because `this` has to be the storage object that the real
    // `setItem` is called on.
    return vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (
      this: Storage,
      name,
      text,
    ) {
      if (name === `quorvin_${key}`) throw new DOMException('full', 'QuotaExceededError');
      setItem.call(this, name, text);
    });
  };

  describe('the queue', () => {
    // Client 10001 gets lead 20001, and the request's id is the two numbers joined: 1000120001.
    const save = (client_id: number, tags = 'a') =>
      events.storeRequestOffline('/estimates/save', 'post', {
        client_id,
        lead_id: client_id + 10000,
        tags,
      });

    beforeEach(() => device.online(false));

    it('keeps every request of services that write at once, the newest first', async () => {
      // Without fake timers switched on this freezes just the date, so promises and `waitFor` go
      // on running.
      vi.setSystemTime(new Date(2024, 2, 5, 9, 7));
      await Promise.all([
        save(10001),
        clients.storeRequestOffline('/tasks/create_task', 'post', { client_id: 5, lead_id: 7 }),
        events.storeRequestOffline('/tasks/create_task', 'post', { client_id: 5, lead_id: 7 }),
        events.storeRequestOffline('/estimates/setEstimateDraft', 'post', {}),
      ]);
      vi.useRealTimers();
      const now = new Date(2024, 2, 5, 9, 7).getTime();
      // Four calls leave three entries, as the draft is not queued. The two tasks are made in the
      // same millisecond, so the second gets `now + 1` to keep the ids apart. Writers that
      // overlapped between reading and writing the list would lose entries here.
      expect(queued().map(({ id, obj }) => [id, obj?.client_id])).toEqual([
        [now + 1, 5],
        [now, 5],
        [1000120001, 10001],
      ]);
      expect(queued()[2]).toEqual({
        id: 1000120001,
        created_at: '2024-3-5 9:7',
        url: 'https://oak.example/app/estimates/save',
        post: true,
        obj: { client_id: 10001, lead_id: 20001, tags: 'a' },
      });
      // Points from the client and lead of an estimate to its queued request. It has to go when
      // the request does.
      expect(localStorage.getItem('quorvin_10001_20001')).toBe('1000120001');
      expect(device.told).toEqual(Array(3).fill('a.yourDataWillSynchronized'));
    });

    it('lets a newer save take the place of the older one, in its chain too', async () => {
      await save(10001);
      await save(10002);
      const nextToSync = { ...emptyStep('estimate'), singleUploadUrl: '/estimates/save' };
      expect(await events.editRequest(1000120001, { nextToSync, syncSeparately: true })).toBe(true);
      await save(10001, 'b');
      // The replaced save moves to the front, as the newest, but keeps its id and the chain that
      // `editRequest` gave it.
      expect(queued().map(({ id, obj }) => [id, obj?.tags])).toEqual([
        [1000120001, 'b'],
        [1000220002, 'a'],
      ]);
      expect(queued()[0]).toMatchObject({ nextToSync, syncSeparately: true });

      // a client made offline: its chain names the save by its id
      await save(1709629200000);
      const [{ id }] = queued();
      await save(1709629200000, 'b');
      expect(queued()[0]).toMatchObject({ id, obj: { tags: 'b' } });
      expect(queued()).toHaveLength(3);
    });

    it('removes a lead by its temporary id, and keeps the estimate that was made for it', async () => {
      const lead = { tmp_lead_id: 1709629200000, client_id: 10001 };
      await events.storeRequestOffline('/estimates/save', 'post', { ...lead, lead_id: false });
      await events.storeRequestOffline('/leads/update_lead', 'post', { ...lead, lead_id: 20001 });
      expect(await events.removeStoredUnit(1709629200000, true)).toBe(true);
      // Both requests carry the same `tmp_lead_id`, so that number alone must not decide what is
      // removed.
      expect(queued().map(({ url }) => url)).toEqual(['https://oak.example/app/estimates/save']);
      // who looks for the lead's creation, to queue it again, must not get the estimate
      expect(await events.getStoredUnitById(1709629200000)).toBeUndefined();
    });

    it('keeps the files of a lead that is removed and queued again, also under another id', async () => {
      const id = 1709629200000;
      // The second call passes no step, so the files' key found at the end can come only from the
      // request that was removed.
      const create = (step?: SyncStep) =>
        events.storeRequestOffline('/leads/create_lead', 'post', { tmp_lead_id: id }, { step });
      await events.storeRequestOffline('/clients/create', 'post', { id, client_id: id });
      await create({ type: 'lead', backupImagesKey: 'its files' });
      // A later clock, so that an id taken from the time would differ from the first one. The
      // client's request already uses the temporary id as its own.
      vi.setSystemTime(Date.now() + 60_000);
      await events.removeStoredUnit(id, true);
      await create();
      expect(queued()[0].nextToSync).toMatchObject({ backupImagesKey: 'its files' });
    });

    it('shows and changes only the requests of the signed-in user', async () => {
      await save(10001);
      signOut();
      signIn('bob');
      await save(10001, 'b');
      const own = await events.getStoredRequestsByURL('/estimates/save');
      expect(events.getStoredObjects(own ?? [])).toMatchObject([{ tags: 'b' }]);
      // Ann's request holds this id, so Bob's save of the same client and lead was given another.
      // To him the id leads nowhere, neither for reading nor for removing.
      expect(await events.getStoredUnitById(1000120001)).toBeUndefined();
      expect(await events.removeStoredUnit(1000120001)).toBe(false);
      await device.online(true);
      // what the server hasn't answered stays
      expect(queued().map(({ obj }) => obj?.tags)).toEqual(['b', 'a']);
      expect(server.log).toMatchObject([['bob', '/sync', { requests: [{ obj: { tags: 'b' } }] }]]);

      signOut();
      signIn('ann');
      expect(await events.getStoredUnitById(1000120001)).toMatchObject({ obj: { tags: 'a' } });
    });

    it('loses what the server accepts, keeps the rest, and tells how much that is', async () => {
      await save(10001);
      await events.storeRequestOffline('/tasks/create_task', 'post', {});
      const [task] = queued();
      const synced = vi.fn();
      TestBed.inject(CoreService).on('sync').subscribe(synced);
      await events.storeRequestOffline('/templates/sendEmail', 'post', {});
      device.told = [];
      const refusals = [{ [task.id]: 'No such day' }];
      // `not_accepted` lists refusals as id and reason. The first sync refuses the task; on the
      // second `shift` finds nothing and the empty list means that everything was accepted.
      server.answer = () => ({ status: true, data: { not_accepted: refusals.shift() ?? [] } });
      await device.online(true);
      expect(queued()).toEqual([task]);
      expect(device.replay.refused()[0].note.refusal).toBe('No such day');

      await device.replay.sync();
      expect(device.told).toEqual(['1 a.itemsNotSavedTryAgain', 'a.allDelayedRequestsSaved']);
      expect([stored('requests'), stored('10001_20001')]).toEqual([null, null]);
      expect(synced).toHaveBeenCalledTimes(2);
    });

    it('sends again what is changed on the way', async () => {
      await save(10001);
      const answer = server.waitWith('/sync');
      const sending = device.online(true);
      await vi.waitFor(() => expect(sent()).toEqual(['/sync']));
      // Changes the request while its older content is with the server. The acceptance that
      // follows covers the old content, so the entry must stay and go out again with tags `b`.
      await events.editRequest(1000120001, { obj: { tags: 'b' } });
      answer({ status: true, data: { not_accepted: [] } });
      await sending;
      expect(server.log[1][2]).toMatchObject({ requests: [{ obj: { tags: 'b' } }] });
      expect(queued()).toHaveLength(1);
    });

    it('applies an answer to the requests of the user who sent them, although another one has signed in', async () => {
      await save(10001);
      const answer = server.waitWith('/sync');
      const sending = device.online(true);
      await vi.waitFor(() => expect(sent()).toEqual(['/sync']));
      signOut();
      signIn('bob');
      online(false);
      await save(10001, 'b');
      device.told = [];
      answer({ status: true, data: { not_accepted: [] } });
      await sending;
      // Ann's entry goes although Bob is signed in, and his stays although it is for the same
      // client and lead. The pointer remains for his save, and he gets no message about her data.
      expect(queued().map(({ obj }) => obj?.tags)).toEqual(['b']);
      expect(localStorage.getItem('quorvin_10001_20001')).not.toBeNull();
      expect(device.told).toEqual([]);
    });

    // None of these answers says which requests were refused. Even a `status` of true is not
    // enough without `not_accepted`, so nothing may be dropped.
    it.each([0, 500, { status: true }])('stays as it is after the answer %o', async (answer) => {
      await save(10001);
      server.answer = () => answer;
      await device.online(true);
      expect(queued()).toHaveLength(1);
    });

    it('never says that a request waits when it could not be stored', async () => {
      await save(10001);
      device.told = [];
      fillStorage('requests');
      expect(await save(10002)).toBe(false);
      signOut();
      expect(await save(10002)).toBe(false);
      // Two different failures: the first save meets a full device, the second has no signed-in
      // user. Neither may be followed by the message that the data will be synchronized.
      expect(device.told).toEqual(['x.deviceFull', 'a.somethingWrong']);
      expect(queued()).toHaveLength(1);
    });
  });

  describe('cached documents', () => {
    it('come back after a restart, updated by what was loaded before them', async () => {
      await events.setDocuments([{ id: 3, state: 0 }, { id: 2, state: 0 }, {}]);
      // The document without an id is not kept, so three give two.
      expect(stored('docs_oak_events')).toHaveLength(2);
      start();
      await events.setDocuments([{ id: 2, state: 1 }, { id: 4 }]);
      // The newly loaded state of 2 wins over the cached one, 3 comes back from the device, and
      // the result runs from the highest id down.
      expect(events.getDocuments()).toEqual([{ id: 4 }, { id: 3, state: 0 }, { id: 2, state: 1 }]);
      start();
      // With `replace` the cached documents are dropped too, even when they haven't been read
      // since the restart.
      await events.setDocuments([{ id: 9 }], 'replace');
      expect(stored('docs_oak_events')).toEqual([{ id: 9 }]);
    });

    it('leave the memory with their user, and show to nobody else', async () => {
      await events.setDocuments([{ id: 1 }]);
      const answer = server.waitWith('/jobs');
      const load = () => events.setDocuments([{ id: 2 }]);
      // `load` is given both as the callback and as the next step, so a late answer could bring
      // documents back in two ways. A call cut off by the sign-out rejects, which gives `left`.
      const loading = firstValueFrom(events.post('/jobs', {}, load)!).then(load, () => 'left');
      signOut();
      expect(events.getDocuments()).toEqual([]);
      signIn('bob');
      answer({});
      expect(await loading).toBe('left');
      await events.save();
      expect(events.getDocuments()).toEqual([]);

      signOut();
      signIn('bob', 'elm');
      // The key holds company and service, so the same user name at another company reads a
      // different cache.
      expect(events.docsHold).toBe('docs_elm_events');
    });

    it('are read from the server, or from the device when that fails', async () => {
      const read = (options: object) =>
        new Promise((resolve) =>
          events.read({ url: '/list', method: 'get', ...options }).subscribe(resolve),
        );
      server.answer = () => ({ data: [{ _id: 1 }, { _id: 2 }, { _id: 3 }] });
      const isOdd = ({ _id }: { _id: number }) => _id % 2 === 1;
      const sort = (a: { _id: number }, b: { _id: number }) => b._id - a._id;
      expect(await read({ filter: isOdd, sort })).toEqual([{ _id: 3 }, { _id: 1 }]);
      expect(await read({ _id: 2 })).toEqual({ _id: 2 });
      start();
      server.answer = () => 0;
      expect(await read({ filter: isOdd })).toHaveLength(2);
      expect(await read({ _id: 2, url: '/one/' })).toEqual({ _id: 2 });
      // Four reads make three requests, so one was answered without asking the server. The id is
      // added to the path for `/one/`, but not for `/list`.
      expect(sent()).toEqual(['/list', '/list', '/one/2']);
    });
  });
});
