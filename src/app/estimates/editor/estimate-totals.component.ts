import { Component, computed, inject, input, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ModalService } from '../../core/modal/modal.service';
import { MoneyPipe } from '../../signin/format/money.pipe';
import { EstimateService } from '../estimate.service';
import type { EstimateTax } from '../working-estimate.model';
import { EstimateEditing } from './estimate-editing.service';

/** What the estimate comes to. Discount and tax are changed here. */
@Component({
  selector: 'estimate-totals',
  imports: [MoneyPipe, TranslatePipe],
  template: `
    @if (estimate(); as estimate) {
      <dl class="strip totals">
        <div>
          <dt>{{ 'c.total' | translate }}</dt>
          <dd id="estimateTotal">{{ estimate.calculation.totalServices | money }}</dd>
        </div>
        @if (!estimate.tax.isInclude) {
          @let discount = estimate.discount;
          <div>
            <dt>
              {{ 'e.discount' | translate }}
              @if (discount.isPercent) {
                ({{ discount.amount }}%)
              }
            </dt>
            <dd id="estimateDiscount">{{ -discount.total | money }}</dd>
          </div>
        }
        <div>
          <dt>
            @let tax = ('c.tax' | translate) + ' (' + percent() + '%)';
            @if (canChangeTax()) {
              <button type="button" id="estimateTaxModal" class="link-btn" (click)="showTaxModal()">
                {{ tax }}
              </button>
            } @else {
              {{ tax }}
            }
          </dt>
          <dd id="estimateTax">{{ estimate.tax.total | money }}</dd>
        </div>
        <div class="_sum">
          <dt>{{ 'e.totalTaxt' | translate }}</dt>
          <dd id="estimateTotalDue">{{ estimate.calculation.totalDue | money }}</dd>
        </div>
      </dl>
    }
  `,
  styleUrl: './estimate-totals.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class EstimateTotalsComponent {
  private readonly editing = inject(EstimateEditing);
  private readonly estimates = inject(EstimateService);
  private readonly modal = inject(ModalService);

  readonly isLocked = input(false);

  protected readonly estimate = this.estimates.estimate;
  private readonly canChange = computed(
    () => !this.isLocked() && !this.estimates.isEstimateInvoiced(),
  );
  protected readonly canChangeTax = computed(() => this.canChange() && this.modal.has('tax'));
  protected readonly percent = this.estimates.live((estimate) =>
    Number((estimate?.tax.value ?? 0).toFixed(3)),
  );

  protected showTaxModal(): void {
    const estimate = this.estimate();
    if (!estimate) return;
    const { address, city, zip, country, state } = estimate.lead;
    this.modal.show({
      component: 'tax',
      tax: estimate.tax,
      address: { address, city, zip, country, state },
      isLocalTax: estimate.taxByLocation,
      onChange: (tax: EstimateTax, taxByLocation: boolean) => {
        if (this.estimate() !== estimate) return;
        this.editing.change({ tax, taxByLocation });
        this.estimates.calculateEstimate();
      },
    });
  }
}
