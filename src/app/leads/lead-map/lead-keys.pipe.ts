/*
 * Gives templates the number of active filters, by default including hidden kinds.
 */
import { Pipe, PipeTransform } from '@angular/core';
import { countMapFilters } from './lead-map-filters';

@Pipe({ name: 'leadKeys' })
export class LeadKeysPipe implements PipeTransform {
  readonly transform = countMapFilters;
}
