import { computed, inject, linkedSignal, signal } from '@angular/core';
import type { MarkerStoreId } from '../../core/app-events';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { injectLazy } from '../../core/inject-lazy';
import { PLATFORM } from '../../core/platform/platform';
import { copy } from '../../core/records';
import { convertAddress } from '../../core/text';
import { currentOwner } from '../../offline/cache/own-records';
import { ConfigService } from '../../company/config.service';
import type { MapMarker, MarkerMetaData } from '../map-marker';
import { MapService } from '../map.service';
import { cutCoordinate, FreeSpots } from './free-spots';

export interface MarkerStoreOptions {
  /** Key of the stored list, and name of the latch that completes shortly after each change. */
  storeId: MarkerStoreId;
  /** Whether the markers are stored on the device; true by default. */
  store?: boolean;
  /** Distance in degrees between markers that share a position. */
  step?: number;
  /** Whether the shown list starts without the office after `reset`. */
  skipOffice?: boolean;
}

export interface StoredMetaData extends MarkerMetaData {
  /** Id of the marker in its store, which converts it to a text. */
  id: string | number;
  /** Latitude before the marker was moved to a free spot; the store sets it, as `lng`. */
  lat?: number;
  lng?: number;
}

export type StoredMarker<Meta extends StoredMetaData> = MapMarker<Meta> & { metaData: Meta };

const SAVE_DELAY = 200;
const LOOKUPS_AT_ONCE = 5;
/** Milliseconds after which the places that were found are shown while the others are looked up. */
const SHOWN_EVERY = 1000;

/**
 * The markers of one kind of map screen, for the signed-in user. A subclass loads them, passes each to `addMarker`,
 * sets `markers` to those that its filters let through, and ends each load with `loadEnded`.
 */
export abstract class MarkersBaseService<Meta extends StoredMetaData = StoredMetaData> {
  protected readonly config = inject(ConfigService);
  protected readonly core = inject(CoreService);
  protected readonly mapService = inject(MapService);
  private readonly dataStore = inject(DataStoreService);
  private readonly httpService = inject(HttpService);
  private readonly isPhone = inject(PLATFORM) !== 'web';

  /** All markers by their ids. The map is changed in place, because thousands of markers are added one by one. */
  private readonly byId = signal(new Map<string, StoredMarker<Meta>>(), { equal: () => false });
  private readonly spots: FreeSpots;
  /** Number of changes that removed markers: a stored list that is read later must not bring them back. */
  private drops = 0;
  private readonly geocoding = injectLazy(
    async () => (await import('../geocoding.service')).GeocodingService,
  );
  /** The markers of records that were saved without a position, by their ids, until their addresses are looked up. */
  protected readonly unplaced = new Map<string, { marker: StoredMarker<Meta>; address: string }>();
  private isFinding = false;

  /** Every marker of the store, in the order added. */
  readonly allMarkers = linkedSignal(() => [...this.byId().values()], {
    set: (markers) => this.replaceAll(markers),
  });
  /** The markers that the map shows. */
  readonly markers = signal<MapMarker[]>([]);

  /** The office's marker; undefined until the configuration is loaded. */
  readonly officeMarker = computed<MapMarker | undefined>(() => {
    if (!this.config.done()) return undefined;
    const { lat, lon } = this.config.office();
    return {
      mId: 'office',
      id: 'office',
      markerId: '',
      metaData: {},
      coordinate: { lat: Number(lat), lng: Number(lon) },
      iconUrl: this.mapService.office,
      iconId: 'office',
      iconSize: { width: 33, height: 46 },
      iconAnchor: { x: 16.5, y: 46 },
    };
  });

  /**
   * What the store's page can show: nothing yet, all markers, or as a fallback the markers that there are, because the
   * device has stored some or because the load has failed.
   */
  readonly markersLoaded = signal<'waiting' | 'fallback' | 'loaded'>('waiting');

  /** Resolves when the markers that the device has stored are in `allMarkers`. */
  readonly restored: Promise<void>;

  constructor(private readonly options: MarkerStoreOptions) {
    this.spots = new FreeSpots(options.step || 0.00002);
    this.core.on('config').subscribe(() => {
      const office = this.officeMarker();
      if (office) this.spots.release(office.coordinate);
    });
    this.core.on('logout').subscribe(() => this.forget());
    this.restored = this.dispose();
  }

  /** Reads the stored list. Markers that have been added meanwhile are newer, and stay. */
  async dispose(): Promise<void> {
    if (this.options.store === false) return;
    const { drops } = this;
    const kept = await this.dataStore.getJsonAsync<StoredMarker<Meta>[]>(this.options.storeId);
    if (!Array.isArray(kept) || drops !== this.drops) return;
    const usable = kept.filter((marker) => marker?.metaData && marker.coordinate);
    this.replaceAll([...usable, ...this.allMarkers()]);
    if (usable.length) void this.core.onComplete('config').then(() => this.fallBack());
  }

  /** Adds a marker to `allMarkers`, or updates the one with its `metaData.id`. */
  addMarker(marker: StoredMarker<Meta>): void {
    const id = String(marker.metaData.id);
    const lat = cutCoordinate(marker.coordinate.lat);
    const lng = cutCoordinate(marker.coordinate.lng);
    Object.assign(marker.metaData, { id, lat, lng });

    this.byId.update((byId) => {
      if (!byId.size) this.spots.clear();
      const found = byId.get(id);
      if (found?.metaData.lat === lat && found.metaData.lng === lng) {
        copy(
          Object.assign(marker, { markerId: found.markerId, coordinate: found.coordinate }),
          found,
        );
        return byId;
      }
      if (byId.delete(id)) this.markers.update((shown) => shown.filter((one) => one !== found));
      marker.coordinate = this.spots.takeNear({ lat, lng });
      return byId.set(id, marker);
    });
    this._update();
  }

