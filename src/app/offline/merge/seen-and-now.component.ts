import { Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { ClashText } from './shared-record';

/** Lists what has changed since the user saw it, in a notice that says so. */
@Component({
  selector: 'app-seen-and-now',
  imports: [TranslatePipe],
  template: `@for (change of changes(); track change.name) {
    @let isValue = change.mine || change.theirs;
    <br />{{ (change.name | translate) + (isValue ? ':' : '') }}
    @if (isValue) {
      {{ 'x.youSaw' | translate }} <bdi>{{ change.mine || '–' }}</bdi>, {{ 'x.now' | translate }}
      <b
        ><bdi>{{ change.theirs || '–' }}</bdi></b
      >
    }
  }`,
})
export class SeenAndNowComponent {
  /** A name may be the key of a text. */
  readonly changes = input.required<ClashText[]>();
}
