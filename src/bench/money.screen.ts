/*
 * Shows money inputs in several settings: an editable price, a disabled cost, a masked input with
 * a prefix, a suffix and its own separator, and a payment form. Changes go to the list of reports.
 * The form and the handler of its projects share the object `payment`, through which choosing a
 * project sets the amount.
 */
import { Component, inject, signal } from '@angular/core';
import { MoneyMaskDirective } from '../app/formengine/controls/money/money-mask.directive';
import { SelectMoneyComponent } from '../app/formengine/controls/money/select-money.component';
import { FormComponent } from '../app/formengine/form.component';
import { WFormService } from '../app/formengine/form.service';
import type { PayableProject } from '../app/formengine/kinds/projects.component';
import { ReportsComponent } from './reports.component';

@Component({
  selector: 'bench-money',
  imports: [FormComponent, MoneyMaskDirective, ReportsComponent, SelectMoneyComponent],
  template: `<div class="scroll-box">
    <div class="pad">
      <div class="form-row">
        <select-money
          label="Price"
          [value]="price() ?? 0"
          (valueChange)="price.set($event); reports.add('price', $event)"
        />
        <select-money label="Cost" inputId="cost" [value]="1866.5" [disabled]="true" />
      </div>
      <label class="form-label">
        <span>Abroad</span>
        <input
          [amount]="null"
          [currencyMask]="{ prefix: 'kr. ', suffix: ' net', thousands: '.' }"
          (amountChange)="reports.add('abroad', $event)"
        />
      </label>
    </div>
    <wnform [config]="form" [submition]="payment" (wChange)="reports.add('change', $event)" />
    <bench-reports #reports />
  </div>`,
})
export default class MoneyScreen {
  /**
   * May be null, which the template turns into 0 for the input.
   */
  protected readonly price = signal<number | null>(3480);

  /**
   * Change its fields but don't replace it: the form was given this very object, and the handler
   * below writes into it.
   */
  protected readonly payment = { amount: 0 };
  /**
   * One is partly due and one wholly, so the amount shows which of the two totals was taken. It
   * must stand above `form`, which reads it while the fields are initialized.
   */
  private readonly projects: PayableProject[] = [
    { no: '2214-I', calculation: { total: 4723.4, totalDue: 1200 } },
    { no: '2219-E', calculation: { total: 16925, totalDue: 16925 } },
  ];
  protected readonly form = inject(WFormService).getForm('payment', {
    class: 'pad',
    components: [
      { name: 'Date', key: 'date', fields: [{ name: 'Label', value: 'Date' }] },
      {
        name: 'Currency',
        key: 'amount',
        required: true,
        fields: [
          { name: 'Label', value: 'Paid' },
          { name: 'Fault', value: 'Enter an amount' },
        ],
      },
      {
        name: 'Projects',
        fields: [
          { name: 'Label', value: 'Projects' },
          { name: 'projects', value: Promise.resolve(this.projects) },
          {
            name: 'handleModelChange',
            // Writes one number to both the project and the payment. Selecting 2214-I gives 1200,
            // what is due and not the total of 4723.4; deselecting it gives 0.
            value: (project: PayableProject) => {
              project.amount = this.payment.amount = project.selected
                ? project.calculation.totalDue
                : 0;
            },
          },
        ],
      },
      { name: 'Fee' },
      { name: 'Button', fields: [{ name: 'Label', value: 'Pay' }] },
    ],
  });
}
