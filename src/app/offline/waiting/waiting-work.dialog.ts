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
import { toTzDate } from '../../core/dates';
import { ModalService } from '../../core/modal/modal.service';
import { NetworkService } from '../../core/network.service';
import { questionAbout } from '../../core/text';
import { IconComponent } from '../../core/ui/icon.component';
import { ConfigService } from '../../signin/config.service';
import { MembersDay } from '../../signin/members-day.service';
import { DateFormatPipe } from '../../signin/format/date-format.pipe';
import { ReplayService } from '../replay/replay.service';
import { TREE_SAVE } from '../temporary-ids';
import { Entry, madeAt } from '../waiting-work';
import { addressOf, isMessage, isOfMember, isSignature, labelOf } from './entry-label';

/** Least milliseconds for which "Try again" is busy, so that it is seen. `LONGEST_TRY` ends it while a try hangs. */
const SHORTEST_TRY = 500;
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
  private readonly replay = inject(ReplayService);
  private readonly router = inject(Router);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly config = inject(ConfigService);
  private readonly days = inject(MembersDay);
  protected readonly online = inject(NetworkService).isOnline;
  protected readonly isConnected = inject(NetworkService).isConnected;
  protected readonly isTrying = signal(false);
  private isAsking = false;

  protected readonly rows = computed(() =>
    [...new Set([...this.replay.refused(), ...this.replay.waiting()])].map((entry) => ({
      ...labelOf(entry),
      ...(isOfMember(entry.path) && { name: this.membersDay(entry) }),
      entry,
      made: toTzDate(this.config.timezone())(madeAt(entry.note)),
    })),
  );
  private readonly membersDay = ({ body, note }: Entry) =>
    this.days.nameIn({ ...note.seen?.at(-1), ...body });

  constructor() {
    // the dialog's buttons are where alerts usually come
    this.alert.destroy();
    this.replay.noteAt = 'topCenter';
    inject(DestroyRef).onDestroy(() => (this.replay.noteAt = undefined));
    effect(() => this.rows().length || this.close()());
  }

  protected async tryAgain(): Promise<void> {
    if (this.isTrying()) return;
    this.isTrying.set(true);
    const pause = (time: number) => new Promise((resolve) => setTimeout(resolve, time));
    await Promise.all([
      pause(SHORTEST_TRY),
      Promise.race([this.replay.tryAgain(), pause(LONGEST_TRY)]),
    ]);
    this.isTrying.set(false);
  }

  /** Whether the entry has a dialog that shows all of it. */
  protected readonly isTree = ({ path }: Entry) => path === TREE_SAVE;

  protected show(entry: Entry): void {
    this.modal.show({ component: 'waitingTree', entry });
  }

  protected readonly addressOf = addressOf;
  protected readonly isMessage = isMessage;
  protected readonly isSignature = isSignature;

  protected async correct(address: string): Promise<void> {
    this.close()();
    await this.router.navigateByUrl(address);
  }

  /** Shows a message that isn't up to date any more where it was written. */
  protected openLetter(entry: Entry): void {
    this.close()();
    const { letter } = entry.note.seen!.at(-1)!;
    this.modal.open({ component: 'email', ...(letter as object), waiting: entry });
  }

  protected async settle(entry: Entry): Promise<void> {
    // a second tap would ask the same again
    if (this.isAsking) return;
    this.isAsking = true;
    const failed = () => this.alert.error(this.translate.instant('a.somethingWrong'));
    await this.replay.settleClash(entry).catch(failed);
    this.isAsking = false;
  }

  protected async discard(entry: Entry, kind: string, name: string | number): Promise<void> {
    const text = (key: string): string => this.translate.instant(key);
    const yes = { text: text('c.delete'), class: '_danger' };
    const mayArrive = isMessage(entry.path) && !entry.note.refusal;
    const sure = text(mayArrive ? 'x.sureTakeBack' : 'x.sureDiscard');
    const question = questionAbout(sure, text(kind), `${name}`);
    if (!(await this.alert.confirm(question, yes))) return;
    await this.replay.discard(entry).catch(() => this.alert.error(text('a.somethingWrong')));
  }
}
