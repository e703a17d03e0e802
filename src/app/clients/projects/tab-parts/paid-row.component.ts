import { Component, computed, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type { CalculationModel } from '../../../company/models/estimate.model';
import { ProjectService } from '../project.service';

/** The amount that is paid of a record, with a button for the next payment while something is due. */
@Component({
  selector: 'paid-row',
  imports: [MoneyPipe, TranslatePipe],
  template: `
    <p class="paid">
      <span class="muted">{{ 'c.paid' | translate }}</span>
      <b class="num">{{ calculation()?.totalPaid | money }}</b>
      @if (buttonId() && canPay()) {
        <button type="button" class="link-btn end" [id]="buttonId()" (click)="addPayment.emit()">
          {{ 'c.addPayment' | translate }}
        </button>
      }
    </p>
  `,
})
export class PaidRowComponent {
  private readonly projects = inject(ProjectService);

  readonly calculation = input<CalculationModel>();
  /** Id of the button for the next payment; without it there is no button here. */
  readonly buttonId = input<string>();
  readonly addPayment = output();

  protected readonly canPay = computed(
    () => Number(this.calculation()?.totalDue) > 0 && this.projects.canAsk(),
  );
}
