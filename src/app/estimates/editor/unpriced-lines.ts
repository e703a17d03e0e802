import type { WorkingEstimate } from '../working-estimate.model';

/** The names of new lines without a price, which the client would get for nothing. A bundle costs what its lines cost. */
export const unpricedLines = ({ items }: Pick<WorkingEstimate, 'items'>): string[] =>
  items.filter(({ _id, price }) => !_id && !Number(price)).map(({ TI, name }) => TI?.title || name);
