/*
 * Shows the form for a new or edited task and sends it. What the URL asks for goes to `open`,
 * which loads the records, builds reactive `values` and sets `form`; `begin` completes them once
 * the form is ready. Effects on these values load the client's leads and the assignee's busy
 * times. `submit` checks the times, asks about doubts, saves and leaves the page. Answers can
 * arrive late, so `visit`, or the ids that were asked for, are compared with the current ones
 * before such an answer changes the page.
 */
import { Location } from '@angular/common';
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
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { scan } from 'rxjs';
import type { Task } from '../../../../server/estimatorhome/records';
import { ClientService } from '../../clients/client.service';
import { readable } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { whenChosenAgain } from '../../core/chosen-again';
import { CoreService } from '../../core/core.service';
import { DateTz } from '../../core/dates';
import { everyMinute } from '../../core/every-minute';
import { whenUserPauses } from '../../core/idle';
import { ModalService } from '../../core/modal/modal.service';
import { onReturn } from '../../core/on-return';
import { areIdsEqual, deepEqual } from '../../core/records';
import { FrameService } from '../../core/frame.service';
import { FormComponent } from '../../formengine/form.component';
import type { Submission } from '../../formengine/form.model';
import { WFormService } from '../../formengine/wform.service';
import { makeReactive } from '../../formengine/reactive';
import type { LeadFormRecord } from '../../leads/lead-form.model';
import { addressOf } from '../../leads/lead-form/lead-form-rules';
import { LeadMapService } from '../../leads/lead-map/lead-map.service';
import { LeadService } from '../../leads/lead.service';
import { appendPage } from '../../offline/lists/pager';
import { refreshOnReturn } from '../../offline/lists/refresh-on-return.effect';
import { ConfigService } from '../../company/config.service';
import type { ClientModel } from '../../company/models/client.model';
import type { LeadModel } from '../../company/models/lead.model';
import type { Raw } from '../../company/models/raw';
import { UserService } from '../../signin/user.service';
import { UxService } from '../../company/ux.service';
import { taskForm } from './task-form-fields';
import { taskValues } from './task-payload';
import {
  defaultCategory,
  detailsFor,
  later,
  nextHour,
  overlap,
  type TaskValues,
  timeFault,
} from './task-rules';
import { TaskDoubts } from './task-doubts.service';
import { TaskService } from './task.service';

/** What the page's URL asks for. */
interface Asked {
  /**
   * 0 if the URL names no task, which means a new one. A negative id belongs to a task that was
   * still waiting for the server.
   */
  taskId: number;
  clientId: number;
  leadId: number;
  /** Whether the client was created from this form, which then opened again. */
  isMade: boolean;
}

/** Creates a task, optionally for the client and lead in the URL, or edits the task with `task_id`. */
@Component({
  selector: 'app-task-mutate',
  imports: [FormComponent],
  template: `@if (form(); as form) {
    <!-- What is typed while the task is being sent wouldn't go with it. -->
    <wnform
      [config]="form.config"
      [submition]="form.submition"
      [inert]="form.config.isSubmitted"
      (ready)="begin()"
      (wSubmit)="submit()"
    />
  }`,
  styleUrl: '../../formengine/record-form.css',
  encapsulation: ViewEncapsulation.None,
})
export class TaskMutateComponent {
  private readonly alert = inject(AlertService);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly core = inject(CoreService);
  private readonly doubts = inject(TaskDoubts);
  private readonly forms = inject(WFormService);
  private readonly leadMap = inject(LeadMapService);
  private readonly leadService = inject(LeadService);
  private readonly location = inject(Location);
  private readonly modal = inject(ModalService);
  private readonly router = inject(Router);
  private readonly tasks = inject(TaskService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);
  private readonly ux = inject(UxService);

