/** Work orders, crews and their schedule, as they are stored. */
import type { DateTime, Day, Html } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';
import type { AgendaEntry, JobReport } from '../fieldwork/records.ts';
import type { ScheduleEvent } from './records.ts';

export interface StoredWorkorder extends Row {
  estimate: number;
  status: number;
  needsStartForm: boolean;
  needsFinishForm: boolean;
  created: DateTime;
}

/** A crew with all that belongs to it, on one day or on several that follow one another. */
export interface StoredTeam extends Row {
  /** The type of the crew. */
  crew: number;
  /** 0: nobody. */
  leader: number;
  color: string;
  firstDay: Day;
  lastDay: Day;
  /** People and machines in the one order in which they are shown. */
  items: TeamItem[];
  /** Equipment; one may stand here twice. */
  tools: number[];
  note: Html;
  hiddenNote: Html;
  manHours: number;
  /** Nobody may change it, nor its events. */
  locked: boolean;
}

export type TeamItem =
  | { type: 'user'; id: number }
  | { type: 'equipment'; id: number; /** 0: nobody. */ driver: number };

/** Work that is booked for a team. For the crew it is a job. */
export interface StoredEvent extends Row {
  team: number;
  /** Null once it is deleted. */
  workorder: number | null;
  start: DateTime;
  end: DateTime;
  /** Lines of the estimate. A bundle stands for its own lines. */
  lines: number[];
  note: string;
  state: ScheduleEvent['event_state'];
  /** Null until the crew is on its way. */
  report: JobReport | null;
  /** The leader has written the summary. */
  isSummarized?: boolean;
  /** The filled forms; missing while there is none. */
  forms?: AgendaEntry['forms'];
  /** Work classifications by user, for certified payroll. */
  classifications?: Record<number, number>;
}

/** States of an event. */
export const eventState = { scheduled: 0, onTheWay: 1, inProgress: 2, finished: 3 } as const;

export const workorders = table<StoredWorkorder>('workorders', {
  firstId: 60001,
  indexes: ['estimate'],
});
export const teams = table<StoredTeam>('teams', { firstId: 1001 });
/** Their ids are the time at which they were made, in milliseconds. */
export const events = table<StoredEvent>('events', { indexes: ['team', 'workorder'] });
