import { afterRenderEffect, Component, ElementRef, viewChild } from '@angular/core';
import { FaultComponent } from '../fault.component';
import { ControlKind } from './control-kind';

/** A check box. While the submission has no value, it shows the component's `set`, but doesn't write it. */
@Component({
  selector: 'form-checkbox',
  imports: [FaultComponent],
  template: `
    <div>
      <label class="check" [class._disabled]="isDisabled()" [id]="'formCheckboxLabel_' + key()">
        <input
          type="checkbox"
          [id]="'formCheckbox_' + key()"
          [name]="label() || 'name'"
          [disabled]="isDisabled()"
          [attr.aria-label]="label() || null"
          [attr.aria-required]="isRequired()"
          [attr.aria-invalid]="isAtFault()"
          (change)="toggle(control.checked)"
          (focus)="component().onFocus?.(); context().wFocus()"
          #control
        />
        <span [class.is-req]="label() && isRequired()">{{ label() }}</span>
      </label>
      <app-fault [text]="faultText()" />
    </div>
  `,
})
export class CheckboxField extends ControlKind {
  private readonly box = viewChild.required<ElementRef<HTMLInputElement>>('control');

  constructor() {
    super();
    // a binding wouldn't notice a tick that `onChange` has taken back
    afterRenderEffect(() => {
      this.box().nativeElement.checked = !!(this.stored() ?? this.component().set);
    });
  }

  protected toggle(isTicked: boolean): void {
    this.write(isTicked);
    this.context().wChange();
    this.call('onChange', isTicked);
  }
}
