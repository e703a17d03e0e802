import { test } from '../fixtures.ts';

/**
 * Skips a test that enters working times of today while the company's day has just begun or is about to end: the server
 * refuses times that are still to come.
 */
export function skipAroundMidnight(): void {
  const format = new Intl.DateTimeFormat('en-GB', {
    timeZone: 'America/Toronto',
    timeStyle: 'short',
  });
  const time = format.format();
  test.skip(time < '00:10' || time >= '23:55', `it is ${time} for the company`);
}
