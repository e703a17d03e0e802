/*
 * Shows in the top bar how much work still waits for the server, and opens the full list on a tap.
 * Both counts come from the signals of `ReplayService`, so the sign follows them by itself and
 * disappears when nothing waits. Refused work is counted apart from work that can still be sent.
 */
import { Component, computed, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ModalService } from '../../core/modal/modal.service';
import { IconComponent } from '../../core/ui/icon.component';
import { ReplayService } from '../replay/replay.service';

/** Sign in the top bar that says how much of the user's work the server doesn't have yet, while there is any. */
@Component({
  selector: 'app-waiting-sign',
  imports: [IconComponent, TranslatePipe],
  host: { class: 'top-note _waiting', '[hidden]': '!replay.waiting().length' },
  template: `<button type="button" id="usWaiting" aria-haspopup="dialog" (click)="open()">
    @if (onItsWay(); as count) {
      <span>
        <app-icon [name]="replay.isSending() ? 'update' : 'clock'" />
        <span class="cut">
          {{ (replay.isSending() ? 'x.sending' : 'x.waitingToSend') | translate }}&ngsp;
        </span>
        <b class="num">{{ count }}</b>
      </span>
    }
    @if (replay.refused().length; as count) {
      <span class="_refused">
        <app-icon name="alert-circle" />
        <span class="cut">{{ 'x.notSaved' | translate }}&ngsp;</span>
        <b class="num">{{ count }}</b>
      </span>
    }
    <app-icon name="chevron-right" [turn]="true" />
  </button>`,
})
export class WaitingSignComponent {
  private readonly modal = inject(ModalService);
  protected readonly replay = inject(ReplayService);
  /**
   * Refused entries are among the waiting ones, so they are taken off here: 5 waiting with 2
   * refused gives 3. A result of 0 is falsy and leaves out the first count in the template.
   */
  protected readonly onItsWay = computed(
    () => this.replay.waiting().length - this.replay.refused().length,
  );

  protected open(): void {
    this.modal.show('waitingWork');
  }
}
