/*
 * Runs the saving, deleting and renaming of a client's contacts in a whole app whose network can
 * be switched off, against a fake server that logs the calls it gets. Each test begins with client
 * 10001 stored on the device, the app offline and the log empty. It then changes contacts, in
 * places restarts the app or lets the queue go out, and compares what the user sees with what the
 * server has received. Stored data outlives a restart, and the changes are awaited one by one,
 * because a save builds on the client as just fetched.
 */
import { HttpBackend } from '@angular/common/http';
import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { NEVER } from 'rxjs';
import { AlertService } from '../../core/alert/alert.service';
import { NetworkService } from '../../core/network.service';
import { LeadService } from '../../leads/lead.service';
import type { Payload } from '../../offline/queue/offline-request';
import { Server, stored } from '../../offline/offline.testing';
import { ReplayService } from '../../offline/replay/replay.service';
import { RequestQueueService } from '../../offline/queue/request-queue.service';
import type { ClientModel } from '../../company/models/client.model';
import type { ContactModel } from '../../company/models/contact.model';
import type { LeadModel } from '../../company/models/lead.model';
import { signedIn, startApp } from '../../signin/session.testing';
import { ClientService } from '../client.service';
import { ClientContactsService } from './client-contacts.service';

/**
 * Serves as the id of a client made offline, until the server gives its own; C + 1 is the
 * temporary id of a project.
 */
const C = 1709629200001;
/**
 * Contacts in the server's field names. Ann's cc_print of 1 makes her the primary contact, so
 * namesOf() gives 'Ann*' and 'Bo'.
 */
const [ann, bo] = [
  { cc_id: 7, cc_name: 'Ann', cc_phone: '7055550101', cc_print: 1 },
  { cc_id: 8, cc_name: 'Bo', cc_phone: '7055550102', cc_print: 0 },
];
const oak = { id: 10001, client_id: 10001, name: 'Oak', contacts: [ann, bo] };

