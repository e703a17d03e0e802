import { computed, inject, Service, signal } from '@angular/core';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { listWhile } from '../../core/list-while';
import { APP_LIFE } from '../../core/platform/app-life';
import { isCompared, type WaitingPath } from '../../offline/calls';
import { ChangeOutcome, ChangesService } from '../../offline/changes.service';
import { changedMembers } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/queue/offline-request';
import { currentOwner } from '../../offline/cache/own-records';
import { RecentChanges } from '../../offline/queue/recent-changes.service';
import { SyncEndpoints } from '../../offline/queue/sync-endpoints';
import { type Call, payloadOf } from '../../offline/queue/temporary-ids';
import { toArray } from '../../company/models/raw';
import type { ScheduleEventModel, TeamModel } from '../../company/models/schedule.model';
import {
  changedEvents,
  eventChange,
  eventPayload,
  type EventRow,
  hasUnseen,
  type OwnBooking,
  seenSchedule,
  withEvents,
} from './event-changes';
import {
  type Booking,
  type CrewNotesBody,
  type EditedTeam,
  eventOf,
  withNotes,
} from './schedule-payload';

/** Returns what a change alters in a team, or undefined for a team that it doesn't concern. */
export type TeamChange = (team: TeamModel) => EditedTeam | undefined;

export interface OwnChange {
  date: string;
  show: TeamChange;
  path: WaitingPath;
  body: unknown;
  /** What the user saw before, in the form of `body`. It is set when the change is merged with those of colleagues. */
  seen?: Payload | Payload[];
}

/** A change that is sent once the user pauses. */
export interface TypedChange extends OwnChange {
  seen: Payload | Payload[];
  /** Key of what is changed. A later change with the same key replaces an unsent one. */
  record: string;
  /** What the user saw before earlier changes of the same record that were still being sent, or texts that have failed. */
  earlier?: (Payload | Payload[])[];
  /** For a change of events: the events as they are now. */
  events?: ScheduleEventModel[];
  seenEvents?: ScheduleEventModel[];
  /** Whether it is a text, which stays in its field when the server refuses it. */
  isText?: boolean;
  /** Whether the server has refused it. It is sent again with the next change, or when its day is opened. */
  isRefused?: boolean;
}

type KeptChange = Omit<TypedChange, 'show' | 'events' | 'seenEvents'>;

const UPDATE_EVENTS = '/schedule/event/update';

/** Storage key of changes that aren't in the queue yet, as the app may end at any time. */
const TYPED = 'local_form_schedule';

/** Called after each answer. `isOther` means that the server's data differs from what the user sees. */
type OnAnswer = (change: OwnChange, outcome: ChangeOutcome, isOther: boolean) => unknown;

/** The user's changes in the crew schedule. They are applied to the loaded day until the server has answered. */
@Service()
export class OwnChangesService {
  private readonly changes = inject(ChangesService);
  private readonly core = inject(CoreService);
  private readonly device = inject(DataStoreService);
  private readonly recent = inject(RecentChanges);
  private readonly session = inject(HttpService);

  private readonly own = signal<readonly OwnChange[]>([]);
  private readonly typed = new Map<string, TypedChange>();
  /** Typed changes that aren't in the queue yet. */
  private readonly unqueued = new Set<TypedChange>();
  /** What the user saw before texts that have failed, by record: their fields still show them. */
  private readonly failed = new Map<string, (Payload | Payload[])[]>();
  /** The user whose typed changes from the app's last run have been sent. */
  private resumedFor = '';
  onAnswer: OnAnswer = () => undefined;

  /** Whether no change is waiting to be sent or being sent. */
  readonly isSettled = computed(() => this.own().every((one) => 'isRefused' in one));

  constructor() {
    inject(APP_LIFE).onActive((isActive) => {
      if (isActive) return;
      for (const { record, isRefused } of this.typed.values())
        if (!isRefused) void this.sendTyped(record);
    });
  }

  clear(): void {
    this.resumedFor = '';
    this.typed.clear();
    this.unqueued.clear();
    this.failed.clear();
    this.own.set([]);
  }

