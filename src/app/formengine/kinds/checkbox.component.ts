/*
 * Ties a native check box to a boolean in the submission. A tick goes through `toggle` into the
 * submission, and an effect after rendering sets the box from there again, so the submission
 * decides what is shown.
 */
import { afterRenderEffect, Component, ElementRef, OnInit, viewChild } from '@angular/core';
import { ControlKind } from './control-kind';

/** Shows `set` while the submission has no value, and doesn't write it. */
@Component({
  selector: 'form-checkbox',
  template: `
    <div>
      <label class="check" [class._disabled]="isDisabled()" [id]="'formCheckboxLabel_' + key()">
        <input
          type="checkbox"
          [id]="'formCheckbox_' + key()"
          [name]="label() || 'name'"
          [disabled]="isDisabled()"
          [attr.aria-invalid]="isAtFault()"
          (change)="toggle(box.checked)"
          (focus)="component().onFocus?.(); context().wFocus()"
          #box
        />
        {{ label() }}
      </label>
      @if (faultText()) {
        <span class="fault" role="alert">{{ faultText() }}</span>
      }
    </div>
  `,
})
export class CheckboxField extends ControlKind implements OnInit {
  private readonly box = viewChild.required<ElementRef<HTMLInputElement>>('box');

  constructor() {
    super();
    // a binding wouldn't notice a tick that `onChange` has taken back
    afterRenderEffect(() => {
      // Only null or undefined falls back to `set`: with `set` true, a stored false still shows an
      // empty box.
      this.box().nativeElement.checked = !!(this.stored() ?? this.component().set);
    });
  }

  ngOnInit(): void {
    // The box is looked up when the function is called, as it doesn't exist yet here.
    this.component().focus = () => this.box().nativeElement.focus();
  }

  protected toggle(isTicked: boolean): void {
    // Stored before both reports; `onChange` comes last and may still put another value in.
    this.write(isTicked);
    this.context().wChange();
    this.call('onChange', isTicked);
  }
}
