import { NgTemplateOutlet } from '@angular/common';
import {
  afterNextRender,
  Component,
  computed,
  effect,
  ElementRef,
  inject,
  Injector,
  input,
  linkedSignal,
  output,
  signal,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { MODAL_CONFIG } from '../../../core/modal/modal-config';
import { ModalService } from '../../../core/modal/modal.service';
import { KEYBOARD } from '../../../core/platform/keyboard';
import { deepEqual } from '../../../core/records';
import { IconComponent } from '../../../core/ui/icon.component';
import {
  type AddressInfo,
  createEmptyAddress,
  type GeocodingResult,
  getFormattedAddress,
} from '../../../maps/address.model';
import { GpsService } from '../../../maps/gps.service';
import { ConfigService } from '../../../company/config.service';
import type { ClientAddress } from '../../../company/models/client.model';
import { WInputComponent } from '../input/winput.component';
import {
  type AddressPart,
  corrected,
  type GivenAddress,
  isElsewhere,
  isGuessed,
  isSamePlace,
  readAddress,
  typedOver,
} from './address-rules';
import { GooglePlacesInputComponent } from './google-places-input.component';
import { TypedAddresses } from './typed-addresses.service';

const MAP_PICKER = 'mapPicker';

interface Held {
  value: AddressInfo;
  /** The address as it was given or picked, before the user typed over it. */
  original: AddressInfo;
}

/**
 * Asks for an address: in one line with suggestions, in a field for each part, or on the map. Every change is reported,
 * even without a picked suggestion. Projected content, such as a `fault`, stands below it.
 */
@Component({
  selector: 'selector-address',
  imports: [
    GooglePlacesInputComponent,
    IconComponent,
    NgTemplateOutlet,
    TranslatePipe,
    WInputComponent,
  ],
  templateUrl: './selector-address.component.html',
  host: { class: 'address-box', '(focusout)': 'leave($event)' },
  styleUrl: './selector-address.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class SelectorAddressComponent {
  readonly address = input<GivenAddress | string | null>();
  /** Saved addresses, which are suggested first. */
  readonly addresses = input<readonly ClientAddress[] | null>();
  /** Whether the address can't be unfolded into its parts. */
  readonly officeTask = input(false);
  readonly disabled = input(false);
  /** Whether the buttons for the parts and for the map are hidden. */
  readonly hideDetails = input(false);
  readonly showAdditionalInfo = input(true);
  readonly requiredIconAddress = input(false);
  /** Whether a form has refused the address. It marks the line, or the required parts that are empty. */
  readonly invalid = input(false);

  readonly wChangeAddress = output<AddressInfo>();
  readonly mapPickerOpened = output<void>();

  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  private readonly gps = inject(GpsService);
  private readonly keyboard = inject(KEYBOARD);
  private readonly modal = inject(ModalService);
  protected readonly config = inject(ConfigService);
  protected readonly hasMap = MAP_PICKER in inject(MODAL_CONFIG).modals;

  private readonly held = linkedSignal<AddressInfo, Held>({
    source: () => readAddress(this.address()),
    // a screen may bind back the address that was just reported
    computation: (given, previous) =>
      previous && deepEqual(given, previous.value.value)
        ? previous.value
        : { value: given, original: given },
  });
  protected readonly value = computed(() => this.held().value);

  protected readonly expanded = signal(!this.config.online());
  /**
   * Whether the address's parts are shown. A disabled address without buttons stays folded, as the user couldn't fold
   * it.
   */
  protected readonly showsParts = computed(
    () => this.expanded() && !(this.disabled() && this.hideDetails()),
  );
  private hasFilledFields = false;
  /** Whether the user should check the parts: they were guessed from the typed line, or some are missing. */
  protected needsCheck = false;
  private isOpeningMap = false;
  /** Whether the user has typed the additional information; otherwise it belongs to the given address. */
  private hasTypedInfo = false;

  protected readonly fields = computed(() => {
    const isZipRequired = this.config.isZipCodeMandatory();
    const field = (part: AddressPart, label: string, isRequired: boolean) => {
      const isPlace = part !== 'additionalInfo';
      const text = this.value()[part];
      const isEmpty = !text.trim();
      const isChecked = (isPlace && this.useValidation()) || (isRequired && this.invalid());
      return { part, label, text, isRequired, isPlace, isEmpty, isMarked: isEmpty && isChecked };
    };
    return [
      field('address', 'c.street', true),
      field('state', 'c.state', true),
      field('city', 'c.city', true),
      field('zip', 'c.zipCode', isZipRequired),
      ...(this.showAdditionalInfo() ? [field('additionalInfo', 'c.addInfo', false)] : []),
    ];
  });

  private readonly firstMissing = computed(() =>
    this.fields().find(({ isRequired, isEmpty }) => isRequired && isEmpty),
  );
  /** Whether an address that isn't empty lacks required parts, and these are folded away. */
  protected readonly hidesMissing = computed(
    () => !this.expanded() && !!this.value().fullAddress && !!this.firstMissing(),
  );

  constructor() {
    const typed = inject(TypedAddresses);
    effect((onCleanup) => {
      const { value, original } = this.held();
      const isTyped = !!value.address && !isSamePlace(value, original);
      if (isTyped) onCleanup(typed.add(() => this.locate(value)));
    });
    // Suggestions need the network, the fields don't. But nothing changes while the user types,
    // and parts that they have filled in are never folded away.
    effect(() => {
      const isOnline = this.config.online();
      if (this.host.querySelector('input:focus')) return;
      if (!isOnline || !this.hasFilledFields) this.expanded.set(!isOnline);
    });
    // The line doesn't show the additional information, so typing in it must not drop what the fields hold.
    effect(() => {
      this.expanded();
      this.needsCheck = false;
      this.held.update(({ value, original }) => ({
        value,
        original: { ...original, additionalInfo: value.additionalInfo },
      }));
    });
  }

  /** Focuses the address. If it has been started, it unfolds and focuses the first missing part. */
  focus(): void {
    const missing = this.firstMissing();
    if (missing && this.value().fullAddress && !this.officeTask()) this.expanded.set(true);
    const selector = this.expanded() && missing ? `input[name="${missing.part}"]` : 'input';
    afterNextRender(() => this.host.querySelector<HTMLElement>(selector)?.focus(), {
      injector: this.injector,
    });
  }

  protected toggle(): void {
    this.expanded.update((expanded) => !expanded);
    if (!this.config.online()) this.focus(); // the button goes
  }

  protected editLine(line: string): void {
    const { original } = this.held();
    if (!line.trim()) return this.clear();
    const typed = typedOver(original, line, this.config.office().country);
    this.edit(typed);
    this.needsCheck = !!this.firstMissing() || isGuessed(typed, original);
  }

  /** Unfolds guessed or missing parts when the user leaves the address, so that they can be checked or added. */
  protected leave({ relatedTarget }: FocusEvent): void {
    // Unfolding between press and release would move the pressed button away from the pointer.
    if (document.body.matches(':active')) {
      document.addEventListener('mouseup', ({ target }) => this.unfoldParts(target), {
        once: true,
      });
    } else this.unfoldParts(relatedTarget);
  }

  /** Unfolds the parts that need a check, unless the focus or the click is still inside the component. */
  protected unfoldParts(target?: EventTarget | null): void {
    const isInside = this.host.contains((target ?? document.activeElement) as Node | null);
    if (!this.needsCheck || this.officeTask() || isInside) return;
    this.hasFilledFields = true;
    this.expanded.set(true);
  }

  protected editPart(part: AddressPart, text: string): void {
    this.hasFilledFields = true;
    this.hasTypedInfo ||= part === 'additionalInfo';
    this.edit(corrected(this.held().original, { ...this.value(), [part]: text }));
  }

  /**
   * Looks up the position of a typed address. A known position is only replaced by that of a house, not of the town.
   */
  private async locate(address: AddressInfo): Promise<void> {
    const { address: street, city, state, zip, latitude } = address;
    const parts = { street, city, state, zip };
    const { lat, lng } = await this.config.geocodeAddress(parts, !!latitude);
    if (lat && lng && this.value() === address)
      this.choose({ ...address, latitude: lat, longitude: lng });
  }

  protected pick(place: GeocodingResult): void {
    this.take(getFormattedAddress(place));
  }

  protected clear(): void {
    this.choose({ ...createEmptyAddress(), country: this.value().country });
  }

  protected async openMap(): Promise<void> {
    if (this.isOpeningMap) return;
    this.isOpeningMap = true;
    this.mapPickerOpened.emit();
    await this.keyboard.hide().catch(console.error);
    this.isOpeningMap = false;
    const address = { ...this.value() };
    this.modal.open({
      component: MAP_PICKER,
      class: '_map-picker _with-map',
      address,
      addresses: this.addresses(),
      latitude: address.latitude || this.gps.latitude(),
      longitude: address.longitude || this.gps.longitude(),
      addressSelected: (chosen: AddressInfo) => this.take(readAddress(chosen)),
    });
  }

  /**
   * Takes an address that the user has picked, and keeps the additional information. At another place only what the user
   * has typed is kept, and shown, as it may be wrong there.
   */
  private take(picked: AddressInfo): void {
    const { value, original } = this.held();
    // what a typed line has added there is part of the picked address
    const { additionalInfo } = this.showsParts() ? value : original;
    const isOther = isElsewhere(picked, original);
    const kept = isOther && !this.hasTypedInfo ? '' : additionalInfo;
    this.choose({ ...picked, additionalInfo: picked.additionalInfo || kept });
    if (!kept || !isOther) return;
    this.needsCheck = true;
    this.unfoldParts();
  }

  private edit(value: AddressInfo): void {
    this.held.update(({ original }) => ({ value, original }));
    this.formDataChange.emit({ ...value });
    this.wChangeAddress.emit({ ...value });
  }

  private choose(value: AddressInfo): void {
    this.needsCheck = false;
    this.held.set({ value, original: value });
    this.wChangeAddress.emit({ ...value });
  }

  // Part of the component's interface, not used by the app's screens.

  /** Whether street, state, city and zip are marked while they are empty. */
  readonly useValidation = input(false);

  /** Emits the changed address like `wChangeAddress`, but only for changes made by typing. */
  readonly formDataChange = output<AddressInfo>();
}
