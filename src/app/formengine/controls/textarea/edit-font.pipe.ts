import { Pipe, PipeTransform } from '@angular/core';
import { toMarkup } from './markup';

/** Converts a text with markers for bold, italic and underline to HTML: `<p [innerHTML]="note | editFont"></p>`. */
@Pipe({ name: 'editFont' })
export class EditFontPipe implements PipeTransform {
  transform(value: unknown): string {
    return toMarkup(value);
  }
}
