import { Component, computed, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { writeAmount } from '../../formengine/controls/money/money-mask';
import { ConfigService } from '../../signin/config.service';
import type { FwDashboardData } from './dashboard.model';

/** Add-ons with what is planned of each, or that there are none. */
@Component({
  selector: 'crew-addons',
  imports: [TranslatePipe],
  template: `@for (addon of addons(); track $index) {
      <span
        ><bdi>{{ addon.name }}</bdi
        >&ngsp;<bdi class="muted num">({{ quantity(addon.qty) }} {{ addon.unit }})</bdi
        >{{ $last ? '' : ', ' }}</span
      >
    } @empty {
      <span class="muted">{{ 'w.noAddonsAdded' | translate }}</span>
    }`,
})
export class CrewAddonsComponent {
  private readonly config = inject(ConfigService);

  readonly addons = input.required<FwDashboardData['addons']>();

  private readonly format = computed(() => ({
    prefix: '',
    suffix: '',
    thousands: this.config.currency().separator,
    isQuantity: true,
  }));

  protected quantity(amount: number): string {
    return writeAmount(Number(amount) || 0, this.format());
  }
}
