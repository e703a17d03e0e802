/** Paydays: wages are paid each Friday for the time until then. Paid days can't be changed. */
import { addDays, today } from '../core/clock.ts';
import type { Day } from '../core/records.ts';

const FRIDAY = 5;

/** The first Friday on or after a day. */
const nextPayday = (day: Day): Day => addDays(day, (FRIDAY - new Date(day).getUTCDay() + 7) % 7);

export const isPaid = (date: Day): boolean => nextPayday(date) < today();

/** The payday to send to the app. The app locks a day that is after its payday, so a paid day gets the day before. */
export const paydayOf = (date: Day): Day => (isPaid(date) ? addDays(date, -1) : nextPayday(date));
