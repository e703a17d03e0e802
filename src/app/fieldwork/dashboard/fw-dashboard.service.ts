import { computed, inject, Service, signal } from '@angular/core';
import type { Day } from '../../../../server/core/records';
import { CoreService } from '../../core/core.service';
import type { ComparedPath } from '../../offline/calls';
import { type ChangeOutcome, ChangesService } from '../../offline/changes.service';
import { DocumentStore } from '../../offline/cache/document-store.base';
import { Autosave } from '../../offline/input/autosave.store';
import { MARK } from '../../offline/replay/outcome';
import type { Payload } from '../../offline/queue/offline-request';
import { type Call, payloadOf } from '../../offline/queue/temporary-ids';
import { type Entry, type HeldCall, isRefused, type Noted } from '../../offline/queue/waiting-work';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { type Answer, AskService } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import { UserService } from '../../signin/user.service';
import { TrackerService } from '../tracker/tracker.service';
import {
  changedTime,
  type CrewReply,
  DELETE_TIME,
  type FwDashboardData,
  getDefaultFwDashboardData,
  isCrewChange,
  isLeader,
  type MemberExpenses,
  SAVE_EXPENSES,
  SAVE_TIME,
  type TimeEntry,
  toFwDashboardData,
  withChange,
} from './dashboard.model';

const callOf = ({ url, doc }: HeldCall): Call => ({ path: url, body: payloadOf(doc) });

/** A change by the user that the server hasn't answered yet. */
interface Change extends Call<ComparedPath> {
  /** Key of a member's expenses on a day, which are saved while they are typed. */
  key?: string;
  /** The values that the user saw, if they may be changed on another device too. */
  seen?: Payload;
}

/** A member's times on a day. */
export interface TimesOfDay {
  /** Null if the member wasn't in the user's crew. */
  times: TimeEntry[] | null;
  /** Whether the user can correct them: they led the crew, and the day isn't paid. */
  canCorrect: boolean;
}

/**
 * The user's crew on one day. The device stores each day as the server sent it. Unanswered changes are only applied to
 * what is shown, so a refused one disappears by itself.
 */
@Service()
export class FwDashboardService extends DocumentStore<FwDashboardData> {
  private readonly ask = inject(AskService);
  private readonly changes = inject(ChangesService);
  private readonly config = inject(ConfigService);
  private readonly core = inject(CoreService);
  private readonly tracker = inject(TrackerService);
  private readonly users = inject(UserService);
  private readonly work = inject(WaitingWorkService);

  protected override readonly limit = 60;

  private readonly known = signal<FwDashboardData | undefined>(undefined);
  /** Changes of the crew's day that wait in the queue. */
  private readonly waiting = signal<Entry[]>([]);
  private readonly autosave = new Autosave<Change, ChangeOutcome>({
    name: 'local_form_expenses',
    keyOf: ({ key }) => key,
    join: ({ seen }, later) => ({ ...later, seen }),
    save: (change, { queued }) => this.send(change, queued),
  });
  /** Number of the latest request; answers to earlier ones are ignored. */
  private request = 0;
  private taken = 0;

  readonly date = signal<Day>('');
  /** The crew on the chosen day; undefined while it isn't known whether the user is in one. */
  readonly data = computed(() => {
    const known = this.known();
    const changes = [...this.waiting(), ...this.autosave.unsaved().map(({ value }) => value)];
    return known && changes.reduce((day, call) => withChange(day, call), known);
  });
  readonly isAsking = signal(false);
  /** Why the chosen day couldn't be loaded. */
  readonly failure = signal<Answer<unknown>['failure']>(undefined);

  constructor() {
    super('fwDashboardData');
    this.core.on('logout').subscribe(() => {
      this.request++;
      this.date.set('');
      this.known.set(undefined);
      this.waiting.set([]);
      this.isAsking.set(false);
    });
  }

  /** Reloads the day without being asked: what is shown stays until there is an answer. */
  async refreshQuietly(): Promise<void> {
    if (this.data() && !this.isAsking()) await this.load(this.date(), true);
  }

