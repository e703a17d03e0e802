import { Component, inject } from '@angular/core';
import { ConfigService } from '../../company/config.service';
import { SelectBrandComponent } from '../controls/brand/select-brand.component';
import { PickerKind } from './picker-kind';

/** Picks a brand. It starts with the setting `selected`, or else with the company's first brand. */
@Component({
  selector: 'form-select-brand',
  imports: [SelectBrandComponent],
  template: `<select-brand
    #control
    [id]="'formSelectBrand_' + key()"
    [selected]="$any(stored())"
    [requiredIcon]="isRequired()"
    [disabled]="isDisabled()"
    [fault]="fault()"
    (wChange)="write($event)"
  />`,
})
export class SelectBrandField extends PickerKind {
  constructor() {
    super();
    const brands = inject(ConfigService).notDeletedBrands;
    this.startWith(() => this.setting('selected') ?? brands()[0]?.id);
  }
}
