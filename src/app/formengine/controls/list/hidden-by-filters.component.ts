import { Component, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { FilterKeysPipe } from '../../../core/ui/filter-keys.pipe';

/** Tells the user of an empty list that filters are set, and offers to search without them. */
@Component({
  selector: 'hidden-by-filters',
  imports: [FilterKeysPipe, TranslatePipe],
  template: `
    @if (filters() | filterKeys) {
      <span>{{ 'x.filtersMayHide' | translate }}</span>
      <button type="button" class="btn _secondary" (click)="dropped.emit()">
        {{ 'x.searchWithoutFilters' | translate }}
      </button>
    }
  `,
  styles: ':host { display: contents }',
})
export class HiddenByFiltersComponent {
  readonly filters = input.required<object>();
  readonly dropped = output();
}
