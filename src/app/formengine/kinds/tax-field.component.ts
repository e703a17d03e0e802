import { Component, computed, effect, inject } from '@angular/core';
import { ConfigService } from '../../company/config.service';
import { taxModel } from '../../company/configuration';
import type { TaxModel } from '../../company/configuration.model';
import { WSelectComponent } from '../controls/select/wselect.component';
import { PickerKind } from './picker-kind';

/** Picks one of the company's taxes, or the one that the record already has. */
@Component({
  selector: 'form-tax',
  imports: [WSelectComponent],
  template: `<wselect
    #control
    id="taxSelect"
    name="title"
    value="title"
    returnType="object"
    [label]="label()"
    [items]="taxes()"
    [set]="current()?.title"
    [disabled]="isDisabled()"
    [requiredIcon]="isRequired() && taxes().length > 0"
    [fault]="fault()"
    (modelChange)="choose($event)"
  />`,
})
export class TaxField extends PickerKind {
  private readonly company = inject(ConfigService).taxes;

  /** The chosen tax as it is in the company's list, in which "13.000" equals 13, or else with a title added. */
  protected readonly current = computed(() => {
    const tax = this.stored<TaxModel>();
    if (!tax?.name && !tax?.title) return undefined;
    const { title } = taxModel(tax.name, tax.value, tax.rate);
    const known = this.company().find((one) => one.title === title || one.title === tax.title);
    return known ?? { ...tax, title: tax.title || title };
  });
  protected readonly taxes = computed(() => {
    const [company, current] = [this.company(), this.current()];
    return !current || company.includes(current) ? company : [...company, current];
  });

  constructor() {
    super();
    effect(() => {
      const current = this.current();
      if (current && !this.stored<TaxModel>()?.title) this.choose(current);
    });
  }

  protected override isFilled(): boolean {
    return !!this.current();
  }

  /** Writes a copy of the chosen tax, so that a screen can't change the company's list. */
  protected choose(tax: TaxModel): void {
    this.write({ ...tax });
  }
}
