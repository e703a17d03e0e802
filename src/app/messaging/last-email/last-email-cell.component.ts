import { Component, computed, inject, input, ViewEncapsulation } from '@angular/core';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import { UxService } from '../../company/ux.service';
import { lastEmailOf, letterOf } from '../email-states';

/** State of the last e-mail about a record, in a list's row: one letter, which a tap explains. */
@Component({
  selector: 'last-email-cell',
  imports: [DateFormatPipe],
  template: `
    @if (email(); as email) {
      <button type="button" class="last-email" (click)="ux.openLastEmail()">
        @if (email.state; as mark) {
          <span class="badge {{ mark.tone }}" role="img" [attr.aria-label]="mark.name">
            <span dir="ltr">{{ letterOf(mark) }}</span>
            <span>{{ mark.name }}</span>
          </span>
        }
        <time class="num cut">{{ email.date | dateFormat: 'date' }}</time>
      </button>
    }
  `,
  styleUrl: './last-email-cell.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class LastEmailCellComponent {
  protected readonly ux = inject(UxService);

  /** All e-mails that were sent, the newest first. */
  readonly emails = input<Parameters<typeof lastEmailOf>[0]>();

  protected readonly letterOf = letterOf;
  protected readonly email = computed(() => lastEmailOf(this.emails()));
}
