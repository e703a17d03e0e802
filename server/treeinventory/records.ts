/**
 * Types of tree projects and their trees in the server's replies. This file contains only types: see core/records.ts.
 */
import type { DateTime, Url } from '../core/records.ts';
import type { Lead } from '../leads/records.ts';

export type TreePriority = 'low' | 'medium' | 'high';
export interface TreeProject {
  // tis_id, ids of species and work types: numbers, they are compared by type
  tis_id: number;
  tis_client_id: number;
  tis_name: string;
  tis_address: string;
  tis_city: string;
  tis_state: string;
  tis_zip: string;
  tis_country: string;
  tis_lat: number;
  tis_lng: number; // 0 = none
  tis_overlay_path: string; // "/" + path, "" when none
  points: Tree[];
}
export interface Tree {
  ti_id: number;
  ti_tis_id: number;
  ti_client_id: number;
  ti_tree_number: string;
  ti_lat: number;
  ti_lng: number;
  ti_tree_type: number; // species, 0 = none
  ti_tree_priority: TreePriority;
  ti_size: string;
  ti_remark: string;
  ti_cost: number;
  ti_stump_cost: number;
  ti_file: Url | '';
  ti_files: Url[]; // first photo; all photos
  tree_type: TreeSpecies | null;
  work_types: { tiwt_work_type_id: number }[];
}
export interface TreeSpecies {
  trees_id: number;
  trees_name_eng: string;
  trees_name_lat: string;
  trees_color: string;
}
export interface TreeWorkType {
  ip_id: number;
  ip_name: string;
  ip_name_short: string;
}

/** A client's tree projects, whose trees are in `points`. `trees` are the species to choose from. */
export interface TreeInventoryData {
  client: {
    client_lat: number;
    client_lng: number;
    leads: (Lead & { estimate_id: number | null })[];
    schemes: TreeProject[];
  };
  trees: TreeSpecies[];
  work_types: TreeWorkType[];
}

/** An estimate that contains a tree. */
export interface TreeHistoryEntry {
  estimate: { estimate_no: string; date_created: DateTime; lead_id: number }[]; // a list of one
  estimates_services: { service_description: string };
  work_types: { ip_name_short: string }[];
  ties_cost: number;
  ties_stump_cost: number;
}
