import type { EstimateStatus } from '../company/configuration.model';

/** The CSS classes that colour the status of an estimate. */
export function estimateTone({
  confirmed,
  declined,
  default: isNew,
}: Partial<EstimateStatus>): string {
  if (declined) return '_danger';
  if (confirmed) return '_ok';
  return isNew ? '' : '_warning _begun';
}
