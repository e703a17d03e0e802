import { computed, DestroyRef, inject, Service, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { TranslateService } from '@ngx-translate/core';
import { auditTime, filter, fromEvent, merge, pairwise, startWith, Subject, tap } from 'rxjs';
import { readable } from '../../core/alert/alert.model';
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
import { ImageUploadSyncService } from '../files/image-upload-sync.service';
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
  Waiting,
  WorkList,
} from '../queue/waiting-work';
import { WaitingWorkService } from '../queue/waiting-work.service';
import { CourierService } from './courier.service';
import { LocalRecordsService } from './local-records.service';
import {
  isChange,
  isLoose,
  isPlain,
  lineStatusesOf,
  messagesAfter,
  plan,
  signaturesOf,
  Step,
} from './order';
import { Fault, FormServerSilent, Interrupted, Refused, Unanswered } from './outcome';
import { Refusals, RequestSenderService } from './request-sender.service';
import { LastingAlertsService } from '../lasting-alerts.service';
import { Round } from './round';
import { ServerIdsService } from './server-ids.service';

/** Milliseconds before the next replay when the server was away; twice as many each time. */
const FIRST_PAUSE = 2000;
const LONGEST_PAUSE = 60_000;
/** Milliseconds for which the alert about refused entries stays, which leads to them: as long as a question. */
const TIME_TO_TAP = 4000;
/** How often a request may stay without an answer from a server that is there, before the others go past it. */
const PATIENCE = 3;

/** Storage key that tells the other tabs that the user wants a new try: the request that hangs may be theirs. */
const NEW_TRY_KEY = 'quorvin_new_try';

/** One replay: what it may send, and what it has brought about. */
interface Run {
  owner: string;
  /** Whether refused entries are tried again too. */
  withRefused: boolean;
  /** The marks of the entries that have had their try. */
  tried: Set<string>;
  /**
   * When the forms are sent that the form service doesn't have yet. It may be silent while the company's server
   * answers.
   */
  forms: 'in order' | 'last' | 'not now';
  isServerThere: boolean;
  /** Numbers of entries. */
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
  private readonly lastingAlerts = inject(LastingAlertsService);
  private readonly modal = inject(ModalService);
  private readonly translate = inject(TranslateService);
  private readonly work = inject(WaitingWorkService);
  private readonly files = inject(HeldFilesService);
  private readonly courier = inject(CourierService);
  private readonly sender = inject(RequestSenderService);
  private readonly uploads = inject(ImageUploadSyncService);
  private readonly merge = inject(MergeService);
  private readonly localRecords = inject(LocalRecordsService);
  private readonly serverIds = inject(ServerIdsService);
  private readonly probe = inject(ServerProbeService);
  private readonly limits = inject(TimeLimitInterceptor);
  private readonly inTurn = createMutex();

  private readonly left = signal<Entry[]>([]);
  private readonly onFirstTry = signal(0);
  private readonly sending = signal(false);
  private isSettling = false;
  /** The user's work that the server doesn't have yet, in its order. */
  readonly waiting = this.left.asReadonly();
  readonly refused = computed(() => this.left().filter(({ note }) => note.refusal !== undefined));
  /**
   * Whether an entry will be sent by itself. That includes an entry that has got no answer, although the user is told
   * that it isn't saved.
   */
  private readonly hasDue = computed(() => this.left().some(({ note }) => !isRefused(note)));
  /** How many entries the server doesn't have yet, with those that are on their first try. */
  readonly unsent = computed(() => this.left().length + this.onFirstTry());
  /**
   * Whether work is on its way, or will be soon. The server's records lack it until then, so screens don't load them anew.
   * An entry that has failed doesn't count, as it may wait for days.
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
  /** The user whose drafts' files have been looked through since the app started, or the network came back. */
  private followedFor = '';
  /** Counts the edits of the lists in all tabs. A round ends at the next one. */
  private edits = 0;
  private round?: Round;

