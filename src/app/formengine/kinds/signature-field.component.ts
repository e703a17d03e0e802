/*
 * Shows a labelled signature pad with its fault text, in a fieldset that also disables the native
 * controls inside it. Each new picture passes through `change`, which stores it and then reports
 * it.
 */
import { Component } from '@angular/core';
import { SignatureComponent } from '../../media/signature/signature.component';
import { FaultComponent } from '../fault.component';
import { ControlKind } from './control-kind';

@Component({
  selector: 'form-signature',
  imports: [FaultComponent, SignatureComponent],
  template: `
    <fieldset
      class="form-label"
      role="none"
      [disabled]="isDisabled()"
      [class.is-req]="label() && isRequired()"
    >
      @if (label()) {
        <span>{{ label() }}</span>
      }
      <signature
        #control
        [id]="'formSignature_' + key()"
        [label]="label()"
        [value]="stored()"
        [required]="isRequired()"
        [invalid]="isAtFault()"
        (wChange)="change($event)"
      />
      <app-fault [text]="faultText()" />
    </fieldset>
  `,
})
export class SignatureField extends ControlKind {
  protected change(picture: string): void {
    // Stored before both reports. The form's `wChange` comes last, after the setting's handler has
    // had its chance to alter the record.
    this.write(picture);
    this.call('onChange', picture);
    this.context().wChange();
  }
}
