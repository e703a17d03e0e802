/*
 * These tests drive EstimateService.createEstimate through real services, with the server's
 * replies given by hand and the network switched on or off. Each case starts from an open estimate
 * with one line, starts a save, and then either answers the requests in the order the save makes
 * them or lets the save wait in the queue. What is checked is the body sent, the value returned
 * and what the device holds afterwards: the queue, the cached copies, the tasks, the invoices and
 * the `navigation_info` record. A save to be answered is started without awaiting it, since its
 * promise settles only after the reply.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { ClientService } from '../../clients/client.service';
import { InvoiceService } from '../../clients/invoices/invoice.service';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { TaskCache } from '../../estimatorhome/task-cache.service';
import { LeadService } from '../../leads/lead.service';
import { startLists, settled } from '../../offline/lists/lists.testing';
import { currentOwner } from '../../offline/cache/own-records';
import { ServerIdsService } from '../../offline/replay/server-ids.service';
import { RequestQueueService } from '../../offline/queue/request-queue.service';
import type { ClientModel } from '../../company/models/client.model';
import type { EstimateModel } from '../../company/models/estimate.model';
import type { LeadModel } from '../../company/models/lead.model';
import type { ServiceModel } from '../../company/models/service.model';
import { WorkorderService } from '../../workorders/workorder.service';
import { EstimateChanges } from '../drafts/estimate-changes.service';
import { blankEstimate } from '../drafts/opened-estimate';
import { EstimateState } from '../estimate-state.service';
import { EstimateService } from '../estimate.service';
import { EstimateCache } from '../list/estimate-cache.service';
import type { WorkingEstimate } from '../working-estimate.model';

/**
 * The reply to a save that succeeds. It has no `invoice_id`, so the result carries `invoiceId` as
 * undefined, which `toEqual` treats as absent.
 */
const made = { client_id: 1, lead_id: 2, estimate_id: 3, estimate_no: '2-E', workorder_id: 4 };

