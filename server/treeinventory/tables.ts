/** The tables of tree projects and their trees. */
import type { DateTime } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';
import type { Place } from '../maps/places.ts';
import type { TreePriority } from './records.ts';

/** A project with the trees that were recorded on a client's grounds. */
export interface StoredTreeProject extends Row {
  client: number;
  name: string;
  place: Place;
  created: DateTime;
}

export interface StoredTree extends Row {
  project: number;
  /** Number of the tree, unique within its project. */
  number: string;
  lat: number;
  lng: number;
  /** Id of the species; 0 for none. */
  species: number;
  priority: TreePriority;
  size: string;
  remark: string;
  cost: number;
  stumpCost: number;
  workTypes: number[];
}

export const treeProjects = table<StoredTreeProject>('tree_projects', {
  firstId: 90001,
  indexes: ['client'],
});
export const trees = table<StoredTree>('trees', { firstId: 91001, indexes: ['project'] });
