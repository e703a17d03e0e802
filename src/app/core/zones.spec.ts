/*
 * Compares the offsets read from packed rows with those of the device, and checks how `ZonedDate`
 * and `instantIn` treat changes of the clock. `useZone` sets state of the module, which stays from
 * one test to the next until `afterAll` replaces it.
 */
import { tzOffset } from '@date-fns/tz';
import file from 'moment-timezone/data/packed/latest.json';
import { instantIn, minutesEast, useZone, ZonedDate } from './zones';

const rowOf = (zone: string) => file.zones.find((row) => row.startsWith(`${zone}|`))!;

// the files that run after this one in the same process go by the device's rules
afterAll(() => useZone('none', ''));

it.each(['Pacific/Auckland', 'America/Toronto', 'Europe/London', 'Asia/Kolkata', 'America/Havana'])(
  'reads the offsets of %s',
  (zone) => {
    // Without this call `minutesEast` would ask `tzOffset` itself, and the loop would compare that
    // function with itself.
    useZone(zone, rowOf(zone));
    for (let time = Date.UTC(1975, 0); time < Date.UTC(2025, 0); time += 36 * 3600_000)
      expect([new Date(time), minutesEast(zone, time)]).toEqual([
        new Date(time),
        tzOffset(zone, new Date(time)),
      ]);
  },
);

it('goes by the rules that it was given, and for other zones by those of the device', () => {
  // this province doesn't put its clocks back in this autumn, and a new phone doesn't know
  useZone('America/Toronto', 'America/Toronto|EST EDT|50 40|01|2cb10|62e5');
  const now = Date.UTC(2026, 11, 29, 12);
  const hours = (zone: string) => new ZonedDate(now, zone).getHours();
  // The row's one change lies before `now`, so its last offset holds, 240 minutes west: 12 - 4 =
  // 8. Auckland is 13 hours ahead, thus at 1 on the next day.
  expect(['America/Toronto', 'America/New_York', 'Pacific/Auckland'].map(hours)).toEqual([8, 7, 1]);
});

it.each([
  ['an ordinary one', 'Pacific/Auckland', '2024-06-05T00:00', '2024-06-04T12:00'],
  ['one that the clock skips', 'America/Toronto', '2024-03-10T02:30', '2024-03-10T07:30'],
  ['a midnight that the clock skips', 'America/Havana', '2024-03-10T00:00', '2024-03-10T05:00'],
  ['the first of two', 'Europe/London', '2024-10-27T01:30', '2024-10-27T00:30'],
  ['one shortly after a change', 'Europe/London', '2024-10-27T02:00', '2024-10-27T02:00'],
])('finds the instant of a time: %s', (_, zone, shown, instant) => {
  const found = instantIn(zone, Date.parse(`${shown}Z`));
  expect(new Date(found).toISOString()).toBe(`${instant}:00.000Z`);
});
