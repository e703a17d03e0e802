import { Component } from '@angular/core';
import { WInputComponent } from '../controls/input/winput.component';
import { FaultComponent } from '../fault.component';
import { FocusDirective } from '../focus.directive';
import { TypedKind } from './typed-kind';

/** A field for a time of day, "HH:mm". Enter doesn't submit the form. */
@Component({
  selector: 'form-time',
  imports: [FaultComponent, FocusDirective, WInputComponent],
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
      wClass="{{ text('innerClass') }} {{ isAtFault() ? '_error' : '' }}"
      [set]="value()"
      (wChangeInput)="edit($event)"
      (isFocused)="$event ? enter() : leave()"
    >
      <app-fault [text]="fault()" />
    </winput>
  `,
})
export class TimeField extends TypedKind {}
