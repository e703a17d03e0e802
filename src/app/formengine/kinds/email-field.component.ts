import { Component } from '@angular/core';
import { FieldKind } from './field-kind';
import { TextBox } from './text-box.component';

/** A field for an e-mail address. It doesn't validate the address; a form that needs this sets `valid`. */
@Component({
  selector: 'form-email',
  imports: [TextBox],
  template: `<form-text-box prefix="formEmailInput_" type="email" [context]="context()" />`,
})
export class EmailField extends FieldKind {}
