import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { KeptInputService } from '../../../offline/input/kept-input.service';
import type { ScheduleEventModel } from '../../../company/models/schedule.model';
import { UxService } from '../../../company/ux.service';
import { changedEvents } from '../event-changes';

export interface AppointmentDraft {
  /** The new event, and those that the user has changed. */
  events: ScheduleEventModel[];
  /** The changed events as they were when the user began. */
  seen: ScheduleEventModel[];
  /** Whether the user has saved these changes, and they aren't in the queue yet. */
  isBeingSaved?: boolean;
}

const nameOf = (teamId: number, date: string) => `appointment ${teamId} ${date}`;

/**
 * Unsaved changes of a crew's day. They are restored when the user returns from a work order's profile or PDF or with a
 * chosen work order, and after a restart; otherwise the day opens as it was saved. Changes that were being saved when the app
 * ended are restored in any case, unless the plan has changed there since.
 */
@Service()
export class AppointmentDraftService {
  private readonly kept = inject(KeptInputService);
  private readonly router = inject(Router);
  private readonly ux = inject(UxService);

  keep(teamId: number, date: string, draft?: AppointmentDraft): void {
    const name = nameOf(teamId, date);
    void (draft?.events.length ? this.kept.keep(name, draft) : this.kept.drop(name));
  }

  /** `events` are those of the crew's day as the plan has them now. */
  async read(
    teamId: number,
    date: string,
    events: ScheduleEventModel[],
  ): Promise<AppointmentDraft> {
    const isReturning = this.isReturning();
    const draft = await this.kept.read<AppointmentDraft>(nameOf(teamId, date));
    const isCutOff = draft?.isBeingSaved && !changedEvents(events, draft.seen).length;
    return draft && (isReturning || isCutOff) ? draft : { events: [], seen: [] };
  }

  /** Whether the user has just chosen the work order for the new event, and hasn't come back to an earlier booking. */
  isAfterChoice(): boolean {
    return !this.isBack() && this.ux.previousUrl().startsWith('/estimator/workorder/select/');
  }

  private isReturning(): boolean {
    return this.isBack() || !this.ux.previousUrl() || this.isAfterChoice();
  }

  private isBack(): boolean {
    const navigation = this.router.currentNavigation() ?? this.router.lastSuccessfulNavigation();
    return navigation?.trigger === 'popstate';
  }
}
