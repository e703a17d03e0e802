import { Component, computed, input } from '@angular/core';
import type { Choosing, SelectItem } from './select-items';

/** A row in a select's popup: a check box and projected content. A tap chooses the item. */
@Component({
  selector: 'select-row',
  host: {
    class: 'check select-row',
    '[class._active]': 'isChosen()',
    '[class._disabled]': 'isDisabled()',
    '(click)': 'select().item_onclick(item())',
  },
  // the check box is decorative: the surrounding line tells screen readers what is chosen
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
