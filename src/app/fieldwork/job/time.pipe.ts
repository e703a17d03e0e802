import { Pipe, PipeTransform } from '@angular/core';

/** Formats hours: whole ones without decimals, others with two. A value that isn't a number stays as it is. */
@Pipe({ name: 'time' })
export class TimePipe implements PipeTransform {
  transform(value: unknown): string {
    const hours = parseFloat(String(value));
    if (isNaN(hours)) return String(value ?? '');
    return Number.isInteger(hours) ? String(hours) : hours.toFixed(2);
  }
}
