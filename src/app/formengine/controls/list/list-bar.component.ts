import { Component, computed, inject, input, model, Signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { NetworkService } from '../../../core/network.service';
import { IconComponent } from '../../../core/ui/icon.component';
import type { ListType } from '../../../company/filters/filters.model';
import { ListFilterComponent } from './list-filter.component';
import { ListSearchComponent, SearchedList } from './list-search.component';

/**
 * The bar above a list of records, with search and filters. Without network, the user switches there between cached and
 * queued records. Projected content comes first, only with a network.
 */
@Component({
  selector: 'list-bar',
  imports: [IconComponent, ListFilterComponent, ListSearchComponent, TranslatePipe],
  host: { class: 'sub' },
  template: `
    @if (online()) {
      <ng-content />
      <button
        type="button"
        class="ibtn"
        [id]="name() + 'Tags'"
        [attr.aria-label]="'c.tags' | translate"
        [attr.aria-pressed]="isShowTags()"
        (click)="isShowTags.set(!isShowTags())"
      >
        <app-icon name="tag" />
      </button>
      <list-search [name]="name()" [records]="records()" [search]="records().sought()" />
    } @else {
      <button
        type="button"
        class="btn _light"
        [id]="switchIds()[showsPending() ? 1 : 0]"
        (click)="showsPending.set(!showsPending())"
      >
        {{ (showsPending() ? label() : 'c.pending') | translate }}
      </button>
      <span class="end"></span>
    }
    <list-filter [name]="name()" [page]="page()" [filters]="filtersNow()" />
  `,
})
export class ListBarComponent {
  protected readonly online = inject(NetworkService).isOnline;

  /** Prefix of the elements' ids. */
  readonly name = input.required<string>();
  readonly page = input.required<ListType>();
  /** The list, with the text that it was last asked to search for: the user may come back before that search has begun. */
  readonly records = input.required<SearchedList & { readonly sought: Signal<string> }>();
  readonly filters = input.required<{ search?: string }>();
  /** Translation key of the list's name. */
  readonly label = input.required<string>();
  /** Ids of the button that is shown without network: when it opens the queued records, and when it leads back. */
  readonly switchIds = input.required<[pending: string, list: string]>();
  /** The dialog hands back the search text with the filters, so it must have what was typed last. */
  protected readonly filtersNow = computed(() => ({
    ...this.filters(),
    search: this.records().sought(),
  }));
  readonly isShowTags = model(false);
  readonly showsPending = model(false);
}
