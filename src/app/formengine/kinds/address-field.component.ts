/*
 * Connects the address selector to a form's submission. The selector draws the stored address, or
 * the setting `addressInfo` while nothing is stored, and what the user changes goes through
 * `change` into the submission and on to the screen and the form. The office task flag may be a
 * plain value or a stream, and both end up in one signal.
 */
import { Component, computed, effect, OnInit, signal } from '@angular/core';
import { from, type ObservableInput, of } from 'rxjs';
import type { AddressInfo } from '../../maps/address.model';
import type { ClientAddress } from '../../company/models/client.model';
import { type GivenAddress, readAddress } from '../controls/address/address-rules';
import { SelectorAddressComponent } from '../controls/address/selector-address.component';
import { FaultComponent } from '../fault.component';
import { ControlKind } from './control-kind';

@Component({
  selector: 'form-address',
  imports: [FaultComponent, SelectorAddressComponent],
  template: `
    <selector-address
      #control
      [id]="'formAddressBox_' + key()"
      [attr.title]="label() || null"
      [address]="address()"
      [addresses]="addresses()"
      [requiredIconAddress]="isRequired()"
      [hideDetails]="!!setting('hideDetails')"
      [showAdditionalInfo]="!!setting('showAdditionalInfo')"
      [officeTask]="isOfficeTask()"
      [disabled]="isDisabled()"
      [invalid]="isAtFault()"
      (wChangeAddress)="change($event)"
      (mapPickerOpened)="call('onMapPickerOpened')"
    >
      <app-fault [text]="faultText()" />
    </selector-address>
  `,
})
export class AddressField extends ControlKind implements OnInit {
  /** The address, always as a new record, so that one that was changed in place is redrawn. */
  protected readonly address = computed(() =>
    readAddress(this.stored<GivenAddress | string>() || this.setting<GivenAddress>('addressInfo')),
  );
  protected readonly addresses = computed(() => this.setting<ClientAddress[]>('addresses'));
  protected readonly isOfficeTask = signal(false);

  constructor() {
    super();
    // Computed apart, so that the effect subscribes again only when this setting itself changes.
    const officeTask = computed(() => this.setting<ObservableInput<unknown>>('officeTask'));
    effect((onCleanup) => {
      const given = officeTask();
      // Strings must not reach `from`, which would emit them letter by letter; they go through
      // `of`, as do null and undefined, which give false.
      const values = given && typeof given === 'object' ? from(given) : of(given);
      const subscription = values.subscribe((value) => this.isOfficeTask.set(!!value));
      onCleanup(() => subscription.unsubscribe());
    });
  }

  ngOnInit(): void {
    const { set } = this.component();
    // Replaces a value already in the submission, and reports no change. Only undefined means that
    // there is nothing to set.
    if (set !== undefined) this.write(set);
  }

  /** Whether the address has a street, as a cleared address is still a record. */
  protected override isFilled(): boolean {
    // Reads the submission alone: an address that is merely shown from `addressInfo` doesn't
    // satisfy `required`, nor does a street of spaces.
    return !!readAddress(this.stored<GivenAddress | string>()).address.trim();
  }

  protected change(address: AddressInfo): void {
    // Written first, so that `onChange` finds the new address in the submission; the form is told
    // last, after whatever the screen did in response.
    this.write(address);
    this.call('onChange', address);
    this.context().wChange();
  }
}
