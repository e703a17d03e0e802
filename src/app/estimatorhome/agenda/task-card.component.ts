/*
 * Draws one agenda task as a card and reports taps to its parent, without changing the task. The
 * contact channel, address and description are computed from the task input. They are renewed when
 * the parent passes a new object, but not when a field of the same object is changed.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  input,
  output,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ClientTypeComponent } from '../../clients/client-card/client-type.component';
import { convertAddress } from '../../core/text';
import { IconComponent } from '../../core/ui/icon.component';
import { LeadPriorityComponent } from '../../leads/lead-priority.component';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import { placeOf } from '../../company/models/task.model';
import type { AgendaTask } from './agenda-tasks';

/** The ways in which a client may want to be contacted. */
const CHANNELS = [
  { icon: 'mail', label: 'c.email' },
  { icon: 'phone', label: 'x.phoneCall' },
  { icon: 'sms', label: 'SMS' },
];

/** Shows a task of the agenda. With `OnPush`, scrolling a long list checks only cards whose task has changed. */
@Component({
  selector: 'task-card',
  changeDetection: ChangeDetectionStrategy.OnPush,
  imports: [
    ClientTypeComponent,
    DateFormatPipe,
    IconComponent,
    LeadPriorityComponent,
    TranslatePipe,
  ],
  templateUrl: './task-card.component.html',
  styleUrl: './task-card.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class TaskCardComponent {
  readonly task = input.required<AgendaTask>();
  readonly isToday = input(false);
  readonly isBusy = input(false);
  readonly opened = output<void>();
  readonly menuAsked = output<void>();

  protected readonly channel = computed(() => {
    const { task_lead_id, lead_call } = this.task();
    // `lead_call` is an index: 1 gives the phone, and 0 or null the mail, as `Number(null)` is 0.
    // Undefined or a number above 2 gives no channel.
    return task_lead_id ? CHANNELS[Number(lead_call)] : undefined;
  });
  protected readonly place = computed(() => {
    const { address, city, state, zip } = placeOf(this.task());
    return convertAddress(address, city, state, zip);
  });
  /**
   * `Roof<br />Gutter` becomes `Roof Gutter`. Breaks at either end are trimmed away, and a missing
   * description becomes an empty text.
   */
  protected readonly description = computed(() =>
    (this.task().task_desc ?? '').replace(/<br ?\/?>/g, ' ').trim(),
  );
}
