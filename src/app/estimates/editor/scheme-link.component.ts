/*
 * Leads to the scheme editor with a button whose words tell what awaits the user there: restoring,
 * editing or adding a drawing. Its visibility and words are computed from the network state and
 * from signals of `EstimateService`. The save type travels in the address, the lead's id in the
 * router's state.
 */
import { Component, computed, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../core/ui/icon.component';
import { ConfigService } from '../../company/config.service';
import { EstimateService } from '../estimate.service';
import type { SaveType } from '../working-estimate.model';

const SCHEME = '/estimator/estimate/create/scheme';

/** The button that opens the property scheme. Without network only a drawing that the device holds can be opened. */
@Component({
  selector: 'scheme-link',
  imports: [IconComponent, TranslatePipe],
  template: `
    @if (isShown()) {
      <button
        type="button"
        id="estimateScheme"
        class="link-btn"
        [disabled]="estimates.schemeIsStoring()"
        (click)="goToSchemeEditor()"
      >
        <app-icon name="scheme" />
        {{ action() | translate }} {{ ('e.projectScheme' | translate).toLowerCase() }}
      </button>
    }
  `,
})
export class SchemeLinkComponent {
  private readonly config = inject(ConfigService);
  private readonly router = inject(Router);
  protected readonly estimates = inject(EstimateService);

  readonly type = input.required<SaveType>();

  private readonly picture = this.estimates.live((estimate) => estimate?.scheme.result);
  /**
   * A `blob:` or `data:` address is readable without network, an `https:` one isn't. Offline, the
   * button is therefore hidden for the latter, and also when there is no picture.
   */
  protected readonly isShown = computed(
    () => this.config.online() || /^(blob|data):/.test(this.picture() ?? ''),
  );
  protected readonly action = computed(() => {
    // Comes first, so restoring is offered even if the estimate already has a picture.
    if (this.estimates.showRestore()) return 'c.restore';
    return this.picture() ? 'c.edit' : 'c.add';
  });

  protected async goToSchemeEditor(): Promise<void> {
    const endSpinner = this.config.addSpinner();
    const state = { leadId: this.estimates.estimate()?.leadId };
    // `finally` ends the spinner even if the navigation fails.
    await this.router
      .navigate([SCHEME], { queryParams: { type: this.type() }, state })
      .finally(endSpinner);
  }
}
