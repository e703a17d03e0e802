/*
 * Runs the lead service together with the offline queue, the caches and the replay, while the test
 * plays the server. A test starts a call without awaiting it, lets `answer` reply to the request
 * for a path, and awaits the call afterwards; awaiting it first would hang. `answer` itself
 * resolves to the body that was sent, so one line can both reply and check the request. Switching
 * `online` off sends changes to the queue instead, where they are read back from the waiting work,
 * and `told` collects the messages to the user.
 */
import type { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import type { AgendaEntry } from '../../../server/fieldwork/records';
import { ClientService } from '../clients/client.service';
import { InvoiceCache } from '../clients/invoices/invoice-cache.service';
import { ProjectReader } from '../clients/projects/project-reader.service';
import { CoreService } from '../core/core.service';
import { isTemporaryId, newTemporaryId } from '../core/records';
import { kindOfKey } from '../core/stored-keys';
import { EstimateCache } from '../estimates/list/estimate-cache.service';
import { MapProviderService } from '../maps/map-provider.service';
import { ChangesService } from '../offline/changes.service';
import { ClientDetailsCache } from '../offline/cache/client-details-cache.service';
import { JobDocumentsStore, UserDocumentsStore } from '../offline/cache/document-stores';
import { ProjectCache } from '../offline/cache/project-cache.service';
import type { RecordCache } from '../offline/cache/record-cache.store';
import { idsOf, settled, startLists } from '../offline/lists/lists.testing';
import type { Payload } from '../offline/queue/offline-request';
import { plan } from '../offline/replay/order';
import { ReplayService } from '../offline/replay/replay.service';
import type { Entry } from '../offline/queue/waiting-work';
import { RequestQueueService } from '../offline/queue/request-queue.service';
import { WaitingWorkService } from '../offline/queue/waiting-work.service';
import { ConfigService } from '../company/config.service';
import { FiltersService } from '../company/filters/filters.service';
import type { ClientModel } from '../company/models/client.model';
import type { ContactModel } from '../company/models/contact.model';
import type { LeadModel } from '../company/models/lead.model';
import { client, contact, lead } from '../company/models/records.testing';
import type { ServiceModel } from '../company/models/service.model';
import { userRow } from '../signin/session.testing';
import { userFromRow } from '../signin/user.model';
import { UserService } from '../signin/user.service';
import { WorkorderCache } from '../workorders/workorder-cache.service';
import { leadListBody } from './lead-filters';
import type { LeadFormRecord } from './lead-form.model';
import { withItemsByKind } from './lead-items';
import { LeadService } from './lead.service';
import { SharedLead } from './shared-lead.service';
import { waitingChanges } from './waiting-leads';

const listOf = (...leads: object[]) => ({ data: { leads } });
/**
 * Rows have a latitude by default, so they already have a position; the geocoding test writes its
 * rows without one.
 */
const raw = (id: number, more: object = {}) => ({ id, latitude: 43, ...more });

/**
 * startLists() runs before the inject, because the properties of an object literal are evaluated
 * in order, so its setup is in place when the service is created.
 */
function start() {
  return { ...startLists(), leads: TestBed.inject(LeadService) };
}

// The caches are kept in localStorage, so without this the leads of one test would turn up in the
// next.
beforeEach(() => localStorage.clear());

// Empty values drop out of the body. A null among the estimators is sent as 'none'; services,
// products and bundles are joined into one list without the 0, so [1, 0], [2] and [3] become [1,
// 2, 3]. Dates and the priority are wrapped in arrays, the search text is not.
it.each([
  [{ status_ids: [], dateFrom: '', search: '', period: 'week' }, {}],
  [{ estimatorsId: [null, 7] }, { filter_assigned_to: ['none', 7] }],
  [{ servicesId: [1, 0], productsId: [2], bundlesId: [3] }, { filter_service: [1, 2, 3] }],
  [
    { dateTo: '2026-03-01', priority: 'Emergency', search: 'oak' },
    { date_to: ['2026-03-01'], lead_priority: ['Emergency'], search_input: 'oak' },
  ],
])('sends the lead filters %j as %j', (filters, body) => {
  // toEqual passes over keys whose value is undefined, so a filter without a value may be missing
  // or undefined here.
  expect(leadListBody(filters)).toEqual(body);
});

// The queue entry has the edited text in its body and the text that was sent before in note.seen.
// Comparing these two tells what still has to be shown on top of the lead that the server returns.
it('shows what was edited in a creation that the server has carried out as it was before', () => {
  const [tmp_lead_id, path] = [1_800_000_000_000, '/leads/create_lead'];
  const said = (new_client_lead: string) => ({ tmp_lead_id, new_client_lead });
  const entry = { path, body: said('Two oaks'), note: { at: 1, seen: [said('Oak')] } };
  const edited = <T extends LeadModel>(lead: T, record: object): T => ({ ...lead, ...record });
  // The ids map links the temporary key to the server's id 5, which is how a lead with id 5 is
  // matched to a creation that only knows its temporary id.
  const waiting = { entries: [entry as unknown as Entry], ids: { [`lead_${tmp_lead_id}`]: 5 } };
  const changed = waitingChanges(waiting, { getReference: () => ({}) }, edited);
  const show = (description: string, _id = 5) =>
    changed({ _id, description } as LeadModel).description;
  // The three cases: the old text is replaced by the edited one, a line that was added to the old
  // text on the server is kept behind the edit, and a text that already has the edit isn't changed
  // twice.
  expect(show('Oak')).toBe('Two oaks');
  expect(show('Oak\nMind the dog')).toBe('Two oaks\nMind the dog');
  expect(show('Two oaks')).toBe('Two oaks');
  // the cache may still have it under the temporary id
  expect(show('Oak', tmp_lead_id)).toBe('Two oaks');
});

// The id of a stored item may be in _id or in serviceId, and the catalogue decides its kind. Items
// 1 and 2 come out as the catalogue's own entries, while 3 stays among the services just as it was
// stored.
it("moves products and bundles out of a stored lead's services", () => {
  const catalogue = { 1: { type: 'product' }, 2: { type: 'bundle' }, 3: { type: 'service' } };
  const stored = { services: [{ _id: 1 }, { serviceId: 2 }, { _id: 3 }] } as LeadModel;
  expect(withItemsByKind(stored, (id) => catalogue[id as 1] as ServiceModel)).toEqual({
    services: [{ _id: 3 }],
    products: [catalogue[1]],
    bundles: [catalogue[2]],
  });
});

describe('LeadService', () => {
  it('finds the positions that are missing, each once', async () => {
    const { leads, answer } = start();
    // The nine decimals are there to show the shortening: -79.123456789 becomes the text
    // '-79.12345', which is cut off after five decimals, since rounding would give -79.12346.
    const elm = {
      ...{ formatted_address: '1 Elm', address_components: [] },
      geometry: { location: { lat: 43.123456789, lng: -79.123456789 } },
    };
    // Only '1 Elm' has a result. 'Nowhere' gets an empty one, so the test also covers an address
    // that can't be found.
    const geocode = vi
      .spyOn(TestBed.inject(MapProviderService), 'geocode')
      .mockImplementation(async (place) => (String(place).startsWith('1 Elm') ? [elm] : []));
    const page = listOf({ id: 3, address: '1 Elm' }, { id: 2, address: 'Nowhere' }, raw(1));
    // The same page is listed twice, but each address may be looked up once only, including the
    // one without a result. Otherwise every visit would repeat the failed lookups.
    for (let visit = 0; visit < 2; visit++) {
      void leads.loadLeadsWithFilters(true);
      await answer('/leads/list/1', page);
    }
    expect(leads.leadList().map(({ longitude }) => longitude)).toEqual(['-79.12345', '', '']);
    // The first character is enough to tell the calls apart: '1' for '1 Elm' and 'N' for
    // 'Nowhere'.
    expect(geocode.mock.calls.map(([place]) => String(place)[0])).toEqual(['1', 'N']);
  });

  // The second full list lacks lead 2, so its copy goes. The search returns lead 4 alone, which
  // says nothing about 3 and 1, so it adds a copy and removes none. The load without network then
  // reads 4, 3 and 1 from the device.
  it('drops the copies that a fresh list no longer has, but not for a search', async () => {
    const { leads, answer, online } = start();
    void leads.load(true);
    await answer('/leads/list/1', listOf(raw(3), raw(2), raw(1)));
    void leads.load(true);
    await answer('/leads/list/1', listOf(raw(3), raw(1)));
    void leads.search('elm');
    await answer('/leads/list/1', listOf(raw(4)));
    online.set(false);
    await leads.load(true);
    expect(idsOf(leads.leadList())).toEqual([4, 3, 1]);
  });

  // The first request goes out with an empty body, before the rights are known. Once the
  // configuration arrives with CL at 2, the list must be requested again for estimator 7, or the
  // screen would keep the unfiltered result.
  it("lists again when the user's first filters come after the list has opened", async () => {
    const { leads, answer } = start();
    void leads.load(true);
    expect(await answer('/leads/list/1', listOf())).toEqual({});
    await TestBed.inject(UserService).restored;
    TestBed.inject(ConfigService).permissions.update((rights) => ({ ...rights, CL: 2 }));
    TestBed.inject(CoreService).emit('config', true);
    expect(await answer('/leads/list/1', listOf())).toEqual({ filter_assigned_to: [7] });
    expect(leads.filters().tasks.estimator).toEqual([7]);
  });

  it('lists the leads of "Today" again on the next day, in an app that was left open', async () => {
    // Only Date is faked. Timers keep running for real, so code that waits for them, such as the
    // polling of the test helpers, isn't stopped.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-01-30T15:00:00Z') });
    const { answer } = start();
    await TestBed.inject(UserService).restored;
    const saved = TestBed.inject(FiltersService);
    const filters = { ...saved.getFilters('lead'), dateFrom: '2027-01-30', dateTo: '2027-01-30' };
    saved.apply({ list: 'lead', filters, reloads: true });
    expect(JSON.stringify(await answer('/leads/list/1', listOf()))).toContain('2027-01-30');
    vi.setSystemTime(new Date('2027-01-31T15:00:00Z'));
    // Getting the focus back is what makes the app notice the new day; the test calls nothing on
    // the lead service itself. The saved filter of one day, the 30th, has to be sent as the 31st.
    window.dispatchEvent(new Event('focus'));
    expect(JSON.stringify(await answer('/leads/list/1', listOf()))).toContain('2027-01-31');
    // Without this the following tests would go on with the faked date.
    vi.useRealTimers();
  });

  // With a restriction of the address completion set, the request goes to the path that ends in
  // /new_estimate; the other tests leave it unset and answer the plain path. The contact comes
  // beside the client in the reply and has to end up inside it.
  it('fetches a lead with its client, and one that was made on the device from there', async () => {
    const { leads, answer } = start();
    TestBed.inject(ConfigService).autocompleteRestriction.set('us');
    const fetched = leads.fetch(lead.id);
    const data = { lead, client, primary_contact: { ...contact, cc_name: 'Ann' } };
    await answer(`/leads/fetch/${lead.id}/new_estimate`, { data });
    expect((await fetched)?.client?.primaryContact?.name).toBe('Ann');

    // No answer is given for this id, so the lead can only come from the device. The id is passed
    // as a string although it was stored as a number, and both must find the same lead.
    await leads.storeLeads([{ _id: 1_700_000_000_000, city: 'Elmvale' } as LeadModel]);
    expect((await leads.fetch('1700000000000'))?.city).toBe('Elmvale');
  });

  it("shows what the user has changed as long as that waits, beside a colleague's changes", async () => {
    const { leads, answer, online } = start();
    // One complete read from the server. The fetch has to be started before the answer and awaited
    // after it; `more` stands for what a colleague has changed in the meantime.
    const load = async (more: object = {}) => {
      const fetched = leads.fetch(lead.id);
      await answer(`/leads/fetch/${lead.id}`, { data: { lead: { ...lead, ...more }, client } });
      return (await fetched)!;
    };
    const seen = await load();
    online.set(false);
    const change = { _id: lead.id, description: 'Two oaks', tags: [{ id: 1, name: 'Wet' }] };
    // `seen` is the lead as the user had it on the screen. The fields that differ from it are what
    // the user changed, and the empty services mean that all of them were removed.
    expect(await leads.update({ ...change, services: [] }, seen)).toBe('waiting');
    await leads.changeEstimator(lead.id, 9);
    online.set(true);
    // Description, tags, services and estimator are the user's waiting changes, the priority is
    // the colleague's and the address is untouched. Taking either side as a whole would lose the
    // other one's work.
    expect(await load({ priority: 'Emergency' })).toMatchObject({
      ...{ description: 'Two oaks', estimatorId: 9, priority: 'Emergency' },
      ...{ address: seen.address, tags: [{ name: 'Wet' }], services: [] },
    });

    // nor does a list from the server take it back, on the screen or in the cache
    void leads.load(true);
    await answer('/leads/list/1', listOf({ ...lead, latitude: 43 }));
    expect(leads.leadList()).toMatchObject([{ description: 'Two oaks', estimatorId: 9 }]);
    // Without network the lead comes from the cache, which shows that the waiting changes were
    // written there too and not just laid over the screen.
    online.set(false);
    expect(await leads.fetch(lead.id)).toMatchObject({ description: 'Two oaks', estimatorId: 9 });
  });

  // Both requests leave while the change is still waiting, and their replies arrive when it has
  // left the queue. A look at the queue after the reply would find nothing and show the old text
  // again, so what was waiting at the start has to count as well.
  it('shows a change that is sent while the server answers with the lead as it was', async () => {
    const { leads, answer, online } = start();
    const work = TestBed.inject(WaitingWorkService);
    const fetched = leads.fetch(lead.id);
    const old = { data: { lead, client } };
    await answer(`/leads/fetch/${lead.id}`, old);
    online.set(false);
    await leads.update({ _id: lead.id, description: 'Two oaks' }, await fetched);
    online.set(true);
    const again = leads.fetch(lead.id);
    void leads.load(true);
    // Lets the fetch and the list go out before the queue is emptied; the order of these two steps
    // is what the test is about.
    await settled();
    // Takes the change out of the queue as if it had just been sent, without a request that would
    // need an answer.
    await work.remove('post_requests', () => true);
    await answer(`/leads/fetch/${lead.id}`, old);
    await answer('/leads/list/1', listOf({ ...lead, latitude: 43 }));
    expect(await again).toMatchObject({ description: 'Two oaks' });
    expect(leads.leadList()).toMatchObject([{ description: 'Two oaks' }]);
  });

  // Several caches hold a copy of the same lead: the leads, the projects and the client details.
  // Each step reads the lead in one way and then checks that a copy elsewhere follows, so that the
  // newest read wins wherever the lead is opened.
  it('has a lead without network as it was read last: in a list, alone, with its client or with its project', async () => {
    const { leads, answer, online } = start();
    // Sets the text under both names, body and lead_body, so the same row works for a reader of
    // either.
    const worded = (body: string) => ({ ...lead, body, lead_body: body });
    // Reads the lead with the network switched off for that one call, so the result comes from the
    // device, and switches it on again for the next answer.
    const offline = async () => {
      online.set(false);
      const known = await leads.fetch(lead.id);
      online.set(true);
      return known?.description;
    };
    void leads.load(true);
    await answer('/leads/list/1', listOf({ ...lead, latitude: 43 }));
    void leads.fetch(lead.id);
    await answer(`/leads/fetch/${lead.id}`, { data: { lead: worded('Two oaks') } });
    // The caches are written after the reply has been handled and no promise for that is at hand
    // here, so the expectation is repeated until it holds.
    await vi.waitFor(async () => expect(await offline()).toBe('Two oaks'));
    void TestBed.inject(ClientService).fetch(client.id);
    const data = { ...client, leads: [worded('Two elms')] };
    await answer(`/clients/details/${client.id}`, { data });
    await vi.waitFor(async () => expect(await offline()).toBe('Two elms'));
    void TestBed.inject(ProjectReader).read(lead.id, (project) => project);
    await answer(`/project/details/${lead.id}`, { data: { client, lead: worded('A birch') } });
    await vi.waitFor(async () => expect(await offline()).toBe('A birch'));
    void leads.load(true);
    await answer('/leads/list/1', listOf({ ...worded('Two ashes'), latitude: 43 }));
    // Looks into the project cache directly, since a fetch of the lead could be served by another
    // copy and hide that this one is old.
    const project = () => TestBed.inject(ProjectCache).get(lead.id);
    await vi.waitFor(async () => expect((await project())?.lead.description).toBe('Two ashes'));
    const profile = () => TestBed.inject(ClientDetailsCache).get(client.id);
    await vi.waitFor(async () =>
      expect((await profile())?.leads).toMatchObject([{ description: 'Two ashes' }]),
    );
    // a colleague has made the estimate
    void leads.load(true);
    const status = { lead_status_id: 5 };
    await answer('/leads/list/1', listOf({ ...worded('Two ashes'), latitude: 43, status }));
    await vi.waitFor(async () => expect((await project())?.lead.statusId).toBe(5));
    // another one has declined it, and it has left the list
    void leads.load(true);
    // The fresh list no longer has the lead, which may mean that it changed its status or that it
    // was deleted. The service therefore asks for the lead itself, and the reply to that request
    // decides.
    await answer('/leads/list/1', listOf());
    const declined = { ...worded('Two ashes'), status: { lead_status_id: 4 } };
    await answer(`/leads/fetch/${lead.id}`, { data: { lead: declined } });
    await vi.waitFor(async () => expect((await profile())?.leads?.[0].statusId).toBe(4));
    // or has deleted it
    void leads.load(true);
    // Puts the lead back on the list with status 5, so that the next empty list makes it disappear
    // once more, this time with the other outcome.
    await answer('/leads/list/1', listOf({ ...worded('Two ashes'), latitude: 43, status }));
    await vi.waitFor(async () => expect((await profile())?.leads?.[0].statusId).toBe(5));
    void leads.load(true);
    await answer('/leads/list/1', listOf());
    // A reply with status false means that the lead is gone: it must leave the client's leads, and
    // its project must leave the cache.
    await answer(`/leads/fetch/${lead.id}`, { status: false });
    await vi.waitFor(async () => expect((await profile())?.leads).toEqual([]));
    expect(await project()).toBeUndefined();
  });

  // The address is stored inside many records, not just in the lead. This fills the caches with
  // records that contain the lead, changes the address without network and looks for leftovers.
  it('has the new address of a lead in every cache', async () => {
    const { leads, answer, online } = start();
    const elm = raw(1, { address: '9 Elm Street', client: { id: 12, name: 'Oak' }, client_id: 12 });
    void leads.load(true);
    await answer('/leads/list/1', listOf(elm));
    const [lead] = leads.leadList();
    const client = { ...lead.client!, leads: [lead] };
    await leads.storeLeads([lead]);
    await TestBed.inject(ProjectCache).keep({ lead });
    const sales = [EstimateCache, WorkorderCache, InvoiceCache] as Type<RecordCache<object>>[];
    // Estimates, workorders and invoices each get one record, with id 5, that carries a copy of
    // the lead.
    for (const cache of sales) await TestBed.inject(cache).put([{ _id: 5, lead }], () => 5);
    await TestBed.inject(ClientDetailsCache).put([client], ({ _id }) => _id);
    // Searches the raw stored text of every cache key, so a copy is found however deep it is
    // nested. The keys are sorted so that two results can be compared.
    const cachesWith = (address: string) =>
      Object.keys(localStorage)
        .filter((key) => kindOfKey(key) === 'cache' && localStorage[key].includes(address))
        .sort();
    const caches = cachesWith('9 Elm Street');
    // Makes sure that the old address was there at first, in nine caches; with none filled, the
    // check at the end would prove nothing.
    expect(caches).toHaveLength(9);
    online.set(false);
    const addressInfo = { address: '12 Oak Road', city: 'Fernhollow' };
    await leads.update({ ...lead, addressInfo, isDifferentAddress: true } as LeadFormRecord);
    // No cache may still have the old address, and the new one must be in exactly the same keys as
    // before.
    expect([cachesWith('9 Elm Street'), cachesWith('12 Oak Road')]).toEqual([[], caches]);
  });

  // The job on the device has its own copy of the address. It has to follow both when the server
  // takes the change and when the change waits in the queue.
  it.each(['taken', 'waiting'])(
    "moves the user's own job when they correct its address, or a crew on its way would be told: %s",
    async (outcome) => {
      const { leads, answer, online } = start();
      const jobs = TestBed.inject(JobDocumentsStore);
      const job = { id: 5, lead_id: 1, lead_address: '9 Elm Street', latitude: 43 };
      await jobs.mutate(job as AgendaEntry);
      online.set(outcome === 'taken');
      const addressInfo = { address: '12 Oak Road', city: 'Fernhollow', latitude: 44 };
      const end = leads.update({ _id: 1, addressInfo } as LeadFormRecord);
      // Only the online case sends a request. Waiting for one without network would never end.
      if (outcome === 'taken') await answer('/leads/update_lead', { status: true });
      expect(await end).toBe(outcome);
      // The city wasn't in the stored job at all, so this also checks that missing fields are
      // added, not just existing ones replaced.
      const place = { lead_address: '12 Oak Road', lead_city: 'Fernhollow', latitude: 44 };
      expect(await jobs.get(5)).toMatchObject(place);
    },
  );

  // The fetch starts while estimator 9 is still being sent, so it knows of that change. The
  // refusal arrives before the lead does, and from then on the change must no longer be laid over
  // the reply.
  it("doesn't bring back a change that is refused while the server answers", async () => {
    const { leads, answer } = start();
    const change = leads.changeEstimator(lead.id, 9);
    await settled();
    const fetched = leads.fetch(lead.id);
    await settled();
    await answer('/leads/assign_lead', { status: false, message: 'Locked' });
    expect(await change).toBe('failed');
    await answer(`/leads/fetch/${lead.id}`, { data: { lead, client } });
    expect((await fetched)?.estimatorId).not.toBe(9);
  });

  // A contact counts as changed only against a version that named one. A version without a contact
  // gives undefined, since the server has merely filled the gap; a version with contact 5 gives
  // the server's id, because it has really been replaced.
  it("takes the contact that the server has chosen for a new client's lead for nobody's change", async () => {
    start();
    const call = { path: '/leads/update_lead', body: { lead_id: lead.id } };
    const read = async () => ({ data: { lead, client } }) as never;
    // Reads the lead through the shared-lead service with one earlier version and returns the
    // contact that it reports as different.
    const contactIn = async (seen: object) =>
      (await TestBed.inject(SharedLead).read(call, read, [{ ...seen }]))?.lead_contact_id;
    const id = lead.lead_contact!.cc_id;
    expect([await contactIn({}), await contactIn({ lead_contact_id: 5 })]).toEqual([undefined, id]);
  });

  it('has a change on the device that the server takes after it has refused it', async () => {
    const { leads, answer, online } = start();
    // Answers a fetch of the lead with the given text, or with the original one. It doesn't start
    // the fetch.
    const asked = (body = lead.body) =>
      answer(`/leads/fetch/${lead.id}`, { data: { lead: { ...lead, body, lead_body: body } } });
    const load = async () => {
      const fetched = leads.fetch(lead.id);
      await asked();
      return (await fetched)!;
    };
    const seen = await load();
    online.set(false);
    await leads.update({ _id: lead.id, description: 'Two oaks' }, seen);
    online.set(true);
    // The same change is sent twice. After the refusal the server's text is shown again, yet the
    // change stays in the queue, or the second sync would have nothing to send.
    for (const status of [false, true]) {
      void TestBed.inject(ReplayService).sync();
      await answer('/leads/update_lead', { status, message: 'Locked' });
      if (!status) expect((await load()).description).toBe(lead.body);
    }
    // The test starts no fetch here: when the server has taken the change, the lead is read again
    // by itself, and that request needs its answer before the network goes.
    await asked('Two oaks');
    online.set(false);
    expect((await leads.fetch(lead.id))?.description).toBe('Two oaks');
  });

  describe('create', () => {
    const form = { clientId: 10001, description: 'Oak' };

    it('makes one lead of a double tap', async () => {
      const { leads, answer } = start();
      const heard: object[] = [];
      // Each tap passes its own copy of the form, so the second call has to be recognised by its
      // content and not by the object. Both promises get the id 20073, but only one callback is
      // called.
      const taps = [1, 2].map(() => leads.create({ ...form }, (ids) => heard.push(ids)));
      const data = { lead_id: 20073, client_id: 10001 };
      expect(await answer('/leads/create_lead', { status: true, data })).toMatchObject({
        client_id: 10001,
        new_client_lead: 'Oak',
      });
      expect(await Promise.all(taps)).toEqual([20073, 20073]);
      expect(heard).toEqual([{ leadId: 20073, clientId: 10001 }]);
    });

    // The refusal ends the call with undefined and leaves the callback alone, so 'made' isn't
    // among the messages. The second tap sends a new request but has to keep the temporary id of
    // the first.
    it('says why the server refuses, and can be called again', async () => {
      const { leads, answer, told } = start();
      const ids = new Set<unknown>();
      for (let tap = 0; tap < 2; tap++) {
        const made = leads.create(form, () => told.push('made'));
        const refusal = { status: false, message: 'No such client' };
        const body = await answer('/leads/create_lead', refusal);
        ids.add((body as Payload).tmp_lead_id);
        expect(await made).toBeUndefined();
      }
      expect(told).toEqual(['No such client', 'No such client']);
      // a server that has made the lead all the same knows it by that
      expect(ids.size).toBe(1);
    });
  });

  describe('without network', () => {
    const photo = { uuid: 'p1', name: 'oak.jpg', fileName: 'oakp1.jpg', serverUrl: 'blob:1' };
    const addressInfo = { address: '9 Lake Road', city: 'Fernhollow', state: 'ON' };

    // Starts without network and makes one new lead with a known client, a photo, the text 'Oak'
    // and estimator 7. The id it returns is temporary, and settled() lets the queue and the caches
    // finish before a test goes on.
    async function made() {
      const app = start();
      app.online.set(false);
      const form = { client: { _id: 10001, name: 'Ann' } as ClientModel, files: [photo] };
      const id = await app.leads.create({ ...form, description: 'Oak', estimatorId: 7 });
      await settled();
      return { ...app, id: id! };
    }
    // Puts the path and the body of each queue entry into one object, so a test can match both at
    // once and see the order of sending.
    const waiting = async () =>
      (await TestBed.inject(WaitingWorkService).readAll()).entries.map(({ path, body }) => ({
        path,
        ...body,
      }));
    // Fits only a test with exactly one waiting entry: it holds until the replay service has
    // counted that one, because the list of edited leads follows the queue with a delay.
    const shown = async (leads: LeadService) => {
      await vi.waitFor(() => expect(TestBed.inject(ReplayService).waiting()).toHaveLength(1));
      return leads
        .leadsEdited()
        .map(({ _id, description, pending }) => [_id, description, pending]);
    };

    // The server doesn't know the temporary id yet, so the edits go into the waiting creation
    // instead of becoming requests of their own. The photo must survive that, although neither
    // edit mentions it.
    it('changes a new lead in its creation, which keeps its files, and sends it once', async () => {
      const { leads, answer, online, id } = await made();
      expect(isTemporaryId(id)).toBe(true);
      expect(await shown(leads)).toEqual([[id, 'Oak', true]]);
      const lead = { ...leads.leadsEdited()[0], description: 'Elm', addressInfo };
      expect(await leads.update(lead)).toBe('waiting');
      expect(await leads.changeEstimator(id, null)).toBe('waiting');
      expect(await waiting()).toMatchObject([
        {
          path: '/leads/create_lead',
          tmp_lead_id: id,
          new_client_lead: 'Elm',
          new_add: 1,
          new_address: '9 Lake Road',
          full_address: '9 Lake Road, Fernhollow, ON',
          lead_estimator: null,
          pre_uploaded_files: [{ uuid: 'p1', fileName: 'oakp1.jpg' }],
        },
      ]);
      // The null estimator of the queued request is shown as 0 in the lead.
      expect(await leads.fetch(id)).toMatchObject({ address: '9 Lake Road', estimatorId: 0 });

      online.set(true);
      void TestBed.inject(ReplayService).sync();
      await answer('/leads/create_lead', { status: true, data: { lead_id: 20073 } });
      // With the server's id the creation has left the queue, so the lead no longer counts as
      // edited.
      await vi.waitFor(() => expect(leads.leadsEdited()).toEqual([]));
    });

    // All three updates start from the same `seen`, as two open tabs would. Only fields that
    // differ from it count, so the second one, which still has the old priority, doesn't undo
    // 'Emergency'. Where both changed the same field the later one wins: estimator 7 became 9 and
    // then 8.
    it('joins what two tabs have changed in a new lead since both have opened it', async () => {
      const { leads, id } = await made();
      const seen = (await leads.fetch(id))!;
      const tags = [{ id: 1, name: 'Hedge' }];
      await leads.update({ ...seen, priority: 'Emergency', estimatorId: 9, addressInfo }, seen);
      await leads.update({ ...seen, estimatorId: 8, refferedBy: 3, tags }, seen);
      await leads.update({ _id: id, isCallClient: 2 }, seen);
      expect(await waiting()).toMatchObject([
        {
          new_lead_priority: 'Emergency',
          new_address: '9 Lake Road',
          lead_estimator: 8,
          reffered: 3,
          lead_tags: ['Hedge'],
          lead_call: 2,
          new_client_lead: 'Oak',
        },
      ]);
    });

    // The last update leaves the services out, and its `seen` is from before 7 was added. A
    // missing field must not be read as "back to what was seen", so '5|7' stays.
    it('keeps the services that another tab has added when a change says nothing of them', async () => {
      const { leads, id } = await made();
      const services = [5, 7].map((serviceId) => ({ serviceId }) as ServiceModel);
      await leads.update({ _id: id, services: services.slice(0, 1) });
      const seen = (await leads.fetch(id))!;
      await leads.update({ ...seen, services }, seen);
      await leads.update({ _id: id, isCallClient: 2 }, seen);
      expect(await waiting()).toMatchObject([{ est_services: '5|7', lead_call: 2 }]);
    });

    it('shows a new lead as another tab has changed it since this one has cached it', async () => {
      const { leads, id } = await made();
      const edited = (body: Payload) => ({ ...body, new_client_lead: 'Elm' });
      const queue = TestBed.inject(RequestQueueService);
      // Edits the queued creation directly, past the lead service, so the copy in its cache still
      // says 'Oak'. The fetch has to take the text from the queue and the client's name from what
      // is known on the device.
      await queue.changeCreation('/leads/create_lead', `lead_${id}`, edited);
      expect(await leads.fetch(id)).toMatchObject({ description: 'Elm', client: { name: 'Ann' } });
    });

    // Both edits start from 'Oak' and add a line. The second would overwrite the first if the
    // whole text were replaced, so only the added line is joined: 'Oak\nGate' and 'Oak\nDog' give
    // 'Oak\nGate\nDog'.
    it('keeps what another tab has added to the text of a new lead since it was opened', async () => {
      const { leads, id } = await made();
      const seen = (await leads.fetch(id))!;
      for (const text of ['Gate', 'Dog'])
        await leads.update({ ...seen, description: `Oak\n${text}` }, seen);
      expect(await waiting()).toMatchObject([{ new_client_lead: 'Oak\nGate\nDog' }]);
      expect((await leads.fetch(id))?.description).toBe('Oak\nGate\nDog');
    });

    // The creation already says estimator 7, and the assignment that waits behind it says 9.
    // Writing 7 into the creation would change nothing, as 9 would still be sent after it, so the
    // edit has to become an entry of its own at the end.
    it('lets an edit of a new lead win over a change that waits for it, also when it restores a value', async () => {
      const { leads, id } = await made();
      const other = { lead_id: id, lead_estimator: 9 };
      await TestBed.inject(ChangesService).send('/leads/assign_lead', other);
      expect(await leads.changeEstimator(id, 7)).toBe('waiting');
      expect((await waiting()).slice(1)).toMatchObject([
        { path: '/leads/assign_lead', ...other },
        { path: '/leads/update_lead', lead_id: id, lead_estimator: 7 },
      ]);
    });

    it("keeps a new lead's new contact when the waiting save of its estimate names the old one", async () => {
      const { leads, id } = await made();
      const save = { tmp_lead_id: id, lead_contact_id: 5, lead_tags: ['Hedge'] };
      const queue = TestBed.inject(RequestQueueService);
      await queue.storeRequestOffline('/estimates/save', 'post', { lead_id: false, ...save });
      await leads.update({ _id: id, tags: [{ id: 1, name: 'Hedge' }], isCallClient: 2 });
      // There are still two entries: the waiting save has the same tag and doesn't mention the
      // call, so both changes could go into the creation.
      expect(await waiting()).toHaveLength(2);
      // Contact 6 contradicts the 5 of the save, which is sent after the creation. The creation
      // gets the 6, and an extra update behind the save sets it again.
      await leads.update({ _id: id, projectContact: { _id: 6, name: 'Bo' } as ContactModel });
      const steps = plan(await TestBed.inject(WaitingWorkService).readAll());
      expect(steps.map(({ entry }) => [entry.path, entry.body.lead_contact_id])).toEqual([
        ['/leads/create_lead', 6],
        ['/estimates/save', 5],
        ['/leads/update_lead', 6],
      ]);
    });

    it("tells an edit that waits for a new lead of later ones, or it would take these for a colleague's", async () => {
      const { leads, id } = await made();
      // With this entry behind the creation, the next two edits are queued as updates of their
      // own.
      await TestBed.inject(ChangesService).send('/leads/assign_lead', { lead_id: id });
      await leads.update({ ...(await leads.fetch(id))!, description: 'Elm', estimatorId: 8 });
      await leads.changeEstimator(id, 9);
      const { entries } = await TestBed.inject(WaitingWorkService).readAll();
      const edits = entries.filter(({ path }) => path === '/leads/update_lead');
      expect(edits.map(({ body }) => body.lead_estimator)).toEqual([8, 9]);
      // The first edit was made when the estimator was 7, and it must also know 8 and 9, the
      // values that the user's own edits send. If the replay then finds one of them on the server,
      // it isn't mistaken for someone else's change.
      expect(edits[0].note.seen!.map((it) => it.lead_estimator)).toEqual([7, 8, 9]);
    });

    it('keeps what the server has of a new lead that is sent while it is edited', async () => {
      const { leads, id } = await made();
      const [queue, work] = [
        TestBed.inject(RequestQueueService),
        TestBed.inject(WaitingWorkService),
      ];
      // Bound to the queue because it is called on its own below, and taken before the spy
      // replaces it.
      const read = queue.getStoredRequestsByURL.bind(queue);
      // Empties the queue between the reading of the creation and the writing of the edit, as if
      // another tab had sent it at that moment. The edit can't be merged any more and has to
      // become a change of its own, with estimator 7 as the version it was made from.
      vi.spyOn(queue, 'getStoredRequestsByURL').mockImplementationOnce(async (path) => {
        const found = await read(path);
        await work.remove('requests', () => true);
        return found;
      });
      expect(await leads.changeEstimator(id, 9)).toBe('waiting');
      const [{ body, note }] = (await work.readAll()).entries;
      expect([body, note.seen]).toMatchObject([{ lead_estimator: 9 }, [{ lead_estimator: 7 }]]);
    });

    // Each edit of the creation adds the version before it to note.seen. The first version has no
    // priority, the second has it. A version that claimed the priority too early would make it
    // look as if it had been sent already.
    it('knows what each version of a new lead lacked, or the replay would leave out what came later', async () => {
      const { leads, id } = await made();
      await leads.update({ ...(await leads.fetch(id))!, priority: 'Emergency' });
      await leads.changeEstimator(id, 9);
      const [{ note }] = (await TestBed.inject(WaitingWorkService).readAll()).entries;
      const priorities = note.seen!.map((version) => 'new_lead_priority' in version);
      expect(priorities).toEqual([false, true]);
    });

    it('shows a new lead as it was changed last, also when only the queue has it', async () => {
      const { leads, online } = start();
      online.set(false);
      // One temporary id serves for both the client and the lead, as they are made by a single
      // request. The lead was never in a cache here, so the fetch has to build it from the queue
      // and then apply the waiting update.
      const id = newTemporaryId();
      const creation = { client_id: id, tmp_lead_id: id, new_client_lead: 'Oak' };
      await TestBed.inject(RequestQueueService).storeRequestOffline(
        '/clients/create',
        'post',
        creation,
      );
      const [seen, body] = ['Oak', 'Elm'].map((lead_body) => ({ lead_id: id, lead_body }));
      await TestBed.inject(ChangesService).update('/leads/update_lead', { body, seen });
      expect((await leads.fetch(id))?.description).toBe('Elm');
    });

    // Only an id was passed to the creation. A client without further data would be an empty entry
    // in a list to choose from, so it is left out.
    it('knows no client of whom a new lead says only the id', async () => {
      const { leads, online } = start();
      online.set(false);
      await leads.create({ clientId: client.client_id, description: 'Oak' });
      expect(await leads.knownClients()).toEqual([]);
    });

    it('keeps an item that is no longer sold when another one is added', async () => {
      const { leads, answer, online } = start();
      const fetched = leads.fetch(lead.id);
      await answer(`/leads/fetch/${lead.id}`, { data: { lead, client } });
      const seen = (await fetched)!;
      online.set(false);
      // The ids name the lead's first service and a new item, 7. The services that the lead
      // already has must come back unchanged, even when the catalogue no longer offers them.
      const servicesId = [seen.services[0].serviceId!, 7];
      await leads.update({ _id: lead.id, servicesId, services: seen.services }, seen);
      expect((await leads.fetch(lead.id))?.services).toEqual(seen.services);
    });

    it("keeps one change of a server's lead, the last", async () => {
      const { leads, answer, online } = start();
      void leads.load(true);
      await answer('/leads/list/1', listOf(raw(2), raw(1, { client_id: 10001, body: 'Oak' })));
      online.set(false);
      // Each round starts from the lead as the list shows it then, so the second one begins with
      // 'Elm'. The second update takes the place of the first in the queue, which leaves one
      // request with 'Ash'.
      for (const description of ['Elm', 'Ash']) {
        expect(await leads.update({ ...leads.leadList()[1], description })).toBe('waiting');
      }
      expect(await waiting()).toMatchObject([{ path: '/leads/update_lead', lead_body: 'Ash' }]);
      expect(await shown(leads)).toEqual([[1, 'Ash', true]]);
    });

    it('leaves a lead that a later save makes out of the queue', async () => {
      const { leads, online } = start();
      online.set(false);
      // With sync false the lead is kept on the device but not queued, because another save will
      // create it. Queued here as well, it would be made twice.
      const id = await leads.create({ clientId: 10001, sync: false });
      expect(await waiting()).toEqual([]);
      expect(idsOf(leads.getDocuments())).toEqual([id]);
      expect(leads.leadEstimated({ _id: id! })).toBe(false);
      // Whether a lead is estimated depends on this list of ids too, so adding the temporary id is
      // enough to change the answer.
      leads.estimatedLeadsIds.update((ids) => [...ids, id!]);
      expect(leads.leadEstimated({ _id: id! })).toBe(true);
    });
  });

  // With network the list keeps the old text until the reply. A refusal gives 'failed' and shows
  // the server's message, and the same change can then be sent again.
  it('shows a change only when the server takes it', async () => {
    const { leads, answer, told } = start();
    void leads.load(true);
    await answer('/leads/list/1', listOf(raw(1, { body: 'Oak' })));
    const shown = () => leads.leadList()[0].description;
    const change = { ...leads.leadList()[0], description: 'Elm' };
    const refused = leads.update(change);
    await answer('/leads/update_lead', { status: false, message: 'Locked' });
    expect([await refused, shown(), told]).toEqual(['failed', 'Oak', ['Locked']]);
    const taken = leads.update(change);
    expect(await answer('/leads/update_lead', { status: true })).toMatchObject({
      lead_body: 'Elm',
    });
    expect([await taken, shown()]).toEqual(['taken', 'Elm']);
  });

  it('takes a lead off the list and off the device only when it is deleted', async () => {
    const { leads, answer, told } = start();
    void leads.load(true);
    await answer('/leads/list/1', { ...listOf(raw(2), raw(1)), total: 2 });
    // Three counts that have to move together: the leads on the screen, the total that the server
    // gave, and the copies on the device.
    const state = async () => [
      leads.leadList().length,
      leads.currentLeadListTotal(),
      (await leads.restoreDocuments()).length,
    ];
    const project = { status: true, data: { lead: raw(1) } };
    const refused = leads.delete(1, () => told.push('gone'));
    // The project is read twice before the deletion is sent, so each attempt needs two of these
    // answers first.
    await answer('/project/details/1', project);
    await answer('/project/details/1', project);
    await answer('/leads/delete', { status: false, message: 'It has an invoice' });
    expect([await refused, await state()]).toEqual([false, [2, 2, 2]]);
    // a colleague may have changed the list
    await answer('/leads/list/1', { ...listOf(raw(2), raw(1)), total: 2 });
    const taken = leads.delete(1, () => told.push('gone'));
    await answer('/project/details/1', project);
    await answer('/project/details/1', project);
    // The status 'ok' counts as success just as true does elsewhere. Only now do the counts go
    // from 2 to 1 and is the callback called.
    await answer('/leads/delete', { status: 'ok' });
    expect([await taken, await state()]).toEqual([true, [1, 1, 1]]);
    expect(told).toEqual(['It has an invoice', 'gone']);
  });

  describe('changeEstimator', () => {
    // Starts with one listed lead whose estimator is 7. `shown` reads the list anew at each call,
    // so it gives the estimator after the change and not the one from the start.
    async function listed() {
      const app = start();
      void app.leads.load(true);
      await app.answer('/leads/list/1', listOf(raw(1, { lead_estimator: 7 })));
      return { ...app, shown: () => app.leads.leadList()[0].estimatorId };
    }

    it.each([
      [{ status: true }, 'taken', 9, []],
      [{ status: false, message: 'Not yours' }, 'failed', 7, ['Not yours']],
    ])('after the reply %j', async (reply, outcome, estimatorId, texts) => {
      const { leads, answer, told, shown } = await listed();
      const changed = leads.changeEstimator(1, 9);
      expect(await answer('/leads/assign_lead', reply)).toMatchObject({
        lead_estimator: 9,
        lead_id: 1,
      });
      expect([await changed, shown(), told]).toEqual([outcome, estimatorId, texts]);
    });

    // Removing the estimator is sent as null but shown as 0. The user is told that the data will
    // be sent later, and the waiting request goes out with the same null when the replay runs.
    it('counts without network, and is sent when that is back', async () => {
      const { leads, answer, online, told } = await listed();
      online.set(false);
      expect(await leads.changeEstimator(1, null)).toBe('waiting');
      expect([(await leads.fetch(1))?.estimatorId, told]).toEqual([
        0,
        ['a.yourDataWillSynchronized'],
      ]);
      online.set(true);
      void TestBed.inject(ReplayService).sync();
      expect(await answer('/leads/assign_lead', {})).toMatchObject({
        lead_estimator: null,
        lead_id: 1,
      });
    });

    it('names the colleague from the stored users without network', async () => {
      const { leads, online } = await listed();
      online.set(false);
      const colleague = userFromRow(userRow(9, { firstname: 'Ann', color: '#123456' }));
      // The colleague has to be stored before loadUsers() is called, since without network the
      // stored users are all it can read.
      await TestBed.inject(UserDocumentsStore).mutateMany([colleague]);
      await TestBed.inject(UserService).loadUsers();
      await leads.changeEstimator(1, 9);
      expect(leads.leadList()[0].estimator).toMatchObject({
        _id: 9,
        fullName: 'Ann Last',
        color: '#123456',
      });
    });

    it("fails when the device can't keep it", async () => {
      const { leads, online, told, shown } = await listed();
      online.set(false);
      vi.spyOn(console, 'error').mockReturnValue();
      // The methods of localStorage are on Storage.prototype, so the spy goes there. Every write
      // then throws as if the storage were full.
      vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
        throw new Error('full');
      });
      const outcome = await leads.changeEstimator(1, 9);
      // Comes before the expectations so that a failing one can't leave later tests without a
      // working storage.
      vi.restoreAllMocks();
      // A change that could be neither sent nor kept must not be shown: the estimator is still 7
      // and the user gets an error instead of the promise to send it later.
      expect([outcome, shown(), told]).toEqual(['failed', 7, ['a.somethingWrong']]);
    });
  });
});
