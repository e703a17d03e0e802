// eslint-disable-next-line quorvin/floors
import { Dice } from '../../../../e2e/offline/chaos/dice';
import {
  backToBack,
  fillFakeEvents,
  moveEvent,
  newEventTimes,
  overlapping,
  resizeEvent,
  sideBySide,
  spanOf,
  type Times,
} from './schedule-times';

const DAY = '2026-03-05';

/** The steps of a day from 07:00 to 16:00. */
const STEPS = Array.from({ length: 37 }, (_, step) => {
  const minutes = 7 * 60 + step * 15;
  // The minutes are read as a time in 1970 and printed in UTC, so the computer's time zone can't
  // shift them. Step 1 is 435 minutes, which gives 07:15.
  return new Date(minutes * 60_000).toISOString().slice(11, 16);
});

const event = (times: string) => {
  const [start, end] = times.split('-');
  return { startDate: `${DAY} ${start}`, endDate: `${DAY} ${end}` };
};
/**
 * Splitting an empty text gives one empty item, which would become an event without times.
 */
const eventsAt = (list: string) => (list ? list.split(' ').map(event) : []);
/** An event at the given time, or as near to it as the day allows. */
function atClock(clock: string, length: number) {
  // The last step at which the length still fits before 16:00. For 90 minutes it is 36 - 6 = 30,
  // so an event asked for at 15:30 is put at 14:30-16:00.
  const last = STEPS.length - 1 - length / 15;
  const start = Math.max(0, Math.min(STEPS.indexOf(clock), last));
  return event(`${STEPS[start]}-${STEPS[start + length / 15]}`);
}
/**
 * Keeps the order of the list and doesn't sort, so the expected texts also check which event has
 * which time.
 */
const timesOf = (events: { startDate: string; endDate: string }[]) =>
  events.map(({ startDate, endDate }) => `${startDate.slice(11)}-${endDate.slice(11)}`).join(' ');

it('a day is filled with free steps, each at its own time', () => {
  // 37 clock times enclose 36 steps of 15 minutes.
  expect(fillFakeEvents([], STEPS, DAY)).toHaveLength(36);
  // they overlap, lie off the steps and outside the day
  const events = eventsAt('15:30-16:00 06:00-07:30 09:05-09:20 09:00-10:00');
  const all = fillFakeEvents(events, STEPS, DAY);
  expect(timesOf(all.slice(0, 3))).toBe('06:00-07:30 07:30-07:45 07:45-08:00');
  // The first event covers two steps of the day, 09:00-10:00 covers four and the last one two.
  // 09:05-09:20 lies within the second and takes no more, so 28 remain.
  expect(all.filter((one) => 'fake' in one)).toHaveLength(36 - 2 - 4 - 2);
  expect(timesOf(all.slice(-1))).toBe('15:30-16:00');
});

it.each([
  [
    'on the top, past a short one',
    '07:00-07:30 07:30-08:00',
    1,
    '07:00',
    '07:30-08:00 07:00-07:30',
  ],
  ['down past a long one', '08:00-09:00 09:00-13:00', 0, '12:00', '12:00-13:00 08:00-12:00'],
  [
    'not over the middle of the next',
    '08:00-09:00 09:00-13:00',
    0,
    '09:45',
    '08:00-09:00 09:00-13:00',
  ],
  ['up past a long one', '07:00-11:00 11:00-11:30', 1, '08:00', '07:30-11:30 07:00-07:30'],
  [
    'onto another, which makes room',
    '07:00-08:00 10:00-12:00 13:00-14:00',
    0,
    '11:15',
    '11:15-12:15 09:15-11:15 13:00-14:00',
  ],
  ['within a gap', '08:00-09:00 12:00-13:00', 0, '10:30', '10:30-11:30 12:00-13:00'],
  ['against the next one', '08:00-09:00 12:00-13:00', 0, '11:15', '11:00-12:00 12:00-13:00'],
  [
    'past one to free time, alone',
    '07:00-08:00 08:00-09:00 10:00-11:00 14:00-15:00',
    1,
    '12:00',
    '07:00-08:00 12:00-13:00 10:00-11:00 14:00-15:00',
  ],
  ['behind the end of the day', '08:00-08:30', 0, '18:00', '15:30-16:00'],
  // outside the crew's working hours
  ['by a step before the day', '05:00-06:00', 0, '05:15', '05:15-06:15'],
  ['by a step after the day', '18:00-19:00', 0, '17:45', '17:45-18:45'],
  ['no further out of the day', '18:00-19:00', 0, '18:15', '18:00-19:00'],
])('an event is moved %s', (_, events, place, clock, expected) => {
  // The number in each case is the index of the moved event, and the results stay in the order of
  // the input. The clock is a wish: 08:00-09:00 asked to 09:45 stays put before a job of four
  // hours, but asked to 12:00 it changes places with it.
  const all = eventsAt(events);
  expect(timesOf(moveEvent(all, all[place], clock, STEPS))).toBe(expected);
});

