/*
 * Tests the work-order service together with its filter rules, against a server whose answers the
 * tests give by hand. Two tables cover the filters, once as a request body and once as a check on
 * the device. The other tests load, store and change work orders, then often switch the network
 * off to see what the device has kept. A call that needs an answer is therefore started without
 * awaiting it, answered, and only then awaited.
 */
import { TestBed } from '@angular/core/testing';
import { idsOf, startLists } from '../offline/lists/lists.testing';
import { FiltersService } from '../company/filters/filters.service';
import type { WorkorderModel } from '../company/models/workorder.model';
import { signedIn } from '../signin/session.testing';
import { newUser, OWN_RECORDS } from '../signin/user.model';
import { UserService } from '../signin/user.service';
import { WorkorderFilters, workorderListBody, workorderPasses } from './workorder-filters';
import { WorkorderService } from './workorder.service';

// The first row shows filters that add nothing to the body. In the second, `status_ids` wins over
// `statusIds` and the single status 0 is still appended, giving [1, 0]; the search for the map
// prefers `statusIds` instead.
it.each<[WorkorderFilters, object]>([
  [{ isScheduled: false, totalFrom: 0, tagNames: ['VIP'], priority: 'Regular' }, {}],
  [{ status_ids: [1], statusIds: [2], statusId: 0 }, { status_ids: [1, 0] }],
  [
    { statusIds: [2], isScheduled: true },
    { status_ids: [2], filter_schedules: [1] },
  ],
  [{ estimatorsId: [null, 7] }, { filter_estimator: [9999, 7] }],
])('sends the work-order filters %j as %j', (filters, body) => {
  expect(workorderListBody(filters)).toEqual(body);
});

// Services and bundles must each find a line: service 1 is there but bundle 5 is not, so that row
// fails, while one match among services [1, 5] is enough. The search text 'elm' occurs nowhere in
// the work order and yet it passes, so the text is not judged here.
it.each<[WorkorderFilters, boolean]>([
  [{ dateFrom: '2026-03-05', dateTo: '2026-03-05' }, true],
  [{ dateFrom: '2026-03-06', dateTo: '2026-03-07' }, false],
  [{ estimatorsId: [7] }, true],
  [{ estimatorsId: [8, null] }, false],
  [{ servicesId: [1, 5], productsId: [2] }, true],
  [{ servicesId: [1], bundlesId: [5] }, false],
  [{ status_ids: [3] }, false],
  [{ tagsId: [4], search: 'elm' }, true],
])('without network, a work order passes %j: %s', (filters, passes) => {
  // Created in the last second of the day, so the first row proves that `dateTo` includes its
  // whole day. The estimator has a name but no id, which leaves only the name to match by.
  const workorder = {
    dateCreated: '2026-03-05 23:59:59',
    statusId: 2,
    estimator: { fullName: 'Mary Jo' },
    estimate: { items: [{ serviceId: 1 }, { serviceId: 2 }] },
    lead: { tags: [{ id: 4 }] },
  } as WorkorderModel;
  // The work order's estimator name is the beginning of the first full name but not of the second,
  // so only id 7 matches.
  const estimators = [
    { id: 7, name: 'Mary Jo Hall' },
    { id: 8, name: 'Mary Hall' },
  ];
  expect(workorderPasses(workorder, filters, estimators)).toBe(passes);
});

it('keeps the newest version of the work orders that were listed last', async () => {
  // Storage outlives a test, so what an earlier one cached has to go first.
  localStorage.clear();
  const { answer, online } = startLists();
  const workorders = TestBed.inject(WorkorderService);
  // Ids run from 150 down to 1: place 0 gives 150 and place 149 gives 1.
  const listed = Array.from({ length: 150 }, (_, place) => ({ _id: 150 - place, statusId: 1 }));
  await workorders.storeWorkorders(listed as WorkorderModel[]);
  // Not awaited, because it can't finish before the next line answers its request.
  void workorders.load(true);
  // One work order is new and one is a newer version of a cached one, with status 5 instead of 1.
  await answer('/workorders/get/1', { data: [{ id: 151 }, { id: 2, wo_status_id: 5 }] });

  online.set(false);
  await workorders.load(true);
  // 151 - n for n from 0 to 149 gives 151 down to 2: there are still 150, and the new one has
  // pushed out 1.
  expect(idsOf(workorders.workorders())).toEqual(Array.from({ length: 150 }, (_, n) => 151 - n));
  expect((await workorders.fetch(2))?.statusId).toBe(5);
  // The one pushed out must also leave the storage, not just the list.
  expect(localStorage.getItem('quorvin_workorder_1')).toBeNull();
});

