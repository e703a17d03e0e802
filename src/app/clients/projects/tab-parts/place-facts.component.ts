/*
 * Adds the address and the tags of a lead to a list of facts. The address is a button that hands
 * its parts to ConfigService; the tags' row is left out when the list is empty.
 */
import { Component, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ViewAddressComponent } from '../../../formengine/controls/address/view-address.component';
import { ConfigService } from '../../../company/config.service';
import type { LeadModel } from '../../../company/models/lead.model';

/** Rows of a tab's facts: the address of the work, and the project's tags. */
@Component({
  selector: 'div[place-facts]',
  imports: [TranslatePipe, ViewAddressComponent],
  template: `
    <dt>{{ 'c.address' | translate }}</dt>
    <dd>
      <button type="button" class="link-btn" [id]="addressId()" (click)="openAddress()">
        <view-address [address]="lead()" />
      </button>
    </dd>
    @if (lead().tags.length) {
      <dt>{{ 'c.tags' | translate }}</dt>
      <dd class="tags">
        @for (tag of lead().tags; track $index) {
          <span class="tag">{{ tag.name }}</span>
        }
      </dd>
    }
  `,
})
export class PlaceFactsComponent {
  private readonly config = inject(ConfigService);

  /**
   * Its tags must be a list, even if an empty one, since the template reads their length without a
   * check.
   */
  readonly lead = input.required<LeadModel>();
  readonly addressId = input.required<string>();

  /**
   * The lead is read at the press, so the address is the one shown then. The parts go by position:
   * keep their order.
   */
  protected openAddress(): void {
    const { address, city, state, zip, latitude, longitude } = this.lead();
    this.config.contactAddress(address, city, state, zip, latitude, longitude);
  }
}
