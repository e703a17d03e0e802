/*
 * Edits a draft of the lead map's filters and hands it over when the user applies it. The draft is
 * a deep clone of the input, and each control writes to it through `patch`, from which the
 * computed lists and days follow. Applying stores the draft, passes it to the caller and closes
 * the dialog, so closing it in any other way leaves the caller's filters as they were.
 */
import { Component, computed, inject, input, linkedSignal, ViewEncapsulation } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { DateTz } from '../../core/dates';
import { deepClone, deepEqual } from '../../core/records';
import { SelectServiceComponent } from '../../formengine/controls/catalogue/select-service.component';
import type { Day } from '../../core/calendar';
import { DatePickerComponent } from '../../formengine/controls/date/date-picker.component';
import type { NotAssigned } from '../../formengine/controls/estimator/estimator-entries';
import { WInputComponent } from '../../formengine/controls/input/winput.component';
import { DialogFieldComponent } from '../../formengine/controls/select/dialog-field.component';
import { WSelectComponent } from '../../formengine/controls/select/wselect.component';
import { SelectorTagComponent } from '../../formengine/controls/tags/selector-tag.component';
import { TagsService } from '../../company/catalogue/tags.service';
import { ConfigService } from '../../company/config.service';
import { defaultLeadFilters, type LeadMapFilters } from '../../company/filters/filters.model';
import { FiltersService } from '../../company/filters/filters.service';
import { priorityNames } from '../../company/models/lead.model';
import type { PersonModel } from '../../company/models/person.model';
import type { TagModel } from '../../company/models/tag.model';
import { CUSTOM_DATE, DATE_OPTIONS, taskDays } from './lead-map-filters';
import { keepInput } from '../../formengine/kept-input.effect';

/** The filters of the lead map. They take effect only when the user applies them. */
@Component({
  selector: 'lead-map-filters',
  imports: [
    DatePickerComponent,
    DialogFieldComponent,
    SelectorTagComponent,
    SelectServiceComponent,
    TranslatePipe,
    WInputComponent,
    WSelectComponent,
  ],
  templateUrl: './lead-map-filters.dialog.html',
  styleUrl: './lead-map-filters.dialog.css',
  encapsulation: ViewEncapsulation.None,
})
export class LeadMapFiltersComponent {
  private readonly saved = inject(FiltersService);
  private readonly tags = inject(TagsService);
  private readonly translate = inject(TranslateService);
  protected readonly company = inject(ConfigService);

  readonly filters = input.required<LeadMapFilters>();
  readonly submit = input.required<(filters: LeadMapFilters) => void>();
  readonly close = input.required<() => void>();

  /**
   * The clone keeps edits out of the caller's object. A new value of the input replaces the draft,
   * along with edits not yet applied.
   */
  protected readonly record = linkedSignal(() => deepClone(this.filters()));
  /**
   * Every patch makes a new record, but `deepEqual` keeps the old array while the days are the
   * same, so readers are not notified when, say, a tag changes. A day that is not set is left out.
   */
  protected readonly leadDays = computed(
    () => [this.record().leads.dateFrom, this.record().leads.dateTo].filter(Boolean),
    { equal: deepEqual },
  );
  protected readonly chosenTags = computed(() => this.tags.getTags(this.record().leads.tagsId));

  protected readonly customDate = CUSTOM_DATE;
  protected readonly kinds = [
    { name: 'leads', label: 'c.leads' },
    { name: 'tasks', label: 'cl.tasks' },
    { name: 'users', label: 'c.users' },
  ] as const;
  protected readonly dateOptions = computed(() =>
    DATE_OPTIONS.map(({ id, label }) => ({ id, name: this.text(label) })),
  );
  protected readonly priorities = computed(() =>
    this.company.leadPriorities().map((id) => ({ id, name: this.text(priorityNames[id]) })),
  );
  /** The statuses to filter by, with a remark on those whose leads the server keeps off the map. */
  protected readonly statuses = computed(() => {
    // Statuses outside this list stay selectable and merely get the remark after their name.
    const open = this.company.getDefaultLeadsStatuses();
    const note = ` (${this.text('cl.notUsedOnLeadMap')})`;
    return this.company
      .leadStatuses()
      .map(({ id, name }) => ({ id, name: open.includes(id) ? name : name + note }));
  });

