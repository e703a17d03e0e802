/*
 * Shows a translated alert about a failed search and, while the app is online, a button that asks
 * the parent to try again; it starts no search itself.
 */
import { Component, inject, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../core/ui/icon.component';
import { ConfigService } from '../../company/config.service';

/** Tells that a search for work orders has failed, above the previous results. */
@Component({
  selector: 'search-failure',
  imports: [IconComponent, TranslatePipe],
  template: `
    <div class="notice _danger" role="alert">
      <app-icon name="alert-circle" />
      <span>
        {{ 's.failedLoadWorkorders' | translate }}
        @if (online()) {
          <button type="button" class="link-btn" (click)="retry.emit()">
            {{ 'c.tryAgain' | translate }}
          </button>
        }
      </span>
    </div>
  `,
})
export class SearchFailureComponent {
  /**
   * A signal owned by the config service, so the button comes and goes with the connection while
   * the notice stays.
   */
  protected readonly online = inject(ConfigService).online;

  readonly retry = output<void>();
}
