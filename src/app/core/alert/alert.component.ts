import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  signal,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { Observable } from 'rxjs';
import { FileUploadProgressComponent } from '../ui/file-upload-progress.component';
import { IconComponent } from '../ui/icon.component';
import { ignoreSecondTap } from '../ui/second-tap';
import { SwipeToCloseDirective } from '../ui/swipe-to-close.directive';
import { AlertButton, AlertType } from './alert.model';

const fading = 350;

const icons: Partial<Record<AlertType, string>> = {
  info: 'info',
  error: 'alert-triangle',
  success: 'check-circle',
  warning: 'alert-circle',
  question: 'help-circle',
};

/** ARIA roles by alert type. A screen reader reads alerts of all other types only when it has finished speaking. */
const roles: Partial<Record<AlertType, string>> = { question: 'alertdialog', error: 'alert' };

const typing = 'input:not([type=checkbox], [type=radio]), textarea, select, iframe';

@Component({
  selector: 'alert',
  imports: [FileUploadProgressComponent, IconComponent, SwipeToCloseDirective, TranslatePipe],
  templateUrl: './alert.component.html',
})
export class AlertComponent {
  readonly text = input('');
  readonly type = input<AlertType>('info');
  readonly timeout = input<number | null>(2500);
  readonly buttons = input<AlertButton[]>([]);
  readonly closable = input(true);
  readonly progress = input(true);
  readonly progressConfig = input<Observable<number>>();
  readonly onTap = input<() => void>();
  readonly onClose = input<() => void>();
  readonly close = input<() => void>();

  protected readonly fading = fading;
  protected readonly icon = computed(() => icons[this.type()]);
  protected readonly role = computed(() => roles[this.type()]);
  protected readonly closing = signal(false);
  protected readonly paused = signal(false);
  protected readonly percent = signal(0);

  private readonly host: HTMLElement = inject(ElementRef).nativeElement;
  private focusedBefore?: Element | null;
  private countdown?: ReturnType<typeof setTimeout>;
  private remaining = 0;
  private since = 0;

  constructor() {
    setTimeout(() => {
      this.remaining = this.timeout() || 0;
      this.count();
    });
    afterNextRender(() => this.takeFocus());
    effect((onCleanup) => {
      const following = this.progressConfig()?.subscribe((percent) => this.percent.set(percent));
      onCleanup(() => following?.unsubscribe());
    });
    // The countdown outlives the view: `onClose` also comes when the alert was swept off the screen.
    inject(DestroyRef).onDestroy(() => {
      this.giveFocusBack();
      this.resume();
    });
  }

  /** Starts the closing animation, only once. */
  remove(): void {
    if (this.closing()) return;
    clearTimeout(this.countdown);
    this.closing.set(true);
    this.giveFocusBack();
    setTimeout(() => {
      try {
        this.onClose()?.();
      } finally {
        this.close()?.();
      }
    }, fading);
  }

  /** Closes the alert and calls the button's callback. The close icon passes no button. */
  protected answer(button?: AlertButton): void {
    ignoreSecondTap();
    this.remove();
    button?.callback?.();
  }

  protected escape(event: Event): void {
    event.preventDefault(); // a dialog below closes by the same key
    if (this.closable()) this.remove();
  }

  protected pause(): void {
    if (this.paused()) return;
    this.paused.set(true);
    if (!this.countdown) return;
    clearTimeout(this.countdown);
    this.remaining = Math.max(1, this.remaining - (Date.now() - this.since));
  }

  protected resume(): void {
    if (!this.paused()) return;
    this.paused.set(false);
    this.count();
  }

  private count(): void {
    if (!this.remaining || this.paused() || this.closing()) return;
    this.since = Date.now();
    this.countdown = setTimeout(() => this.remove(), this.remaining);
  }

  /** Focuses a question, so that it can be answered from the keyboard, unless the user is typing elsewhere. */
  private takeFocus(): void {
    const active = document.activeElement as HTMLElement | null;
    if (this.type() !== 'question' || active?.matches(typing) || active?.isContentEditable) return;
    this.focusedBefore = active;
    this.host.querySelector<HTMLElement>('.qix-alert')?.focus({ preventScroll: true });
  }

  private giveFocusBack(): void {
    if (!this.host.contains(document.activeElement)) return;
    (this.focusedBefore as HTMLElement | undefined)?.focus({ preventScroll: true });
  }
}
