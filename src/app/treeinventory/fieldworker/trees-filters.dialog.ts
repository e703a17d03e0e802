/*
 * Shows a fixed heading and text above two buttons, Clear and Apply, which both do no more than
 * call the `close` function handed in: no filter is read, kept or passed back.
 */
import { Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

/** A placeholder for the filters of a crew's trees. */
@Component({
  selector: 'app-trees-filters',
  imports: [TranslatePipe],
  template: `
    <h2 class="modal-head">{{ 'c.filters' | translate }}</h2>
    <p class="modal-scroll">Filters of the trees</p>
    <div class="modal-footer">
      <button type="button" id="clearBtn" class="btn _light" (click)="close()()">
        {{ 'c.clear' | translate }}
      </button>
      <button type="button" id="applyBtn" class="btn" (click)="close()()">
        {{ 'c.apply' | translate }}
      </button>
    </div>
  `,
})
export class TreesFiltersComponent {
  readonly close = input.required<() => void>();
}
