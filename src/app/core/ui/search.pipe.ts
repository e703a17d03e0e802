// Part of the app's interface, not used by its screens.

import { Pipe, PipeTransform } from '@angular/core';
import { search } from './search';

/** Filters a list by a search text. Recomputes when an argument is replaced, not when a list changes in place. */
@Pipe({ name: 'search' })
export class SearchPipe implements PipeTransform {
  readonly transform = search;
}
