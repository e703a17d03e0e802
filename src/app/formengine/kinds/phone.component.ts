import { Component, effect, OnInit, signal, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { Country } from '../controls/country/countries';
import { SelectCountryComponent } from '../controls/country/select-country.component';
import { FocusDirective } from '../focus.directive';
import { readPhone } from './phone-input';
import { TypedKind } from './typed-kind';

/** A number and its country, which goes into the submission under "country_" and the key. */
@Component({
  selector: 'form-phone',
  imports: [FocusDirective, SelectCountryComponent, TranslatePipe],
  templateUrl: './phone.component.html',
})
export class PhoneField extends TypedKind implements OnInit {
  private readonly picker = viewChild.required(SelectCountryComponent);

  /** None until the user has chosen one or typed a number: so long the picker may guess. */
  protected readonly code = signal<string | undefined>(undefined);

  constructor() {
    super();
    effect(() => {
      const { component, submition } = this.context();
      submition['country_' + component.key] = { ...this.picker().country() };
    });
  }

  ngOnInit(): void {
    const { component, submition } = this.context();
    this.code.set((submition['country_' + component.key] as Country | undefined)?.code);
  }

  protected type(box: HTMLInputElement): void {
    const { number, country } = readPhone(box.value, this.picker().country()?.code ?? '');
    if (number !== box.value) {
      const behindCaret = box.value.length - (box.selectionEnd ?? 0);
      const caret = Math.max(0, number.length - behindCaret);
      box.value = number;
      box.setSelectionRange(caret, caret);
    }
    this.code.set(country);
    this.edit(number);
  }
}
