/*
 * Offers the company's taxes in a select and emits the one the user picks. The chosen tax isn't
 * kept here: it follows from the tax input and the company's default, so a pick shows as chosen
 * only when the parent passes it back in. Titles serve as the identity of a tax throughout.
 */
import { Component, computed, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { WSelectComponent } from '../../../formengine/controls/select/wselect.component';
import { ConfigService } from '../../../company/config.service';
import type { TaxModel } from '../../../company/configuration.model';
import { offeredTaxes, shownTax } from './taxes';

/** The choice of one of the company's taxes. It reports the user's choice, and shows it once the screen sets it. */
@Component({
  selector: 'select-tax',
  imports: [TranslatePipe, WSelectComponent],
  template: `
    <wselect
      type="link"
      name="title"
      value="title"
      returnType="object"
      [innerLabel]="'cl.tax' | translate"
      [items]="taxes()"
      [set]="chosen()?.title"
      [disabled]="disabled()"
      (modelChange)="choose($any($event))"
    />
  `,
})
export class SelectTaxComponent {
  private readonly config = inject(ConfigService);

  readonly tax = input<Partial<TaxModel>>();
  readonly disabled = input(false);
  readonly wChangeTax = output<TaxModel>();

  protected readonly chosen = computed(() => shownTax(this.tax(), this.config.defaultTax()));
  /**
   * Depends on chosen, so that a tax which the company doesn't list can still be shown as
   * selected.
   */
  protected readonly taxes = computed(() => offeredTaxes(this.config.taxes(), this.chosen()));

  protected choose(tax: TaxModel): void {
    // Picking the tax that is already shown emits nothing.
    if (tax.title !== this.chosen()?.title) this.wChangeTax.emit(tax);
  }
}
