/*
 * Lets the user edit a copy of the filters and hands it to the opener's `apply` callback on
 * submitting. Clearing only empties the copy, so it too takes effect only once applied, and
 * closing without applying leaves the opener's filters as they were.
 */
import { Component, input, linkedSignal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { deepClone } from '../../core/records';
import { withRangesInOrder } from '../../company/filters/filters.model';
import type { WorkorderFilters } from '../workorder-filters';
import { WorkorderFilterFieldsComponent } from './workorder-filter-fields.component';
import { keepInput } from '../../formengine/kept-input.effect';

/** Edits the filters for choosing a work order, on a copy until the user applies them. */
@Component({
  selector: 'app-workorder-select-filters',
  imports: [TranslatePipe, WorkorderFilterFieldsComponent],
  template: `
    <h2 class="modal-head">{{ 'c.filters' | translate }}</h2>
    <div class="modal-scroll">
      <workorder-filter-fields [(filters)]="filters" />
    </div>
    <div class="modal-footer">
      <button type="button" class="btn _light" (click)="filters.set({})">
        {{ 'c.clear' | translate }}
      </button>
      <button type="button" class="btn" (click)="submit()">{{ 'c.apply' | translate }}</button>
    </div>
  `,
})
export class WorkorderSelectFiltersComponent {
  readonly filtersIO = input.required<WorkorderFilters>();
  readonly apply = input.required<(filters: WorkorderFilters) => void>();
  readonly close = input.required<() => void>();

  /**
   * Can be written like a plain signal, but starts over from a new copy if the opener passes other
   * filters. The clone keeps nested lists from being shared with the opener.
   */
  protected readonly filters = linkedSignal(() => deepClone(this.filtersIO()));

  constructor() {
    keepInput({ values: () => ({ ...this.filters() }) });
  }

  /**
   * The ranges are put in order only now, so the fields don't change while the user is still
   * filling them in.
   */
  protected submit(): void {
    this.apply()(withRangesInOrder(this.filters()));
    this.close()();
  }
}
