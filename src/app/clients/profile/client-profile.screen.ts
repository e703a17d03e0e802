import { Component, computed, DestroyRef, effect, inject, untracked } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { IconComponent } from '../../core/ui/icon.component';
import { UiService } from '../../core/ui/ui.service';
import { ClientNotesComponent } from '../../messaging/notes/client-notes.component';
import { ClientInfoComponent } from '../client-card/client-info.component';
import { ClientProfileService } from './client-profile.service';
import { ClientProfileProjectsComponent } from './projects/client-projects.component';

interface Tab {
  id: number;
  name: string;
  label: string;
  count?: number;
}

/** A client: who that is, what was done for them, what is to do, and what was said. The address says which tab is open. */
@Component({
  selector: 'client-profile',
  imports: [
    ClientInfoComponent,
    ClientNotesComponent,
    ClientProfileProjectsComponent,
    IconComponent,
    TranslatePipe,
  ],
  templateUrl: './client-profile.screen.html',
})
export class ClientProfileComponent {
  private readonly route = inject(ActivatedRoute);
  private readonly router = inject(Router);
  protected readonly profile = inject(ClientProfileService);

  private readonly params = toSignal(this.route.paramMap);
  private readonly query = toSignal(this.route.queryParamMap);
  protected readonly clientTab = computed(() => Number(this.query()?.get('tab')) || 1);

  protected readonly tabs = computed((): Tab[] => [
    { id: 1, name: 'clientTabInfo', label: 'cl.info' },
    { id: 2, name: 'clientTabProjects', label: 'cl.projects' },
    {
      ...{ id: 3, name: 'clientTabTasks', label: 'cl.tasks' },
      count: this.profile.client()?.tasks?.length,
    },
    { id: 4, name: 'clientTabNotes', label: 'cl.notes' },
  ]);

  constructor() {
    inject(UiService).pageTitle.set(inject(TranslateService).instant('cl.clientProfile'));
    effect(() => {
      const id = Number(this.params()?.get('id'));
      untracked(() => void this.profile.load(id, true));
    });
    inject(DestroyRef).onDestroy(() => this.profile.close());
  }

  protected setClientTab(tab: number): void {
    void this.router.navigate([], { queryParams: { tab }, replaceUrl: true });
  }
}
