/*
 * Checks how the open project is put together from the server's answers, the copies on the device,
 * the requests that wait and the changes made meanwhile. Most tests start a load without awaiting
 * it, answer its request by the address, and await the load only then, as it can't settle before
 * its answer. What is expected is read from the signals of `ProjectService`, and from the cached
 * copy where the device must agree with the screen. All ids follow from that of the lead, so a
 * test can name an estimate or invoice without looking it up.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { EstimateCache } from '../../estimates/list/estimate-cache.service';
import { LeadService } from '../../leads/lead.service';
import type { ChangeOutcome } from '../../offline/changes.service';
import { settled, startLists } from '../../offline/lists/lists.testing';
import { ProjectCache } from '../../offline/cache/project-cache.service';
import { ReplayService } from '../../offline/replay/replay.service';
import { RequestQueueService } from '../../offline/queue/request-queue.service';
import { SyncService } from '../../offline/sync.service';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import type { EstimateModel } from '../../company/models/estimate.model';
import type { InvoiceModel } from '../../company/models/invoice.model';
import type { LeadModel } from '../../company/models/lead.model';
import { InvoiceCache } from '../invoices/invoice-cache.service';
import { ProjectService } from './project.service';

beforeEach(() => localStorage.clear());

const details = (id: number) => `/project/details/${id}`;
/**
 * The ids are derived: lead 20001 has the estimate 30001 and the invoices 40001 and 40002. There
 * is no work order. `lead_call` is read as `isCallClient`, so 1 is the server's old value wherever
 * a test changes it. `lead` overrides fields of the lead.
 */
const reply = (id: number, lead: object = {}) => ({
  status: true,
  data: {
    client: { client_id: 10001, client_name: 'Ada' },
    lead: { lead_id: id, lead_call: 1, ...lead },
    estimate: { estimate_id: id + 10_000, invoices: [{ id: id + 20_000 }, { id: id + 20_001 }] },
  },
});

function start() {
  const app = startLists();
  const projects = TestBed.inject(ProjectService);
  return { ...app, projects, copies: TestBed.inject(ProjectCache) };
}

it('shows the project that was asked for last, and never another', async () => {
  const { projects, answer, told, copies, server } = start();
  // Both loads are under way at once, and the later one is answered first. The second call has
  // replaced the mark of the current load, so the answer for 20001 finds that it is no longer
  // wanted. Its project isn't the open one either, hence false and not the result of the second
  // load.
  const first = projects.load(20001);
  const second = projects.load(20002);
  await answer(details(20002), reply(20002));
  expect(await second).toBe(true);
  await answer(details(20001), reply(20001));
  expect(await first).toBe(false);
  expect(projects.lead()?._id).toBe(20002);

  // the app loads an open project again when the network is there
  const [asked, again] = [projects.load(20003), projects.load()];
  // The first call sets the project's id before it waits for anything, so the second, without an
  // id, asks for 20003 too. The earlier load is outdated, but returns the promise of the later
  // one, as both are for the same project: hence true twice.
  await settled();
  const isIt = ({ url }: { url: string }) => url.endsWith(details(20003));
  // Answers as many requests as there are, so the test doesn't depend on whether the two loads
  // share one.
  for (const request of server.match(isIt)) request.flush(reply(20003));
  expect([await asked, await again]).toEqual([true, true]);

  const unknown = projects.load(29999);
  // Another id clears the old project at once, but it counts as missing only after the answer: a
  // screen can tell loading from failure by this.
  expect([projects.project(), projects.isMissing()]).toEqual([undefined, false]);
  await answer(details(29999), { status: false, message: 'No such project' });
  expect([await unknown, projects.project(), projects.isMissing()]).toEqual([
    false,
    undefined,
    true,
  ]);
  expect(told).toEqual(['No such project']);
  // what came too late is cached all the same
  expect((await copies.get(20001))?.lead._id).toBe(20001);
});

