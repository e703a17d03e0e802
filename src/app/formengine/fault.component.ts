import { Component, input } from '@angular/core';
import { IconComponent } from '../core/ui/icon.component';

/** The sentence below an invalid field that says what to do; hidden without a text. */
@Component({
  selector: 'app-fault',
  imports: [IconComponent],
  template: `@if (text()) {
    <span class="fault" role="alert"><app-icon name="alert-circle" />{{ text() }}</span>
  }`,
})
export class FaultComponent {
  readonly text = input.required<string | boolean>();
}
