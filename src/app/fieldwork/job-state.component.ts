import { Component, computed, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { JobState } from '../../../server/fieldwork/records';
import { shownState, stateName } from './job.model';

/** The colour of each state, and how much of the ring is filled, in percent. */
const LOOKS = {
  0: { colour: '_warning', part: 0 },
  1: { colour: '_info', part: 25 },
  2: { colour: '_ok', part: 65 },
  3: { colour: '', part: 100 },
} satisfies Record<JobState, { colour: string; part: number }>;

/** Shows how far a job is, as a ring and a text. */
@Component({
  selector: 'app-job-state',
  imports: [TranslatePipe],
  template: `<span class="state" [class]="look().colour" [style.--part.%]="look().part">{{
    name() | translate
  }}</span>`,
})
export class JobStateComponent {
  /** A `JobState`, as the server has sent it. */
  readonly state = input.required<number>();

  protected readonly look = computed(() => LOOKS[shownState(this.state())]);
  protected readonly name = computed(() => stateName(this.state()));
}
