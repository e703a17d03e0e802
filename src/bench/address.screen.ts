/*
 * Shows the address controls in three settings: in a form, on their own with validation, and
 * disabled with a plain text as the address. A change in the control on its own goes into the
 * `address` signal, which feeds both that control and the read-only view beside it. Changes and
 * submitted values are added to the reports at the bottom.
 */
import { Component, inject, signal, viewChild } from '@angular/core';
import { SelectorAddressComponent } from '../app/formengine/controls/address/selector-address.component';
import { ViewAddressComponent } from '../app/formengine/controls/address/view-address.component';
import { FormComponent } from '../app/formengine/form.component';
import { WFormService } from '../app/formengine/form.service';
import { type AddressInfo, createEmptyAddress } from '../app/maps/address.model';
import { getFormattedClientAddress } from '../app/signin/models/client.model';
import { ReportsComponent } from './reports.component';

/**
 * Goes through the same formatter as a client's address, so the form offers it in the app's own
 * shape.
 */
const cottage = getFormattedClientAddress({
  name: 'Cottage',
  full_address: '7 Lakeshore Trail, Innisfil, ON, L9S 1A1',
  address: '7 Lakeshore Trail',
  city: 'Innisfil',
  state: 'ON',
  zip: 'L9S 1A1',
  country: 'Canada',
  latitude: 44.31,
  longitude: -79.53,
});

@Component({
  selector: 'bench-address',
  imports: [FormComponent, ReportsComponent, SelectorAddressComponent, ViewAddressComponent],
  template: `<div class="scroll-box">
    <div class="pad">
      <wnform [config]="form" [submition]="values" (wSubmit)="submit($event)" />
      <div class="card">
        <div class="card-in">
          <selector-address
            id="stored"
            [address]="address()"
            [useValidation]="true"
            (wChangeAddress)="address.set($event); reports.add('stored', $event)"
          />
          <p><view-address [address]="address()" /></p>
        </div>
      </div>
      <selector-address address="12 Millrace Road, Fernhollow, ON, L9F 2H4" [disabled]="true" />
      <bench-reports #reports />
    </div>
  </div>`,
})
export default class AddressScreen {
  /**
   * Can be read only once the view exists; the submit handler runs later than that.
   */
  private readonly reports = viewChild.required(ReportsComponent);

  /**
   * Starts from an empty address, so that fields not set here still have their defaults.
   */
  protected readonly address = signal<AddressInfo>({
    ...createEmptyAddress(),
    address: '3 Nursery Lane',
    city: 'Fernhollow',
    state: 'ON',
    zip: 'L9F 1K7',
    country: 'Canada',
    latitude: 44.352487,
    longitude: -79.525973,
  });

  /**
   * The form gets this very object as its submission, and the check below reads the address from
   * it.
   */
  protected readonly values: { site?: AddressInfo } = {};
  protected readonly form = inject(WFormService).getForm('addressBench', {
    components: [
      {
        name: 'Address',
        key: 'site',
        required: true,
        // Street, city and state must all be filled; the postal code and the coordinates don't
        // count. An address with a street and a city but an empty state gives false, as does no
        // address at all.
        valid: () =>
          !!(this.values.site?.address && this.values.site.city && this.values.site.state),
        fields: [
          { name: 'addresses', value: [cottage] },
          { name: 'Fault', value: 'Enter the street, the city and the state' },
        ],
      },
      { name: 'Button', fields: [{ name: 'Label', value: 'Save' }] },
    ],
  });

  protected submit(values: object): void {
    // Reported first, then the form is emptied for another try.
    this.reports().add('saved', values);
    this.form.clearSubmition();
  }
}
