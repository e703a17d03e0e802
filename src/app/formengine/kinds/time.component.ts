/*
 * Wraps a native time input and ties it to the record through the base class. Its focus event
 * carries a flag that leads to `enter` or `leave`, and leaving lets a fault show. Enter's default
 * action is prevented, so the browser doesn't submit the form from here.
 */
import { Component, computed } from '@angular/core';
import { WInputComponent } from '../controls/input/input.component';
import { FocusDirective } from '../focus.directive';
import { isOn } from '../form-rules';
import { TypedKind } from './typed-kind';

/** A time of day as "HH:MM". Enter doesn't submit. */
@Component({
  selector: 'form-time',
  imports: [FocusDirective, WInputComponent],
  template: `
    <winput
      type="time"
      [focus]="context()"
      [inputId]="'formTimeInput_' + (component().key ?? '')"
      [label]="label()"
      [name]="label() || 'name'"
      [placeholder]="text('Placeholder')"
      [requiredIcon]="!!component().required"
      [disabled]="isDisabled()"
      wClass="{{ text('innerClass') }} {{ fault() && '_error' }}"
      [set]="value()"
      (wChangeInput)="edit($event)"
      (isFocused)="$event ? enter() : leave()"
      (keydown.enter)="$event.preventDefault()"
    >
      @if (fault()) {
        <span class="fault" role="alert">{{ fault() }}</span>
      }
    </winput>
  `,
})
export class TimeField extends TypedKind {
  /**
   * Follows the component's own `disabled`, as `isOn` reads it, and nothing else of the form.
   */
  protected readonly isDisabled = computed(() => isOn(this.component().disabled));
}