it.each([
  ['an event that still waits to be booked', { isWaiting: true }],
  ['a job that the crew has begun', { state: 2 as const }],
])('%s makes no room', (_, kind) => {
  const [first, second] = eventsAt('08:00-09:00 09:00-10:00');
  const events = [first, { ...second, ...kind }];
  // At 09:00 the second event would have to give way, so nothing changes at all. At 10:00 the
  // first one passes it and lands in free time.
  expect(moveEvent(events, first, '09:00', STEPS)).toEqual(events);
  expect(timesOf(moveEvent(events, first, '10:00', STEPS))).toBe('10:00-11:00 09:00-10:00');
});

// Draws random days and checks rules that hold for each result, in place of fixed times.
it('on any day, a move or a pull changes only what is in its way', () => {
  const meet = (one: Times, other: Times) => overlapping([one, other]).length > 0;
  const lengthOf = (one: Times) => spanOf(one).end - spanOf(one).start;
  for (let seed = 1; seed <= 3000; seed++) {
    const dice = new Dice(seed);
    const clock = () => dice.of(STEPS);
    const before = Array.from({ length: 1 + dice.below(7) }, () => {
      const start = dice.below(STEPS.length - 1);
      return event(`${STEPS[start]}-${STEPS[Math.min(start + 1 + dice.below(12), 36)]}`);
    }).filter(
      (one, index, all) =>
        dice.percent(3) || !all.slice(0, index).some((other) => meet(one, other)),
    );
    // There is at least one event to pick: the first one drawn has none before it to overlap, so
    // the filter keeps it.
    const mine = dice.below(before.length);
    const asked = clock();
    const isMove = dice.percent(70);
    const side = dice.of(['start', 'end'] as const);
    // A move returns the whole day, as others may make room. A pull returns just the pulled event,
    // so the day is put together here.
    const after = isMove
      ? moveEvent(before, before[mine], asked, STEPS)
      : before.map((one, index) =>
          index === mine ? resizeEvent(before, one, side, asked, STEPS) : one,
        );

    // Starts with the seed, so a failing day can be drawn again by itself.
    const story = `${seed}: ${timesOf(before)}, number ${mine} to ${asked}: ${timesOf(after)}`;
    // Events are compared by index, which works only while both lists keep the same order.
    const moved = after.filter((one, index) => timesOf([one]) !== timesOf([before[index]]));
    for (const [index, one] of after.entries()) {
      // Only a pulled event may change its length. The loop below then allows two events to
      // overlap only if they did so before.
      if (isMove || index !== mine) expect(lengthOf(one), story).toBe(lengthOf(before[index]));
      for (const place of after.keys())
        if (place !== index && meet(one, after[place]))
          expect(meet(before[index], before[place]), story).toBe(true);
      // An event may give way to any other that has moved onto its old place, not just to the
      // user's own, since one that is pushed can push the next.
      const isInTheWay = moved.some((other) => other !== one && meet(before[index], other));
      if (index !== mine && moved.includes(one)) expect(isInTheWay, story).toBe(true);
    }
    // Where the event would go if nothing stood in its way. When that place is free, the last
    // check demands that no other event has moved.
    const wanted = { ...after[mine], ...atClock(asked, lengthOf(before[mine])) };
    const isFree = before.every((other, index) => index === mine || !meet(other, wanted));
    if (isMove && isFree)
      expect(
        moved.filter((one) => one !== after[mine]),
        story,
      ).toEqual([]);
  }
});

