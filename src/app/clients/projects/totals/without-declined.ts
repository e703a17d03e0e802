import { DECLINED } from '../../../fieldwork/job-items/job-line';
import type { ServiceModel } from '../../../company/models/service.model';

/** The lines that count for an estimate's sums: the client doesn't pay for declined ones. */
export const withoutDeclined = (lines: ServiceModel[] = []): ServiceModel[] =>
  lines
    .filter(({ statusId }) => statusId !== DECLINED)
    .map((line) => (line.items ? { ...line, items: withoutDeclined(line.items) } : line));