it('keeps a change that was made while the project was loaded anew, here and on the device', async () => {
  const { projects, answer, copies } = start();
  const loaded = projects.load(20001);
  await answer(details(20001), reply(20001));
  await loaded;

  const again = projects.load();
  // The load that is under way notes each change and applies it to its answer, which still has
  // `lead_call` 1. Without that the old value would come back.
  projects.change('lead', 20001, { isCallClient: 2 });
  projects.change('invoice', 40002, { no: '40002-I' });
  // This is the lead of another project. The change compares ids, so it must leave lead 20001 at 2
  // and not set it to 0.
  projects.change('lead', 20002, { isCallClient: 0 });
  // as the dialog of referrals does
  const changed = TestBed.inject(LeadService).update({ _id: 20001, refferedBy: 4 });
  // The lead service announces the patch itself, and the project takes it over from there. It must
  // therefore outlast the reload just like a direct change.
  await answer('/leads/update_lead', { status: true });
  await changed;
  await answer(details(20001), reply(20001));
  await again;
  expect(projects.lead()).toMatchObject({ isCallClient: 2, refferedBy: 4 });
  expect(projects.invoices().map(({ no }) => no)).toEqual([undefined, '40002-I']);
  projects.change('lead', 20001, { isCallClient: 0 });
  // The cache is written without being awaited, so the test has to wait until the value arrives.
  await vi.waitFor(async () => expect((await copies.get(20001))?.lead.isCallClient).toBe(0));
});

it('keeps a change on the device whose reload has no answer, although an older answer comes late', async () => {
  const { projects, answer, copies, server } = start();
  const loaded = projects.load(20001);
  await answer(details(20001), reply(20001));
  await loaded;
  void projects.load();
  await settled();
  // The change falls between two loads. The older one notes it, the newer one began after it and
  // doesn't. When the newer one fails, the cached copy is shown, so the late older answer must not
  // have written the value 1 there.
  projects.change('lead', 20001, { isCallClient: 2 });
  const reloaded = projects.load();
  await settled();
  const [older, newer] = server.match(({ url }) => url.endsWith(details(20001)));
  older.flush(reply(20001));
  await settled();
  // An error event stands for a lost connection: there is no answer at all, unlike a refusal by
  // the server.
  newer.error(new ProgressEvent('error'));
  await reloaded;
  expect(projects.lead()?.isCallClient).toBe(2);
  expect((await copies.get(20001))?.lead.isCallClient).toBe(2);
});

it('shows a change that is on its way through a load, and keeps it once it is taken, wherever the user is', async () => {
  const { projects, answer, copies } = start();
  const open = async (id: number) => {
    const loaded = projects.load(id);
    await answer(details(id), reply(id));
    await loaded;
  };
  for (const outcome of ['failed', 'taken'] as const) {
    await open(20001);
    // Holds the resolver of the promise, so that the test decides when the server's word on the
    // change comes.
    let end = (_: ChangeOutcome): void => undefined;
    const word = new Promise<ChangeOutcome>((resolve) => (end = resolve));
    const saved = projects.save('lead', projects.lead()!, { isCallClient: 2 }, () => word);
    await open(20001);
    // The reload has brought 1, but changes that are being sent are laid over the loaded project,
    // so 2 is shown.
    expect([projects.lead()?.isCallClient, projects.isSaving('lead')]).toEqual([2, true]);
    await open(20002);
    expect([projects.lead()?.isCallClient, projects.isSaving('lead')]).toEqual([1, false]);
    // By now project 20002 is open, so only the copy of 20001 can show the result: a refusal puts
    // back the value from before the change, 1, and a taken change leaves 2.
    end(outcome);
    await saved;
    const isCallClient = outcome === 'taken' ? 2 : 1;
    await vi.waitFor(async () =>
      expect((await copies.get(20001))?.lead).toMatchObject({ isCallClient }),
    );
  }
});