  /** Sends the typed changes that the app's last run hasn't put into the queue. Resolves to false if there are none. */
  async resume(): Promise<boolean> {
    const owner = currentOwner(this.session);
    if (!owner || owner === this.resumedFor) return false;
    this.resumedFor = owner;
    const typed = await this.device.getJsonAsync<KeptChange[]>(`${TYPED} ${owner}`);
    if (!typed?.length || owner !== currentOwner(this.session)) return false;
    // the day shows them, as it includes what is queued
    const changes = typed.map((change) => ({
      ...change,
      show: change.isText ? withNotes(change.body as CrewNotesBody) : () => undefined,
    }));
    for (const change of changes) this.unqueued.add(change);
    for (const change of changes) if (change.isRefused) this.putBack(change);
    const unsent = changes.filter(({ isRefused }) => !isRefused);
    await Promise.all(unsent.map((change) => this.saveTyped(change)));
    return !!unsent.length;
  }

  /** Sends the refused texts of a day again, except those of teams that are locked or gone. */
  resendTexts(day: string, teams: TeamModel[]): void {
    for (const { record, date, isRefused, show } of this.typed.values())
      if (isRefused && date === day && teams.some(show)) void this.sendTyped(record);
  }

  shownIn(teams: TeamModel[], day: string): TeamModel[] {
    return this.own()
      .filter(({ date }) => date === day)
      .reduce((changed, { show }) => withChange(changed, show), teams);
  }

  /** Saves changed events at once, together with unsent changes in the same crew. */
  async saveEvents(
    events: ScheduleEventModel[],
    seen: ScheduleEventModel[],
    date: string,
  ): Promise<ChangeOutcome> {
    const record = this.changeEvents(events, seen, date);
    return record ? this.sendTyped(record) : 'taken';
  }

  saveEventsSoon(events: ScheduleEventModel[], seen: ScheduleEventModel[], date: string): void {
    const record = this.changeEvents(events, seen, date);
    if (record) this.sendSoon(record);
  }

  saveSoon(change: TypedChange): void {
    this.keep({ ...change, seen: this.typed.get(change.record)?.seen ?? change.seen });
    this.sendSoon(change.record);
  }

  async save(
    change: OwnChange & Partial<TypedChange>,
    onStored?: () => void,
  ): Promise<ChangeOutcome> {
    const { path, body, seen, record, earlier = [], isText } = change;
    let [isMerged, isRefused] = [false, false];
    const onTaken = (_: unknown, saved?: Payload) => {
      if (!saved) return;
      const isUnseen = path === UPDATE_EVENTS && hasUnseen(payloadOf(seen), saved);
      isMerged = isUnseen || !!changedMembers(saved, payloadOf(body), {}).length;
    };
    const onRefused = () => void (isRefused = true);
    const { outcome, refreshed } = await listWhile(this.own, change, async () => {
      const outcome = await (seen && isCompared(path)
        ? this.changes.update(path, {
            ...{ body: body as Payload, seen, earlier },
            ...{ onStored, onTaken, onRefused },
          })
        : this.changes.send(path, body));
      if (isText && outcome === 'failed') this.failed.set(record!, [...earlier, seen!]);
      else if (isText) this.failed.delete(record!);
      if (isRefused && isText) this.putBack(change as TypedChange);
      const isOther = isMerged || outcome === 'failed';
      return { outcome, refreshed: this.onAnswer(change, outcome, isOther) };
    });
    await refreshed;
    return outcome;
  }

  /** The user's latest bookings. One that was given up is remembered without its content. */
  bookings(): OwnBooking[] {
    const isBooking = ({ path, body }: Call) =>
      path === SyncEndpoints.schedule.book && body.services;
    return this.recent
      .all()
      .filter(isBooking)
      .map(({ body }) => eventOf(body as Booking));
  }

  /** Ids of the events that the user has changed lately. An older copy of their work order may lack them. */
  changedIds(): number[] {
    return this.recent
      .all()
      .filter(({ path }) => path === UPDATE_EVENTS)
      .flatMap(({ body }) => toArray(body.list as EventRow[]).map(({ id }) => Number(id)));
  }

