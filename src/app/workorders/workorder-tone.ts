import type { WorkorderStatus } from '../company/configuration.model';

/** CSS classes that colour the status of a work order. */
export function workorderTone({ finished, default: isNew }: Partial<WorkorderStatus>): string {
  if (finished) return '_ok';
  return isNew ? '' : '_warning _begun';
}
