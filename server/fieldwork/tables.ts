/** The table of the crews' expenses. */
import type { Day } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';

/** The expenses of a team member on a day. An approved amount can't be changed. */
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
