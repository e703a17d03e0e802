/*
 * Joins the map page to its marker store. The constructor starts the loads and repeats them on
 * events: a change of the network state, a return to the page, a sync, a new connection or a
 * reported position. Filters go from the page to the store, which works out the visible markers
 * from those it already holds, so filtering needs no new load of leads. Subscriptions end with the
 * component, and each await in openAbove is followed by a check that the page is still there.
 */
import { Component, effect, inject, untracked, viewChild, ViewEncapsulation } from '@angular/core';
import { takeUntilDestroyed, toObservable } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Router, RouterLink } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { filter, firstValueFrom, merge, skip } from 'rxjs';
import { ModalService } from '../../core/modal/modal.service';
import { deepClone } from '../../core/records';
import { IconComponent } from '../../core/ui/icon.component';
import { FrameService } from '../../core/frame.service';
import { FilterButtonComponent } from '../../formengine/controls/list/filter-button.component';
import { WInputComponent } from '../../formengine/controls/input/winput.component';
import type { MapMarker } from '../../maps/map-marker';
import { MapComponent } from '../../maps/map/map.component';
import { FilteredMapPage } from '../../maps/markers/map-page.base';
import { ChatSocketService } from '../../messaging/chat-socket.service';
import { refreshOnReturn } from '../../offline/lists/refresh-on-return.effect';
import { AskService } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import type { LeadMapFilters } from '../../company/filters/filters.model';
import { UxService } from '../../company/ux.service';
import { asMappedLead } from '../lead-marker';
import { LeadMenuService } from '../lead-menu.service';
import { LeadService } from '../lead.service';
import { LeadKeysPipe } from './lead-keys.pipe';
import { LeadMapService } from './lead-map.service';

/** The map of leads, tasks and users. `lead_id` in the address opens it close above that lead. */
@Component({
  selector: 'app-lead-map',
  imports: [
    FilterButtonComponent,
    IconComponent,
    LeadKeysPipe,
    MapComponent,
    RouterLink,
    TranslatePipe,
    WInputComponent,
  ],
  templateUrl: './lead-map.screen.html',
  styleUrl: './lead-map.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class LeadMapComponent extends FilteredMapPage<'leadMap'> {
  private readonly ask = inject(AskService);
  private readonly leads = inject(LeadService);
  private readonly menu = inject(LeadMenuService);
  private readonly modal = inject(ModalService);
  private readonly router = inject(Router);
  private readonly ux = inject(UxService);
  protected readonly config = inject(ConfigService);
  protected readonly store = inject(LeadMapService);
  protected readonly wmap = viewChild(MapComponent);

  protected readonly kinds = [
    { name: 'leads', label: 's.leadsInline' },
    { name: 'tasks', label: 's.tasksInline' },
    { name: 'users', label: 's.usersInline' },
  ] as const;

  constructor() {
    super({
      cameraConfig: 'LeadMapCameraConfig',
      filters: 'leadMap',
      onLoadCentrilize: true,
    });
    const { pageTitle } = inject(FrameService);
    inject(TranslateService)
      .stream('s.leadMap')
      .pipe(takeUntilDestroyed())
      .subscribe((title) => pageTitle.set(title));

    // at the start, and when the network is back
    effect(() => {
      // Read only to make the effect depend on it. The effect also runs when the network goes, but
      // an unforced load within ten seconds of the last one asks for nothing.
      this.config.online();
      // Signals that the call reads before its first await would otherwise become dependencies of
      // the effect too.
      untracked(() => void this.store.loadLeadsTasks());
    });
    refreshOnReturn(() => this.store.loadLeadsTasks());
    // What was loaded as the network came back lacks the addresses that were still waiting to be sent.
    this.core
      .on('sync')
      .pipe(takeUntilDestroyed())
      .subscribe(() => void this.store.loadLeadsTasks(true));
    // Positions that were reported while the connection was broken are missed.
    const chat = inject(ChatSocketService);
    // toObservable gives the current value first, and skip(1) drops it, so only a later change of
    // the connections counts. With the users' tab off nothing is asked; applyFilters loads the
    // positions when filters are applied again.
    merge(toObservable(chat.connections).pipe(skip(1)), chat.newTrackingData)
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.filters().tabs.users && void this.store.loadUsers());
    // A load that failed before the map opened is repeated now. The top bar says that there is no network.
    toObservable(this.store.failure)
      .pipe(skip(1), takeUntilDestroyed())
      .subscribe((failure) => {
        // The store sets the failure to undefined when a load begins, so the empty value is passed
        // over here.
        if (failure && failure.failure !== 'offline') this.ask.tell(failure);
      });

    const leadId = inject(ActivatedRoute).snapshot.queryParamMap.get('lead_id');
    if (leadId) void this.openAbove(leadId);
    else void this.setCameraConfig();
  }

  applyFilters(filters: LeadMapFilters = this.filters()): void {
    this.filters.set(filters);
    this.leads.filters.set(filters);
    this.store.filter(filters);
    void this.store.loadUsers();
  }

  protected showFilters(): void {
    // The dialog hands back the search text with the filters, so it must have what was typed last.
    this.search();
    // The dialog works on a copy, so the filters in use stay as they are until it calls submit.
    this.modal.show({
      component: 'leadMapFilters',
      filters: deepClone(this.filters()),
      submit: (filters: LeadMapFilters) => this.applyFilters(filters),
    });
  }

  protected handleMarkerClick({ mId }: MapMarker): void {
    // "task12" gives the kind "task" and the id "12". The ids "office" and "user5" don't match, so
    // both stay undefined and the tap does nothing.
    const [, kind, id] = /^(lead|task)(\d+)$/.exec(mId) ?? [];
    if (kind === 'lead') void this.menu.openLead(id);
    if (kind === 'task') void this.router.navigateByUrl(`/estimator/task/${id}`);
  }

  private async openAbove(leadId: string): Promise<void> {
    // toObservable needs an injection context. It has one because the constructor calls this
    // method and nothing has been awaited yet.
    const isThere$ = toObservable(this.store.markersLoaded).pipe(
      filter((state) => state !== 'waiting'),
    );
    // If the page is destroyed first, the stream ends without a value. The default then lets the
    // promise resolve instead of rejecting.
    await firstValueFrom(isThere$, { defaultValue: undefined });
    if (this.destroyRef.destroyed) return;
    const id = `lead${leadId}`;
    // A function, because a load that ends during an await can replace or remove the marker.
    const find = () => this.store.allMarkers().find(({ mId }) => mId === id);
    if (!find()) {
      const lead = await this.leads.fetch(leadId);
      // Without this check, historyBack could take the user away from a page opened in the
      // meantime.
      if (this.destroyRef.destroyed) return;
      if (!lead) return this.ux.historyBack();
      this.store.addLead(asMappedLead(lead));
    }
    // Kept in case a load that ends during the search removes the marker, as take does with leads
    // that its reply lacks.
    const marker = find()!;
    // A failed search is only logged, and the camera then goes to where the marker stands.
    await this.store.findPlace(id).catch(console.error);
    if (!this.destroyRef.destroyed) this.setCameraCoordinate((find() ?? marker).coordinate);
  }
}
