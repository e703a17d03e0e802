import {
  Component,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  signal,
  untracked,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { readable } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { SafeUrlPipe } from '../../core/ui/safe-url.pipe';
import { readCardFormMessage } from './card-form-message';
import { CreditCardService } from './credit-card.service';

/** Pixels added to the height of the page in the frame, so that it needs no scroll bar of its own. */
const SPARE_HEIGHT = 40;
/** Milliseconds until the page must have loaded. */
const LONGEST_WAIT = 45_000;
/** Milliseconds until a loaded page must have told its height. */
const LONGEST_SILENCE = 3000;

/** The dialog for a client's new card, which is entered on a page of the server: the app never sees its number. */
@Component({
  selector: 'app-add-credit-card',
  imports: [SafeUrlPipe, TranslatePipe],
  host: { '(window:message)': 'hear($event)', '(window:blur)': 'noteEntry()' },
  template: `
    <h2 class="modal-head">{{ 'e.addCreditCard' | translate }}</h2>
    <div class="modal-scroll card-form">
      @if (address(); as address) {
        <iframe
          #frame
          id="addCreditIframe"
          referrerpolicy="no-referrer"
          [title]="'e.addCreditCard' | translate"
          [src]="address | safeUrl"
          [style.height.px]="height()"
          (load)="showPage(frame)"
        ></iframe>
      }
      @if (!isLoaded()) {
        <p class="loading" role="status">{{ 'c.loading' | translate }}</p>
      }
    </div>
  `,
  styleUrl: './add-credit-card.dialog.css',
  encapsulation: ViewEncapsulation.None,
})
export class AddCreditCardModalComponent {
  private readonly alert = inject(AlertService);
  private readonly cards = inject(CreditCardService);
  private readonly translate = inject(TranslateService);

  readonly clientId = input.required<number>();
  /** Called once the card is saved. */
  readonly onChange = input<() => unknown>();
  readonly close = input.required<() => void>();

  protected readonly address = signal('');
  protected readonly isLoaded = signal(false);
  protected readonly height = signal<number | null>(null);
  private readonly frame = viewChild<ElementRef<HTMLIFrameElement>>('frame');

  private readonly destroyRef = inject(DestroyRef);
  private limit?: ReturnType<typeof setTimeout>;
  private hasEntered = false;

  constructor() {
    this.destroyRef.onDestroy(() => clearTimeout(this.limit));
    effect(() => {
      const clientId = this.clientId();
      void untracked(() => this.open(clientId));
    });
  }

  /** Whether the user may have typed: only the server's page knows, so a visit to its frame counts. */
  hasChanges(): boolean {
    return this.hasEntered;
  }

  protected noteEntry(): void {
    this.hasEntered ||= document.activeElement === this.frame()?.nativeElement;
  }

  private async open(clientId: number): Promise<void> {
    const address = await this.cards.formAddress(clientId);
    if (this.destroyRef.destroyed) return;
    if (!address) return this.close()();
    this.address.set(address);
    // a frame never tells that its page can't be had
    this.limit = setTimeout(() => {
      this.tellFailure();
      this.close()();
    }, LONGEST_WAIT);
  }

  private tellFailure(): void {
    this.alert.error(this.translate.instant('a.somethingWrongNoInternet'));
  }

  /** Shows the page that has loaded. The frame reports this for its empty start too, which is ignored. */
  protected showPage({ src }: HTMLIFrameElement): void {
    if (!src) return;
    clearTimeout(this.limit);
    this.isLoaded.set(true);
    // the browser's own page about a failure loads as well
    if (!this.height()) this.limit = setTimeout(() => this.tellFailure(), LONGEST_SILENCE);
  }

  /** Handles messages of the page in the frame, and ignores others: any window can post to this one. */
  protected hear({ source, origin, data }: MessageEvent): void {
    const page = this.frame()?.nativeElement.contentWindow;
    if (!page || source !== page || origin !== new URL(this.address()).origin) return;
    clearTimeout(this.limit);
    const message = readCardFormMessage(data);
    if (message?.type === 'size') {
      if (message.height) this.height.set(message.height + SPARE_HEIGHT);
    } else if (message?.type === 'errors') {
      this.alert.destroy();
      const text = message.texts.join('\n');
      if (text) this.alert.error(readable(text));
    } else if (message) {
      this.close()();
      if (message.type === 'cancelled') return;
      this.alert.destroy();
      void this.cards.load(this.clientId());
      this.onChange()?.();
    }
  }
}
