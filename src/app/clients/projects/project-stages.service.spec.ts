/*
 * Tests how work orders and invoices are made from a lead, with network and without. Each test
 * gets its lead and statuses from `start`, calls a method of the service, and checks the boolean
 * it returns along with requests, messages, the queue or the cached project. Where the server has
 * to reply, the call is kept as a promise and awaited after `answer`, as awaiting it sooner would
 * wait for a reply that can't come.
 */
import { TestBed } from '@angular/core/testing';
import { AlertService } from '../../core/alert/alert.service';
import { DataStoreService } from '../../core/data-store.service';
import { startLists } from '../../offline/lists/lists.testing';
import { ProjectCache } from '../../offline/cache/project-cache.service';
import { plan } from '../../offline/replay/order';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { ConfigService } from '../../company/config.service';
import type { LeadModel } from '../../company/models/lead.model';
import type { WorkorderModel } from '../../company/models/workorder.model';
import { ProjectStagesService } from './project-stages.service';
import { ProjectService } from './project.service';

const STATUS = '/workorders/update_status';

/**
 * Without an argument the estimate has no work order, so that an invoice needs one to be made
 * first.
 */
function start(workorder?: Partial<WorkorderModel>) {
  const app = startLists();
  const config = TestBed.inject(ConfigService);
  const status = { declined: false, confirmed: false, default: false, sent: false };
  config.estimateStatuses.set([{ id: 6, name: 'Confirmed', ...status, confirmed: true }]);
  // A new work order gets the default status 2, and 5 is what the requests for an invoice send.
  config.workorderStatuses.set([
    { id: 2, name: 'Confirmed', default: true, confirmed: true, finished: false },
    { id: 5, name: 'Finished', default: false, confirmed: false, finished: true },
  ]);
  // One line with status 2 and no invoice, which is open for invoicing. Tests about other lines
  // replace `items`.
  const items = [{ statusId: 2, crews: [] }];
  const estimate: unknown = { _id: 30001, items, calculation: {}, discount: {}, workorder };
  const lead = { _id: 20001, clientId: 10001, estimate } as LeadModel;
  // Reads the queue anew at each call, so that a test can look at it between steps.
  const waiting = async () => (await TestBed.inject(WaitingWorkService).readAll()).entries;
  return { ...app, lead, waiting, stages: TestBed.inject(ProjectStagesService) };
}

// Local storage outlasts a test, and what one leaves there could change the next.
beforeEach(() => localStorage.clear());

it('invoices a finished work order by finishing it again, once for a double tap', async () => {
  const { stages, lead, answer, server } = start({ _id: 7, statusId: 5 });
  const store = TestBed.inject(DataStoreService);
  await store.setJson('navigation_info', { workorder_id: 7 });
  // Both calls start before either is awaited, so the second meets the first while its request is
  // still open.
  const taps = [stages.createInvoice(lead), stages.createInvoice(lead)];
  expect(await answer(STATUS, { status: true, invoice_id: 50001 })).toMatchObject({
    ...{ workorder_id: 7, workorder_status_id: 5, force: true },
  });
  expect(await Promise.all(taps)).toEqual([true, false]);
  // `answer` has taken the first request, so one sent by the second tap would be found here.
  server.expectNone(({ url }) => url.endsWith(STATUS));
  expect(await store.getJson('navigation_info')).toEqual({ workorder_id: 7, invoice_id: 50001 });
});

it('takes a reply with the status false for a failure, and tells the reason', async () => {
  const { stages, lead, answer, told } = start({ _id: 7, statusId: 2 });
  const made = stages.createInvoice(lead);
  // The request itself succeeds here; it is the `status` in the body that makes it a failure.
  await answer(STATUS, { status: false, message: 'Nine parts' });
  expect([await made, told]).toEqual([false, ['Nine parts']]);
});

