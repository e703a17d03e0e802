/** A work order with the related records that a reply nests in it. Without them, it comes from workorders.rows.ts. */
import type { Reader } from '../core/domain.ts';
import { leadAndClient } from '../estimates/estimates.nesting.ts';
import { estimateRow } from '../estimates/estimates.rows.ts';
import { estimates } from '../estimates/tables.ts';
import type { Workorder } from './records.ts';
import { workorderSchedules } from './schedule.rows.ts';
import type { StoredWorkorder } from './tables.ts';
import { workorderRow } from './workorders.rows.ts';

export function wholeWorkorder(reader: Reader, workorder: StoredWorkorder): Workorder {
  const stored = reader.store.need(estimates, workorder.estimate);
  const estimate = { ...estimateRow(reader, stored), ...leadAndClient(reader, stored) };
  return {
    ...workorderRow(reader.store, workorder, estimate),
    schedules: workorderSchedules(reader, workorder.id),
    client: estimate.client,
    estimate,
  };
}
