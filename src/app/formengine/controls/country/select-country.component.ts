import {
  Component,
  computed,
  inject,
  input,
  linkedSignal,
  OnInit,
  output,
  signal,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { GEOLOCATION } from '../../../core/platform/geolocation';
import { GeocodingService } from '../../../maps/geocoding.service';
import { GpsService } from '../../../maps/gps.service';
import { ConfigService } from '../../../company/config.service';
import { languageTags } from '../../../core/language/language';
import { WSelectComponent } from '../select/wselect.component';
import { Country, countryDialCodeTable, listCountries } from './countries';
import { flagOf } from './flag';

/** Picks the country of a phone number. The closed field shows the flag and the dial code. */
@Component({
  selector: 'select-country',
  imports: [TranslatePipe, WSelectComponent],
  template: `<wselect
      id="selectCountry"
      type="link"
      name="local"
      value="code"
      templateDom="country"
      [innerLabel]="'c.country' | translate"
      [items]="countries()"
      [set]="country()?.code"
      [searchable]="true"
      [searchBy]="['local', 'plain', 'name', 'dial_code']"
      [placeholder]="placeholder()"
      [disabled]="disabled()"
      [view]="closed"
      (modelChange)="choose($event)"
    />
    <ng-template #closed let-one>
      <img class="flag" [alt]="one.local" [src]="flagOf(one.code)" />
      <span class="num" dir="ltr" [id]="'selectCountryCode' + one.dial_code">
        {{ one.dial_code }}
      </span>
    </ng-template>`,
})
export class SelectCountryComponent implements OnInit {
  private readonly geocoding = inject(GeocodingService);
  private readonly geolocation = inject(GEOLOCATION);
  private readonly gps = inject(GpsService);
  private readonly lang = inject(ConfigService).lang;

  /** Code of the chosen country. Without one, the country is guessed from the position, or else is Canada. */
  readonly selected = input<string>();
  readonly disabled = input(false);
  readonly wChange = output<Country>();

  private readonly chosen = linkedSignal(this.selected);
  private readonly guessed = signal('CA');
  /** The shown country, which may be only a guess. */
  readonly country = computed(() => {
    const shown = this.chosen() || this.guessed();
    return countryDialCodeTable.find(({ code }) => code === shown);
  });

  protected readonly countries = computed(() => listCountries(languageTags[this.lang()] ?? 'en'));
  protected readonly flagOf = flagOf;

  ngOnInit(): void {
    if (!this.selected()) void this.guess();
  }

  protected choose(code: string): void {
    this.chosen.set(code);
    this.wChange.emit({ ...this.country()! });
  }

  /** Guesses the country from the device's position, but doesn't ask for permission just for a dial code. */
  private async guess(): Promise<void> {
    if (!(await this.geolocation.isAllowed())) return;
    const { latitude, longitude } = (await this.gps.getCurrentPosition()).coords;
    const found = await this.geocoding.getCountryByLatLng(latitude, longitude);
    const country = countryDialCodeTable.find(
      ({ code, name }) => code === found?.short_name || name === found?.long_name,
    );
    if (country) this.guessed.set(country.code);
  }

  // Part of the component's interface, not used by the app's screens.

  readonly placeholder = input<string>();
}
