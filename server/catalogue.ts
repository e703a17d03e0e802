/** What the company sells, and the crews and machines that it works with. */
import type { Addon, CatalogueItem, Crew } from './records.ts';
import { type Row, type Store, table } from './store.ts';

export const crewTypes = table<Row & Omit<Crew, 'crew_id'>>('crew_types');

export function favourites(_: Store): CatalogueItem[] {
  return [];
}

export function addons(_: Store): Addon[] {
  return [];
}