it('shows the new work order when the network goes before its invoice is asked for', async () => {
  const { stages, lead, answer, server, online, waiting } = start();
  const projects = TestBed.inject(ProjectService);
  // The project is opened first, because the new work order is later looked for in
  // `ProjectService`.
  const opened = projects.load(20001);
  const estimate = { estimate_id: 30001 };
  await answer('/project/details/20001', {
    status: true,
    data: { lead: { lead_id: 20001 }, estimate },
  });
  await opened;

  const made = stages.createInvoice(lead);
  const confirmed = { lead_id: 20001, estimate: { ...estimate, workorder: { id: 7 } } };
  await answer('/estimates/update_status', { status: true, lead: confirmed });
  // The first request has brought work order 7. The network goes before the second one fails, so
  // that this one is queued.
  online.set(false);
  server.expectOne(({ url }) => url.endsWith(STATUS)).error(new ProgressEvent('error'));
  expect(await made).toBe(true);
  // The work order shows status 5 before the server has heard of it, as the request still waits in
  // the queue.
  expect(projects.workorder()).toMatchObject({ _id: 7, statusId: 5 });
  expect(await waiting()).toMatchObject([{ path: STATUS, body: { workorder_id: 7 } }]);
});

it('invoices nothing when no line is open', async () => {
  const { stages, lead, told } = start({ _id: 7, statusId: 2 });
  // Neither line is open: the first has status 1, and the second has status 2 but an invoice
  // already.
  lead.estimate!.items = [{ statusId: 1 }, { statusId: 2, invoiceId: 1 }] as never;
  expect(await stages.createInvoice(lead)).toBe(false);
  expect(told).toEqual(['a.invoiceCanNotCreatedForDeclined']);
});

it('names the first lines of a long work order that nobody has reported as done', async () => {
  const { stages, lead } = start({ _id: 7, statusId: 2 });
  lead.estimate!.items = Array.from({ length: 90 }, (_, at) => ({
    name: `Oak ${at + 1}`,
  })) as never;
  const asked = vi.spyOn(TestBed.inject(AlertService), 'confirm');
  // The first question is agreed to and the second refused, which ends the call with false.
  asked.mockResolvedValueOnce(true).mockResolvedValueOnce(false);
  expect(await stages.createInvoice(lead)).toBe(false);
  // Twelve names are written out and the rest are counted: 90 - 12 = 78.
  expect(asked.mock.lastCall![0]).toMatch(
    /^\W*Oak 1\W.*Oak 12\W+\(\+78\)\W*\na.changeStatusAllServices$/,
  );
});

it('without network queues an invoice for a work order, and nothing without one', async () => {
  const { stages, lead, online, told, waiting } = start();
  online.set(false);
  expect(await stages.createInvoice(lead)).toBe(false);
  expect([told, await waiting()]).toEqual([['a.youOffline'], []]);

  // The same lead now has a work order, which gives the queued request an id to name.
  lead.estimate!.workorder = { _id: 7, statusId: 2 } as WorkorderModel;
  expect(await stages.createInvoice(lead)).toBe(true);
  expect(await waiting()).toMatchObject([{ path: STATUS, body: { workorder_status_id: 5 } }]);
});

it('confirms an estimate without network, with a work order that stands in for the server’s', async () => {
  const { stages, lead, online, waiting } = start();
  online.set(false);
  expect(await stages.createWorkorder(lead)).toBe(true);
  const project = (await TestBed.inject(ProjectCache).get(20001))!;
  // These are the confirmed status of estimates and the default one of work orders, both set in
  // `start`.
  expect(project).toMatchObject({ estimate: { statusId: 6 }, workorder: { statusId: 2 } });

  // the work order can be finished at once: that waits for its making
  lead.estimate!.workorder = project.workorder;
  expect(await stages.createInvoice(lead)).toBe(true);
  const [making, finishing] = plan({ entries: await waiting(), ids: {} });
  expect(making.entry.body).toMatchObject({ estimate_id: 30001, status_id: 6 });
  // The finishing names the id that the device gave the work order, so it can't be sent before the
  // making has been answered.
  expect(finishing.entry.body).toMatchObject({ workorder_id: project.workorder!._id });
  expect(finishing.waitsFor).toEqual([making.entry]);

  // neither is asked for twice, also from a list that doesn't know of it yet
  expect(await stages.createInvoice(lead)).toBe(false);
  lead.estimate!.workorder = undefined;
  // Unlike the repeated invoice this returns true, yet the queue keeps its two entries and the
  // cached work order its id.
  expect(await stages.createWorkorder(lead)).toBe(true);
  expect(await waiting()).toHaveLength(2);
  expect((await TestBed.inject(ProjectCache).get(20001))!.workorder!._id).toBe(
    project.workorder!._id,
  );
});