  /**
   * Builds a new record and a new part, as the signal's readers are notified only of a new object.
   * The merge is one level deep: a list in `changes` replaces the old list as a whole, and fields
   * not named there remain.
   */
  protected patch<Part extends 'tabs' | 'leads' | 'tasks'>(
    part: Part,
    changes: Partial<LeadMapFilters[Part]>,
  ): void {
    this.record.update((record) => ({ ...record, [part]: { ...record[part], ...changes } }));
  }

  constructor() {
    keepInput({ values: () => ({ ...this.record() }) });
  }

  protected showKind(kind: keyof LeadMapFilters['tabs'], isShown: boolean): void {
    this.patch('tabs', { [kind]: isShown });
  }

  protected takeTags(tags: TagModel[]): void {
    this.patch('leads', { tagsId: tags.map(({ id }) => id) });
  }

  /** Sets the days to filter tasks by. A custom range starts as the days that applied before. */
  protected takeDateOption(dateOption: number): void {
    const today = DateTz.getDateInTz(this.company.timezone());
    // `taskDays` runs before the patch, so it still sees the previous option. On 2026-03-02, going
    // from "last 7 days" to a custom range fills in 2026-02-24 to 2026-03-02. Patching the option
    // first would lose these days.
    this.patch('tasks', { dateOption, date: taskDays(this.record().tasks, today) });
  }

  /**
   * Picking a first day sets the last one to the same day, so the range can't end before it
   * starts. Clearing it empties the range.
   */
  protected takeFirstDay(day: Day): void {
    this.patch('tasks', { date: day ? [day, day] : [] });
  }

  /**
   * Keeps the first day and replaces the last. Clearing the last day clears both, as a range with
   * one end would not filter.
   */
  protected takeLastDay(day: Day): void {
    const [first] = this.record().tasks.date;
    this.patch('tasks', { date: day ? [first, day] : [] });
  }

  /**
   * Serves both kinds of filter with one selector. Only leads offer the entry for "not assigned",
   * since only their filter can hold `null`.
   */
  protected chooseUsers(field: DialogFieldComponent, part: 'leads' | 'tasks'): void {
    const { leads, tasks } = this.record();
    field.open({
      component: 'changeEstimator',
      class: '_popup',
      title: this.text('c.assignedTo'),
      type: null,
      multiple: true,
      useAssignToMe: false,
      useNotAssigned: part === 'leads',
      showInactiveUsersToggle: true,
      estimatorId: part === 'leads' ? leads.estimatorsId : tasks.estimator,
      onEstimatorChange: (chosen: (PersonModel | NotAssigned)[]) => {
        // An entry without an `_id` becomes `null`, the value that the lead filter compares with
        // pins that have no estimator. For tasks such entries are removed.
        const ids = chosen.map(({ _id }) => _id ?? null);
        if (part === 'leads') this.patch('leads', { estimatorsId: ids });
        else this.patch('tasks', { estimator: ids.filter((id) => id !== null) });
      },
    });
  }

  /** Clears the filters, except for the search text, which belongs to the map. */
  protected clear(): void {
    this.record.update(({ search }) => ({ ...defaultLeadFilters(), search }));
  }

  protected apply(): void {
    // The same object is stored and submitted, so what is kept under `leadMap` agrees with what
    // the map shows. In `submit()(filters)` the first call reads the input and the second calls
    // the function in it.
    const filters = this.record();
    this.saved.storeFilters(filters, 'leadMap');
    this.submit()(filters);
    this.close()();
  }

  private text(key: string): string {
    return this.translate.instant(key);
  }
}
