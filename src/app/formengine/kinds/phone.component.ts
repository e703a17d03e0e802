import { Component, computed, effect, inject, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../core/ui/icon.component';
import { ConfigService } from '../../signin/config.service';
import { languageTags } from '../../signin/language';
import { FocusDirective } from '../focus.directive';
import { listCountries, readPhone } from './phone-input';
import { TypedKind } from './typed-kind';

/** A number and its country, which goes into the submission under "country_" and the key. */
@Component({
  selector: 'form-phone',
  imports: [FocusDirective, IconComponent, TranslatePipe],
  templateUrl: './phone.component.html',
})
export class PhoneField extends TypedKind {
  private readonly lang = inject(ConfigService).lang;

  protected readonly countries = computed(() => listCountries(languageTags[this.lang()] ?? 'en'));
  protected readonly code = signal('CA');
  protected readonly country = computed(() =>
    this.countries().find(({ code }) => code === this.code()),
  );

  constructor() {
    super();
    effect(() => {
      const { component, submition } = this.context();
      submition['country_' + component.key] = this.country();
    });
  }

  protected type(box: HTMLInputElement): void {
    const { number, country } = readPhone(box.value, this.code());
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
