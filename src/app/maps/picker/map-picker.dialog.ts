/*
 * Lets the user settle on one address and hands it to `addressSelected`. Suggestions, taps, the
 * device's position and clearing all go through `choose`, which sets `chosen` and, given a
 * position, `marked` and the camera; the search text, the marker and the submit check are derived
 * from these signals. Look-ups for taps and for the device are asynchronous and share the `search`
 * signal: after waiting, each compares the object it started with to `search`, and drops its
 * answer if another action came in between. `submit` passes the address on before it closes the
 * dialog.
 */
import {
  Component,
  computed,
  DestroyRef,
  inject,
  input,
  linkedSignal,
  signal,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { type AlertOptions, AlertService } from '../../core/alert/alert.service';
import { GEOLOCATION, isLocationRefused } from '../../core/platform/geolocation';
import { IconComponent } from '../../core/ui/icon.component';
import {
  type GivenAddress,
  lineOf,
  readAddress,
} from '../../formengine/controls/address/address-rules';
import { GooglePlacesInputComponent } from '../../formengine/controls/address/google-places-input.component';
import { ConfigService } from '../../company/config.service';
import type { ClientAddress } from '../../company/models/client.model';
import { UxService } from '../../company/ux.service';
import type { AddressInfo, GeocodingResult } from '../address.model';
import { GeocodingService } from '../geocoding.service';
import type { CameraConfig, LatLng, MapMarker } from '../map-marker';
import { MapComponent } from '../map/map.component';
import type { MapPoint } from '../view/view.model';
import { keepInput } from '../../formengine/kept-input.effect';

const ZOOM = 17;
/** Milliseconds that a look-up may take without an alert. */
const QUICK_LOOKUP = 100;

/** The position of an address; undefined when a coordinate is missing or 0. */
const placeOf = ({ latitude: lat, longitude: lng }: AddressInfo) =>
  lat && lng ? { lat, lng } : undefined;

/** Dialog in which the user chooses an address: by typing it, by tapping the map, or by the device's position. */
@Component({
  selector: 'map-picker-modal',
  imports: [GooglePlacesInputComponent, IconComponent, MapComponent, TranslatePipe],
  templateUrl: './map-picker.dialog.html',
  styleUrl: './map-picker.dialog.css',
  encapsulation: ViewEncapsulation.None,
})
export class MapPickerModalComponent {
  readonly address = input<(GivenAddress & { street?: string | null }) | null>();
  /** The client's saved addresses, which are suggested first. */
  readonly addresses = input<readonly ClientAddress[] | null>();
  /**
   * Latitude at which the map opens when the address has no position. Without it and `longitude` it opens over the
   * office.
   */
  readonly latitude = input<number | string | null>();
  readonly longitude = input<number | string | null>();
  readonly addressSelected = input<(address: AddressInfo) => void>();
  readonly close = input.required<() => void>();

  private readonly alert = inject(AlertService);
  private readonly config = inject(ConfigService);
  private readonly geocoding = inject(GeocodingService);
  private readonly geolocation = inject(GEOLOCATION);
  private readonly translate = inject(TranslateService);
  private readonly map = viewChild.required(MapComponent);

  /**
   * The text may come in `street` instead. An empty `address` is kept, as `??` passes over only
   * null and undefined.
   */
  private readonly given = computed(() => {
    const given = this.address();
    return readAddress({ ...given, address: given?.address ?? given?.street });
  });
  /**
   * Each coordinate falls back by itself, and `||` also passes over 0 and NaN: a latitude of
   * '49.2' gives 49.2, while null becomes 0 and so gives the office's.
   */
  protected readonly firstCamera = computed<CameraConfig>(() => {
    const { lat, lon } = this.config.office();
    const coordinate = placeOf(this.given()) ?? {
      lat: Number(this.latitude()) || Number(lat),
      lng: Number(this.longitude()) || Number(lon),
    };
    return { coordinate, zoom: ZOOM };
  });

  /**
   * Can be set by the user's choice, but a new value of `given` replaces that choice.
   */
  protected readonly chosen = linkedSignal(this.given);
  /** Text in the search box. The user may have typed over the chosen address. */
  protected readonly line = linkedSignal({ source: this.chosen, computation: lineOf });
  /**
   * Text typed over the address blocks submitting until it equals one of the address's two written
   * forms again. An address with a missing coordinate, or one of 0, doesn't pass either.
   */
  protected readonly canSubmit = computed(() => {
    if (this.search()) return false; // the old address would be set in place of the one being looked up
    const chosen = this.chosen();
    const isShown = [lineOf(chosen), chosen.fullAddress].includes(this.line());
    return isShown && !!placeOf(chosen) && !!chosen.fullAddress;
  });

  /**
   * Kept apart from `chosen`, because an address without a position leaves the marker where it
   * was, and a device search marks the measured position instead of the address's own.
   */
  private readonly marked = linkedSignal(() => placeOf(this.given()));
  protected readonly markers = computed<MapMarker[]>(() => {
    const coordinate = this.marked();
    const marker = { mId: 'mapPickerMarker', id: 'mapPickerMarker', inert: true };
    return coordinate ? [{ ...marker, coordinate }] : [];
  });
  /**
   * Falls back on the two inputs while there is no marker, but not on the office. 49.28 is written
   * as '49.280000', and a missing value as '-', since parsing 'null' or 'undefined' gives NaN.
   */
  protected readonly position = computed(() => {
    const { lat, lng } = this.marked() ?? { lat: this.latitude(), lng: this.longitude() };
    const written = (degrees: unknown) => {
      const number = parseFloat(String(degrees));
      return Number.isFinite(number) ? number.toFixed(6) : '-';
    };
    return { latitude: written(lat), longitude: written(lng) };
  });

  /** The present search and its alert. A newer choice replaces it, and its answer is dropped. */
  private readonly search = signal<{ by: 'tap' | 'device'; alert: AlertOptions } | null>(null);
  protected readonly isLocating = computed(() => this.search()?.by === 'device');

  constructor() {
    keepInput({ values: () => ({ address: this.line() }) });
    const { mapInModalIsActive } = inject(UxService);
    const markPage = (isOpen: boolean) => {
      mapInModalIsActive.set(isOpen);
      document.body.classList.toggle('_map-picker-modal', isOpen);
    };
    markPage(true);
    inject(DestroyRef).onDestroy(() => {
      markPage(false);
      // Once the search is ended, an answer that arrives after the dialog is destroyed no longer
      // matches it and is dropped.
      this.endSearch();
    });
  }

  protected pickSuggestion(place: GeocodingResult): void {
    const address = this.geocoding.getFormattedAddress(place);
    this.choose(address, placeOf(address));
  }

  /**
   * Ends the look-up first, so that a late answer can't overwrite what is being typed. `chosen`
   * stays as it is, and `canSubmit` compares the new text with it.
   */
  protected type(text: string): void {
    this.endSearch();
    this.line.set(text);
  }

  /**
   * No position is passed, so the marker and the camera stay where they are.
   */
  protected clear(): void {
    this.choose(this.geocoding.createEmptyAddress());
  }

  /**
   * A tap replaces a running device search, but not the look-up of an earlier tap.
   */
  protected async pickPoint({ latitude, longitude }: MapPoint): Promise<void> {
    if (this.search()?.by === 'tap') return;
    // Taps are ignored until the lookup ends, so the alert stays as long.
    const text = this.translate.instant('a.fetchingAddress');
    const search = this.startSearch('tap', { text, timeout: 0 });
    // If the answer takes 60 milliseconds, no alert appears: when the timer fires, `search` no
    // longer holds this object.
    setTimeout(() => this.search() === search && this.alert.loading(search.alert), QUICK_LOOKUP);
    const address = readAddress(await this.geocoding.getAddressByLatLng(latitude, longitude));
    if (this.search() !== search) return;
    if (address.fullAddress && !placeOf(address)) {
      console.warn('No valid address found for the given coordinates.');
    }
    this.chooseFound(address, placeOf(address));
  }

  protected async pickOwnPosition(): Promise<void> {
    if (this.isLocating()) return;
    const text = this.translate.instant('a.gettingLocation');
    const search = this.startSearch('device', { text, timeout: 10_000 });
    this.alert.loading(search.alert);
    try {
      const { coords } = await this.geolocation.fix({ enableHighAccuracy: true, timeout: 20_000 });
      const { latitude: lat, longitude: lng } = coords;
      const address = readAddress(await this.geocoding.getAddressByLatLng(lat, lng));
      // The marker goes to the measured position, but submitting still needs coordinates in the
      // address itself.
      if (this.search() === search) this.chooseFound(address, { lat, lng });
    } catch (error) {
      // The failure of a search that was replaced or ended is not reported, as the user has moved
      // on to something else.
      if (this.search() !== search) return;
      this.endSearch();
      this.alert.error(
        isLocationRefused(error)
          ? this.translate.instant('a.toTrackLocationNeedsEnabled')
          : (error as Error).message || this.translate.instant('a.locationNotFound'),
      );
    }
  }

  protected submit(): void {
    if (!this.canSubmit()) return;
    this.addressSelected()?.(this.chosen());
    this.close()();
  }

  protected tellNotFound(): void {
    this.alert.warning(this.translate.instant('a.locationNotFound'));
  }

  /**
   * `choose` has to come first: it ends the search, and as `canSubmit` is false during a search,
   * the user would otherwise be warned about every address.
   */
  private chooseFound(address: AddressInfo, place?: LatLng): void {
    this.choose(address, place);
    if (!this.canSubmit()) this.tellNotFound();
  }

  /** Chooses an address, and moves the marker to its position. Without a position, the marker stays where it is. */
  private choose(address: AddressInfo, coordinate?: LatLng): void {
    this.endSearch();
    // This also resets `line` to the text of the new address, whatever was typed before.
    this.chosen.set(address);
    if (!coordinate) return;
    this.marked.set(coordinate);
    void this.map().setCamera({ coordinate, zoom: ZOOM, animate: true, animationDuration: 0.5 });
  }

  /**
   * Callers recognise their search by the identity of the returned object, since two taps can give
   * objects with equal contents. Showing the alert is left to them.
   */
  private startSearch(by: 'tap' | 'device', alert: AlertOptions) {
    this.endSearch();
    const search = { by, alert };
    this.search.set(search);
    return search;
  }

  private endSearch(): void {
    // The alert is reached through `search`, so it is closed before the signal is cleared.
    this.search()?.alert.close?.();
    this.search.set(null);
  }
}
