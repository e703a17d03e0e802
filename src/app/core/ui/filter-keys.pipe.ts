/*
 * Offers `countFilters` to templates; as a pure pipe it counts again only when it gets another
 * record object, not when the same one is changed in place.
 */
import { Pipe, PipeTransform } from '@angular/core';
import { countFilters } from './filter-keys';

@Pipe({ name: 'filterKeys' })
export class FilterKeysPipe implements PipeTransform {
  readonly transform = countFilters;
}
