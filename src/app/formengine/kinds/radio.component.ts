/*
 * Renders the choices as radio buttons and gives the form a way to focus them. A choice is written
 * into the submission before the screen's callback runs, so the callback finds the new value
 * there.
 */
import { Component, ElementRef, inject, OnInit } from '@angular/core';
import { RadioInputComponent } from '../controls/radio/radio-input.component';
import { ControlKind } from './control-kind';

/** One of a few `items`, of which only `onChange` hears. */
@Component({
  selector: 'form-radio',
  imports: [RadioInputComponent],
  template: `
    <radio-input
      [id]="'formRadioBox_' + key()"
      [label]="label()"
      [items]="setting('items')"
      [required]="isRequired()"
      [disabled]="isDisabled()"
      [selected]="stored()"
      (selectedChange)="write($event); call('onChange', $event)"
    >
      @if (faultText()) {
        <span class="fault" role="alert">{{ faultText() }}</span>
      }
    </radio-input>
  `,
})
export class RadioField extends ControlKind implements OnInit {
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  ngOnInit(): void {
    // Looks for the first radio button at the time of the call, and does nothing if there is none.
    this.component().focus = () => this.host.querySelector('input')?.focus();
  }
}
