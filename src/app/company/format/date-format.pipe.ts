import { inject, Pipe, PipeTransform } from '@angular/core';
import { DateInput, DateMode, formatDate } from '../../core/dates';
import { ConfigService } from '../config.service';
import { memoizedTransform } from '../../core/memoized-transform';

/** Formats a record's date or time as the company writes it. */
@Pipe({ name: 'dateFormat', pure: false })
export class DateFormatPipe implements PipeTransform {
  private readonly config = inject(ConfigService);

  readonly transform = memoizedTransform((value: DateInput, mode: DateMode = 'all') =>
    formatDate(this.config, value, mode),
  );
}
