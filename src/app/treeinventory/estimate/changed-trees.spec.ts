/*
 * Tests how lines of an estimate are compared with their trees, and what a line takes over when it
 * follows a changed one. `lineOf` builds a line that agrees with `tree`, so each test changes one
 * side and looks at the difference. `follow` applies the proposed changes to the line itself,
 * which lets a test follow, edit and follow again in sequence. Text and prices that the user
 * entered have to outlast this.
 */
import type { Tree } from '../../../../server/treeinventory/records';
import { setDescription, setTreeCosts } from '../../estimates/lines/tree-line';
import { type ServiceModel, treeOf } from '../../company/models/service.model';
import { changedTrees, linesOfOthers, type TreeCatalogue } from './changed-trees';

const work = (id: number, name: string) => ({ ip_id: id, ip_name: name, ip_name_short: name[0] });
const catalogue = {
  trees: [{ trees_id: 3, trees_name_eng: 'White pine', trees_name_lat: 'Pinus strobus' }],
  work_types: [work(1, 'Prune'), work(4, 'Remove')],
} as TreeCatalogue;

const tree = {
  ...{ ti_id: 5, ti_tree_number: '7', ti_tree_type: 3, ti_size: '51 cm', ti_remark: 'Old nest.' },
  ...{ ti_tree_priority: 'low', ti_cost: 400, ti_stump_cost: 50 },
  work_types: [{ tiwt_work_type_id: 1 }],
} as Tree;

/** The line that the server makes of the tree. */
const lineOf = (
  price = 450,
  description = 'White pine (Pinus strobus). DBH 51 cm. Prune. Old nest.',
) => {
  // The line has its own copy of the tree's values, with the price split into 50 for the stump and
  // the rest: 450 gives 400 and 50. A price of 0 gives 0 for both, not -50.
  const tree_inventory = {
    ...{ ti_id: 5, ties_number: '7', ties_type: 3, ties_size: '51 cm', ties_priority: 'low' },
    ...{ ties_cost: price && price - 50, ties_stump_cost: price && 50, ti_cost: 0 },
    ...{ tree_inventory_work_types: [{ work_type: work(1, 'Prune') }], work_types_string: 'P' },
    estimate_service_ti_title: 'Tree #7',
  } as ServiceModel['tree_inventory'];
  return {
    name: 'Tree #7',
    price,
    description,
    tree_inventory,
    TI: treeOf(tree_inventory),
  } as ServiceModel;
};

/** The line as it is once it has followed its tree. */
const follow = (line: ServiceModel, changes: Partial<Tree> = {}) => {
  const [changed] = changedTrees([line], [{ ...tree, ...changes }], catalogue);
  // Changes the given line and returns it. When there is nothing to follow, `changed` is undefined
  // and the line stays as it is.
  return Object.assign(line, changed?.now);
};

const removal = [{ tiwt_work_type_id: 4 }];

// The last column has only what differs from `lineOf()`. A cost of 500 and the stump's 50 make
// 550. The parts of a description are joined by a full stop and a space, with none added at the
// end, so a lone work type reads `Prune`.
it.each<[string, Partial<Tree>, Partial<ServiceModel>]>([
  ['number', { ti_tree_number: '12' }, { name: 'Tree #12' }],
  ['price', { ti_cost: 500 }, { price: 550 }],
  [
    'work',
    { work_types: removal },
    { description: 'White pine (Pinus strobus). DBH 51 cm. Remove. Old nest.' },
  ],
  [
    'note',
    { ti_remark: 'No nest' },
    { description: 'White pine (Pinus strobus). DBH 51 cm. Prune. No nest' },
  ],
  [
    'species, size and note, which are gone',
    { ti_tree_type: 0, ti_size: '', ti_remark: '' },
    { description: 'Prune' },
  ],
])('a line follows its tree: %s', (_, changes, expected) => {
  const line = lineOf();
  // The second line has no tree, so it's never among the changed ones.
  expect(changedTrees([line, { price: 7 } as ServiceModel], [tree], catalogue)).toEqual([]);
  // The empty objects match whatever the line has there, so only the other fields are compared.
  expect(follow(line, changes)).toMatchObject({
    ...lineOf(),
    ...expected,
    TI: {},
    tree_inventory: {},
  });
  // then nothing is left to ask
  expect(changedTrees([line], [{ ...tree, ...changes }], catalogue)).toEqual([]);
});

