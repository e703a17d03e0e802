/*
 * Shows one task and sends its status and description when they change. The id in the route drives
 * an effect that loads the task, and leaves it when the id changes or the screen closes. `saved`
 * holds the state last received or sent; a `text` that differs from it is an unsent description,
 * which loading must not overwrite. Each load or change puts a new object into `last`, so that
 * late answers can be recognized. The project of the task's lead is loaded beside it into
 * ProjectService, where it stays open until the screen leaves the task.
 */
import {
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  signal,
  untracked,
  ViewEncapsulation,
} from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute, RouterLink } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import type { Task } from '../../../../server/estimatorhome/records';
import { ClientInfoComponent } from '../../clients/client-card/client-info.component';
import { ProjectService } from '../../clients/projects/project.service';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { APP_LIFE } from '../../core/platform/app-life';
import { areIdsEqual, deepEqual } from '../../core/records';
import { questionAbout } from '../../core/text';
import { CleanHtmlPipe } from '../../core/ui/clean-html.pipe';
import { IconComponent } from '../../core/ui/icon.component';
import { FrameService } from '../../core/frame.service';
import { holdRestartWhile } from '../../core/unsaved';
import { ViewAddressComponent } from '../../formengine/controls/address/view-address.component';
import { PullToRefreshDirective } from '../../formengine/controls/list/pull-to-refresh.directive';
import { WSelectComponent } from '../../formengine/controls/select/wselect.component';
import { WTextareaComponent } from '../../formengine/controls/textarea/wtextarea.component';
import { LeadPriorityComponent } from '../../leads/lead-priority.component';
import { PhotosComponent } from '../../media/photos/photos.component';
import { refreshOnReturn } from '../../offline/lists/refresh-on-return.effect';
import { ConfigService } from '../../company/config.service';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import type { ClientModel } from '../../company/models/client.model';
import type { Raw } from '../../company/models/raw';
import { UxService } from '../../company/ux.service';
import { TaskMenuEntries, type TaskSubject } from '../task-menu-entries.service';
import { TaskDetailsMenu } from './task-details-menu.service';
import type { TaskState } from './shared-task.service';
import { STATUS_NAMES } from './task-rules';
import { TaskService } from './task.service';

