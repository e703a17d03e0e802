/** The tables of work orders, crews, and the crew schedule. */
import type { DateTime, Day, Html } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';
import type { AgendaEntry, JobReport, JobState } from '../fieldwork/records.ts';

export interface StoredWorkorder extends Row {
  estimate: number;
  status: number;
  needsStartForm: boolean;
  needsFinishForm: boolean;
  created: DateTime;
}

/** A crew with its members and equipment, on one day or several consecutive ones. */
export interface StoredTeam extends Row {
  /** Id of the crew's type. */
  crew: number;
  /** Id of the leader; 0 for none. */
  leader: number;
  color: string;
  firstDay: Day;
  lastDay: Day;
  /** Members and machines, in the order in which they are shown. */
  items: TeamItem[];
  /** Ids of the tools. An id may occur twice. */
  tools: number[];
  note: Html;
  hiddenNote: Html;
  manHours: number;
  /** Whether the team and its events can't be changed. */
  locked: boolean;
}

export type TeamItem =
  | { type: 'user'; id: number }
  | { type: 'equipment'; id: number; /** Id of the driver; 0 for none. */ driver: number };

/** Work that is booked for a team. The crew sees it as a job. */
export interface StoredEvent extends Row {
  team: number;
  /** Id of the work order; null after it was deleted. */
  workorder: number | null;
  start: DateTime;
  end: DateTime;
  /** Ids of the estimate's lines to be done. A bundle includes its own lines. */
  lines: number[];
  note: string;
  state: JobState;
  /** The crew's report; null until the crew is on its way. */
  report: JobReport | null;
  /** Whether the leader has written the summary. */
  isSummarized?: boolean;
  /** The filled forms; missing if there are none. */
  forms?: AgendaEntry['forms'];
  /** Work classifications by user, for certified payroll. */
  classifications?: Record<number, number>;
}

/** The states of an event, which is a job of its crew. Their order counts: see `JobState`. */
export const eventState = {
  scheduled: 0,
  onTheWay: 1,
  inProgress: 2,
  finished: 3,
} as const satisfies Record<string, JobState>;

export const workorders = table<StoredWorkorder>('workorders', {
  firstId: 60001,
  indexes: ['estimate'],
});
export const teams = table<StoredTeam>('teams', { firstId: 1001 });
/** The table of events. Their ids are timestamps in milliseconds. */
export const events = table<StoredEvent>('events', { indexes: ['team', 'workorder'] });
