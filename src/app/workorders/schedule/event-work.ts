import type { ScheduleEventModel } from '../../company/models/schedule.model';

/** An event's man-hours, hours and address, as the schedule shows them. */
export function workOf({ totalMhr, totalMh, workorder }: ScheduleEventModel) {
  return {
    manHours: Math.round(Number(totalMhr) || 0),
    hours: Number((Number(totalMh) || 0).toFixed(2)),
    address: [workorder?.lead?.address, workorder?.lead?.city].filter(Boolean).join(', '),
  };
}