it.each([
  [
    'White pine (Pinus strobus). DBH 51 cm. Prune. Old nest. Mind the dog',
    'White pine (Pinus strobus). DBH 51 cm. Remove. Wasps. Mind the dog',
  ],
  [
    'Gate 3\nWhite pine (Pinus strobus). DBH 51 cm. Prune. Old nest.',
    'Gate 3\nWhite pine (Pinus strobus). DBH 51 cm. Remove. Wasps',
  ],
  ['Big pine. DBH 51 cm. Prune. Old nest.', 'Big pine. DBH 51 cm. Remove. Wasps'],
  ['All as agreed', 'All as agreed'],
  ['', ''],
])('what the user has written stays: "%s"', (written, expected) => {
  const line = lineOf();
  // Sets the text twice, as when somebody types: the passing `W` has none of the tree's words, and
  // yet the final text must still follow the tree.
  for (const text of ['W', written]) Object.assign(line, setDescription(line, text));
  follow(line, { work_types: removal, ti_remark: 'Wasps' });
  // The work types follow even where the text has no place for them, as in `All as agreed`.
  expect([line.description, line.TI!.workTypes]).toEqual([expected, [4]]);
  // Back to the first state of the tree, which must give exactly the text that was written.
  follow(line, { ti_remark: 'Old nest.' });
  expect([line.description, line.TI!.workTypes]).toEqual([written, [1]]);
});

it('a text that the user has written for a tree without any stays', () => {
  const line = lineOf(450, '');
  Object.assign(line.tree_inventory!, {
    ties_type: 0,
    ties_size: '',
    tree_inventory_work_types: [],
  });
  // `lineOf` derived `TI` from the values before they were emptied, so it's derived anew.
  Object.assign(line, { TI: treeOf(line.tree_inventory) }, setDescription(line, 'Mind the dog'));
  const bare = { ti_tree_type: 0, ti_size: '', work_types: [] };
  expect(follow(line, { ...bare, ti_remark: 'Wasps' }).description).toBe('Mind the dog. Wasps');
});

it('a line that was priced by hand keeps its price, until it follows its tree again', () => {
  const line = lineOf();
  const change = (cost: number, isOfTree?: boolean) =>
    Object.assign(line, setTreeCosts(line, { cost }, isOfTree));
  // Entering the tree's own cost comes first, then 99, which with the stump's 50 makes 149. The
  // tree itself is unchanged, so there is nothing to ask.
  change(400);
  change(99);
  expect([line.price, changedTrees([line], [tree], catalogue)]).toEqual([149, []]);
  // nobody can do the work at a tree that is gone
  expect(changedTrees([line], [], catalogue)).toEqual([{ line }]);
  // The number is taken over, but the price by hand stays in spite of the new cost of 700.
  expect(follow(line, { ti_cost: 700, ti_tree_number: '8' })).toMatchObject({
    name: 'Tree #8',
    price: 149,
  });
  // With `isOfTree` the price belongs to the tree again, so the next change counts: 700 and 50
  // make 750.
  change(500, true);
  expect(follow(line, { ti_cost: 700 }).price).toBe(750);
});

it('a line that the user has priced, as its tree had no price, stays', () => {
  const line = lineOf(0);
  Object.assign(line, setTreeCosts(line, { cost: 300 }));
  // The second price starts from a line that already costs 300, not 0, and must still count as the
  // user's own.
  Object.assign(line, setTreeCosts(line, { cost: 333 }));
  expect(changedTrees([line], [{ ...tree, ti_cost: 0, ti_stump_cost: 0 }], catalogue)).toEqual([]);
});

it('the lines of trees that are no longer chosen may go, but not those of another project', () => {
  const trees = [
    [5, 1],
    [6, 1],
    [7, 2],
  ].map(([ti_id, ti_tis_id]) => ({ ...tree, ti_id, ti_tis_id }));
  const lines = trees.map(({ ti_id }) => ({ tree_inventory: { ti_id } }) as ServiceModel);
  // Only tree 5 is chosen. Tree 6 has the same `ti_tis_id` of 1, so its line is returned; tree 7
  // has 2 and its line is left alone.
  expect(linesOfOthers(lines, trees, [trees[0]])).toEqual([{ line: lines[1] }]);
});
