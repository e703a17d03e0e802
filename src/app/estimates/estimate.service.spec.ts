/*
 * Runs EstimateService against a device store and scripted server answers, to pin down which
 * version of an estimate is shown while its save waits, after it was sent, and once the server's
 * record has been read. Each test empties localStorage and calls startLists, then lays down the
 * state it needs: cached copies, queued requests, or pairs of temporary and server ids. A fetch
 * that reaches the server stays pending until `answer` serves its path, so such a fetch is started
 * first, answered next and awaited last.
 */
import { TestBed } from '@angular/core/testing';
import { CoreService } from '../core/core.service';
import { startLists } from '../offline/lists/lists.testing';
import { LINE_STATUS } from '../offline/queue/temporary-ids';
import { WaitingWorkService } from '../offline/queue/waiting-work.service';
import { SyncService } from '../offline/sync.service';
import type { EstimateModel } from '../company/models/estimate.model';
import type { LeadModel } from '../company/models/lead.model';
import { client, estimate, lead } from '../company/models/records.testing';
import { UxService } from '../company/ux.service';
import { SavedEstimates } from './drafts/saved-estimates.service';
import { EstimateService } from './estimate.service';
import { EstimateCache } from './list/estimate-cache.service';
import type { StoredEstimate } from './working-estimate.model';

it("caches an estimate that was made without network once, until the device has the server's", async () => {
  localStorage.clear();
  const { answer, online } = startLists();
  const [made, id] = [Date.now(), estimate.estimate_id];
  const estimates = TestBed.inject(EstimateService);
  // One less than `made`, so that the lead and the estimate have different temporary ids.
  const madeLead = made - 1;
  const cached = async (): Promise<StoredEstimate[]> => TestBed.inject(EstimateCache).all();
  await estimates.storeEstimates([{ _id: made, lead: { _id: madeLead } } as EstimateModel]);
  expect(await cached()).toMatchObject([{ _id: made }]);
  // Written by hand as if the queue had just sent both records: each name holds the kind and the
  // temporary id, and `id` is the one from the server.
  localStorage['quorvin_temporary_ids'] = JSON.stringify([
    { name: `lead_${madeLead}`, id: lead.lead_id },
    { name: `estimate_${made}`, id },
  ]);

  TestBed.inject(CoreService).emit('sync', true);
  // A failed read must not cost the device its copy. The copy moves to the server's id, and
  // `temporaryId` stays on it as the mark that the server's version is still to be read.
  await answer(`/estimates/fetch/${id}`, {}, 502);
  expect(await cached()).toMatchObject([{ _id: id, temporaryId: made }]);
  // The lead inside the copy has to change its id too: it was stored under `madeLead` and is now
  // looked up by the server's id.
  expect((await TestBed.inject(EstimateCache).ofLead(lead.lead_id))?._id).toBe(id);
  online.set(false);
  // A screen may still hold the temporary id, so `fetch` has to translate it, here without
  // network.
  expect(await estimates.fetch(made)).toMatchObject({ _id: id });
  online.set(true);

  TestBed.inject(CoreService).emit('sync', true);
  await answer(`/estimates/fetch/${id}`, { status: true, data: { ...estimate, lead } });
  // `fetch` doesn't wait for the estimate to be stored, so the test has to poll until the mark is
  // gone.
  await vi.waitFor(async () => expect((await cached())[0].temporaryId).toBeUndefined());
  expect(await cached()).toMatchObject([{ _id: id }]);
});

it('knows the estimate of a lead that was sent after a sign-out had removed its copy', async () => {
  localStorage.clear();
  startLists();
  const [made, id] = [Date.now(), estimate.estimate_id];
  localStorage['quorvin_temporary_ids'] = JSON.stringify([
    { name: `lead_${made}`, id: lead.lead_id },
    { name: `estimate_${made}`, id, lead: lead.lead_id },
  ]);
  const copies = TestBed.inject(EstimateCache);
  // No copy is cached here. The temporary lead id leads to the server's lead id, and the `lead`
  // noted with the estimate's pair leads from there to the estimate.
  expect(await copies.idForLead(made)).toBe(id);
  expect(await copies.idForLead(lead.lead_id + 1)).toBeUndefined();
});

