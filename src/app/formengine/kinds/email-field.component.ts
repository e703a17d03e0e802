import { Component } from '@angular/core';
import { FieldKind } from './field-kind';
import { TextBox } from './text-box.component';

/** Checks nothing: a form that needs a real address says so with `valid`. */
@Component({
  selector: 'form-email',
  imports: [TextBox],
  template: `<form-text-box prefix="formEmailInput_" type="email" [context]="context()" />`,
})
export class EmailField extends FieldKind {}
