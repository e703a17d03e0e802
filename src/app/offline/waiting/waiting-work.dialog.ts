/*
 * Lists the work that the server doesn't have yet and lets the user send it again, look at it,
 * correct it or give it up. `ReplayService` supplies the entries; the computed values here group
 * them into the rows of refused jobs and the rows of single entries. Once both groups are empty,
 * the dialog closes itself. Actions that lead to another screen or to the e-mail dialog close this
 * one first, while looking at an entry opens on top of it.
 */
import {
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  input,
  signal,
  ViewEncapsulation,
} from '@angular/core';
import { Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { formatDate, toTzDate } from '../../core/dates';
import { fileType } from '../../core/files';
import { ModalService } from '../../core/modal/modal.service';
import { NetworkService } from '../../core/network.service';
import { questionAbout } from '../../core/text';
import { IconComponent } from '../../core/ui/icon.component';
import { ConfigService } from '../../company/config.service';
import { MembersDay } from '../../company/members-day.service';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import { HeldFilesService } from '../files/held-files.service';
import { ReplayService } from '../replay/replay.service';
import { RequestQueueService } from '../queue/request-queue.service';
import { TREE_SAVE } from '../queue/temporary-ids';
import { Entry, isRefused, madeAt } from '../queue/waiting-work';
import { behindRefused, lostWith } from './behind-refused';
import { EntryClients } from './entry-clients.service';
import {
  addressOf,
  isMessage,
  isOfMember,
  isSignature,
  isUnsentTask,
  labelOf,
  typedIn,
} from './entry-label';
import { type LostJob, lostJobs } from './lost-jobs';
import { ReplannedJobsService } from './replanned-jobs.service';

/** Milliseconds for which "Try again" is busy at least, so that the user sees it. */
const SHORTEST_TRY = 500;
/** Milliseconds after which "Try again" can be tapped again, although a try hangs. */
const LONGEST_TRY = 5000;

/** Dialog that lists what the server doesn't have yet; first what it has refused, and why. */
@Component({
  selector: 'app-waiting-work',
  imports: [DateFormatPipe, IconComponent, TranslatePipe],
  templateUrl: './waiting-work.dialog.html',
  styleUrl: './waiting-work.dialog.css',
  encapsulation: ViewEncapsulation.None,
})
export class WaitingWorkModalComponent {
  readonly close = input.required<() => void>();

  private readonly modal = inject(ModalService);
  protected readonly replay = inject(ReplayService);
  private readonly router = inject(Router);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly config = inject(ConfigService);
  private readonly days = inject(MembersDay);
  private readonly files = inject(HeldFilesService);
  private readonly queue = inject(RequestQueueService);
  private readonly replanned = inject(ReplannedJobsService);
  protected readonly online = inject(NetworkService).isOnline;
  protected readonly isConnected = inject(NetworkService).isConnected;
  protected readonly isTrying = signal(false);

  /** Names of the clients, by the places of the entries. */
  private readonly clients = signal(new Map<number, string>());
  /** The jobs whose work the server refuses. Each is a single row with all that waits for it, which is given up as a whole. */
  protected readonly jobs = computed(() =>
    lostJobs(this.replay.waiting()).map((lost) => ({
      ...lost,
      name: this.nameOf(lost),
      labels: lost.entries.map((entry) => labelOf(entry)),
    })),
  );
  /**
   * A plain function, not a signal: a computed value that calls it depends on both signals, and
   * `discard` gets the state of that moment.
   */
  private readonly waiting = () => ({ entries: this.replay.waiting(), ids: this.replay.ids() });
  /**
   * Single rows for what no refused job covers. An entry is in one of the two lists, not in both,
   * because those of `jobs` are filtered out by identity.
   */
  protected readonly rows = computed(() => {
    const ofJobs = this.jobs().flatMap(({ entries }) => entries);
    // The set keeps the order of insertion, so refused entries come first and aren't repeated when
    // they turn up again among the waiting ones.
    return [...new Set([...this.replay.refused(), ...this.replay.waiting()])]
      .filter((entry) => !ofJobs.includes(entry))
      .map((entry) => {
        // `note.at` is the key of an entry here. The map is empty until the clients have been
        // read, so `client` may be undefined at first and the row is computed again later.
        const client = this.clients().get(entry.note.at);
        const unsaved = this.unsaved().get(entry);
        // The order of the spreads matters: for a member's entry, the name from `membersDay`
        // replaces the one that `labelOf` gave.
        return {
          ...labelOf(entry, client),
          ...(isOfMember(entry.path) && { name: this.membersDay(entry) }),
          client,
          unsaved: unsaved && labelOf(unsaved).kind,
          entry,
          made: toTzDate(this.config.timezone())(madeAt(entry.note)),
        };
      });
  });
  /**
   * Later spreads win: what the entry itself sends overrides the last state that was seen. Without
   * any seen state, the body alone is used.
   */
  private readonly membersDay = ({ body, note }: Entry) =>
    this.days.nameIn({ ...note.seen?.at(-1), ...body });

  /**
   * Looks up, for an entry, the refused one that it waits behind; `rows` shows the kind of that
   * one as `unsaved`.
   */
  private readonly unsaved = computed(() => behindRefused(this.waiting()));

  constructor() {
    // at their usual place, alerts would cover the dialog's buttons
    this.alert.destroy();
    // Applies only while the dialog exists; the cleanup below gives the notes their usual place
    // back.
    this.replay.noteAt = 'topCenter';
    inject(DestroyRef).onDestroy(() => (this.replay.noteAt = undefined));
    // Also closes the dialog when the last entry has been sent or discarded while it is open.
    effect(() => this.rows().length || this.jobs().length || this.close()());
    const entryClients = inject(EntryClients);
    // Places whose clients have been asked for. The effect runs on every change of the waiting
    // entries, but reads again only if one of them is new, not when entries merely leave.
    const asked = new Set<number>();
    effect(() => {
      const added = this.replay.waiting().filter(({ note }) => !asked.has(note.at));
      if (!added.length) return;
      for (const { note } of added) asked.add(note.at);
      // The result replaces the whole map. If reading fails, the error is logged and the rows stay
      // without these names.
      entryClients.read().then((clients) => this.clients.set(clients), console.error);
    });
  }

  /**
   * Gives "client · day" for a known job, or for example "#1042 · day" if the user may not see the
   * client or there is none. Without a job, the day on which the first entry was made stands in,
   * so `entries` must not be empty.
   */
  private nameOf({ job, entries }: LostJob): string {
    if (!job) return formatDate(this.config, new Date(madeAt(entries[0].note)), 'date');
    const client = this.config.permissions().SCPI ? job.client : '';
    const day = formatDate(this.config, job.start, 'date');
    return [client || `#${job.workorderNo}`, day].join(' · ');
  }

  /**
   * The button is busy for as long as the try takes, but within both limits: a try of 200 ms shows
   * 500 ms, one of 2 s shows 2 s, and one that hangs shows 5 s. The race doesn't cancel a hanging
   * try; it only stops waiting for it.
   */
  protected async tryAgain(): Promise<void> {
    if (this.isTrying()) return;
    this.isTrying.set(true);
    const pause = (time: number) => new Promise((resolve) => setTimeout(resolve, time));
    await Promise.all([pause(SHORTEST_TRY), Promise.race([this.tryAll(), pause(LONGEST_TRY)])]);
    this.isTrying.set(false);
  }

  private async tryAll(): Promise<void> {
    // Must end before the replay starts, since it works on the refused jobs as they are now.
    await this.replanned.take(this.jobs());
    await this.replay.tryAgain();
  }

  protected readonly isRefused = isRefused;
  protected readonly isFile = ({ list, note }: Entry) =>
    list === 'uploadRequests' && !note.isDeleted;
  /** Whether all of an entry can be shown here, as its record may be gone. */
  protected readonly canShow = (entry: Entry) => entry.path === TREE_SAVE || this.isFile(entry);

  /**
   * Uploads open in the gallery from the bytes held on the device; anything else is shown as a
   * tree by another dialog.
   */
  protected async show(entry: Entry): Promise<void> {
    if (entry.list !== 'uploadRequests') {
      this.modal.show({ component: 'waitingTree', entry });
      return;
    }
    // Only the first file of the entry is shown.
    const [file] = entry.item.files;
    const contents = await this.files.read(file);
    if (!contents) return this.alert.error(this.translate.instant('x.fileLost'));
    const url = URL.createObjectURL(contents.bytes);
    this.modal.open({
      component: 'gallery',
      files: [{ url, name: file.name, type: fileType(file.name), uuid: file.uuid }],
      actions: { allowDownload: true, allowEditing: false, allowDelete: false, allowHide: false },
      // The URL keeps the bytes in memory until it is revoked, and the gallery needs it for as
      // long as it is open.
      onClose: () => URL.revokeObjectURL(url),
    });
  }

  /** Whether an entry may have to be corrected here. No screen lists a new task that is for a colleague. */
  protected readonly canCorrect = (entry: Entry) =>
    entry.note.refusal !== undefined || isUnsentTask(entry);
  /**
   * A message can be taken back even if nothing has refused it; other entries must be ones that
   * `canCorrect` accepts.
   */
  protected readonly canDelete = (entry: Entry) => this.canCorrect(entry) || isMessage(entry.path);
  protected readonly addressOf = addressOf;
  /** The texts of a refused entry that no screen shows, unless the name of its row has them. */
  protected onlyHere({ entry, name }: { entry: Entry; name: string }): string {
    // An entry with an address can be opened on its screen, so its texts aren't needed here. The
    // empty string is contained in any name, so the result is then empty too.
    const typed = isRefused(entry.note) && !addressOf(entry) ? typedIn(entry) : '';
    return name.includes(typed) ? '' : typed;
  }
  protected readonly isMessage = isMessage;
  protected readonly isSignature = isSignature;

  protected async correct(address: string): Promise<void> {
    this.close()();
    await this.router.navigateByUrl(address);
  }

  /** Opens the e-mail dialog with a message that no longer holds, such as one with a former sum. */
  protected openLetter(entry: Entry): void {
    // Closed first, so that the e-mail dialog doesn't open above a list that is about to change.
    this.close()();
    // The message is taken from the last state seen for the entry, so there must be at least one.
    // Passing the entry as `waiting` tells the e-mail dialog which waiting message it deals with.
    const { letter } = this.replay.seenOf(entry).at(-1)!;
    this.modal.open({ component: 'email', ...(letter as object), waiting: entry });
  }

  /**
   * Asks first, then gives the entries up together with what can't be sent without them.
   */
  protected async discard(entries: Entry[], kind: string, name: string | number): Promise<void> {
    const text = (key: string): string => this.translate.instant(key);
    const yes = { text: text('c.delete'), class: '_danger' };
    // A message without a refusal may already be on its way, so the question is worded differently
    // for it.
    const mayArrive = entries.some(({ path, note }) => isMessage(path) && !note.refusal);
    const sure = text(mayArrive ? 'x.sureTakeBack' : 'x.sureDiscard');
    // Other work that depends on these entries. Its kinds are named once each: two photos and a
    // note give two kinds.
    const lost = lostWith(entries, this.waiting()).map((entry) => text(labelOf(entry).kind));
    const also = lost.length
      ? [`${text('x.notSentWithout')} ${[...new Set(lost)].join(', ')}`]
      : [];
    const question = questionAbout([sure, ...also].join('\n'), text(kind), `${name}`);
    if (!(await this.alert.confirm(question, yes))) return;
    // Tasks that were never sent are removed from the stored queue first. If one is no longer
    // there, it has been sent meanwhile, and the method stops before the replay discards anything.
    for (const entry of entries.filter(isUnsentTask)) {
      const isLeft = await this.queue.removeStoredUnit(entry.item.id);
      if (!isLeft) return this.alert.error(text('t.sentMeanwhile'));
    }
    await this.replay.discard(...entries).catch(() => this.alert.error(text('a.somethingWrong')));
  }
}