it('leaves the tab of a record that has been deleted, but says when an address names one that isn’t there', async () => {
  const { projects, answer } = start();
  const open = async (invoices: object[], isMade = true) => {
    const loaded = projects.load(20001);
    const { data, ...rest } = reply(20001);
    const estimate = isMade ? { ...data.estimate, invoices } : null;
    await answer(details(20001), { ...rest, data: { ...data, estimate } });
    await loaded;
    return projects.tab();
  };
  // Changing the tab stays within the project only if the address is that of its screen; elsewhere
  // it would open the project by navigating.
  vi.spyOn(TestBed.inject(Router), 'url', 'get').mockReturnValue('/estimator/client/project');
  projects.tab.set('invoice');
  projects.invoiceId.set(40001);
  // Each load removes what the current tab shows, and the tab moves to the nearest earlier stage
  // that has a record. Without 40001 the list still has 40002; without invoices, and with no work
  // order, the estimate is next; without that, the lead remains.
  const tabs = [await open([{ id: 40001 }, { id: 40002 }]), await open([{ id: 40002 }])];
  tabs.push(await open([]), await open([], false));
  expect(tabs).toEqual(['invoice', 'invoices', 'estimate', 'lead']);
  // This project never had a work order. The tab moves only if its record was there before the
  // load, so here it stays, and the screen can say that there is none.
  projects.tab.set('workorder');
  expect(await open([])).toBe('workorder');
});

it.each<[string, { estimate_id?: number; estimates_service?: object[] }, boolean?]>([
  ['as it was saved last, also while that save waits', { estimate_id: 30001 }],
  ['when its first save has got no answer', { estimates_service: [{ tempId: 5 }] }],
  ['of a colleague as it is', { estimates_service: [{ tempId: 6 }] }, false],
])('shows the estimate %s', async (_, save, isOwn = true) => {
  const { projects, answer } = start();
  const tmpEstId = 1_798_344_622_235;
  // The device keeps its copy under the server's id if the save names one, otherwise under the
  // temporary id.
  const _id = save.estimate_id ?? tmpEstId;
  const estimate = { _id, temporaryId: tmpEstId, officeNotes: 'Gate code 4711' };
  await TestBed.inject(EstimateCache).put([estimate as never], ({ _id }) => _id);
  const queued = { ...save, tmpEstId, lead_id: 20001 };
  const note = { mark: 'first', isTried: true };
  await TestBed.inject(RequestQueueService)
    .storeForTry('/estimates/save', queued, note)
    .then((end) => end());
  const loaded = projects.load(20001);
  const { data, ...rest } = reply(20001);
  // The line's `tempId` tells whose estimate this is. A queued line with 5 matches, so the server
  // has that save although its answer was lost, and the device's copy is shown. With 6 it belongs
  // to somebody else, and the office notes of the copy must not appear.
  const saved = { ...data.estimate, estimates_service: [{ id: 1, tempId: 5 }] };
  await answer(details(20001), { ...rest, data: { ...data, estimate: saved } });
  await loaded;
  const { _id: id, officeNotes } = projects.project()!.estimate!;
  // The id is the server's in each case, even where the copy was stored under the temporary one.
  expect([id, officeNotes === 'Gate code 4711']).toEqual([30001, isOwn]);
  expect(projects.invoices()).toHaveLength(2);
});

it('with a refused estimate follows what colleagues change, and leaves its tab when it is given up', async () => {
  const { projects, answer } = start();
  const tmpEstId = 1_798_344_622_235;
  const estimate = { _id: tmpEstId, lead: { _id: 20001 } } as EstimateModel;
  await TestBed.inject(EstimateCache).put([estimate], ({ _id }) => _id);
  const note = { mark: 'first', refusal: 'Too long' };
  await TestBed.inject(RequestQueueService)
    .storeForTry('/estimates/save', { tmpEstId, lead_id: 20001 }, note)
    .then((end) => end());
  const { data, ...rest } = reply(20001, { lead_call: 2 });
  // The server doesn't know the refused estimate, so its answers have none: the one on the screen
  // comes from the device.
  const answerNow = (lead: object) =>
    answer(details(20001), { ...rest, data: { ...data, lead, estimate: null } });
  const loaded = projects.load(20001);
  await answerNow({ ...data.lead, lead_call: 1 });
  await loaded;
  expect([projects.estimate()?._id, projects.canAsk()]).toEqual([tmpEstId, false]);

  // Coming back to the window loads the project in the background. The lead must follow the
  // server, from 1 to 2, while the refused estimate stays.
  window.dispatchEvent(new Event('focus'));
  await answerNow(data.lead);
  expect([projects.lead()?.isCallClient, projects.estimate()?._id]).toEqual([2, tmpEstId]);

  // the user gives it up in the list of what waits
  vi.spyOn(TestBed.inject(Router), 'url', 'get').mockReturnValue('/estimator/client/project');
  projects.tab.set('estimate');
  const replay = TestBed.inject(ReplayService);
  // The list of refused requests is filled asynchronously, and there is nothing to discard before
  // that.
  await vi.waitFor(() => expect(replay.refused()).toHaveLength(1));
  void replay.discard(replay.refused()[0]);
  await answerNow(data.lead);
  await vi.waitFor(() => expect(projects.tab()).toBe('lead'));
});

