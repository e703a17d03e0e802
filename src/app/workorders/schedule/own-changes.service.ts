import { computed, inject, Service } from '@angular/core';
import { AskService } from '../../offline/ask.service';
import { isCompared, type WaitingPath } from '../../offline/calls';
import { ChangeOutcome, ChangesService } from '../../offline/changes.service';
import { changedMembers } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/queue/offline-request';
import { Autosave } from '../../offline/input/autosave.store';
import { RecentChanges } from '../../offline/queue/recent-changes.service';
import { SyncEndpoints } from '../../offline/queue/sync-endpoints';
import { refusalMessage } from '../../offline/replay/outcome';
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
  type TeamNotesBody,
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
  /** See `ChangesService.update`. */
  isWanted?: () => boolean;
}

/** A change that is sent once the user pauses. */
export interface TypedChange extends OwnChange {
  seen: Payload | Payload[];
  /** Key of what is changed. A later change with the same key replaces an unsent one. */
  record: string;
  /**
   * What the user saw before each earlier change of this record that is still being sent, or that was a text and has failed.
   */
  earlier?: (Payload | Payload[])[];
  /** For a change of events: the events as they are now. */
  events?: ScheduleEventModel[];
  seenEvents?: ScheduleEventModel[];
  /** Whether it is a text, which stays in its field when the server refuses it. */
  isText?: boolean;
}

/** A change that the user has typed or pulled, or one that is sent at once. */
type Change = OwnChange & Partial<TypedChange>;

interface SaveEnd {
  outcome: ChangeOutcome;
  /** Ends when the day shows what the server has. */
  refreshed: unknown;
}

export const UPDATE_EVENTS = '/schedule/event/update';

/** Called after each answer. `isOther` means that the server's data differs from what the user sees. */
type OnAnswer = (change: OwnChange, outcome: ChangeOutcome, isOther: boolean) => unknown;

/** The user's changes in the crew schedule. They are applied to the loaded day until the server has answered. */
@Service()
export class OwnChangesService {
  private readonly ask = inject(AskService);
  private readonly changes = inject(ChangesService);
  private readonly recent = inject(RecentChanges);

  private readonly autosave = new Autosave<Change, SaveEnd>({
    name: 'local_form_schedule',
    keyOf: ({ record }) => record,
    join: (former, change) => ({
      ...change,
      // `changeEvents` has joined what the user saw of events
      seen: change.events ? change.seen : former.seen,
      earlier: former.earlier,
    }),
    save: (change, { queued, refused }) => this.send(change, queued, refused),
    toKept: ({ events: _, seenEvents: __, ...change }) => change,
    // the day shows the others, as it includes what is queued
    fromKept: (change) => ({
      ...change,
      show: change.isText ? withNotes(change.body as TeamNotesBody) : () => undefined,
    }),
  });
  /** What the user saw before texts that have failed, by record: their fields still show them. */
  private readonly failed = new Map<string, (Payload | Payload[])[]>();
  onAnswer: OnAnswer = () => undefined;

  /** Whether no change is waiting to be sent or being sent. */
  readonly isSettled = computed(() =>
    this.autosave.unsaved().every(({ state }) => state === 'refused'),
  );

  clear(): void {
    this.failed.clear();
  }

  /** Sends the typed changes that the app's last run hasn't put into the queue. Resolves to false if there are none. */
  async resume(): Promise<boolean> {
    const ends = await this.autosave.resume();
    await Promise.all(ends.map(({ refreshed }) => refreshed));
    return !!ends.length;
  }

  /** Sends the refused texts of a day again, except those of teams that are locked or gone. */
  resendTexts(day: string, teams: TeamModel[]): void {
    for (const { value, state } of this.autosave.unsaved())
      if (state === 'refused' && value.date === day && teams.some(value.show))
        void this.autosave.saveNow(value.record!);
  }

  shownIn(teams: TeamModel[], day: string): TeamModel[] {
    return this.autosave
      .unsaved()
      .filter(({ value }) => value.date === day)
      .reduce((changed, { value }) => withChange(changed, value.show), teams);
  }

