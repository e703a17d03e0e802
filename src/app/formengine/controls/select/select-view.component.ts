/*
 * Turns one record into the texts of a select's row, with `kind` telling the template which layout
 * to use. Most inputs and helpers go to the template directly, while a lead passes through a
 * computed value that settles which of two field namings applies and is worked out anew when the
 * record changes.
 */
import { Component, computed, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { format, readDate } from '../../../core/dates';
import { convertAddress } from '../../../core/text';
import { AvatarComponent } from '../../../core/ui/avatar.component';
import { ColonPipe } from '../../../core/ui/colon.pipe';
import { IconComponent } from '../../../core/ui/icon.component';
import { removeSpace } from '../../../core/value-checks';
import { MoneyPipe } from '../../../company/format/money.pipe';
import { ConfigService } from '../../../company/config.service';
import { isEstimated } from '../../../company/lead-statuses';
import { flagOf } from '../country/flag';
import { PhoneComponent } from '../phone/phone.component';
import type { SelectItem } from './select-items';

/** Renders common types of records in a select's rows. */
@Component({
  selector: 'select-view',
  imports: [AvatarComponent, ColonPipe, IconComponent, MoneyPipe, PhoneComponent, TranslatePipe],
  templateUrl: './select-view.component.html',
})
export class SelectViewComponent {
  private readonly config = inject(ConfigService);

  /** Type of the record, one of the template's cases; empty to show only the name. */
  readonly kind = input('');
  readonly item = input.required<SelectItem>();
  readonly name = input('');

  /**
   * A template can call only members of its class, so the imported functions are exposed as
   * fields.
   */
  protected readonly convertAddress = convertAddress;
  protected readonly flagOf = flagOf;
  protected readonly removeSpace = removeSpace;

  /** The lead to show, given as the app's record or as the server's. */
  protected readonly lead = computed(() => {
    // The namings are joined by `||`, so an empty text falls through to the server's field too.
    const lead = this.item();
    const created = readDate(lead.dateCreated || lead.lead_date_created);
    // The non-breaking space keeps a code such as "M4B 1B3" on one line, and the isNaN check gives
    // an empty text instead of formatting a date that couldn't be read.
    return {
      no: lead.no || lead.lead_no,
      created: isNaN(+created) ? '' : format(created, 'MMM d, y, h:mm'),
      address: convertAddress(
        lead.address || lead.lead_address,
        lead.city || lead.lead_city,
        lead.state || lead.lead_state,
        String(lead.zip || lead.lead_zip || '').replaceAll(' ', '\u00a0'),
        lead.additionalInfo || lead.lead_add_info,
      ),
      isEstimated: isEstimated(this.config, lead.statusId),
    };
  });
}