it.each([
  ['the server answered', false],
  ['the answer was read', true],
])('asks once more when the estimate was saved while %s', async (_, isLate) => {
  const { projects, answer, server } = start();
  const save = { estimate_id: 30001, tmpEstId: 9, lead_id: 20001 };
  await TestBed.inject(SyncService).storeRequestOffline('/estimates/save', 'post', save);
  // Takes the save out of the queue, as happens when it has been sent.
  const leave = () => TestBed.inject(WaitingWorkService).remove('requests', () => true);
  const loaded = projects.load(20001);
  await settled();
  // Takes the first request out of the test server's list, so that the later `answer` meets the
  // second one.
  const [older] = server.match((request) => request.url.endsWith(details(20001)));
  if (isLate)
    vi.spyOn(TestBed.inject(LeadService), 'withWaiting').mockImplementationOnce(async (leads) => {
      // Only the first call is replaced: the save leaves the queue while the answer is being
      // worked on. The second round runs with the real method.
      await leave();
      return leads;
    });
  else await leave();
  older.flush(reply(20001));
  const { data, ...rest } = reply(20001);
  const estimate = { ...data.estimate, estimate_office_notes: 'New' };
  await answer(details(20001), { ...rest, data: { ...data, estimate } });
  await loaded;
  // The first answer has no office notes, so "New" can only come from the second.
  expect(projects.project()?.estimate?.officeNotes).toBe('New');
});

it('shows the queued save of an estimate that the device has no copy of, also if the estimate cannot be read again', async () => {
  const { projects, answer } = start();
  const lines = [{ id: 1, service_name: 'Pruning', service_status: 1 }];
  const save = { estimate_id: 30001, tmpEstId: 9, client_id: 10001, lead_id: 20001 };
  await TestBed.inject(SyncService).storeRequestOffline('/estimates/save', 'post', {
    ...save,
    estimates_service: lines,
  });
  const loaded = projects.load(20001);
  const { data, ...rest } = reply(20001);
  // The server still has status 0 for the line, the queued save has 1. As reading the estimate
  // again fails with 502, the 1 can come only from the queue.
  const estimates_service = [{ ...lines[0], service_status: 0 }];
  const estimate = { ...data.estimate, estimates_service };
  await answer(details(20001), { ...rest, data: { ...data, estimate } });
  await answer('/estimates/fetch/30001', {}, 502);
  await answer('/estimates/items', { status: true, data: {} });
  await loaded;
  expect(projects.estimate()?.items).toMatchObject([{ _id: 1, statusId: 1 }]);
});

