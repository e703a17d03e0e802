import { computed, DestroyRef, inject, Service, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { TranslateService } from '@ngx-translate/core';
import { auditTime, filter, fromEvent, merge, pairwise, startWith, Subject, tap } from 'rxjs';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { ModalService } from '../../core/modal/modal.service';
import { ServerProbeService } from '../../core/server-probe.service';
import { TimeLimitInterceptor } from '../../core/time-limit.interceptor';
import { isStorageFull } from '../../core/storage-full';
import { photosIn } from '../files/held-file';
import { HeldFilesService } from '../files/held-files.service';
import { Clashing, MergeService } from '../merge/merge.service';
import { readDrafts } from '../input/drafts-on-device';
import { createMutex } from '../../core/mutex';
import { isProjectSave, type Payload } from '../queue/offline-request';
import { currentOwner } from '../cache/own-records';
import { IDS_LIST, notesKey, RECEIPTS_KEY, UNREAD_KEY, WORK_LISTS } from '../queue/waiting-lists';
import {
  idOf,
  madeBy,
  namesIn,
  seenWithServerIds,
  serverName,
  withServerIds,
} from '../queue/temporary-ids';
import {
  Entry,
  isRefused,
  isUsersWork,
  Items,
  KEEP_TIME,
  madeAt,
  Note,
  Noted,
  revised,
  ServerIds,
  WorkList,
} from '../queue/waiting-work';
import { WaitingWorkService } from '../queue/waiting-work.service';
import { CourierService } from './courier.service';
import { LocalRecordsService } from './local-records.service';
import {
  isChange,
  isLoose,
  isPlain,
  linesOf,
  messagesAfter,
  plan,
  signaturesOf,
  Step,
} from './order';
import { Fault, FormServerSilent, Interrupted, Refused, Unanswered } from './outcome';
import { Refusals, RequestSenderService } from './request-sender.service';
import { Round } from './round';
import { ServerIdsService } from './server-ids.service';

/** Milliseconds before the next replay when the server was away; twice as many each time. */
const FIRST_PAUSE = 2000;
const LONGEST_PAUSE = 60_000;
/** Milliseconds for which the alert stays that leads to the refused entries, as long as a question. */
const TIME_TO_TAP = 4000;
/** How often a request may stay without an answer from a server that is there, before the others go past it. */
const PATIENCE = 3;

/** Storage key that tells the other tabs that the user wants a new try: the request that hangs may be theirs. */
const NEW_TRY_KEY = 'quorvin_new_try';

const isForFormServer = ({ entry }: Step) =>
  entry.list === 'formSubmitted' && !entry.note.submitted;

/**
 * Whether a server has stumbled over a change or a file. It hasn't refused it, and a repeat does no harm: it is sent
 * again.
 */
const isStumble = (failure: unknown, entries: Entry[]) =>
  failure instanceof Fault &&
  entries.every(
    (entry) =>
      entry.list === 'uploadRequests' ||
      (entry.list === 'post_requests' && isChange(entry) && !photosIn(entry).length),
  );

/** What one replay has brought about. */
interface Tally {
  sent: number;
  refused: number;
  /** Whether something has had no answer. */
  isUnfinished: boolean;
}

/**
 * Sends what waits for the network, in order, and knows what is left. It starts by itself: with the app, at a sign-in,
 * when the network is back, when there is new work, and after a pause when the server was away.
 */
@Service()
export class ReplayService {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly alert = inject(AlertService);
  private readonly modal = inject(ModalService);
  private readonly translate = inject(TranslateService);
  private readonly work = inject(WaitingWorkService);
  private readonly files = inject(HeldFilesService);
  private readonly courier = inject(CourierService);
  private readonly sender = inject(RequestSenderService);
  private readonly merge = inject(MergeService);
  private readonly localRecords = inject(LocalRecordsService);
  private readonly serverIds = inject(ServerIdsService);
  private readonly probe = inject(ServerProbeService);
  private readonly limits = inject(TimeLimitInterceptor);
  private readonly inTurn = createMutex();

  private readonly left = signal<Entry[]>([]);
  private readonly onFirstTry = signal(0);
  private readonly sending = signal(false);
  /** The user's work that the server doesn't have yet, in its order. */
  readonly waiting = this.left.asReadonly();
  readonly refused = computed(() => this.left().filter(({ note }) => note.refusal !== undefined));
  /** Whether an entry will be sent by itself. One without an answer is, although the user is told that it isn't saved. */
  private readonly hasDue = computed(() => this.left().some(({ note }) => !isRefused(note)));
  /** How many entries the server doesn't have yet, with those that are on their first try. */
  readonly unsent = computed(() => this.left().length + this.onFirstTry());
  /**
   * Whether something is on its way, or will be soon: what the server says now may lack it. What has got no answer for long
   * doesn't count, or screens would grow old because of it.
   */
  readonly hasUnsent = computed(
    () => this.onFirstTry() > 0 || this.left().some(({ note }) => note.refusal === undefined),
  );
  readonly isSending = this.sending.asReadonly();
  /**
   * Emits refused entries that the server has taken after all, or that the user has given up: the cached records may
   * say otherwise.
   */
  readonly refusalOver$ = new Subject<Entry & { isTaken?: boolean }>();
  /** Position of the alert that something was refused, when it isn't the usual one. */
  noteAt?: string;
  readonly ids = signal<ServerIds>({});
  /** The names of all records that the waiting work speaks of, by the server's ids where these are known. */
  readonly records = computed(() => {
    const names = this.left().flatMap((entry) => namesIn(entry));
    return new Set(names.map((name) => serverName(name, this.ids())));
  });

  /** The replay that hasn't begun yet: whoever asks meanwhile gets this one. */
  private next?: { withRefused: boolean; done: Promise<void> };
  private timer?: ReturnType<typeof setTimeout>;
  private pause = FIRST_PAUSE;
  private readonly silences = new Map<string, number>();
  /** Whether the form service gives no answer. Until it has taken a form again, other work doesn't wait behind it. */
  private isFormServerSilent = false;
  /** The user whose old files and ids have been looked through since the app started. */
  private tidiedFor = '';
  /** Counts the edits of the lists in all tabs. A round ends at the next one. */
  private edits = 0;
  private round?: Round;

  constructor() {
    const written = (isMeant: (key: string) => boolean) =>
      fromEvent<StorageEvent>(window, 'storage').pipe(filter(({ key }) => isMeant(key ?? '')));
    const elsewhere = written((key) => WORK_LISTS.some((list) => key.endsWith(notesKey(list))));
    const sentElsewhere = written((key) => key.includes(RECEIPTS_KEY)).pipe(auditTime(1000));
    // The tab that has made the change, or is sending it, may be closed before it is sent.
    merge(elsewhere, sentElsewhere)
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.timer ?? this.later());
    const edited = merge(this.work.changed$, elsewhere);
    edited.pipe(takeUntilDestroyed()).subscribe(() => this.edits++);
    merge(edited, sentElsewhere)
      .pipe(auditTime(100), takeUntilDestroyed())
      .subscribe(() => void this.look().catch(console.error));
    this.work.receipts$
      .pipe(
        tap((receipts) => this.round?.take(receipts)),
        auditTime(100),
        takeUntilDestroyed(),
      )
      .subscribe(() => this.left.update((left) => left.filter((it) => !this.round?.hasSent(it))));
    this.work.changed$
      .pipe(filter(Boolean), takeUntilDestroyed())
      .subscribe(() => void this.start(false));
    this.core
      .on('online')
      .pipe(startWith(true), pairwise(), takeUntilDestroyed())
      .subscribe(([wasOnline, isOnline]) => {
        if (isOnline && !wasOnline) this.limits.endHangingTries();
        if (isOnline) void this.sync();
      });
    fromEvent<StorageEvent>(window, 'storage')
      .pipe(takeUntilDestroyed())
      .subscribe(({ key, newValue }) => {
        if (key === NEW_TRY_KEY && newValue) this.limits.endHangingTries();
      });
    this.probe.hasWork = this.hasDue;
    this.core
      .on('logout')
      .pipe(takeUntilDestroyed())
      .subscribe(() => {
        this.left.set([]);
        this.onFirstTry.set(0);
      });
    inject(DestroyRef).onDestroy(() => clearTimeout(this.timer));
    void this.sync();
  }

  /** Runs a replay in which refused entries are tried again too. Never fails. */
  sync(): Promise<void> {
    this.pause = FIRST_PAUSE;
    // another tab's replay may keep this one waiting for long
    void this.look()
      .then(() => this.tellIfUnread())
      .catch(console.error);
    return this.start(true);
  }

  /** Runs a replay at the user's wish: a request that hangs is ended, and a silent server is probed now. */
  tryAgain(): Promise<void> {
    try {
      localStorage.setItem(NEW_TRY_KEY, '1');
      localStorage.removeItem(NEW_TRY_KEY);
    } catch (error) {
      console.error(error); // storage full: another tab's try ends at its time limit
    }
    this.limits.endHangingTries();
    this.probe.wake();
    return this.sync();
  }

  /** Gives up entries, at the user's wish, with what only makes sense together with them. */
  async discard(...entries: Entry[]): Promise<void> {
    // none of them may be sent because the one before it has gone
    for (const entry of [...entries].reverse()) await this.giveUp(entry);
    this.core.emit('sync', true);
    await this.start(false); // what has waited for them
  }

  private async giveUp(entry: Entry): Promise<void> {
    if (isProjectSave(entry.path)) await this.voidSignatures(entry);
    if (entry.list === 'wo_update_status_payload_holds') await this.localRecords.afterStatus(entry);
    const all = await this.work.readAll(entry.note.owner);
    for (const message of messagesAfter(entry, all)) await this.giveUp(message);
    const lines = linesOf(entry, all);
    for (const { note } of [entry, ...lines]) this.work.failedHere.add(note.mark);
    if (entry.list === 'uploadRequests') await this.dropFile(entry);
    else if ((await this.work.removeSent(entry, lines)) && entry.list === 'requests') {
      const waiting = (await this.work.read('requests')).map(({ item }) => item);
      await this.localRecords.afterDiscard(entry, waiting);
      await this.discardConfirmations(entry);
    }
    if (entry.list === 'post_requests') await this.files.drop(photosIn(entry));
    this.refusalOver$.next(entry);
    this.left.update((left) => left.filter(({ note }) => note.at !== entry.note.at));
  }

  /** What the user had seen of the record that an entry changes, with the server's ids. */
  seenOf(entry: Entry): Payload[] {
    return seenWithServerIds(entry, this.ids());
  }

  /** Asks the user what counts where a colleague has changed the same as an entry, and then sends the entry. */
  async settleClash(entry: Entry): Promise<void> {
    const ids = this.ids();
    const call = withServerIds(entry, ids);
    const settled = await this.merge.settle(call, seenWithServerIds(entry, ids));
    if (!settled) return;
    const { body, seen } = settled;
    // a decision stays as it was, also for a server that may have it already
    const isSame = body === call.body;
    const { owner, mark } = entry.note;
    // a colleague's summary may say that the work on the job isn't done
    if (body.work_done === 'no') {
      const lines = linesOf(entry, await this.work.readAll(owner)).map(({ note }) => note.mark);
      await this.work.remove('post_requests', ({ note }) => lines.includes(note.mark), owner);
    }
    const edited = <T>(noted: Noted<T>, item: T) => {
      const { note } = revised(noted, item);
      return { item, note: { ...note, seen } };
    };
    const replace = <L extends WorkList>(list: L, item: Items[L]) =>
      this.work.edit(
        list,
        (own) => own.map((it) => (it.note.mark === mark ? edited(it, item) : it)),
        owner,
      );
    if (!isSame && entry.list === 'requests')
      await replace('requests', { ...entry.item, obj: body });
    else if (!isSame && entry.list === 'post_requests') {
      const doc = Array.isArray(entry.item.doc) ? body.list : body;
      await replace('post_requests', { ...entry.item, doc });
    } else if (entry.list === 'wo_update_status_payload_holds')
      // a status is set once more: by its old mark the server would take that for the first try
      await replace(entry.list, entry.item);
    else await this.work.addNote(entry, { seen, refusal: undefined, isClash: false });
    await this.start(true);
  }

  /** Marks the signatures under a given-up save as refused too. They stay until the user gives them up as well. */
  private async voidSignatures(save: Entry): Promise<void> {
    const { owner, mark, refusal = '' } = save.note;
    const waiting = await this.work.readAll(owner);
    if (!waiting.entries.some(({ note }) => note.mark === mark)) return; // mended or sent meanwhile
    for (const signature of signaturesOf(save, waiting)) {
      await this.work.addNote(signature, { refusal, isVoid: true });
    }
  }

  /** Gives up the confirmation of an estimate that nothing is going to make any more. */
  private async discardConfirmations(save: Entry): Promise<void> {
    const { entries, ids } = await this.work.readAll(save.note.owner);
    const made = entries.flatMap(madeBy);
    const lost = madeBy(save).filter((name) => !ids[name] && !made.includes(name));
    for (const entry of entries) {
      const isOfLost = namesIn(entry).some((name) => lost.includes(name));
      if (entry.list === 'wo_update_status_payload_holds' && isOfLost) await this.giveUp(entry);
    }
  }

  private start(withRefused: boolean): Promise<void> {
    if (!this.next) {
      const next = { withRefused, done: Promise.resolve() };
      this.next = next;
      next.done = this.inTurn('replay', () => {
        this.next = undefined;
        return this.replay(next.withRefused);
      });
    }
    this.next.withRefused ||= withRefused;
    return this.next.done;
  }

  private async replay(withRefused: boolean): Promise<void> {
    clearTimeout(this.timer);
    this.timer = undefined;
    const owner = currentOwner(this.http);
    const tally: Tally = { sent: 0, refused: 0, isUnfinished: false };
    try {
      await this.sendAll(owner, withRefused, tally);
    } catch (error) {
      console.error('Error while sync: ', error);
      tally.isUnfinished = true;
    }
    this.round = undefined;
    if (owner) await this.work.settle(owner).catch(console.error);
    this.sending.set(false);
    if (!owner || owner !== currentOwner(this.http)) return;

    if (tally.sent || !tally.isUnfinished) this.pause = FIRST_PAUSE;
    if (tally.isUnfinished) this.later();
    if (tally.refused) {
      const text = `${this.refused().length} ${this.translate.instant('a.itemsNotSavedTryAgain')}`;
      const position = this.noteAt;
      // the list may be open already
      const onTap = position ? undefined : () => this.modal.show('waitingWork');
      const alert = { text, unique: 'sync', position, onTap, timeout: TIME_TO_TAP };
      if (this.refused().length) this.alert.error(alert);
    } else if (tally.sent && !this.left().length) {
      this.alert.success(this.translate.instant('a.allDelayedRequestsSaved'));
    }
    if (tally.sent || tally.refused) this.core.emit('sync', true);
  }

  /** Sends what is due. Each version of an entry is tried once at most, so this always ends. */
  private async sendAll(owner: string, withRefused: boolean, tally: Tally): Promise<void> {
    const tried = new Set<string>();
    const isDue = ({ entry: { note } }: Step) =>
      !tried.has(note.mark) &&
      !note.isVoid &&
      note.followsSave !== 'by the user' &&
      (withRefused || note.refusal === undefined || !!note.unanswered);

    let forms: 'in order' | 'last' | 'not now' = this.isFormServerSilent ? 'last' : 'in order';
    const mayGo = (step: Step) => isDue(step) && (forms === 'in order' || !isForFormServer(step));

    for (let isServerThere = true; ;) {
      const edits = this.edits;
      const { steps, loose, waiting, isOnFirstTry } = await this.look(owner);
      if (!isServerThere || !this.courier.canSend(owner)) return;
      if (!steps.length) return this.tidyUp(owner, loose);

      const round = (this.round = new Round(steps, waiting, () => edits !== this.edits));
      const nextOfRound = () => round.next((step) => mayGo(step) && !isOnFirstTry(step.entry));
      let next = nextOfRound();
      if (!next.length && forms === 'last') {
        forms = 'in order';
        continue;
      }
      if (!next.length) {
        // the tab of a first try may be closed before that has ended
        tally.isUnfinished ||= steps.some(({ entry }) => isOnFirstTry(entry));
        return;
      }
      do {
        for (const { entry } of next) tried.add(entry.note.mark);
        try {
          await this.sendAndCount(next, round, tally);
          if (next.some(isForFormServer)) this.isFormServerSilent = false;
        } catch (failure) {
          tally.isUnfinished = true;
          if (failure instanceof Interrupted) return; // the next replay waits already
          if (failure instanceof FormServerSilent) {
            this.isFormServerSilent = true;
            forms = 'not now';
          }
          isServerThere = await this.afterFailure(next, failure, withRefused, tally);
          break;
        }
        const isCurrent = edits === this.edits && this.courier.canSend(owner);
        next = isCurrent ? nextOfRound() : [];
      } while (next.length);
    }
  }

  private async sendAndCount(steps: Step[], round: Round, tally: Tally): Promise<void> {
    const entries = steps.map(({ entry }) => entry);
    if (entries.some(isUsersWork)) this.sending.set(true);
    const refusals = await this.send(steps, round);
    for (const [entry, refusal] of refusals) await this.refuse(entry, refusal);
    for (const entry of entries)
      if (isRefused(entry.note) && !refusals.has(entry))
        this.refusalOver$.next({ ...entry, isTaken: true });
    tally.refused += refusals.size;
    tally.sent += entries.filter((entry) => isUsersWork(entry) && !refusals.has(entry)).length;
  }

  /** Decides what becomes of steps that have failed. Resolves to true when the replay goes on without them. */
  private async afterFailure(
    steps: Step[],
    failure: unknown,
    withRefused: boolean,
    tally: Tally,
  ): Promise<boolean> {
    const entries = steps.map(({ entry }) => entry);
    this.tellIfFull(failure);
    const verdict = await this.verdictOn(entries, failure);
    if (verdict !== 'failed') return verdict === 'waits';
    // The user hears of it once, not at each new try.
    tally.refused += entries.filter(({ note }) => withRefused || !note.unanswered).length;
    const isFault = failure instanceof Fault;
    const refusal = isFault ? failure.message || this.translate.instant('a.somethingWrong') : '';
    for (const entry of entries) await this.refuse(entry, { refusal, unanswered: true });
    return true;
  }

  /** Sends steps. Resolves to the entries that were refused, and why. */
  private async send(steps: Step[], round: Round): Promise<Refusals> {
    const entries = steps.map(({ entry }) => entry);
    try {
      if (isPlain(steps[0]))
        return await this.sender.sendRequests(entries as Entry<'requests'>[], round.ids);
      await this.sender.send(steps[0], round);
      return new Map();
    } catch (failure) {
      if (!(failure instanceof Refused) || isStumble(failure, entries)) throw failure;
      const { message, status } = failure;
      const refusal = { refusal: message, status, isClash: failure instanceof Clashing };
      return new Map(entries.map((entry) => [entry, refusal]));
    }
  }

  /**
   * Decides what becomes of entries that have failed without a word from the server. While it is away all wait, and
   * keep their order. If it is there they count as failed in the end, so that the others go on.
   */
  private async verdictOn(
    [{ list, note }]: Entry[],
    failure: unknown,
  ): Promise<'all wait' | 'waits' | 'failed'> {
    if (!(failure instanceof Unanswered || failure instanceof Fault))
      console.error('Error while sync: ', failure);
    if (!(await this.courier.isServerThere(note.owner))) return 'all wait';
    const silences = (this.silences.get(note.mark) ?? 0) + 1;
    this.silences.set(note.mark, silences);
    if (list === 'uploadRequests' || silences >= PATIENCE) return 'failed';
    return failure instanceof FormServerSilent ? 'waits' : 'all wait';
  }

  /** Notes that an entry was refused, unless it has been changed on the way. */
  private async refuse(
    entry: Entry,
    { refusal, status, isClash = false, unanswered = false }: Partial<Note>,
  ): Promise<void> {
    const { note } = entry;
    const isKnown = note.refusal === refusal && note.status === status;
    if (isKnown && !!note.unanswered === unanswered) return;
    // a full device gets room only when the others go on
    await this.work
      .addNote(entry, { refusal, status, isClash, unanswered }, 'mark')
      .catch((error) => {
        console.error(error);
        this.tellIfFull(error);
      });
  }

  private tellIfFull(failure: unknown): void {
    if (!isStorageFull(failure)) return;
    this.alert.error({ text: this.translate.instant('x.deviceFull'), unique: 'full' });
  }

  /** Reads, plans and shows the queue. A file of an unsaved form goes only while its screen waits for that. */
  private async look(owner = currentOwner(this.http)) {
    const waiting = await this.work.readAll(owner);
    const all = plan(waiting);
    // the user may have discarded the form of a refused photo
    const isAwaited = ({ list, item, note }: Entry) =>
      list === 'uploadRequests' &&
      !note.path &&
      !isRefused(note) &&
      this.files.awaited.has(item.files[0].uuid);
    const loose = all.flatMap((step) => {
      const { entry } = step;
      return isLoose(step, all) && entry.list === 'uploadRequests' && !isAwaited(entry)
        ? entry
        : [];
    });
    const steps = all.filter(({ entry }) => !(loose as Entry[]).includes(entry));
    const tried = new Set(waiting.firstTries);
    // a report's photos go with its first try
    for (const { entry, files } of tried.size ? all : [])
      if (tried.has(entry.note.mark)) files.forEach(({ note }) => tried.add(note.mark));
    const isOnFirstTry = ({ note }: Entry) => tried.has(note.mark);
    if (owner === currentOwner(this.http)) {
      const work = steps.map(({ entry }) => entry).filter(isUsersWork);
      this.ids.set(waiting.ids);
      const before = this.left().filter(({ note }) => note.owner === owner);
      this.left.set(work.filter((entry) => !isOnFirstTry(entry)));
      // Another tab has sent it or given it up: the screens load what the server has now, as after a replay of this tab.
      const places = new Set(waiting.entries.map(({ note }) => note.at));
      const isGoneElsewhere = ({ note }: Entry) =>
        !places.has(note.at) && !this.work.endedHere.has(note.mark);
      if (before.some(isGoneElsewhere)) this.core.emit('sync', true);
      // A sign-out ends an upload that is under way, so its file isn't work that stays.
      const posts = work.filter(({ list }) => list !== 'uploadRequests');
      this.onFirstTry.set(posts.filter(isOnFirstTry).length);
      if (this.left().length) this.store.askForLastingStorage();
    }
    return { steps, loose, waiting, isOnFirstTry };
  }

  /** Removes old files of forms that were never saved, and old temporary ids, unless something still names them. */
  private async tidyUp(owner: string, loose: Entry<'uploadRequests'>[]): Promise<void> {
    this.silences.clear();
    if (this.tidiedFor === owner) return;
    this.tidiedFor = owner;
    const isOld = ({ note }: Noted<unknown>) => madeAt(note) < Date.now() - KEEP_TIME;
    const files = loose.filter(isOld);
    const ids = (await this.work.read(IDS_LIST, owner)).filter(isOld).map(({ item }) => item.name);
    if (!files.length && !ids.length) return;

    const isInDraft = await readDrafts(this.store);
    const gone = files.filter(({ item }) => {
      const [{ uuid, fileName }] = item.files;
      return !isInDraft(uuid) && !isInDraft(fileName);
    });
    for (const file of gone) await this.dropFile(file);
    const left = JSON.stringify(
      loose.filter((file) => !gone.includes(file)).map(({ item }) => item),
    );
    const isNamed = (id: string) => isInDraft(id) || left.includes(id);
    await this.serverIds.forget(
      owner,
      ids.filter((name) => !isNamed(idOf(name))),
    );
  }

  /** Tells the user that a damaged list was put aside, at each start until they have closed the alert. */
  private async tellIfUnread(): Promise<void> {
    if (!currentOwner(this.http) || !(await this.store.get(UNREAD_KEY))) return;
    const text = this.translate.instant('a.workUnreadable');
    const onClose = () => void this.store.remove(UNREAD_KEY);
    void this.alert.show({ type: 'error', text, timeout: 0, unique: 'unread', onClose });
  }

  private async dropFile({ note }: Entry<'uploadRequests'>): Promise<void> {
    await this.files.remove((held) => held.note.at === note.at, note.owner);
  }

  private later(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.start(false), this.pause);
    this.pause = Math.min(2 * this.pause, LONGEST_PAUSE);
  }
}
