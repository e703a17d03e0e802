import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { Subject } from 'rxjs';
import { readable } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { HttpService } from '../../core/http.service';
import { NetworkService } from '../../core/network.service';
import { isRecord } from '../../core/records';
import type { WaitingPath } from '../calls';
import { JobDocumentsStore } from '../cache/document-stores';
import { withHeldPost } from './held-changes';
import { Payload, snapshot } from './offline-request';
import { currentOwner } from '../cache/own-records';
import { awaitedBy } from '../replay/order';
import { MARK } from '../replay/outcome';
import { ServerIdsService } from '../replay/server-ids.service';
import { notKeptText } from './stored-work';
import {
  type Call,
  idOf,
  kindOf,
  madeByPost,
  namesIn,
  payloadOf,
  seenWithServerIds,
  withServerIds,
} from './temporary-ids';
import type { Draft, HeldCall, HeldJob, Items, Note, Noted, ServerIds } from './waiting-work';
import { WaitingWorkService } from './waiting-work.service';

/** Stores what the user has decided about a call before it leaves. `seen`: the record about which they were asked. */
export type KeepDecided = (body: Payload, seen: Payload) => Promise<unknown>;

/** What has come of a try: the server's yes or no, undefined when neither has come, or "unsent" when nothing has left. */
type Tried<T> = T | 'unsent' | undefined;

/** Sends a call once. `seen`: the record as the user saw it (`Note.seen`), with the server's ids. */
type Attempt<T> = (
  path: string,
  body: unknown,
  seen: Payload[],
  keep: KeepDecided,
) => Promise<Tried<T>>;

type TriedList = 'post_requests' | 'formSubmitted' | 'wo_update_status_payload_holds';

interface FirstTry<L extends TriedList, T> extends Omit<TryOptions, 'note'> {
  list: L;
  draft: Draft<Items[L]>;
  /** Call that the entry stands for when the queue is put in order. */
  call: Call;
  /** Adds the entry to the queued ones, and removes those that it makes needless. */
  join: (queued: Noted<Items[L]>[], added: Draft<Items[L]>) => Draft<Items[L]>[];
  /** Sends the entry. */
  attempt: (ids: ServerIds, note: Note) => Promise<Tried<T>>;
  /** Whether `join` is called before the first try, and not only once the entry has to wait for the replay. */
  replacesAtOnce?: boolean;
}

export interface TryOptions {
  /** Whether earlier changes don't hold the call back, because it changes no record. */
  mayOvertake?: boolean;
  /** What is noted of the call while it waits. */
  note?: Partial<Note>;
  /** Called once the call is in the queue, before it is sent. From then on it outlasts the end of the app. */
  onStored?: () => void;
  /**
   * Whether the user still wants the call. After a no it is neither sent nor queued, and the outcome is "failed". Without
   * network, the call stays once it is stored: it may have taken the place of earlier ones.
   */
  isWanted?: () => boolean;
}

/** Queues calls that wait for the network, or for their answer. All services share one list of posts and one of gets. */
@Service()
export class HeldCallsService {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly jobs = inject(JobDocumentsStore);
  private readonly network = inject(NetworkService);
  private readonly serverIds = inject(ServerIdsService);
  private readonly work = inject(WaitingWorkService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);

  /** Emits when the replay has copied a file of the company's library; the reply names the new file. */
  readonly copied$ = new Subject<{ mark: string; reply: unknown }>();

  /** Queues a call, and removes those that it makes needless. False when it can't be stored: the user is told. */
  async hold(method: 'get' | 'post', call: HeldCall, note?: Partial<Note>): Promise<boolean> {
    try {
      const item = snapshot(call);
      await this.work.edit(`${method}_requests`, (queued) =>
        method === 'post'
          ? withHeldPost(queued, { item, note })
          : [...queued.filter((earlier) => earlier.item.url !== item.url), { item }],
      );
      return true;
    } catch (error) {
      this.tellNotKept(error);
      return false;
    }
  }

