import { Pipe, PipeTransform } from '@angular/core';

/** Hours: whole ones without decimals, all others with two. What is no number stays as it is. */
@Pipe({ name: 'time' })
export class TimePipe implements PipeTransform {
  transform(value: unknown): string {
    const hours = parseFloat(String(value));
    if (isNaN(hours)) return String(value ?? '');
    return Number.isInteger(hours) ? String(hours) : hours.toFixed(2);
  }
}