  constructor() {
    this.followQueue();
    this.startByItself();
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

  /** Shows the queue anew after each change of it, and counts the edits. */
  private followQueue(): void {
    const edited = merge(this.work.changed$, editedElsewhere());
    edited.pipe(takeUntilDestroyed()).subscribe(() => this.edits++);
    merge(edited, sentElsewhere())
      .pipe(auditTime(100), takeUntilDestroyed())
      .subscribe(() => void this.look().catch(console.error));
    this.work.receipts$
      .pipe(
        tap((receipts) => this.round?.take(receipts)),
        auditTime(100),
        takeUntilDestroyed(),
      )
      .subscribe(() =>
        this.left.update((left) => left.filter((entry) => !this.round?.hasSent(entry))),
      );
  }

  /** Starts a replay when there is new work, and when the network is back. */
  private startByItself(): void {
    this.work.changed$
      .pipe(filter(Boolean), takeUntilDestroyed())
      .subscribe(() => void this.start(false));
    // Another tab sends what it has stored, but may be closed before that.
    merge(editedElsewhere(), sentElsewhere())
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.timer ?? this.later());
    this.core
      .on('online')
      .pipe(startWith(true), pairwise(), takeUntilDestroyed())
      .subscribe(([wasOnline, isOnline]) => {
        if (isOnline && !wasOnline) this.limits.endHangingTries();
        if (isOnline) void this.sync();
      });
    writtenElsewhere((key) => key === NEW_TRY_KEY)
      .pipe(takeUntilDestroyed())
      .subscribe(({ newValue }) => {
        if (newValue) this.limits.endHangingTries();
      });
  }

  /** Runs a replay in which refused entries are tried again too. Never fails. */
  sync(): Promise<void> {
    this.pause = FIRST_PAUSE;
    this.followedFor = '';
    // The queue is shown at once: this replay may have to wait long for that of another tab.
    void this.look()
      .then(() => this.tellIfUnread())
      .then(() => this.lastingAlerts.showAgain())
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
    // The last entry goes first: it may wait for an earlier one, and would be sent once that has gone.
    for (const entry of [...entries].reverse()) await this.giveUp(entry);
    this.core.emit('sync', true);
    await this.start(false); // sends what has waited for these entries
  }

