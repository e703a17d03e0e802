// Part of the app's interface, not used by its screens.

import {
  Component,
  computed,
  DestroyRef,
  inject,
  input,
  signal,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import type { WorkorderRow } from '../../../../server/workorders/records';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { FilterKeysPipe } from '../../core/ui/filter-keys.pipe';
import { IconComponent } from '../../core/ui/icon.component';
import { HiddenByFiltersComponent } from '../../formengine/controls/list/hidden-by-filters.component';
import { ItemDirective } from '../../formengine/controls/list/item.directive';
import { ListComponent } from '../../formengine/controls/list/list.component';
import { ListSearchComponent } from '../../formengine/controls/list/list-search.component';
import type { MapMarker } from '../../maps/map-marker';
import { MapComponent } from '../../maps/map/map.component';
import { ListWithMapComponent } from '../../maps/split/list-with-map.component';
import {
  withRangesInOrder,
  type WorkorderSelectFilters,
} from '../../company/filters/filters.model';
import { FiltersService } from '../../company/filters/filters.service';
import type { WorkorderModel } from '../../company/models/workorder.model';
import { UxService } from '../../company/ux.service';
import type { BookableLine } from '../schedule/appointment/items/booked-lines';
import type { WorkorderFilters } from '../workorder-filters';
import { WorkorderMapService, type WorkorderPin } from '../workorder-map/workorder-map.service';
import { WorkorderService } from '../workorder.service';
import { WorkorderFilterFieldsComponent } from './workorder-filter-fields.component';
import { FoundWorkorderComponent } from './found-workorder.component';
import { SearchFilters } from './search-filters';
import { SearchFailureComponent } from './search-failure.component';
import { WorkorderSummaryComponent } from './workorder-summary.component';

/**
 * Key under which this dialog's filters are read when it opens and written after each change.
 */
const FILTERS = 'workorderSelectFilters';

/** Finds a work order, and passes it to the opener with its `checked` lines. */
@Component({
  selector: 'select-workorder-modal',
  imports: [
    FilterKeysPipe,
    FoundWorkorderComponent,
    HiddenByFiltersComponent,
    IconComponent,
    ItemDirective,
    ListComponent,
    ListSearchComponent,
    ListWithMapComponent,
    MapComponent,
    SearchFailureComponent,
    TranslatePipe,
    WorkorderFilterFieldsComponent,
    WorkorderSummaryComponent,
  ],
  templateUrl: './select-workorder.dialog.html',
  styleUrl: './select-workorder.dialog.css',
  encapsulation: ViewEncapsulation.None,
})
export class SelectWorkorderModalComponent {
  private readonly alert = inject(AlertService);
  private readonly core = inject(CoreService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly saved = inject(FiltersService);
  private readonly translate = inject(TranslateService);
  private readonly workorders = inject(WorkorderService);
  protected readonly store = inject(WorkorderMapService);
  /**
   * Undefined as long as no list is rendered, hence the optional call when scrolling to a row.
   */
  private readonly list = viewChild(ListComponent);

  readonly onWorkorderSelected = input.required<(workorder: WorkorderModel) => void>();
  readonly close = input.required<() => void>();

  private readonly searchFilters = new SearchFilters();
  protected readonly filters = this.searchFilters.now;
  /** The filters while they are edited; undefined when the filter panel is closed. */
  protected readonly edited = signal<WorkorderFilters | undefined>(undefined);

  /** Id of the unfolded row, whose work order may still be loading. */
  protected readonly selectedId = signal<number | undefined>(undefined);
  /**
   * Emptied as soon as another row is chosen, so that the previous work order never shows up in
   * the new row while that one loads.
   */
  private readonly loaded = signal<WorkorderModel | undefined>(undefined);
  /** The work order of the unfolded row; undefined while a newer search doesn't list it. */
  protected readonly selectedWorkorder = computed(() => {
    // A search that doesn't list the row only hides its work order. The id and the loaded record
    // stay, so it reappears without a new fetch once a later search lists it again.
    const isListed = this.store.workorders().some(({ id }) => id === this.selectedId());
    return isListed ? this.loaded() : undefined;
  });
  /** Ids of the lines that the user has checked, including those of previously chosen work orders. */
  private readonly checked = new Set<number | undefined>();

  protected readonly searched = {
    list: { total: this.store.total },
    isOutdated: this.store.isOutdated,
    // The store learns the typed text at once, while the filters, their storage and the search
    // wait for the delayed callback. That callback may run after the dialog has closed, which
    // `change` guards against.
    searchAfterWhile: (search: string, pause?: number) => {
      this.store.sought.set(search);
      this.core.afterWhile(this, () => this.change((filters) => filters.setText(search)), pause);
    },
  };
  protected readonly idOf = ({ id }: WorkorderRow) => id;

  /**
   * The stored filters must be in place before the first search, or it would run with an empty
   * record.
   */
  constructor() {
    const { mapInModalIsActive } = inject(UxService);
    mapInModalIsActive.set(true);
    // The dialog doesn't provide the store or the map flag itself, so both can outlive it and have
    // to be reset here.
    this.destroyRef.onDestroy(() => {
      mapInModalIsActive.set(false);
      this.store.stop();
    });
    this.searchFilters.set(this.saved.getFilters(FILTERS));
    this.search();
  }

  protected search(): void {
    this.store.filter(this.filters());
  }

  /**
   * Keeps only the text for this search. With `{ statusIds: [3], search: 'oak' }` the store is
   * asked for `{ search: 'oak' }`, but the full record is still what gets saved for the next time.
   */
  protected searchUnfiltered(): void {
    this.change((filters) => filters.leaveOut());
  }

  /**
   * The way for all filter changes after the start: alter the filters, save them, search. Changing
   * the filters without it would leave the saved record or the results behind.
   */
  private change(change: (filters: SearchFilters) => void): void {
    // A delayed text change that arrives after closing would otherwise start a search again after
    // `stop`.
    if (this.destroyRef.destroyed) return;
    change(this.searchFilters);
    this.saved.storeFilters(this.searchFilters.toStore() as WorkorderSelectFilters, FILTERS);
    this.search();
  }

  /**
   * The draft starts as the very record in use, not as a copy. That works because the filter
   * fields replace the record instead of altering it. Closing the panel this way discards the
   * draft.
   */
  protected toggleFilter(): void {
    this.edited.update((edited) => (edited ? undefined : this.filters()));
  }

  /**
   * Needs an open panel, as `edited` is undefined otherwise. The draft holds the text from when
   * the panel was opened: if that was "oa" and the user has typed "oak" since, "oak" is kept.
   */
  protected applyFilters(): void {
    // the text may have changed since
    const applied = { ...withRangesInOrder(this.edited()!), search: this.filters().search };
    this.change((filters) => filters.set(applied));
    this.edited.set(undefined);
  }

  /** Unfolds a work order's row, or folds it if it was open. */
  protected async selectWorkorder(id: number): Promise<void> {
    const isSame = id === this.selectedId();
    // The id is set before the fetch, so that the answer can be compared with whatever is selected
    // by then.
    this.selectedId.set(isSame ? undefined : id);
    this.loaded.set(undefined);
    if (isSame) return;
    const place = this.store.rows().findIndex((row) => row.id === id);
    this.list()?.scrollToElement(place, 'start');
    const workorder = await this.workorders.fetch(id);
    // An answer is dropped in three cases: the dialog is closed, another row was chosen or this
    // one folded, or the work order is already there. The last happens when rows 1, 2 and 1 are
    // clicked quickly: two requests for 1 are under way, and the second answer must not replace
    // lines that the user may already be checking.
    if (this.destroyRef.destroyed || id !== this.selectedId() || this.loaded()) return;
    if (!workorder) {
      // Without this the row would count as unfolded, and the next click would fold it instead of
      // trying again.
      this.selectedId.set(undefined);
      return this.alert.error(this.translate.instant('w.workorderNotLoaded'));
    }
    const lines: BookableLine[] = workorder.estimate?.items ?? [];
    for (const line of lines) line.checked = this.checked.has(line._id);
    this.loaded.set(workorder);
  }

  /**
   * Clicking the pin of the unfolded row does nothing, whereas `selectWorkorder` would fold it. A
   * marker without an id gives NaN and is ignored too.
   */
  protected handleMarkerClick({ metaData }: MapMarker<Partial<WorkorderPin>>): void {
    const id = Number(metaData?.id);
    if (id && id !== this.selectedId()) void this.selectWorkorder(id);
  }

  /**
   * Remembers the choice by line id, outside the work order, so that it survives folding the row
   * and loading it again.
   */
  protected setChecked({ _id, checked }: BookableLine): void {
    if (checked) this.checked.add(_id);
    else this.checked.delete(_id);
  }

  /**
   * May only be called while a loaded work order is listed. The checked lines need no extra
   * argument, as the flags are on the lines of the record that is handed over.
   */
  protected setWorkorder(): void {
    this.onWorkorderSelected()(this.selectedWorkorder()!);
    this.close()();
  }
}
