/** Changes of tree projects, shared by all calls that make them. */
import { now } from '../core/clock.ts';
import { type Actor, type Body, Refusal } from '../core/domain.ts';
import type { Store } from '../core/store.ts';
import { estimates } from '../estimates/tables.ts';
import { drafts } from '../estimates/tables.ts';
import type { StoredLead } from '../leads/tables.ts';
import { kindOf } from '../media/file-kinds.ts';
import { addFile, filesOf, type Owner, removeFile, removeFilesOf } from '../media/files.ts';
import { items } from '../company/catalogue.ts';
import { species, workTypes } from './catalogue.ts';
import { type StoredTree, type StoredTreeProject, treeProjects, trees } from './tables.ts';

type NewTree = Omit<StoredTree, 'id'>;

/** Changes a tree, or adds it if it has no id. */
export function saveTree(store: Store, tree: NewTree & { id?: number }): StoredTree {
  // The id is split off because it only selects the row; `members` is what gets written.
  const { id, ...members } = tree;
  // The number must be unique within the project, not across projects. When a tree is saved under
  // its own number the match is the tree itself, which passes; a new tree has no id, so any match
  // refuses it.
  const other = store.find(trees, { project: tree.project, number: tree.number });
  if (other && other.id !== id) {
    throw new Refusal(409, `This project has a tree with the number ${tree.number} already`);
  }
  return id ? store.change(trees, id, members) : store.add(trees, members);
}

/** Adds a picture. It must be a JPEG or PNG by its content, whatever its name is. */
export function addPicture(
  { store, user }: Actor,
  owner: Owner,
  client: number,
  { name, bytes }: { name: string; bytes: Uint8Array },
): void {
  // The kind is read from the bytes. Content of no known kind becomes '' here and is refused like
  // any other type outside the list.
  if (!['image/jpeg', 'image/png'].includes(kindOf(bytes)?.type ?? '')) {
    throw new Refusal(400, 'This file is no picture');
  }
  addFile(store, { name, bytes, uploader: user.id, client, owner });
}

/** Replaces the picture that lies over the project's map. */
export function setOverlay(
  actor: Actor,
  { id, client }: StoredTreeProject,
  picture: { name: string; bytes: Uint8Array },
): void {
  const owner: Owner = { kind: 'treeProject', id };
  // The old files are listed before the new one is added, since both have the same owner and a
  // later list would include the new picture. Removing them last also means that a refused picture
  // leaves the old overlay in place.
  const before = filesOf(actor.store, owner);
  addPicture(actor, owner, client, picture);
  for (const file of before) removeFile(actor.store, file);
}

export function removeTree(store: Store, id: number): void {
  removeFilesOf(store, { kind: 'tree', id });
  store.remove(trees, id);
}

/** Deletes a tree project with its trees. Estimates for these stay. */
export function removeTreeProject(store: Store, id: number): void {
  // Each tree goes through removeTree so that its photos go with it; removing only the rows would
  // leave files whose owner is gone.
  for (const tree of store.list(trees, { project: id })) removeTree(store, tree.id);
  removeFilesOf(store, { kind: 'treeProject', id });
  store.remove(treeProjects, id);
}

/** Converts a tree to a line as the estimate editor would send it. */
export function treeLine(store: Store, tree: StoredTree): Body {
  // Every tree is billed under the first item of kind 'service', so the catalogue must contain at
  // least one.
  const service = store.list(items).find(({ kind }) => kind === 'service')!;
  const kind = species.find(({ trees_id }) => trees_id === tree.species);
  // Filtering the catalogue, not the tree's own list, puts the work in catalogue order and drops
  // unknown ids.
  const work = workTypes.filter(({ ip_id }) => tree.workTypes.includes(ip_id));
  const title = `Tree #${tree.number}`;
  const price = tree.cost + tree.stumpCost;
  // Empty parts drop out before joining. The seeded birch gives "Paper birch (Betula papyrifera).
  // DBH 24 cm. Remove, Stump grinding. Birch borer." and costs 290 + 85 = 375.
  const said = [
    kind && `${kind.trees_name_eng} (${kind.trees_name_lat})`,
    tree.size && `DBH ${tree.size}`,
    work.map(({ ip_name }) => ip_name).join(', '),
    tree.remark,
  ];
  return {
    service_id: service.id,
    service_name: service.name,
    service_description: said.filter(Boolean).join('. '),
    is_view_in_pdf: true,
    quantity: 1,
    cost: price,
    service_price: price,
    estimate_service_ti_title: title,
    tree_inventory: {
      tree_inventory_work_types: work.map((work_type) => ({ work_type })),
      work_types_string: work.map(({ ip_name_short }) => ip_name_short).join(', '),
      estimate_service_ti_title: title,
      ties_number: tree.number,
      ties_type: tree.species,
      ties_size: tree.size,
      ties_priority: tree.priority,
      ties_cost: tree.cost,
      ties_stump_cost: tree.stumpCost,
      ti_id: tree.id,
    },
  };
}

/**
 * Gives undefined for a line that was not made from a tree.
 */
const treeOf = (line: Body) => (line.tree_inventory as { ti_id?: number } | undefined)?.ti_id;

/** Adds trees to the lead's draft, except those that it contains already. */
export function draftTrees(
  actor: Actor,
  lead: StoredLead,
  chosen: StoredTree[],
  map: Uint8Array | undefined,
): void {
  const { store, user } = actor;
  if (store.find(estimates, { lead: lead.id })) {
    throw new Refusal(409, 'This lead has an estimate already');
  }
  const draft =
    store.find(drafts, { lead: lead.id }) ??
    store.add(drafts, { lead: lead.id, fields: {}, lines: [], created: now() });
  // Compares by tree id, so asking for the same trees twice adds nothing the second time.
  const known = new Set(draft.lines.map(treeOf));
  // Counting up from the current time gives lines added in one call different temporary ids.
  let tempId = Date.now();
  const added = chosen
    .filter(({ id }) => !known.has(id))
    .map((tree) => ({ ...treeLine(store, tree), tempId: tempId++ }));
  // Indexes are assigned anew over the whole list: two old lines and two added ones get 0 to 3.
  const lines = [...draft.lines, ...added].map((line, serviceIndex) => ({ ...line, serviceIndex }));
  store.change(drafts, draft.id, { lines });

  // Without a map, one stored earlier for this lead stays.
  if (!map) return;
  const owner: Owner = { kind: 'treeMap', id: lead.id };
  // This must come before addFile: it removes all files of the owner, and would take the new map
  // too.
  removeFilesOf(store, owner);
  const name = `${Date.now()}_tree_inventory_map.png`;
  const file = { name, bytes: map, uploader: user.id, client: lead.client, owner, ours: true };
  addFile(store, file);
}
