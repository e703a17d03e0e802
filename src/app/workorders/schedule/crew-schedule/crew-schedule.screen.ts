import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  Injector,
  linkedSignal,
  signal,
  untracked,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Params, Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { CoreService } from '../../../core/core.service';
import { DateTz, formatDate } from '../../../core/dates';
import { everyMinute } from '../../../core/every-minute';
import { whenUserPauses } from '../../../core/idle';
import { ModalService } from '../../../core/modal/modal.service';
import { onReturn } from '../../../core/on-return';
import { overRestart } from '../../../core/over-restart';
import { IconComponent } from '../../../core/ui/icon.component';
import { LoadFailureComponent } from '../../../core/ui/load-failure.component';
import type { MenuItem } from '../../../core/ui/menu-actions';
import { FrameService } from '../../../core/frame.service';
import { DatePickerComponent } from '../../../formengine/controls/date/date-picker.component';
import { isAbout } from '../../../offline/calls';
import { ReplayService } from '../../../offline/replay/replay.service';
import type { Entry } from '../../../offline/queue/waiting-work';
import { ConfigService } from '../../../company/config.service';
import { SCHEDULE_STEP } from '../../../company/configuration.model';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type { TeamModel } from '../../../company/models/schedule.model';
import { WorkorderService } from '../../workorder.service';
import type { BookingStep } from '../appointment/appointment-plan';
import { clockAt, minutesOf, Span, spanOf } from '../schedule-times';
import { ScheduleService } from '../schedule.service';
import { CrewColumnComponent, Opened } from './crew-column.component';
import { CrewFiguresComponent } from './crew-figures.component';
import { TeamNotesComponent } from './team-notes.component';

const APPOINTMENT = '/estimator/workorder/appointment';
const HOUR = 60;
/** Minimum width of a crew's column in pixels, as in the style sheet. */
const COLUMN = 184;
/** Minimum width in pixels of the column with the times. */
const TIMES = 52;

const dayIn = (text: string | null) => /^\d{4}-\d\d-\d\d$/.exec(text ?? '')?.[0];

/**
 * The office's schedule of a day, with a column for each crew. With `id` and `no` in the URL, it books that work order.
 */
