/*
 * Connects a select list to a form field. The field's settings become the inputs of the list, and
 * a choice comes back through `choose`, which stores it before anyone else hears of it. `enter`
 * then reads that stored value to decide whether Enter submits the form or is left to the list.
 */
import { Component, computed, OnInit } from '@angular/core';
import { keysOf, SelectItem } from '../controls/select/select-items';
import { WSelectComponent } from '../controls/select/wselect.component';
import { latestValueSignal } from '../latest-value-signal';
import { PickerKind } from './picker-kind';

/** Picks one of the setting `items`, which may be loaded later. */
@Component({
  selector: 'form-select',
  imports: [WSelectComponent],
  template: `<wselect
    #control
    [id]="'formWSelect_' + key()"
    [label]="label()"
    [placeholder]="text('Placeholder')"
    [wrapperClass]="text('InnerClass')"
    [items]="items()"
    [set]="stored()"
    [value]="valueField()"
    [name]="text('name') || 'name'"
    [returnType]="text('returnType') || 'id'"
    [clearable]="!!setting('clearable')"
    [searchable]="!!setting('searchable')"
    [searchBy]="$any(setting('searchBy'))"
    [disableSearchPipe]="!!setting('disableSearchPipe')"
    [view]="$any(setting('v_item'))"
    [item]="$any(setting('t_item'))"
    [templateDom]="text('templateDom')"
    [allowNotSelected]="!!setting('allowNotSelected')"
    [multiple]="!!setting('multiple')"
    [disabled]="isDisabled()"
    [requiredIcon]="isRequired()"
    [fault]="fault()"
    (modelChange)="choose($event, control)"
    (search)="call('onSearchChange', $event)"
    (loadMore)="call('loadMore', $event)"
    (keydown.enter)="enter($event)"
  />`,
})
export class SelectField extends PickerKind implements OnInit {
  protected readonly items = latestValueSignal<SelectItem[]>(() => this.setting('items'));
  /**
   * The list and `enter` share this property name, so both read a stored value the same way. An
   * empty setting falls back to `id`.
   */
  protected readonly valueField = computed(() => this.text('value') || 'id');

  ngOnInit(): void {
    const { set } = this.component();
    // Only undefined counts as no preset, so null or an empty text is written too.
    if (set !== undefined) this.write(set);
  }

  protected choose(value: unknown, control: WSelectComponent): void {
    // Written first, because `wChange` and `onChange` may replace the stored value, which the
    // comparison below then notices.
    this.write(value);
    this.context().wChange();
    this.call('onChange', value);
    // the screen has put another value in its place
    if (this.key() && this.stored() !== value) control.restore();
  }

  /**
   * Submits the form on Enter once something is chosen. Otherwise, and always with the setting `keepOnEnter`, Enter
   * opens the list.
   */
  protected enter(event: Event): void {
    if (this.setting('keepOnEnter')) return;
    // Key presses bubble up from everything inside the list, and only those in the combobox itself
    // may submit.
    if ((event.target as Element).getAttribute('role') !== 'combobox') return;
    if (!keysOf(this.stored(), this.valueField()).length) return;
    // Stops the browser's own action for Enter, so that `wSubmit` is the only submit.
    event.preventDefault();
    this.context().wSubmit();
  }
}
