/*
 * Hands what `filterKeys` makes of the filters to a `filter-button` as its count, and answers the
 * button's `tapped` by asking the modal service for the `listFilters` dialog.
 */
import { Component, inject, input } from '@angular/core';
import { ModalService } from '../../../core/modal/modal.service';
import { FilterKeysPipe } from '../../../core/ui/filter-keys.pipe';
import type { ListType } from '../../../company/filters/filters.model';
import { FilterButtonComponent } from './filter-button.component';

/** Opens the filters of a list's screen, and shows how many are set. */
@Component({
  selector: 'list-filter',
  imports: [FilterButtonComponent, FilterKeysPipe],
  template: `
    <!-- not there before its inputs: the second tap of a double tap that has led to the screen might hit it -->
    @if (filters(); as filters) {
      <filter-button
        [buttonId]="name() + 'Filter'"
        [count]="filters | filterKeys"
        (tapped)="open()"
      />
    }
  `,
})
export class ListFilterComponent {
  private readonly modal = inject(ModalService);

  /** Prefix of the elements' ids. */
  readonly name = input.required<string>();
  readonly page = input.required<ListType>();
  readonly filters = input.required<object>();

  protected open(): void {
    // The dialog gets a deep copy taken at the tap, so edits there don't reach the caller's
    // object. `structuredClone` throws on functions, so the filters must hold plain data.
    this.modal.show({
      component: 'listFilters',
      page: this.page(),
      filters: structuredClone(this.filters()),
    });
  }
}
