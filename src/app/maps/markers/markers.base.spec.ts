/*
 * Takes a small marker store, and a page on top of it, through a session: adding, moving,
 * restarting, failed loads, searching and signing out. Markers enter the store by `add`, and
 * `filter` picks the shown ones; the page calls it through `applyFilters` when it opens, searches
 * or takes saved filters. Timers are fake, so the delayed save and the typing pause pass when a
 * test moves the clock. `localStorage` is emptied after each test, so a second `start` within one
 * test acts as a restart with the stored data.
 */
import { Component, inject, Service, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { CoreService } from '../../core/core.service';
import { PLATFORM } from '../../core/platform/platform';
import { ConfigService } from '../../company/config.service';
import { FiltersService } from '../../company/filters/filters.service';
import { signedIn, startApp } from '../../signin/session.testing';
import { UserService } from '../../signin/user.service';
import { MapService } from '../map.service';
import { FilteredMapPage } from './map-page.base';
import { MarkersBaseService, type StoredMetaData } from './markers.base';

interface Meta extends StoredMetaData {
  name: string;
}

@Service()
class TreeStore extends MarkersBaseService<Meta> {
  constructor() {
    super({ storeId: 'LeadMap' });
  }

  /**
   * Markers share 45.5, -75.5 by default, so a second one is moved to a free spot. The `iconUrl`
   * in `metaData` is what lets the store leave the drawn picture, 'png', out of the stored list.
   */
  add(id: number, name: string, lat = 45.5): void {
    const metaData = { id, name, iconUrl: 'leadPin' };
    this.addMarker({ mId: `tree${id}`, coordinate: { lat, lng: -75.5 }, metaData, iconUrl: 'png' });
  }

  filter(search = ''): void {
    const kept = this.allMarkers().filter(({ metaData }) => metaData.name.includes(search));
    this.markers.set(this.withOffice(kept));
  }

  /**
   * Opens the protected method to the tests. It relies on `this`, so it must be called on the
   * store, as `store.end()`.
   */
  end = this.loadEnded;
  shown = () => this.markers().map(({ mId }) => mId);
}

@Component({ template: '' })
class TreePage extends FilteredMapPage<'leadMap'> {
  readonly store = inject(TreeStore);
  readonly wmap = signal({ markers: this.store.markers, centraliseMap: vi.fn() });

  constructor() {
    super({
      cameraConfig: 'LeadMapCamera',
      filters: 'leadMap',
      onLoadCentrilize: true,
    });
    // Not awaited, so a test has to let the promises run before the page can open.
    void this.setCameraConfig();
  }

  applyFilters(): void {
    this.store.filter(this.filters().search);
  }
}

/**
 * With 0 milliseconds it still lets pending promises go on, without reaching the 200 ms of a save.
 */
const wait = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds);
/**
 * Matches both the stored list, 'LeadMap', and the camera, 'LeadMapCamera'.
 */
const keptKeys = () => Object.keys(localStorage).filter((key) => key.includes('LeadMap'));
const openPage = () => TestBed.createComponent(TreePage).componentInstance;

function start(platform = 'ios'): TreeStore {
  const config = {
    ...{ done: () => true, office: () => ({ lat: '44', lon: '-79' }) },
    timezone: () => 'America/Toronto',
  };
  startApp(signedIn(), [
    { provide: PLATFORM, useValue: platform },
    { provide: ConfigService, useValue: config },
    { provide: MapService, useValue: { office: 'picture' } },
  ]);
  TestBed.inject(UserService);
  return TestBed.inject(TreeStore);
}

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  localStorage.clear();
});

describe('a marker store', () => {
  it('updates a marker in place, and replaces one that has moved', () => {
    const store = start();
    store.add(1, 'oak');
    store.add(2, 'elm');
    store.filter();
    const second = store.allMarkers()[1];
    second.markerId = 'view2';

    // The store compares the given position, -75.5, with the one in `metaData`, not with the moved
    // -75.50002. They match, so the object, its `markerId` and its spot are kept.
    store.add(2, 'old elm');
    expect(store.allMarkers()[1]).toBe(second);
    expect(second).toMatchObject({
      markerId: 'view2',
      coordinate: { lat: 45.5, lng: -75.50002 },
      metaData: { id: '2', name: 'old elm', lng: -75.5 },
    });

    // A new latitude makes the store delete the marker and add it again, which puts it last. It
    // also leaves the shown list until the next `filter`.
    store.add(1, 'oak', 46);
    expect(store.allMarkers().map(({ mId }) => mId)).toEqual(['tree2', 'tree1']);
    expect(store.shown()).toEqual(['office', 'tree2']);
    // The id is compared as a text because the store converts it. The office has empty `metaData`,
    // so it stays.
    expect(store.removeMarkers(({ metaData }) => metaData?.id === '2')).toHaveLength(1);
    expect(store.shown()).toEqual(['office']);

    // The spots are freed too, so the next marker gets -75.5 itself.
    store.reset();
    store.add(3, 'ash');
    expect(store.allMarkers()).toMatchObject([{ coordinate: { lng: -75.5 } }]);
  });

  it.each([
    ['ios', ['oak', 'elm']],
    ['web', ['elm']],
  ])('on %s has %j after a restart', async (platform, names) => {
    start(platform).add(1, 'oak');
    await wait(200);
    expect(TestBed.inject(CoreService).completed('LeadMap')).toBe(true);
    expect(localStorage.getItem('quorvin_LeadMap') ?? '').not.toContain('png');

    const store = start(platform);
    // Added before the stored list has been read: the restored oak comes first, and the newer elm
    // stays.
    store.add(2, 'elm', 46);
    await store.restored;
    expect(store.allMarkers().map(({ metaData }) => metaData.name)).toEqual(names);
  });

  it('leaves neither markers nor a camera to the next user', async () => {
    const [store, page] = [start(), openPage()];
    const camera = { coordinate: { lat: 1, lng: 2 }, zoom: 9 };
    store.add(1, 'oak');
    await store.end('loaded');
    await wait(200);
    // Until the first markers are fitted, the page doesn't store a camera, so this call must come
    // before `changeCameraConfig`.
    page.markersUpdated();
    page.changeCameraConfig(camera);
    expect(keptKeys()).toHaveLength(2);
    // Its save is still pending at the sign-out. When it runs, the owner has changed and it must
    // write nothing.
    store.add(2, 'elm');

    const core = TestBed.inject(CoreService);
    core.emit('logout');
    await wait();
    page.changeCameraConfig(camera);
    await wait(200);
    expect([store.allMarkers(), store.markers()]).toEqual([[], []]);
    expect(keptKeys()).toEqual([]);
    expect(core.completed('LeadMap') ?? core.completed('LeadMapLoaded')).toBeUndefined();
  });
});

