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
import { ConfigService } from '../../../signin/config.service';
import { languageTags } from '../../../signin/language';
import { WSelectComponent } from '../select/wselect.component';
import { Country, countryDialCodeTable, listCountries } from './countries';
import { flagOf } from './flag';

/** The country of a phone number. Closed, it shows the flag and the dial code. */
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

  /** The country's code. While there is none: where the device stands, or else Canada. */
  readonly selected = input<string>();
  readonly placeholder = input<string>();
  readonly disabled = input(false);
  readonly wChange = output<Country>();

  private readonly chosen = linkedSignal(this.selected);
  private readonly guessed = signal('CA');
  /** What is shown, also when nobody has chosen it. */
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

  /** A dial code isn't worth asking somebody for his position. */
  private async guess(): Promise<void> {
    if (!(await this.geolocation.isAllowed())) return;
    const { latitude, longitude } = (await this.gps.getCurrentPosition()).coords;
    const found = await this.geocoding.getCountryByLatLng(latitude, longitude);
    const country = countryDialCodeTable.find(
      ({ code, name }) => code === found?.short_name || name === found?.long_name,
    );
    if (country) this.guessed.set(country.code);
  }
}