it('shows an estimate as it was saved last, also when that save was made while the first was on its way', async () => {
  localStorage.clear();
  const { online } = startLists();
  const [made, id] = [Date.now(), estimate.estimate_id];
  const saved: StoredEstimate = { ...({ _id: made } as EstimateModel), temporaryId: made };
  // Two copies of one estimate, under the server's id and under the temporary one. Only the older
  // has a `no`, so an undefined `no` proves that the later save is shown.
  const older: StoredEstimate = { ...saved, _id: id, no: 'older' };
  for (const copy of [older, saved])
    await TestBed.inject(EstimateCache).put([copy], ({ _id }) => _id);
  await TestBed.inject(SyncService).storeRequestOffline('/estimates/save', 'post', {
    tmpEstId: made,
    lead_id: lead.lead_id,
  });
  localStorage['quorvin_temporary_ids'] = JSON.stringify([{ name: `estimate_${made}`, id }]);
  // No answer is served in either round: with network too, the waiting save has to make `fetch`
  // return the device's copy before it asks the server.
  for (const isOnline of [true, false]) {
    online.set(isOnline);
    for (const name of [id, made]) {
      const shown = await TestBed.inject(EstimateService).fetch(name);
      expect(shown).toMatchObject({ _id: id, temporaryId: made });
      expect(shown?.no).toBeUndefined();
    }
  }
  // one of the two is left
  const kept: StoredEstimate[] = await TestBed.inject(EstimateCache).all();
  expect(kept).toMatchObject([{ _id: id, temporaryId: made }]);
  expect(kept[0].no).toBeUndefined();
});

it.each([
  ['a sign-out has removed its copy', false],
  ['the app was killed during it', true],
])('shows a save that waits also after %s', async (_, hasOlder) => {
  localStorage.clear();
  const { answer, online } = startLists();
  const [made, id] = [Date.now(), estimate.estimate_id];
  const [line] = estimate.estimates_service;
  // A line without an id is new. Its price of 100 is easy to recognise in the total.
  const added = { ...line, id: undefined, service_price: 100 };
  await TestBed.inject(SyncService).storeRequestOffline('/estimates/save', 'post', {
    tmpEstId: made,
    client_id: lead.client_id,
    lead_id: lead.lead_id,
    estimates_service: [line, added],
  });
  localStorage['quorvin_temporary_ids'] = JSON.stringify([{ name: `estimate_${made}`, id }]);
  const data = { ...estimate, lead, client };
  if (hasOlder) {
    // This copy is built from the server's record, so it lacks the added line; `fetch` must lay
    // the waiting save over it.
    const older = TestBed.inject(UxService).getFormattedEstimate(data as never)!;
    await TestBed.inject(EstimateCache).put([older], ({ _id }) => _id);
    online.set(false);
  }
  // Not awaited yet, because the answers below can only be served while it runs.
  const shown = TestBed.inject(EstimateService).fetch(id);
  if (!hasOlder) {
    // In this case the estimate is requested twice before the items are, and each request needs
    // its own answer.
    await answer(`/estimates/fetch/${id}`, { status: true, data });
    await answer(`/estimates/fetch/${id}`, { status: true, data });
    await answer('/estimates/items', { status: true, data: [] });
  }
  const { items, calculation } = (await shown)!;
  expect(items).toHaveLength(2);
  // The lines of the waiting save count in place of the record's own: the first line's price plus
  // 100, without the record's second line.
  expect(calculation.totalClearServices).toBe(Number(line.service_price) + 100);
});

it('shows and adds up the status that the user has chosen for a line also while it waits', async () => {
  localStorage.clear();
  const { answer } = startLists();
  const id = estimate.estimate_id;
  const [line, other] = estimate.estimates_service;
  // The queued body holds strings, while the estimate that is shown must have the number 1 as its
  // status.
  const doc = { estimates_services_id: String(line.id), estimates_services_status_id: '1' };
  const work = TestBed.inject(WaitingWorkService);
  const queued = [{ item: { url: LINE_STATUS, doc }, note: {} }];
  const shown = async () => {
    const found = TestBed.inject(EstimateService).fetch(id);
    await answer(`/estimates/fetch/${id}`, { status: true, data: { ...estimate, lead, client } });
    const { items = [], calculation } = (await found)!;
    return [items[0].statusId, calculation.totalClearServices];
  };
  await work.edit('post_requests', () => queued);
  // A line in status 1 drops out of the total, which leaves the price of the other line.
  expect(await shown()).toEqual([1, Number(other.service_price)]);
  // in the editor, it mustn't pass for a colleague's once the server has it
  const opened = TestBed.inject(SavedEstimates).read(id, 10001, 20001, {} as LeadModel);
  await answer(`/estimates/fetch/${id}`, { status: true, data: { ...estimate, lead, client } });
  const { saved, seen } = await opened;
  expect([saved.items![0].statusId, seen]).toEqual([1, undefined]);
  // A refused change no longer counts as waiting, so the status from the server's record shows
  // again.
  await work.edit('post_requests', () => [{ ...queued[0], note: { refusal: 'Invoiced' } }]);
  expect((await shown())[0]).toBe(line.service_status);
});
