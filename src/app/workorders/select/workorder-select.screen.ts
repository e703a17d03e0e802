/*
 * Searches for work orders and shows them in a list and on a map, from which the user opens one in
 * a details dialog. Stored filters and the map position are read first, and `isReady` holds back
 * each automatic search until that is done. From then on user changes pass through `change`, which
 * saves the filters and searches again. A change of connection or a sync event repeats the search
 * with the current filters. The results live in the injected store, which is stopped when the
 * screen goes.
 */
import {
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ActivatedRoute } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import type { WorkorderRow } from '../../../../server/workorders/records';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { ModalService } from '../../core/modal/modal.service';
import { FilterKeysPipe } from '../../core/ui/filter-keys.pipe';
import { FrameService } from '../../core/frame.service';
import { HiddenByFiltersComponent } from '../../formengine/controls/list/hidden-by-filters.component';
import { ItemDirective } from '../../formengine/controls/list/item.directive';
import { FilterButtonComponent } from '../../formengine/controls/list/filter-button.component';
import { ListComponent } from '../../formengine/controls/list/list.component';
import { ListSearchComponent } from '../../formengine/controls/list/list-search.component';
import { PullToRefreshDirective } from '../../formengine/controls/list/pull-to-refresh.directive';
import type { CameraConfig, MapMarker } from '../../maps/map-marker';
import { MapComponent } from '../../maps/map/map.component';
import { ListWithMapComponent } from '../../maps/split/list-with-map.component';
import { MapSwitchComponent } from '../../maps/split/map-switch.component';
import { currentOwner } from '../../offline/cache/own-records';
import { ConfigService } from '../../company/config.service';
import { UxService } from '../../company/ux.service';
import type { WorkorderFilters } from '../workorder-filters';
import { WorkorderMapService, type WorkorderPin } from '../workorder-map/workorder-map.service';
import { FoundWorkorderComponent } from './found-workorder.component';
import { SearchFilters } from './search-filters';
import { SearchFailureComponent } from './search-failure.component';

const FILTERS = 'workorderSelectFilters';
const CAMERA = 'woSelectCameraConfig';
const TYPING_PAUSE = 500;

/** Finds a work order for a crew's day. The URL's team, day and time are passed on to the appointment. */
@Component({
  selector: 'workorder-select',
  imports: [
    FilterButtonComponent,
    FilterKeysPipe,
    FoundWorkorderComponent,
    HiddenByFiltersComponent,
    ItemDirective,
    ListComponent,
    ListSearchComponent,
    ListWithMapComponent,
    MapComponent,
    MapSwitchComponent,
    PullToRefreshDirective,
    SearchFailureComponent,
  ],
  templateUrl: './workorder-select.screen.html',
})
export class WorkorderSelectComponent {
  private readonly core = inject(CoreService);
  private readonly dataStore = inject(DataStoreService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly modal = inject(ModalService);
  /**
   * Taken once from the route's snapshot, so the team, day and time stay those with which the
   * screen was opened.
   */
  private readonly address = inject(ActivatedRoute).snapshot.params;
  /**
   * Saved along with the filters, so that they are restored only for the same owner.
   */
  private readonly owner = currentOwner(inject(HttpService));
  protected readonly config = inject(ConfigService);
  protected readonly store = inject(WorkorderMapService);
  protected readonly ux = inject(UxService);
  private readonly wmap = viewChild(MapComponent);

  private readonly searchFilters = new SearchFilters();
  protected readonly filters = this.searchFilters.now;
  protected readonly cameraConfig = signal<CameraConfig | undefined>(undefined);
  /** Whether the screen's stored filters and map position were read. */
  protected readonly isReady = signal(false);
  /**
   * Reading the stored settings counts as loading too, since no search has marked the results as
   * outdated by then.
   */
  protected readonly isLoading = computed(() => !this.isReady() || this.store.isOutdated());
  /**
   * Waits for the stored camera, so that a map created on this condition can start at the saved
   * position. It turns false again when a search finds nothing.
   */
  protected readonly hasMap = computed(() => this.isReady() && this.store.total() > 0);

  /**
   * Offline the total is given as 0, whatever the store still holds from an earlier search.
   */
  protected readonly searched = {
    list: { total: computed(() => (this.config.online() ? this.store.total() : 0)) },
    isOutdated: this.store.isOutdated,
    // Callers can pass their own pause; otherwise `TYPING_PAUSE` applies. Only the store's
    // `sought` text is updated without waiting.
    searchAfterWhile: (search: string, pause = TYPING_PAUSE) => {
      this.store.sought.set(search);
      this.core.afterWhile(this, () => this.change((filters) => filters.setText(search)), pause);
    },
  };
  protected readonly idOf = ({ id }: WorkorderRow) => id;

  constructor() {
    inject(FrameService).pageTitle.set(inject(TranslateService).instant('w.searchWorkorder'));
    // A constructor can't wait for the stored values, so their arrival is announced through
    // `isReady`, which the effect below follows.
    void this.restore();
    // at the start, and when the network is back
    effect(() => {
      // Read only to make the effect depend on it, so the effect runs again whenever the
      // connection changes.
      this.config.online();
      // `search` reads the filters. Without `untracked` each filter change would trigger this
      // effect as well, on top of the search that `change` already starts.
      if (this.isReady()) untracked(() => this.search());
    });
    // A sync before the settings are restored is ignored, as it would search with empty filters.
    // The first search follows from the effect anyway.
    this.core
      .on('sync')
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.isReady() && this.search());
    this.destroyRef.onDestroy(() => this.store.stop());
  }

