import { Component, computed, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

const LOOKS = [
  { word: 'f.scheduled', state: '_warning', part: 0 },
  { word: 'f.onMyWay', state: '_info', part: 25 },
  { word: 'f.inProgress', state: '_ok', part: 65 },
  { word: 'f.finished', state: '', part: 100 },
];

const lookOf = (state: number) => LOOKS[state] ?? LOOKS[3];

/** The translation key of a job's state. */
export const stateName = (state: number) => lookOf(state).word;

/** Shows how far a job is, as a ring and a text. */
@Component({
  selector: 'app-job-state',
  imports: [TranslatePipe],
  template: `<span class="state" [class]="look().state" [style.--part.%]="look().part">{{
    look().word | translate
  }}</span>`,
})
export class JobStateComponent {
  /** The job's state, from 0 (scheduled) to 3 (finished). */
  readonly state = input.required<number>();

  protected readonly look = computed(() => lookOf(this.state()));
}
