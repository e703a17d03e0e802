import { Component, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { MoneyPipe } from '../../../signin/format/money.pipe';
import { MoneyMaskDirective } from './money-mask.directive';

/** An amount of the company's money, from zero up, with its label. */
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
  /** For a screen that has more than one. */
  readonly inputId = input('servOverhead');
  readonly value = input<number | string | null>();
  readonly disabled = input(false);
  /** Null for an emptied field. */
  readonly valueChange = output<number | null>();
}
