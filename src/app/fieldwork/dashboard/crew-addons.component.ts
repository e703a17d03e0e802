/*
 * Renders the add-ons as one run of text with commas between them, each name followed by its
 * quantity and unit in brackets. Name and amount stand in separate bdi elements, so a name in a
 * right-to-left script can't reorder what is next to it.
 */
import { Component, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { writeQuantity } from '../../clients/projects/lines/line-texts';
import { ConfigService } from '../../company/config.service';
import type { FwDashboardData } from './dashboard.model';

/** Lists a crew's add-ons with the planned quantities, or says that there are none. */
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

  /**
   * Writes the number with the separator from the company's currency settings.
   */
  protected quantity(amount: number): string {
    return writeQuantity(amount, this.config.currency().separator);
  }
}
