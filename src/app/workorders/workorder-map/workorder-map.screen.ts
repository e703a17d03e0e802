/*
 * Connects the map page to the service that loads the work orders. Each reason to search, be it
 * the start, a change of network, a sync or the filter dialog, ends in `applyFilters`, which hands
 * the current filters to the store. The store loads page by page, and this screen tells it when
 * the markers are drawn so that the second page can follow. Failures come back through a signal
 * and are shown as messages.
 */
import { Component, effect, inject, untracked, viewChild, ViewEncapsulation } from '@angular/core';
import { takeUntilDestroyed, toObservable } from '@angular/core/rxjs-interop';
import { RouterLink } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { skip } from 'rxjs';
import { ModalService } from '../../core/modal/modal.service';
import { deepClone } from '../../core/records';
import { FilterKeysPipe } from '../../core/ui/filter-keys.pipe';
import { IconComponent } from '../../core/ui/icon.component';
import { FrameService } from '../../core/frame.service';
import { FilterButtonComponent } from '../../formengine/controls/list/filter-button.component';
import { WInputComponent } from '../../formengine/controls/input/winput.component';
import type { MapMarker } from '../../maps/map-marker';
import { MapComponent } from '../../maps/map/map.component';
import { FilteredMapPage } from '../../maps/markers/map-page.base';
import { AskService } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import type { EntityFilters, ListFilters } from '../../company/filters/filters.model';
import { WorkorderService } from '../workorder.service';
import { WorkorderMapService, type WorkorderPin } from './workorder-map.service';

const LIST = '/estimator/workorder/list';

/** Shows the work orders on a map. A tap on a pin opens the project. */
@Component({
  selector: 'app-workorder-map',
  imports: [
    FilterButtonComponent,
    FilterKeysPipe,
    IconComponent,
    MapComponent,
    RouterLink,
    TranslatePipe,
    WInputComponent,
  ],
  templateUrl: './workorder-map.screen.html',
  styleUrl: './workorder-map.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class WorkorderMapComponent extends FilteredMapPage<'workorderListMapFilters'> {
  private readonly modal = inject(ModalService);
  private readonly workorders = inject(WorkorderService);
  protected readonly config = inject(ConfigService);
  protected readonly store = inject(WorkorderMapService);
  protected readonly wmap = viewChild(MapComponent);

  protected readonly list = LIST;

  constructor() {
    super({
      cameraConfig: 'WorkorderMapCameraConfig',
      filters: 'workorderListMapFilters',
      onLoadCentrilize: true,
      typingPause: 500,
    });
    const { pageTitle } = inject(FrameService);
    // `stream` emits again when the language changes, so the title follows it while the screen is
    // open.
    inject(TranslateService)
      .stream('c.workorders')
      .pipe(takeUntilDestroyed())
      .subscribe((title) => pageTitle.set(title));

    // at the start, and when the network is back
    effect(() => {
      // Read just to make the effect depend on it; the value isn't used.
      this.config.online();
      // `applyFilters` reads the filters signal. Without `untracked`, each change of the filters
      // would run this effect too.
      untracked(() => this.applyFilters());
    });
    // On this event the store also forgets its last request. Otherwise it would take the unchanged
    // filters for a repeated search and return without asking the server.
    this.core
      .on('sync')
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.applyFilters());
    // The top bar says that there is no network.
    const ask = inject(AskService);
    // `toObservable` first emits the present value, which may be a failure from an earlier visit,
    // as the store is shared. `skip(1)` drops it.
    toObservable(this.store.failure)
      .pipe(skip(1), takeUntilDestroyed())
      .subscribe((failure) => {
        if (failure && failure.failure !== 'offline') ask.tell(failure);
      });
    // Ends a search that is still loading, so that the next visit starts it afresh. A finished
    // search isn't affected.
    this.destroyRef.onDestroy(() => this.store.stop());
    void this.setCameraConfig();
  }

  applyFilters(): void {
    this.store.filter(this.filters());
  }

  override markersUpdated(): void {
    super.markersUpdated();
    // Without this signal the store waits its full 5000 ms before it goes on to the second page.
    this.store.pinsShown$.next();
  }

  protected showFilters(): void {
    // The dialog hands back the search text with the filters, so it must have what was typed last.
    this.search();
    // The dialog works on a copy, so its edits don't reach the page's filters until `apply` runs.
    this.modal.show({
      component: 'listFilters',
      page: 'workorder',
      map: true,
      skipSearch: true,
      filters: deepClone(this.filters()),
      apply: (filters: ListFilters) => {
        // Must come before `applyFilters`, which reads this signal.
        this.filters.set(filters as EntityFilters);
        this.applyFilters();
      },
    });
  }

  protected handleMarkerClick({ metaData }: MapMarker<Partial<WorkorderPin>>): void {
    const { id, leadId } = metaData ?? {};
    // Markers without a lead id ignore the tap, as there is no project to open.
    if (leadId) void this.workorders.navigateToProfile(Number(id), leadId);
  }
}
