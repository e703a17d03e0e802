/*
 * Shows the last e-mail about a record as a term and its details: the date, and a badge with the
 * state's name, or the bare status where the state gives no name. If lastEmailOf finds no e-mail,
 * the host element stays empty. A press on the row goes to UxService.
 */
import { Component, computed, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { lastEmailOf } from '../../../messaging/email-states';
import { DateFormatPipe } from '../../../company/format/date-format.pipe';
import type { EstimateModel } from '../../../company/models/estimate.model';
import { UxService } from '../../../company/ux.service';

/** A row of a tab's facts: the last e-mail about a record, and its state. */
@Component({
  selector: 'div[email-fact]',
  imports: [DateFormatPipe, TranslatePipe],
  template: `
    @if (email(); as email) {
      <dt>{{ 'e.lastEmail' | translate }}</dt>
      <dd>
        <button type="button" class="link-btn" [id]="rowId()" (click)="ux.openLastEmail()">
          <time class="num">{{ email.date | dateFormat: 'date' }}</time>
          <span class="badge {{ email.state?.tone }}">{{ email.state?.name ?? email.status }}</span>
        </button>
      </dd>
    }
  `,
})
export class EmailFactComponent {
  protected readonly ux = inject(UxService);

  /** All e-mails about the record, the newest first. */
  readonly emails = input<EstimateModel['lastEmail']>();
  /**
   * Ends up on the button, not on the host element, and so must be unique in the page.
   */
  readonly rowId = input.required<string>();

  protected readonly email = computed(() => lastEmailOf(this.emails()));
}
