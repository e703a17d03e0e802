import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { CoreService } from '../../../core/core.service';
import type { ScheduleEventModel } from '../../../signin/models/schedule.model';
import { UxService } from '../../../signin/ux.service';

interface Draft {
  teamId: number;
  date: string;
  /** Only those that the user has changed, and the new one. */
  events: ScheduleEventModel[];
  /** The changed ones as the user saw them before. */
  seen: ScheduleEventModel[];
}

/**
 * What the user hasn't saved yet of a crew's day. It is there again when he steps back from a work order's profile or PDF,
 * and when he comes with a work order that he has chosen; whoever opens the day anew finds it as it is.
 */
@Service()
export class AppointmentDraftService {
  private readonly router = inject(Router);
  private readonly ux = inject(UxService);
  private draft?: Draft;

  constructor() {
    inject(CoreService)
      .on('logout')
      .subscribe(() => (this.draft = undefined));
  }

  keep(draft: Draft): void {
    this.draft = draft;
  }

  take(teamId: number, date: string): Pick<Draft, 'events' | 'seen'> {
    const { draft } = this;
    this.draft = undefined;
    const isIt = draft?.teamId === teamId && draft.date === date;
    return isIt && this.isReturning() ? draft : { events: [], seen: [] };
  }

  private isReturning(): boolean {
    const navigation = this.router.currentNavigation() ?? this.router.lastSuccessfulNavigation();
    const isBack = navigation?.trigger === 'popstate';
    return isBack || this.ux.previousUrl().startsWith('/estimator/workorder/select/');
  }
}
