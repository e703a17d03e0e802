/*
 * Lets the user edit a list's filters in `record`, a working copy that is handed to
 * `FiltersService` only on submit. The form edits the fields of `FilterFields`; `take` merges its
 * values into `record` and writes the result back, so that values derived from others show in the
 * controls. Tags and estimators bypass the form and patch `record` directly. `submit` therefore
 * takes the form's values first, and builds the filters from `record` after that.
 */
import {
  Component,
  computed,
  inject,
  Injector,
  input,
  linkedSignal,
  untracked,
  ViewEncapsulation,
} from '@angular/core';
import { FormGroup } from '@angular/forms';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { ClientService } from '../../clients/client.service';
import { deepClone, deepEqual } from '../../core/records';
import { IconComponent } from '../../core/ui/icon.component';
import { TagsService } from '../../company/catalogue/tags.service';
import { ConfigService } from '../../company/config.service';
import {
  type ListFilters,
  type ListType,
  withRangesInOrder,
} from '../../company/filters/filters.model';
import { FiltersService } from '../../company/filters/filters.service';
import type { PersonModel } from '../../company/models/person.model';
import type { TagModel } from '../../company/models/tag.model';
import { ALL_RECORDS } from '../../signin/user.model';
import { UserService } from '../../signin/user.service';
import { SelectServiceComponent } from '../controls/catalogue/select-service.component';
import { DatePickerComponent } from '../controls/date/date-picker.component';
import type { NotAssigned } from '../controls/estimator/estimator-entries';
import { SelectMoneyComponent } from '../controls/money/select-money.component';
import { DialogFieldComponent } from '../controls/select/dialog-field.component';
import { SelectorTagComponent } from '../controls/tags/selector-tag.component';
import { FormComponentSlotDirective } from '../wform/form-component-slot.directive';
import { WFormComponent } from '../wform/wform.component';
import type { WFormValues } from '../wform/wform.model';
import { cleared, fieldsOf, forPage } from './filter-fields';
import { filtersForm } from './filters-form';
import { TaxTitleService } from './tax-title.service';
import { getTaxesTitles } from './tax-titles';
import { keepInput } from '../kept-input.effect';

/** Edits the filters of a list, on a copy until the user applies them. */
@Component({
  selector: 'list-filters-modal',
  imports: [
    DatePickerComponent,
    DialogFieldComponent,
    FormComponentSlotDirective,
    IconComponent,
    SelectMoneyComponent,
    SelectorTagComponent,
    SelectServiceComponent,
    TranslatePipe,
    WFormComponent,
  ],
  templateUrl: './list-filters.dialog.html',
  styleUrl: './list-filters.dialog.css',
  encapsulation: ViewEncapsulation.None,
})
export class ListFiltersModalComponent {
  private readonly company = inject(ConfigService);
  /**
   * `ClientService` is requested through the injector when the page is "client", so the dialog
   * doesn't ask for it on other lists.
   */
  private readonly injector = inject(Injector);
  private readonly saved = inject(FiltersService);
  private readonly tags = inject(TagsService);
  private readonly taxes = inject(TaxTitleService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);

  readonly page = input.required<ListType>();
  readonly filters = input.required<ListFilters>();
  /**
   * Whether the opener searches by itself, so that the dialog doesn't reload the list; the list of leads is always
   * reloaded.
   */
  readonly skipSearch = input(false);
  /** Whether the dialog was opened on the map of work orders, which has its own filters. */
  readonly map = input(false);
  readonly onChange = input<() => void>();
  /** Called when the dialog closes, and once more with `true` after the filters were applied. */
  readonly onClose = input<(isApplied?: boolean) => void>();
  readonly apply = input<(filters: ListFilters) => void>();
  readonly close = input.required<() => void>();

  /**
   * Starts again from the inputs when `filters` or `page` changes, which drops the edits. The
   * taxes are read untracked, as their arrival would otherwise do the same.
   */
  protected readonly record = linkedSignal<ListFilters>(() => {
    const filters = forPage(deepClone(this.filters()), this.page());
    // "HST (13.000%)" is the company's "HST (13%)"
    const spelt = (titles?: string[]) =>
      untracked(() => getTaxesTitles(this.taxes.taxesOf(titles)));
    // The order matters: `fieldsOf` replaces missing values by unset ones, such as a missing
    // `priority` by an empty text, and the respelt tax titles then replace those it copied.
    return {
      ...filters,
      ...fieldsOf(filters),
      clientsTaxes: spelt(filters.clientsTaxes),
      leadsTaxes: spelt(filters.leadsTaxes),
    };
  });
  /**
   * Holds no, one or two days, as a missing end is left out. Each patch creates a new record, so
   * the comparison by content keeps the same array while the days are unchanged.
   */
  protected readonly days = computed(
    () => [this.record().dateFrom, this.record().dateTo].flatMap((day) => day || []),
    { equal: deepEqual },
  );
  protected readonly chosenTags = computed(() => this.tags.getTags(this.record().tagsId ?? []));

