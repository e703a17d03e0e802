/*
 * Shows the sums of the open estimate and opens the dialogs for discount and tax. Each dialog gets
 * the current values and an `onChange` callback, and both callbacks end in `change()`, which
 * writes the fields through `EstimateEditing` and then has `EstimateService` calculate the sums
 * again. The two names are buttons only while `canChange` is true, otherwise plain text. The
 * discount row is left out when the tax is included.
 */
import { Component, computed, inject, input, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ModalService } from '../../core/modal/modal.service';
import { MoneyPipe } from '../../company/format/money.pipe';
import { EstimateService } from '../estimate.service';
import type { EstimateDiscount, EstimateTax, WorkingEstimate } from '../working-estimate.model';
import type { EditorFields } from '../drafts/draft-fields';
import { EstimateEditing } from './estimate-editing.service';

/** The estimate's sums. Discount and tax are changed here. */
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
          @let name = ('e.discount' | translate) + percentOf(discount.isPercent && discount.amount);
          <div>
            <dt>
              @if (canChange()) {
                <button
                  type="button"
                  id="estimateDiscountModal"
                  class="link-btn"
                  (click)="showDiscountModal()"
                >
                  {{ name }}
                </button>
              } @else {
                {{ name }}
              }
            </dt>
            <dd id="estimateDiscount">{{ -discount.total | money }}</dd>
          </div>
        }
        <div>
          <dt>
            @let tax = ('c.tax' | translate) + percentOf(estimate.tax.value);
            @if (canChange()) {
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

  /**
   * Set by the parent. It takes away the buttons, but the sums stay visible.
   */
  readonly isLocked = input(false);

  protected readonly estimate = this.estimates.estimate;
  /**
   * Being computed from signals, it turns the buttons into text as soon as the estimate is locked
   * or counts as invoiced.
   */
  protected readonly canChange = computed(
    () => !this.isLocked() && !this.estimates.isEstimateInvoiced(),
  );

  /**
   * `false` stands for a discount that is a fixed amount and gets no suffix. Otherwise the value
   * is rounded to three decimals, and the outer `Number` drops trailing zeros: '13.0000' gives '
   * (13%)' and 8.8754 gives ' (8.875%)'. An empty value or zero gives ' (0%)'.
   */
  protected percentOf(value: number | string | false): string {
    return value === false ? '' : ` (${Number(Number(value || 0).toFixed(3))}%)`;
  }

  protected showDiscountModal(): void {
    const estimate = this.estimate()!;
    // Discount and tax go in as copies, so fields that the dialog sets on them don't touch the
    // estimate before `onChange` is called.
    this.modal.show({
      component: 'discount',
      record: estimate.lead._id,
      discount: { ...estimate.discount },
      tax: { ...estimate.tax },
      // The callback holds on to the estimate for which the dialog was opened, so that `change()`
      // can compare it with the one open later.
      onChange: (discount: EstimateDiscount) => this.change(estimate, { discount }),
    });
  }

  protected showTaxModal(): void {
    const estimate = this.estimate()!;
    // Only these five members of the lead go to the dialog, in a new object, so it can't change
    // the lead through them.
    const { address, city, zip, country, state } = estimate.lead;
    this.modal.show({
      component: 'tax',
      tax: estimate.tax,
      address: { address, city, zip, country, state },
      isLocalTax: estimate.taxByLocation,
      // The tax and the choice to take it by location belong together and are written in one
      // change.
      onChange: (tax: EstimateTax, taxByLocation: boolean) =>
        this.change(estimate, { tax, taxByLocation }),
    });
  }

  /** Changes the estimate, unless the user has left it with the dialog open. */
  private change(estimate: WorkingEstimate, fields: EditorFields): void {
    // Compares the objects, not their ids: an estimate changed in place still passes, while
    // another object is refused even if it has the same id. Without this, the result of a late
    // dialog would land in the wrong estimate.
    if (this.estimate() !== estimate) return;
    this.editing.change(fields);
    // Must come after the fields are written, because it takes no arguments and the sums depend on
    // the new discount and tax.
    this.estimates.calculateEstimate();
  }
}
