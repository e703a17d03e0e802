import { COMPLETED, DECLINED } from '../../../../fieldwork/job-items/job-line';
import type { ServiceModel } from '../../../../company/models/service.model';

/** A line of a work order that can be planned for a crew's day. */
export interface BookableLine extends ServiceModel {
  /** Whether the user has chosen the line. The list components write this into the lines that they are given. */
  checked?: boolean;
}

/** Whether a line can be planned: it is neither declined nor completed. */
export const isServiceSelectable = ({ statusId }: Pick<ServiceModel, 'statusId'>): boolean =>
  statusId !== DECLINED && statusId !== COMPLETED;

export const checkedIds = (lines: readonly BookableLine[]): number[] =>
  lines.flatMap(({ _id, checked }) => (checked && _id ? _id : []));

/** Hours of work or travel for a line; for a bundle, including its lines. */
export const hoursOf = (line: ServiceModel, kind: 'time' | 'travelTime'): number =>
  [line, ...((line.type === 'bundle' && line.items) || [])].reduce(
    (sum, one) => sum + (Number(one[kind]) || 0),
    0,
  );
