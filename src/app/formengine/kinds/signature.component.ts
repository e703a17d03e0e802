/*
 * Shows a labelled signature pad and, below it, the fault text as an alert. Pictures from the pad
 * go through `change` into the record, while focus goes the other way, from the component's
 * `focus` to the pad.
 */
import { Component, OnInit, viewChild } from '@angular/core';
import { SignatureComponent } from '../../media/signature/signature.component';
import { ControlKind } from './control-kind';

@Component({
  selector: 'form-signature',
  imports: [SignatureComponent],
  template: `
    <div class="form-label" [class.is-req]="label() && isRequired()">
      @if (label()) {
        <span>{{ label() }}</span>
      }
      <signature
        [id]="'formSignature_' + key()"
        [label]="label()"
        [value]="stored()"
        [invalid]="isAtFault()"
        (wChange)="change($event)"
      />
      @if (faultText(); as fault) {
        <span class="fault" role="alert">{{ fault }}</span>
      }
    </div>
  `,
})
export class SignatureField extends ControlKind implements OnInit {
  private readonly pad = viewChild.required(SignatureComponent);

  ngOnInit(): void {
    // The pad is looked up only when `focus` is called. Reading the required query right here
    // would throw, since the view doesn't exist yet.
    this.component().focus = () => this.pad().focus();
  }

  protected change(picture: string): void {
    this.write(picture);
    this.call('onChange', picture);
    this.context().wChange();
  }
}
