import type { Tree, TreePriority, TreeSpecies } from '../../../server/treeinventory/records';
import type { LatLng } from '../maps/map-marker';

/** The filters for trees. An empty one excludes nothing. */
export interface TreeFilters {
  priority: TreePriority | '';
  /** Ids of the chosen species. */
  treeSpecies: readonly number[];
  workTypes: readonly number[];
}

export const noFilters: TreeFilters = { priority: '', treeSpecies: [], workTypes: [] };

/** The priorities of trees. Their names aren't translated. */
export const PRIORITIES: { id: TreePriority; name: string; state: string }[] = [
  { id: 'low', name: 'Low', state: '_ok' },
  { id: 'medium', name: 'Medium', state: '_warning' },
  { id: 'high', name: 'High', state: '_danger' },
];

export const countFilters = ({ priority, treeSpecies, workTypes }: TreeFilters) =>
  [priority, ...[treeSpecies, workTypes].map(({ length }) => length)].filter(Boolean).length;

/** Whether a tree passes the filters. If its record has no list of work types, that filter is ignored. */
export function matches(tree: Tree, { priority, treeSpecies, workTypes }: TreeFilters): boolean {
  const work = (tree.work_types as Tree['work_types'] | undefined)?.map(
    ({ tiwt_work_type_id }) => tiwt_work_type_id,
  );
  return (
    (!priority || tree.ti_tree_priority === priority) &&
    (!workTypes.length || !work || work.some((id) => workTypes.includes(id))) &&
    (!treeSpecies.length || treeSpecies.includes(tree.ti_tree_type))
  );
}

/** Whether a point is within a polygon, by the even-odd rule. */
export function isPolygonContainsPoint(corners: readonly LatLng[], { lat, lng }: LatLng): boolean {
  return corners.reduce((isInside, corner, index) => {
    const before = corners.at(index - 1)!;
    if (corner.lng > lng === before.lng > lng) return isInside;
    const slope = (before.lat - corner.lat) / (before.lng - corner.lng);
    return lat < corner.lat + slope * (lng - corner.lng) ? !isInside : isInside;
  }, false);
}

/** From here on a number is the code on a tree's tag, and doesn't count the trees. */
const LONGEST = 1e9;

/**
 * The number for a new tree: one more than the highest, as the number of trees plus one may be in use after a deletion.
 */
export function nextNumber(trees: readonly Tree[]): string {
  const numbers = trees.map((tree) => parseInt(tree.ti_tree_number) || 0);
  return String(Math.max(0, ...numbers.filter((number) => number < LONGEST)) + 1);
}

export const speciesName = ({ trees_name_eng, trees_name_lat }: TreeSpecies): string =>
  `${trees_name_eng}(${trees_name_lat})`;

type Costs = Pick<Tree, 'ti_cost' | 'ti_stump_cost'>;

/** What an estimate charges for a tree. */
export const priceOf = ({ ti_cost, ti_stump_cost }: Costs) =>
  Number(ti_cost) + Number(ti_stump_cost);

/** The number of trees and their sum, such as "8 ($ 4,135.00)". */
export const sumOfTrees = (trees: readonly Costs[], money: (amount: number) => string): string =>
  `${trees.length} (${money(trees.reduce((sum, tree) => sum + priceOf(tree), 0))})`;

/** Degrees by which a new tree stands north of the chosen point. */
const STEP = 0.00001;
const MOST_STEPS = 9;

/**
 * The position of a new tree at the chosen point: one step further north, or as many as it takes for its pin to cover none of
 * the others. Where all are taken, it stands in the next column to the east.
 */
export function placeOf({ lat, lng }: LatLng, trees: readonly Tree[]): LatLng {
  for (let east = lng; ; east += STEP) {
    for (let step = 1; step <= MOST_STEPS; step++) {
      const north = lat + step * STEP;
      const isTaken = trees.some(
        ({ ti_lat, ti_lng }) =>
          Math.abs(ti_lat - north) < STEP / 2 && Math.abs(ti_lng - east) < STEP / 2,
      );
      if (!isTaken) return { lat: north, lng: east };
    }
  }
}
