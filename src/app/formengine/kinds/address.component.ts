/*
 * Puts the address selector into a form and lends the form's component two functions, `focus` and
 * `valid`, which work on this field while it exists. Data runs from the submission through
 * `address` to the selector, and back through `change`. The setting `officeTask` is followed
 * separately, as it can be a value or something to subscribe to.
 */
import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  OnInit,
  signal,
  viewChild,
} from '@angular/core';
import { from, type ObservableInput, of } from 'rxjs';
import type { AddressInfo } from '../../maps/address.model';
import type { ClientAddress } from '../../signin/models/client.model';
import { type GivenAddress, readAddress } from '../controls/address/address-rules';
import { SelectorAddressComponent } from '../controls/address/selector-address.component';
import { ControlKind } from './control-kind';

@Component({
  selector: 'form-address',
  imports: [SelectorAddressComponent],
  template: `
    <selector-address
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
      @if (faultText(); as fault) {
        <span class="fault" role="alert">{{ fault }}</span>
      }
    </selector-address>
  `,
})
export class AddressField extends ControlKind implements OnInit {
  /**
   * Reading it before the view exists throws, so it is read only inside functions that run later.
   */
  private readonly box = viewChild.required(SelectorAddressComponent);
  private readonly destroyRef = inject(DestroyRef);

  /** A record of its own each time, so that one changed in place is drawn too. */
  protected readonly address = computed(() =>
    readAddress(this.stored<GivenAddress | string>() || this.setting<GivenAddress>('addressInfo')),
  );
  protected readonly addresses = computed(() => this.setting<ClientAddress[]>('addresses'));
  protected readonly isOfficeTask = signal(false);

  constructor() {
    super();
    const officeTask = computed(() => this.setting<ObservableInput<unknown>>('officeTask'));
    effect((onCleanup) => {
      const given = officeTask();
      // A plain true arrives at once through `of`, while a stream may emit later and leaves the
      // flag as it was until then.
      const values = given && typeof given === 'object' ? from(given) : of(given);
      const subscription = values.subscribe((value) => this.isOfficeTask.set(!!value));
      // Runs before the effect subscribes to another source and when the field is destroyed, so an
      // old source can't go on setting the flag.
      onCleanup(() => subscription.unsubscribe());
    });
    // The first moment at which the selector can take the focus.
    afterNextRender(() => this.component().focused && this.box().focus());
  }

  ngOnInit(): void {
    const component = this.component();
    // Done before the first drawing, so the selector starts with this address; neither `onChange`
    // nor `wChange` is called for it.
    if (component.set !== undefined) this.write(component.set);
    component.focus = () => this.box().focus();
    // A check that the component already has takes precedence, and as nothing is registered for it
    // below, it also stays when the field goes.
    if (component.valid) return;
    // a cleared address is still a record
    component.valid = () => !!readAddress(this.stored<GivenAddress | string>()).address.trim();
    // The component's record can outlive the field. A check left on it would pass for the screen's
    // own at the next opening, and would go on reading through the destroyed field.
    this.destroyRef.onDestroy(() => delete component.valid);
  }

  protected change(address: AddressInfo): void {
    // The submission has to hold the address before anyone is told of it.
    this.write(address);
    this.call('onChange', address);
    this.context().wChange();
  }
}
