/*
 * Checks the functions for trees on bare records: filters, numbering, the place of a new pin and
 * points in a polygon. `treeOf` casts a partial tree, so a field that a test leaves out is missing
 * at run time too.
 */
import type { Tree } from '../../../server/treeinventory/records';
import { isPolygonContainsPoint, matches, nextNumber, noFilters, placeOf } from './trees';

/**
 * The default list of work types is empty, not missing, so a filter of work types rejects it.
 */
const treeOf = (tree: Partial<Tree>) =>
  ({ ti_tree_priority: 'high', ti_tree_type: 2, work_types: [], ...tree }) as Tree;

describe('trees', () => {
  it.each([
    [noFilters, true],
    [{ ...noFilters, priority: 'high' }, true],
    [{ ...noFilters, priority: 'low' }, false],
    [{ ...noFilters, treeSpecies: [1, 2] }, true],
    [{ ...noFilters, treeSpecies: [1] }, false],
    [{ ...noFilters, workTypes: [3] }, false],
  ] as const)('pass the filters %j: %s', (filters, passes) =>
    expect(matches(treeOf({}), filters)).toBe(passes),
  );

  it('pass the filter of work types by one of theirs, or without a list', () => {
    const filters = { ...noFilters, workTypes: [3, 4] };
    expect(matches(treeOf({ work_types: [{ tiwt_work_type_id: 4 }] }), filters)).toBe(true);
    expect(matches(treeOf({ work_types: undefined }), filters)).toBe(true);
  });

  it('get a number that is free', () => {
    expect(nextNumber([])).toBe('1');
    // The text counts as 0 and the 14-digit number is over the limit of 1e9, so 7 is the highest.
    const numbers = ['2', '7', 'old oak', '40063813339317'].map((ti_tree_number) =>
      treeOf({ ti_tree_number }),
    );
    expect(nextNumber(numbers)).toBe('8');
  });

  it('stand a step north of the chosen point, and further only beside another pin, but never on one', () => {
    const point = { lat: 44.5, lng: -79.4 };
    const trees: Tree[] = [];
    const places = Array.from({ length: 20 }, () => {
      const { lat, lng } = placeOf(point, trees);
      trees.push(treeOf({ ti_lat: lat, ti_lng: lng }));
      // Whole steps are compared, as sums of 0.00001 aren't exact in floating point.
      return [lat - point.lat, lng - point.lng].map((steps) => Math.round(steps * 1e5)).join();
    });
    // Nine steps north fill the first column; the tenth tree starts the next one, a step to the
    // east.
    expect(places.slice(0, 10)).toEqual([
      ...Array.from({ length: 9 }, (_, i) => `${i + 1},0`),
      '1,1',
    ]);
    expect(new Set(places).size).toBe(20);
  });

  it('lie in a polygon with a dent, or in the dent', () => {
    const corners = [
      [0, 0],
      [0, 4],
      [4, 4],
      [2, 2],
      [4, 0],
    ].map(([lat, lng]) => ({ lat, lng }));
    // At longitude 2 the dent reaches down to latitude 2, so 1 is inside and 3 is not. At 3.5 the
    // edge is at 3.5, so 3 is inside again.
    expect(isPolygonContainsPoint(corners, { lat: 1, lng: 2 })).toBe(true);
    expect(isPolygonContainsPoint(corners, { lat: 3, lng: 2 })).toBe(false);
    expect(isPolygonContainsPoint(corners, { lat: 3, lng: 3.5 })).toBe(true);
    expect(isPolygonContainsPoint(corners, { lat: 5, lng: 3 })).toBe(false);
  });
});
