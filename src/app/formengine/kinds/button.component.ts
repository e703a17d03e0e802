/*
 * Draws a form's button, whose role hangs on the setting `onClick`. With it, the button is a plain
 * one that calls the function and isn't shown as busy; without it, the browser submits the form,
 * and the button is busy while the config says `isSubmitted`.
 */
import { Component, computed } from '@angular/core';
import { isButtonDisabled } from '../form-rules';
import { FieldKind } from './field-kind';

/** Submits the form, unless it has something of its own to do. */
@Component({
  selector: 'form-button',
  template: `
    <button
      class="btn {{ text('InnerClass') }}"
      [id]="'formButton_' + (component().key ?? '')"
      [type]="onClick() ? 'button' : 'submit'"
      [name]="label() || 'name'"
      [class._busy]="isBusy()"
      [attr.aria-disabled]="isBusy() || null"
      [disabled]="isDisabled()"
      (click)="onClick()?.()"
    >
      {{ label() }}
    </button>
  `,
})
export class ButtonField extends FieldKind {
  protected readonly onClick = computed(
    () => this.context().field['onClick'] as (() => void) | undefined,
  );
  /**
   * Replaces the inherited rule, as the answer also depends on the form's config.
   */
  protected override readonly isDisabled = computed(() =>
    isButtonDisabled(this.component(), this.context().config),
  );
  /** What was submitted is under way. */
  protected readonly isBusy = computed(() => !this.onClick() && this.context().config.isSubmitted);
}
