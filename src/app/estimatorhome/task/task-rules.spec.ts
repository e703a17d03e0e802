/*
 * Checks the rules of the task form as plain functions: which fields it shows, which details it
 * fills in, and how it reckons with times. Times are "HH:mm" texts that are compared as minutes of
 * one day, so the cases lie at the limits, such as midnight and opening hours.
 */
import type { TaskCategory } from '../../company/configuration.model';
import { detailsFor, later, nextHour, overlap, timeFault, variantOf } from './task-rules';

const category = (id: number, description = '') =>
  ({ ...{ id, description }, name: '', color: '', default: false }) satisfies TaskCategory;

it.each([
  [0, { _id: 5 }, 'busy'],
  [1, { _id: 5 }, 'client'],
  [1, null, 'default'],
])('a task of category %i for %j shows the fields "%s"', (type, client, variant) => {
  expect(variantOf({ type, client })).toBe(variant);
});

it.each([
  ['', 2, 'Look'],
  ['Meet', 2, 'Look'],
  ['Meet', 3, ''],
  ['Meet at the gate', 2, 'Meet at the gate'],
])('the details "%s" become those of category %i: "%s"', (details, id, expected) => {
  // "Meet" counts as untouched because it is category 1's text; category 3 has none, so the
  // details become empty.
  const categories = [category(1, 'Meet'), category(2, 'Look'), category(3)];
  expect(detailsFor(id, details, categories)).toBe(expected);
});

it('a time moves on by minutes, past midnight too', () => {
  // 23:50 is minute 1430; 15 more make 1445, which wraps to 5.
  expect([later('09:30', 45), later('23:50', 15), later('', 15)]).toEqual([
    ...['10:15', '00:05', undefined],
  ]);
  expect([nextHour('09:00:00'), nextHour('23:10:00')]).toEqual(['10:00', '00:00']);
});

it.each([
  ['09:00', '10:00', false],
  ['11:00', '12:00', false],
  ['09:30', '10:01', true],
  ['10:15', '10:30', true],
  ['09:00', '12:00', true],
])('%s to %s falls into a busy time from 10 to 11: %s', (start, end, expected) => {
  // Periods that only touch, such as 09:00 to 10:00, don't overlap.
  expect(overlap({ start: '10:00', end: '11:00' }, { start, end })).toBe(expected);
});

it.each([
  ['09:00', '09:00', 'a.startMustBeEarlier'],
  ['23:50', '00:05', 'a.startMustBeEarlier'],
  ['07:59', '09:00', 'a.startMustBeAfterStartWorkingHousrs'],
  ['16:00', '17:01', 'a.endMustBeEarlierThenEndWorkingHours'],
  ['08:00', '17:00', undefined],
])('%s to %s in an office that is open from 8 to 17: %s', (start, end, fault) => {
  // Opening is minute 480, so 07:59 (479) is too early.
  expect(timeFault({ start, end }, { opens: 8, closes: 17 })).toBe(fault);
});
