/*
 * Lets an estimator go through their tasks by day, with tabs by status and matching pins on a map,
 * and open or complete a task. `AgendaDays` holds the chosen days and their records; the tabs with
 * their counts and the pins are computed from these records, so one changed record updates them
 * all. The open tab and the days are written to the data store on a change and read back once,
 * during construction. Restoring and completing check after their waits whether the screen still
 * exists.
 */
import {
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  linkedSignal,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { ProjectService } from '../../clients/projects/project.service';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { listWhile } from '../../core/list-while';
import { ModalService } from '../../core/modal/modal.service';
import { FrameService } from '../../core/frame.service';
import { type Day, EARLIEST_DAY } from '../../core/calendar';
import { ItemDirective } from '../../formengine/controls/list/item.directive';
import { AgendaDays, type ChosenDays, daysToOpen } from '../../maps/agenda/agenda-days.store';
import { AgendaPageComponent } from '../../maps/agenda/agenda-page.component';
import type { MapMarker } from '../../maps/map-marker';
import { ConfigService } from '../../company/config.service';
import { UxService } from '../../company/ux.service';
import { AgendaEstimatorService } from './agenda-estimator.service';
import { AgendaMenuService } from './agenda-menu.service';
import type { AgendaTask, TaskStatus } from './agenda-tasks';
import { AgendaTasksService } from './agenda-tasks.service';
import { TaskCardComponent } from './task-card.component';

const TAB = 'agendaTab';
const DATES = 'estimatorAgendaDates';

const TABS: { id: TaskStatus; label: string }[] = [
  { id: 'new', label: 'c.todo' },
  { id: 'done', label: 'c.done' },
  { id: 'cancelled', label: 'c.canceled' },
];

/** Milliseconds for which a task stays framed in the list after a tap on its pin. */
const FRAMED_FOR = 3000;

/** Shows the estimator's tasks of one or several days, above a map. */
@Component({
  selector: 'estimator-agenda',
  imports: [AgendaPageComponent, ItemDirective, TaskCardComponent],
  templateUrl: './estimator-agenda.screen.html',
})
export class EstimatorAgendaComponent {
  private readonly config = inject(ConfigService);
  private readonly core = inject(CoreService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly menus = inject(AgendaMenuService);
  private readonly modal = inject(ModalService);
  private readonly pins = inject(AgendaEstimatorService);
  private readonly router = inject(Router);
  private readonly store = inject(DataStoreService);
  private readonly tasks = inject(AgendaTasksService);
  protected readonly ux = inject(UxService);
  private readonly page = viewChild.required<AgendaPageComponent<AgendaTask>>(AgendaPageComponent);

  protected readonly agenda = new AgendaDays(this.tasks);
  /** The open tab. On a new morning nothing is done yet, also if the agenda has stayed open over night. */
  protected readonly tab = linkedSignal<Day, TaskStatus>({
    // A tab that the user opens lasts until the chosen date changes, which puts it back to `new`.
    source: () => this.agenda.chosen().date,
    computation: () => 'new',
  });
  /** Ids of the tasks that are being completed, or whose menu is loading. */
  protected readonly busy = signal<readonly number[]>([]);
  protected readonly ofTabs = computed(() => {
    // A task goes by its exact status, so one with any other status would be in none of the three
    // lists and wouldn't be counted.
    const ofStatus = (id: TaskStatus) =>
      this.agenda.records().filter(({ task_status }) => task_status === id);
    return { new: ofStatus('new'), done: ofStatus('done'), cancelled: ofStatus('cancelled') };
  });
  /** Whether the range of all days until yesterday is chosen, for which only open tasks are shown. */
  private readonly isPast = computed(() => this.agenda.dates()[0] === EARLIEST_DAY);
  /**
   * `new` and `done` stay with a count of 0, but `cancelled` needs at least one task: 4 new, 0
   * done and 0 cancelled give two tabs.
   */
  protected readonly tabs = computed(() =>
    this.isPast()
      ? []
      : TABS.map((tab) => ({ ...tab, count: this.ofTabs()[tab.id].length })).filter(
          ({ id, count }) => id !== 'cancelled' || count,
        ),
  );
  protected readonly markers = computed((): MapMarker[] => {
    // Pins are matched by text ids: with tasks 7 and 9 in the open tab the set holds `task7` and
    // `task9`, and the pin `task8` is left out.
    const shown = new Set(this.ofTabs()[this.tab()].map(({ id }) => `task${id}`));
    const tasks = this.pins.allMarkers().filter(({ mId }) => shown.has(mId));
    // The office is added after the filter, so it stays on the map whichever tab is open.
    const office = this.pins.officeMarker();
    return office ? [...tasks, office] : tasks;
  });

  /** The latest request to open a menu; earlier ones are ignored. */
  private opening?: object;

  constructor() {
    inject(FrameService).pageTitle.set(inject(TranslateService).instant('f.agenda'));
    void this.restore();
    this.agenda.pinWith(this.pins, (task) => this.pins.addTask(task));
    // a tab that isn't there any more
    effect(() => {
      // While loading, the tab counts as present, as `cancelled` has no count before its tasks
      // arrive and would be left too early.
      const isThere = this.agenda.loading() || this.tabs().some(({ id }) => id === this.tab());
      // The past range has no tabs at all, so without the test for `new` this would change the tab
      // needlessly. `untracked` keeps the signals that `changeTab` reads, such as the chosen days,
      // from triggering the effect.
      if (!isThere && this.tab() !== 'new') untracked(() => this.changeTab('new'));
    });
    // Taken here because `inject` works during construction, but not in the destroy callback.
    const projects = inject(ProjectService);
    this.destroyRef.onDestroy(() => projects.close());
  }

  protected changeTab(tab: string): void {
    this.tab.set(tab as TaskStatus);
    void this.store.setJson(TAB, tab);
    // The days are saved along with the tab, since `restore` accepts a kept tab only if the kept
    // days bear today's date.
    this.keepDays();
  }

  protected dateChanged(dates: Day[]): void {
    // An empty choice leaves the previous days as they are.
    if (!dates.length) return;
    void this.agenda.choose(dates);
    // This has to follow `choose`, as `isPast` looks at the newly chosen dates.
    if (this.isPast()) this.changeTab('new');
    this.keepDays();
  }

  private keepDays(): void {
    void this.store.setJson(DATES, this.agenda.chosen());
  }

  protected handleMarkerClick({ mId }: MapMarker): void {
    // A pin whose id matches no record, after a reload for example, does nothing.
    const task = this.agenda.records().find(({ id }) => mId === `task${id}`);
    if (task) this.page().frame(task.id, FRAMED_FOR);
  }

  protected async open(task: AgendaTask): Promise<void> {
    if (task.waits) return void this.modal.show('waitingWork');
    // Navigation waits for this; if it is rejected, the task's screen doesn't open.
    await this.tasks.keepForOpening(task);
    void this.router.navigate(['/estimator/task', task.id]);
  }

  protected async menu(task: AgendaTask): Promise<void> {
    if (task.waits) return this.menus.showNotSent(task);
    // `complete` lists its task here too, so a task that is being completed opens no menu.
    if (this.busy().includes(task.id)) return;
    // The empty object serves only as an identity. After taps on task A and then on B, `opening`
    // holds B's object, so `isWanted` is false for A however late its menu arrives.
    const opening = (this.opening = {});
    await listWhile(this.busy, task.id, () =>
      this.menus.showMenu(task, {
        complete: () => this.complete(task),
        refresh: () => this.agenda.load(),
        isWanted: () => this.opening === opening && !this.destroyRef.destroyed,
      }),
    );
  }

  private async complete(task: AgendaTask): Promise<void> {
    const isDone = await listWhile(this.busy, task.id, () => this.tasks.complete(task));
    if (this.destroyRef.destroyed) return;
    // Only the completed task gets a new object. The others keep theirs, so their `OnPush` cards
    // needn't be checked.
    if (isDone)
      this.agenda.records.update((all) =>
        all.map((one) => (one.id === task.id ? { ...one, task_status: 'done' as const } : one)),
      );
    // after a refusal too, as the list may have been reloaded with the task shown as done
    if (this.config.online()) void this.agenda.load();
  }

  private async restore(): Promise<void> {
    const [tab, chosen] = await Promise.all([
      this.store.get(TAB),
      this.store.getJsonAsync<ChosenDays>(DATES),
      this.core.onComplete('config'),
    ]);
    if (this.destroyRef.destroyed) return;
    const today = this.agenda.today();
    // The days come before the tab, because choosing them can reset the tab to `new` and would
    // undo a restored one.
    void this.agenda.choose(daysToOpen(chosen, today));
    // A tab kept yesterday isn't reopened today, nor is one without kept days or with an unknown
    // id; the tab then stays as it is.
    const kept = TABS.find(({ id }) => id === tab && chosen?.date === today);
    if (kept) this.tab.set(kept.id);
  }
}
