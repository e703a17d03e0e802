import type { WorkorderStatus } from '../signin/configuration.model';

/** The classes that colour the state of a work order. */
export function workorderTone({ finished, default: isNew }: Partial<WorkorderStatus>): string {
  if (finished) return '_ok';
  return isNew ? '' : '_warning _begun';
}
