/*
 * Draws a label around a native input, with optional icons and a fault text, and ties its events
 * to the state of the base class. Typing goes through `edit` into the record and comes back as
 * `value`. Leaving the input or pressing Enter marks it as tried, and only then, or after a
 * refused submit, can a fault show. The red frame and the fault text are separate: a refused
 * submit marks an invalid input even if there is no text to show. A kind that embeds the box must
 * pass on its own `context`, as both work on the same record.
 */
import { Component, input } from '@angular/core';
import { IconComponent } from '../../core/ui/icon.component';
import { AutoCapitalizeDirective } from '../auto-capitalize.directive';
import { FaultComponent } from '../fault.component';
import { FocusDirective } from '../focus.directive';
import { TypedKind } from './typed-kind';

/** A labelled one-line text field, shared by the kinds for texts. Projected content stands after the text. */
@Component({
  selector: 'form-text-box',
  imports: [AutoCapitalizeDirective, FaultComponent, FocusDirective, IconComponent],
  template: `
    <label class="form-label" [class.is-req]="label() && component().required">
      @if (label()) {
        <span>{{ label() }}</span>
      }
      <span class="input {{ text('InnerClass') }}" [class._error]="isAtFault() || undefined">
        @if (text('Icon'); as icon) {
          <app-icon [name]="icon" />
        }
        <input
          [focus]="context()"
          [appAutoCapitalize]="context()"
          [id]="prefix() + (component().key ?? '')"
          [type]="type()"
          [name]="label() || 'name'"
          [placeholder]="text('Placeholder')"
          [attr.aria-label]="label() || text('Placeholder')"
          [attr.aria-required]="component().required"
          [attr.aria-invalid]="isAtFault()"
          [attr.autocomplete]="text('Autocomplete') || null"
          [attr.autocapitalize]="text('Autocomplete') ? 'none' : null"
          [attr.spellcheck]="text('Autocomplete') ? false : null"
          [disabled]="isDisabled()"
          [value]="value()"
          (input)="edit(box.value)"
          (keydown.enter)="submit($event)"
          (focus)="enter()"
          (blur)="leave()"
          #box
        />
        <ng-content />
        @if (text('EndIcon'); as icon) {
          <app-icon [name]="icon" />
        }
      </span>
      <app-fault [text]="fault()" />
    </label>
  `,
})
export class TextBox extends TypedKind {
  /**
   * Type of the native input, plain text unless the embedding kind passes another.
   */
  readonly type = input('text');
  /** Prefix of the input's id, which ends with the component's key. */
  readonly prefix = input.required<string>();
}
