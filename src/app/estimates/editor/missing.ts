import type { WorkingEstimate } from '../working-estimate.model';

/** An estimate can't be saved without lines, or with a bundle that has none. */
export const lacksLines = ({ items }: Pick<WorkingEstimate, 'items'>): boolean =>
  !items.length || items.some(({ type, items }) => type === 'bundle' && !items?.length);
