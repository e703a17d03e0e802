/*
 * Exercises the client service against a fake server and the browser's local storage: searching,
 * working without network, the change from temporary ids to the server's, and changes that still
 * wait to be sent. `start` gives the handles to answer requests and to switch the network, and a
 * second `start` within a test plays a later run over what the first has stored. A request is
 * mostly begun without awaiting it, then answered, and only then is its result read, since
 * awaiting it first would block the test.
 */
import { TestBed } from '@angular/core/testing';
import { CoreService } from '../core/core.service';
import { kindOfKey } from '../core/stored-keys';
import { EstimateCache } from '../estimates/list/estimate-cache.service';
import { TaskCache } from '../estimatorhome/task-cache.service';
import { ClientDetailsCache } from '../offline/cache/client-details-cache.service';
import { FormattedLeadDocuments } from '../offline/cache/document-stores';
import { ProjectCache } from '../offline/cache/project-cache.service';
import { idsOf, settled, startLists } from '../offline/lists/lists.testing';
import { LeadService } from '../leads/lead.service';
import { RequestQueueService } from '../offline/queue/request-queue.service';
import { WaitingWorkService } from '../offline/queue/waiting-work.service';
import type { ClientModel } from '../company/models/client.model';
import type { LeadModel } from '../company/models/lead.model';
import { client, estimate, lead, workorder } from '../company/models/records.testing';
import { COMPANY, signedIn } from '../signin/session.testing';
import { clientListFilters } from './client-filters';
import { ClientService } from './client.service';
import { ClientContactsService } from './contacts/client-contacts.service';
import { InvoiceCache } from './invoices/invoice-cache.service';
import { WorkorderCache } from '../workorders/workorder-cache.service';

/**
 * A client as the server's reply has them, with `id` and `client_type` where the app's model has
 * `_id` and `type`.
 */
const named = (id: number, name: string, client_type = 1) => ({ id, name, client_type });
/**
 * A missing key gives null, which the tests compare with once something has been deleted.
 */
const stored = (key: string) => JSON.parse(localStorage.getItem(`quorvin_${key}`) ?? 'null');

/**
 * The parts of the object are evaluated in order, so the service is injected only after
 * `startLists` has run. `kept` lets a test begin with another session.
 */
function start(kept?: Record<string, string>) {
  return { ...startLists(kept), clients: TestBed.inject(ClientService) };
}

// The storage outlives the test bed, so copies from one test would turn up in the next.
beforeEach(() => localStorage.clear());

