import { inject, Pipe, PipeTransform } from '@angular/core';
import { memoizedTransform } from '../../../core/memoized-transform';
import { PhoneInput } from './phone-text';
import { PhoneViewService } from './phone-view.service';

/** A phone number as the company writes it. Put it into `<bdi dir="ltr">`. */
@Pipe({ name: 'phone', pure: false })
export class PhonePipe implements PipeTransform {
  private readonly phones = inject(PhoneViewService);

  readonly transform = memoizedTransform((phone: PhoneInput) => this.phones.show(phone).text);
}
