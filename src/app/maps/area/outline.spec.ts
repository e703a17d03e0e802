/*
 * Builds outlines in metres, turns them into degrees and compares what `areaOf` returns with areas
 * known from plane geometry.
 */
import { areaOf, isImperial } from './outline';

/** Makes corners from metres east and north of a point at latitude 60, where a degree east is half as long. */
const cornersOf = (metres: number[]) =>
  Array.from({ length: metres.length / 2 }, (_, index) => ({
    lng: 10 + (2 * metres[2 * index]) / 111_195,
    lat: 60 + metres[2 * index + 1] / 111_195,
  }));

// The L is 20 × 10 + 10 × 10 = 300. In the last row the closing side cuts the one from 20, 0 to 0,
// 10.
it.each([
  ['a rectangle', [0, 0, 20, 0, 20, 10, 0, 10], 200],
  ['the same the other way round', [0, 10, 20, 10, 20, 0, 0, 0], 200],
  ['an L', [0, 0, 20, 0, 20, 10, 10, 10, 10, 20, 0, 20], 300],
  ['a rectangle that ends on its first corner', [0, 0, 20, 0, 20, 10, 0, 10, 0, 0], 200],
  ['two corners', [0, 0, 20, 0], 0],
  ['sides that cross', [0, 0, 20, 10, 20, 0, 0, 30], 0],
  ['a closing side that crosses', [0, 0, 20, 0, 0, 10, 40, 10], 0],
])('the area of %s', (_, metres, area) => {
  expect(areaOf(cornersOf(metres), false)).toBeCloseTo(area, 1);
});

// Both spellings of square feet must give 100 / 0.3048² = 1076.39.
it.each([
  ['sq.ft', 1076.39],
  ['sq.f', 1076.39],
  ['sq.m', 100],
])('100 square metres in the unit %s', (unit, area) => {
  expect(areaOf(cornersOf([0, 0, 10, 0, 10, 10, 0, 10]), isImperial(unit))).toBeCloseTo(area, 1);
});
