import { Component } from '@angular/core';
import { RadioInputComponent } from '../controls/radio/radio-input.component';
import { FaultComponent } from '../fault.component';
import { ControlKind } from './control-kind';

/** Radio buttons for the setting `items`. A change is only reported to the setting `onChange`. */
@Component({
  selector: 'form-radio',
  imports: [FaultComponent, RadioInputComponent],
  template: `
    <radio-input
      #control
      [id]="'formRadioBox_' + key()"
      [label]="label()"
      [items]="setting('items')"
      [required]="isRequired()"
      [disabled]="isDisabled()"
      [invalid]="isAtFault()"
      [selected]="stored()"
      (selectedChange)="write($event); call('onChange', $event)"
    >
      <app-fault [text]="faultText()" />
    </radio-input>
  `,
})
export class RadioField extends ControlKind {}
