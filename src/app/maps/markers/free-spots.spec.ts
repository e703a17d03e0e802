/*
 * Checks how a coordinate is cut, and in which order a position that is taken again and again
 * spreads over free spots.
 */
import { cutCoordinate, FreeSpots } from './free-spots';

describe('free spots', () => {
  it.each([
    [40.712775812, 40.7127758],
    [-122.4194155, -122.41941],
    [-74.00597, -74.00597],
    [1.23456789e-7, 1.2e-7],
  ])('cuts %d to %d', (given, cut) => expect(cutCoordinate(given)).toBe(cut));

  // In the first case the fourth marker opens the row to the north, so the fifth counts two taken
  // latitudes and may go two steps west.
  it.each([
    [
      45.5,
      -75.5,
      '45.5,-75.5 45.5,-75.50002 45.5,-75.49998 45.50002,-75.5 45.5,-75.50004 45.5,-75.49996',
    ],
    [
      40.7127753,
      -74.0059728,
      '40.7127753,-74.005972 40.7127753,-74.005992 40.7127753,-74.005952 ' +
        '40.7127952,-74.005972 40.7127952,-74.005992 40.7127952,-74.005952',
    ],
    [NaN, 5, 'NaN,5 NaN,5'],
    [0, 0, '0,0 0,0'],
  ])('spreads the markers of %d, %d', (lat, lng, expected) => {
    const spots = new FreeSpots(0.00002);
    const taken = expected.split(' ').map(() => spots.takeNear({ lat, lng }));
    expect(taken.map((spot) => `${spot.lat},${spot.lng}`).join(' ')).toBe(expected);
  });
});
