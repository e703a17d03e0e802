/*
 * Shows the submission's amount in a masked input and stores what the mask directive reports.
 * Enter is stopped at the input, as the browser would otherwise submit the form from it. The fault
 * text sits inside the label, under the input.
 */
import { Component, ElementRef, OnInit, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { MoneyMaskDirective } from '../controls/money/money-mask.directive';
import { ControlKind } from './control-kind';

/** An amount of money, or null. Without the setting `InputMask` it is written in the company's way. */
@Component({
  selector: 'form-currency',
  imports: [MoneyMaskDirective, TranslatePipe],
  template: `<label class="form-label" [class.is-req]="label() && isRequired()">
    @if (label()) {
      <span>{{ label() }}</span>
    }
    <input
      #box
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
      (keydown.enter)="$event.preventDefault()"
    />
    @if (faultText(); as fault) {
      <span class="fault" role="alert">{{ fault }}</span>
    }
  </label>`,
})
export class CurrencyField extends ControlKind implements OnInit {
  /**
   * Available only once the view exists, hence the function in `ngOnInit` that reads it when
   * called.
   */
  private readonly box = viewChild.required<ElementRef<HTMLElement>>('box');

  ngOnInit(): void {
    this.component().focus = () => this.box().nativeElement.focus();
  }

  /**
   * The order counts: the submission is up to date when `onChange` runs, and the form hears of the
   * change after the screen has reacted.
   */
  protected edit(amount: number | null): void {
    this.write(amount);
    this.call('onChange', amount);
    this.context().wChange();
  }
}
