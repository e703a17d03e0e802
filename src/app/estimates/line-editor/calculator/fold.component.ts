/*
 * Draws a card whose header shows a title and an amount and opens or closes the content on a tap.
 * Angular creates projected content even when its slot isn't rendered, so parents read `isOpen`
 * through a template reference and wrap their content in a condition.
 */
import { Component, input, model } from '@angular/core';
import { IconComponent } from '../../../core/ui/icon.component';
import { MoneyPipe } from '../../../company/format/money.pipe';

/** A part of the calculator that unfolds, with its cost. The parent leaves out its content while it is closed. */
@Component({
  selector: 'line-fold',
  imports: [IconComponent, MoneyPipe],
  template: `<section class="card">
    <button
      type="button"
      class="row fold"
      [attr.aria-expanded]="isOpen()"
      (click)="isOpen.set(!isOpen())"
    >
      <span class="strong">
        {{ title() }}
        @if (count() !== undefined) {
          <span class="muted">({{ count() }})</span>
        }
      </span>
      <b class="num end"
        ><bdi dir="ltr">{{ amount() | money }}</bdi></b
      >
      <app-icon [name]="isOpen() ? 'chevron-up' : 'chevron-down'" />
    </button>
    @if (isOpen()) {
      <div class="card-in"><ng-content /></div>
    }
  </section>`,
})
export class FoldComponent {
  readonly title = input.required<string>();
  /**
   * Left undefined, no number is shown; 0 appears as (0).
   */
  readonly count = input<number>();
  readonly amount = input<number>();
  /**
   * Closed unless the parent sets it, as the costs do.
   */
  readonly isOpen = model(false);
}
