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
/**
 * Milliseconds between two steps of a countdown. A page that has stood still for longer, on a busy phone or in the
 * background, showed nothing meanwhile: that counts as one step.
 */
const STEP = 100;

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
  protected readonly isPointedAt = signal(false);
  protected readonly hasKeyboard = signal(false);
  protected readonly paused = computed(() => this.isPointedAt() || this.hasKeyboard());
  protected readonly percent = signal(0);

  private readonly host: HTMLElement = inject(ElementRef).nativeElement;
  private focusedBefore?: Element | null;
  private countdown?: ReturnType<typeof setTimeout>;

  constructor() {
    setTimeout(() => {
      const time = this.timeout();
      if (time) this.count(time);
    });
    afterNextRender(() => this.takeFocus());
    effect((onCleanup) => {
      const following = this.progressConfig()?.subscribe((percent) => this.percent.set(percent));
      onCleanup(() => following?.unsubscribe());
    });
    // The countdown outlives the view: `onClose` also comes when the alert was swept off the screen.
    inject(DestroyRef).onDestroy(() => {
      this.giveFocusBack();
      this.isPointedAt.set(false);
      this.hasKeyboard.set(false);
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

  private count(remaining: number): void {
    if (this.closing()) return;
    const step = Math.min(STEP, remaining);
    this.countdown = setTimeout(() => {
      const left = this.paused() ? remaining : remaining - step;
      if (left) this.count(left);
      else this.remove();
    }, step);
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
