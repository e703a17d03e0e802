/*
 * Checks how the map's store turns server replies into markers. Each test that calls start() gets
 * a store whose first loads of leads and positions are already wanted, then answers those requests
 * in the order it needs and compares the marker ids. Requests stay open until they are answered,
 * which lets a test act in the middle of a load. The visible markers are filled only after filters
 * have been applied once, so tests that look at them call filter first.
 */
import { TestBed } from '@angular/core/testing';
import { CoreService } from '../../core/core.service';
import { MapProviderService } from '../../maps/map-provider.service';
import { MapService } from '../../maps/map.service';
import { settled, startLists } from '../../offline/lists/lists.testing';
import { ConfigService } from '../../company/config.service';
import { defaultLeadFilters } from '../../company/filters/filters.model';
import { lead, task } from '../../company/models/records.testing';
import { COMPANY, signedIn, userRow } from '../../signin/session.testing';
import { UserService } from '../../signin/user.service';
import { UxService } from '../../company/ux.service';
import { LeadMapService } from './lead-map.service';
import { TaskDocuments } from './task-documents';

const LEADS = '/leads/get';
const USERS = '/gps/show_latest';

const leadOf = (id: number) => ({ ...lead, id, latitude: 44 + id / 1000 });
/**
 * The second argument overrides fields, so a category of 0 makes a busy time and a latitude of 0 a
 * task without a position.
 */
const taskOf = (task_id: number, more: object = {}) => ({ ...task, task_id, ...more });
const reply = (leads: number[], tasks: object[] = []) => ({
  data: { leads: leads.map(leadOf), tasks },
});
const seen = (ut_user_id: number, ut_lat = 44.5) => ({
  ...{ ut_user_id, ut_lat, ut_lng: -79.5 },
  ut_date: '2026-05-04 08:00:00',
});

/** Starts the map's store for an estimator whose company has just been configured. */
async function start() {
  const app = startLists();
  // there is no canvas here
  vi.spyOn(TestBed.inject(MapService), 'office', 'get').mockReturnValue('picture');
  // Created before the configuration is completed below, so that its first load comes from the
  // event and not from a call in the test.
  const store = TestBed.inject(LeadMapService);
  const core = TestBed.inject(CoreService);
  const users = TestBed.inject(UserService);
  await users.restored;
  // Only these two users are known. A position of user 3 therefore gets no marker.
  users.susers.set([userRow(1, { firstname: 'Ann' }), userRow(2)]);
  const config = TestBed.inject(ConfigService);
  config.assign({ office: { lat: '44', lon: '-79' }, timezone: 'UTC' } as never);
  // Without this right start() returns before it loads anything.
  config.permissions.update((rights) => ({ ...rights, CL: 1 }));
  config.done.set(true);
  core.complete('usersLoaded');
  core.complete('config');
  // The store calls start() on this event, while loadLeadsTasks waits for the latch that was
  // completed above.
  core.emit('config', true);
  return {
    ...app,
    store,
    core,
    all: () => store.allMarkers().map(({ mId }) => mId),
    shown: () => store.markers().map(({ mId }) => mId),
    isAsked: (path: string) => app.server.match(COMPANY + path).length > 0,
  };
}

beforeEach(() => localStorage.clear());
afterEach(() => vi.restoreAllMocks());

it('loads by itself, and keeps the tasks of the last reply for busy times', async () => {
  const { store, answer, all, core } = await start();
  const busy = taskOf(8, { task_category: 0 });
  await answer(
    LEADS,
    reply([1, 2], [taskOf(7), busy, taskOf(9, { task_lead_id: '', task_latitude: 0 })]),
  );
  // User 1 alone gets a pin: 0.1 counts as no position, and user 3 isn't in the user list.
  await answer(USERS, { data: [seen(1), seen(2, 0.1), seen(3)] });
  // Tasks come before leads because take adds them first. Task 8 has no category and task 9 no
  // latitude, so neither has a marker.
  expect(all()).toEqual(['task7', 'lead1', 'lead2', 'user1']);
  expect(store.counters()).toEqual({ leads: 2, tasks: 1, users: 1 });
  // The cache gets the whole reply, including the tasks that have no marker.
  const ids = async () => (await TestBed.inject(TaskDocuments).getAll()).map(({ id }) => id);
  expect(await ids()).toEqual([7, 8, 9]);

  let loads = 0;
  core.on('LeadMapLoaded').subscribe(() => loads++);
  void store.loadLeadsTasks(true);
  await answer(LEADS, reply([2, 3], [busy]));
  // Lead 1 and task 7 are missing from the second reply and go, lead 2 keeps its place and lead 3
  // is added at the end. The user's pin stays, since take spares users.
  expect([all(), await ids(), loads]).toEqual([['lead2', 'user1', 'lead3'], [8], 1]);
});

it('loads again within ten seconds only when forced, after the load that is under way', async () => {
  const { store, answer, isAsked, all } = await start();
  // The load from start() is still open, so both forced calls together lead to one more run.
  void store.loadLeadsTasks(true);
  void store.loadLeadsTasks(true);
  await answer(LEADS, reply([1]));
  // The second run has begun, which sets the signal again.
  expect(store.loading()).toBe(true);
  await answer(LEADS, reply([1, 2]));
  expect([store.loading(), all()]).toEqual([false, ['lead1', 'lead2']]);

  // The last run set loadedAt less than ten seconds ago, so this unforced call ends without a
  // request.
  void store.loadLeadsTasks();
  await settled();
  expect(isAsked(LEADS)).toBe(false);
});

