import { Component, computed, effect, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { Country, countryDialCodeTable } from '../controls/country/countries';
import { SelectCountryComponent } from '../controls/country/select-country.component';
import { FaultComponent } from '../fault.component';
import { FocusDirective } from '../focus.directive';
import { makeReactive } from '../reactive';
import { readPhone } from './phone-input';
import { TypedKind } from './typed-kind';

/**
 * A field for a phone number and its country. The country is stored in the submission under "country_" and the field's
 * key.
 */
@Component({
  selector: 'form-phone',
  imports: [FaultComponent, FocusDirective, SelectCountryComponent, TranslatePipe],
  templateUrl: './phone-field.component.html',
})
export class PhoneField extends TypedKind {
  private readonly picker = viewChild.required(SelectCountryComponent);

  private readonly countryKey = computed(() => 'country_' + this.component().key);
  /** The country that the picker has guessed, as stored in the submission. */
  private guessed?: Partial<Country>;
  /** Code of the chosen country; undefined while it is only guessed by the picker. */
  protected readonly code = computed(() => {
    const key = this.countryKey();
    const country = makeReactive(this.context().submition, [key])[key] as Country | undefined;
    return country === this.guessed ? undefined : country?.code;
  });

  constructor() {
    super();
    effect(() => {
      const [{ submition }, key] = [this.context(), this.countryKey()];
      if (!this.code()) submition[key] = this.guessed = { ...this.picker().country() };
    });
  }

  protected choose(code: string): void {
    const country = countryDialCodeTable.find((one) => one.code === code);
    this.context().submition[this.countryKey()] = { ...country };
  }

  protected type(box: HTMLInputElement): void {
    // the picker hears of a new code only with the next frame, and fingers may be quicker
    const known = this.code() ?? this.picker().country()?.code ?? '';
    const { number, country } = readPhone(box.value, known);
    if (number !== box.value) {
      const behindCaret = box.value.length - (box.selectionEnd ?? 0);
      const caret = Math.max(0, number.length - behindCaret);
      box.value = number;
      box.setSelectionRange(caret, caret);
    }
    this.choose(country);
    this.edit(number);
  }
}
