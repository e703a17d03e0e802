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

/**
 * The number for a new tree: one more than the highest, as the number of trees plus one may be in use after a deletion.
 */
export const nextNumber = (trees: readonly Tree[]): string =>
  String(Math.max(0, ...trees.map((tree) => parseInt(tree.ti_tree_number) || 0)) + 1);

export const speciesName = ({ trees_name_eng, trees_name_lat }: TreeSpecies): string =>
  `${trees_name_eng}(${trees_name_lat})`;
