import { Component, input, model } from '@angular/core';
import { IconComponent } from '../../../core/ui/icon.component';
import { MoneyPipe } from '../../../signin/format/money.pipe';

/** A part of the calculator, with what it adds to the cost. Its content is for its owner to leave out while it is closed. */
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
  readonly count = input<number>();
  readonly amount = input<number>();
  readonly isOpen = model(false);
}
