/** Tree projects in the form in which replies contain them. */
import type { Reader } from '../core/domain.ts';
import { fileRows } from '../media/files.ts';
import { species } from './catalogue.ts';
import type { Tree, TreeProject } from './records.ts';
import { type StoredTree, type StoredTreeProject, trees } from './tables.ts';

/**
 * The project is passed in because a stored tree knows only its project's id, while the row also
 * needs the client.
 */
export function treeRow(
  { store, web }: Reader,
  project: StoredTreeProject,
  tree: StoredTree,
): Tree {
  const photos = fileRows(store, { kind: 'tree', id: tree.id }, web).map(({ url }) => url);
  // `ti_file` repeats the first photo, or is "" without photos. A species of 0 finds nothing in
  // the catalogue, so `tree_type` is null while `ti_tree_type` still says 0.
  return {
    ti_id: tree.id,
    ti_tis_id: project.id,
    ti_client_id: project.client,
    ti_tree_number: tree.number,
    ti_lat: tree.lat,
    ti_lng: tree.lng,
    ti_tree_type: tree.species,
    ti_tree_priority: tree.priority,
    ti_size: tree.size,
    ti_remark: tree.remark,
    ti_cost: tree.cost,
    ti_stump_cost: tree.stumpCost,
    ti_file: photos[0] ?? '',
    ti_files: photos,
    tree_type: species.find(({ trees_id }) => trees_id === tree.species) ?? null,
    work_types: tree.workTypes.map((id) => ({ tiwt_work_type_id: id })),
  };
}

export function treeProjectRow(reader: Reader, project: StoredTreeProject): TreeProject {
  const { id, client, name, place } = project;
  // Only the first file counts, as setOverlay leaves a project with a single one.
  const [overlay] = fileRows(reader.store, { kind: 'treeProject', id }, reader.web);
  // The position is that of the project's place, and each tree in `points` has its own. The slash
  // is added only when there is an overlay, so that "" keeps meaning none.
  return {
    tis_id: id,
    tis_client_id: client,
    tis_name: name,
    tis_address: place.address,
    tis_city: place.city,
    tis_state: place.state,
    tis_zip: place.zip,
    tis_country: place.country,
    tis_lat: place.lat,
    tis_lng: place.lng,
    tis_overlay_path: overlay ? `/${overlay.filepath}` : '',
    points: reader.store.list(trees, { project: id }).map((tree) => treeRow(reader, project, tree)),
  };
}
