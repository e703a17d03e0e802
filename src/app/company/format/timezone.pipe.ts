import { Pipe, PipeTransform } from '@angular/core';
import { offsetOf } from '../../core/dates';

/** Formats a zone with its present offset: "(GMT -04:00) America/Toronto". */
@Pipe({ name: 'timezone' })
export class TimezonePipe implements PipeTransform {
  transform(zone: string): string {
    return `(GMT ${offsetOf(zone)}) ${zone}`;
  }
}
