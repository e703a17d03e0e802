import type { WorkingEstimate } from '../working-estimate.model';

/** Whether an estimate can't be saved because it has no lines, or a bundle without lines. */
export const lacksLines = ({ items }: Pick<WorkingEstimate, 'items'>): boolean =>
  !items.length || items.some(({ type, items }) => type === 'bundle' && !items?.length);