  /**
   * Gives up an entry with the messages that follow it, the statuses of lines that come with the summary of a job, and the
   * confirmation of an estimate that nothing else makes.
   */
  private async giveUp(entry: Entry): Promise<void> {
    if (isProjectSave(entry.path)) await this.voidSignatures(entry);
    if (entry.list === 'wo_update_status_payload_holds') await this.localRecords.afterStatus(entry);
    const all = await this.work.readAll(entry.note.owner);
    for (const message of messagesAfter(entry, all)) await this.giveUp(message);
    const lines = lineStatusesOf(entry, all);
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

  /** Asks the user what counts where a colleague has changed the same as an entry, and then sends the entry. Never fails. */
  async settleClash(entry: Entry): Promise<void> {
    // a second tap would ask the same again
    if (this.isSettling) return;
    this.isSettling = true;
    await this.settle(entry).catch(() =>
      this.alert.error(this.translate.instant('a.somethingWrong')),
    );
    this.isSettling = false;
  }

  private async settle(entry: Entry): Promise<void> {
    const ids = this.ids();
    const call = { ...withServerIds(entry, ids), isTried: entry.note.isTried };
    const settled = await this.merge.settle(call, seenWithServerIds(entry, ids));
    if (!settled) return;
    const { body, seen, isUndone } = settled;
    if (body.work_done === 'no') await this.removeStatusesOfLines(entry);
    const isChanged = body !== call.body;
    if (isChanged && entry.list === 'requests')
      await this.replace(entry, { ...entry.item, obj: body }, seen);
    else if (isChanged && entry.list === 'post_requests') {
      const doc = Array.isArray(entry.item.doc) ? body.list : body;
      await this.replace(entry, { ...entry.item, doc }, seen);
    } else if (isUndone || entry.list === 'wo_update_status_payload_holds')
      // It is done once more. By its old mark the server would take it for a repeat.
      await this.replace(entry, entry.item, seen);
    // A signature or deletion goes out unchanged, so it keeps its mark: the server may have it already.
    else await this.work.addNote(entry, { seen, refusal: undefined, isClash: false });
    await this.start(true);
  }

  /**
   * Removes the statuses that the summary of a job gives to the job's lines. The summary may have got a colleague's answer
   * that the work isn't done.
   */
  private async removeStatusesOfLines(summary: Entry): Promise<void> {
    const { owner } = summary.note;
    const lines = lineStatusesOf(summary, await this.work.readAll(owner));
    const marks = lines.map(({ note }) => note.mark);
    await this.work.remove('post_requests', ({ note }) => marks.includes(note.mark), owner);
  }

  /** Replaces an entry by a new version, before which the user has seen `seen`. */
  private replace<L extends WorkList>(
    { list, note: { owner, mark } }: { list: L; note: Note },
    item: Items[L],
    seen: Payload[],
  ): Promise<boolean> {
    const edited = (older: Noted<Items[L]>) => {
      const { note } = revised(older, item);
      return { item, note: { ...note, seen } };
    };
    return this.work.edit(
      list,
      (own) => own.map((queued) => (queued.note.mark === mark ? edited(queued) : queued)),
      owner,
    );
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
    const run: Run = {
      owner,
      withRefused,
      tried: new Set(),
      forms: this.isFormServerSilent ? 'last' : 'in order',
      isServerThere: true,
      sent: 0,
      refused: 0,
      isUnfinished: false,
    };
    try {
      // Each version of an entry is tried once at most, so this always ends.
      while (await this.sendRound(run));
      if (run.isServerThere && (await this.followDrafts(run))) while (await this.sendRound(run));
    } catch (error) {
      console.error('Error while sync: ', error);
      run.isUnfinished = true;
    }
    this.round = undefined;
    if (owner) await this.work.settle(owner).catch(console.error);
    this.sending.set(false);
    if (!owner || owner !== currentOwner(this.http)) return;

    if (run.sent || !run.isUnfinished) this.pause = FIRST_PAUSE;
    if (run.isUnfinished) this.later();
    this.notify(run);
    if (run.sent || run.refused) this.core.emit('sync', true);
  }

  /**
   * Lets the files of drafts that other devices have saved meanwhile follow to these estimates. What a screen waits for, or the
   * server has already, comes with the user's own save. True if there may be something to send.
   */
  private async followDrafts(run: Run): Promise<boolean> {
    const { owner } = run;
    if (!owner || this.followedFor === owner) return false;
    this.followedFor = owner;
    const { loose, waiting, isOnFirstTry } = await this.look(owner);
    const files = loose.filter((entry) => !isOnFirstTry(entry));
    // a first try may be that of a page that has just been closed
    if (files.length < loose.length) {
      this.followedFor = '';
      run.isUnfinished = true;
    }
    if (!files.length) return false;
    const isInDraft = await readDrafts(this.store);
    try {
      for (const file of files)
        if (isInDraft(file.item.files[0].uuid)) await this.uploads.followDraft(file, waiting.ids);
    } catch (error) {
      console.error(error);
      this.followedFor = ''; // the next replay tries again
    }
    return true;
  }

  /** Puts the queue in order and sends what is due. Resolves to false when there is nothing more to send now. */
  private async sendRound(run: Run): Promise<boolean> {
    const edits = this.edits;
    const { steps, loose, waiting, isOnFirstTry } = await this.look(run.owner);
    if (!run.isServerThere || !this.courier.canSend(run.owner)) return false;
    if (!steps.length) {
      await this.tidyUp(run.owner, loose);
      return false;
    }

    const round = (this.round = new Round(steps, waiting, () => edits !== this.edits));
    const dueNext = () => round.next((step) => isDue(step, run) && !isOnFirstTry(step.entry));
    let next = dueNext();
    if (!next.length && run.forms !== 'last') {
      // A first try may be that of another tab, which may be closed before the try has ended.
      run.isUnfinished ||= steps.some(({ entry }) => isOnFirstTry(entry));
      return false;
    }
    if (!next.length) run.forms = 'in order';
    while (next.length) {
      try {
        await this.sendAndCount(next, round, run);
      } catch (failure) {
        return this.goesOnAfter(failure, next, run);
      }
      const isCurrent = !round.isOutdated() && this.courier.canSend(run.owner);
      next = isCurrent ? dueNext() : [];
    }
    return true;
  }

  private async sendAndCount(steps: Step[], round: Round, run: Run): Promise<void> {
    const entries = steps.map(({ entry }) => entry);
    for (const { note } of entries) run.tried.add(note.mark);
    if (entries.some(isUsersWork)) this.sending.set(true);
    const refusals = await this.send(steps, round);
    for (const [entry, refusal] of refusals) await this.refuse(entry, refusal);
    for (const entry of entries)
      if (isRefused(entry.note) && !refusals.has(entry))
        this.refusalOver$.next({ ...entry, isTaken: true });
    run.refused += refusals.size;
    run.sent += entries.filter((entry) => isUsersWork(entry) && !refusals.has(entry)).length;
    if (entries.some(isForFormServer)) this.isFormServerSilent = false;
  }

  /** Decides what becomes of steps that have failed. Resolves to false when the replay ends at once. */
  private async goesOnAfter(failure: unknown, steps: Step[], run: Run): Promise<boolean> {
    run.isUnfinished = true;
    if (failure instanceof Interrupted) return false; // the next replay waits already
    if (failure instanceof FormServerSilent) {
      this.isFormServerSilent = true;
      run.forms = 'not now';
    }
    this.tellIfFull(failure);
    const entries = steps.map(({ entry }) => entry);
    const verdict = await this.verdictOn(entries, failure);
    run.isServerThere = verdict !== 'all wait';
    if (verdict !== 'failed') return true;
    // The user hears of it once, not at each new try.
    run.refused += entries.filter(({ note }) => run.withRefused || !note.unanswered).length;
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
    [entry]: Entry[],
    failure: unknown,
  ): Promise<'all wait' | 'waits' | 'failed'> {
    const { list, note } = entry;
    if (!(failure instanceof Unanswered || failure instanceof Fault))
      console.error('Error while sync: ', failure);
    if (!(await this.courier.isServerThere(note.owner))) return 'all wait';
    const silences = (this.silences.get(note.mark) ?? 0) + 1;
    this.silences.set(note.mark, silences);
    if (list === 'uploadRequests' || silences >= PATIENCE) return 'failed';
    const isFormServersFault = failure instanceof Fault && isForFormServer(entry);
    return failure instanceof FormServerSilent || isFormServersFault ? 'waits' : 'all wait';
  }

  /** Notes that an entry was refused, unless it has been changed on the way. */
  private async refuse(
    entry: Entry,
    { refusal, status, isClash = false, unanswered = false }: Partial<Note>,
  ): Promise<void> {
    const { note } = entry;
    const isKnown = note.refusal === refusal && note.status === status;
    if (isKnown && !!note.unanswered === unanswered) return;
    // If a full device has no room for the note, the replay goes on all the same, as what it sends makes room.
    await this.work
      .addNote(entry, { refusal, status, isClash, unanswered }, 'mark')
      .catch((error) => {
        console.error(error);
        this.tellIfFull(error);
      });
  }

  private tellIfFull(failure: unknown): void {
    if (!isStorageFull(failure)) return;
    this.alert.error({ ...readable(this.translate.instant('x.deviceFull')), unique: 'full' });
  }

  /** Tells the user how a replay has ended, if something was refused, or all has been sent. */
  private notify(run: Run): void {
    if (run.refused) {
      const text = `${this.refused().length} ${this.translate.instant('a.itemsNotSavedTryAgain')}`;
      const position = this.noteAt;
      // The dialog "waitingWork" sets the position while it is open, and a tap would open it again.
      const onTap = position ? undefined : () => this.modal.show('waitingWork');
      const alert = { text, unique: 'sync', position, onTap, timeout: TIME_TO_TAP };
      if (this.refused().length) this.alert.error(alert);
    } else if (run.sent && !this.left().length) {
      this.alert.success(this.translate.instant('a.allDelayedRequestsSaved'));
    }
  }

  /**
   * Reads the queue, puts it in order and shows it. `loose`: files of unsaved forms, which go only while the screen of the
   * form waits for them.
   */
  private async look(owner = currentOwner(this.http)) {
    const waiting = await this.work.readAll(owner);
    const all = plan(waiting);
    const loose = all.flatMap((step) => {
      const { entry } = step;
      const isFile = entry.list === 'uploadRequests';
      return isFile && isLoose(step, all) && !this.isAwaited(entry) ? entry : [];
    });
    const steps = all.filter(({ entry }) => !(loose as Entry[]).includes(entry));
    const firstTries = new Set(waiting.firstTries);
    // The photos of a report go with its first try.
    for (const { entry, files } of firstTries.size ? all : [])
      if (firstTries.has(entry.note.mark)) files.forEach(({ note }) => firstTries.add(note.mark));
    const isOnFirstTry = ({ note }: Entry) => firstTries.has(note.mark);
    if (owner === currentOwner(this.http)) this.show(owner, waiting, steps, isOnFirstTry);
    return { steps, loose, waiting, isOnFirstTry };
  }

  /** Whether a screen waits for the upload of a file. After a refusal the user may have discarded the form. */
  private isAwaited({ item, note }: Entry<'uploadRequests'>): boolean {
    return !note.path && !isRefused(note) && this.files.awaited.has(item.files[0].uuid);
  }

  private show(
    owner: string,
    waiting: Waiting,
    steps: Step[],
    isOnFirstTry: (entry: Entry) => boolean,
  ): void {
    const work = steps.map(({ entry }) => entry).filter(isUsersWork);
    this.ids.set(waiting.ids);
    const before = this.left().filter(({ note }) => note.owner === owner);
    this.left.set(work.filter((entry) => !isOnFirstTry(entry)));
    // What another tab has sent or given up has gone: the screens load the records anew, as after a replay of this tab.
    const places = new Set(waiting.entries.map(({ note }) => note.at));
    const isGoneElsewhere = ({ note }: Entry) =>
      !places.has(note.at) && !this.work.endedHere.has(note.mark);
    if (before.some(isGoneElsewhere)) this.core.emit('sync', true);
    // A sign-out ends an upload that is under way, so its file isn't work that stays.
    const posts = work.filter(({ list }) => list !== 'uploadRequests');
    this.onFirstTry.set(posts.filter(isOnFirstTry).length);
    if (this.left().length) this.store.askForLastingStorage();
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

/** Emits when another tab writes a storage key that passes the test. */
const writtenElsewhere = (isMeant: (key: string) => boolean) =>
  fromEvent<StorageEvent>(window, 'storage').pipe(filter(({ key }) => isMeant(key ?? '')));

const editedElsewhere = () =>
  writtenElsewhere((key) => WORK_LISTS.some((list) => key.endsWith(notesKey(list))));

/** Emits at most once a second while another tab sends the queue. */
const sentElsewhere = () =>
  writtenElsewhere((key) => key.includes(RECEIPTS_KEY)).pipe(auditTime(1000));

const isForFormServer = (entry: Entry) => entry.list === 'formSubmitted' && !entry.note.submitted;

/** Whether an entry may go in this replay, as far as that depends on the entry alone. */
function isDue({ entry }: Step, { tried, withRefused, forms }: Run): boolean {
  const { mark, isVoid, followsSave, refusal, unanswered } = entry.note;
  return (
    !tried.has(mark) &&
    !isVoid &&
    followsSave !== 'by the user' &&
    (withRefused || refusal === undefined || !!unanswered) &&
    (forms === 'in order' || !isForFormServer(entry))
  );
}

/**
 * Whether a server has stumbled over changes, files or forms. It hasn't refused them, and a repeat does no harm: they are
 * sent again.
 */
const isStumble = (failure: unknown, entries: Entry[]) =>
  failure instanceof Fault &&
  entries.every(
    (entry) =>
      entry.list === 'uploadRequests' ||
      entry.list === 'formSubmitted' ||
      (entry.list === 'post_requests' && isChange(entry) && !photosIn(entry).length),
  );
