import { inject, Pipe, PipeTransform } from '@angular/core';
import { DateInput, format, readDate } from '../../core/dates';
import { ConfigService } from '../config.service';
import { memoizedTransform } from '../../core/memoized-transform';

/** Formats a date by a pattern, or by the company's. Without a value it is now; numbers are milliseconds. */
@Pipe({ name: 'momentDate', pure: false })
export class MomentDatePipe implements PipeTransform {
  private readonly config = inject(ConfigService);

  readonly transform = memoizedTransform(
    (value?: DateInput, pattern?: string, useCompanyFormat?: boolean) =>
      format(
        value === undefined ? new Date() : readDate(value),
        useCompanyFormat ? this.config.dateFormat() : (pattern ?? 'YYYY-MM-DD'),
      ),
  );
}
