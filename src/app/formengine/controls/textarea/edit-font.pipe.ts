import { Pipe, PipeTransform } from '@angular/core';
import { toMarkup } from './markup';

/** Shows a text with markers: `<p [innerHTML]="note | editFont"></p>`. */
@Pipe({ name: 'editFont' })
export class EditFontPipe implements PipeTransform {
  transform(value: unknown): string {
    return toMarkup(value);
  }
}