  private readonly route = inject(ActivatedRoute);
  private readonly params = toSignal(this.route.paramMap, { requireSync: true });
  private readonly query = toSignal(this.route.queryParamMap, { requireSync: true });
  /**
   * Compared by content, as new parameter maps give a new object. Without this, a change of some
   * unrelated parameter would open the form anew.
   */
  private readonly asked = computed<Asked>(
    () => ({
      taskId: Number(this.params().get('task_id')) || 0,
      clientId: Number(this.query().get('client_id')) || 0,
      leadId: Number(this.query().get('lead_id')) || 0,
      isMade: this.query().has('client_created'),
    }),
    { equal: deepEqual },
  );

  /** The form; undefined while the task is loading. */
  protected readonly form = signal<ReturnType<typeof this.build> | undefined>(undefined);
  /** The leads of the chosen client. */
  private readonly leads = signal<LeadModel[]>([]);
  /**
   * The lead that the select marks as chosen. It is kept beside `values.lead` and has to change
   * along with it, since `isLeadGiven` compares the two.
   */
  private readonly leadId = signal<number | undefined>(undefined);
  private readonly busyTimes = signal<{ start: string; end: string }[]>([]);
  /** How often the map has loaded the tasks since the page opened. */
  private readonly loads = toSignal(
    this.core.on('LeadMapLoaded').pipe(scan((count) => count + 1, 0)),
    { initialValue: 0 },
  );
  /**
   * False until both times are filled in. With 09:30 – 11:00 busy, a task from 09:00 to 10:00
   * clashes, while one from 08:00 to 09:30 doesn't.
   */
  private readonly isOverlapping = computed(() => {
    const { start_time: start, end_time: end } = this.form()?.values ?? {};
    return !!start && !!end && this.busyTimes().some((busy) => overlap(busy, { start, end }));
  });

  /** The client and lead that the URL names. */
  private given: Partial<TaskValues> = {};
  /** The address that was typed before the office's address replaced it. */
  private typedAddress?: TaskValues['address'];
  /** The day that the form has proposed for a new task. */
  private proposedDay?: string;
  /** Identifies what the URL currently asks for. Work for an earlier URL is ignored. */
  private visit = {};
  /**
   * `submit` waits for the save through this. If the callback opens the form anew, `visit`
   * changes, and the waiting submit no longer navigates.
   */
  private readonly untilSent = whenChosenAgain(() => void this.open(this.asked()));

  constructor() {
    const { pageTitle } = inject(FrameService);
    effect(() =>
      pageTitle.set(this.translate.instant(this.asked().taskId ? 't.editTask' : 't.newTask')),
    );
    // Signals that `open` reads must not start it again, as it throws away the current form.
    effect(() => {
      const asked = this.asked();
      untracked(() => void this.open(asked));
    });
    effect(() => {
      const clientId = this.form()?.values.client?._id;
      untracked(() => void this.loadLeads(clientId));
    });

    // the busy times follow the assignee, the day and what the map loads
    if (this.config.online()) void this.leadMap.loadLeadsTasks(true);
    // `loads` is read for its change alone: the same assignee and day may have other tasks after
    // the map has loaded again.
    effect(() => {
      this.loads();
      const { assigned_id, start_date } = this.form()?.values ?? {};
      untracked(() => void this.findBusyTimes(assigned_id, start_date?.[0]));
    });

    // a colleague may block a time while the user talks to the client
    const renew = () => whenUserPauses().then(() => this.leadMap.loadLeadsTasks(true));
    refreshOnReturn(renew, { whileOpen: true });

    // Midnight can pass while the page is in view or in the background, hence both triggers.
    // `submit` checks once more.
    const followDay = () => this.followDay();
    everyMinute(followDay);
    onReturn(followDay);

    // a refused submit marks what is missing, and says so
    effect(() => {
      // `valid` is read untracked, so a change of validity alone doesn't repeat the warning.
      const { config } = this.form() ?? {};
      if (!config?.isRefused || untracked(() => config.valid?.())) return;
      this.warn('a.fillRequiredFields');
    });

    // The new object differs from the one a pending save holds, so a save that finishes later
    // doesn't navigate.
    inject(DestroyRef).onDestroy(() => (this.visit = {}));
  }

