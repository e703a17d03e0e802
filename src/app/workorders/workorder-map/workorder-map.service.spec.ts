/*
 * Tests the loading of work orders for the map against a fake server and fake timers. `start`
 * prepares the config and the store, and returns helpers that look for requests or answer them.
 * The tests cover the paging, rows without a position, overlapping searches, and when an unchanged
 * search is sent again. Time moves only when a test advances it, so the waits between pages can be
 * checked exactly.
 */
import { TestBed } from '@angular/core/testing';
import type { WorkorderRow } from '../../../../server/workorders/records';
import { CoreService } from '../../core/core.service';
import { MapService } from '../../maps/map.service';
import { startLists } from '../../offline/lists/lists.testing';
import { ConfigService } from '../../company/config.service';
import { COMPANY } from '../../signin/session.testing';
import { WorkorderMapService } from './workorder-map.service';

const page = (number: number) => `/workorders/list/${number}/100`;

/** A reply with `count` work orders, whose ids begin with `first`. */
const rows = (count: number, first = 1, more: Partial<WorkorderRow> = {}) => ({
  status: true,
  data: Array.from({ length: count }, (_, place) => ({
    id: first + place,
    latitude: 44.5,
    longitude: -79.5,
    sum_actual_without_tax: 100,
    crew_name: ['CL1'],
    ...more,
  })),
});

function start() {
  const app = startLists();
  // there is no canvas here
  vi.spyOn(TestBed.inject(MapService), 'office', 'get').mockReturnValue('picture');
  const core = TestBed.inject(CoreService);
  const config = TestBed.inject(ConfigService);
  config.assign({ office: { lat: '44', lon: '-79' } } as never);
  config.done.set(true);
  // The store waits for this before its first request; without it no page would be asked for.
  core.complete('config');
  const store = TestBed.inject(WorkorderMapService);
  const ids = () => store.workorders().map(({ id }) => id);
  const requests = async (path: string) => {
    // Advancing by 0 ms lets pending promises run, so a request that is about to be sent is there
    // to be found.
    await vi.advanceTimersByTimeAsync(0);
    return app.server.match(COMPANY + path);
  };
  // `match` takes the requests it finds off the open list, so a second look sees only newer ones.
  const isAsked = async (path: string) => (await requests(path)).length > 0;
  const answer = async (path: string, reply: object) => {
    // Answers the latest matching request, and throws when there is none.
    (await requests(path)).at(-1)!.flush(reply);
    await vi.advanceTimersByTimeAsync(0);
  };
  return { core, store, ids, requests, isAsked, answer };
}

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  localStorage.clear();
});

// The first page is full with 100 rows, so a second one is due, but it waits for the drawing and
// then 250 ms. That page holds ids 100 to 130; id 100 is already known, which leaves 130 work
// orders. Its 31 rows are fewer than 100, so no third page follows.
it('shows each page as it comes, and asks for more once the map has drawn', async () => {
  const { store, ids, answer, isAsked } = start();
  store.filter({});
  await answer(page(1), rows(100));
  expect([store.filtering(), store.total(), store.markers()[0].id]).toEqual([false, 100, 'office']);
  await vi.advanceTimersByTimeAsync(1000);
  expect(await isAsked(page(2))).toBe(false);
  store.pinsShown$.next();
  await vi.advanceTimersByTimeAsync(250);
  // one has moved to the next page meanwhile
  await answer(page(2), rows(31, 100));
  expect([store.total(), ids().length, new Set(ids()).size]).toEqual([130, 130, 130]);
  await vi.advanceTimersByTimeAsync(1000);
  store.filter({});
  expect([await isAsked(page(3)), await isAsked(page(1))]).toEqual([false, false]);
});

// A latitude of 0.1 and a longitude of 0 each rule out their row, even though the other coordinate
// is valid.
it('leaves out what has no position', async () => {
  const { store, ids, answer } = start();
  store.filter({});
  const { data } = rows(1, 7);
  await answer(page(1), {
    data: [...data, ...rows(1, 8, { latitude: 0.1 }).data, ...rows(1, 9, { longitude: 0 }).data],
  });
  expect([ids(), store.total()]).toEqual([[7], 1]);
});

// The search for "oak" has id 1 and the one for "elm" id 2. The late reply belongs to id 1, which
// is no longer current, so its 100 rows are dropped.
it('takes the answer to the latest filters alone', async () => {
  const { store, ids, requests, isAsked } = start();
  store.filter({ search: 'oak' });
  const [late] = await requests(page(1));
  store.filter({ search: 'elm' });
  const [wanted] = await requests(page(1));
  wanted.flush(rows(2, 20));
  late.flush(rows(100));
  await vi.advanceTimersByTimeAsync(300);
  expect([ids(), await isAsked(page(2))]).toEqual([[20, 21], false]);
});

it('asks for the same again after a failure, a departure, a change and a pull, and keeps the rows', async () => {
  const { store, ids, core, answer, isAsked } = start();
  store.filter({});
  await answer(page(1), rows(100));
  // Nothing reports a drawn map here, so the second page comes after 5000 ms plus the pause of 250
  // ms.
  await vi.advanceTimersByTimeAsync(5250);
  await answer(page(2), { status: false, message: 'Not now' });
  expect([store.failure()?.message, ids().length]).toEqual(['Not now', 100]);
  // The failure cleared the remembered request, so the same filters start a new search, which also
  // resets the failure.
  store.filter({});
  expect(store.failure()).toBeUndefined();
  store.stop();
  store.filter({});
  await answer(page(1), rows(3));
  store.filter({});
  expect(await isAsked(page(1))).toBe(false);
  core.emit('serverChanged');
  store.filter({});
  expect(await isAsked(page(1))).toBe(true);
  store.filter({}, true);
  // The forced search has no answer yet, so the three earlier rows are still shown.
  expect([await isAsked(page(1)), ids()]).toEqual([true, [1, 2, 3]]);
  core.emit('logout');
  expect([ids(), store.markers(), store.filtering()]).toEqual([[], [], false]);
});