  protected searchUnfiltered(): void {
    this.change((filters) => filters.leaveOut());
  }

  /**
   * Both the delayed typing and the filter dialog's callback end here, and either may come after
   * the user has left the screen. The check keeps them from saving or searching then.
   */
  private change(change: (filters: SearchFilters) => void): void {
    if (this.destroyRef.destroyed) return;
    change(this.searchFilters);
    // Not the same as `filters()` after an unfiltered search: this still contains the filters that
    // were left out, so the next visit starts with them.
    const filters = this.searchFilters.toStore();
    void this.dataStore.setJson(FILTERS, { owner: this.owner, filters });
    this.search();
  }

  /** Searches for work orders. `isForced` repeats the last search even if the filters are the same. */
  protected search(isForced = false): void {
    this.store.filter(this.filters(), isForced);
  }

  /**
   * The dialog works on its own copy and reports back through `apply`. Setting its result as a
   * whole also forgets filters that were left out earlier, so they don't return when the text is
   * deleted.
   */
  protected showFilters(): void {
    this.modal.show({
      component: 'workorderSelectFilters',
      filtersIO: this.filters(),
      // the text may have changed since
      apply: (applied: WorkorderFilters) =>
        this.change((filters) => filters.set({ ...applied, search: this.filters().search })),
    });
  }

  protected showDetails(workorderId: number): void {
    const { team_id, date, start_time } = this.address;
    const component = 'workorderSelectDetails';
    this.modal.show({ component, workorderId, team_id, date, start_time });
  }

  /**
   * Unlike a click on an unfolded row, this needs no check for a repeated choice, as the details
   * open in a dialog.
   */
  protected handleMarkerClick({ metaData }: MapMarker<Partial<WorkorderPin>>): void {
    if (metaData?.id) this.showDetails(Number(metaData.id));
  }

  protected changeCameraConfig(camera: CameraConfig): void {
    // A camera without a zoom, or with zoom 0, is ignored, so that it can't overwrite the last
    // usable position.
    if (!camera.zoom) return;
    // for the next map: this one goes when a search finds nothing
    this.cameraConfig.set(camera);
    void this.dataStore.setJson(CAMERA, camera);
  }

  protected showAllMarkers(): void {
    // The map may not be there, for example when nothing was found; then nothing happens.
    void this.wmap()?.centraliseMap({});
  }

  /**
   * Both values are read at the same time, and `isReady` is set last. Setting it earlier would let
   * the effect search before the filters are in place. Missing values leave the defaults: no
   * camera and an empty filter record.
   */
  private async restore(): Promise<void> {
    const [camera, kept] = await Promise.all([
      this.dataStore.getJsonAsync<CameraConfig>(CAMERA),
      this.dataStore.getJsonAsync<{ owner: string; filters: WorkorderFilters }>(FILTERS),
    ]);
    if (camera?.coordinate) this.cameraConfig.set(camera);
    // Filters saved by another owner are ignored, and the next change overwrites them, as there is
    // one record for all.
    if (kept?.owner === this.owner && kept.filters) this.searchFilters.set(kept.filters);
    this.isReady.set(true);
  }
}
