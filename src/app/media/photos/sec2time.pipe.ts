import { Pipe, PipeTransform } from '@angular/core';

/** Shows seconds as a clock: "01:01", and from an hour on "01:00:00". */
@Pipe({ name: 'sec2time' })
export class Sec2TimePipe implements PipeTransform {
  transform(value: unknown): string {
    const seconds = Number.isFinite(value) ? Math.floor(value as number) : 0;
    const hours = Math.floor(seconds / 3600);
    const parts = [...(hours ? [hours] : []), Math.floor(seconds / 60) % 60, seconds % 60];
    return parts.map((part) => String(part).padStart(2, '0')).join(':');
  }
}
