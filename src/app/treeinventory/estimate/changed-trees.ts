import type { Tree } from '../../../../server/treeinventory/records';
import type { ServiceModel } from '../../signin/models/service.model';
import { priceOf } from '../trees';

/** A line of an estimate whose tree has another price by now; without a `tree`, that was deleted. */
export interface ChangedTree {
  line: ServiceModel;
  tree?: Tree;
}

const areEqual = (one: number, other: number) => Math.round(100 * (one - other)) === 0;

/**
 * Finds the lines that no longer say what their trees do. A line whose price isn't that of its own tree was edited by hand,
 * and stays.
 */
export function changedTrees(lines: ServiceModel[], trees: Tree[]): ChangedTree[] {
  return lines.flatMap((line) => {
    const { price = 0, TI, tree_inventory } = line;
    const id = Number(tree_inventory?.ti_id);
    if (!TI || !id || !areEqual(price, TI.cost + TI.stump)) return [];
    const tree = trees.find(({ ti_id }) => ti_id === id);
    return tree && areEqual(price, priceOf(tree)) ? [] : { line, tree };
  });
}
