import type { Spot } from '../map-geometry';

/** Number of markers from which on they form a cluster. Fewer stay single, however close they stand. */
const SMALLEST_CLUSTER = 4;

export interface Cluster extends Spot {
  count: number;
}

/**
 * Clusters the items that lie within `radius` of one of them. Each item is in one cluster, or else among the singles.
 */
export function clustersOf<Item extends Spot>(
  items: readonly Item[],
  radius: number,
): { clusters: Cluster[]; singles: Item[] } {
  // Only the neighbouring cells of a grid can hold what lies within the radius.
  const cells = new Map<string, Item[]>();
  const cellOf = ({ x, y }: Spot, east = 0, south = 0) =>
    `${Math.floor(x / radius) + east} ${Math.floor(y / radius) + south}`;
  for (const item of items) {
    const key = cellOf(item);
    if (!cells.get(key)?.push(item)) cells.set(key, [item]);
  }

  const free = new Set(items);
  const clusters: Cluster[] = [];
  for (const item of items) {
    if (!free.has(item)) continue;
    const near = [-1, 0, 1]
      .flatMap((east) => [-1, 0, 1].flatMap((south) => cells.get(cellOf(item, east, south)) ?? []))
      .filter(
        (other) => free.has(other) && Math.hypot(other.x - item.x, other.y - item.y) <= radius,
      );
    if (near.length < SMALLEST_CLUSTER) continue;
    for (const member of near) free.delete(member);
    const mean = (axis: keyof Spot) => near.reduce((sum, one) => sum + one[axis], 0) / near.length;
    clusters.push({ x: mean('x'), y: mean('y'), count: near.length });
  }
  return { clusters, singles: [...free] };
}