  private readonly mayChooseEstimators = computed(
    () => this.page() === 'lead' || this.users.currentUserCRMAccessPermission === ALL_RECORDS,
  );
  private readonly onlyOverpaid = computed(
    () => this.page() === 'invoice' && !!this.record().isOverpaid,
  );

  protected readonly form = new FormGroup({});
  /**
   * The record is read untracked, since otherwise each edit would build a new form and replace the
   * entries that keep open menus and typed text.
   */
  protected readonly config = computed(() => {
    const { company } = this;
    const page = this.page();
    const values = fieldsOf(untracked(this.record));
    return filtersForm({
      page,
      values,
      text: (key) => this.translate.instant(key),
      online: company.online,
      offersEstimators: () => company.online() && this.mayChooseEstimators(),
      taxes: () =>
        this.taxes.titlesWith(page === 'client' ? values.clientsTaxes : values.leadsTaxes),
      clientTypes:
        page === 'client' ? untracked(() => this.injector.get(ClientService)).filterTypes : [],
      priorities: company.leadPriorities,
      brands: company.notDeletedBrands,
      // The name is put together from the page: "invoice" reads `invoiceStatuses`. Clients have no
      // statuses, so their page must not get that far.
      statuses: () => (page === 'client' ? [] : company[`${page}Statuses`]()),
      disabledStatuses: () => (this.onlyOverpaid() ? this.invoiceStatusIds(false) : []),
      clear: () => this.clear(),
    });
  });

  constructor() {
    // The form's values come last because they can be newer than the record, which gets them in
    // `take`.
    keepInput({ values: () => ({ ...this.record(), ...this.form.getRawValue() }) });
  }

  protected patch(changes: ListFilters): void {
    this.record.update((record) => ({ ...record, ...changes }));
  }

  /**
   * The first patch must come before the check, because `onlyOverpaid` reads the record. If
   * invoice statuses 1 to 3 exist and only 3 is overpaid, ticking the box sets `status_ids` to
   * [3], while 1 and 2 are disabled. A cleared select arrives as null and is stored as its unset
   * value.
   */
  protected take(values: WFormValues): void {
    this.patch(fieldsOf(values));
    if (this.onlyOverpaid()) this.patch({ status_ids: this.invoiceStatusIds(true) });
    this.form.patchValue(fieldsOf(this.record()));
  }

  protected takeTags(tags: TagModel[]): void {
    this.patch({ tagsId: tags.map(({ id }) => id) });
  }

  protected chooseEstimators(field: DialogFieldComponent): void {
    field.open({
      component: 'changeEstimator',
      class: '_popup',
      title: '',
      type: null,
      multiple: true,
      useAssignToMe: false,
      useNotAssigned: this.page() === 'lead',
      showInactiveUsersToggle: true,
      estimatorId: this.record().estimatorsId ?? [],
      // An entry without an `_id` is stored as null, so a person with id 7 chosen together with
      // such an entry gives [7, null].
      onEstimatorChange: (chosen: (PersonModel | NotAssigned)[]) =>
        this.patch({ estimatorsId: chosen.map(({ _id }) => _id ?? null) }),
    });
  }

  protected submit(values: WFormValues): void {
    this.take(values);
    // Without this, estimators already in the filters would be applied although the user has no
    // control to remove them. Offline they stay as they were.
    if (this.company.online() && !this.mayChooseEstimators()) this.patch({ estimatorsId: [] });
    // An unknown tag id yields undefined here; the empty list in its place adds no name.
    const tagNames = this.chosenTags().flatMap((tag) => tag?.name ?? []);
    const filters = this.taxes.transformFiltersTaxStringToObject({
      ...withRangesInOrder(this.record()),
      tagNames,
    });

    const list = this.page();
    const isOfMap = list === 'workorder' && this.map();
    // The map's filters go under a key of their own, so they don't replace those of the work order
    // list.
    this.saved.apply(
      { list, filters, reloads: list === 'lead' || !this.skipSearch() },
      isOfMap ? 'workorderListMapFilters' : list,
    );
    this.onChange()?.();
    // `onChange` runs before the dialog is told to close, `onClose` and `apply` after it. `apply`
    // gets the transformed filters, not the record.
    this.close()();
    this.onClose()?.(true);
    this.apply()?.(filters);
  }

  /**
   * Changes just the copy, so leaving the dialog afterwards keeps the old filters. The form has to
   * be patched too, or the next `take` would bring its old values back.
   */
  private clear(): void {
    this.record.update(cleared);
    this.form.patchValue(fieldsOf(this.record()));
  }

  /**
   * `take` chooses the one group and the form disables the other, so both have to be split by the
   * same test.
   */
  private invoiceStatusIds(areOverpaid: boolean): number[] {
    const statuses = this.company.invoiceStatuses();
    return statuses.filter(({ overpaid }) => overpaid === areOverpaid).map(({ id }) => id);
  }
}
