import type { Tree } from '../../../../server/treeinventory/records';
import { costs, isPricedByHand } from '../../estimates/lines/tree-line';
import type { ServiceModel } from '../../company/models/service.model';
import { priceOf } from '../trees';

/** A line of an estimate whose tree has another price by now; without a `tree`, that was deleted. */
export interface ChangedTree {
  line: ServiceModel;
  tree?: Tree;
}

/** Finds the lines that no longer say what their trees do. Lines that the user has priced by hand stay as they are. */
export function changedTrees(lines: ServiceModel[], trees: Tree[]): ChangedTree[] {
  return lines.flatMap((line) => {
    const id = Number(line.tree_inventory?.ti_id);
    if (!id || isPricedByHand(line)) return [];
    const tree = trees.find(({ ti_id }) => ti_id === id);
    return tree && costs(line, priceOf(tree)) ? [] : { line, tree };
  });
}