  /**
   * Sends a post at once: its first try. The call is stored before it leaves, under its mark (the caller's own, if it
   * has one): so it has its place in the order, and outlasts silence, a sign-out and the end of the app. Resolves to
   * the server's answer, to "waiting" when the replay will send the call, or to "failed" when it isn't stored or its
   * user has left. A user who is still there is told of the last two.
   */
  async tryOrHold<T extends object>(
    given: HeldCall<WaitingPath>,
    attempt: Attempt<T>,
    { note, ...options }: TryOptions = {},
  ): Promise<T | 'waiting' | 'failed'> {
    const item = snapshot(given);
    const { url, doc } = item;
    const mark = String((isRecord(doc) && doc[MARK]) || this.core.UUID());
    const call = { path: url, body: payloadOf(doc) };
    return this.tryOrHoldEntry<'post_requests', T>({
      list: 'post_requests',
      draft: { item, note: { ...note, mark } },
      call,
      join: withHeldPost,
      ...options,
      attempt: async (ids) => {
        const { path, body } = withServerIds(call, ids);
        const seen = seenWithServerIds({ path: url, note: note ?? {} }, ids);
        // A bare list has no place for a mark.
        const sent = isRecord(doc ?? {}) ? { ...body, [MARK]: mark } : doc;
        const answer = await attempt(path, sent, seen, (decided, seenNow) =>
          this.keepDecided(mark, decided, seenNow).catch(console.error),
        );
        if (answer !== 'unsent') await this.learnIds(call, mark, answer);
        return answer;
      },
    });
  }

  /** Sends an entry of any list at once, as `tryOrHold` does with a post. */
  async tryOrHoldEntry<L extends TriedList, T extends object>({
    list,
    draft,
    call,
    join,
    attempt,
    mayOvertake = false,
    onStored,
    isWanted = () => true,
    replacesAtOnce = false,
  }: FirstTry<L, T>): Promise<T | 'waiting' | 'failed'> {
    if (!isWanted()) return 'failed';
    const owner = currentOwner(this.http);
    const isSignedIn = () => !!owner && owner === currentOwner(this.http);
    const isTried = this.network.isOnline();
    const mark = draft.note?.mark ?? this.core.UUID();
    const hasMark = ({ note }: Noted<Items[L]>) => note.mark === mark;
    const note: Partial<Note> & { mark: string } = { ...draft.note, mark, isTried };

    let endTry: (() => Promise<unknown>) | undefined;
    const add = async (queued: Noted<Items[L]>[]) => {
      endTry ??= await this.work.firstTries.begin(mark);
      const job = await this.jobOf(call);
      if (job) note.job = job;
      if (queued.some(hasMark)) return queued;
      const entry = { item: draft.item, note };
      return isTried && !replacesAtOnce ? [...queued, entry] : join(queued, entry);
    };
    // A full device can still send.
    let isStored = await this.work.edit(list, add, owner).catch(() => false);
    if (isStored) onStored?.();

    try {
      const ids = isTried && (await this.whenItsTurn(call, mark, owner, mayOvertake));
      if (isTried && !isWanted()) {
        this.work.failedHere.add(mark);
        await this.work.remove(list, hasMark, owner);
        return 'failed';
      }
      const isSent = !!ids && isSignedIn() && this.network.isOnline();
      const answer = isSent ? await attempt(ids, { ...note, owner, at: 0 }) : 'unsent';
      if (answer && answer !== 'unsent') {
        if ('failure' in answer && answer.failure) this.work.failedHere.add(mark);
        await this.work.remove(list, hasMark, owner).catch(console.error);
        return isSignedIn() ? answer : 'failed';
      }
      if (!isStored) await this.work.edit(list, add, owner);
      isStored = true;
      if (isTried && answer === 'unsent') await this.work.edit(list, asUntried(mark, join), owner);
    } catch (error) {
      if (!isStored) {
        this.tellNotKept(error);
        return 'failed';
      }
      console.error(error);
    } finally {
      await endTry?.();
      this.work.changed$.next(true); // the replay may go on with this entry, and with all that waits for it
    }
    if (!isSignedIn()) return 'failed';
    this.tellWaiting();
    return 'waiting';
  }

