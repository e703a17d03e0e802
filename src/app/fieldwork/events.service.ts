import { inject, Service } from '@angular/core';
import type { AgendaEntry } from '../../../server/fieldwork/records';
import { DateTz } from '../core/dates';
import { JobDocumentsStore } from '../offline/cache/document-stores';
import { createMutex } from '../core/mutex';
import { areIdsEqual, deepClone } from '../core/records';
import { instantIn } from '../core/zones';
import { ChangesService } from '../offline/changes.service';
import { refreshOnReturn } from '../offline/lists/refresh-on-return.effect';
import { OfflineCrudService } from '../offline/offline-crud.service';
import { ReplayService } from '../offline/replay/replay.service';
import type { Payload } from '../offline/queue/offline-request';
import type { Waiting } from '../offline/queue/waiting-work';
import { Answer, AskService, isGone } from '../offline/ask.service';
import { waitingStatuses } from '../estimates/lines/waiting-statuses';
import { ConfigService } from '../company/config.service';
import { withQueuedPlace } from '../leads/job-place';
import { UserService } from '../signin/user.service';
import { withQueuedNotes } from '../workorders/shared-notes.service';
import { AddedWorkService } from './added-work.service';
import { ChangedPlanService } from './changed-plan.service';
import { FormsService } from './forms/forms.service';
import { withQueuedSummary } from './job/stop-summary';
import {
  byTime,
  dateOf,
  FINISHED,
  IN_PROGRESS,
  isNightOver,
  isOnTheWay,
  isUnderWay,
  lastDayOf,
  type JobRecord,
  type JobStep,
  type JobWork,
  pretify,
  stepOf,
  withKnown,
} from './job.model';
import { type JobLine, setStatus } from './job-items/job-line';
import { JobWorkService } from './job-work.service';
import { addDays } from './tracker/tracker.model';

/** Changes of a job that the device may store before the server knows of them. */
export type JobChange = Partial<Omit<AgendaEntry, 'id' | 'event_report'>> & JobWork;

/** For how many days a job that nobody has finished stays in its leader's agenda. */
const WEEK = 7;

/** The field worker's jobs. The device stores the server's entries, and each reader gets a new record of them. */
@Service()
export class EventsService extends OfflineCrudService {
  private readonly addedWork = inject(AddedWorkService);
  private readonly ask = inject(AskService);
  private readonly changes = inject(ChangesService);
  private readonly config = inject(ConfigService);
  private readonly jobs = inject(JobDocumentsStore);
  private readonly forms = inject(FormsService);
  private readonly jobWork = inject(JobWorkService);
  private readonly plan = inject(ChangedPlanService);
  private readonly users = inject(UserService);

  private readonly turn = createMutex();
  private lookedBackOn = '';
  /** How often the server has been asked for jobs. */
  private asked = 0;
  /** Which of these questions each job on the device answers, by the job's id. */
  private readonly answered = new Map<number, number>();

  /** Id of the current job. */
  jobId?: number;
  /** Ends once the steps that the user has given up are taken back. */
  private takingBack: Promise<unknown> = Promise.resolve();

  constructor() {
    super('events');
    this.core.on('logout').subscribe(() => {
      this.jobId = undefined;
      this.lookedBackOn = '';
    });
    this.core.on('sync').subscribe(() => void this.refreshFinished().catch(console.error));
    refreshOnReturn(() => this.refreshRides().catch(console.error), { whileOpen: true });
    inject(ReplayService).refusalOver$.subscribe((entry) => {
      const step = entry.isTaken ? undefined : stepOf(entry);
      const form = entry.list === 'formSubmitted' && !entry.item._submitionId && entry.item._fid;
      const takeBack = async () => {
        if (!step) return;
        if (form) await this.forms.forgetFilled(step.job, form);
        if (step.state === IN_PROGRESS) await this.sendClasses(step.job, entry.body);
        await this.takeBack(step);
      };
      this.takingBack = this.takingBack.then(takeBack).catch(console.error);
    });
  }

  /**
   * Returns a job to the last of its steps that still waits. If there is none, the server says how far the job is. A job
   * without its summary is still in progress: it keeps the crew's times, and can be finished without network too.
   */
  private async takeBack({ job, state }: JobStep): Promise<void> {
    const { entries } = await this.work.readToShow();
    const states = entries.map(stepOf).map((step) => (step?.job === job ? step.state : 0));
    const report = (await this.jobWork.read())[job]?.event_report;
    if (state === FINISHED && report?.ev_start_work) states.push(IN_PROGRESS);
    await this.change(job, {
      event_state: Math.max(0, ...states) as AgendaEntry['event_state'],
      // without its start there is no work to return to when the summary is given up too
      ...(state === IN_PROGRESS && { event_report: { ev_start_work: '' } }),
    });
  }

