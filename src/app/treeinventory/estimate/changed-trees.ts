import type { Tree, TreeInventoryData } from '../../../../server/treeinventory/records';
import {
  costs,
  isPricedByHand,
  notedDescription,
  setTreeCosts,
} from '../../estimates/lines/tree-line';
import { type ServiceModel, treeOf } from '../../company/models/service.model';
import { deepEqual } from '../../core/records';
import { priceOf } from '../trees';
import { followedDescription } from './tree-description';

/** The species and the kinds of work that the company knows. */
export type TreeCatalogue = Pick<TreeInventoryData, 'trees' | 'work_types'>;

/** A line of an estimate that no longer says what its tree does. */
export interface ChangedTree {
  line: ServiceModel;
  /** What the line says once it follows its tree. Missing when the tree was deleted. */
  now?: Partial<ServiceModel>;
}

/**
 * Finds the lines whose trees have been changed or deleted since. What the user has changed in a line by hand stays as long as
 * the tree is there: its price, and what they have written into its description.
 */
export function changedTrees(
  lines: ServiceModel[],
  trees: Tree[],
  catalogue: TreeCatalogue,
): ChangedTree[] {
  return lines.flatMap((line): ChangedTree[] => {
    const id = Number(line.tree_inventory?.ti_id);
    if (!id) return [];
    const tree = trees.find(({ ti_id }) => ti_id === id);
    if (!tree) return [{ line }];
    const now = lineOf(tree, line, catalogue);
    const isChanged = (Object.keys(now) as (keyof ServiceModel)[]).some(
      (name) => name !== 'tree_inventory' && !deepEqual(line[name], now[name]),
    );
    return isChanged ? [{ line, now }] : [];
  });
}

/**
 * Finds the lines of an earlier estimate whose trees are still there, but not chosen for this one. Those of other projects aren't
 * among them: an estimate gets the trees of one project at a time, so the user couldn't have chosen them.
 */
export function linesOfOthers(lines: ServiceModel[], trees: Tree[], chosen: Tree[]): ChangedTree[] {
  const others = trees.filter(
    ({ ti_id, ti_tis_id }) =>
      ti_tis_id === chosen[0].ti_tis_id && !chosen.some((tree) => tree.ti_id === ti_id),
  );
  return lines
    .filter(({ tree_inventory }) =>
      others.some(({ ti_id }) => ti_id === Number(tree_inventory?.ti_id)),
    )
    .map((line) => ({ line }));
}

function lineOf(tree: Tree, line: ServiceModel, { trees, work_types }: TreeCatalogue) {
  const before = line.TI!;
  const speciesOf = (id: number) => {
    const species = trees.find(({ trees_id }) => trees_id === id);
    return species ? `${species.trees_name_eng} (${species.trees_name_lat})` : '';
  };
  const workOf = (ids: number[]) => work_types.filter(({ ip_id }) => ids.includes(ip_id));
  const namesOf = (ids: number[]) => workOf(ids).map(({ ip_name }) => ip_name);
  const work = tree.work_types.map(({ tiwt_work_type_id }) => tiwt_work_type_id);

  const costsNow = { cost: Number(tree.ti_cost), stump: Number(tree.ti_stump_cost) };
  const isPriced = !isPricedByHand(line) && !costs(line, priceOf(tree));
  const priced = isPriced ? setTreeCosts({ ...line, TI: { ...before } }, costsNow, true) : {};
  const { ti_description, ...record } = priced.tree_inventory ?? line.tree_inventory!;
  const { description, given } = followedDescription(
    line.description ?? '',
    (ti_description ?? line.description ?? '').trim(),
    {
      species: speciesOf(before.treeSpecies),
      size: before.dbh,
      work: namesOf(before.workTypes).join(', '),
    },
    {
      species: speciesOf(tree.ti_tree_type),
      size: tree.ti_size,
      work: namesOf(work).join(', '),
      remark: tree.ti_remark,
    },
  );
  const isSameWork = deepEqual([...work].sort(), [...before.workTypes].sort());
  const title = `Tree #${tree.ti_tree_number}`;
  const isSameNumber = String(tree.ti_tree_number) === String(before.number);
  const tree_inventory = {
    ...record,
    ...(!isSameWork && {
      tree_inventory_work_types: workOf(work).map((work_type) => ({ work_type })),
      work_types_string: workOf(work)
        .map(({ ip_name_short }) => ip_name_short)
        .join(', '),
    }),
    ...(!isSameNumber && { ties_number: tree.ti_tree_number, estimate_service_ti_title: title }),
    ties_type: tree.ti_tree_type,
    ties_size: tree.ti_size,
    ties_priority: tree.ti_tree_priority,
    ...(ti_description && { ti_description: notedDescription(given) }),
  };
  return {
    ...priced,
    ...(!isSameNumber && { name: title }),
    description,
    tree_inventory,
    TI: treeOf(tree_inventory),
  };
}
