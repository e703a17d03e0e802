import { cents } from '../../../core/money';
import { areIdsEqual } from '../../../core/records';
import type { EstimateModel } from '../../../company/models/estimate.model';
import type { ProjectStage } from '../project.model';
import type { Status } from '../status/status-change';

/** A record that was made from a lead, directly or not. */
export interface ProjectRecord {
  stage: Exclude<ProjectStage, 'lead'>;
  id: number;
  no: string;
  /** The record's total with tax; a work order has none of its own. */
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

/** The records that are gone once one is deleted: itself, unless it is the lead, and those made from it. */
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

/** The records that are deleted when another one gets a new status. */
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

/** Finds a record that can't be deleted, as it was paid on. Invoices come first: the estimate counts their payments. */
export const paidAmong = (records: ProjectRecord[]): ProjectRecord | undefined =>
  records.find(({ stage, isPaid }) => isPaid && stage === 'invoice') ??
  records.find(({ isPaid }) => isPaid);

/** Whether a total isn't what the user saw. A list may not show any, and a cent may come from rounding. */
export const isOtherSum = (seen: number | undefined, now: number | undefined): boolean =>
  seen !== undefined && cents(Math.abs(seen - Number(now))) > 0.01;
