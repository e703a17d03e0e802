/*
 * Shows the crew data that FwDashboardService holds for one day and decides which day, tabs and
 * tracker widget the user gets. Once the configuration is done, an effect calls start(), which
 * hands a day to the service; a date the user picks goes to the service directly and is also
 * stored for the next start. What appears comes from signals computed from the service's data, the
 * permissions and the chosen tab, so no reply is handled here.
 */
import {
  Component,
  computed,
  effect,
  inject,
  signal,
  untracked,
  ViewEncapsulation,
  WritableSignal,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import type { Day } from '../../../../server/core/records';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { overRestart } from '../../core/over-restart';
import { IconComponent } from '../../core/ui/icon.component';
import { LoadFailureComponent } from '../../core/ui/load-failure.component';
import { FrameService } from '../../core/frame.service';
import { DatePickerComponent } from '../../formengine/controls/date/date-picker.component';
import { PullToRefreshDirective } from '../../formengine/controls/list/pull-to-refresh.directive';
import { refreshOnReturn } from '../../offline/lists/refresh-on-return.effect';
import { ConfigService } from '../../company/config.service';
import { UserService } from '../../signin/user.service';
import { TrackerService } from '../tracker/tracker.service';
import { TrackerWidgetComponent } from '../tracker/tracker-widget.component';
import { CrewInfoComponent } from './crew-info.component';
import { isLeader } from './dashboard.model';
import { DashboardUserComponent } from './dashboard-user.component';
import { FwDashboardService } from './fw-dashboard.service';

/** The days that the user chose last, and the day on which they did. */
interface ChosenDates {
  /**
   * The tracker's date when the choice was made. A choice made on 2025-03-18 no longer counts when
   * start() runs on 2025-03-19.
   */
  today: Day;
  /**
   * Only the first entry is read, and dateChanged() writes just one. With an empty list start()
   * falls back to today.
   */
  dates: Day[];
}

const KEY = 'fwdashboard';

/** The field worker's start screen: their crew on one day, its expenses and its working times. */
@Component({
  selector: 'fw-dashboard',
  imports: [
    CrewInfoComponent,
    DashboardUserComponent,
    DatePickerComponent,
    IconComponent,
    LoadFailureComponent,
    PullToRefreshDirective,
    TrackerWidgetComponent,
    TranslatePipe,
  ],
  templateUrl: './fw-dashboard.screen.html',
  styleUrl: './fw-dashboard.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class FwDashboardComponent {
  private readonly store = inject(DataStoreService);
  private readonly users = inject(UserService);
  private readonly tracker = inject(TrackerService);
  protected readonly config = inject(ConfigService);
  protected readonly crew = inject(FwDashboardService);

  protected readonly data = this.crew.data;
  /**
   * False while the day is still unknown, and also for a reply without a crew, whose teamId is -1.
   */
  protected readonly hasCrew = computed(() => (this.data()?.teamId ?? 0) > 0);
  /** Whether the user may see today only. */
  protected readonly isTodayOnly = computed(() => Number(this.config.permissions().RVCRO) === 1);
  /**
   * The arrow function puts off reading chosenTab, which isn't assigned yet while its own
   * initializer runs.
   */
  private readonly chosenTab: WritableSignal<number> = signal(
    overRestart('dashboardTab', () => this.chosenTab()) ?? 1,
  );
  protected readonly tabs = computed(() => {
    const data = this.data();
    const mayEditTimes = Number(this.config.permissions().TLCSTE) === 1;
    return [
      { id: 1, label: 'f.teamInfo' },
      { id: 2, label: 'f.expenses' },
      ...(data && mayEditTimes && isLeader(data, this.users.UserId())
        ? [{ id: 3, label: 'f.workTime' }]
        : []),
    ];
  });
  /**
   * The choice itself is kept when its tab is missing. With tab 3 chosen, tab 1 shows until the
   * data proves the user to be a leader, then tab 3 comes back.
   */
  protected readonly dashTab = computed(() =>
    this.tabs().some(({ id }) => id === this.chosenTab()) ? this.chosenTab() : 1,
  );
  protected readonly showTracker = signal(false);

  constructor() {
    const { pageTitle } = inject(FrameService);
    inject(TranslateService)
      .stream('s.dashboard')
      .pipe(takeUntilDestroyed())
      .subscribe((title: string) => pageTitle.set(title));
    void this.store.get('showTrackerOnDashboard').then((kept) => this.showTracker.set(!!kept));

    // once the company's zone is known, when the network comes or goes, and on a new day
    effect(() => {
      // Read only so that the effect runs again when the value changes.
      this.config.online();
      const today = this.tracker.date();
      const isTodayOnly = this.isTodayOnly();
      // With isTodayOnly, start() reaches crew.load() without waiting, and that reads the
      // service's date signal. Without untracked, the effect would depend on that date and run
      // again whenever it changes.
      if (this.config.done()) untracked(() => void this.start(today, isTodayOnly));
    });
    // what has waited is in the day now, or was refused
    inject(CoreService)
      .on('sync')
      .pipe(takeUntilDestroyed())
      .subscribe(() => void this.crew.load());
    refreshOnReturn(() => this.crew.refreshQuietly(), { whileOpen: true });
  }

  /** Opens the day that the user chose last if they did so today, otherwise today. */
  private async start(today: Day, isTodayOnly: boolean): Promise<void> {
    const kept = isTodayOnly ? null : await this.store.getJsonAsync<ChosenDates>(KEY);
    await this.crew.load((kept?.today === today && kept.dates[0]) || today);
  }

  protected dateChanged(date: Day | undefined): void {
    // Clearing the picker leaves the present day and the stored choice as they are.
    if (!date) return;
    const chosen: ChosenDates = { today: this.tracker.date(), dates: [date] };
    void this.store.setJson(KEY, chosen);
    void this.crew.load(date);
  }

  protected setTab(id: number): void {
    this.chosenTab.set(id);
  }
}