it.each([
  ['end', '08:00-08:30', '08:50', '08:00-08:45'],
  ['end', '08:00-08:30 09:00-10:00', '12:00', '08:00-09:00'],
  ['end', '08:00-08:30', '06:00', '08:00-08:15'],
  ['end', '15:00-15:30', '17:00', '15:00-16:00'],
  ['start', '09:00-10:00 07:30-08:00', '07:00', '08:00-10:00'],
  ['start', '07:30-08:00', '05:00', '07:00-08:00'],
  ['start', '07:30-08:00', '09:00', '07:45-08:00'],
  ['end', '06:00-17:00', '17:30', '06:00-17:00'],
  ['end', '08:00-09:00 08:30-10:00', '09:30', '08:00-09:30'],
] as const)('the %s of %s pulled to %s gives %s', (side, events, clock, expected) => {
  // The first event of each text is the pulled one, and the others only limit it. It stops at a
  // neighbour's edge and keeps at least one step: 08:00-08:30 pulled to 06:00 at its end becomes
  // 08:00-08:15. A neighbour that it overlaps already is no limit.
  const all = eventsAt(events);
  expect(timesOf([resizeEvent(all, all[0], side, clock, STEPS)])).toBe(expected);
});

it.each([
  ['09:00-10:00 10:00-11:00', ''],
  ['09:00-10:00 09:00-10:00', '09:00-10:00 09:00-10:00'],
  ['09:00-11:00 12:00-13:00 09:30-10:00', '09:00-11:00 09:30-10:00'],
])('of %s, these overlap: %s', (events, expected) => {
  // Events that only touch, such as 09:00-10:00 and 10:00-11:00, don't overlap.
  expect(timesOf(overlapping(eventsAt(events)))).toBe(expected);
});

it('events at the same time stand side by side, each at its own', () => {
  const placed = sideBySide(
    eventsAt('13:00-14:00 08:00-10:00 09:00-12:00 10:00-11:00 12:00-13:00'),
  );
  // 10:00-11:00 takes lane 0 again, which is free from 10:00, but still counts two lanes because
  // it overlaps 09:00-12:00. At 12:00 all of these have ended, and the count starts anew.
  const texts = placed.map(({ event, lane, lanes }) => `${timesOf([event])} ${lane}/${lanes}`);
  expect(texts).toEqual([
    ...['08:00-10:00 0/2', '09:00-12:00 1/2', '10:00-11:00 0/2'],
    ...['12:00-13:00 0/1', '13:00-14:00 0/1'],
  ]);
});

it.each([
  ['07:00-09:00 10:00-11:00', 60, undefined, '11:00-12:00'],
  ['07:00-09:00 10:00-11:00', 60, '09:00', '09:00-10:00'],
  ['', 60, '15:15', '15:15-16:00'],
  ['15:45-16:00', 60, '15:15', '15:15-15:45'],
  ['07:00-15:00', 60, undefined, '15:00-16:00'],
  ['', 50, undefined, '07:00-08:00'],
  ['07:00-08:00 08:30-16:00', 60, undefined, '08:00-08:30'],
  ['07:00-16:00', 60, undefined, '07:00-08:00'],
])(
  'on a day with %j, a new event of %i minutes from %s takes place %s',
  (events, length, asked, expected) => {
    // Without a wish the event follows the last one, even if an earlier gap would hold it. If the
    // day is taken up to its end, it gets the gap 08:00-08:30, shortened to fit, and on a full day
    // it overlaps from 07:00. A length of 50 minutes is rounded up to four steps.
    expect(timesOf([newEventTimes(eventsAt(events), DAY, STEPS, length, asked)])).toBe(expected);
  },
);

it('events follow one another in a new order, on the day that is shown', () => {
  const ordered = backToBack(
    eventsAt('13:00-15:00 07:00-08:00 09:00-09:30'),
    '2026-03-06',
    '07:00',
  );
  // The list's order counts, not the old times: two hours, one hour and half an hour follow from
  // 07:00.
  expect(timesOf(ordered)).toBe('07:00-09:00 09:00-10:00 10:00-10:30');
  // The date comes from the argument, although the events were on the day before.
  expect(ordered[2].endDate).toBe('2026-03-06 10:30');
});