@Component({
  selector: 'crew-schedule',
  imports: [
    CrewColumnComponent,
    CrewFiguresComponent,
    TeamNotesComponent,
    DatePickerComponent,
    IconComponent,
    LoadFailureComponent,
    MoneyPipe,
    TranslatePipe,
  ],
  host: { '(document:keydown.escape)': 'selectedEvent.set(undefined)' },
  templateUrl: './crew-schedule.screen.html',
  styleUrl: './crew-schedule.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class CrewScheduleComponent {
  private readonly destroyRef = inject(DestroyRef);
  private readonly injector = inject(Injector);
  private readonly modal = inject(ModalService);
  private readonly replay = inject(ReplayService);
  private readonly router = inject(Router);
  private readonly workorders = inject(WorkorderService);
  protected readonly config = inject(ConfigService);
  protected readonly schedule = inject(ScheduleService);

  private readonly query = toSignal(inject(ActivatedRoute).queryParamMap, { requireSync: true });
  protected readonly workorderId = computed(() => Number(this.query().get('id')) || 0);
  protected readonly workorderNo = computed(() => this.query().get('no') ?? '');

  /** The shown day. It is in the URL too, so that it is still there after a restart. */
  protected readonly date = signal(
    dayIn(this.query().get('date')) ||
      (!this.schedule.isToday && this.schedule.date()) ||
      this.today(),
  );
  protected readonly teams = this.schedule.teams;
  private readonly plan = viewChild<ElementRef<HTMLElement>>('plan');
  protected readonly hasFailed = signal(false);
  protected readonly isEditCrews = signal(false);
  protected readonly isShowStats = signal(false);
  /** The event that can be moved and resized, for as long as it is there. */
  protected readonly selectedEvent = linkedSignal<unknown[], number | undefined>({
    source: () => this.teams().flatMap(({ events }) => events.map(({ _id }) => _id)),
    computation: (ids, before) => (ids.includes(before?.value) ? before?.value : undefined),
  });
  /** The days to which a crew is to be copied, by the crew's id. */
  protected readonly selectedDates = signal<Record<number, string[]>>({});

  /** Maximum number of columns in view when a day opens, which starts at its first crew. */
  private columnsInSight = Math.ceil(innerWidth / COLUMN);

  protected readonly heads = computed(() =>
    this.teams().map((team) => {
      const { _id, crewId, leaderId, leader, items = [] } = team;
      const people = items.filter(({ type }) => type === 'user');
      const others = people.filter((person) => person._id !== leaderId).length;
      return {
        team,
        id: _id!,
        others,
        crew: this.config.crew(crewId).name,
        leader: leader?.fullName,
        isOneDay: team.dateStart === team.dateEnd,
      };
    }),
  );

  /** The day whose first frame is on screen; "" while no day is shown. */
  private readonly drawnDay = signal('');
  /** The crews to draw: until the day's first frame is there, only those in sight. */
  protected readonly shownHeads = computed(() => {
    const isDrawn = this.drawnDay() === this.schedule.date();
    return isDrawn ? this.heads() : this.heads().slice(0, this.columnsInSight);
  });

  /** The hours that the grid shows: the company's crew day, extended by whole hours for events outside it. */
  protected readonly hours = computed(
    (): Span => {
      const steps = this.config.timeSteps();
      const spans = this.teams().flatMap(({ events }) => events.map(spanOf));
      const [first, last] = [steps[0], steps[steps.length - 1]].map(minutesOf);
      const start = Math.min(...spans.map((span) => span.start));
      const end = Math.min(24 * HOUR, Math.max(...spans.map((span) => span.end)));
      return {
        start: start < first ? Math.floor(start / HOUR) * HOUR : first,
        end: end > last ? Math.ceil(end / HOUR) * HOUR : last,
      };
    },
    { equal: (one, other) => one.start === other.start && one.end === other.end },
  );
  protected readonly label = computed(() => {
    this.config.timeFormat(); // a new time format clears the cache
    const labels = new Map<string, string>();
    return (clock: string) => {
      const label = labels.get(clock) ?? formatDate(this.config, clock, 'time');
      labels.set(clock, label);
      return label;
    };
  });
  protected readonly stepsPerHour = HOUR / SCHEDULE_STEP;
  /** The times beside the grid, with a line for each step. Only whole hours are named. */
  protected readonly times = computed(() => {
    const { start, end } = this.hours();
    const lines = Array.from({ length: (end - start) / SCHEDULE_STEP + 1 }, (_, step) => {
      const time = start + step * SCHEDULE_STEP;
      // an empty last line would have no height
      return time % HOUR ? ' ' : this.label()(clockAt(time % (24 * HOUR)));
    });
    return lines.join('\n');
  });

  constructor() {
    const { pageTitle } = inject(FrameService);
    inject(TranslateService)
      .stream('u.crewSchedule')
      .pipe(takeUntilDestroyed())
      .subscribe((title) => pageTitle.set(title));
    let isStart = true;
    // at the start, and when the network is back; queued changes are sent first, and "sync" then reloads the day
    effect(() => {
      this.config.online();
      untracked(() => {
        if (isStart) void this.load(this.date());
        else if (this.hasFailed() || !this.replay.unsent()) void this.load();
      });
      isStart = false;
    });
    // the server's day now includes the teams and events that were queued
    inject(CoreService)
      .on('sync')
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.renew());
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // the side menu and the times take their part of the window
    afterNextRender({
      read: () => {
        const { clientWidth } = host.parentElement!;
        this.columnsInSight = Math.ceil((clientWidth - TIMES) / COLUMN);
      },
    });
    effect((onCleanup) => {
      const date = this.schedule.date();
      if (!this.teams().length) return this.drawnDay.set('');
      const show = () => setTimeout(() => this.drawnDay.set(date));
      const frame = requestAnimationFrame(show);
      onCleanup(() => cancelAnimationFrame(frame));
    });
    this.keepPlace();
    onReturn(() => this.isUpToDate() && this.renew());
    everyMinute(async () => {
      await whenUserPauses();
      if (this.isUpToDate()) this.renew();
    });
  }

  private today(): string {
    return DateTz.getDateInTz(this.config.timezone());
  }

  /** Remembers the scroll position, for when the user returns from a job or the app restarts. */
  private keepPlace(): void {
    const { schedule } = this;
    schedule.place = overRestart('schedule', () => schedule.place) ?? schedule.place;
    effect((onCleanup) => {
      const plan = this.plan()?.nativeElement;
      if (!plan) return;
      const date = untracked(this.date);
      const { place } = schedule;
      if (place?.date === date) plan.scrollTo(place.left, place.top);
      const note = () => (schedule.place = { date, left: plan.scrollLeft, top: plan.scrollTop });
      plan.addEventListener('scroll', note, { passive: true });
      onCleanup(() => plan.removeEventListener('scroll', note));
    });
  }

  /** Whether the server has answered all of the user's changes to the schedule. */
  private isUpToDate(): boolean {
    const isWaiting = ({ path, note }: Entry) =>
      isAbout(path, 'crew', 'day') && note.refusal === undefined;
    const isSettled = this.schedule.isSettled() && !this.replay.waiting().some(isWaiting);
    return isSettled && this.config.online() && !this.destroyRef.destroyed;
  }

  /** Loads what colleagues have changed, without being asked. */
  private renew(): void {
    const isOver = this.dayToLoad() !== this.date();
    void (isOver || this.hasFailed() ? this.load() : this.schedule.refresh());
  }

  /** The shown day. After midnight, "Today" becomes the new day. */
  private dayToLoad(): string {
    return this.schedule.isToday ? this.today() : this.date();
  }

  protected onChangeDate(date: string | undefined): void {
    if (!date) return;
    this.selectedEvent.set(undefined);
    void this.load(date);
  }

  protected async load(date = this.dayToLoad()): Promise<void> {
    this.date.set(date);
    this.hasFailed.set(false);
    const loaded = this.schedule.loadTeams(date);
    this.showDay(); // while the server answers: it would delay the day's first frame
    const isThere = await loaded;
    // the result of a replaced request doesn't count
    if (!this.schedule.loading()) this.hasFailed.set(!isThere);
    this.showDay(); // again, in case the screen was still being opened
  }

  /**
   * Writes the day to the URL, unless it is today: a schedule left open on today then shows the new day the next
   * morning.
   */
  private showDay(): void {
    if (this.destroyRef.destroyed || this.router.currentNavigation()) return;
    const date = this.date() === this.today() ? null : this.date();
    if (this.query().get('date') !== date) this.ask({ date });
  }

  private ask(queryParams: Params): void {
    void this.router.navigate([], { queryParams, queryParamsHandling: 'merge', replaceUrl: true });
  }

  // ── crews ──

  protected openMenu({ team, id, crew, leader }: ReturnType<typeof this.heads>[number]): void {
    const isOffline = !this.config.online();
    const items: MenuItem[] = [
      { name: 'edit', title: 'Edit team', click: () => this.openTeam(id) },
      {
        name: 'workorderPDF',
        title: 'Workorders overview PDF',
        hidden: isOffline,
        click: () => this.showTeamPdf(id),
      },
      {
        name: 'route',
        hidden: isOffline,
        click: () => this.modal.show({ component: 'routes', team }),
      },
      { name: 'delete', click: () => this.schedule.deleteTeam(id) },
    ];
    this.config.openMenu(items, crew, leader);
  }

  /**
   * Opens the editor of a crew with its current members and whoever is free now. Without network it offers those who
   * were free when the day was loaded.
   */
  private async openTeam(id: number): Promise<void> {
    const date = this.date();
    const isOnline = this.config.online();
    const [free] = isOnline
      ? await Promise.all([this.schedule.getTeamFreeMembers(id), this.schedule.refresh()])
      : [];
    const team = this.teams().find(({ _id }) => _id === id);
    // a colleague may have locked it just now
    const canOpen = !!team && !team.isClosed && (free || !isOnline);
    if (!canOpen || date !== this.date() || this.destroyRef.destroyed) return;
    this.modal.show({
      component: 'teamEditor',
      date,
      team,
      freeMembers: free?.freeMembers,
      freeEquipments: free?.freeItems,
    });
  }

  protected openCreateTeamModal(): void {
    this.modal.show({ component: 'teamEditor', date: this.date() });
  }

  protected async showTeamPdf(id: number): Promise<void> {
    if ((await this.schedule.settle()) !== 'taken' || this.destroyRef.destroyed) return;
    const url = `${this.config.url()}schedule/workorder_overview/${id}`;
    await this.router.navigate(['/pdf'], { queryParams: { url } });
  }

  protected editNotes(isOn: boolean): void {
    this.isEditCrews.set(isOn);
    this.isShowStats.set(false);
    // they stand above the hours
    if (isOn) this.plan()?.nativeElement.scrollTo({ top: 0 });
  }

  protected showStats(isOn: boolean): void {
    this.isShowStats.set(isOn);
    // on a low screen they stand below the hours
    const plan = this.plan()?.nativeElement;
    const show = () => plan?.querySelector('.plan-figures')?.scrollIntoView({ block: 'end' });
    if (isOn) afterNextRender(show, { injector: this.injector });
  }

  protected pickDates(id: number, dates: string[]): void {
    this.selectedDates.update((all) => ({ ...all, [id]: dates }));
  }

  protected async copyTeam(id: number): Promise<void> {
    const dates = this.selectedDates()[id] ?? [];
    if (!dates.length || !(await this.schedule.copyTeam(id, dates))) return;
    this.pickDates(id, []);
    this.isEditCrews.set(false);
  }

  // ── appointments ──

  protected openEvent(team: TeamModel, { _id, startDate, workorderId }: Opened): void {
    if (team.isClosed) return;
    const preselected = this.workorderId();
    void this.router.navigate([APPOINTMENT], {
      queryParams: {
        team_id: team._id,
        date: this.date(),
        workorder_id: workorderId || preselected,
        start_time: startDate?.slice(11, 16),
        event_id: _id,
      },
      state: { fromSchedule: 1, needsWorkorder: !!preselected } satisfies BookingStep,
    });
  }

  protected openWorkorder(): void {
    const leadId = parseInt(this.workorderNo());
    void this.workorders.navigateToProfile(this.workorderId(), leadId || undefined);
  }

  protected cancel(): void {
    this.ask({ id: null, no: null });
  }
}
