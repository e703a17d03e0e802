/*
 * Lets the user edit an amount through a masked input. The stored amount goes down to the mask
 * directive, which reports a number or null, and `edit` passes that on to the submission, the
 * screen and the form.
 */
import { Component } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { MoneyMaskDirective } from '../controls/money/money-mask.directive';
import { FaultComponent } from '../fault.component';
import { ControlKind } from './control-kind';

/** A field for an amount of money, or null. Without the setting `InputMask`, it uses the company's format. */
@Component({
  selector: 'form-currency',
  imports: [FaultComponent, MoneyMaskDirective, TranslatePipe],
  template: `<label class="form-label" [class.is-req]="label() && isRequired()">
    @if (label()) {
      <span>{{ label() }}</span>
    }
    <input
      #control
      [id]="'formCurrencyInput_' + key()"
      [class._error]="isAtFault()"
      [attr.aria-label]="label() || ('c.amount' | translate)"
      [attr.aria-required]="isRequired()"
      [attr.aria-invalid]="isAtFault()"
      [disabled]="isDisabled()"
      [placeholder]="text('Placeholder')"
      [currencyMask]="setting('InputMask')"
      [amount]="stored()"
      (amountChange)="edit($event)"
    />
    <app-fault [text]="faultText()" />
  </label>`,
})
export class CurrencyField extends ControlKind {
  /**
   * Null is stored like any amount. The inherited `isFilled` is false for null and for 0, so
   * neither fills a required field.
   */
  protected edit(amount: number | null): void {
    this.write(amount);
    // Called between the write and the form's notice, so it can still adjust the stored amount.
    this.call('onChange', amount);
    this.context().wChange();
  }
}