  /**
   * Saves changed events at once, together with unsent changes in the same crew. With `isWanted` those go first, as they stay
   * when the user cancels this change.
   */
  async saveEvents(
    events: ScheduleEventModel[],
    seen: ScheduleEventModel[],
    date: string,
    isWanted?: () => boolean,
  ): Promise<ChangeOutcome> {
    if (isWanted) await this.store();
    const change = this.changeEvents(events, seen, date);
    return change ? this.save({ ...change, isWanted }) : 'taken';
  }

  saveEventsSoon(events: ScheduleEventModel[], seen: ScheduleEventModel[], date: string): void {
    const change = this.changeEvents(events, seen, date);
    if (change) this.saveSoon(change);
  }

  saveSoon(change: TypedChange): void {
    this.autosave.change(this.withEarlier(change));
  }

  async save(change: OwnChange | TypedChange): Promise<ChangeOutcome> {
    const { outcome, refreshed } = await this.autosave.save(
      'record' in change ? this.withEarlier(change) : change,
    );
    await refreshed;
    return outcome;
  }

  /** Sends what is typed or pulled, so that a later call about the same crew can't overtake it. */
  store(): Promise<void> {
    return this.autosave.store();
  }

  /**
   * Sends what is typed or pulled, and waits for the server's answers. Resolves to "failed" if a change has failed, and
   * otherwise to "waiting" if one is in the queue.
   */
  async settle(): Promise<ChangeOutcome> {
    const outcomes = (await this.autosave.settle()).map(({ outcome }) => outcome);
    const worst = (['failed', 'waiting'] as const).find((outcome) => outcomes.includes(outcome));
    return worst ?? 'taken';
  }

  private async send(
    change: Change,
    onStored: () => void,
    keepText: (change: Change) => void,
  ): Promise<SaveEnd> {
    const { path, body, seen, record, earlier = [], events, isText, isWanted } = change;
    let isMerged = false;
    const onTaken = (_: unknown, saved?: Payload) => {
      if (!saved) return;
      const isUnseen = path === UPDATE_EVENTS && hasUnseen(payloadOf(seen), saved);
      isMerged = isUnseen || !!changedMembers(saved, payloadOf(body), {}).length;
    };
    const onRefused = (reply: unknown) => {
      if (isText && this.autosave.sending(record!).at(-1) === change) keepText(withBody(change));
      if (!events) return false;
      // several jobs may go back to where they were, one after the other
      const names = new Set(events.map(({ client, workorder }) => client?.name ?? workorder?.no));
      this.ask.tell({ message: refusalMessage(reply) }, ...names);
      return true;
    };
    const outcome = await (seen && isCompared(path)
      ? this.changes.update(path, {
          ...{ body: body as Payload, seen, earlier },
          ...{ onStored, onTaken, onRefused, isWanted },
        })
      : this.changes.send(path, body, undefined, undefined, { isWanted }));
    if (isText && outcome === 'failed') this.failed.set(record!, [...earlier, seen!]);
    else if (isText) this.failed.delete(record!);
    const isOther = isMerged || outcome === 'failed';
    return { outcome, refreshed: this.onAnswer(change, outcome, isOther) };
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

  /** The change of a crew's events, with those that are still unsent. */
  private changeEvents(
    events: ScheduleEventModel[],
    before: ScheduleEventModel[],
    date: string,
  ): TypedChange | undefined {
    const changed = changedEvents(events, before);
    if (!changed.length) return undefined;
    // a team of several days has events on each
    const record = `events ${changed[0].teamId} ${date}`;
    const typed = this.autosave.typed(record);
    const all = joined(changed, typed?.events);
    const isChanged = ({ _id }: ScheduleEventModel) => all.some((event) => event._id === _id);
    const seen = joined(typed?.seenEvents ?? [], before).filter(isChanged);
    return {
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
    };
  }

  /** Adds what the user saw before earlier changes of the same record that the server may have or not. */
  private withEarlier(change: TypedChange): TypedChange {
    const failed = this.failed.get(change.record) ?? [];
    const onTheirWay = this.autosave.sending(change.record).map(({ seen }) => seen!);
    return { ...change, earlier: [...failed, ...onTheirWay] };
  }
}

/** A refused text, which the server may have all the same after a fault. */
function withBody(refused: Change): Change {
  const { earlier = [], seen, body } = refused;
  // what the user saw comes first, or the merge drops their words
  const before = earlier.length ? earlier : [seen!];
  return { ...refused, earlier: [...before, body as Payload] };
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
