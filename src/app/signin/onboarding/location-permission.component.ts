/*
 * Asks the user about the use of their position and passes the answer on. Either answer takes the
 * same path: it is handed to the store under the consent key, then the parent's callback ends the
 * step. Opening the privacy policy is a side path that leaves the question unanswered.
 */
import { Component, inject, input, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { environment } from '../../core/environment';
import { BROWSER } from '../../core/platform/browser';
import { IconComponent } from '../../core/ui/icon.component';
import { LOCATION_CONSENT_KEY } from './store-keys';

/** Explains what the app needs a phone's position for, and stores the user's answer. */
@Component({
  selector: 'app-location-permission',
  imports: [IconComponent, TranslatePipe],
  templateUrl: './location-permission.component.html',
  styleUrls: ['../guest-page.css', './location-permission.component.css'],
  encapsulation: ViewEncapsulation.None,
})
export class LocationPermissionComponent {
  /**
   * The input's value is itself a function, hence the two calls in `setPermission`: the first
   * reads the input, the second runs the callback.
   */
  readonly actionsCompleted = input.required<() => void>();

  private readonly browser = inject(BROWSER);
  private readonly core = inject(CoreService);
  private readonly store = inject(DataStoreService);

  protected readonly uses = [
    { icon: 'map', name: 's.locLeadsMap' },
    { icon: 'briefcase', name: 's.locWorkordersMap' },
    { icon: 'agenda', name: 's.locEstimatorAgenda' },
    { icon: 'helmet', name: 's.locFieldWorkerAgenda' },
    { icon: 'clock', name: 's.locTimeTracker' },
  ];

  protected setPermission(answer: boolean): void {
    // The write isn't awaited, so the step ends without waiting for the store. The event is handed
    // over as a callback instead of being emitted here.
    void this.store.setJson(LOCATION_CONSENT_KEY, answer, () => this.core.emit('locationConsent'));
    this.actionsCompleted()();
  }

  protected openPolicy(): void {
    // A page that fails to open is only logged, and the user can still answer.
    this.browser.openPage(environment.privacyPolicy).catch(console.error);
  }
}
