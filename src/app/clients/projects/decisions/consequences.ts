import { cents } from '../../../core/money';
import { areIdsEqual } from '../../../core/records';
import type { EstimateModel } from '../../../signin/models/estimate.model';
import type { ProjectStage } from '../project.model';
import type { Status } from '../status/status-change';

/** A record that came of a lead. */
export interface ProjectRecord {
  stage: Exclude<ProjectStage, 'lead'>;
  id: number;
  no: string;
  /** With tax; a work order has none of its own. */
  total?: number;
  isPaid: boolean;
}

function recordsOf(estimate?: EstimateModel): ProjectRecord[] {
  if (!estimate) return [];
  const { workorder, invoices = [] } = estimate;
  const billed = ({ _id, no, calculation }: Pick<EstimateModel, '_id' | 'no'> & Sums) => ({
    id: _id,
    no: String(no ?? _id),
    total: calculation?.total,
    isPaid: Number(calculation?.totalPaid) > 0,
  });
  return [
    { stage: 'estimate', ...billed(estimate) },
    ...(workorder
      ? [
          {
            stage: 'workorder' as const,
            id: workorder._id,
            no: String(workorder.no),
            isPaid: false,
          },
        ]
      : []),
    ...invoices.map((invoice) => ({ stage: 'invoice' as const, ...billed(invoice) })),
  ];
}

type Sums = Partial<Pick<EstimateModel, 'calculation'>>;

/** What is gone once a record of the project is deleted: the record, unless it is the lead, and what came of it. */
export function goneWith(
  stage: ProjectStage,
  id: number,
  estimate: EstimateModel | undefined,
): ProjectRecord[] {
  const all = recordsOf(estimate);
  if (stage === 'lead') return all;
  const place = all.findIndex((record) => record.stage === stage && areIdsEqual(record.id, id));
  if (place < 0) return [];
  return stage === 'invoice' ? [all[place]] : all.slice(place);
}

/** What is deleted when a record gets another status. */
export function goneByStatus(
  stage: ProjectStage,
  id: number,
  estimate: EstimateModel | undefined,
  from: Status | undefined,
  to: Status,
): ProjectRecord[] {
  const stays = {
    lead: to.estimated,
    estimate: to.confirmed,
    workorder: to.finished || !from?.finished,
    invoice: true,
  };
  if (stays[stage]) return [];
  return goneWith(stage, id, estimate).filter((record) => record.stage !== stage);
}

/** What money was paid on can't be deleted. An estimate counts as paid on with its invoices, so these come first. */
export const paidAmong = (records: ProjectRecord[]): ProjectRecord | undefined =>
  records.find(({ stage, isPaid }) => isPaid && stage === 'invoice') ??
  records.find(({ isPaid }) => isPaid);

/** Whether a total isn't what the user saw. A list may not know it, and the device may round otherwise than the server. */
export const isOtherSum = (seen: number | undefined, now: number | undefined): boolean =>
  seen !== undefined && cents(Math.abs(seen - Number(now))) > 0.01;
