/*
 * Draws the filter fields for work orders and writes each change into the two-way `filters` model.
 * Which dropdowns and catalogue pickers appear is computed from `withBrands`, the company's data
 * and the user's access. Dropdowns and pickers report through `choose`, tags through `takeTags`,
 * and dates and prices directly to `patch`, where all changes end as a new merged record. The
 * fields read their values back from the same model, so no second copy has to be kept in step.
 */
import { Component, computed, inject, input, model } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { SelectServiceComponent } from '../../formengine/controls/catalogue/select-service.component';
import { DatePickerComponent } from '../../formengine/controls/date/date-picker.component';
import { SelectMoneyComponent } from '../../formengine/controls/money/select-money.component';
import { WSelectComponent } from '../../formengine/controls/select/wselect.component';
import { SelectorTagComponent } from '../../formengine/controls/tags/selector-tag.component';
import { TagsService } from '../../company/catalogue/tags.service';
import { ConfigService } from '../../company/config.service';
import type { TagModel } from '../../company/models/tag.model';
import { ALL_RECORDS, NOT_ASSIGNED } from '../../signin/user.model';
import { UserService } from '../../signin/user.service';
import { CREW_SPECIALISTS } from '../schedule/appointment/crew-specialists';
import type { WorkorderFilters } from '../workorder-filters';

/** The filters for finding a work order for a crew's day. Each change emits a new record. */
@Component({
  selector: 'workorder-filter-fields',
  imports: [
    DatePickerComponent,
    SelectMoneyComponent,
    SelectorTagComponent,
    SelectServiceComponent,
    TranslatePipe,
    WSelectComponent,
  ],
  template: `
    @let now = filters();
    @for (select of selects(); track select.field) {
      <wselect
        [label]="select.label | translate"
        [items]="select.items"
        [multiple]="true"
        [searchable]="true"
        [filtersClearBtn]="true"
        [set]="now[select.field]"
        (modelChange)="choose(select.field, $event)"
      />
    }
    @for (kind of catalogue(); track kind.type) {
      <select-service
        [type]="kind.type"
        [label]="kind.label | translate"
        [allowClear]="true"
        [selected]="now[kind.field]"
        (selectedChange)="choose(kind.field, $event)"
      />
    }
    <selector-tag
      [label]="'c.tags' | translate"
      [allowCreate]="false"
      [selected]="chosenTags()"
      (selectedChange)="takeTags($event)"
    />
    <date-picker
      [label]="'e.suggestedScheduleDateFrom' | translate"
      [isAllowEmptyDate]="true"
      [isClearable]="true"
      [date]="now.suggestDateFrom"
      (selectedDatesChange)="patch({ suggestDateFrom: $event[0] })"
    />
    <date-picker
      [label]="'e.suggestedScheduleDateTo' | translate"
      [isAllowEmptyDate]="true"
      [isClearable]="true"
      [date]="now.suggestDateTo"
      (selectedDatesChange)="patch({ suggestDateTo: $event[0] })"
    />
    <div class="wo-prices">
      <select-money
        [label]="'c.priceFrom' | translate"
        [value]="now.totalFrom"
        (valueChange)="patch({ totalFrom: $event ?? undefined })"
      />
      <select-money
        inputId="priceTo"
        [label]="'c.priceTo' | translate"
        [value]="now.totalTo"
        (valueChange)="patch({ totalTo: $event ?? undefined })"
      />
    </div>
  `,
  styles: `
    .wo-prices {
      display: grid;
      grid-template-columns: 1fr 1fr;
      gap: var(--s3);
    }
  `,
})
export class WorkorderFilterFieldsComponent {
  private readonly company = inject(ConfigService);
  private readonly tags = inject(TagsService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);

  /**
   * The record is replaced, never altered in place. Parents rely on this, as they may pass in the
   * very filters that are in use.
   */
  readonly filters = model.required<WorkorderFilters>();
  /** Whether there is a filter for brands, and a single one for services, products and bundles. */
  readonly withBrands = input(false);

  /**
   * Builds the dropdowns as data, and the last step drops those without items. An empty list is
   * therefore how a rule below hides a field. The status with id 0 isn't offered, also when its id
   * is the text "0".
   */
  protected readonly selects = computed(() => {
    // An entry that looks like a user, so that work orders without an estimator can be picked from
    // the same dropdown.
    const nobody = { id: NOT_ASSIGNED, name: this.translate.instant('c.notAssigned') as string };
    // The dropdown needs at least two brands: with a single one, or without `withBrands`, its
    // items end up empty and it disappears.
    const brands = this.withBrands() ? this.company.notDeletedBrands() : [];
    // Users with any other access level get no estimator dropdown at all, not even the entry for
    // unassigned work orders.
    const mayChooseEstimators = this.users.currentUserCRMAccessPermission === ALL_RECORDS;
    return [
      {
        field: 'statusIds' as const,
        label: 'c.status',
        items: this.company.workorderStatuses().filter(({ id }) => Number(id) !== 0),
      },
      {
        field: 'estimatorsId' as const,
        label: 'c.estimators',
        items: mayChooseEstimators ? [nobody, ...this.users.estimators()] : [],
      },
      { field: 'crewsId' as const, label: 'c.specialists', items: CREW_SPECIALISTS },
      { field: 'brandsIds' as const, label: 'c.brands', items: brands.length > 1 ? brands : [] },
    ].filter(({ items }) => items.length);
  });
  /**
   * With brands, one picker covers the whole catalogue and puts its choice into `servicesId`.
   * Otherwise there are three pickers, each with a field of its own.
   */
  protected readonly catalogue = computed(() =>
    this.withBrands()
      ? [{ type: 'all' as const, field: 'servicesId' as const, label: 'c.servicesProductsBundles' }]
      : [
          { type: 'services' as const, field: 'servicesId' as const, label: 'c.services' },
          { type: 'products' as const, field: 'productsId' as const, label: 'c.products' },
          { type: 'bundles' as const, field: 'bundlesId' as const, label: 'c.bundles' },
        ],
  );
  /**
   * The filters hold only tag ids, while the tag control needs the tags themselves, so they are
   * looked up here. A missing `tagsId` counts as no tags.
   */
  protected readonly chosenTags = computed(() => this.tags.getTags(this.filters().tagsId ?? []));

  /**
   * Merges at the top level, and a key given as undefined still overwrites. Clearing the lower
   * price of `{ totalFrom: 100, totalTo: 500 }` passes `{ totalFrom: undefined }`, which removes
   * the 100 and keeps the 500.
   */
  protected patch(changes: WorkorderFilters): void {
    this.filters.update((filters) => ({ ...filters, ...changes }));
  }

  /**
   * A cleared control may emit null or undefined, which becomes an empty list. The ids are
   * `unknown` because different controls report here, so the compiler doesn't check that they fit
   * the field.
   */
  protected choose(field: keyof WorkorderFilters, ids: unknown): void {
    this.patch({ [field]: ids ?? [] });
  }

  /**
   * The emitted tags are the whole new choice, so their ids replace the old ones instead of being
   * added. Removing the last tag stores an empty list.
   */
  protected takeTags(tags: TagModel[]): void {
    this.patch({ tagsId: tags.map(({ id }) => id) });
  }
}
