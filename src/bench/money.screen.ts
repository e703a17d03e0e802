import { Component, signal } from '@angular/core';
import { MoneyMaskDirective } from '../app/formengine/controls/money/money-mask.directive';
import { SelectMoneyComponent } from '../app/formengine/controls/money/select-money.component';
import { ReportsComponent } from './reports.component';

@Component({
  selector: 'bench-money',
  imports: [MoneyMaskDirective, ReportsComponent, SelectMoneyComponent],
  template: `<div class="scroll-box">
    <div class="pad">
      <div class="form-row">
        <select-money
          label="Price"
          [value]="price() ?? 0"
          (valueChange)="price.set($event); reports.add('price', $event)"
        />
        <select-money label="Cost" [value]="1866.5" [disabled]="true" />
      </div>
      <label class="form-label">
        <span>Abroad</span>
        <input
          [amount]="null"
          [currencyMask]="{ prefix: 'kr. ', suffix: ' net', thousands: '.' }"
          (amountChange)="reports.add('abroad', $event)"
        />
      </label>
      <bench-reports #reports />
    </div>
  </div>`,
})
export default class MoneyScreen {
  protected readonly price = signal<number | null>(3480);
}
