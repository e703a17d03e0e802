import { Component, computed } from '@angular/core';
import { isButtonWaiting } from '../form-rules';
import { IncompleteDirective } from '../incomplete.directive';
import { FieldKind } from './field-kind';

/** A button that submits the form, unless it has the setting `onClick`. */
@Component({
  selector: 'form-button',
  imports: [IncompleteDirective],
  template: `
    <button
      class="btn {{ text('InnerClass') }}"
      [id]="'formButton_' + (component().key ?? '')"
      [type]="onClick() ? 'button' : 'submit'"
      [name]="label() || 'name'"
      [appIncomplete]="isWaiting()"
      [isBusy]="isBusy()"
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
  protected readonly isWaiting = computed(() =>
    isButtonWaiting(this.component(), this.context().config),
  );
  /** Whether the form that the button has submitted is being sent. */
  protected readonly isBusy = computed(
    () => !this.onClick() && !!this.context().config.isSubmitted,
  );
}
