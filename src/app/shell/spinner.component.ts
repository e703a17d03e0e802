import { Component, computed, DestroyRef, effect, inject, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { FrameService } from '../core/frame.service';
import { IconComponent } from '../core/ui/icon.component';
import { UserService } from '../signin/user.service';

/** Covers the screen while the app loads what the user must wait for, for at most 12 seconds. */
@Component({
  selector: 'spinner',
  imports: [IconComponent, TranslatePipe],
  template: `@if (showLoader()) {
    <div class="pageload" role="status" [attr.aria-label]="'c.loading' | translate">
      <div class="pageload-spinner"><i></i><i></i><i></i></div>
      @if (showCloseIcon()) {
        <button
          type="button"
          class="ibtn icon-x ios-mg-t"
          [attr.aria-label]="'c.close' | translate"
          (click)="closeSpinner()"
        >
          <app-icon name="x" />
        </button>
      }
    </div>
  }`,
})
export class SpinnerComponent {
  private readonly frame = inject(FrameService);
  private readonly user = inject(UserService);

  protected readonly showLoader = computed(
    () => this.frame.showSpinner() && this.user.isAuthorized(),
  );
  protected readonly showCloseIcon = signal(false);

  /**
   * Timers for the close button and the end. They start when the spinner is first shown, and go on while it is hidden.
   */
  private timers: ReturnType<typeof setTimeout>[] = [];

  constructor() {
    effect(() => {
      if (!this.showLoader() || this.timers.length) return;
      this.timers = [
        setTimeout(() => this.showCloseIcon.set(true), 8000),
        setTimeout(() => this.closeSpinner(), 12_000),
      ];
    });
    inject(DestroyRef).onDestroy(() => this.timers.forEach(clearTimeout));
  }

  closeSpinner(): void {
    this.timers.forEach(clearTimeout);
    this.timers = [];
    this.showCloseIcon.set(false);
    this.frame.resetSpins();
  }
}
