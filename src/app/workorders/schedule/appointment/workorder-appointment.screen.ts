/*
 * Reads a request from the URL's query and loads the teams for one day, then picks out the team
 * that the request names. The day comes from the request or, without one there, is today in the
 * company's timezone; the date picker can replace it later. Every load goes through one method,
 * which drops answers that have been overtaken.
 */
import {
  Component,
  computed,
  effect,
  inject,
  signal,
  untracked,
  ViewEncapsulation,
} from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { DateTz } from '../../../core/dates';
import { IconComponent } from '../../../core/ui/icon.component';
import { LoadFailureComponent } from '../../../core/ui/load-failure.component';
import { FrameService } from '../../../core/frame.service';
import { DatePickerComponent } from '../../../formengine/controls/date/date-picker.component';
import { ConfigService } from '../../../company/config.service';
import type { TeamModel } from '../../../company/models/schedule.model';
import { ScheduleService } from '../schedule.service';
import { readRequest } from './appointment-plan';
import { WorkorderAppointmentTeamComponent } from './workorder-appointment-team.component';

/** Books a work order for a crew, or changes the crew's day. The URL names the crew and the day. */
@Component({
  selector: 'workorder-appointment',
  imports: [
    DatePickerComponent,
    IconComponent,
    LoadFailureComponent,
    TranslatePipe,
    WorkorderAppointmentTeamComponent,
  ],
  templateUrl: './workorder-appointment.screen.html',
  styleUrl: './workorder-appointment.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class WorkorderAppointmentPageComponent {
  private readonly schedule = inject(ScheduleService);
  protected readonly config = inject(ConfigService);

  /**
   * With requireSync the signal has a value from the start, so readRequest never gets undefined;
   * the route's params emit on subscription.
   */
  private readonly query = toSignal(inject(ActivatedRoute).queryParamMap, { requireSync: true });
  protected readonly request = computed(() => readRequest(this.query()));
  protected readonly date = signal('');
  protected readonly selectedTeam = signal<TeamModel | undefined>(undefined);
  protected readonly state = signal<'loading' | 'failed' | 'done'>('loading');

  constructor() {
    const { pageTitle } = inject(FrameService);
    inject(TranslateService)
      .stream('w.workorderSchedule')
      .pipe(takeUntilDestroyed())
      .subscribe((title) => pageTitle.set(title));
    // The company's day and its steps come with the configuration. A link may lead from one appointment to another.
    effect(() => {
      const { date } = this.request();
      if (!this.config.done()) return;
      // Untracked, because load reads signals before its first await; tracked, they would make a
      // later change start this effect again and undo the picked day.
      untracked(() => void this.load(date ?? DateTz.getDateInTz(this.config.timezone())));
    });
    effect(() => {
      // The state is read untracked: otherwise a failure while online would trigger the next
      // attempt at once, in an endless loop. The retry keeps the day on display, not the URL's.
      if (this.config.online() && untracked(this.state) === 'failed') {
        untracked(() => void this.load());
      }
    });
  }

  protected async load(date = this.date()): Promise<void> {
    const request = this.request();
    this.date.set(date);
    this.selectedTeam.set(undefined);
    this.state.set('loading');
    const isThere = await this.schedule.loadTeams(date);
    // the user has gone on to another one
    if (request !== this.request() || date !== this.date()) return;
    // Stays undefined if the day has no team with that id, though the state still becomes 'done'.
    this.selectedTeam.set(this.schedule.teams().find(({ _id }) => _id === request.teamId));
    this.state.set(isThere ? 'done' : 'failed');
  }

  /**
   * A cleared picker is ignored, so the last day stays loaded.
   */
  protected onDateChange(date: string | undefined): void {
    if (date) void this.load(date);
  }
}