  /**
   * Sends the members' work classifications by themselves when the user gives up a job's start, with which they would have
   * come, and has finished the job: it won't start anew, but the wages depend on them.
   */
  private async sendClasses(event_id: number, start: Payload): Promise<void> {
    const job = await this.event(event_id);
    if (Number(job?.event_state) !== FINISHED) return;
    for (const { user_id, ...sent } of (start['members'] ?? []) as AgendaEntry['members']) {
      const member = job?.members?.find((one) => areIdsEqual(one.user_id, user_id));
      const pw_work_classification_id =
        member?.pw_work_classification_id ?? sent.pw_work_classification_id;
      const body = { event_id, user_id, pw_work_classification_id };
      if (pw_work_classification_id)
        void this.changes.send('/jobs/change_pw_work_classification', body);
    }
  }

  /** Loads the jobs from `from` to `to`, both included, sorted by time; without an answer, those on the device. */
  async loadMany(from: string, to: string): Promise<JobRecord[]> {
    await this.refresh(from, to);
    return this.stored(from, to);
  }

  /** Updates the device's jobs from `from` to `to`. Returns false when the server doesn't answer, or refuses. */
  async refresh(from: string, to: string): Promise<boolean> {
    const before = this.work.readToShow();
    const asked = ++this.asked;
    const { data } = await this.ask.get<{ jobs?: { events?: AgendaEntry[] } }>(
      `/jobs/agenda/${from}/${to}`,
    );
    await this.takingBack;
    const sent = data?.jobs?.events;
    if (!Array.isArray(sent)) return false;
    await this.manageForms(await this.withQueued(sent, before), from, to, asked);
    return true;
  }

  /** The jobs from `from` to `to` that are on the device. */
  async stored(from: string, to: string): Promise<JobRecord[]> {
    const entries = await this.jobs.getMany(this.eventsQuery(from, to));
    return entries.sort(byTime).map(pretify);
  }

  /**
   * Unfinished jobs of other days: those of the day before that are under way or can still be begun, and those that the user
   * leads and began on this device, or that anybody began in the last week. A leader who falls ill hands the report over to the
   * next one.
   */
  async begun(from: string, to: string): Promise<JobRecord[]> {
    const work = await this.jobWork.read();
    const [before, weekBefore] = [addDays(from, -1), addDays(from, -WEEK)];
    const now = DateTz.getDateTimeInTz(this.config.timezone());
    const leads = (entry: AgendaEntry) =>
      areIdsEqual(entry.team_leader_user_id, this.users.user().id);
    const isOfWeek = (entry: AgendaEntry) =>
      weekBefore <= dateOf(entry) &&
      dateOf(entry) < from &&
      Number(entry.event_state) === IN_PROGRESS;
    const goesOn = (entry: AgendaEntry) =>
      isUnderWay(Number(entry.event_state)) ||
      (Number(entry.event_state) !== FINISHED &&
        lastDayOf(entry.formatted_event_end) >= from &&
        !isNightOver(entry.formatted_event_end, now));
    const isBegun = (entry: AgendaEntry) =>
      (dateOf(entry) === before && goesOn(entry)) ||
      (leads(entry) && (hasBegun(work[entry.id]) || isOfWeek(entry)));
    const isOther = (entry: AgendaEntry) => !this.eventsQuery(from, to)(entry);
    const entries = await this.jobs.getMany((entry) => isBegun(entry) && isOther(entry));
    return entries.sort(byTime).map(pretify);
  }

  /**
   * Updates the unfinished jobs of other days that aren't loaded with the day before, and forgets those that are no longer the
   * crew's.
   */
  async refreshBegun(from: string, to: string): Promise<void> {
    const work = Object.entries(await this.jobWork.read()).filter(([, work]) => hasBegun(work));
    const earlier = (await this.begun(from, to)).filter(({ date }) => date < addDays(from, -1));
    const ids = new Set([...work.map(([id]) => Number(id)), ...earlier.map(({ id }) => id)]);
    const refresh = async (id: number) => {
      const known = await this.event(id);
      if (known && this.eventsQuery(from, to)(known)) return;
      if (!(await this.refreshOrForget(id, to))) await this.jobWork.drop(id);
    };
    // the agenda waits for them
    await Promise.all([...ids].map(refresh));
  }

  /** Updates the jobs to which the crew is driving. Whichever screen it comes back to, it has to know what the office has changed. */
  private async refreshRides(): Promise<void> {
    const isRide = await this.rides();
    for (const ride of await this.jobs.getMany(isRide))
      await this.refreshOrForget(ride.id, dateOf(ride));
  }