describe('a save', () => {
  // Through this handle a test answers a request by its path and gets back the body that was sent,
  // switches the network, and reads the alerts told to the user.
  let app: ReturnType<typeof startLists>;
  let estimates: EstimateService;
  let estimate: WorkingEstimate;
  // Opens a fresh estimate for client 1 and lead 2. The given fields are assigned last, so they
  // win over the defaults, and `items` or `lead` is replaced as a whole, not merged. Without an
  // `_id` the estimate counts as new and is saved with `tmp_client`.
  const open = (fields: Partial<WorkingEstimate> = {}) => {
    estimate = blankEstimate(
      { _id: 1, name: 'Ann Reed' } as ClientModel,
      { _id: 2, tags: [] as LeadModel['tags'] } as LeadModel,
      {
        ...{ brandId: 1, formerBrands: [], taxes: [] },
        tax: { name: 'HST', title: 'HST (13%)', value: 13 },
      },
    );
    const line = { type: 'service', name: 'Pruning', price: 100, files: [], tempId: 5 };
    Object.assign(estimate, { items: [line as unknown as ServiceModel] }, fields);
    // The save writes `temporaryId` and `_id` on the estimate it takes from this state, and the
    // tests read them back from `estimate`.
    TestBed.inject(EstimateState).open(estimate);
  };
  const info = () => TestBed.inject(DataStoreService).getJson('navigation_info');

  beforeEach(() => {
    localStorage.clear();
    vi.spyOn(console, 'error').mockReturnValue();
    app = startLists();
    estimates = TestBed.inject(EstimateService);
    open();
  });
  afterEach(() => vi.restoreAllMocks());

  it('goes out once, however often the button is pressed, and leaves what the next screen tells', async () => {
    // Both calls start before any reply. The first sets `isSaving` before its first await, so the
    // second finds it set and returns undefined without a request.
    const ends = [estimates.createEstimate('workorder'), estimates.createEstimate('workorder')];
    await app.answer('/workorder/create_force', { status: true, data: made });
    expect(await Promise.all(ends)).toEqual([{ estimateId: 3, leadId: 2 }, undefined]);
    expect(await info()).toMatchObject({
      estimate_no: '2-E',
      workorder_id: 4,
      client_name: 'Ann Reed',
    });
    expect(await TestBed.inject(RequestQueueService).read()).toEqual([]);
  });

  it('that is refused tells why, and the next one is of the same estimate', async () => {
    const first = estimates.createEstimate('estimate');
    const errors = ['An estimate needs at least one line', 'No tax'];
    const body = await app.answer('/estimates/save', { status: false, errors });
    // Several errors become one alert, joined by line breaks, so a single entry is expected.
    const told = [errors.join('\n')];
    expect([await first, app.told, estimate._id]).toEqual([undefined, told, undefined]);
    const next = estimates.createEstimate('estimate');
    const again = await app.answer('/estimates/save', { status: true, data: made });
    // The first attempt stored its `temporaryId` on the estimate, and the next one reuses it. A
    // new id here would make the retry look like a different estimate to the server.
    expect((again as typeof estimate & { tmpEstId: number }).tmpEstId).toBe(
      (body as { tmpEstId: number }).tmpEstId,
    );
    expect(await next).toMatchObject({ estimateId: 3 });
  });

  it('of an estimate that a colleague has deleted is refused, and makes a new one at the next try', async () => {
    vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
    open({ _id: 3 });
    const first = estimates.createEstimate('estimate');
    // A refusal with a message but no `errors` list is noted as a possible sign that the estimate
    // is gone, which makes the next attempt look it up before saving.
    const gone = { status: false, message: 'There is no such estimate' };
    await app.answer('/estimates/save', gone);
    expect([await first, app.told]).toEqual([undefined, [gone.message]]);
    const next = estimates.createEstimate('estimate');
    // The second attempt asks for the lead first, then the estimate, then the draft, and saves
    // only after these. The lead still exists here, so the new estimate stays with lead 2.
    await app.answer('/leads/fetch/2', { status: true, data: {} });
    await app.answer('/estimates/fetch/3', gone);
    await app.answer('/estimates/getDraftEstimate', { status: true, data: {} });
    const data = { ...made, estimate_id: 4 };
    const body = await app.answer('/estimates/save', { status: true, data });
    expect(body).toMatchObject({ lead_id: 2, estimates_service: [{ service_name: 'Pruning' }] });
    // The body must carry no `estimate_id`, or the server would again be asked to update the
    // estimate that is gone. The id returned is the new one, 4.
    expect([body, await next]).toEqual([
      expect.not.objectContaining({ estimate_id: expect.anything() }),
      expect.objectContaining({ estimateId: 4 }),
    ]);
  });

  it.each([
    ['whose lead', 2],
    ['whose lead, made without network,', 1_700_000_000_002],
  ])(
    'of an estimate %s is deleted goes to the lead that a colleague has made in its place',
    async (_, leadId) => {
      vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
      const owner = currentOwner(TestBed.inject(HttpService));
      // Ties the temporary lead id to server id 2, so both rows of the table end up asking for
      // `/leads/fetch/2`.
      await TestBed.inject(ServerIdsService).learn(owner, [`lead_1700000000002`], { lead_id: 2 });
      open({ _id: 3, leadId });
      const gone = { status: false, message: 'There is no such lead' };
      const first = estimates.createEstimate('estimate');
      await app.answer('/estimates/save', gone);
      // The first save has to end before the next starts, otherwise the `isSaving` guard would
      // turn the second into a no-op.
      await first;
      const next = estimates.createEstimate('estimate');
      await app.answer('/leads/fetch/2', gone);
      // The line has `tempId` 5, the same as the line that `open` makes. Of the client's two leads
      // only 7 has an estimate with it, so the save goes to 7 and not to 6.
      const anew = { estimate_id: 8, estimates_service: [{ id: 9, tempId: 5 }] };
      const leads = [{ lead_id: 6 }, { lead_id: 7, estimate: anew }];
      await app.answer('/clients/details/1', { status: true, data: { client_id: 1, leads } });
      await app.answer('/estimates/getDraftEstimate', { status: true, data: {} });
      expect(await app.answer('/estimates/save', gone)).toMatchObject({ lead_id: 7 });
      await next;
    },
  );

  it('without network waits, and the device shows what it will make', async () => {
    app.online.set(false);
    const tasks = TestBed.inject(TaskCache);
    await tasks.put([{ task_id: 8, task_lead_id: 2 }], () => 8);
    // An empty object means the device holds the save. Undefined would mean that nothing was
    // saved.
    expect(await estimates.createEstimate('workorder')).toEqual({});

    // Read only after the save, which is what assigns the id. The queued body, the estimate's
    // copy, the work order and the finished task all bear this one id.
    const id = estimate.temporaryId!;
    const [{ obj }] = await TestBed.inject(RequestQueueService).read();
    expect(obj).toMatchObject({ tmpEstId: id, tmp_client: true, lead_id: 2 });
    expect(await info()).toMatchObject({ offline: true, estimate_id: id, workorder_id: id });
    const copy = await estimates.fetch(id);
    // The line costs 100 and the tax is 13 percent, so the total due is 100 + 13 = 113.
    expect(copy).toMatchObject({ calculation: { totalDue: 113 }, items: [{ name: 'Pruning' }] });
    expect(await TestBed.inject(WorkorderService).fetch(id)).toMatchObject({ no: '2-W' });
    expect(TestBed.inject(LeadService).leadEstimated({ _id: 2 })).toBe(true);
    expect(await tasks.get(8)).toMatchObject({ task_status: 'done', estimate_id: id });
  });

  it('makes a work order without a number for a lead that has none yet', async () => {
    app.online.set(false);
    // Only `lead` is replaced while `leadId` keeps its default, so it is the lead record's
    // temporary id that leaves the number empty, where lead 2 gave `2-W`.
    open({ lead: { _id: 1_700_000_000_002, tags: [] as LeadModel['tags'] } as LeadModel });
    await estimates.createEstimate('workorder');
    const workorder = await TestBed.inject(WorkorderService).fetch(estimate.temporaryId!);
    expect(workorder).toMatchObject({ no: '' });
  });

  it('that waits is opened as it was, also when a sign-out has removed the copies', async () => {
    app.online.set(false);
    await estimates.createEstimate('estimate');
    const id = estimate.temporaryId!;
    // With the cached copy removed, the estimate can be rebuilt only from the save in the queue.
    // Lead and client are stubbed because there is no network to fetch them.
    await TestBed.inject(EstimateCache).remove(id);
    vi.spyOn(TestBed.inject(LeadService), 'fetch').mockResolvedValue({
      ...estimate.lead,
      files: [],
    });
    vi.spyOn(TestBed.inject(ClientService), 'fetch').mockResolvedValue(estimate.client);
    const opened = await estimates.getDraft(1, 2);
    expect(opened).toMatchObject({
      ...{ _id: id, tax: { name: 'HST', value: 13 } },
      items: [{ name: 'Pruning', price: 100, tempId: 5 }],
    });
  });

  it('of an estimate that the server has is opened with its changes then', async () => {
    app.online.set(false);
    open({ _id: 3, officeNotes: 'Gate code 4711' });
    // Gives the line the id of the server's line below, so that the two can be matched.
    estimate.items[0]._id = 9;
    await estimates.createEstimate('estimate');
    await TestBed.inject(EstimateCache).remove(3);
    const lead = { ...estimate.lead, files: [] };
    vi.spyOn(TestBed.inject(LeadService), 'fetch').mockResolvedValue(lead);
    vi.spyOn(TestBed.inject(ClientService), 'fetch').mockResolvedValue(estimate.client);
    app.online.set(true);
    const opening = estimates.getDraft(1, 2, 3);
    const line = { id: 9, service_name: 'Felling', invoice_id: 4, files: [{ full_path: 'a.pdf' }] };
    const data = { estimate_id: 3, estimates_service: [line] };
    await app.answer('/estimates/fetch/3', { status: true, data });
    // The waiting save wins for what the user edited, so the name stays `Pruning` and not
    // `Felling`, while the invoice id and the file come from the server's line.
    expect(await opening).toMatchObject({
      officeNotes: 'Gate code 4711',
      items: [{ name: 'Pruning', invoiceId: 4, files: [{ filepath: 'a.pdf' }] }],
    });
  });

  it('of an estimate that the server has keeps its number, date and status on the device', async () => {
    const before = { _id: 3, no: '2-E', dateCreated: '2026-03-01 09:00:00', statusId: 4 };
    // The opened estimate itself has only an `_id`, so number, date and status can come only from
    // the estimate held in the lead.
    open({ _id: 3, lead: { estimate: before } as WorkingEstimate['lead'] });
    app.online.set(false);
    await estimates.createEstimate('estimate');
    const changed = { ...before, calculation: { totalDue: 113 } };
    expect(await estimates.fetch(3)).toMatchObject(changed);
    // until the save is sent, the server's estimate is an old one
    app.online.set(true);
    await estimates.storeEstimates([before as EstimateModel]);
    // The stored list entry has no calculation, so a total of 113 shows that it did not overwrite
    // the waiting copy.
    expect(await estimates.fetch(3)).toMatchObject(changed);
  });

  it('is no unsaved change while the queue has it, but is one again after a refusal', async () => {
    open({ _id: 3 });
    const changes = TestBed.inject(EstimateChanges);
    // A shallow copy is enough as the starting point, because the test then assigns a new
    // `officeNotes` string and leaves the shared arrays alone.
    changes.begin(estimate, { before: { ...estimate }, isJob: false });
    estimate.officeNotes = 'Gate code 4711';
    const saving = estimates.createEstimate('estimate');
    // Lets the save get as far as its request before the changes are looked up, while the server
    // has not answered yet.
    await settled();
    expect(await changes.find(2, 3, false)).toBeUndefined();
    await app.answer('/estimates/save', { status: false, message: 'No' });
    expect(await saving).toBeUndefined();
    const save = { estimate_office_notes: 'Gate code 4711' };
    expect(await changes.find(2, 3, false)).toMatchObject({ save });
  });

  it('that the server has taken shows without network too, and is changed from there', async () => {
    const tasks = TestBed.inject(TaskCache);
    await tasks.put([{ task_id: 8, task_lead_id: 2, task_status: 'new' }], () => 8);
    const before = { _id: 3, no: '2-E', officeNotes: 'Gate code 12' } as EstimateModel;
    await estimates.storeEstimates([before]);
    open({ _id: 3, officeNotes: 'Gate code 4711' });
    const saving = estimates.createEstimate('estimate');
    await app.answer('/estimates/save', { status: true, data: made });
    await saving;
    app.online.set(false);
    expect(await estimates.fetch(3)).toMatchObject({ no: '2-E', officeNotes: 'Gate code 4711' });
    // The estimate had a server id before this save, so the lead's task stays `new`, unlike in the
    // case above where a new estimate is made offline.
    expect(await tasks.get(8)).toMatchObject({ task_status: 'new' });
  });

  it('as an invoice is listed with its total until the server has made one', async () => {
    open({ _id: 3 });
    app.online.set(false);
    await estimates.createEstimate('invoice');
    const invoices = TestBed.inject(InvoiceService);
    await invoices.load(true);
    // The estimate has server id 3, but the invoice does not exist there yet, so it is listed
    // under the save's temporary id.
    const id = estimate.temporaryId!;
    expect(invoices.invoices()).toMatchObject([{ _id: id, totalForList: 113, totalDue: 113 }]);

    const owner = currentOwner(TestBed.inject(HttpService));
    // Once the temporary invoice id is known to stand for 50001, the next load drops the
    // placeholder, so the invoice isn't listed twice.
    await TestBed.inject(ServerIdsService).learn(owner, [`invoice_${id}`], { invoice_id: 50001 });
    await invoices.load(true);
    expect(invoices.invoices()).toEqual([]);
  });

  it('waits with network too while the device holds one of its files', async () => {
    const files = [{ uuid: 'a', name: 'a.png', storedUrl: 'blob:a', show_client: true }];
    // The argument is evaluated before `open` replaces `estimate`, so the line is copied from the
    // one opened in `beforeEach`.
    open({ items: [{ ...estimate.items[0], files } as ServiceModel] });
    expect(await estimates.createEstimate('estimate')).toEqual({});
  });

  it('leaves nothing for the next screen once the user has opened another estimate', async () => {
    const end = estimates.createEstimate('estimate');
    await settled();
    // Another estimate takes the place of the one being saved. The save still returns its ids, but
    // it keeps `navigation_info` only if its own estimate is open, hence the null.
    open();
    await app.answer('/estimates/save', { status: true, data: made });
    expect([await end, await info()]).toEqual([{ estimateId: 3, leadId: 2 }, null]);
  });
});