  /** Shows a day from the device at once, then from the server. An answer for a day no longer shown is dropped. */
  async load(date = this.date(), isQuiet = false): Promise<void> {
    const [request, taken] = [++this.request, this.taken];
    const isCurrent = () => request === this.request;
    if (date !== this.date()) {
      this.autosave.saveTyped();
      this.known.set(undefined);
    }
    this.date.set(date);
    this.failure.set(undefined);
    this.isAsking.set(!isQuiet);
    void this.autosave.resume();

    const asked = this.ask.get(`/jobs/dashboard/${date}`);
    const [kept, waiting] = await Promise.all([
      this.get(date, 'dashboardDate'),
      this.readWaiting(),
    ]);
    if (!isCurrent()) return;
    this.waiting.set(waiting);
    if (kept && !this.known()) this.known.set(structuredClone(kept));

    const { data, failure } = await asked;
    if (!isCurrent()) return;
    // a change that was taken meanwhile may be missing
    if (!failure && taken !== this.taken) return this.load(date, isQuiet);
    this.isAsking.set(false);
    this.failure.set(failure);
    if (!failure) await this.keep(toFwDashboardData(data, date));
  }

  // ── changes ──

  /** Changes a member's expenses on the day that is shown. They are saved when the user pauses. */
  changeExpenses(
    memberId: number,
    change: Partial<Pick<MemberExpenses, 'lunch' | 'extra' | 'note'>>,
  ): void {
    const day = this.data();
    const member = day?.members.find(({ id }) => id === memberId);
    if (!day || !member) return;
    const { expense_id, ...before } = member.expenses;
    const { lunch, extra, note } = { ...before, ...change };
    const key = `expenses ${day.dashboardDate} ${memberId}`;
    const body = {
      team_id: day.teamId,
      user_id: memberId,
      lunch,
      extra,
      note,
      date: day.dashboardDate,
      // sent once more after a restart, it is still the same request
      [MARK]: this.core.UUID(),
    };
    const seen = { lunch: before.lunch, extra: before.extra, note: before.note };
    this.autosave.change({ key, path: `${SAVE_EXPENSES}/${expense_id}`, body, seen });
  }

  /** Saves a member's time entry. `seen` is the entry as it was when the user began; a new entry doesn't need it. */
  saveTime(memberId: number, time: TimeEntry, seen: TimeEntry): Promise<ChangeOutcome> {
    const [change, before] = [time, seen].map((it) => ({ data: { ...it, updated: false } }));
    return this.changeTimes(SAVE_TIME, memberId, change, time.login_id ? before : undefined);
  }

  deleteTime(
    memberId: number,
    { login_id, login, logout }: TimeEntry,
    date = this.date(),
  ): Promise<ChangeOutcome> {
    return this.changeTimes(DELETE_TIME, memberId, { login_id }, { login, logout }, date);
  }

  /** Whether a member's new time has not left the device yet, so that it can be taken back. */
  isOnlyHere(memberId: number, time: TimeEntry): boolean {
    return this.waiting().some((entry) => this.isUnsentTime(entry, memberId, time));
  }

  /** Takes a new time back that is only on the device. One that has left it meanwhile stays, and can then be deleted. */
  async takeBackTime(memberId: number, time: TimeEntry): Promise<void> {
    const isIt = ({ item, note }: Noted<HeldCall>) =>
      this.isUnsentTime({ ...callOf(item), note }, memberId, time);
    await this.work.remove('post_requests', isIt).catch(console.error);
    this.waiting.set(await this.readWaiting());
  }

  private isUnsentTime(
    { path, body, note }: Call & Pick<Entry, 'note'>,
    memberId: number,
    { login, logout }: TimeEntry,
  ): boolean {
    if (path !== SAVE_TIME || note.isTried || body.date !== this.date()) return false;
    const time = body.data as TimeEntry;
    const isNew = !time.login_id && body.member === memberId;
    return isNew && time.login === login && time.logout === logout;
  }

