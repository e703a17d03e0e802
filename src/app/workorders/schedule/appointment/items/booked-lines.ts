import { COMPLETED, DECLINED } from '../../../../fieldwork/job-items/job-line';
import type { ServiceModel } from '../../../../signin/models/service.model';

/** A line of a work order that can be put into a crew's day. */
export interface BookableLine extends ServiceModel {
  /** The user has chosen it. The lists below write this into the lines that they are given. */
  checked?: boolean;
}

/** Nobody plans work that was declined or is done. */
export const isServiceSelectable = ({ statusId }: Pick<ServiceModel, 'statusId'>): boolean =>
  statusId !== DECLINED && statusId !== COMPLETED;

export const checkedIds = (lines: readonly BookableLine[]): number[] =>
  lines.flatMap(({ _id, checked }) => (checked && _id ? _id : []));

/** In hours; a bundle takes as long as itself and its lines. */
export const hoursOf = (line: ServiceModel, kind: 'time' | 'travelTime'): number =>
  [line, ...((line.type === 'bundle' && line.items) || [])].reduce(
    (sum, one) => sum + (Number(one[kind]) || 0),
    0,
  );