it('lists only their own work orders for who sees no others, whatever filters are saved', async () => {
  localStorage.clear();
  // An estimator who may see only their own records; the id 7 must come back in both requests
  // below.
  const user = { ...newUser(), id: 7, isEstimator: true, permissions: { CL: OWN_RECORDS } };
  const { answer } = startLists(signedIn(undefined, user));
  // The user has to be restored before the service asks for anything, as the requests depend on
  // who is signed in.
  await TestBed.inject(UserService).restored;
  const workorders = TestBed.inject(WorkorderService);
  // The saved filter names no estimators, which must not widen the list to everybody's work
  // orders.
  const filters = { estimatorsId: [], status_ids: [2] };
  TestBed.inject(FiltersService).apply({ list: 'workorder', filters, reloads: true });
  const data = { data: [{ id: 1 }] };
  const own = { filter_estimator: [7] };
  // No load is called here: applying the filters with `reloads` brings about this request.
  expect(await answer('/workorders/get/1', data)).toEqual({ status_ids: [2], ...own });
  // A search leaves out the saved status, but the restriction to the user's own work orders stays.
  void workorders.newPager().start('elm');
  expect(await answer('/workorders/get/1', data)).toEqual({ search_input: 'elm', ...own });
});

it('has saved notes on the device too, and says so when they are not saved', async () => {
  localStorage.clear();
  const { answer, online } = startLists();
  const workorders = TestBed.inject(WorkorderService);
  await workorders.storeWorkorders([{ _id: 7, officeNotes: 'Call first' } as WorkorderModel]);
  // Both replies have status true; only the message tells them apart, and the second one must
  // count as a failure.
  for (const [crewNotes, message, outcome] of [
    ['Mind the dog', 'Saved successfully', { crewNotes: 'Mind the dog' }],
    ['No dog', 'Nothing was saved', undefined],
  ] as const) {
    // The save stays pending until its request is answered on the next line.
    const saved = workorders.updateNote(7, { crewNotes }, { crewNotes: '' });
    await answer('/workorders/update_notes', { status: true, message });
    expect(await saved).toEqual(outcome);
  }
  online.set(false);
  // The refused 'No dog' must not have reached the cache, and the office notes, which no save
  // mentioned, must still be there.
  const notes = { crewNotes: 'Mind the dog', officeNotes: 'Call first' };
  // Retried until it holds, because the service updates the cache without waiting for it before it
  // returns the notes.
  await vi.waitFor(async () => expect(await workorders.fetch(7)).toMatchObject(notes));
});

it('shows the notes that the user has changed while that waits, with those of colleagues', async () => {
  localStorage.clear();
  const { answer, online } = startLists();
  const workorders = TestBed.inject(WorkorderService);
  online.set(false);
  // The user has added the line 'Code 12' to the one that was there before.
  const [crewNotes, before] = ['Mind the dog\nCode 12', 'Mind the dog'];
  // Without network the change is queued, and that counts as a success: the notes come back
  // instead of undefined.
  expect(await workorders.updateNote(7, { crewNotes }, { crewNotes: before })).toBeTruthy();
  online.set(true);
  const fetched = workorders.fetch(7);
  // A colleague has meanwhile added another line to the same old text.
  const estimate = { estimate_crew_notes: 'Mind the dog\nLong ladder' };
  await answer('/workorders/fetch/7', { data: { id: 7, estimate } });
  // Both additions survive the merge: the shared first line, then the colleague's, then the user's
  // that is still waiting.
  expect((await fetched)?.crewNotes).toBe('Mind the dog\nLong ladder\nCode 12');
});
