import { inject, Service } from '@angular/core';
import { ConfigService } from '../../../signin/config.service';
import { formatPhone, FormattedPhone, isValidPhone, linksOfPhone } from './phone-format';
import { PhoneInput } from './phone-text';

/**
 * Whether a phone number is valid, and how the company writes it. It brings the numbering plans of all countries
 * along: what only shows a number asks `PhoneViewService`.
 */
@Service()
export class PhoneFormatService {
  private readonly config = inject(ConfigService);

  format({
    input,
    countryCode = this.config.countryCode(),
    pretifyExt,
  }: {
    input: PhoneInput;
    countryCode?: string;
    /** False keeps the "#" before an extension. */
    pretifyExt?: boolean;
  }): FormattedPhone {
    return formatPhone(input, countryCode, this.config.phone(), pretifyExt);
  }

  /** `countryCode`: two letters, "regional" for the company's, or "international". */
  isValid(number: string | null | undefined, countryCode = 'regional'): boolean {
    const company = this.config.countryCode();
    return isValidPhone(number ?? '', countryCode === 'regional' ? company : countryCode, company);
  }

  links(input: PhoneInput) {
    return linksOfPhone(input, this.config.countryCode(), this.config.phone());
  }
}
