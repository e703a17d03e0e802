import { Component, computed, inject, input, linkedSignal, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { WSelectComponent } from '../../formengine/controls/select/wselect.component';
import { ConfigService } from '../../company/config.service';
import { taxModel } from '../../company/configuration';
import type { TaxModel } from '../../company/configuration.model';
import { EstimateService } from '../estimate.service';
import type { TaxAddress } from '../pricing/estimate-pricing.service';
import type { EstimateTax } from '../working-estimate.model';
import { IncompleteDirective } from '../../formengine/incomplete.directive';
import { keepInput } from '../../formengine/kept-input.effect';

/** The dialog for an estimate's tax: one of the company's, or in the United States that of the job's address. */
@Component({
  selector: 'app-tax-options',
  imports: [IncompleteDirective, TranslatePipe, WSelectComponent],
  templateUrl: './tax-options.dialog.html',
})
export class TaxOptionsModalComponent {
  private readonly config = inject(ConfigService);
  private readonly estimates = inject(EstimateService);

  readonly tax = input<Partial<EstimateTax>>();
  readonly address = input<TaxAddress>();
  readonly isLocalTax = input(false);
  readonly hideLocalTax = input(false);
  readonly hideIncludedTax = input(false);
  readonly onChange = input.required<(tax: EstimateTax, isLocal: boolean) => void>();
  readonly close = input.required<() => void>();

  private readonly isInUs = computed(() => this.config.autocompleteRestriction() === 'us');
  protected readonly mayInclude = computed(() => !this.isInUs() && !this.hideIncludedTax());
  protected readonly mayBeLocal = computed(
    () => this.isInUs() && !!this.config.auto_tax() && !this.hideLocalTax(),
  );

  /** The chosen tax. If it comes without a title, one is made from its name and numbers. */
  protected readonly chosen = linkedSignal<Partial<TaxModel> | undefined>(() => {
    const tax = this.tax();
    if (!tax?.title && !tax?.name) return undefined;
    return tax.title ? tax : { ...tax, ...taxModel(tax.name!, tax.value, tax.rate) };
  });
  protected readonly taxes = computed(() => {
    const [company, chosen] = [this.config.taxes(), this.chosen()];
    const isKnown = !chosen || company.some(({ title }) => title === chosen.title);
    return isKnown ? company : [...company, chosen];
  });
  protected readonly isIncluded = linkedSignal(() => !!this.tax()?.isInclude);
  protected readonly isLocal = linkedSignal(() => this.isLocalTax());
  protected readonly isAsking = signal(false);

  constructor() {
    keepInput({
      values: () => ({
        tax: this.chosen()?.title,
        included: this.isIncluded(),
        local: this.isLocal(),
      }),
    });
  }

  /** Chooses a listed tax, also in place of a local tax that the company no longer offers. */
  protected choose(tax: TaxModel): void {
    this.chosen.set(tax);
    this.isLocal.set(false);
  }

  protected async useLocalTax(box: HTMLInputElement): Promise<void> {
    const address = this.address();
    this.isLocal.set(box.checked);
    if (!box.checked || !address) return this.chosen.set(this.config.defaultTax() ?? undefined);
    this.isAsking.set(true);
    const tax = await this.estimates.getLocalTax(address);
    this.isAsking.set(false);
    if (tax) return this.chosen.set(tax);
    // the tax that is chosen isn't local; a quick answer comes before the binding has seen a change
    this.isLocal.set((box.checked = false));
  }

  protected apply(): void {
    const tax = { ...this.chosen(), isInclude: this.isIncluded() } as EstimateTax;
    this.onChange()(tax, this.isLocal());
    this.close()();
  }
}
