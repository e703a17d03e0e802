import { Pipe, PipeTransform } from '@angular/core';

/** A label before its value. In French, a no-break space stands before the colon. */
@Pipe({ name: 'colon' })
export class ColonPipe implements PipeTransform {
  transform(label: string): string {
    return label + (document.documentElement.lang.startsWith('fr') ? '\u00a0:' : ':');
  }
}
