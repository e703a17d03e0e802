import { Component, computed, Directive, effect, untracked } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { deepEqual } from '../../core/records';
import type { TagModel } from '../../company/models/tag.model';
import { GivenItems, idsOf } from '../controls/catalogue/catalogue-choice';
import { SelectServiceComponent } from '../controls/catalogue/select-service.component';
import { SelectorTagComponent } from '../controls/tags/selector-tag.component';
import { PickerKind } from './picker-kind';

/**
 * Base of the kinds whose value is a list. The setting `selected` is written into the submission whenever it changes.
 */
@Directive()
abstract class ListKind extends PickerKind {
  constructor() {
    super();
    const given = computed(() => this.given(), { equal: deepEqual });
    let isStart = true;
    effect(() => {
      const list = given();
      // a field that is drawn again finds the user's choice there
      untracked(() => list && !(isStart && this.isFilled()) && this.write(list));
      isStart = false;
    });
  }

  protected abstract given(): unknown[] | undefined;
}

@Component({
  selector: 'form-tags',
  imports: [SelectorTagComponent, TranslatePipe],
  template: `<selector-tag
    #control
    [id]="'formSelectTags_' + key()"
    [label]="'c.tags' | translate"
    [selected]="stored()"
    [requiredIcon]="isRequired()"
    [disabled]="isDisabled()"
    [fault]="fault()"
    (selectedChange)="write($event)"
  />`,
})
export class TagsField extends ListKind {
  protected given() {
    return this.setting<TagModel[]>('selected')?.slice();
  }
}

const CATALOGUE_KINDS = {
  LeadServices: 'services',
  LeadProducts: 'products',
  LeadBundles: 'bundles',
} as const;

/** Picks services, products or bundles, depending on the name of the kind. The value is a list of ids. */
@Component({
  selector: 'form-lead-items',
  imports: [SelectServiceComponent, TranslatePipe],
  template: `<select-service
    #control
    [id]="'formSelect' + component().name + '_' + key()"
    [type]="type()"
    [label]="'c.' + type() | translate"
    [selected]="stored()"
    [requiredIcon]="isRequired()"
    [disabled]="isDisabled()"
    [fault]="fault()"
    (selectedChange)="write($event)"
  />`,
})
export class LeadItemsField extends ListKind {
  protected readonly type = computed(
    () => CATALOGUE_KINDS[this.component().name as keyof typeof CATALOGUE_KINDS],
  );

  protected given() {
    const items = this.setting<GivenItems>('selected');
    return items && idsOf(items);
  }
}