  /** Returns a filter for jobs to which the crew is driving. */
  private async rides(): Promise<(entry: AgendaEntry) => boolean> {
    const work = await this.jobWork.read();
    const now = DateTz.getDateTimeInTz(this.config.timezone());
    return (entry) => isOnTheWay(entry, work[entry.id], now);
  }

  /** Updates a job, or deletes it if the crew no longer has it, and returns false. A crew that is driving there is told why. */
  private async refreshOrForget(id: number, date: string): Promise<boolean> {
    const answer = await this.fetch(id, date);
    if (!isGone(answer) || (await this.canReport(id, answer))) return true;
    const [known, isRide] = [await this.event(id), await this.rides()];
    if (known && isRide(known)) this.plan.tellGone(pretify(known), answer);
    await this.jobs.delete(id);
    return false;
  }

  /**
   * Updates the jobs whose summaries have waited: the office may have added work to them meanwhile, of which their leader has to
   * know, on whichever screen.
   */
  private async refreshFinished(): Promise<void> {
    for (const [id, work] of Object.entries(await this.jobWork.read())) {
      const known = work?.event_state === FINISHED && (await this.event(id));
      if (known) await this.fetch(known.id, dateOf(known));
    }
  }

  /** Loads the jobs of the last week once a day: another phone or another leader may have begun one that nobody has finished. */
  async lookBack(today: string): Promise<void> {
    if (this.lookedBackOn === today) return;
    this.lookedBackOn = today;
    const isAnswered = await this.refresh(addDays(today, -WEEK), addDays(today, -2));
    if (!isAnswered) this.lookedBackOn = '';
  }

  /**
   * Whether the crew can still report its work at a job that the server doesn't show any more: the office has deleted the
   * work order while the crew was at work. A job that never began for the server, or that another crew has now, is lost.
   * `shown` is the state of the job on the screen: once it is finished, the day's list may have removed it from the device.
   */
  async canReport(id: number, answer: Answer<unknown>, shown?: number): Promise<boolean> {
    if (!isGone(answer) || answer.isForbidden) return false;
    if (shown === FINISHED) return true;
    const work = (await this.jobWork.read())[id];
    const state = Number((await this.event(id))?.event_state);
    return state === FINISHED || (state === IN_PROGRESS && (!work || !!work.isStartKnown));
  }

  /** Loads a job from the server, and updates the cache (see `event`). */
  async fetch(id: number, date: string): Promise<Answer<AgendaEntry>> {
    const before = this.work.readToShow();
    const asked = ++this.asked;
    const answer = await this.ask.get<AgendaEntry>(`/jobs/fetch/${id}/${date}`);
    await this.takingBack;
    if (answer.data)
      await this.keep(await this.withQueued([{ ...answer.data, id }], before), asked);
    return answer;
  }

  /** Reads a job from the cache. */
  async event(id: number | string): Promise<AgendaEntry | undefined> {
    return this.jobs.get(Number(id));
  }

  /** Reads the current job from the device. An `id` makes that job the current one. */
  async loadOne(id = this.jobId): Promise<JobRecord | undefined> {
    this.jobId = id;
    const entry = id && (await this.event(id));
    return entry ? pretify(entry) : undefined;
  }

  /** Stores changes of a job that the server doesn't know yet, or has just accepted. Its other fields stay. */
  async change(id: number, { tapped, ...change }: JobChange): Promise<void> {
    const { event_state, event_report, chosen } = change;
    const noting = this.jobWork.note(id, { event_state, event_report, chosen, tapped });
    // The store merges. A whole record, read a moment ago, would undo a change that is made meanwhile.
    await this.turn('jobs', async () => {
      if (await this.event(id)) await this.jobs.mutate({ id, ...change } as AgendaEntry);
    });
    await noting;
  }

  /** Stores a new status of a line, in all jobs that have the line: the server may not know it yet. */
  async changeLine(id: number, status: number): Promise<void> {
    await this.turn('jobs', async () => {
      const isIt = (line: { id: number }) => line.id === id;
      const jobs = await this.jobs.getMany(({ estimate_services }) =>
        (estimate_services ?? []).some(isIt),
      );
      const changed = jobs.map(({ id, estimate_services }) => {
        const lines = deepClone(estimate_services)!;
        setStatus(lines.find(isIt) as JobLine, status);
        return { id, estimate_services: lines } as AgendaEntry;
      });
      await this.jobs.mutateMany(changed);
    });
  }

