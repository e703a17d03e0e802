import type { ServiceModel } from '../../signin/models/service.model';

/** What a tree of the inventory costs: the work on it, and grinding its stump. */
export interface TreeCosts {
  cost: number;
  stump: number;
}

/** Sets what the tree of a line costs. Returns the changes that the line needs besides, such as its price. */
export function setTreeCosts(line: ServiceModel, costs: Partial<TreeCosts>): Partial<ServiceModel> {
  const tree = Object.assign(line.TI!, costs);
  const tree_inventory = {
    ...line.tree_inventory,
    ties_stump_cost: tree.stump,
    ties_cost: tree.cost,
  };
  return { price: tree.stump + tree.cost, tree_inventory };
}
