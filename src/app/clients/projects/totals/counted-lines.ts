import { DECLINED } from '../../../fieldwork/job-items/job-line';
import type { ServiceModel } from '../../../signin/models/service.model';

/** The lines that an estimate's sums are made of: the client doesn't pay for what was declined. */
export const countedLines = (lines: ServiceModel[] = []): ServiceModel[] =>
  lines
    .filter(({ statusId }) => statusId !== DECLINED)
    .map((line) => (line.items ? { ...line, items: countedLines(line.items) } : line));
