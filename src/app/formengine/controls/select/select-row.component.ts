import { Component, computed, input } from '@angular/core';
import type { Choosing, SelectItem } from './select-items';

/** A row of a select's popup: its box, what is put into it, and the tap that chooses it. */
@Component({
  selector: 'select-row',
  host: {
    class: 'check select-row',
    '[class._active]': 'isChosen()',
    '[class._disabled]': 'isDisabled()',
    '(click)': 'select().item_onclick(item())',
  },
  // the box is only a picture: the line around the row tells a screen reader what is chosen
  template: `<input
      inert
      aria-hidden="true"
      [type]="select().multiple() ? 'checkbox' : 'radio'"
      [checked]="isChosen()"
      [disabled]="isDisabled()"
    /><ng-content />`,
})
export class SelectRowComponent {
  readonly select = input.required<Choosing>();
  readonly item = input.required<SelectItem>();

  protected readonly isChosen = computed(() => this.select().isChosen(this.item()));
  protected readonly isDisabled = computed(() => this.select().isDisabled(this.item()));
}
