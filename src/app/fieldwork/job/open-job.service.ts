import { computed, inject, Injectable, signal } from '@angular/core';
import type { AgendaEntry } from '../../../../server/fieldwork/records';
import { DateTz } from '../../core/dates';
import { areIdsEqual, deepClone, deepEqual } from '../../core/records';
import { settings } from '../../formengine/reactive';
import { anyPath, type WaitingPath } from '../../offline/calls';
import { ChangesService } from '../../offline/changes.service';
import { HeldCallsService } from '../../offline/queue/held-calls.service';
import type { Payload } from '../../offline/queue/offline-request';
import { ReplayService } from '../../offline/replay/replay.service';
import { SyncEndpoints } from '../../offline/queue/sync-endpoints';
import { LINE_STATUS, payloadOf } from '../../offline/queue/temporary-ids';
import type { HeldCall, Noted } from '../../offline/queue/waiting-work';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { Answer, AskService, isGone, isUnclear } from '../../offline/ask.service';
import { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import { ConfigService } from '../../company/config.service';
import { UserService } from '../../signin/user.service';
import { addedByOffice } from '../added-work.service';
import { EventsService } from '../events.service';
import { JobWorkService } from '../job-work.service';
import { type EventForms, FormsService, type JobForm } from '../forms/forms.service';
import { COMPLETED, isNew, type JobLine, NEW, setStatus } from '../job-items/job-line';
import {
  FINISHED,
  IN_PROGRESS,
  isRideOver,
  type JobRecord,
  type JobService,
  ON_MY_WAY,
  type StepTime,
  type WorkReport,
} from '../job.model';
import { addDays } from '../tracker/tracker.model';
import { addedLines } from './added-lines';
import { invoicesOf, withoutDeleted } from './job-sums';
import {
  addonTitles,
  type KeptUse,
  knownSummary,
  reportOf,
  type StopSummary,
  usedAddons,
  type UsedAddon,
  withOwnUse,
  withStatus,
  withUsed,
  withWork,
} from './stop-summary';

const CLASSES = '/jobs/change_pw_work_classification';

/** How many days before and after a job to look for other jobs with the same work. */
const DAYS_OF_WORK = 30;

/**
 * The job that is shown, and the crew's steps at it. Each step is stored on the device first, as the phone may end the
 * app while the crew drives.
 */
@Injectable()
export class OpenJobService {
  private readonly ask = inject(AskService);
  private readonly calls = inject(HeldCallsService);
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly changes = inject(ChangesService);
  private readonly config = inject(ConfigService);
  private readonly events = inject(EventsService);
  private readonly forms = inject(FormsService);
  private readonly jobWork = inject(JobWorkService);
  private readonly replay = inject(ReplayService);
  private readonly users = inject(UserService);
  private readonly work = inject(WaitingWorkService);

  private readonly shown = signal<JobRecord | undefined>(undefined);
  readonly job = this.shown.asReadonly();
  /** Lines that the crew has added to the job, and that wait in the queue. They aren't among the job's `services`. */
  readonly addedLines = signal<JobService[]>([]);
  /** When the crew has begun its other jobs, from the day before this one on, as far as the device knows. */
  readonly otherStarts = signal<string[]>([]);
  /** When the crew has set out for its other jobs, from the same day on. */
  readonly otherRides = signal<string[]>([]);
  /** When the crew has finished its other jobs, from the same day on. */
  readonly otherEnds = signal<string[]>([]);
  /** Whether the leader has entered a summary that still waits. */
  readonly hasWaitingSummary = signal(false);
  /** Whether the server has answered, or can't be reached. */
  readonly isLoaded = signal(false);
  /** Whether the office has deleted the work order, with its invoices, while the crew was at work. It can still report that. */
  readonly hasLostWorkorder = signal(false);
  private wanted?: number;
  /** Whether the crew has set out, but not said yet whether to tell the client. The ride counts from the tap all the same. */
  private isRideTapped = false;
  /** Ends once the last step is in the queue. */
  private storing: Promise<unknown> = Promise.resolve();
  /** The summary as it was when the job was shown: what the user enters changes the job in place. */
  private seenSummary: Partial<StopSummary> = {};

  readonly invoices = computed(() =>
    this.hasLostWorkorder() ? [] : invoicesOf(this.job()?.services ?? []),
  );
  readonly isLeader = computed(() => areIdsEqual(this.job()?.leaderId, this.users.user().id));
  /** The company's setting for amounts in PDFs counts on the screen too: 2 for everybody, 1 for the crew's leader. */
  readonly showsPrices = computed(() => {
    const amounts = String(this.config.showWorkorderPdfAmounts());
    return amounts === '2' || (amounts === '1' && this.isLeader());
  });
  /** Whether the leader must enter each member's work classification, on which the wages of the job depend. */
  readonly needsClasses = computed(
    () => !!this.config.payroll_pw_state() && this.isLeader() && !!this.job()?.pw_certified_job_id,
  );
  readonly lacksClasses = computed(
    () =>
      this.needsClasses() &&
      !!this.job()?.members.some(({ pw_work_classification_id }) => !pw_work_classification_id),
  );

  /**
   * Shows the cached job at once, then the server's. Returns the answer only if the job can't be shown. `isQuiet` keeps
   * what the crew has just done on the screen.
   */
  async load(id: number, date: string, isQuiet = false): Promise<Answer<unknown> | undefined> {
    if (this.wanted !== id) {
      this.shown.set(undefined);
      this.isLoaded.set(false);
      this.isRideTapped = false;
      this.hasLostWorkorder.set(false);
    }
    this.wanted = id;
    if (!this.job()) await this.showKnown(id);
    const before = isQuiet ? deepClone(this.job()) : undefined;
    const answer = await this.events.fetch(id, date);
    if (this.wanted !== id) return undefined;
    if (await this.events.canReport(id, answer, this.job()?.state)) {
      this.isLoaded.set(true);
      return this.tellOnce(answer);
    }
    // the agenda, which shows the cached jobs at first, must not offer it again
    if (isGone(answer)) await this.events.deleteOneDoc(id);
    if (answer.failure && !isUnclear(answer)) return answer;
    // the forms come with a list of jobs, which a user who comes from a message may not have loaded
    if (answer.data && this.lacksForm(answer.data)) await this.events.loadMany(date, date);
    if (isQuiet && (this.replay.hasUnsent() || !deepEqual(before, this.job()))) {
      return this.showProgress(id);
    }
    await this.showKnown(id);
    if (this.wanted !== id) return undefined;
    this.isLoaded.set(true);
    return this.job() ? undefined : answer;
  }

  /** Tells the crew why the server doesn't show the job any more, but not each minute. */
  private tellOnce(answer: Answer<unknown>): undefined {
    if (!this.hasLostWorkorder()) this.ask.tell(answer);
    this.hasLostWorkorder.set(true);
  }

  private lacksForm({ require_start_form, require_finish_form }: AgendaEntry): boolean {
    const { safety, finish } = this.forms.eventForms();
    const isLacking = (require_start_form && !safety) || (require_finish_form && !finish);
    return isLacking && this.config.formio_enabled();
  }

  private async showKnown(id: number): Promise<void> {
    const around = await this.jobsSince((await this.events.event(id))?.formatted_event_start);
    const { entries } = await this.work.readToShow();
    const job = await this.events.loadOne(id); // last, as the crew may take a step meanwhile
    if (!job || this.wanted !== id) return;
    // who has left the safety form again has the time of a tap, but hasn't begun
    const timesOf = (name: StepTime, since: number) =>
      around
        .filter((one) => one.id !== id && one.leaderId === job.leaderId && one.state >= since)
        .flatMap(({ event_report }) => event_report[name] || []);
    this.otherStarts.set(timesOf('ev_start_work', IN_PROGRESS));
    this.otherRides.set(timesOf('ev_start_travel', ON_MY_WAY));
    this.otherEnds.set(timesOf('ev_end_work', FINISHED));
    this.hasWaitingSummary.set(entries.some(({ path }) => path === `/jobs/stop_summary/${id}`));
    this.addedLines.set(addedLines(entries, id));
    this.seenSummary = knownSummary(job);
    // the address may have been looked up meanwhile, or corrected
    const shown = this.job();
    const { latitude, longitude } = shown && deepEqual(shown.address, job.address) ? shown : job;
    this.shown.set(job.latitude || job.longitude ? job : { ...job, latitude, longitude });
  }

  /** The device's jobs from the day before `start` until today, as work of the evening may last past midnight. */
  private jobsSince(start = ''): Promise<JobRecord[]> {
    const today = DateTz.getDateInTz(this.config.timezone());
    const planned = start.slice(0, 10) || today;
    return this.events.stored(addDays(planned < today ? planned : today, -1), today);
  }

  /** Shows that the leader's other phone has taken the job further, and leaves all else as the crew sees it. */
  private async showProgress(id: number): Promise<undefined> {
    const { event_state, event_report } = (await this.events.event(id)) ?? {};
    const state = Number(event_state);
    if (state > (this.job()?.state ?? state)) this.update(id, { state, event_report });
  }

  /** Changes fields of the shown job, unless another one was opened meanwhile. */
  update(id: number, fields: Partial<JobRecord>): void {
    this.shown.update((job) => (job?.id === id ? { ...job, ...fields } : job));
  }

  /**
   * Updates the cached job after its photos have changed; the screen stays as it is. `left` are the paths of the
   * remaining photos, as a deletion may still be queued.
   */
  async refreshCached(left: string[]): Promise<void> {
    const { id, date, services } = this.job()!;
    if (!(await this.events.fetch(id, date)).failure) return;
    const files = (await this.events.event(id))?.files ?? [];
    await this.events.change(id, { files: withoutDeleted({ files, services }, left) });
  }

  /** Updates the crew's notes on the screen and on the device. */
  async takeNotes(id: number, notes: string): Promise<void> {
    this.update(id, { notes });
    await this.events.change(id, { estimate_crew_notes: notes });
  }

  /** The form that is required before the job starts or after it ends. */
  formFor(kind: keyof EventForms): JobForm | undefined {
    const isAsked = this.job()?.[kind === 'safety' ? 'startForm' : 'finishForm'];
    return isAsked && this.config.formio_enabled() ? this.forms.eventForms()[kind] : undefined;
  }

  // ── the steps of the day ──

  async ride(): Promise<void> {
    const { id, state } = this.job()!;
    // the leader's other phone may have started the work before the user answers whether to tell the client
    await (state > ON_MY_WAY ? this.forgetTap(id) : this.step(ON_MY_WAY, `/jobs/ride/${id}`));
  }

  start(): Promise<void> {
    const { id, members } = this.job()!;
    const crew = members.map(({ pw_work_classification_id, user_id }) => ({
      pw_work_classification_id,
      user_id,
    }));
    const body = { entity_id: String(id), members: crew };
    return this.step(IN_PROGRESS, `/jobs/start/${id}`, body);
  }

  /**
   * Stores the time of a tap on the crew's next step, before the server is asked anything. Until the step begins or
   * `forgetTap` is called, the next run of the app finds it by `findTap`.
   */
  async noteTime(name: StepTime): Promise<void> {
    const { id, state, event_report } = this.job()!;
    const times = this.timesOfNow(name);
    this.isRideTapped = name === 'ev_start_travel';
    this.update(id, { event_report: { ...event_report, ...times } });
    const event_state = state as AgendaEntry['event_state'];
    await this.events.change(id, { event_state, event_report: times, tapped: name });
  }

  /** Finds the tap after which the app has ended, and shows the job with its time. */
  async findTap(): Promise<StepTime | undefined> {
    const { id, event_report } = this.job()!;
    const work = (await this.jobWork.read())[id];
    if (!work?.tapped) return undefined;
    this.update(id, { event_report: { ...event_report, ...work.event_report } });
    this.isRideTapped = work.tapped === 'ev_start_travel';
    return work.tapped;
  }

  async forgetTap(id: number): Promise<void> {
    this.isRideTapped = false;
    await this.storing; // its step may have just begun
    if ((await this.jobWork.read())[id]?.tapped) await this.jobWork.note(id, { tapped: '' });
  }

  /**
   * The current time in the company's time zone. If work starts without a recorded ride, it counts as the ride's start
   * too, also after the user has left the safety form and starts again. A crew that rides again keeps its first start of the
   * day.
   */
  private timesOfNow(name: StepTime): WorkReport {
    const { state, event_report } = this.job()!;
    const now = DateTz.getDateTimeInTz(this.config.timezone());
    const { ev_start_travel, ev_start_work: start = '' } = event_report;
    const ride = isRideOver(ev_start_travel, now) ? '' : (ev_start_travel ?? '');
    if (name === 'ev_start_travel' && state === ON_MY_WAY && ride) return {};
    // a crew that has come back from the safety form has counted its ride already
    const isCounted = ride < start && start.slice(0, 10) === now.slice(0, 10);
    const hasRidden = !!ride && (state >= ON_MY_WAY || this.isRideTapped || isCounted);
    const isWithoutRide = name === 'ev_start_work' && !hasRidden;
    return { [name]: now, ...(isWithoutRide && { ev_start_travel: now }) };
  }

  /**
   * Moves the job to its next state at the time of the tap, on the device first. Without network or after a server error
   * the step is queued. If the server refuses it, the job returns to its old state.
   */
  private async step(
    state: typeof ON_MY_WAY | typeof IN_PROGRESS,
    path: WaitingPath,
    body = {},
  ): Promise<void> {
    const { id, state: before, event_report } = this.job()!;
    const doc = {
      ...body,
      event_start_travel: event_report.ev_start_travel,
      ...(state === IN_PROGRESS && { event_start_work: event_report.ev_start_work }),
    };
    let onStored!: () => void;
    const stored = new Promise<void>((resolve) => (onStored = resolve));
    const sending = this.calls.tryOrHold({ url: path, doc }, (url, call) => this.post(url, call), {
      onStored,
    });
    // if the app ended before that, the job would have begun on this device alone
    this.storing = Promise.race([stored, sending]);
    await this.storing;
    await this.events.change(id, { event_state: state, tapped: '' });
    this.update(id, { state });
    if (await this.isKept(sending)) {
      const isStartKnown = state === IN_PROGRESS && (await sending) !== 'waiting';
      return isStartKnown ? this.jobWork.note(id, { isStartKnown }) : undefined;
    }

    // the crew may have gone on since
    if ((await this.events.event(id))?.event_state !== state) return;
    await this.events.change(id, { event_state: before as AgendaEntry['event_state'] });
    this.update(id, { state: before });
  }

  // ── the summary ──

  /**
   * Shows the lines that the crew has added once the server has them, so that the summary completes them too.
   */
  async showSentLines(): Promise<void> {
    if (this.addedLines().length) await this.showNewLines();
  }

  /**
   * Shows the lines that the job has got since it was loaded, and returns those that the office has added. The other lines stay as
   * they are, as the user may be entering used amounts.
   */
  async showNewLines(): Promise<JobLine[]> {
    const { id, date } = this.job()!;
    if ((await this.events.fetch(id, date)).failure) return [];
    const [known, { entries }] = await Promise.all([
      this.events.loadOne(id),
      this.work.readToShow(),
    ]);
    const job = this.job();
    if (!known || job?.id !== id) return [];
    const isNews = ({ id }: JobService) => !job.services.some((line) => line.id === id);
    const sent = known.services.filter(isNews);
    const { addons = [] } = this.seenSummary;
    this.seenSummary = { ...this.seenSummary, addons: [...addons, ...usedAddons(sent)] };
    this.addedLines.set(addedLines(entries, id));
    if (sent.length) this.update(id, { services: [...job.services, ...sent] });
    return addedByOffice(sent, job.services);
  }

  /** The used amounts on the screen, and what they were before the user entered theirs. */
  used(): KeptUse {
    const before = this.seenSummary.addons ?? [];
    return usedAddons(this.job()?.services ?? []).map((addon, place) => ({
      ...addon,
      before: before[place]?.used ?? addon.used,
    }));
  }

  /** Enters amounts again that the device has kept. What another crew has used since counts too. */
  use(id: number, kept: KeptUse): void {
    const services = this.job()?.services;
    if (!services) return;
    const before = kept.map((addon) => ({ ...addon, used: addon.before ?? addon.used }));
    const used = withOwnUse(this.seenSummary.addons ?? [], kept, before);
    this.update(id, { services: withUsed(services, used) });
  }

  /** Shows the used amounts again as they were before the user entered theirs. */
  resetUse(): void {
    const { id, services } = this.job()!;
    this.update(id, { services: withUsed(services, this.seenSummary.addons ?? []) });
  }

  /**
   * Finishes the job once the summary is sent or queued. The lines in `done`, which have no status yet, are completed
   * with it, unless the user has taken a colleague's answer that the work isn't done. One that the office has declined
   * meanwhile stays so; one that it has moved to another job is done all the same. Returns the report as it was saved, in which the user may have taken a colleague's times too, or
   * undefined after a failure.
   */
  async stop(summary: StopSummary, done: number[]): Promise<WorkReport | undefined> {
    const { id, services: before } = this.job()!;
    const { addons: seen = [] } = this.seenSummary;
    let saved: StopSummary & { closedLines?: number[]; used?: UsedAddon[] } = summary;
    let onStored!: () => void;
    const stored = new Promise<void>((resolve) => (onStored = resolve));
    const sending = this.changes.update(`/jobs/stop_summary/${id}`, {
      body: { ...summary },
      seen: { ...this.seenSummary, titles: addonTitles(before) },
      onStored,
      onTaken: (_, merged) => (saved = { ...summary, ...merged }),
    });
    // what comes of the summary stands behind it in the queue, and isn't kept by a device without room for both
    if ((await Promise.race([stored, sending])) === 'failed') return undefined;
    const isDone = sending.then((outcome) => outcome !== 'failed' && saved.work_done === 'yes');
    const isOpen = (line: number) => !saved.closedLines?.includes(line);
    const lines = done.map((line) => {
      const isToComplete = isDone.then((isWorkDone) => isWorkDone && isOpen(line));
      return this.complete(line, id, isToComplete);
    });
    if ((await sending) === 'failed') return undefined;
    const event_report = reportOf(saved);
    // the server has got the amounts without their lines, in the order of those in `used`
    const { addons, used = addons } = saved;
    const services = withUsed(
      before,
      used.map((addon, place) => ({ ...addon, used: addons[place].used })),
    );
    this.seenSummary = { ...this.seenSummary, addons: usedAddons(services) };
    const status = (await isDone) ? COMPLETED : NEW;
    if (this.config.permissions().FWSS) await this.markAdded(id, status);
    const mark = (ids: number[], status: number) => {
      for (const line of services) if (ids.includes(line.id)) setStatus(line, status);
      this.update(id, { services: [...services] });
    };
    const changed = (await isDone) ? done.filter(isOpen) : await this.takeBackCompletions(id);
    mark(changed, status);
    const known = (await this.events.event(id))?.estimate_services ?? [];
    await this.events.change(id, {
      event_state: FINISHED,
      event_report,
      estimate_services: withWork(known, services),
    });
    await this.useInOtherJobs(summary.addons, seen);
    this.update(id, {
      state: FINISHED,
      event_report: { ...this.job()?.event_report, ...event_report },
    });
    const areDone = await Promise.all(lines);
    const refused = done.filter((_, place) => !areDone[place]);
    if (refused.length) mark(refused, NEW);
    return event_report;
  }

  /**
   * Adds the amounts that the user has entered to the same lines in the work order's other jobs on the device. Without network,
   * tomorrow's summary would begin without them, and the user enters the total there.
   */
  private async useInOtherJobs(entered: UsedAddon[], seen: UsedAddon[]): Promise<void> {
    const { id, date, woId } = this.job()!;
    if (!entered.length) return;
    const jobs = await this.events.stored(
      addDays(date, -DAYS_OF_WORK),
      addDays(date, DAYS_OF_WORK),
    );
    for (const other of jobs) {
      if (other.id === id || !areIdsEqual(other.woId, woId)) continue;
      const used = withOwnUse(usedAddons(other.services), entered, seen);
      const known = (await this.events.event(other.id))?.estimate_services ?? [];
      const estimate_services = withWork(known, withUsed(other.services, used));
      await this.events.change(other.id, { estimate_services });
    }
  }

  /**
   * Removes what an earlier summary of the job has queued, as the work isn't done after all. Resolves to the ids of the
   * lines that it would have completed.
   */
  private async takeBackCompletions(job: number): Promise<number[]> {
    const { entries } = await this.work.readToShow();
    const completions = entries.filter(
      ({ note, body }) => note.isOfSummary && areIdsEqual(Number(body.job_id), job),
    );
    const marks = completions.map(({ note }) => note.mark);
    await this.work
      .remove('post_requests', ({ note }) => marks.includes(note.mark))
      .catch(console.error);
    return completions.map(({ body }) => Number(body.estimates_services_id));
  }

  /** Gives work that the crew has added a status while it is still queued, as its lines have no ids yet. */
  private async markAdded(job: number, status: number): Promise<void> {
    const isIt = ({ item: { url, doc } }: Noted<HeldCall>) =>
      url === SyncEndpoints.estimates.addWork && areIdsEqual(payloadOf(doc).schedule_event_id, job);
    const completed = ({ url, doc }: HeldCall): HeldCall => {
      const added = payloadOf(doc);
      const lines = added.estimates_service as Payload[];
      return {
        url,
        doc: { ...added, estimates_service: lines.map((line) => withStatus(line, status)) },
      };
    };
    const change = (own: Noted<HeldCall>[]) =>
      own.some(isIt)
        ? own.map((entry) => (isIt(entry) ? { ...entry, item: completed(entry.item) } : entry))
        : own;
    await this.work.edit('post_requests', change).catch(console.error);
  }

  /** Completes the job's new lines except for one, before the summary is saved. */
  async completeAllBut(reopened: number): Promise<void> {
    const { id: jobId, estimateId, services } = this.job()!;
    const mark = (line: number, status: number) => {
      // the job may have been loaded anew meanwhile
      const lines = this.job()?.services ?? [];
      for (const one of lines) if (one.id === line) setStatus(one, status);
      this.update(jobId, { services: [...lines] });
      return this.events.changeLine(line, status);
    };
    const complete = async ({ id }: JobLine) => {
      await mark(id, COMPLETED);
      const change = { _id: id, estimateId, statusId: COMPLETED, jobId };
      const { statusId } = (await this.catalogue.changeStatus(change, NEW)) ?? { statusId: NEW };
      if (statusId !== COMPLETED) await mark(id, statusId);
    };
    await Promise.all(services.filter((line) => isNew(line) && line.id !== reopened).map(complete));
  }

  /**
   * Completes a line. The request is stored while the summary is being sent, as the app may end meanwhile. It is sent
   * after the summary, and dropped if that is refused or doesn't say that the work is done. If it has to wait, the line is
   * looked at again before it is completed.
   */
  private async complete(line: number, job_id: number, isDone: Promise<boolean>): Promise<boolean> {
    const doc = {
      estimates_services_id: String(line),
      estimates_services_status_id: String(COMPLETED),
      job_id,
    };
    const sending = this.calls.tryOrHold<Answer<unknown>>(
      { url: LINE_STATUS, doc },
      async (path, body) => ((await isDone) ? this.post(path, body) : {}),
      { note: { isOfSummary: true, seen: [{ ...doc, estimate_id: this.job()!.estimateId }] } },
    );
    return this.isKept(sending);
  }

  /** Sends a request. Returns undefined if the server neither accepted nor refused it, such as after a server error. */
  private async post(path: string, body: unknown): Promise<Answer<unknown> | undefined> {
    const answer = await this.ask.post(anyPath(path), body);
    const isRefused = answer.failure === 'refused' && !answer.isFault;
    return !answer.failure || isRefused ? answer : undefined;
  }

  /** Whether a request was accepted or queued. The user is told of a refusal. */
  private async isKept(sending: Promise<Answer<unknown> | 'waiting' | 'failed'>): Promise<boolean> {
    const answer = await sending;
    if (typeof answer === 'string') return answer === 'waiting';
    if (answer.failure) this.ask.tell(answer);
    return !answer.failure;
  }

  // ── certified payroll ──

  /** Settings of the form field "Users", in which the leader chooses work classifications. */
  readonly crewSettings = settings(
    { Save: (user: number, chosen: number) => this.classify(user, chosen) },
    {
      UsersIds: () => this.job()?.members.map(({ user_id }) => user_id),
      PwWorkClassificationsByUserId: () =>
        Object.fromEntries(
          this.job()?.members.map((one) => [one.user_id, one.pw_work_classification_id]) ?? [],
        ),
    },
  );

  /**
   * Changes a member's work classification. It is sent only after the job's start, which includes them all. Returns
   * false when it is refused.
   */
  private async classify(user_id: number, classification: number): Promise<boolean> {
    const { id, state, members } = this.job()!;
    const before = members.find((member) => areIdsEqual(member.user_id, user_id));
    await this.noteClass(id, user_id, classification);
    if (state < IN_PROGRESS) return true;
    const body = { event_id: id, pw_work_classification_id: classification, user_id };
    if ((await this.changes.send(CLASSES, body)) !== 'failed') return true;
    await this.noteClass(id, user_id, before?.pw_work_classification_id);
    return false;
  }

  private async noteClass(id: number, user: number, classification?: number | null) {
    const known = await this.events.event(id);
    const members = known?.members.map((member) =>
      areIdsEqual(member.user_id, user)
        ? { ...member, pw_work_classification_id: classification ?? null }
        : member,
    );
    if (!members) return;
    await this.events.change(id, { members, chosen: { [user]: classification ?? undefined } });
    this.update(id, { members });
  }
}
