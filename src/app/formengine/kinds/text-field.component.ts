/*
 * Leaves all the work to the shared text box, passing it the context and an id prefix.
 */
import { Component } from '@angular/core';
import { FieldKind } from './field-kind';
import { TextBox } from './text-box.component';

@Component({
  selector: 'form-text',
  imports: [TextBox],
  template: `<form-text-box prefix="formTextInput_" [context]="context()" />`,
})
export class TextField extends FieldKind {}
