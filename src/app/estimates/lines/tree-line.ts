import type { ServiceModel } from '../../company/models/service.model';

// A line that was made from a tree of the inventory. Its record `tree_inventory` says in `ties_…` what the tree costs in this
// estimate. Once the user has changed that, `ti_…` keep what the tree itself had cost: null if that was nothing, as a record
// that was sent without them comes back with 0. `ti_description` likewise keeps the text that the tree had given the line.

/** What a tree costs: the work on it, and grinding its stump. */
export interface TreeCosts {
  cost: number;
  stump: number;
}

const areSame = (one: number, other: number) => Math.round(100 * (one - other)) === 0;

const sum = (...costs: unknown[]) =>
  costs.reduce<number>((all, cost) => all + Number(cost || 0), 0);

/** What the tree of a line had cost when the user priced the line by hand. Undefined when that isn't noted. */
const ownPrice = ({ ti_cost, ti_stump_cost }: NonNullable<ServiceModel['tree_inventory']>) =>
  sum(ti_cost, ti_stump_cost) || (ti_cost === null ? 0 : undefined);

/**
 * Sets what the tree of a line costs in the estimate, and returns the changes that the line needs besides, such as its price.
 * `isOfTree`: the tree itself costs that now; otherwise the user has priced the line by hand.
 */
export function setTreeCosts(
  line: ServiceModel,
  costs: Partial<TreeCosts>,
  isOfTree = false,
): Partial<ServiceModel> {
  const { tree_inventory: before = {} } = line;
  const { cost, stump } = Object.assign(line.TI!, costs);
  const own = isOfTree
    ? { ti_cost: cost, ti_stump_cost: stump }
    : ownPrice(before) === undefined && {
        ti_cost: before.ties_cost || null,
        ti_stump_cost: before.ties_stump_cost,
      };
  const tree_inventory = { ...before, ...own, ties_cost: cost, ties_stump_cost: stump };
  return { price: cost + stump, tree_inventory };
}

/** A tree's text as its line notes it: not "", which counts as nothing where two devices' drafts are merged. */
export const notedDescription = (text = ''): string => text || ' ';

/** Sets the description that the user has written. The line of a tree notes the text that it had from the tree. */
export function setDescription(line: ServiceModel, description: string): Partial<ServiceModel> {
  const { tree_inventory } = line;
  if (!tree_inventory) return { description };
  const ti_description = tree_inventory.ti_description ?? notedDescription(line.description);
  return { description, tree_inventory: { ...tree_inventory, ti_description } };
}

/** Whether the user has given a line another price than its tree had. */
export function isPricedByHand({ price = 0, tree_inventory = {} }: ServiceModel): boolean {
  const { ties_cost, ties_stump_cost } = tree_inventory;
  const own = ownPrice(tree_inventory) ?? price;
  return !areSame(price, sum(ties_cost, ties_stump_cost)) || !areSame(price, own);
}

/** Whether a line has this price, to the cent. */
export const costs = ({ price = 0 }: ServiceModel, amount: number): boolean =>
  areSame(price, amount);
