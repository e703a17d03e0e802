import { Pipe, PipeTransform } from '@angular/core';

/** Writes a label with a colon, to stand before its value. In French, a no-break space precedes the colon. */
@Pipe({ name: 'colon' })
export class ColonPipe implements PipeTransform {
  transform(label: string): string {
    return label + (document.documentElement.lang.startsWith('fr') ? '\u00a0:' : ':');
  }
}