  /**
   * Moves a job on the device, for a user who both plans and works in a crew. `isSaved`: whether the server has the new times, and
   * maybe another crew.
   */
  async move(id: number, start: string, end: string, isSaved: boolean): Promise<void> {
    if (!(await this.event(id))) return;
    const [from, to] = [start, end].map((time) => `${time}:00`.slice(0, 19));
    const secondOf = (time: string) =>
      instantIn(this.config.timezone(), Date.parse(`${time.replace(' ', 'T')}Z`)) / 1000;
    await this.change(id, {
      ...{ formatted_event_start: from, formatted_event_end: to, ev_start_time: from.slice(11) },
      ...{ event_start: secondOf(from), event_end: secondOf(to) },
    });
    const answer = isSaved && (await this.fetch(id, from.slice(0, 10)));
    if (answer && isGone(answer) && !(await this.canReport(id, answer))) await this.jobs.delete(id);
  }

  /** Returns a filter for jobs that start from `from` to `to`, both included. */
  eventsQuery(from: string, to: string): (entry: AgendaEntry) => boolean {
    return (entry) => from <= dateOf(entry) && dateOf(entry) <= to;
  }

  async deleteOneDoc(id: number): Promise<void> {
    await this.jobs.delete(id);
  }

  /**
   * Stores the server's jobs of these days and the company's job forms, and deletes jobs that have left the days. Those that
   * the user has begun on this device are looked at first, as their work may still have to be reported, and those to which the crew
   * is driving, as it has to know why they have left.
   */
  private async manageForms(
    sent: AgendaEntry[],
    from: string,
    to: string,
    asked: number,
  ): Promise<void> {
    const forms = sent[0]?.formsConfig?.event;
    if (forms) this.forms.setEventForms(forms);
    const ids = new Set(sent.map(({ id }) => Number(id)));
    const known = await this.jobs.getMany(this.eventsQuery(from, to));
    const missing = known.filter(({ id }) => !ids.has(id));
    const [work, isRide] = [await this.jobWork.read(), await this.rides()];
    const isBegun = (entry: AgendaEntry) =>
      work[entry.id]?.event_state === IN_PROGRESS || isRide(entry);
    const others = missing.filter((entry) => !isBegun(entry));
    await this.jobs.deleteMany(others.map(({ id }) => id));
    for (const { id } of missing.filter(isBegun)) await this.refreshOrForget(id, to);
    await this.keep(sent, asked);
  }

  /**
   * Adds the user's queued notes, summaries and statuses of lines to the server's jobs. `before` is what was queued when they
   * were requested.
   */
  private async withQueued(sent: AgendaEntry[], before: Promise<Waiting>): Promise<AgendaEntry[]> {
    const waiting = await this.work.readToShow(await before);
    for (const { status, isFor } of waitingStatuses(waiting))
      for (const line of sent.flatMap(({ estimate_services }) => estimate_services ?? []))
        if (isFor(line.id, line.service_status)) setStatus(line as JobLine, status);
    return sent.map((entry) => {
      const noted = withQueuedNotes(entry, Number(entry.event_wo_id), waiting);
      return withQueuedPlace(withQueuedSummary(noted, waiting), waiting);
    });
  }

  /**
   * Stores the server's jobs, unless a later question than `asked` has been answered sooner: the crew's new line would seem to be
   * taken off the job. A step that the crew takes meanwhile is stored after them.
   */
  private keep(all: AgendaEntry[], asked: number): Promise<void> {
    return this.turn('jobs', async () => {
      const sent = all.filter(({ id }) => (this.answered.get(Number(id)) ?? 0) < asked);
      for (const { id } of sent) this.answered.set(Number(id), asked);
      const [work, isRide] = [await this.jobWork.read(), await this.rides()];
      const entries = sent.map(async ({ formsConfig: _, ...entry }) => {
        const [known, ours] = [await this.event(entry.id), work[entry.id]];
        this.addedWork.compare(entry, known);
        // `ours` may lack a time that the other phone has outdated, and that counts all the same
        const event_report = { ...known?.event_report, ...ours?.event_report };
        const joined = (known || ours) && { ...known, ...ours, event_report };
        const news = withKnown({ ...entry, id: Number(entry.id) }, joined);
        if (known && isRide(news)) this.plan.tellChanges(pretify(news), pretify(known));
        return news;
      });
      await this.jobs.mutateMany(await Promise.all(entries));
      await this.jobWork.settle(sent);
    });
  }
}

/** Whether the user has begun a job on this device, or tapped to begin it just before the app ended. */
const hasBegun = (work?: JobWork) => work?.event_state === IN_PROGRESS || !!work?.tapped;
