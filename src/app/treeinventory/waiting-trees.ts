import type { Tree, TreeInventoryData } from '../../../server/treeinventory/records';
import { isTemporaryId } from '../core/records';
import { TREE_DELETION, TREE_SAVE, withServerIds } from '../offline/temporary-ids';
import { type Entry, isRefused, type ServerIds, type Waiting } from '../offline/waiting-work';
import type { TreeFields, TreeSave } from './tree-payload';

/** A tree with what the user has changed and the server doesn't have yet. */
export interface WaitingTree extends Tree {
  /** "refused": the user has to change it, or to give the change up. */
  waits?: 'to be sent' | 'refused';
  /** The `uuid`s of the photos that wait with it. */
  held?: string[];
}

type Change = (data: TreeInventoryData) => TreeInventoryData;

/** Gives the tree projects of a client as the server has them the changes that still wait. */
export function withWaitingTrees(
  data: TreeInventoryData,
  { entries, ids, firstTries = [] }: Waiting,
): TreeInventoryData {
  const changes = entries
    .filter(
      ({ list, path }) => list === 'post_requests' && [TREE_SAVE, TREE_DELETION].includes(path),
    )
    .sort((a, b) => a.note.at - b.note.at)
    .map((entry): Change => {
      const { body } = withServerIds(entry, ids);
      if (entry.path === TREE_DELETION) return without(body.ti_id);
      const { tmp_ti_id, ...tree } = body as unknown as TreeSave;
      const ti_id = tree.ti_id ?? ids[`tree_${tmp_ti_id}`] ?? tmp_ti_id!;
      return withTree({ ...tree, ti_id }, stateOf(entry, firstTries));
    });
  return changes.reduce((before, changed) => changed(before), data);
}

function stateOf({ note }: Entry, firstTries: string[]): WaitingTree['waits'] {
  if (firstTries.includes(note.mark)) return undefined;
  return isRefused(note) ? 'refused' : 'to be sent';
}

const withPoints =
  (changed: (points: WaitingTree[], project: number) => WaitingTree[]): Change =>
  (data) => ({
    ...data,
    client: {
      ...data.client,
      schemes: data.client.schemes.map((project) => ({
        ...project,
        points: changed(project.points, project.tis_id),
      })),
    },
  });

export const without = (id: unknown) =>
  withPoints((points) => points.filter(({ ti_id }) => ti_id !== id));

/** With a tree as the server has saved it. */
export const withSaved = (tree: Tree) =>
  withPoints((points, project) => {
    if (project !== tree.ti_tis_id) return points;
    const isKnown = points.some(({ ti_id }) => ti_id === tree.ti_id);
    return isKnown
      ? points.map((point) => (point.ti_id === tree.ti_id ? tree : point))
      : [...points, tree];
  });

/** For the device's copy, which may outlast the waiting. */
export const withoutSigns = withPoints((points) =>
  points.map(({ waits: _, held: __, ...tree }) => tree),
);

/** A copy whose trees may have got the server's ids since. Those without one wait, or will never be made. */
export const settled = (ids: ServerIds) =>
  withPoints((points) =>
    points
      .map((tree) => ({ ...tree, ti_id: ids[`tree_${tree.ti_id}`] ?? tree.ti_id }))
      .filter(({ ti_id }) => !isTemporaryId(ti_id)),
  );

function withTree(
  { files, work_types, ...fields }: TreeFields & { ti_id: number; files: string[] },
  waits: WaitingTree['waits'],
): Change {
  return (data) =>
    withPoints((points, project) => {
      if (project !== fields.ti_tis_id) return points;
      const known = points.find(({ ti_id }) => ti_id === fields.ti_id);
      const tree: WaitingTree = {
        ti_file: '',
        ti_files: [],
        ...known,
        ...fields,
        waits,
        held: [...(known?.held ?? []), ...files],
        tree_type: data.trees.find(({ trees_id }) => trees_id === fields.ti_tree_type) ?? null,
        work_types: work_types.map((id) => ({ tiwt_work_type_id: id })),
      };
      return known ? points.map((point) => (point === known ? tree : point)) : [...points, tree];
    })(data);
}
