import { Component, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ModalService } from '../../../core/modal/modal.service';
import { FilterKeysPipe } from '../../../core/ui/filter-keys.pipe';
import { IconComponent } from '../../../core/ui/icon.component';
import type { ListType } from '../../../signin/filters/filters.model';

/** Opens the filters of a list's screen, and says how many are set. */
@Component({
  selector: 'list-filter',
  imports: [FilterKeysPipe, IconComponent, TranslatePipe],
  template: `
    <button
      type="button"
      class="ibtn"
      [id]="name() + 'Filter'"
      [attr.aria-label]="'c.filters' | translate"
      (click)="open()"
    >
      <app-icon name="filter" />
      @if (filters() | filterKeys; as count) {
        <b class="count">{{ count }}</b>
      }
    </button>
  `,
})
export class ListFilterComponent {
  private readonly modal = inject(ModalService);

  /** The ids of its elements begin with it. */
  readonly name = input.required<string>();
  readonly page = input.required<ListType>();
  readonly filters = input.required<object>();

  protected open(): void {
    this.modal.show({
      component: 'listFilters',
      page: this.page(),
      filters: structuredClone(this.filters()),
    });
  }
}
