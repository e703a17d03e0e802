/*
 * Shows the client whose id is in the address, on the tab that its query names. Effects carry the
 * address into `ClientProfileService`, which loads and holds the client, and carry a new id from
 * there back into the address. The address that the user came from is kept from the opening until
 * the client is there, and then decides whether the project filters are dropped. Leaving the
 * screen closes the profile in the service.
 */
import {
  afterRenderEffect,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  untracked,
  viewChild,
} from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { NetworkService } from '../../core/network.service';
import { areIdsEqual, isTemporaryId } from '../../core/records';
import { IconComponent } from '../../core/ui/icon.component';
import { FrameService } from '../../core/frame.service';
import { ClientNotesComponent } from '../../messaging/notes/client-notes.component';
import { UxService } from '../../company/ux.service';
import { isAboutClient } from './is-about-client';
import { ClientProfileService } from './client-profile.service';
import { ClientProfileInfoComponent } from './info/client-profile-info.component';
import { ProfileMenuService } from './profile-menu.service';
import { ClientProfileProjectsComponent } from './projects/client-profile-projects.component';
import { ProjectFiltersService } from './projects/project-filters.service';
import { ClientProfileTasksComponent } from './tasks/client-profile-tasks.component';

interface Tab {
  id: number;
  name: string;
  label: string;
  count?: number;
}

/** The profile of a client: their data, projects, tasks and notes. The address says which tab is open. */
@Component({
  selector: 'client-profile',
  imports: [
    ClientNotesComponent,
    ClientProfileInfoComponent,
    ClientProfileProjectsComponent,
    ClientProfileTasksComponent,
    IconComponent,
    TranslatePipe,
  ],
  templateUrl: './client-profile.screen.html',
})
export class ClientProfileComponent {
  private readonly filters = inject(ProjectFiltersService);
  private readonly menus = inject(ProfileMenuService);
  private readonly route = inject(ActivatedRoute);
  private readonly router = inject(Router);
  private readonly ux = inject(UxService);
  protected readonly profile = inject(ClientProfileService);
  protected readonly online = inject(NetworkService).isOnline;

  private readonly params = toSignal(this.route.paramMap);
  private readonly query = toSignal(this.route.queryParamMap);
  /**
   * A missing or unreadable id becomes -1, because 0 means in the service that no profile is open.
   */
  private readonly id = computed(() => Number(this.params()?.get('id')) || -1);
  /**
   * Without the parameter this is 0 or NaN. Both are falsy, so `clientTab` falls back to 1 and an
   * effect below writes that tab into the address.
   */
  private readonly tab = computed(() => Number(this.query()?.get('tab')));
  protected readonly clientTab = computed(() => this.tab() || 1);

  protected readonly tabs = computed((): Tab[] => [
    { id: 1, name: 'clientTabInfo', label: 'cl.info' },
    { id: 2, name: 'clientTabProjects', label: 'cl.projects' },
    {
      id: 3,
      name: 'clientTabTasks',
      label: 'cl.tasks',
      count: this.profile.client()?.tasks?.length,
    },
    { id: 4, name: 'clientTabNotes', label: 'cl.notes' },
  ]);

  private readonly strip = viewChild.required<ElementRef<HTMLElement>>('strip');

  /** Address that the user came from; undefined once it has decided whether the projects' filters stay. */
  private before?: string;

  constructor() {
    inject(FrameService).pageTitle.set(inject(TranslateService).instant('cl.clientProfile'));
    effect(() => {
      const id = this.id();
      // `open` reads the service's `clientId`. If that were tracked, the effect would run again
      // when a load replaces a temporary id by the server's, and would reopen the client under the
      // old id.
      untracked(() => this.open(id));
    });
    effect(() => {
      if (!this.tab()) this.setClientTab(1);
    });
    // a client who was made offline has got the server's id
    effect(() => {
      const path = ['/estimator/client/profile', this.profile.clientId()];
      // Goes on only if the address has a temporary id and the service already a lasting one; 0
      // means that the profile is closed.
      if (!isTemporaryId(this.id()) || isTemporaryId(path[1]) || !path[1]) return;
      // A second navigation would cancel the one under way. The signal is tracked, so the effect
      // runs again when that one has ended.
      if (this.router.currentNavigation()) return;
      void this.router.navigate(path, { queryParamsHandling: 'preserve', replaceUrl: true });
    });
    effect(() => this.forgetFilters());
    // a small phone hasn't room for all of them
    afterRenderEffect(() => {
      // Read only to be tracked, so that another tab is scrolled into view as well.
      this.clientTab();
      this.tabs(); // the number of tasks makes its tab wider
      const active = this.strip().nativeElement.querySelector('._active');
      active?.scrollIntoView({ inline: 'center', block: 'nearest' });
    });
    // The service outlives the screen. Closing drops answers that are still to come, and resets
    // the id, so that the same client is loaded anew next time.
    inject(DestroyRef).onDestroy(() => this.profile.close());
  }

  protected setClientTab(tab: number): void {
    // Empty commands keep the path. As the address is replaced, going back leaves the profile
    // instead of stepping through its tabs.
    void this.router.navigate([], { queryParams: { tab }, replaceUrl: true });
  }

  protected menu(): void {
    this.menus.open(this.profile.client()!);
  }

  private open(id: number): void {
    // After a temporary id has been replaced in the address, the service already holds the new
    // one, so nothing is loaded twice.
    if (areIdsEqual(id, this.profile.clientId())) return;
    this.before = this.ux.previousUrl();
    void this.profile.open(id);
  }

  /** Drops the filters of the projects, unless the user comes from a screen about the same client. */
  private forgetFilters(): void {
    // Read first, so that the effect runs again when the client arrives; `before` is no signal and
    // wouldn't wake it.
    const client = this.profile.client();
    if (!client || this.before === undefined) return;
    if (!isAboutClient(this.before, client)) this.filters.forget();
    // The client's record is replaced with each change. Without this, a later one could drop
    // filters that the user has set since.
    this.before = undefined;
  }
}
