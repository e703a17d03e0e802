/** Wages are paid each Friday for the time up to then; what is paid doesn't change any more. */
import { addDays, today } from '../core/clock.ts';
import type { Day } from '../core/records.ts';

const FRIDAY = 5;

/** The first Friday from that day on. */
const nextPayday = (day: Day): Day => addDays(day, (FRIDAY - new Date(day).getUTCDay() + 7) % 7);

export const isPaid = (date: Day): boolean => nextPayday(date) < today();

/** The app locks a date that is later than its pay day: for a paid one that is the day before. */
export const paydayOf = (date: Day): Day => (isPaid(date) ? addDays(date, -1) : nextPayday(date));