describe('contacts without network', () => {
  let server: Server;
  let isOnline = signal(true);
  // Services are looked up at each call, as one kept in a constant would still belong to the app
  // before a restart.
  const replay = () => TestBed.inject(ReplayService);
  // Begins the app, or restarts it when called within a test. The server and the network state
  // carry over, so an app that was offline comes back offline.
  const start = () => {
    isOnline = signal(isOnline()); // the app that has ended sends nothing more
    const nothing = () => undefined;
    startApp(signedIn(), [
      { provide: HttpBackend, useValue: server },
      { provide: NetworkService, useValue: { isOnline, isOnline$: NEVER, isConnected: isOnline } },
      {
        provide: AlertService,
        useValue: { destroy: nothing, info: nothing, success: nothing, error: nothing },
      },
    ]);
  };
  // isOnline$ never emits, so a switch of the network is followed by an explicit sync, and
  // awaiting it lets a test look at the calls right afterwards.
  const online = async (value: boolean) => {
    isOnline.set(value);
    await replay().sync();
  };
  const clients = () => TestBed.inject(ClientService);
  const save = (client: ClientModel, contact: Partial<ContactModel>) =>
    TestBed.inject(ClientContactsService).save(client, contact);
  const remove = (client: ClientModel, contact: Partial<ContactModel>) =>
    TestBed.inject(ClientContactsService).delete(client, contact);
  // Leaves out the calls under /clients, such as the fetching of details, so that the expected
  // lists hold just contacts and projects.
  const calls = () => server.log.filter(([, path]) => /^\/(contacts|leads)/.test(path));
  const fetch = async (id = 10001) => (await clients().fetch(id))!;
  // The contact has to exist: spreading undefined into a save would give a contact without _id,
  // which counts as a new one.
  const named = ({ contacts = [] }: ClientModel, name: string) =>
    contacts.find((it) => it.name === name)!;
  // Marks the primary contact with a star, so that one list checks names, order and primary
  // contact together.
  const namesOf = ({ contacts = [] }: ClientModel) =>
    contacts.map(({ name, isPrimary }) => (isPrimary ? `${name}*` : name));

  beforeEach(async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    localStorage.clear();
    isOnline.set(true);
    server = new Server();
    start();
    // The specific paths come first, as the last answer would also fit them. A new contact gets
    // the id 9, and an unexpected path gets 404.
    server.answer = (path) => {
      if (path.startsWith('/clients/details')) return { status: true, data: oak };
      if (path === '/contacts/create')
        return { status: true, data: { contact_id: 9, contacts: [] } };
      if (!/^\/(clients|contacts|leads)\//.test(path)) return 404;
      return { status: true, data: { client_id: 10001, lead_id: 20001, not_accepted: [] } };
    };
    await fetch();
    // The details are written to the device some time after the fetch. Without this wait the app
    // could go offline with nothing stored to show or change.
    await vi.waitFor(() => expect(localStorage['quorvin_client_details10001']).toBeTruthy());
    await online(false);
    // Drops the calls of the preparation, so that the log begins with what the test itself causes.
    server.log.length = 0;
  });
  afterEach(() => vi.restoreAllMocks());

  it('of a known client are there at once and after a restart, and go out as they are in the end', async () => {
    await save(await fetch(), { name: 'Cy', phone: '+17055550103' });
    await save(await fetch(), { ...named(await fetch(), 'Cy'), name: 'Cyd', email: '' });
    await save(await fetch(), { name: 'Di', phone: '7055550104' });
    await remove(await fetch(), named(await fetch(), 'Di'));
    await save(await fetch(), { ...named(await fetch(), 'Bo'), phone: '' });
    await save(await fetch(), { ...named(await fetch(), 'Bo'), email: 'bo@example.test' });
    // Ann is the primary contact, so her waiting deletion also queues the choice of Bo as the next
    // one; that is where cc_primary in the last expected call comes from.
    await remove(await fetch(), named(await fetch(), 'Ann'));
    start();
    expect(namesOf(await fetch())).toEqual(['Bo*', 'Cyd']);
    expect(named(await fetch(), 'Bo')).toMatchObject({ phone: '', email: 'bo@example.test' });

    await online(true);
    // Seven steps end in three calls: Cy is created under the later name, Di is never mentioned,
    // and both changes of Bo travel in one update. Dropping the first item of a log entry leaves
    // path and body.
    expect(calls().map(([, ...call]) => call)).toMatchObject([
      ['/contacts/create', { cc_client_id: 10001, cc_name: 'Cyd', cc_email: '' }],
      ['/contacts/delete/7', {}],
      ['/contacts/update/8', { cc_phone: '', cc_email: 'bo@example.test', cc_primary: 1 }],
    ]);
  });

  it('are shown as the user has changed them also of a client whom only a project names', async () => {
    const client = {
      _id: 10002,
      name: 'Oak Ltd',
      type: 1,
      brandId: 1,
      contacts: [{ _id: 5, name: 'Ed' }],
    };
    await TestBed.inject(LeadService).storeLeads([{ _id: 20002, client } as LeadModel]);
    const seen = await fetch(10002);
    await save(seen, { ...named(seen, 'Ed'), name: 'Eddy' });
    // Ed was stored without isPrimary, yet as the sole contact he is shown as the primary one.
    expect(namesOf(await fetch(10002))).toEqual(['Eddy*']);
  });

  it('follow a corrected name of the client only if they had it', async () => {
    server.answer = (path) =>
      path.startsWith('/clients/details')
        ? { status: true, data: { ...oak, name: 'Ann' } }
        : { status: true, data: {} };
    await online(true);
    // Without this the fetch could be served from the details already held, in which the client is
    // still called Oak.
    clients().forgetDetails();
    await fetch();
    await vi.waitFor(() => expect(localStorage['quorvin_client_details10001']).toMatch('"Ann"'));
    await online(false);
    await clients().update({ _id: 10001, name: 'Anne' }, { _id: 10001, name: 'Ann' });
    await TestBed.inject(ClientContactsService).followName(10001, 'Ann');
    expect(namesOf(await fetch())).toEqual(['Anne*', 'Bo']);

    await online(true);
    // Bo doesn't bear the former name and so causes no call. The client's own update isn't listed
    // here, as calls() leaves it out.
    expect(calls().map(([, ...call]) => call)).toMatchObject([
      ['/contacts/update/7', { cc_name: 'Anne' }],
    ]);
  });

  it('keep one id: what names a new one gets that of the server', async () => {
    const shown = await save(await fetch(), { name: 'Cy', phone: '7055550103' });
    const cy = shown!.contacts!.at(-1)!;
    // The queued project names the contact twice by the temporary id, and both places have to
    // become 9 once the creation is answered.
    await clients().storeRequestOffline('/leads/create_lead', 'post', {
      ...{ client_id: 10001, tmp_lead_id: C },
      ...{ lead_contact_id: cy._id, lead_contact: { cc_id: cy._id } },
    });
    await online(true);
    expect(server.bodiesOf('/leads/create_lead')).toMatchObject([
      { lead_contact_id: 9, lead_contact: { cc_id: 9 } },
    ]);
    // a dialog that was open meanwhile
    await save(await fetch(), { ...cy, name: 'Cyd' });
    // The old copy still carries the temporary id. The save translates it, so that an update of 9
    // goes out instead of a second creation.
    expect(calls().at(-1)?.slice(1)).toMatchObject(['/contacts/update/9', { cc_name: 'Cyd' }]);
  });

  it('whose creation has got no answer are neither made twice nor lost', async () => {
    const { answer } = server;
    await save(await fetch(), { name: 'Cy', phone: '7055550103' });
    // 0 stands for no answer at all, so the app can't know whether the server has made the
    // contact.
    server.answer = (path, body) => (path.startsWith('/contacts') ? 0 : answer(path, body));
    await online(true);
    await online(false);
    await save(await fetch(), { ...named(await fetch(), 'Cy'), name: 'Cyd' });
    server.answer = answer;
    await online(true);
    const marks = server.bodiesOf('/contacts/create').map(({ request_mark }) => request_mark);
    // The number of tries is left open, but they share one mark, by which repeated creations can
    // be recognised as the same contact.
    expect([marks.length > 1, new Set(marks).size]).toEqual([true, 1]);
    // Unlike in the first test, the creation has already been tried, so the new name follows as an
    // update of its own.
    expect(calls().map(([, path]) => path)).toEqual([
      ...marks.map(() => '/contacts/create'),
      '/contacts/update/9',
    ]);
    expect(server.bodiesOf('/contacts/update/9')).toMatchObject([{ cc_name: 'Cyd' }]);
  });

  it('keep a change that still waits when the server answers to another one', async () => {
    const { answer } = server;
    await save(await fetch(), { ...named(await fetch(), 'Ann'), name: 'Anna' });
    // The server's list still says Ann, since it has not taken the new name. Showing that list as
    // it is would undo the user's change.
    const contacts = [ann, bo, { cc_id: 9, cc_name: 'Cy', cc_phone: '7055550103', cc_print: 0 }];
    server.answer = (path, body) => {
      if (path === '/contacts/update/7') return { status: false };
      if (path === '/contacts/create') return { status: true, data: { contact_id: 9, contacts } };
      return answer(path, body);
    };
    await online(true);
    const shown = await save(await fetch(), { name: 'Cy', phone: '7055550103' });
    expect(namesOf(shown as ClientModel)).toEqual(['Anna*', 'Bo', 'Cy']);
  });

  it('can be mended and taken back after a refusal', async () => {
    const { answer } = server;
    await save(await fetch(), { name: 'Cy', phone: '1' });
    const refusal = { status: false, message: 'No phone number' };
    server.answer = (path, body) => (path === '/contacts/create' ? refusal : answer(path, body));
    await online(true);
    expect(
      replay()
        .refused()
        .map(({ note }) => note.refusal),
    ).toEqual(['No phone number']);
    // Deleting a contact whose creation was refused leaves nothing in the queue, neither the
    // creation nor a deletion.
    await remove(await fetch(), named(await fetch(), 'Cy'));
    expect(stored('post_requests')).toBeNull();
  });

  it('of a client who waits are written into the creation, and the first lead stays the one', async () => {
    const contacts = [
      { name: 'Ann', title: 'Owner', phone: '7055550101', email: 'a@example.test' },
    ];
    const client = { _id: C, name: 'Elm', type: 2, brandId: 1, contacts };
    // Reads the stored body anew at each call, so it shows the creation after the changes made so
    // far.
    const creation = (): Payload =>
      stored<{ requests: { obj: Payload }[] }>('requests').requests[0].obj;
    expect(await clients().create(client, { description: 'Fell it' })).toEqual({
      client_id: C,
      lead_id: 0,
    });
    await save(await fetch(C), { name: 'Bo', title: 'Gardener', phone: '7055550102' });
    await save(await fetch(C), { name: 'Cy', phone: '7055550103' });
    await save(await fetch(C), { ...named(await fetch(C), 'Ann'), email: '' });
    await remove(await fetch(C), named(await fetch(C), 'Ann'));
    await save(await fetch(C), { ...named(await fetch(C), 'Cy'), isPrimary: 1, title: 'Owner' });
    await clients().update({ _id: C, name: 'Elm & Co' });
    // The lists run in parallel: place 0 is Bo, a Gardener and not primary, place 1 is Cy, an
    // Owner and primary. Ann has left each list, and cc_title is the title of the primary contact.
    expect(creation()).toMatchObject({
      new_client_name: 'Elm & Co',
      new_client_type: 2,
      client_name: ['Bo', 'Cy'],
      client_title: ['Gardener', 'Owner'],
      client_print: ['0', '1'],
      cc_title: 'Owner',
    });
    start();
    const shown = await fetch(C);
    expect([shown.name, namesOf(shown), shown.leads?.length]).toEqual([
      'Elm & Co',
      ['Bo', 'Cy*'],
      1,
    ]);
    const isPending = () =>
      clients()
        .clientsEdited()
        .some(({ _id }) => _id === shown._id);
    // After the restart the list of waiting clients is filled only after a while, hence the wait.
    await vi.waitFor(() => expect(isPending()).toBe(true));

    await online(true);
    expect(server.bodiesOf('/clients/create')).toHaveLength(1);
    // The temporary id still finds the client after the creation, now under the server's id.
    expect([isPending(), (await fetch(C))._id]).toEqual([false, 10001]);
    await save(shown, named(shown, 'Cy'));
    // Cy was second in the creation and is updated as 8, the id of the second contact that the
    // server lists.
    expect(calls().at(-1)?.[1]).toBe('/contacts/update/8');
  });

  it('of a client who waits leave their projects to the primary one of then', async () => {
    const lead = { client_id: C, tmp_lead_id: C + 1 };
    const queue = TestBed.inject(RequestQueueService);
    await clients().create({ _id: C, name: 'Elm', contacts: [{ name: 'Ann' }] }, {});
    await save(await fetch(C), { name: 'Bo' });
    const [first, next] = (await fetch(C)).contacts!;
    const path = '/leads/create_lead';
    // The project is queued for Ann, the sole contact at first and thus the primary one, before
    // she is deleted.
    await queue.storeRequestOffline(path, 'post', { ...lead, lead_contact_id: first._id });
    await remove(await fetch(C), first);
    // Cy becomes primary only after the deletion. The project must stay with Bo, who was primary
    // when Ann went, and not move on to Cy.
    await save(await fetch(C), { name: 'Cy', isPrimary: 1 });
    expect((await queue.getStoredRequestsByURL(path))![0].obj).toMatchObject({
      lead_contact_id: next._id,
      lead_contact: { cc_name: 'Bo' },
    });
  });
});
