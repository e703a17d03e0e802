import { pricedLines } from '../pricing/totals';
import type { WorkingEstimate } from '../working-estimate.model';

type Lines = Pick<WorkingEstimate, 'items'>;

const unpricedIn = ({ items }: Lines) => pricedLines(items).filter(({ price }) => !Number(price));

/**
 * The names of lines without a price, which the client would get for nothing. Those of a bundle are among them, but not
 * those that had none before the user began (`before`).
 */
export function unpricedLines(estimate: Lines, before: Lines = { items: [] }): string[] {
  const known = unpricedIn(before).map(({ _id }) => _id);
  return unpricedIn(estimate)
    .filter(({ _id }) => !_id || !known.includes(_id))
    .map(({ TI, name }) => TI?.title || name);
}