  /**
   * The form is inert while it is submitted, so every exit before a successful save calls
   * `clearSubmition` to let the user go on typing.
   */
  protected async submit(): Promise<void> {
    // Comes first, so that the doubts and the save see today's date instead of yesterday's
    // proposal.
    this.followDay();
    const { values, config, task } = this.form()!;
    const { visit } = this;
    const times = { start: values.start_time, end: values.end_time };
    const fault = timeFault(times, {
      opens: this.config.officeScheduleStartTime(),
      closes: this.config.officeScheduleEndTime(),
    });
    if (fault) {
      config.clearSubmition();
      return this.warn(fault);
    }
    // who goes on to another screen now still gets the task, or their question
    const seen = config.kept!.seen<Raw<Task> | undefined>();
    // From here on the local `values` and `task` count, as `this.form()` may hold another form by
    // the time the user answers.
    const isSure = await this.doubts.isSure(values, this.leads(), task);
    if (!isSure) return config.clearSubmition();
    // False if there was nothing to ask or if the user declined. Unlike the doubts, neither stops
    // the save; the answer is just passed on to it.
    const isAgain = await this.doubts.isPlannedAgain(values, task);
    // the input may be older than the cancelling, about which the user has just been asked
    const known = task ? { ...seen, task_status: task.task_status } : seen;
    const save = this.tasks.save(values, known, isAgain);
    const { outcome, id } = await this.untilSent(save);
    // The kept input isn't ended in this case, so the user can try again with it.
    if (outcome === 'failed') return config.clearSubmition();
    config.kept!.end();
    // who has gone on to another screen stays there
    if (visit !== this.visit) return;
    // also leave the history entry of the form from which a new client was created
    while (this.state().isAfterForm) await this.ux.stepBack();
    if (outcome === 'taken' && this.state().isAfterTask) return this.location.back();
    // A task that was taken with id 12 leads to `/estimator/task/12`; without an id, or with
    // another outcome, the dashboard follows. Replacing the URL keeps the back button from
    // returning to the sent form.
    const path = outcome === 'taken' && id ? `/estimator/task/${id}` : '/estimator/dashboard';
    await this.router.navigateByUrl(path, { replaceUrl: true });
  }

  /** State of the current entry in the browser's history, which tells where the user came from. */
  private state(): { isAfterTask?: boolean; isAfterForm?: boolean } {
    return this.location.getState() ?? {};
  }

  private async open(asked: Asked): Promise<void> {
    // Compared by identity, so this new object outdates whatever was begun for an earlier one.
    const visit = (this.visit = {});
    this.form.set(undefined);
    const end = this.config.addSpinner();
    try {
      // The requests run side by side. The result of `onComplete` is dropped, but has to be
      // awaited, since `newValues` takes its default type and details from the categories.
      const [task, client, lead] = await Promise.all([
        asked.taskId ? this.tasks.fetch(asked.taskId) : undefined,
        asked.clientId ? this.clients.fetch(asked.clientId) : undefined,
        asked.clientId && asked.leadId ? this.leadService.fetch(asked.leadId, false) : undefined,
        this.core.onComplete('taskCategories'),
      ]);
      if (visit !== this.visit) return;
      if (asked.taskId && !task) {
        // a task that waited has another id once the server has it
        const why = asked.taskId < 0 ? 't.sentMeanwhile' : 'a.canNotLoadTask';
        this.alert.error(readable(this.translate.instant(why)));
        return this.ux.historyBack();
      }
      const values = task ? this.valuesOf(task) : this.newValues();
      // A client that couldn't be fetched is still given by its id. In the call of `build` these
      // values replace those of the task or the defaults.
      this.given = asked.clientId ? { client: client ?? { _id: asked.clientId }, lead } : {};
      // Belongs to the previous form, and would otherwise turn up in this one when the office box
      // is unticked.
      this.typedAddress = undefined;
      // Undefined for an existing task, which makes `followDay` leave its date alone.
      this.proposedDay = task ? undefined : values.start_date[0];
      this.leads.set([]);
      this.form.set(this.build({ ...values, ...this.given }, asked, task));
    } finally {
      end();
    }
  }

