import { Component, computed, inject, input, linkedSignal, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { MoneyMaskDirective } from '../../formengine/controls/money/money-mask.directive';
import { WTextareaComponent } from '../../formengine/controls/textarea/wtextarea.component';
import { ConfigService } from '../../company/config.service';
import { MoneyPipe } from '../../company/format/money.pipe';
import type { DiscountModel, EstimateModel } from '../../company/models/estimate.model';
import type { ServiceModel } from '../../company/models/service.model';
import { EstimateService } from '../estimate.service';
import { sumEstimate } from '../pricing/totals';
import type { EstimateDiscount, EstimateTax, EstimateTotals } from '../working-estimate.model';
import { inSignals, keepInput } from '../../formengine/kept-input.effect';

/** The dialog for a discount in money or in percent, with the total that it leads to. */
@Component({
  selector: 'app-estimate-create-discount',
  imports: [MoneyMaskDirective, MoneyPipe, TranslatePipe, WTextareaComponent],
  templateUrl: './estimate-create-discount.dialog.html',
  styleUrl: './estimate-create-discount.dialog.css',
  encapsulation: ViewEncapsulation.None,
})
export class EstimateCreateDiscountComponent {
  private readonly estimates = inject(EstimateService);
  protected readonly currency = inject(ConfigService).currency;

  readonly discount = input.required<DiscountModel>();
  readonly tax = input<Partial<EstimateTax | EstimateModel['tax']>>();
  /** The lines that the discount is for; by default those of the estimate that is being edited. */
  readonly items = input<ServiceModel[]>();
  /** Id of the estimate, or of its lead while the estimate is new. What is typed is kept under it. */
  readonly record = input<number>();
  /** Called with the new discount, and with `seen`: the discount as it was when the user began. */
  readonly onChange = input.required<(discount: EstimateDiscount, seen: DiscountModel) => void>();
  readonly close = input.required<() => void>();

  protected readonly isPercent = linkedSignal(() => !!this.discount().isPercent);
  protected readonly amount = linkedSignal<number | null>(() => this.discount().amount || null);
  protected readonly comment = linkedSignal(() => this.discount().comment || '');

  private readonly kept = keepInput({
    name: () => (this.record() ? `discount ${this.record()}` : undefined),
    ...inSignals({ isPercent: this.isPercent, amount: this.amount, comment: this.comment }),
    seen: this.discount,
  });

  private readonly changed = computed(
    () =>
      ({
        ...this.discount(),
        isPercent: this.isPercent(),
        amount: this.amount() ?? 0,
        comment: this.comment(),
      }) as EstimateDiscount,
  );
  protected readonly totals = computed(() => {
    const items = this.items() ?? this.estimates.estimate()?.items ?? [];
    const estimate = {
      items,
      tax: { ...this.tax() } as EstimateTax,
      discount: { ...this.changed() },
      calculation: {} as EstimateTotals,
    };
    sumEstimate(estimate);
    return estimate.calculation;
  });

  /** The largest discount that is possible: 100 percent, or the sum of the lines. */
  private readonly most = computed(() => (this.isPercent() ? 100 : this.totals().totalServices));
  protected readonly format = computed(() =>
    this.isPercent()
      ? { prefix: '', suffix: '', isQuantity: true, decimals: 2, max: 100 }
      : { max: this.totals().totalServices },
  );

  protected choose(isPercent: boolean): void {
    this.isPercent.set(isPercent);
    this.amount.update((amount) => amount && Math.min(amount, this.most()));
  }

  protected apply(): void {
    this.onChange()(this.changed(), this.kept.seen());
    this.close()();
  }
}
