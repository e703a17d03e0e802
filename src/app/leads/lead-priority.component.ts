/*
 * Shows a priority as a coloured badge with an icon when it is exactly 'Emergency' or 'Priority',
 * and as muted text in every other case.
 */
import { Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../core/ui/icon.component';
import type { LeadModel } from '../company/models/lead.model';

/** The priority of a lead: Regular, Priority or Emergency. ("Low" to "High" are priorities of trees.) */
@Component({
  selector: 'lead-priority',
  imports: [IconComponent, TranslatePipe],
  template: `
    @switch (priority()) {
      @case ('Emergency') {
        <span class="badge _danger"><app-icon name="flame" />{{ 'x.emergency' | translate }}</span>
      }
      @case ('Priority') {
        <span class="badge _info"><app-icon name="priority" />{{ 'x.urgent' | translate }}</span>
      }
      @default {
        <span class="muted">{{ 'x.regular' | translate }}</span>
      }
    }
  `,
})
export class LeadPriorityComponent {
  /**
   * The parent has to bind this, but may bind null or undefined, which the template's default case
   * shows as regular.
   */
  readonly priority = input.required<LeadModel['priority'] | null | undefined>();
}