  /**
   * Completes the form after stored input was restored. A client that was just created replaces the one in this input.
   */
  protected begin(): void {
    const [{ values }, { clientId, isMade }] = [this.form()!, this.asked()];
    // `made_client` notes which new client was already filled in. With client 12 in the URL and 12
    // noted, nothing is replaced, so a client picked since then isn't overwritten when this runs
    // again on the same input.
    const isNews = isMade && values.made_client !== clientId;
    if (isNews) Object.assign(values, this.given, { made_client: clientId });
    this.leadId.set(values.lead?._id);
    const lead = values.lead as LeadModel | undefined;
    this.leads.update((leads) => (lead ? appendPage([lead], leads) : leads));
  }

  /**
   * Moves a new task to today if its form has stayed open overnight, unless the user has chosen another day than the
   * proposed one.
   */
  private followDay(): void {
    const { values, config } = this.form() ?? {};
    const [today] = this.dateAndTime();
    // A form opened on June 1 moves to June 2 after midnight, and the proposal moves with it, so
    // the same can happen a night later. If the user has chosen June 5, that differs from the
    // proposal and stays.
    if (!values || values.start_date[0] !== this.proposedDay || today === this.proposedDay) return;
    this.proposedDay = today;
    values.start_date = [today];
    config?.kept?.takeAsGiven('start_date');
  }

  private dateAndTime(): string[] {
    return DateTz.getDateTimeInTz(this.config.timezone()).split(' ');
  }

  private newValues(): TaskValues {
    const categories = this.config.taskCategories();
    const type = defaultCategory(categories)?.id ?? 0;
    const [day, time] = this.dateAndTime();
    const start_time = nextHour(time);
    return {
      type,
      assigned_id: this.users.UserId() || null,
      details: detailsFor(type, '', categories),
      start_date: [day],
      start_time,
      end_time: later(start_time, this.config.eventLength())!,
      client: null,
      lead: null,
      office_task: false,
      address: addressOf(),
    };
  }

  private valuesOf(task: Raw<Task>): TaskValues {
    return taskValues(task, this.config.office().address, (lead) => this.ux.getFormattedLead(lead));
  }

  private build(given: TaskValues, { clientId, leadId, isMade }: Asked, task?: Raw<Task>) {
    // Effects and field conditions depend on these properties, so later changes must go to this
    // object and not to `given`.
    const values = makeReactive(given, Object.keys(given) as (keyof TaskValues)[]);
    const { config, translate } = this;
    const isClientGiven = !!clientId && !isMade;
    // Keeps forms apart by what they are for: client 5 with lead 7 gives `client 5 7`. A client
    // made from this form gets the same key as a plain new task, so that `begin` can meet the
    // input typed before. For the same reason its field isn't locked.
    const of = isClientGiven ? `client ${clientId} ${leadId || ''}` : '';
    const form = this.forms.getForm('taskMutateForm', {
      record: task?.task_id ?? of,
      seen: task,
      ...taskForm({
        values,
        isEditing: !!task,
        isClientGiven,
        isLeadGiven: () =>
          isClientGiven && !!leadId && areIdsEqual(this.leadId(), values.lead?._id),
        config,
        text: (key) => translate.instant(key),
        leads: this.leads,
        leadId: this.leadId,
        busyTimes: this.busyTimes,
        // Just the first load counts as loading; later ones renew times that are already shown.
        isLoadingTimes: () => this.leadMap.loading() && !this.loads(),
        isOverlapping: this.isOverlapping,
        chooseCategory: (id) => {
          values.details = detailsFor(id, values.details, config.taskCategories());
        },
        chooseStart: (time) => {
          values.end_time = later(time, config.eventLength()) ?? values.end_time;
        },
        // A lead belongs to one client, so the choice and the list are emptied together. The
        // effect on the client's id then fetches the new list.
        chooseClient: () => {
          values.lead = null;
          this.leadId.set(undefined);
          this.leads.set([]);
        },
        chooseLead: (lead) => this.leadId.set(lead?._id),
        createLead: () => void this.createLead(values),
        setOfficeTask: (isOn) => this.setOfficeTask(values, isOn),
      }),
    });
    // `values` and `submition` are one object under two types: what the fields write is what
    // `submit` reads.
    return { values, submition: values as unknown as Submission, config: form, task };
  }