it('without network shows the copy, or else what the device knows of the lead', async () => {
  const { projects, answer, online } = start();
  const loaded = projects.load(20001);
  await answer(details(20001), reply(20001));
  await loaded;
  // Clears the screen, so that what is shown next must come from the device.
  projects.close();

  online.set(false);
  expect(await projects.load(20001)).toBe(true);
  expect(projects.invoices()).toHaveLength(2);
  expect(await projects.loadRecord('lead', 20001)).toBe(true);
  expect(projects.invoices()).toHaveLength(2);
  // for the editor of its estimate
  expect(await TestBed.inject(LeadService).fetch(20001)).toMatchObject({ client: { name: 'Ada' } });

  // Only the lead is stored, not a project. The lead is then the whole project, until an estimate
  // that names it is put into the cache below.
  await TestBed.inject(LeadService).storeLeads([{ _id: 20005, files: [] } as unknown as LeadModel]);
  expect(await projects.load(20005)).toBe(true);
  expect([projects.lead()?._id, projects.estimate()]).toEqual([20005, undefined]);
  const files = ['lead', 'estimate'].map((entityType) => ({ projectFileData: { entityType } }));
  const saved = { _id: 1e12, lead: { _id: 20005 }, client: { name: 'Ada' }, files };
  await TestBed.inject(EstimateCache).put([saved as EstimateModel], ({ _id }) => _id);
  expect(await projects.load(20005)).toBe(true);
  expect([projects.estimate()?._id, projects.client()?.name]).toEqual([1e12, 'Ada']);
  // The estimate's copy also carries a file of the lead. It is left out, as the lead's files come
  // from the lead, which has none here.
  expect(projects.files()).toEqual([files[1]]);
  const estimate = { _id: 30005, lead: { _id: 20005 }, files: [{ id: 7, filepath: 'a.pdf' }] };
  await TestBed.inject(EstimateCache).put([estimate as unknown as EstimateModel], ({ _id }) => _id);
  expect(await projects.loadRecord('estimate', 30005)).toBe(true);
  // The stored file doesn't say which record it belongs to, so that is added from the estimate.
  expect(projects.files()[0].projectFileData).toEqual({ entityType: 'estimate', entityId: 30005 });
  expect(await projects.load(20006)).toBe(false);
  expect([projects.project(), projects.isMissing()]).toEqual([undefined, true]);
});

it('after a fault of the server shows the copy, until the server says that the project is gone', async () => {
  const { projects, answer } = start();
  const loaded = projects.load(20001);
  await answer(details(20001), reply(20001));
  await loaded;
  projects.close();

  const copied = projects.load(20001);
  await answer(details(20001), {}, 500);
  expect(await copied).toBe(true);
  // The 500 left the copy on the screen. This answer says for certain that the project is gone, so
  // the copy is removed, and trying again isn't offered.
  dispatchEvent(new Event('focus'));
  await answer(details(20001), { status: false, message: 'No such project' }, 404);
  expect([projects.project(), projects.isMissing(), projects.mayRetry()]).toEqual([
    undefined,
    true,
    false,
  ]);
});

it('shows an invoice alone from its project, and keeps it when that can’t be had', async () => {
  const { projects, answer } = start();
  const record = { id: 40002, lead: { lead_id: 20001 }, estimate: { estimate_id: 30001 } };
  const alone = projects.loadRecord('invoice', 40002);
  // Only the invoice tells which project it belongs to, so it is fetched first and the project,
  // 20001, after it.
  await answer('/invoices/fetch/40002', { status: true, data: record });
  await answer(details(20001), reply(20001));
  expect(await alone).toBe(true);
  expect([projects.invoice()?._id, projects.invoices().length]).toEqual([40002, 2]);

  // A load without an id repeats the way of the single record, with both requests. When the
  // project is refused, the invoice alone makes up the project: one invoice instead of two, and
  // still a success.
  const again = projects.load();
  await answer('/invoices/fetch/40002', { status: true, data: record });
  await answer(details(20001), { status: false });
  expect(await again).toBe(true);
  expect([projects.invoice()?._id, projects.invoices().length]).toEqual([40002, 1]);
});

it('shows what was made without network in its project, until the server has it', async () => {
  const { projects, answer, online } = start();
  const loaded = projects.load(20001);
  await answer(details(20001), reply(20001));
  await loaded;

  online.set(false);
  const waiting = { _id: 1_798_344_622_235, lead: { _id: 20001 } } as InvoiceModel;
  await TestBed.inject(InvoiceCache).put([waiting], ({ _id }) => _id);
  await projects.load();
  // The waiting invoice is found by its lead's id and comes after those of the cached project.
  expect(projects.invoices().map(({ _id }) => _id)).toEqual([40001, 40002, waiting._id]);
  // what the server says goes first
  online.set(true);
  const again = projects.load();
  await answer(details(20001), reply(20001));
  await again;
  // The test hasn't taken the waiting invoice out of its cache, yet with an answer only the
  // server's two are shown.
  expect(projects.invoices()).toHaveLength(2);
});