  /** A member's times on any day, from the server; undefined without its answer. */
  async timesOn(date: Day, memberId: number): Promise<TimesOfDay | undefined> {
    const { data, failure } = await this.ask.get(`/jobs/dashboard/${date}`);
    if (failure) return undefined;
    const day = toFwDashboardData(data, date);
    const times = day.members.find(({ id }) => id === memberId)?.times ?? null;
    return { times, canCorrect: isLeader(day, this.users.UserId()) && !day.lock };
  }

  /**
   * Whether a member had no time on a day when the user last saw it. Diego looks at today first, and deletes the night there: when
   * he then enters yesterday's end, nobody is clocked out by that.
   */
  async hadNoTime(date: Day, memberId: number): Promise<boolean> {
    const seen = await this.get(date, 'dashboardDate');
    return seen?.members.find(({ id }) => id === memberId)?.times.length === 0;
  }

  private async changeTimes(
    path: ComparedPath,
    member: number,
    change: object,
    seen?: Payload,
    date = this.date(),
  ): Promise<ChangeOutcome> {
    const hint = this.data()?.members.find(({ id }) => id === member)?.login_id;
    const isSaving = path === SAVE_TIME && hint;
    const body = { ...(isSaving && { login_id: hint }), ...change, date, member };
    const time = changedTime({ path, body });
    const isOwn = member === this.users.UserId();
    if (isOwn) this.tracker.dayCorrectedByUser = date;
    if (isOwn && date === this.tracker.date()) this.tracker.endedByUser = Number(time);
    const refused = this.refusedChanges(time);
    const outcome = await this.autosave.save({ path, body, seen });
    // a new try of these would undo this change
    const marks = await refused;
    if (marks.length && outcome !== 'failed') {
      const isOld = ({ note }: Noted<HeldCall>) => marks.includes(note.mark);
      await this.work.remove('post_requests', isOld).catch(console.error);
    }
    if (outcome === 'taken' && isOwn) void this.tracker.load();
    return outcome;
  }

  /** Marks of the queued changes of a time entry that the server has refused. */
  private async refusedChanges(time: unknown): Promise<string[]> {
    const calls = time ? await this.work.read('post_requests').catch(() => []) : [];
    return calls
      .filter(({ item, note }) => isRefused(note) && changedTime(callOf(item)) === time)
      .map(({ note }) => note.mark);
  }

  private async send({ path, body, seen }: Change, onStored: () => void): Promise<ChangeOutcome> {
    let taken: [change: Call, reply: CrewReply] | undefined;
    const onTaken = (reply: unknown, saved = body) => {
      taken = [{ path, body: { ...body, ...saved } }, reply as CrewReply];
    };
    const outcome = await (seen
      ? this.changes.update(path, { body, seen, onStored, onTaken })
      : this.changes.send(path, body, onTaken));
    if (taken) {
      this.taken++;
      await this.note(...taken);
    }
    this.waiting.set(await this.readWaiting());
    // after a refusal the day may have changed on the server
    if (outcome === 'failed' && this.date() && this.config.online()) void this.load();
    return outcome;
  }

  /** Adds a change that the server has accepted to the cached day. */
  private async note(change: Call, reply: CrewReply): Promise<void> {
    const date = change.body.date as Day;
    const kept = await this.get(date, 'dashboardDate');
    if (kept) await this.keep(withChange(structuredClone(kept), change, reply));
  }

  private async keep(day: FwDashboardData): Promise<void> {
    if (day.dashboardDate === this.date()) this.known.set(day);
    // the store merges later records into its own
    await this.mutate(structuredClone(day), 'dashboardDate');
  }

  private async readWaiting(): Promise<Entry[]> {
    const { entries } = await this.work.readToShow();
    return entries
      .filter(({ path, note }) => isCrewChange(path) && !isRefused(note))
      .sort((one, other) => one.note.at - other.note.at);
  }

  // Part of the service's interface, not used by the app's screens.

  toFwDashboardData(reply: { data?: unknown } | null | undefined, date: Day): FwDashboardData {
    return toFwDashboardData(reply?.data, date);
  }

  getDefaultFwDashboardData(date: Day): FwDashboardData {
    return getDefaultFwDashboardData(date);
  }
}
