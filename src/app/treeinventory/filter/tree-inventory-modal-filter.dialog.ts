/*
 * Offers three selects over a working copy of the current filters and hands the result back
 * through `onSubmit`. `ngOnInit` copies the filters and describes the form, the form works on that
 * copy, and `accept` turns it into a complete `TreeFilters`. Until then the caller's filters stay
 * in force, also after `clear`.
 */
import { Component, inject, input, OnInit, ViewEncapsulation } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import type { TreeInventoryData } from '../../../../server/treeinventory/records';
import { FormComponent } from '../../formengine/form.component';
import type { PreparedForm, Submission } from '../../formengine/form.model';
import { WFormService } from '../../formengine/wform.service';
import { settings } from '../../formengine/reactive';
import { noFilters, PRIORITIES, speciesName, TreeFilters } from '../trees';

/** Filters the trees of a project by priority, species and work. The others are shown faded. */
@Component({
  selector: 'tree-filter',
  imports: [FormComponent, TranslatePipe],
  template: `
    <h2 class="modal-head">{{ 'c.filters' | translate }}</h2>
    <wnform [config]="config" [submition]="values" (wSubmit)="accept()" />
    <div class="modal-footer">
      <button type="button" id="clearBtn" class="btn _light" (click)="clear()">
        {{ 'c.clear' | translate }}
      </button>
      <button type="button" id="applyBtn" class="btn" (click)="accept()">
        {{ 'c.apply' | translate }}
      </button>
    </div>
  `,
  styleUrl: '../../formengine/record-form.css',
  encapsulation: ViewEncapsulation.None,
})
export class TreeInventoryModalFilterComponent implements OnInit {
  private readonly forms = inject(WFormService);
  private readonly translate = inject(TranslateService);

  readonly treesData = input.required<TreeInventoryData>();
  readonly filters = input.required<TreeFilters>();
  readonly onSubmit = input.required<(filters: TreeFilters) => void>();
  readonly close = input.required<() => void>();

  protected values!: Submission;
  protected config!: PreparedForm;

  /**
   * Runs here and not in the constructor, as required inputs can't be read before they are bound.
   * The copy is shallow: replacing a field in `values` leaves the caller's object alone, but the
   * arrays in it are shared.
   */
  ngOnInit(): void {
    this.values = { ...this.filters() };
    const { trees, work_types } = this.treesData();
    // Returns a function, so the translation is looked up when the label is asked for, not when
    // the form is described.
    const text = (key: string) => () => this.translate.instant(key);
    // `key` must be a field of `TreeFilters`, since `accept` reads the choices back under these
    // names.
    const choice = (key: keyof TreeFilters, label: string, fixed: Record<string, unknown>) => ({
      name: 'Select',
      key,
      fields: settings(fixed, { Label: text(label), Placeholder: text('c.notSelected') }),
    });
    const several = { searchable: true, multiple: true };
    this.config = this.forms.getForm('ti_filter', {
      record: null,
      class: 'record-form',
      components: [
        {
          class: 'modal-scroll',
          components: [
            choice('priority', 'c.priority', {
              items: [{ id: '', name: 'Not selected' }, ...PRIORITIES],
            }),
            choice('workTypes', 's.workType', {
              items: work_types,
              value: 'ip_id',
              name: 'ip_name',
              ...several,
            }),
            choice('treeSpecies', 's.treeSpecies', {
              items: trees.map((one) => ({ id: one.trees_id, name: speciesName(one) })),
              ...several,
            }),
          ],
        },
      ],
    });
  }

  protected clear(): void {
    // Writes into the object that the form already has instead of replacing it. The dialog stays
    // open, and the cleared filters count only once `accept` runs.
    Object.assign(this.values, noFilters);
  }

  protected accept(): void {
    const { priority, treeSpecies, workTypes } = this.values as unknown as Partial<TreeFilters>;
    this.close()();
    // Fills the gaps, so the caller gets all three fields. With no priority, no species and work
    // type 3, it gets `''`, `[]` and `[3]`.
    this.onSubmit()({
      priority: priority || '',
      treeSpecies: treeSpecies ?? [],
      workTypes: workTypes ?? [],
    });
  }
}