describe('ClientService', () => {
  it('sends only the filters that are set', () => {
    // The text '0', an empty list, false, an empty search and the number 0 all count as unset,
    // which leaves only the upper total of 90.
    const unset = { userType: '0', tagsId: [], isConfirmed: false, search: '', totalFrom: 0 };
    expect(clientListFilters({ ...unset, totalTo: 90 })).toEqual({ total_to: 90 });
  });

  it("keeps a picker's search and pages apart from the list's, over the same copies", async () => {
    const { clients, answer, online } = start();
    // This filter belongs to the list alone. The picker's request further down has only its own
    // search, without a `user_type`.
    clients.filters.update((filters) => ({ ...filters, userType: '2' }));
    void clients.search('elm');
    const paging = { total: 21, has_more_pages: true };
    expect(await answer('/clients/get/1', { data: [named(1, 'Elm Co', 2)], ...paging })).toEqual({
      filters: { search: 'elm', user_type: '2' },
    });

    const picker = clients.newPager();
    void picker.start('zo');
    expect(await answer('/clients/get/1', { data: [named(2, 'Zoë Hall')], ...paging })).toEqual({
      filters: { search: 'zo' },
    });
    void picker.more();
    await answer('/clients/get/2', { data: [named(3, 'Zorro')] });
    // The picker has loaded clients 2 and 3 meanwhile, but the list still has client 1, its search
    // and its total of 21.
    expect([idsOf(clients.clients()), clients.filters().search]).toEqual([[1], 'elm']);
    expect(clients.currentClientListTotal()).toBe(21);

    const later = start();
    later.online.set(false);
    online.set(false);
    const offline = later.clients.newPager();
    // Without network the picker searches the stored copies. Order, case and accents don't matter:
    // 'hall ZOE' finds 'Zoë Hall'.
    await offline.start('hall ZOE');
    expect(idsOf(offline.rows())).toEqual([2]);
    // The copies of clients 2 and 3 are on the device too, but the list comes back with just the
    // one client that it had.
    await later.clients.load(true);
    expect(idsOf(later.clients.clients())).toEqual([1]);
  });

  // The first reply fails with a message, which is told as it is. The second has a good status but
  // no data; that counts as a failure too and gets the general text.
  it.each([
    [{ status: false, message: 'Not now' }, 500, 'Not now'],
    [{ status: true }, 200, 'a.somethingWrong'],
  ])('ends loading and tells when the reply is %j', async (reply, status, text) => {
    const { clients, answer, told } = start();
    const loaded = clients.load(true);
    await answer('/clients/get/1', reply, status);
    // A failed load resolves to false instead of rejecting, and the user is told exactly once.
    expect([await loaded, clients.loading(), told]).toEqual([false, false, [text]]);
  });

  it("doesn't fill the device, however far the user scrolls, and loses no unsent client", async () => {
    const { clients, answer } = start();
    // This client exists nowhere but on the device, so the limit on stored clients mustn't push
    // them out.
    await clients.storeClients([{ _id: 1_700_000_000_000, type: 1, brandId: 1 }]);
    for (const page of [1, 2]) {
      void clients.load();
      // The first page has the ids 1000 to 1899, the second 2000 to 2899.
      const data = Array.from({ length: 900 }, (_, place) => named(page * 1000 + place, 'A'));
      await answer(`/clients/get/${page}`, { data, has_more_pages: true });
    }
    const kept = () => idsOf(stored('docs_oak_clients'));
    expect(clients.clients()).toHaveLength(1800);
    await vi.waitFor(() => expect(kept()).toHaveLength(1501), { timeout: 10_000 });
    // Of the 1800 loaded clients 1500 stay, and the unsent one makes 1501. Id 2299 shows that part
    // of the second page is kept as well. The other store has a limit of its own, 200.
    expect(kept()).toEqual(expect.arrayContaining([2299, 1_700_000_000_000]));
    expect(stored('clientDocuments')).toHaveLength(200);
  });

  it('has a client who was made without network also the next time without it, with their lead', async () => {
    const { clients, answer, online } = start();
    const id = 1_700_000_000_000;
    await clients.storeClients([{ _id: id, type: 1, brandId: 1 }]);
    // This entry says that the server knows the temporary client as 41. The sync event then makes
    // the service ask for the details under that id.
    localStorage['quorvin_temporary_ids'] = JSON.stringify([{ name: `client_${id}`, id: 41 }]);
    TestBed.inject(CoreService).emit('sync', true);
    await answer('/clients/details/41', { data: { ...named(41, 'Elm Co'), leads: [lead] } });
    online.set(false);
    // The temporary id still has to find the client, now from the device. The wait is needed
    // because the details are stored some time after the answer.
    await vi.waitFor(async () => expect((await clients.fetch(id))?.name).toBe('Elm Co'));
    expect((await TestBed.inject(LeadService).fetch(lead.lead_id))?._id).toBe(lead.lead_id);
  });

  it('has a client who was just sent when the network goes before the server’s version is there', async () => {
    const { clients, online } = start();
    const [id, leadId] = [1_700_000_000_000, 1_700_000_000_001];
    const made = { _id: id, type: 1, brandId: 1, name: 'Elm Co' };
    // The lead points to its client by the temporary id, so the ids inside the record have to
    // change too, not only the client's own.
    await clients.storeClients([{ ...made, leads: [{ _id: leadId, clientId: id } as LeadModel] }]);
    const known = { [`client_${id}`]: 41, [`lead_${leadId}`]: 51 };
    localStorage['quorvin_temporary_ids'] = JSON.stringify(
      Object.entries(known).map(([name, id]) => ({ name, id })),
    );
    // The ids are known by now, but the server's version was never fetched. All that follows has
    // to come from the device.
    online.set(false);
    await clients.load(true);
    expect(clients.clients()).toMatchObject([{ _id: 41, name: 'Elm Co' }]);
    // Asked by the old id, the client comes with the new ones throughout: 41 for the client, 51
    // for the lead and 41 again in the lead's `clientId`.
    expect(await clients.fetch(id)).toMatchObject({ _id: 41, leads: [{ _id: 51, clientId: 41 }] });
    expect(await TestBed.inject(LeadService).fetch(leadId)).toMatchObject({ _id: 51 });
  });

  it('lists the lead of a client who was just sent, though the network has gone again', async () => {
    const { clients, online } = start();
    const leads = TestBed.inject(LeadService);
    online.set(false);
    const id = 1_700_000_000_000;
    await clients.create({ _id: id, name: 'Elm Co', type: 1 }, { description: 'Two elms' });
    // No id was given for the lead, so the test takes it from the stored draft.
    const [{ _id: leadId }] = await leads.getLeadDraftsFromStorage();
    localStorage['quorvin_temporary_ids'] = JSON.stringify([
      { name: `client_${id}`, id: 41 },
      { name: `lead_${leadId}`, id: 51 },
    ]);
    await leads.load(true);
    // The new ids have to show in three places: the lead itself, its `clientId` and the client
    // within it.
    expect(leads.getDocuments()).toMatchObject([{ _id: 51, clientId: 41, client: { _id: 41 } }]);
  });

  // The new ids may become known while the list is on the screen, or be there already when the app
  // starts. Both ways have to end with the same list.
  it.each(['while it is shown', 'before the service is created'])(
    'lists a client who was made offline once when the server gets them %s',
    async (when) => {
      const [sent, unsent, givenUp] = [0, 1, 2].map((place) => 1_700_000_000_000 + place);
      let app = start();
      // Client 41 is stored next to `sent`, who becomes 41 as well. Without joining the two, the
      // list would show 41 twice.
      await app.clients.storeClients(
        [sent, unsent, givenUp, 41].map((_id) => ({ _id, type: 1, brandId: 1 })),
      );
      app.online.set(false);
      await app.clients.load(true);
      // The entry for `unsent` names a lead, not a client. The same number under another kind
      // mustn't change the client's id to 9.
      const known = [
        { name: `client_${sent}`, id: 41 },
        { name: `client_${givenUp}`, isGivenUp: true },
        { name: `lead_${unsent}`, id: 9 },
      ];
      localStorage['quorvin_temporary_ids'] = JSON.stringify(known);

      if (when === 'while it is shown') TestBed.inject(CoreService).emit('sync', true);
      else {
        app = start();
        app.online.set(false);
        await app.clients.load(true);
      }
      // Of four clients two are left: `sent` has become one with 41, and `givenUp` is gone.
      await vi.waitFor(() => expect(idsOf(app.clients.clients())).toEqual([unsent, 41]));
      expect(stored(`client_details${sent}`)).toBeNull();
      // The stored ids and the stored clients have to agree with the list, or the next run would
      // bring the old entries back.
      expect([stored('client_ids'), idsOf(stored('docs_oak_clients'))]).toEqual([
        [unsent, 41],
        [unsent, 41],
      ]);
      expect((await app.clients.fetch(sent))?._id).toBe(41);
    },
  );

  it('finds a client who waits to be made among those of the server, but not by the country', async () => {
    const { clients, online } = start();
    online.set(false);
    const id = 1_700_000_000_000;
    const addressInfo = { address: '9 Oak Road', city: 'Barrie', country: 'Canada' };
    await clients.create({ _id: id, name: 'Elm Court', type: 1, addressInfo }, {});
    // The drafts are read from the device, so they appear only some time after the creation.
    await vi.waitFor(() => expect(idsOf(clients.clientsEdited())).toEqual([id]));
    const server = [{ _id: 3, type: 1 }] as ClientModel[];
    const filters = clients.filters();
    const found = (search: string, userType: string) =>
      idsOf(clients.withWaiting(server, search, { ...filters, userType }));
    const all = [found('elm', '1'), found('oak', '1'), found('ana', '1'), found('', '2')];
    // 'elm' is in the name and 'oak' in the street, so the waiting client comes before client 3.
    // 'ana' is only in 'Canada', and type '2' doesn't fit a client of type 1. Client 3 stays each
    // time, because the server's rows aren't filtered again.
    expect(all).toEqual([[id, 3], [id, 3], [3], [3]]);
  });

  it('keeps what was changed of an unsent client and their contacts elsewhere while a form of them was open', async () => {
    const { clients, online } = start();
    online.set(false);
    const _id = 1_700_000_000_000;
    const contacts = [{ name: 'Ann', phone: '5' }];
    await clients.create({ _id, name: 'Elm Court', type: 1, contacts }, {});
    // This is the client as a form would have opened with them. The changes that follow are made
    // behind that form's back.
    const seen = (await clients.fetch(_id))!;
    await clients.update({ _id, name: 'Oak Court' });
    const people = TestBed.inject(ClientContactsService);
    const [ann] = seen.contacts!;
    await people.save(seen, { name: 'Bea', phone: '6' });
    await people.save(seen, { ...ann, phone: '7' });
    // This copy of Ann still has the phone '5'. Only her name differs from what was seen, so the
    // '7' saved just before has to stay.
    await people.save(seen, { ...ann, name: 'Anna' });
    // The record still says 'Elm Court', but so does `seen`. Only the type counts as changed, and
    // 'Oak Court' isn't overwritten.
    await clients.update({ ...seen, type: 2 }, seen);
    // The client is still unsent, so the changes end up in the waiting creation, which is the
    // first request in the queue.
    const [creation] = await TestBed.inject(RequestQueueService).read();
    expect(creation.obj).toMatchObject({
      ...{ new_client_name: 'Oak Court', new_client_type: 2 },
      ...{ client_name: ['Anna', 'Bea'], client_phone: ['7', '6'] },
    });
    expect(await clients.fetch(_id)).toMatchObject({ name: 'Oak Court', type: 2 });
  });

  it('moves the unsent visits to a new client with the client', async () => {
    const { clients, online } = start();
    online.set(false);
    const client = { _id: 1_700_000_000_000, name: 'Elm Court', type: 1 };
    const at = (address: string) => ({ ...client, addressInfo: { address, city: 'Fernhollow' } });
    await clients.create(at('9 Elm Street'), {});
    const queue = TestBed.inject(RequestQueueService);
    for (const address of ['9 Elm Street', '3 Mill Lane']) {
      // The id is text here, while the client's own is a number, and the visit still has to be
      // found as theirs.
      const visit = { client_id: String(client._id), address, city: 'Fernhollow', lat: 44, lng: 9 };
      await queue.storeRequestOffline('/tasks/create_task', 'post', visit);
    }
    await clients.update({ ...at('12 Oak Road'), name: 'Oak Court' });
    const visits = await queue.getStoredRequestsByURL('/tasks/create_task');
    const task_client = { client_name: 'Oak Court' };
    // Only the visit at the client's old address moves, and it is now the last in the queue. Its
    // position becomes 0, 0, as 44 and 9 belonged to the old address. The name changes in both.
    expect(visits?.map(({ obj }) => obj)).toMatchObject([
      { address: '3 Mill Lane', lat: 44, task_client },
      { address: '12 Oak Road', lat: 0, lng: 0, task_client },
    ]);
  });

  it("shows a new client's leads where the server will put them, also after the client's address was mended", async () => {
    const { clients, online } = start();
    online.set(false);
    const client = { _id: 1_700_000_000_000, name: 'Elm Court', type: 1 };
    const at = (address: string) => ({ ...client, addressInfo: { address, city: 'Fernhollow' } });
    await clients.create(at('9 Elm Street'), { tmp_lead_id: 1_700_000_000_001, estimatorId: 4 });
    const leads = TestBed.inject(LeadService);
    const lead = (await leads.fetch(1_700_000_000_001))!;
    // The second argument is the lead as it was seen, so just the description counts as changed
    // and the lead can still follow the client's address.
    await leads.update({ ...lead, description: 'Two elms' }, lead);
    const known = (await clients.fetch(client._id))!;
    // This second lead is given no address, so it takes the client's, also after that is corrected
    // below.
    const next = (await leads.create({ client: known, description: 'Hedge' }))!;
    await clients.update(at('12 Oak Road'));
    const moved = (await leads.fetch(next))!;
    expect(moved).toMatchObject({ address: '12 Oak Road' });
    // The record passed in carries an address, but the same one as before. Saving it must leave
    // `new_add` at 0.
    await leads.update({ ...moved, description: 'Hedge, 20 m' }, moved);
    const { entries } = await TestBed.inject(WaitingWorkService).readAll();
    const creation = entries.find(({ path }) => path === '/leads/create_lead')!;
    expect(creation.body).toMatchObject({ new_client_lead: 'Hedge, 20 m', new_add: 0 });
    expect(await leads.fetch(lead._id)).toMatchObject({
      address: '12 Oak Road',
      description: 'Two elms',
    });
    // The client's own copy of the leads is brought up to date later than the leads themselves,
    // hence the wait.
    await vi.waitFor(async () =>
      expect((await clients.fetch(client._id))?.leads).toMatchObject([
        { address: '12 Oak Road', estimator: { _id: 4 } },
        { address: '12 Oak Road', description: 'Hedge, 20 m' },
      ]),
    );
  });

  // The user changes either the street or just the zip code of the lead. Even the smaller change
  // has to be kept apart from the client's correction.
  it.each([{ address: '3 Mill Lane' }, { zip: 'L3V 2B2' }])(
    "doesn't take a new client's corrected address for a colleague's change of their first lead (%o)",
    async (place) => {
      const { clients, online } = start();
      online.set(false);
      const [_id, leadId] = [1_700_000_000_000, 1_700_000_000_001];
      const at = (address: string) => ({ addressInfo: { address, city: 'Fernhollow' } });
      const client = { _id, name: 'Elm Court', type: 1 };
      await clients.create({ ...client, ...at('9 Elm Street') }, { tmp_lead_id: leadId });
      const leads = TestBed.inject(LeadService);
      const lead = (await leads.fetch(leadId))!;
      const addressInfo = { ...at('9 Elm Street').addressInfo, ...place };
      await leads.update({ ...lead, addressInfo }, lead);
      await clients.update({ ...client, ...at('12 Oak Road') });
      const { entries } = await TestBed.inject(WaitingWorkService).readAll();
      const { note } = entries.find(({ path }) => path === '/leads/update_lead')!;
      // The waiting update notes each address that the lead is known to have had: the first one
      // and the one from the corrected client. If the server then answers with '12 Oak Road', that
      // is no change by a colleague.
      const seen = note.seen!.map((version) => version.lead_address);
      expect(seen).toEqual(['9 Elm Street', '12 Oak Road']);
    },
  );

  it('has the new name of a client in every cache that the lists are read from without network', async () => {
    const { clients, online, answer } = start();
    const client = { _id: 12, name: 'Elm Court', type: 1 } as ClientModel;
    // The same client goes into each of these records, so one new name has to reach them all.
    const of = <T>(_id: number) => ({ _id, client, dateCreated: '2026-05-04' }) as T;
    const leads = TestBed.inject(LeadService);
    await leads.setDocuments([of(1)]);
    await leads.storeLeads([of(1)]);
    await TestBed.inject(FormattedLeadDocuments).mutate({ ...of<LeadModel>(1), id: 1 });
    await TestBed.inject(ProjectCache).keep({ client, lead: { _id: 1 } as LeadModel });
    await TestBed.inject(EstimateCache).put([of(2)], ({ _id }) => _id);
    await TestBed.inject(WorkorderCache).put([of(3)], ({ _id }) => _id);
    await TestBed.inject(InvoiceCache).put([of(4)], ({ _id }) => _id);
    // A task has the client's name as a plain field, not within a client record, so it takes
    // another way to rename.
    await TestBed.inject(TaskCache).put([{ client_id: 12, client_name: 'Elm Court' }], () => 5);
    await clients.storeClients([client]);
    // Looks through the raw stored text, which finds a name at any depth. Only keys of the kind
    // 'cache' count, so a waiting request may still hold the older name.
    const cachesWith = (name: string) =>
      Object.keys(localStorage)
        .filter((key) => kindOfKey(key) === 'cache' && localStorage[key].includes(name))
        .sort();
    const caches = cachesWith('Elm Court');
    // Guards the test itself: a cache that was never filled would otherwise pass the comparison
    // below unnoticed.
    expect(caches).toHaveLength(10);
    online.set(false);
    await clients.update({ ...client, name: 'Oak Mews' });
    // No cache has the old name any more, and the very same ten have the new one.
    expect([cachesWith('Elm Court'), cachesWith('Oak Mews')]).toEqual([[], caches]);

    // a colleague's name counts, and the user has given up the own one
    await TestBed.inject(WaitingWorkService).remove('post_requests', () => true);
    online.set(true);
    void clients.fetch(12);
    await answer('/clients/details/12', { status: true, data: named(12, 'Ash Place') });
    await vi.waitFor(() => expect(cachesWith('Oak Mews')).toEqual([]));
    // The fetch may store the client under further keys, so the ten need only be among those
    // found.
    expect(cachesWith('Ash Place')).toEqual(expect.arrayContaining(caches));
  });

  it('answers fetches in a row with one request, but tries a failed one again', async () => {
    const { clients, answer } = start();
    const failed = clients.fetch(12);
    // A reply without data gives null, and it isn't remembered as an answer: the next fetch sends
    // a request again.
    await answer('/clients/details/12', { status: true });
    expect(await failed).toBeNull();

    // The number 12 and the text '12' mean the same client, so one answer serves both calls.
    const both = Promise.all([clients.fetch(12), clients.fetch('12')]);
    await answer('/clients/details/12', { status: true, data: named(12, 'Oak') });
    // Nothing answers the third fetch, so it would never end if it sent a request of its own.
    const names = [...(await both), await clients.fetch(12)].map((found) => found?.name);
    expect(names).toEqual(['Oak', 'Oak', 'Oak']);
  });

  it('makes one client at two taps, and says so when that has failed without a reason', async () => {
    const { clients, answer, told } = start();
    const made = () => clients.create({ _id: 1_700_000_000_000, name: 'Oak' }, {});
    // Both calls begin before the server has answered either, as with two quick taps.
    const both = Promise.all([made(), made()]);
    await answer('/clients/create', { status: false }, 400);
    // One failed reply ends both calls with undefined, and the user is told once, not twice.
    expect([await both, told]).toEqual([[undefined, undefined], ['cl.saveClientFail']]);
    // The failed try must not block the client: the same id can be sent again and now gets the
    // server's ids.
    const again = made();
    await answer('/clients/create', { status: true, data: { client_id: 12, lead_id: 7 } });
    expect(await again).toEqual({ client_id: 12, lead_id: 7 });
  });

  it('shows a change over an older answer, and then asks the server again', async () => {
    const { clients, answer } = start();
    const heard: (string | null | undefined)[] = [];
    // Those who listen get a function, not a record. Applied to their own copy named 'Oak', it
    // gives that copy with the change.
    clients.patched$.subscribe(({ patched }) =>
      heard.push(patched({ _id: 12, type: 1, brandId: 1, name: 'Oak' }).name),
    );
    const older = clients.fetch(12);
    // Lets the first request go out before the change, so that its answer counts as the older one.
    await settled();
    const update = clients.update({ _id: 12, name: 'Elm' });
    await answer('/clients/update/12', { status: true });
    expect([await update, heard]).toEqual(['taken', ['Elm']]);
    // The reply still says 'Oak', as the server had it before the update. The change is laid over
    // it, and the caller gets 'Elm'.
    await answer('/clients/details/12', { status: true, data: named(12, 'Oak') });
    expect((await older)?.name).toBe('Elm');
    // This fetch begins after the update was taken, so it needs an answer of its own, and that
    // answer counts as it is.
    const newer = clients.fetch(12);
    await answer('/clients/details/12', { status: true, data: named(12, 'Elm & Co') });
    expect((await newer)?.name).toBe('Elm & Co');
  });

  it('keeps a change that is made while the device caches the older answer', async () => {
    const { clients, answer, online } = start();
    const cache = TestBed.inject(ClientDetailsCache);
    // Makes the change in the middle of storing the answer, after the reply has come and while the
    // cache is being read. A write of the older 'Oak' after that would lose it. Only the first
    // read is replaced; later ones use the real cache.
    const reading = vi.spyOn(cache, 'get').mockImplementationOnce(async () => {
      await clients.patch(12, (before) => ({ ...before, name: 'Elm' }));
      return undefined;
    });
    void clients.fetch(12);
    await answer('/clients/details/12', { status: true, data: named(12, 'Oak') });
    await vi.waitFor(() => expect(reading).toHaveBeenCalled());
    // Without network the name can only come from the device, which proves that the change was
    // stored and not just shown.
    online.set(false);
    await vi.waitFor(async () => expect((await clients.fetch(12))?.name).toBe('Elm'));
  });

  it('shows what waits in their creation, and what was sent while the server answered', async () => {
    const { clients, server } = start();
    const work = TestBed.inject(WaitingWorkService);
    const client_id = 1_700_000_000_000;
    const obj = { client_id, new_client_name: 'Elm', client_name: ['Bea'], client_phone: ['5'] };
    const url = 'https://oak.example/app/clients/create';
    const creation = { id: 1, created_at: '', url, post: true as const, obj };
    // A second contact, who waits in a request of their own and not in the client's creation.
    const doc = { cc_client_id: 12, cc_name: 'Cy', cc_phone: '6', tmp_contact_id: client_id + 1 };
    await work.edit('requests', () => [{ item: creation }]);
    await work.edit('temporary_ids', () => [{ item: { name: `client_${client_id}`, id: 12 } }]);
    await work.edit('post_requests', () => [{ item: { url: '/contacts/create', doc } }]);

    const fetched = clients.fetch(client_id);
    // `expectOne` throws as long as there is no such request, so this tries again until the fetch
    // has sent it.
    const asked = await vi.waitFor(() => server.expectOne(`${COMPANY}/clients/details/12`));
    // The contact is sent while the answer is on its way. The answer can't have them yet and the
    // queue no longer does, but they still have to be shown.
    await work.remove('post_requests', () => true);
    const contacts = [{ cc_id: 5, cc_name: 'Ann' }];
    asked.flush({ status: true, data: { ...named(12, 'Oak'), contacts } });
    const shown = (await fetched)!;
    expect([shown.name, shown.contacts?.map((it) => it.name)]).toEqual(['Elm', ['Bea', 'Cy']]);
    // 'Ann' from the reply and 'Bea' from the creation are the same contact: the waiting name is
    // shown, with the server's id 5. 'Cy' is added after her.
    expect(shown.contacts?.[0]._id).toBe(5);
  });

  it('shows what waits also in a client whom the device knows only by a lead', async () => {
    const { clients, online } = start();
    online.set(false);
    const oak = { _id: 12, type: 1, brandId: 1, name: 'Oak', contacts: [{ _id: 5, name: 'Ann' }] };
    // No details of client 12 are stored. They are known only as part of this lead, with 'Ann' as
    // the contact.
    await TestBed.inject(LeadService).storeLeads([{ _id: 7, client: oak } as LeadModel]);
    const item = { url: '/contacts/update/5', doc: { cc_client_id: 12, cc_name: 'Bea' } };
    await TestBed.inject(WaitingWorkService).edit('post_requests', () => [{ item }]);
    const names = async () => (await clients.fetch(12))?.contacts?.map(({ name }) => name);
    expect(await names()).toEqual(['Bea']);
    await clients.update({ _id: 12, name: 'Elm' });
    // The update stores the client anew, and the contact's waiting change has to show in that copy
    // too.
    expect(await names()).toEqual(['Bea']);
  });

  describe('a fetched client with their projects', () => {
    async function fetched() {
      const app = start();
      void app.clients.fetch(client.id);
      const leads = [{ ...lead, estimate: { ...estimate, workorder } }];
      await app.answer(`/clients/details/${client.id}`, { data: { ...client, leads } });
      // The projects are stored after the answer was handled. A test that went on sooner might
      // find nothing on the device.
      await vi.waitFor(() => expect(stored(`project_${lead.id}`)).toBeTruthy());
      return app;
    }

    it('is there without network', async () => {
      const { clients, online } = await fetched();
      online.set(false);
      expect(idsOf((await clients.fetch(String(client.id)))!.leads!)).toEqual([lead.id]);
      const project = stored(`project_${lead.id}`);
      // A project's client has no leads, or each stored project would hold all the others again.
      expect(project.client.leads).toBeUndefined();
      expect(project.workorder).toMatchObject({ leadId: lead.id, estimate: project.estimate });
    });

    it('is there when the server gives no answer', async () => {
      await fetched();
      // A new run has nothing in memory, so after the failed request the client can only come from
      // the stored copy, even with the network on.
      const { clients, answer } = start();
      const copy = clients.fetch(client.id);
      await answer(`/clients/details/${client.id}`, {}, 504);
      expect((await copy)?._id).toBe(client.id);
    });

    it('leaves the device with its user', async () => {
      await fetched();
      TestBed.inject(CoreService).emit('logout');
      // The copies are deleted after the event, not during it, so the check has to wait.
      await settled();
      expect(Object.keys(localStorage).filter((key) => /client_det|project/.test(key))).toEqual([]);
    });

    it("isn't shown to another user", async () => {
      await fetched();
      // The storage still has the first user's copies, and only the user id differs. The fetch has
      // to give null and not the other user's client.
      const { clients, online } = start({ ...signedIn(), quorv_user_id: '8' });
      online.set(false);
      expect(await clients.fetch(client.id)).toBeNull();
    });
  });
});
