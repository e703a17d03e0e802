import type { Tree, TreeInventoryData } from '../../../server/treeinventory/records';
import { isTemporaryId } from '../core/records';
import { TREE_DELETION, TREE_SAVE, withServerIds } from '../offline/queue/temporary-ids';
import { type Entry, isRefused, type ServerIds, type Waiting } from '../offline/queue/waiting-work';
import type { TreeFields, TreeSave } from './tree-payload';

/** A tree with the user's queued changes. */
export interface WaitingTree extends Tree {
  /** State of the queued change. A "refused" one must be corrected or discarded by the user. */
  waits?: 'to be sent' | 'refused';
  /** The `uuid`s of the photos that are queued with the tree. */
  held?: string[];
}

export const isTreeChange = ({ list, path }: Entry) =>
  list === 'post_requests' && [TREE_SAVE, TREE_DELETION].includes(path);

/** Whether a queued entry makes a tree in this project. */
export const makesTreeIn = (project: number, { path, body }: Pick<Entry, 'path' | 'body'>) =>
  path === TREE_SAVE && !!body.tmp_ti_id && Number(body.ti_tis_id) === project;

type Change = (data: TreeInventoryData) => TreeInventoryData;

/** Adds queued changes to the server's tree projects of a client. */
export function withWaitingTrees(
  data: TreeInventoryData,
  { entries, ids, firstTries = [] }: Waiting,
): TreeInventoryData {
  const changes = entries
    .filter(isTreeChange)
    .sort((a, b) => a.note.at - b.note.at)
    .map((entry): Change => {
      const { body } = withServerIds(entry, ids);
      if (entry.path === TREE_DELETION) return without(body.ti_id);
      const { tmp_ti_id, ...tree } = body as unknown as TreeSave;
      const ti_id = tree.ti_id ?? ids[`tree_${tmp_ti_id}`] ?? tmp_ti_id!;
      const mayBeSaved = isTemporaryId(ti_id) && !!entry.note.isTried && !isRefused(entry.note);
      const numbers = mayBeSaved ? [tree.ti_tree_number, ...formerNumbers(entries, ti_id)] : [];
      return withTree({ ...tree, ti_id }, stateOf(entry, firstTries), numbers);
    });
  return changes.reduce((before, changed) => changed(before), data);
}

/** Lists the numbers that a queued tree had before the user changed them. */
const formerNumbers = (entries: Entry[], id: number) =>
  entries
    .filter(({ body }) => body.ti_id === id)
    .flatMap(({ note }) => note.seen ?? [])
    .map(({ ti_tree_number }) => ti_tree_number);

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

/** Inserts or replaces a tree as the server has saved it. */
export const withSaved = (tree: Tree) =>
  withPoints((points, project) => {
    if (project !== tree.ti_tis_id) return points;
    const isKnown = points.some(({ ti_id }) => ti_id === tree.ti_id);
    return isKnown
      ? points.map((point) => (point.ti_id === tree.ti_id ? tree : point))
      : [...points, tree];
  });

/** Removes the marks of queued changes, for the cache, which may outlast the queue. */
export const withoutSigns = withPoints((points) =>
  points.map(({ waits: _, held: __, ...tree }) => tree),
);

/**
 * Replaces temporary ids by the server's in cached projects. Trees that still have a temporary id are removed: they are
 * queued, or will never be created.
 */
export const settled = (ids: ServerIds) =>
  withPoints((points) =>
    points
      .map((tree) => ({ ...tree, ti_id: ids[`tree_${tree.ti_id}`] ?? tree.ti_id }))
      .filter(({ ti_id }) => !isTemporaryId(ti_id)),
  );

/**
 * Adds a queued tree, or changes the one with its id. If the server may have saved a new tree whose answer was lost, its
 * tree with one of these `numbers` is taken for that one, as a project has each number once. It is shown under the
 * temporary id, so that further changes and a deletion follow the queued request.
 */
function withTree(
  { files, work_types, ...fields }: TreeFields & { ti_id: number; files: string[] },
  waits: WaitingTree['waits'],
  numbers: unknown[],
): Change {
  return (data) =>
    withPoints((points, project) => {
      if (project !== fields.ti_tis_id) return points;
      const isSaved = ({ ti_id, ti_tree_number }: Tree) =>
        !isTemporaryId(ti_id) && numbers.includes(ti_tree_number);
      const own = points.find(({ ti_id }) => ti_id === fields.ti_id);
      const known = own ?? points.find(isSaved);
      const tree: WaitingTree = {
        ti_file: '',
        ti_files: [],
        ...known,
        ...fields,
        waits,
        // the server has saved a new tree together with its photos
        held: known === own ? [...(own?.held ?? []), ...files] : [],
        tree_type: data.trees.find(({ trees_id }) => trees_id === fields.ti_tree_type) ?? null,
        work_types: work_types.map((id) => ({ tiwt_work_type_id: id })),
      };
      return known ? points.map((point) => (point === known ? tree : point)) : [...points, tree];
    })(data);
}