/** Shows a task, with links to its client and project. */
@Component({
  selector: 'app-task-details',
  imports: [
    CleanHtmlPipe,
    ClientInfoComponent,
    DateFormatPipe,
    IconComponent,
    LeadPriorityComponent,
    PhotosComponent,
    PullToRefreshDirective,
    RouterLink,
    TranslatePipe,
    ViewAddressComponent,
    WSelectComponent,
    WTextareaComponent,
  ],
  templateUrl: './task-details.screen.html',
  styleUrl: './task-details.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class TaskDetailsComponent {
  private readonly alert = inject(AlertService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly entries = inject(TaskMenuEntries);
  private readonly projects = inject(ProjectService);
  private readonly tasks = inject(TaskService);
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);
  protected readonly config = inject(ConfigService);
  protected readonly menu = inject(TaskDetailsMenu);

  private readonly path = toSignal(inject(ActivatedRoute).paramMap, { requireSync: true });
  private readonly id = computed(() => Number(this.path().get('id')) || 0);

  /** The task as the server sent it, or from the cache. */
  protected readonly task = signal<Raw<Task> | undefined>(undefined);
  protected readonly model = computed(() => this.ux.getFormattedTask(this.task()!));
  /**
   * The status on screen. It can be ahead of `task`, which keeps the loaded values when a change
   * is sent.
   */
  protected readonly status = signal<TaskState['task_status']>('new');
  protected readonly text = signal('');
  protected readonly isLeadOpen = signal(false);

  protected readonly client = computed((): ClientModel | undefined => {
    const { client_id, client_type, client_name, cc_name, cc_email, cc_phone } = this.task() ?? {};
    return client_id
      ? ({
          _id: Number(client_id),
          type: Number(client_type),
          name: client_name,
          primaryContact: { name: cc_name, email: cc_email, phone: cc_phone },
        } as ClientModel)
      : undefined;
  });
  /**
   * ProjectService holds one open project, which may belong to another lead, so it only counts
   * here if the ids match.
   */
  private readonly project = computed(() => {
    const project = this.projects.project();
    return areIdsEqual(project?.lead._id, this.task()?.task_lead_id) ? project : undefined;
  });
  protected readonly lead = computed(() => this.project()?.lead);
  /**
   * Joins four lists into one with distinct ids: the second product becomes taskLeadProduct1.
   * Without a lead the list is empty.
   */
  protected readonly wishes = computed(() => {
    const { services = [], products = [], bundles = [], tags = [] } = this.lead() ?? {};
    return Object.entries({
      Serv: services,
      Product: products,
      Bundle: bundles,
      Tag: tags,
    }).flatMap(([kind, items]) =>
      items.map(({ name }, index) => ({ id: `taskLead${kind}${index}`, name })),
    );
  });
  protected readonly statuses = computed(() =>
    this.config
      .taskStatuses()
      .map(({ id, name }) => ({ id, name: this.translate.instant(STATUS_NAMES[id] ?? name) })),
  );

  protected readonly canComplete = computed(
    () => this.status() !== 'done' && !!this.task()?.task_lead_id,
  );
  protected readonly canEdit = computed(
    () => this.config.online() && !!this.config.permissions().CL,
  );
  /**
   * A missing lead_status_estimated becomes NaN, which isn't 1, so the estimate is still offered.
   */
  protected readonly canEstimate = computed(
    () =>
      !!this.config.permissions().CL &&
      !!this.client() &&
      Number(this.task()?.lead_status_estimated) !== 1,
  );

  /**
   * Status and description as they are on the server or are being sent. While a description is being typed, this has
   * the one from before.
   */
  private saved?: TaskState;
  /** Identifies the latest load or change; answers to earlier loads are ignored. */
  private last = {};
  /**
   * Kept so that openMenu can wait for the project.
   */
  private projectLoad?: Promise<unknown>;

  constructor() {
    inject(FrameService).pageTitle.set(this.translate.instant('t.taskDetails'));
    // Only the id may trigger this effect. load() also reads the text and the task, and if these
    // were tracked, typing would load the task again. The cleanup runs before the next load, while
    // `task` still holds the old task, so leave() sends the text to the right one.
    effect((onCleanup) => {
      this.id();
      untracked(() => void this.load());
      onCleanup(() => untracked(() => this.leave()));
    });
    // what has waited for the network is there now
    inject(CoreService)
      .on('sync')
      .pipe(takeUntilDestroyed())
      .subscribe(() => void (this.isTextEdited() || this.load()));
    // a typed description is also sent when the app goes into the background
    const sendTyped = (isActive: boolean) => isActive || void this.update();
    this.destroyRef.onDestroy(inject(APP_LIFE).onActive(sendTyped));
    // a description that the server has refused
    holdRestartWhile(() => this.isTextEdited());
    refreshOnReturn(
      async () => {
        // Until a task is shown, the effect's load is in charge. With typed text, load() would
        // send it instead of refreshing.
        if (this.task() && !this.isTextEdited()) await this.load();
      },
      { whileOpen: true },
    );
  }

  /** Loads the task. A typed description that isn't sent yet is sent first. */
  protected async load(): Promise<void> {
    // This doesn't go round in circles: after a failed update the text still counts as edited, and
    // update() then doesn't load.
    if (this.isTextEdited()) return this.update();
    const [last, id] = [(this.last = {}), this.id()];
    const task = await this.tasks.fetch(id);
    // A later load, a change or leave() has replaced the object, so this answer is out of date.
    if (last !== this.last) return;
    if (task) return this.show(task);
    const why = this.task()
      ? `${this.translate.instant('a.deletedByColleague')} #${id}`
      : undefined;
    this.alert.error(why ?? this.translate.instant('a.canNotLoadTask'));
    this.ux.historyBack();
  }

  protected choose(status: unknown): void {
    if (status) void this.update(status as TaskState['task_status']);
  }

  /**
   * Sends status and description if one of them has changed. If this is refused, the old status returns, and the typed
   * text stays.
   */
  protected async update(status = this.status()): Promise<void> {
    const task = this.task();
    const change = { task_status: status, task_desc: this.text() };
    // Callers may call this at any time, since nothing is sent without a difference. Text that was
    // typed and removed again counts as unchanged.
    if (!task || deepEqual(change, this.saved)) return;
    const before = this.saved!;
    // Set before the wait, so that a second call with the same values returns early and the text
    // no longer counts as edited while it is being sent.
    this.saved = change;
    this.status.set(status);
    const last = (this.last = {});
    // `task` isn't updated after a successful change, so the last saved state goes over it. If the
    // task was loaded as new and then set to done, the next change is compared with done.
    const seen = { ...task, ...before };
    const outcome = await this.tasks.changeState(this.model()._id, change, seen);
    // the user has changed more since, or has gone on
    if (last !== this.last) return;
    if (outcome === 'failed') {
      // With the old state back, a typed text differs from it again and so counts as unsent. If
      // only the status was changed, the task is loaded instead.
      this.saved = before;
      this.status.set(before.task_status);
      // a colleague may have changed the task
      if (!this.isTextEdited()) await this.load();
    } else if (outcome === 'taken') await this.load();
  }

  protected showAddress(): void {
    const { address, city, state, zip, latitude, longitude } = this.model();
    this.config.contactAddress(address, city, state, zip, latitude, longitude);
  }

  protected createEstimate(): void {
    this.entries.addEstimate(this.subject()).click?.();
  }

  protected async openMenu(): Promise<void> {
    const task = this.task();
    // addSpinner() is called at once, and the function it returns runs when the project's load has
    // settled.
    await this.projectLoad?.finally(this.config.addSpinner());
    // During the wait the user may have gone on to another task or closed the screen.
    if (task !== this.task() || this.destroyRef.destroyed) return;
    const isDeclined = String(task?.est_status_declined) === '1';
    this.menu.open(this.subject(), isDeclined, () => this.delete());
  }

  private subject(): TaskSubject {
    // The menu's entries depend on whether the task is done, so they get the status on screen and
    // not the loaded one.
    return { task: { ...this.model(), status: this.status() }, project: this.project() };
  }

  private show(task: Raw<Task>): void {
    const { task_status, task_desc } = task;
    // Text typed while the task was being fetched is kept, along with the description it started
    // from. If saved is "a", typed "ab" and loaded "c", saved stays "a" and the text "ab", so the
    // next update still reports "a" as seen.
    const typedOver = this.isTextEdited() ? this.saved?.task_desc : undefined;
    this.saved = { task_status: task_status ?? 'new', task_desc: typedOver ?? task_desc ?? '' };
    this.task.set(task);
    this.status.set(this.saved.task_status);
    if (typedOver === undefined) this.text.set(this.saved.task_desc);
    // each load of the task tries again
    if (this.projects.isMissing()) this.projectLoad = undefined;
    // Loading the same task again keeps its project; leave() clears the promise, so that the next
    // task loads its own.
    this.projectLoad ??= this.entries.projectOf(this.model());
  }

  private async delete(): Promise<void> {
    // Takes the state last received or sent, because text that is still being typed has never
    // reached the server.
    const { task_status: status, task_desc: description } = this.saved!;
    const task = { ...this.model(), status, description };
    this.alert.destroy();
    const { category_name, client_name } = this.task()!;
    const names = [category_name, client_name || `#${task._id}`];
    const question = questionAbout(this.translate.instant('a.deleteTask'), ...names);
    if (!(await this.alert.confirm(question, { class: '_danger' }))) return;
    const isDeleted = (await this.tasks.delete(task)) !== 'failed';
    // The user may have left this task in the meantime, and going back or loading would then
    // affect another screen.
    if (this.task()?.task_id !== task._id) return;
    if (isDeleted) this.ux.historyBack();
    else await this.load();
  }

  private isTextEdited(): boolean {
    return !!this.saved && this.text() !== this.saved.task_desc;
  }

  /** Sends a typed description, and resets the screen when it closes or shows another task. */
  private leave(): void {
    // Must come before the resets: update() reads the task, the text and `saved` before its first
    // wait. Replacing `last` afterwards makes it ignore the answer.
    if (this.isTextEdited()) void this.update();
    this.last = {};
    // Without `saved`, the old text no longer counts as edited, so the next load isn't taken for
    // an update.
    this.saved = undefined;
    this.task.set(undefined);
    this.projectLoad = undefined;
    this.projects.close();
  }
}
