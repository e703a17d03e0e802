import type { TrackerData } from '../../../../server/fieldwork/records';
import { addDays } from './tracker.model';

/** Tracker data of Wednesday, 19 March 2025. The days of its week, which starts on `monday`, have 1 to 7 hours. */
export function trackerData(
  changes: Partial<TrackerData> = {},
  monday = '2025-03-17',
): TrackerData {
  const days = [1, 2, 3, 4, 5, 6, 7].map((hours) => [
    addDays(monday, hours - 1),
    {
      worked_tracked_seconds: hours * 3600,
      worked_lunch_seconds: 1800,
      worked_start: '07:00:00',
      worked_end: '15:30:00',
    },
  ]);
  return {
    date: '2025-03-19',
    login_time: '',
    logout_time: '',
    today_tracked_seconds: 0,
    today_lunch_seconds: 0,
    login_rec_id: null,
    current_login_row: null,
    first_day: monday,
    last_day: addDays(monday, 6),
    days: Object.fromEntries(days),
    ...changes,
  };
}

/** Fields for a user who has worked an hour early in the morning, and clocked in again at `login`. */
export const atWork = (login: string): Partial<TrackerData> => ({
  login_time: '05:00:00',
  today_tracked_seconds: 3600,
  login_rec_id: 41,
  current_login_row: { id: 41, login },
});
