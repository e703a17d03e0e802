import { pricedLines } from '../pricing/totals';
import type { WorkingEstimate } from '../working-estimate.model';

/** The names of new lines without a price, which the client would get for nothing. Those of a bundle are among them. */
export const unpricedLines = ({ items }: Pick<WorkingEstimate, 'items'>): string[] =>
  pricedLines(items)
    .filter(({ _id, price }) => !_id && !Number(price))
    .map(({ TI, name }) => TI?.title || name);
