/*
 * Draws a text box with a button inside that switches the box between hidden and readable text.
 * The button is projected into the shared text box, which gets the same context and so does the
 * storing.
 */
import { Component, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../core/ui/icon.component';
import { FieldKind } from './field-kind';
import { TextBox } from './text-box.component';

@Component({
  selector: 'form-password',
  imports: [IconComponent, TextBox, TranslatePipe],
  template: `
    <form-text-box
      prefix="formPasswordInput_"
      [context]="context()"
      [type]="shown() ? 'text' : 'password'"
    >
      <button
        type="button"
        class="ibtn"
        [id]="'formPasswordInputShowIcon_' + (component().key ?? '')"
        [attr.aria-label]="(shown() ? 'x.hidePassword' : 'x.showPassword') | translate"
        [disabled]="isDisabled()"
        (click)="shown.set(!shown())"
      >
        <app-icon [name]="shown() ? 'eye-off' : 'eye'" />
      </button>
    </form-text-box>
  `,
})
export class PasswordField extends FieldKind {
  /**
   * Kept in the component and not in the submission, so a field that is drawn again starts hidden.
   */
  protected readonly shown = signal(false);
}
