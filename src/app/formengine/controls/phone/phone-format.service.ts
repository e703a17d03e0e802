import { inject, Service } from '@angular/core';
import { ConfigService } from '../../../company/config.service';
import { formatPhone, FormattedPhone, isValidPhone, linksOfPhone } from './phone-format';
import { PhoneInput } from './phone-text';

/**
 * Validates phone numbers, and formats them as the company does. It includes the numbering plans of all countries; to
 * only show a number, use `PhoneViewService`, which loads it on demand.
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
    /** Whether the "#" before an extension is replaced by "ext."; true by default. */
    pretifyExt?: boolean;
  }): FormattedPhone {
    return formatPhone(input, countryCode, this.config.phone(), pretifyExt);
  }

  /**
   * Whether a number is valid. `countryCode` has two letters, or is "regional" for the company's country, or
   * "international".
   */
  isValid(number: string | null | undefined, countryCode = 'regional'): boolean {
    const company = this.config.countryCode();
    return isValidPhone(number ?? '', countryCode === 'regional' ? company : countryCode, company);
  }

  links(input: PhoneInput) {
    return linksOfPhone(input, this.config.countryCode(), this.config.phone());
  }
}
