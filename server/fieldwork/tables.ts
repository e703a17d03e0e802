/** What crews spend, as it is stored. */
import type { Day } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';

/** One for each member of a team and day. An approved amount stays as it is. */
export interface Expense extends Row {
  team: number;
  user: number;
  date: Day;
  lunch: number;
  extra: number;
  note: string;
  lunchApproved: boolean;
  extraApproved: boolean;
}

export const expenses = table<Expense>('expenses', { indexes: ['team'] });
