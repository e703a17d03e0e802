import { Component } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { FieldKind } from './field-kind';

/** Shows a text, whose translation key is the setting `innerText`. */
@Component({
  selector: 'form-text-block',
  imports: [TranslatePipe],
  template: `<p [id]="'formTextBlock_' + (component().key ?? '')" [class]="component().class">
    {{ text('innerText') | translate }}
  </p>`,
})
export class TextBlockField extends FieldKind {}