  private setOfficeTask(values: TaskValues, isOn: boolean): void {
    if (isOn) {
      // Has to be kept before the office's address overwrites it; unticking the box brings it
      // back.
      this.typedAddress = values.address;
      const { lat, lon, ...office } = this.config.office();
      values.address = addressOf({ ...office, latitude: lat, longitude: lon });
    } else values.address = this.typedAddress ?? addressOf();
  }

  private async loadLeads(clientId?: number): Promise<void> {
    if (!clientId) return;
    const found = await this.tasks.leadsOf(clientId);
    const { lead, client } = this.form()?.values ?? {};
    // The user may have picked another client during the request, whose leads this answer must not
    // replace.
    if (!areIdsEqual(client?._id, clientId)) return;
    // A chosen lead that the answer lacks is added at the end, so the list still contains it.
    const isListed = !lead || found.some(({ _id }) => areIdsEqual(_id, lead._id));
    this.leads.set(isListed ? found : [...found, lead as LeadModel]);
  }

  private async findBusyTimes(assignee?: number | null, day?: string): Promise<void> {
    // Without an assignee or a day nothing is fetched, and the old times are cleared.
    const found =
      assignee && day ? await this.tasks.busyTimes(assignee, day, this.form()?.task) : [];
    const { assigned_id, start_date } = this.form()?.values ?? {};
    // Quick changes can bring answers out of order, so one for a former assignee or day is
    // dropped.
    if (assigned_id === assignee && start_date?.[0] === day) this.busyTimes.set(found);
  }

  /** Opens a dialog to create a lead for the chosen client. */
  private async createLead(values: TaskValues): Promise<void> {
    const { visit } = this;
    const id = values.client!._id!;
    // The form may know just the client's id, as `open` allows. The contacts for the new lead come
    // from the full record, with the form's own client as the fallback.
    const client = (await this.clients.fetch(id)) ?? (values.client as ClientModel);
    if (!areIdsEqual(values.client?._id, id) || visit !== this.visit) return;
    this.modal.show({
      component: 'coreLeadCreate',
      view: 'modal',
      hideClient: true,
      lead: this.leadService.setLeadContactsForEditor<LeadFormRecord>({}, client),
      onSubmit: async (record: LeadFormRecord) => {
        const leadId = await this.leadService.create({ ...record, client });
        if (!leadId) return false;
        const lead = await this.leadService.fetch(leadId, false);
        // The lead exists by now, so the result is true even if it isn't listed, because it
        // couldn't be loaded or the form has another client.
        if (lead && areIdsEqual(values.client?._id, id)) {
          this.leads.update((leads) => [lead, ...leads]);
          this.leadId.set(lead._id);
        }
        return true;
      },
    });
  }

  private warn(key: string): void {
    // at the bottom it would cover the field that it refers to
    const position = 'topCenter';
    const text = this.translate.instant(key);
    // Faults in the times and missing fields are both reported under the one name `task`.
    this.alert.warning({ text, progress: false, unique: 'task', position });
  }
}
