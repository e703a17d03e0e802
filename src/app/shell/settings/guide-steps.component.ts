import { Component, input, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { GuideStep } from './guides';

/**
 * Shows the steps of a guide as sketches. They are drawn in the page, so that they use its colours and text direction,
 * and work without network.
 */
@Component({
  selector: 'app-guide-steps',
  imports: [TranslatePipe],
  templateUrl: './guide-steps.component.html',
  styleUrl: './guide-steps.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class GuideStepsComponent {
  readonly steps = input.required<GuideStep[]>();

  /** Widths of the bars that represent the text of the rows. */
  protected readonly rows = [38, 30, 42, 34, 26];
  protected readonly apps = Array.from(
    { length: 12 },
    (_, app) => `translate(${31 + (app % 3) * 32} ${36 + Math.floor(app / 3) * 32})`,
  );
}