describe('a filtered map page', () => {
  it('fits the markers once, and opens with the kept camera the next time', async () => {
    const [store, page] = [start(), openPage()];
    await wait();
    expect(page.loading()).toBe(true);
    store.add(1, 'oak');
    await store.end('loaded');
    await wait();
    expect([page.loading(), store.shown()]).toEqual([false, ['office', 'tree1']]);
    page.markersUpdated();
    page.markersUpdated();
    expect(page.wmap().centraliseMap).toHaveBeenCalledOnce();

    const camera = { coordinate: { lat: 1, lng: 2 }, zoom: 9 };
    page.changeCameraConfig(camera);
    const next = openPage();
    await wait();
    next.markersUpdated();
    expect(next.cameraConfig()).toEqual(camera);
    expect(next.wmap().centraliseMap).not.toHaveBeenCalled();
  });

  it('takes the saved filters when the configuration comes, and on another day', async () => {
    const [store, page] = [start(), openPage()];
    store.add(1, 'oak');
    store.add(2, 'elm');
    await store.end('loaded');
    await wait();
    const filters = TestBed.inject(FiltersService);
    const save = (search: string) =>
      filters.storeFilters({ ...filters.getFilters('leadMap'), search }, 'leadMap');
    save('elm');
    // The page takes the saved filters within the event itself, so no wait is needed before the
    // check.
    TestBed.inject(CoreService).emit('config', true);
    expect([page.filters().search, store.shown()]).toEqual(['elm', ['office', 'tree2']]);
    save('oak');
    filters.newDay$.next();
    expect([page.filters().search, store.shown()]).toEqual(['oak', ['office', 'tree1']]);
  });

  it('shows the kept markers while the load hangs', async () => {
    start().add(1, 'oak');
    await wait(200);
    const [store, page] = [start(), openPage()];
    // Stored markers become a fallback only after this latch, since no load ever ends here.
    TestBed.inject(CoreService).complete('config');
    await wait();
    expect([page.loading(), store.shown()]).toEqual([false, ['office', 'tree1']]);
  });

  it('shows the kept markers when the load fails, and the others when a later one succeeds', async () => {
    start().add(1, 'oak');
    await wait(200);
    const [store, page] = [start(), openPage()];
    await store.end('failed');
    await wait();
    expect([page.loading(), store.shown()]).toEqual([false, ['office', 'tree1']]);

    // The restored oak holds its spot, so elm is moved. The step from 'fallback' to 'loaded' makes
    // the page apply its filters again.
    store.add(2, 'elm');
    await store.end('loaded');
    await wait();
    expect(store.shown()).toEqual(['office', 'tree1', 'tree2']);
    expect(store.allMarkers()[1].coordinate.lng).toBe(-75.50002);
  });

  it('neither fits nor keeps the camera while it has only the office to show', async () => {
    const [store, page] = [start(), openPage()];
    await store.end('failed');
    await wait();
    // The office doesn't count as a marker to fit, so the page goes on waiting for others and the
    // camera below isn't stored.
    page.markersUpdated();
    page.changeCameraConfig({ coordinate: { lat: 44, lng: -79 }, zoom: 8 });
    expect(page.wmap().centraliseMap).not.toHaveBeenCalled();
    expect(keptKeys()).toEqual([]);
  });

  it('searches after a pause in the typing, and at once on Enter', async () => {
    const [store, page] = [start(), openPage()];
    store.add(1, 'oak');
    store.add(2, 'elm');
    page.afterWhile({ search: 'oak' });
    // One millisecond short of the default pause of 2000. Nothing is shown yet, because no load
    // has ended and no filter has run.
    await wait(1999);
    expect(store.shown()).toEqual([]);
    await wait(1);
    expect(store.shown()).toEqual(['office', 'tree1']);

    page.afterWhile({ search: 'elm' });
    // Cancels the running timer and takes over what was typed, so the result is there without a
    // wait.
    page.search();
    expect(store.shown()).toEqual(['office', 'tree2']);
    expect(TestBed.inject(FiltersService).getStoredFilters('leadMap')?.search).toBe('elm');
    expect(openPage().filters().search).toBe('elm');
  });
});
