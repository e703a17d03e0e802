import type { Tree, TreeProject } from '../../../server/treeinventory/records';

/** The fields of a tree that are saved, and compared with a colleague's changes. A new tree has no `ti_id`. */
export type TreeFields = Omit<
  Tree,
  'ti_id' | 'ti_file' | 'ti_files' | 'tree_type' | 'work_types'
> & {
  ti_id?: number;
  /** Ids of the types of work. */
  work_types: number[];
};

/** The request body that saves a tree. */
export interface TreeSave extends TreeFields {
  ti_map_type: 'map';
  /** Temporary id of a new tree, by which queued changes refer to it until the server has assigned an id. */
  tmp_ti_id?: number;
  /** The `uuid`s of the photos that are sent with the tree. */
  files: string[];
}

export const savedTree = (tree: Tree): TreeFields => ({
  ti_id: tree.ti_id,
  ti_lat: tree.ti_lat,
  ti_lng: tree.ti_lng,
  ti_client_id: tree.ti_client_id,
  ti_tis_id: tree.ti_tis_id,
  ti_tree_number: tree.ti_tree_number,
  ti_tree_type: tree.ti_tree_type,
  ti_tree_priority: tree.ti_tree_priority,
  ti_size: tree.ti_size,
  ti_remark: tree.ti_remark,
  ti_cost: tree.ti_cost,
  ti_stump_cost: tree.ti_stump_cost,
  work_types: (tree.work_types ?? []).map(({ tiwt_work_type_id }) => tiwt_work_type_id),
});

/**
 * The fields of a project that are saved. A new project has no `tis_id`; a copy has the id of its original in
 * `tis_copy_id`.
 */
export type ProjectFields = Omit<TreeProject, 'tis_id' | 'tis_overlay_path' | 'points'> & {
  full_address: string;
  tis_id?: number;
  tis_copy_id?: number;
};

export const projectFields = (project: TreeProject): ProjectFields => ({
  tis_id: project.tis_id,
  tis_name: project.tis_name,
  full_address: project.tis_address,
  tis_address: project.tis_address,
  tis_city: project.tis_city,
  tis_state: project.tis_state,
  tis_zip: project.tis_zip,
  tis_country: project.tis_country,
  tis_lat: project.tis_lat,
  tis_lng: project.tis_lng,
  tis_client_id: project.tis_client_id,
});
