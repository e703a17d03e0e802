import { Component, computed, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { cents } from '../../core/money';
import { MoneyPipe } from '../../company/format/money.pipe';
import { ConfigService } from '../../company/config.service';
import { makeReactive } from '../reactive';
import { FieldKind } from './field-kind';

/** Shows the company's fee for card payments, and the submission's `amount` including it. */
@Component({
  selector: 'form-fee',
  imports: [MoneyPipe, TranslatePipe],
  template: `<div class="fee">
    <p class="muted">
      <bdi dir="ltr">+{{ fee() }}%</bdi> {{ 'cl.transactionFee' | translate }}
    </p>
    <p class="sums">
      <span class="_sum">{{ 'cl.totalPayment' | translate }}</span>
      <span class="_sum"
        ><bdi dir="ltr">{{ total() | money }}</bdi></span
      >
    </p>
  </div>`,
})
export class FeeField extends FieldKind {
  protected readonly fee = inject(ConfigService).cc_extra_fee;
  protected readonly total = computed(() => {
    // also in a form that has no field for it
    const amount = Number(makeReactive(this.context().submition, ['amount'])['amount']) || 0;
    return cents(amount + (amount * this.fee()) / 100);
  });
}