it('keeps what it has when a load fails, and loads again when it is asked', async () => {
  const { store, answer, all } = await start();
  vi.spyOn(console, 'error').mockReturnValue();
  await answer(LEADS, {}, 500);
  expect(store.markersLoaded()).toBe('fallback');
  // Goes out without force, because a failed load sets loadedAt back to -Infinity.
  void store.loadLeadsTasks();
  await answer(LEADS, reply([1]));
  void store.loadLeadsTasks(true);
  await answer(LEADS, {}, 500);
  expect([store.failure()?.failure, all()]).toEqual(['refused', ['lead1']]);
  // An earlier load worked, so the later failure doesn't turn the state back to "fallback".
  expect(store.markersLoaded()).toBe('loaded');
  void store.loadLeadsTasks();
  await answer(LEADS, reply([1, 2]));
  expect([store.failure(), all()]).toEqual([undefined, ['lead1', 'lead2']]);
});

it('shows new positions at once, and leaves a pin where it is while its user stands still', async () => {
  const { store, answer, shown } = await start();
  await answer(USERS, { data: [seen(1), seen(2)] });
  store.filter(defaultLeadFilters());
  const place = (mId: string) => store.markers().find((one) => one.mId === mId)?.coordinate;
  const before = place('user1');
  void store.loadUsers();
  await answer(USERS, { data: [seen(1), seen(2, 44.6)] });
  expect([place('user1'), place('user2')]).toEqual([before, { lat: 44.6, lng: -79.5 }]);
  void store.loadUsers();
  // User 2 is missing from this answer and loses the pin. No leads were answered, so only the
  // office is left beside user 1.
  await answer(USERS, { data: [seen(1)] });
  expect(shown()).toEqual(['office', 'user1']);
});

describe('leads without a position', () => {
  const unplaced = (id: number, address: string) => {
    const names = {
      lead_id: id,
      no: `${id}-L`,
      lead_no: `${id}-L`,
      address,
      lead_address: address,
    };
    return { ...leadOf(id), ...names, latitude: 0 };
  };

  it('are where their addresses are found, once a map is open and until the address changes', async () => {
    const { store, answer } = await start();
    const geocode = vi
      .spyOn(TestBed.inject(MapProviderService), 'geocode')
      .mockImplementation(async (place) => {
        // The first character decides: "9 Elm Street" is found at 45 and "8 Elm Street" at 46,
        // while "Nowhere Lane" gives no result.
        const lat = { '9': 45, '8': 46 }[String(place)[0]];
        const location = { lat: lat!, lng: -79 };
        return lat
          ? [{ formatted_address: '', address_components: [], geometry: { location } }]
          : [];
      });
    const elm = unplaced(1, '9 Elm Street');
    const data = { leads: [elm, unplaced(2, 'Nowhere Lane')] };
    await answer(LEADS, { data });
    // filter() returns early while no filters are applied, so no address is looked up before a map
    // opens.
    expect(geocode).not.toHaveBeenCalled();

    const places = () =>
      Object.fromEntries(
        store.markers().map(({ mId, coordinate }) => [mId, Math.round(coordinate.lat)]),
      );
    store.filter(defaultLeadFilters());
    // Lead 2 isn't found and stays at the office, whose latitude is 44.
    await vi.waitFor(() => expect(places()).toMatchObject({ lead1: 45, lead2: 44 }));
    void store.loadLeadsTasks(true);
    await answer(LEADS, { data });
    await vi.waitFor(() => expect(places()).toMatchObject({ lead1: 45 }));
    // One call for each address over both loads: the second load asks neither for the found
    // address nor for the unknown one again.
    expect(geocode).toHaveBeenCalledTimes(2);

    const now = { ...elm, lead_address: '8 Elm Street', address: '8 Elm Street' };
    store.moveLead(TestBed.inject(UxService).getFormattedLead(now));
    await vi.waitFor(() => expect(places()).toMatchObject({ lead1: 46 }));
  });

  it('stay at the office while the provider is silent, without a request for each', async () => {
    const { store, answer } = await start();
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
    const geocode = vi
      .spyOn(TestBed.inject(MapProviderService), 'geocode')
      .mockRejectedValue(new Error('silent'));
    // All addresses differ, so a small number of calls can't come from leads that share one.
    const leads = Array.from({ length: 100 }, (_, id) => unplaced(id, `${id} Elm Street`));
    await answer(LEADS, { data: { leads } });
    store.filter(defaultLeadFilters());
    await vi.waitFor(() => expect(geocode).toHaveBeenCalled());
    await settled();
    expect(geocode.mock.calls.length).toBeLessThan(10);
    expect(store.counters().leads).toBe(100);
  });
});

it('leaves nothing to the next user, also when the answer comes after the sign-out', async () => {
  const { store, answer, server, core, all, shown } = await start();
  await answer(USERS, { data: [seen(1)] });
  store.filter(defaultLeadFilters());
  const late = server.expectOne(COMPANY + LEADS);
  core.emit('logout');
  // Signing out may cancel the request, and a cancelled one can't be answered. The expectations
  // hold in both cases.
  if (!late.cancelled) late.flush(reply([1]));
  await settled();
  expect([all(), shown(), store.loading()]).toEqual([[], [], false]);
  expect(core.completed('LeadMapLoaded')).toBeUndefined();
});

it('asks for nothing while a field worker is signed in', async () => {
  const user = { id: 7, isFieldworker: true };
  const app = startLists(signedIn(undefined, user));
  TestBed.inject(LeadMapService);
  await TestBed.inject(UserService).restored;
  TestBed.inject(CoreService).complete('config');
  // start() runs on this event too, but goes no further unless the role is "estimator".
  TestBed.inject(CoreService).emit('config', true);
  await settled();
  expect(app.server.match(COMPANY + LEADS)).toEqual([]);
});