  /** Removes markers, and returns the others. The spots of the removed ones stay taken. */
  removeMarkers(isGone: (marker: MapMarker<Partial<Meta>>) => unknown): StoredMarker<Meta>[] {
    const stays = (marker: MapMarker) => !isGone(marker as MapMarker<Partial<Meta>>);
    this.allMarkers.update((all) => all.filter(stays));
    this.markers.update((shown) => shown.filter(stays));
    this._update();
    return this.allMarkers();
  }

  /** Adds a record's marker. If the record has no position, `findPlaces` adds it where the address is. */
  protected addAt(
    { address, city }: { address?: string | null; city?: string | null },
    marker: StoredMarker<Meta>,
  ): void {
    const { lat, lng } = marker.coordinate;
    this.unplaced.delete(marker.mId);
    if (lat && lng) this.addMarker(marker);
    else if (address) {
      const { country } = this.config.office();
      this.unplaced.set(marker.mId, { marker, address: convertAddress(address, city, country) });
    }
  }

  /**
   * Looks up the addresses of all `unplaced` markers, a few at a time. `show` is called now and then, and at the end. It
   * ends when the provider can't be reached; the next call goes on from there.
   */
  protected async findPlaces(show?: () => void): Promise<void> {
    if (this.isFinding || !this.unplaced.size) return;
    this.isFinding = true;
    let shownAt = Date.now();
    try {
      while (this.unplaced.size && this.config.online()) {
        const next = [...this.unplaced.keys()].slice(0, LOOKUPS_AT_ONCE);
        await Promise.all(next.map((id) => this.findPlace(id)));
        if (Date.now() - shownAt < SHOWN_EVERY) continue;
        show?.();
        shownAt = Date.now();
      }
    } catch (error) {
      console.error('Error fetching location:', error);
    }
    show?.();
    this.isFinding = false;
  }

  /** Looks up the address of a marker if it is `unplaced`. Rejects if the provider can't be reached. */
  async findPlace(id: string): Promise<void> {
    const record = this.unplaced.get(id);
    if (!record || !this.config.online()) return;
    const found = await (await this.geocoding()).getKnownPosition(record.address);
    if (this.unplaced.get(id) !== record) return; // it has got another address meanwhile
    this.unplaced.delete(id);
    if (!found) return;
    const { marker } = record;
    const coordinate = { lat: Number(found.lat), lng: Number(found.lon) };
    this.addMarker({ ...marker, coordinate, metaData: { ...marker.metaData } });
  }

  reset(): void {
    this.unplaced.clear();
    this.spots.clear();
    this.allMarkers.set([]);
    this.markers.set(this.options.skipOffice ? [] : this.withOffice([]));
  }

  /** Stores the list on a phone and completes the store's latch, once for a burst of changes. */
  _update(): void {
    const { storeId, store } = this.options;
    const owner = currentOwner(this.httpService);
    const save = () => {
      if (!owner || owner !== currentOwner(this.httpService)) return;
      if (this.isPhone && store !== false) {
        void this.dataStore.setJson(storeId, this.allMarkers().map(withoutBuiltPicture));
      }
      this.core.complete(storeId);
    };
    this.core.afterWhile(`${storeId}_update`, save, SAVE_DELAY);
  }

  /** Puts the office's marker before these markers, as most maps show them. */
  protected withOffice(markers: readonly MapMarker[]): MapMarker[] {
    const office = this.officeMarker();
    return office ? [office, ...markers] : [...markers];
  }

  /**
   * Tells the store's page that a load has ended. Other services hear of a successful one by the latch and the signal
   * "<storeId>Loaded".
   */
  protected async loadEnded(outcome: 'loaded' | 'failed'): Promise<void> {
    if (outcome === 'loaded') {
      this.markersLoaded.set('loaded');
      this.core.complete(`${this.options.storeId}Loaded`);
      this.core.emit(`${this.options.storeId}Loaded`);
    } else {
      await this.restored;
      this.fallBack();
    }
  }

  private fallBack(): void {
    if (!currentOwner(this.httpService) || this.markersLoaded() === 'loaded') return;
    this.markersLoaded.set('fallback');
  }

  private replaceAll(markers: readonly StoredMarker<Meta>[]): void {
    this.drops++;
    for (const { coordinate } of markers) this.spots.take(coordinate.lat, coordinate.lng);
    this.byId.set(new Map(markers.map((marker) => [String(marker.metaData.id), marker])));
  }

  /** Removes all markers at sign-out. The stored list is removed with all other caches. */
  private forget(): void {
    this.unplaced.clear();
    this.allMarkers.set([]);
    this.markers.set([]);
    this.markersLoaded.set('waiting');
    this.core.clearCompleted(this.options.storeId);
    this.core.clearCompleted(`${this.options.storeId}Loaded`);
  }
}

/**
 * Copies a marker without the picture that the map has drawn for it. That is kilobytes long, and can be drawn again.
 */
function withoutBuiltPicture(marker: MapMarker): MapMarker {
  return marker.metaData?.iconUrl ? { ...marker, iconUrl: undefined } : marker;
}
