import { Component, computed } from '@angular/core';
import { isButtonWaiting } from '../form-rules';
import { IncompleteDirective } from '../incomplete.directive';
import { FieldKind } from './field-kind';

/** Submits the form, unless it has something of its own to do. */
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
  /** What was submitted is under way. */
  protected readonly isBusy = computed(
    () => !this.onClick() && !!this.context().config.isSubmitted,
  );
}