  /**
   * Gives a call that is never queued the server's ids. Undefined while earlier work on its record waits for the
   * replay, which the call must not overtake.
   */
  async callForNow(path: string, body: Payload): Promise<Call | undefined> {
    const call = { path, body };
    const ids = await this.whenItsTurn(call, '', currentOwner(this.http), false);
    return ids && withServerIds(call, ids);
  }

  /** What the device knows of the job that a call is about. */
  private async jobOf(call: Call): Promise<HeldJob | undefined> {
    const name = namesIn(call).find((name) => kindOf(name) === 'job');
    const job = name && (await this.jobs.get(Number(idOf(name))).catch(() => undefined));
    if (!job) return undefined;
    const { client_name: client, formatted_event_start: start, event_wo_id, workorder_no } = job;
    return { client, start, workorder: Number(event_wo_id), workorderNo: workorder_no };
  }

  /**
   * Tells the user that work waits: once, also when one step, such as an estimate with its e-mail, queues several calls.
   */
  tellWaiting(): void {
    this.alert.info({ text: this.translate.instant('a.yourDataWillSynchronized'), unique: 'held' });
  }

  /**
   * Waits until this tab's earlier first tries on a call's record have ended, and gives the server's ids. Undefined
   * when the call has to wait for the replay. A queue that can't be read holds nothing back.
   */
  private async whenItsTurn(
    call: Call,
    mark: string,
    owner: string,
    mayOvertake: boolean,
  ): Promise<ServerIds | undefined> {
    for (;;) {
      const waiting = await this.work.readAll(owner).catch(() => ({ entries: [], ids: {} }));
      const marks = mayOvertake ? [] : awaitedBy(waiting, call, mark).map(({ note }) => note.mark);
      if (!marks.length) return waiting.ids;
      const ends = marks.map((earlier) => this.work.firstTries.endOf(earlier));
      if (ends.includes(undefined)) return undefined;
      await Promise.all(ends);
    }
  }

  /** Changes a call on its first try to what the user has decided: if its answer is lost, they aren't asked again. */
  private keepDecided(mark: string, decided: Payload, seen: Payload): Promise<boolean> {
    const changed = ({ item, note }: Noted<HeldCall>): Noted<HeldCall> => {
      const { [MARK]: sentMark, ...body } = decided;
      // A queued body has a mark only if its caller has given it one. The note always has it.
      const kept = MARK in payloadOf(item.doc) ? { ...body, [MARK]: sentMark } : body;
      const doc = Array.isArray(item.doc) ? body.list : kept;
      return { item: { ...item, doc }, note: { ...note, seen: [seen] } };
    };
    return this.work.edit('post_requests', (queued) =>
      queued.map((entry) => (entry.note.mark === mark ? changed(entry) : entry)),
    );
  }

  /** Stores the server's id of the contact or tree that a call has made. Queued work on it has the temporary id. */
  private async learnIds(call: Call, mark: string, answer?: { reply?: unknown }): Promise<void> {
    const names = madeByPost(call);
    const { data } = isRecord(answer?.reply) ? answer.reply : {};
    if (!names.length || !isRecord(data)) return;
    await this.serverIds.endTry(currentOwner(this.http), names, mark, data);
  }

  private tellNotKept(error: unknown): void {
    console.error('Error while holding a call: ', error);
    this.alert.error(readable(this.translate.instant(notKeptText(error))));
  }
}

/**
 * Treats an entry that has never left the device like one made without network: earlier entries that it makes needless
 * are removed.
 */
const asUntried =
  <L extends TriedList>(mark: string, join: FirstTry<L, never>['join']) =>
  (queued: Noted<Items[L]>[]) => {
    const place = queued.findIndex(({ note }) => note.mark === mark);
    if (place < 0) return queued;
    const { item, note } = queued[place];
    const untried = { item, note: { ...note, isTried: false } };
    return [...join(queued.slice(0, place), untried), ...queued.slice(place + 1)];
  };
