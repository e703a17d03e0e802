/** The table of tasks. */
import type { Clock, DateTime, Day } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';
import type { Place } from '../maps/places.ts';

export interface StoredTask extends Row {
  /** Id of the category; 0 for a time in which the assignee is busy. */
  category: number;
  status: 'new' | 'cancelled' | 'done';
  description: string;
  assignee: number;
  creator: number;
  day: Day;
  start: Clock;
  end: Clock;
  place: Place;
  client: number | null;
  lead: number | null;
  created: DateTime;
}

export const tasks = table<StoredTask>('tasks', { firstId: 70001, indexes: ['client'] });
