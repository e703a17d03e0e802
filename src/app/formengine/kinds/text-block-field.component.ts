import { Component } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { FieldKind } from './field-kind';

/** The text whose key is `innerText`. */
@Component({
  selector: 'form-text-block',
  imports: [TranslatePipe],
  template: `<p [id]="'formTextBlock_' + (component().key ?? '')" [class]="component().class">
    {{ text('innerText') | translate }}
  </p>`,
})
export class TextBlockField extends FieldKind {}
