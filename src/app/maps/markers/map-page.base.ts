import {
  DestroyRef,
  effect,
  inject,
  type Signal,
  signal,
  untracked,
  type WritableSignal,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { merge } from 'rxjs';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { copy, deepEqual } from '../../core/records';
import { currentOwner } from '../../offline/cache/own-records';
import type { Filters } from '../../company/filters/filters.model';
import { FiltersService } from '../../company/filters/filters.service';
import type { CameraConfig, LatLng, MapMarker } from '../map-marker';
import type { MarkersBaseService } from './markers.base';

/** Base class of all screens that show a map. */
export abstract class MapPageBase {}

type MapFilterType = 'leadMap' | 'workorderListMapFilters';

type Changes<T> = { [Name in keyof T]?: Partial<T[Name]> };

export interface MapPageConfig<Type extends MapFilterType> {
  /** Key under which the device stores the camera. */
  cameraConfig: string;
  /** Type under which `FiltersService` stores the filters. */
  filters: Type;
  /** Whether the map is fitted to the first markers that it shows, if no camera is stored. */
  onLoadCentrilize?: boolean;
  /** Milliseconds without typing after which a search starts. */
  typingPause?: number;
}

/** The part of `wmap` that a page needs. */
interface PageMap {
  markers(): readonly MapMarker[];
  centraliseMap(config: Partial<CameraConfig>): unknown;
}

const TYPING_PAUSE = 2000;

/**
 * Base class of a map screen that opens with the filters and the camera with which the user left it. A subclass calls
 * `setCameraConfig` or `setCameraCoordinate` when it opens, and shows its map only while `loading` is false.
 */
export abstract class FilteredMapPage<Type extends MapFilterType> extends MapPageBase {
  protected readonly core = inject(CoreService);
  protected readonly destroyRef = inject(DestroyRef);
  private readonly dataStore = inject(DataStoreService);
  private readonly filtersService = inject(FiltersService);
  private readonly httpService = inject(HttpService);
  private readonly owner = currentOwner(this.httpService);

  protected abstract readonly store: Pick<MarkersBaseService, 'markersLoaded'>;
  protected abstract readonly wmap: Signal<PageMap | undefined>;

  readonly loading = signal(true);
  readonly filters: WritableSignal<Filters[Type]>;
  readonly cameraConfig = signal<CameraConfig | undefined>(undefined);

  /** Whether the map opens as soon as there are markers. */
  private readonly opensWithMarkers = signal(false);
  private fitsNextMarkers = false;
  /** What the user has typed, and isn't in the filters yet. */
  private typed: Changes<Filters[Type]> = {};
  private typingTimer?: ReturnType<typeof setTimeout>;

  constructor(private readonly page: MapPageConfig<Type>) {
    super();
    this.filters = signal(structuredClone(this.filtersService.getFilters(page.filters)));
    this.destroyRef.onDestroy(() => clearTimeout(this.typingTimer));
    // A user's first filters come with the configuration, maybe after the page has opened.
    merge(this.core.on('config'), this.filtersService.newDay$)
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.takeSavedFilters());
    // After a fallback the load may still succeed.
    effect(() => {
      if (!this.opensWithMarkers() || this.store.markersLoaded() === 'waiting') return;
      untracked(() => this.applyMap());
    });
  }

  /** Sets the store's `markers` by the page's `filters`. */
  abstract applyFilters(): void;

  /** Opens the map with the stored camera, once there are markers or loading them has failed. */
  async setCameraConfig(): Promise<void> {
    const kept = await this.dataStore.getJsonAsync<CameraConfig>(this.page.cameraConfig);
    if (kept?.coordinate) this.cameraConfig.set(kept);
    else this.fitsNextMarkers = !!this.page.onLoadCentrilize;
    this.opensWithMarkers.set(true);
  }

  /** Opens the map close above a position. */
  setCameraCoordinate(coordinate: LatLng): void {
    this.cameraConfig.set({ coordinate, zoom: 20 });
    this.applyMap();
  }

  /** Stores the camera. Bind it to the map's output of this name. */
  changeCameraConfig(config: CameraConfig): void {
    this.cameraConfig.set(config);
    // A kept camera would stop the next visit from fitting the markers that this one is still without.
    if (this.fitsNextMarkers || !this.isOpen()) return;
    void this.dataStore.setJson(this.page.cameraConfig, config);
  }

  /** Fits the map to its first markers, if no camera was stored. Bind it to the map's output of this name. */
  markersUpdated(): void {
    const map = this.wmap();
    // Fitting the office alone would show nothing but its roof.
    if (!this.fitsNextMarkers || !map?.markers().some(({ id }) => id !== 'office')) return;
    this.fitsNextMarkers = false;
    void map.centraliseMap({});
  }

  /** Debounces the search box: the changes are applied after a pause in the typing. */
  afterWhile(changes: Changes<Filters[Type]>): void {
    copy(changes, this.typed);
    clearTimeout(this.typingTimer);
    this.typingTimer = setTimeout(() => this.search(), this.page.typingPause ?? TYPING_PAUSE);
  }

  /** Stores and applies the filters at once, with all that has been typed. */
  search(): void {
    clearTimeout(this.typingTimer);
    if (!this.isOpen()) return;
    const filters = structuredClone(this.filters());
    copy(this.typed, filters);
    this.typed = {};
    this.filters.set(filters);
    this.filtersService.storeFilters(structuredClone(filters), this.page.filters);
    this.applyFilters();
  }

  private takeSavedFilters(): void {
    const saved = this.filtersService.getFilters(this.page.filters);
    if (!this.isOpen() || deepEqual(saved, this.filters())) return;
    this.filters.set(structuredClone(saved));
    if (!this.loading()) this.applyFilters();
  }

  private applyMap(): void {
    if (!this.isOpen()) return;
    this.applyFilters();
    this.loading.set(false);
  }

  /** Whether the page still belongs to the signed-in user: it stays on the screen for a moment after a sign-out. */
  private isOpen(): boolean {
    return !this.destroyRef.destroyed && this.owner === currentOwner(this.httpService);
  }
}

// Part of this file's interface, not used by the app's screens.

export abstract class AgendaMapPageBase extends MapPageBase {}
