import type { Tree } from '../../../../server/treeinventory/records';
import type { ServiceModel } from '../../signin/models/service.model';
import { changedTrees } from './changed-trees';

const cases: [string, { price: number; own?: number }, Partial<Tree> | undefined, boolean][] = [
  ['has another price', { price: 450 }, { ti_cost: 500, ti_stump_cost: 40 }, true],
  ['has a price at last', { price: 0 }, { ti_cost: 300, ti_stump_cost: 0 }, true],
  ['was deleted', { price: 450 }, undefined, true],
  ['costs the same', { price: 450.1 }, { ti_cost: 450, ti_stump_cost: 0.1 }, false],
  ['has another price, but so has the line, by hand', { price: 99, own: 450 }, undefined, false],
];

it.each(cases)('a line whose tree %s: %j', (_, { price, own = price }, costs, isKnown) => {
  const TI = { cost: own, stump: 0 };
  const line = { price, TI, tree_inventory: { ti_id: 5 } } as unknown as ServiceModel;
  const trees = [{ ti_id: 4 }, ...(costs ? [{ ti_id: 5, ...costs }] : [])] as Tree[];
  const found = changedTrees([line, { price: 7 } as ServiceModel], trees);
  expect(found).toEqual(isKnown ? [{ line, tree: costs && trees[1] }] : []);
});
