/*
 * Shows a state's name in its tone, within a button that emits pressed if canChange is set, and
 * otherwise as plain text.
 */
import { Component, input, output } from '@angular/core';
import { IconComponent } from '../../../core/ui/icon.component';

/** The status of a record; as a button if the user may change it now. */
@Component({
  selector: 'status-button',
  imports: [IconComponent],
  template: `
    @if (canChange()) {
      <button type="button" class="link-btn" [id]="elementId()" (click)="pressed.emit()">
        <span class="state {{ state().tone }}">{{ state().name }}</span>
        <app-icon name="chevron-down" />
      </button>
    } @else {
      <span class="state {{ state().tone }}" [id]="elementId()">{{ state().name }}</span>
    }
  `,
})
export class StatusButtonComponent {
  readonly state = input.required<{ name?: string | null; tone: string }>();
  readonly canChange = input(false);
  /**
   * Stands on the button or on the plain text, whichever is shown, so the status is found by the
   * same id in both cases.
   */
  readonly elementId = input.required<string>();
  readonly pressed = output();
}
