import { Component, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { MoneyPipe } from '../../../company/format/money.pipe';
import { MoneyMaskDirective } from './money-mask.directive';

/** A labelled field for a non-negative amount in the company's currency. */
@Component({
  selector: 'select-money',
  imports: [MoneyMaskDirective, MoneyPipe, TranslatePipe],
  template: `<label class="form-label">
    @if (label()) {
      <span>{{ label() }}</span>
    }
    <input
      [id]="inputId()"
      [attr.aria-label]="label() || ('c.amount' | translate)"
      [placeholder]="0 | money"
      [disabled]="disabled()"
      [amount]="value()"
      (amountChange)="valueChange.emit($event)"
    />
  </label>`,
})
export class SelectMoneyComponent {
  readonly label = input('');
  /** Id of the input, for screens with several amounts. */
  readonly inputId = input('servOverhead');
  readonly value = input<number | string | null>();
  readonly disabled = input(false);
  /** Emits the changed amount; null for an empty field. */
  readonly valueChange = output<number | null>();
}
