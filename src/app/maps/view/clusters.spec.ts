/*
 * Checks the clustering on one row with radius 10.
 */
import { clustersOf } from './clusters';

it('gathers four or more, across the cells of its grid, and counts nothing twice', () => {
  const row = (...xs: number[]) => xs.map((x) => ({ x, y: -1 }));
  // 15 is within reach of 6, but the cluster around -2 has taken 6.
  const [three, far] = [row(100, 101, 102), row(15)];
  const { clusters, singles } = clustersOf([...row(-2, -1, 1, 6), ...far, ...three], 10);
  expect(clusters).toEqual([{ x: 1, y: -1, count: 4 }]);
  expect(singles).toEqual([...far, ...three]);
});
