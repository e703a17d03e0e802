import type { ScheduleEventModel } from '../../signin/models/schedule.model';

/** What the plan tells of an event's work: how long it takes in man-hours and in hours, and where it is. */
export function workOf({ totalMhr, totalMh, workorder }: ScheduleEventModel) {
  return {
    manHours: Math.round(Number(totalMhr) || 0),
    hours: Number((Number(totalMh) || 0).toFixed(2)),
    address: [workorder?.lead?.address, workorder?.lead?.city].filter(Boolean).join(', '),
  };
}
