import type { Tree } from '../../../server/treeinventory/records';
import { isPolygonContainsPoint, matches, nextNumber, noFilters, placeOf } from './trees';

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
    const numbers = ['2', '7', 'old oak', '40063813339317'].map((ti_tree_number) =>
      treeOf({ ti_tree_number }),
    );
    expect(nextNumber(numbers)).toBe('8');
  });

  it('stand a step north of the chosen point, and further only beside another pin', () => {
    const point = { lat: 44.5, lng: -79.4 };
    const trees: Tree[] = [];
    const norths = Array.from({ length: 3 }, () => {
      const { lat, lng } = placeOf(point, trees);
      trees.push(treeOf({ ti_lat: lat, ti_lng: lng }));
      return Math.round((lat - point.lat) * 1e5);
    });
    expect([norths, trees[0].ti_lng]).toEqual([[1, 2, 3], point.lng]);
  });

  it('lie in a polygon with a dent, or in the dent', () => {
    const corners = [
      [0, 0],
      [0, 4],
      [4, 4],
      [2, 2],
      [4, 0],
    ].map(([lat, lng]) => ({ lat, lng }));
    expect(isPolygonContainsPoint(corners, { lat: 1, lng: 2 })).toBe(true);
    expect(isPolygonContainsPoint(corners, { lat: 3, lng: 2 })).toBe(false);
    expect(isPolygonContainsPoint(corners, { lat: 3, lng: 3.5 })).toBe(true);
    expect(isPolygonContainsPoint(corners, { lat: 5, lng: 3 })).toBe(false);
  });
});