  /** Records the changed events, and returns the key under which to send them. */
  private changeEvents(
    events: ScheduleEventModel[],
    before: ScheduleEventModel[],
    date: string,
  ): string | undefined {
    const changed = changedEvents(events, before);
    if (!changed.length) return undefined;
    // a team of several days has events on each
    const record = `events ${changed[0].teamId} ${date}`;
    const typed = this.typed.get(record);
    const all = joined(changed, typed?.events);
    const isChanged = ({ _id }: ScheduleEventModel) => all.some((event) => event._id === _id);
    const seen = joined(typed?.seenEvents ?? [], before).filter(isChanged);
    this.keep({
      date,
      record,
      path: UPDATE_EVENTS,
      events: all,
      seenEvents: seen,
      show: (team) => withEvents(team, all, seen),
      body: all.map((event) => eventChange(event, seen, date)),
      seen: {
        list: seen.map((event) => eventPayload(event, date)),
        ...seenSchedule(before, all, this.bookings(), this.changedIds(), date),
      },
    });
    return record;
  }

  private keep(change: TypedChange): void {
    const former = this.typed.get(change.record);
    const others = this.own().filter((one) => one !== former);
    const onTheirWay = others.filter((one) => 'record' in one && one.record === change.record);
    const failed = this.failed.get(change.record) ?? [];
    const earlier = former?.earlier ?? [...failed, ...onTheirWay.map(({ seen }) => seen!)];
    const typed = { ...change, earlier };
    this.own.set([...others, typed]);
    this.typed.set(change.record, typed);
    if (former) this.unqueued.delete(former);
    this.unqueued.add(typed);
    this.storeUnqueued();
  }

  /** Shows a refused text in its field again, unless the user has changed the same since. */
  private putBack(refused: TypedChange): void {
    const { record, earlier = [] } = refused;
    const body = refused.body as Payload;
    const isLater = (one: OwnChange) => one !== refused && 'record' in one && one.record === record;
    if (this.own().some(isLater)) return;
    // After a fault the server may have it all the same. What the user saw comes first, or the merge drops their words.
    const before = earlier.length ? earlier : [refused.seen];
    const versions = before.includes(body) ? before : [...before, body];
    const change = { ...refused, isRefused: true, earlier: versions };
    this.own.update((all) => [...all, change]);
    this.typed.set(record, change);
    this.unqueued.delete(refused);
    this.unqueued.add(change);
    this.storeUnqueued();
  }

  /** Stores what is typed at once, so that the last change survives a page that is closed right then. */
  private storeUnqueued(): void {
    if (!this.resumedFor) return; // the user has left
    const key = `${TYPED} ${this.resumedFor}`;
    const typed = [...this.unqueued].map(
      ({ events: _, seenEvents: __, ...change }): KeptChange => change,
    );
    void (typed.length ? this.device.setJson(key, typed) : this.device.remove(key));
  }

  private sendSoon(record: string): void {
    this.core.afterWhile(`schedule ${record}`, () => void this.sendTyped(record));
  }

  private async sendTyped(record: string): Promise<ChangeOutcome> {
    const typed = this.typed.get(record);
    this.typed.delete(record);
    return typed ? this.saveTyped(typed) : 'taken';
  }

  private saveTyped(typed: TypedChange): Promise<ChangeOutcome> {
    const isQueued = () => this.unqueued.delete(typed) && this.storeUnqueued();
    return this.save(typed, isQueued).finally(isQueued);
  }
}

export const withChange = (teams: TeamModel[], show: TeamChange): TeamModel[] =>
  teams.map((team) => {
    const change = show(team);
    return change ? { ...team, ...change } : team;
  });

/** Joins two lists of events. An event in both is taken from the first. */
const joined = (first: ScheduleEventModel[], others: ScheduleEventModel[] = []) => [
  ...first,
  ...others.filter(({ _id }) => !first.some((event) => event._id === _id)),
];
