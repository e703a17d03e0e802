/*
 * Picks icon, text and button by the network state. It loads nothing itself: a click on the button
 * only emits `retry`, and the parent has to start the new attempt and take this component away.
 */
import { Component, inject, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { NetworkService } from '../network.service';
import { IconComponent } from './icon.component';

/** Replaces what couldn't be loaded by a message. With a network the user can try again. */
@Component({
  selector: 'load-failure',
  imports: [IconComponent, TranslatePipe],
  template: `
    <div class="empty" role="status">
      <app-icon [name]="online() ? 'alert-circle' : 'signal-wifi-off'" />
      <strong>{{ (online() ? 'a.somethingWrong' : 'u.noInternetConnection') | translate }}</strong>
      @if (online()) {
        <button type="button" class="btn _secondary" (click)="retry.emit()">
          {{ 'c.tryAgain' | translate }}
        </button>
      }
    </div>
  `,
})
export class LoadFailureComponent {
  /**
   * A signal read three times in the template, so the icon, the text and the button change
   * together when the connection comes or goes.
   */
  protected readonly online = inject(NetworkService).isOnline;

  readonly retry = output();
}
