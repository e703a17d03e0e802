/*
 * Checks how a route order is judged and how a crew's day is laid out again from it. The expected
 * times are worked out by hand from each job's length.
 */
import { reordered, checkIfRoutesOptimized } from './route-order';

const DAY = '2024-05-03';
const event = (_id: number, from: string, to: string, address?: string) => ({
  ...{ _id, startDate: `${DAY} ${from}`, endDate: `${DAY} ${to}` },
  workorder: address ? { _id, lead: { _id, address } } : undefined,
});

// An empty order passes because there is no pair to compare. In [1, 0, 2] stop 0 follows stop 1,
// and one step down is enough for OPTIMIZABLE.
it.each([
  [[], 'OPTIMIZED'],
  [[0, 1, 2], 'OPTIMIZED'],
  [[1, 0, 2], 'OPTIMIZABLE'],
])('an order of stops %j is %s', (order, state) => {
  expect(checkIfRoutesOptimized(order)).toBe(state);
});

it('puts the stops one after the other, and then what has no address', () => {
  const events = [
    event(1, '08:00', '09:00', '1 Elm Street'),
    event(2, '09:00', '09:45'),
    event(3, '10:00', '10:30', '2 Elm Street'),
    event(4, '12:00', '14:00', '3 Elm Street'),
  ] as Parameters<typeof reordered>[0];
  // The indexes count only the stops with an address, here events 1, 3 and 4, so [2, 0, 1] means
  // 4, 1, 3.
  const times = reordered(events, [2, 0, 1], DAY, '07:00').map((one) => [
    ...[one._id, one.startDate, one.endDate],
  ]);
  expect(times).toEqual([
    [4, `${DAY} 07:00`, `${DAY} 09:00`],
    [1, `${DAY} 09:00`, `${DAY} 10:00`],
    [3, `${DAY} 10:00`, `${DAY} 10:30`],
    [2, `${DAY} 10:30`, `${DAY} 11:15`],
  ]);
});

it('leaves what is done or under way where it is, and plans the rest after it', () => {
  const events = [
    { ...event(1, '07:00', '08:00', '1 Elm Street'), state: 3 },
    event(2, '08:00', '09:00', '2 Elm Street'),
    { ...event(3, '10:00', '11:30', '3 Elm Street'), state: 2 },
    event(4, '13:00', '13:30', '4 Elm Street'),
  ] as Parameters<typeof reordered>[0];
  // Events 1 and 3 are begun, so the indexes count 2 and 4 only. Planning starts at 11:30, the
  // later end of the begun jobs, not at 07:00.
  const times = reordered(events, [1, 0], DAY, '07:00').map((one) => [one._id, one.startDate]);
  expect(times).toEqual([
    [1, `${DAY} 07:00`],
    [3, `${DAY} 10:00`],
    [4, `${DAY} 11:30`],
    [2, `${DAY} 12:00`],
  ]);
});
