import type { Tree } from '../../../../server/treeinventory/records';
import { setTreeCosts } from '../../estimates/lines/tree-line';
import type { ServiceModel } from '../../company/models/service.model';
import { changedTrees } from './changed-trees';

const lineOf = (price: number) =>
  ({
    price,
    TI: { cost: price, stump: 0 },
    tree_inventory: { ti_id: 5, ties_cost: price, ties_stump_cost: 0, ti_cost: 0 },
  }) as unknown as ServiceModel;

const cases: [string, number, Partial<Tree> | undefined, boolean][] = [
  ['has another price', 450, { ti_cost: 500, ti_stump_cost: 40 }, true],
  ['has a price at last', 0, { ti_cost: 300, ti_stump_cost: 0 }, true],
  ['was deleted', 450, undefined, true],
  ['costs the same', 450.1, { ti_cost: 450, ti_stump_cost: 0.1 }, false],
];

it.each(cases)('a line whose tree %s', (_, price, costs, isKnown) => {
  const line = lineOf(price);
  const trees = [{ ti_id: 4 }, ...(costs ? [{ ti_id: 5, ...costs }] : [])] as Tree[];
  const found = changedTrees([line, { price: 7 } as ServiceModel], trees);
  expect(found).toEqual(isKnown ? [{ line, tree: costs && trees[1] }] : []);
});

it('a line that was priced by hand stays, until it follows its tree again', () => {
  const line = lineOf(450);
  const change = (cost: number, isOfTree?: boolean) =>
    Object.assign(line, setTreeCosts(line, { cost }, isOfTree));
  change(400);
  change(99);
  expect([line.price, changedTrees([line], [])]).toEqual([99, []]);
  change(500, true);
  expect(changedTrees([line], [])).toEqual([{ line }]);
});

it('a line that the user has priced, as its tree had no price, stays', () => {
  const line = lineOf(0);
  Object.assign(line, setTreeCosts(line, { cost: 300 }));
  Object.assign(line, setTreeCosts(line, { cost: 333 }));
  const tree = { ti_id: 5, ti_cost: 0, ti_stump_cost: 0 } as Tree;
  expect(changedTrees([line], [tree])).toEqual([]);
});
