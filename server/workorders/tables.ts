/** Work orders as they are stored. */
import type { DateTime } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';

export interface StoredWorkorder extends Row {
  estimate: number;
  status: number;
  needsStartForm: boolean;
  needsFinishForm: boolean;
  created: DateTime;
}

export const workorders = table<StoredWorkorder>('workorders', {
  firstId: 60001,
  indexes: ['estimate'],
});
