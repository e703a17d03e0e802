import { Component, computed, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { stateName } from './job.model';

const LOOKS = [
  { state: '_warning', part: 0 },
  { state: '_info', part: 25 },
  { state: '_ok', part: 65 },
  { state: '', part: 100 },
];

/** Shows how far a job is, as a ring and a text. */
@Component({
  selector: 'app-job-state',
  imports: [TranslatePipe],
  template: `<span class="state" [class]="look().state" [style.--part.%]="look().part">{{
    name() | translate
  }}</span>`,
})
export class JobStateComponent {
  /** The job's state, from 0 (scheduled) to 3 (finished). */
  readonly state = input.required<number>();

  protected readonly look = computed(() => LOOKS[this.state()] ?? LOOKS[3]);
  protected readonly name = computed(() => stateName(this.state()));
}
