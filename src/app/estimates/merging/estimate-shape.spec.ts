/*
 * Checks how an estimate's save on the device is joined with the version that the server has,
 * given the versions that the device had seen. Plain saves are built by small helpers, and `merge`
 * takes them through the same steps as a real one: abridge what was seen, open, merge by
 * `estimateShape`, close. The tests then look at the closed save and at the clashes, which are
 * what the user would be asked. Some pass a clash's key back in as a choice, or put the clash into
 * words with `clashText`.
 */
import { type Choices, mergeThree } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/queue/offline-request';
import { listIn } from '../../offline/queue/save-body';
import { clashText, type Words } from './clash-text';
import { briefSave, closeSave, estimateShape, openSave, totalOf, withPlan } from './estimate-shape';

/**
 * A mandatory line at 100 for one piece, whose status stands both on itself and in `service`.
 * `more` is spread last, so that a test can replace each default.
 */
const line = (id: number, more: Payload = {}): Payload => ({
  ...{ id, service_name: `Line ${id}`, service_price: 100, quantity: 1, cost: 100 },
  ...{ optional: '0', service_status: 0, service: { service_status: 0 }, company_cost: 40 },
  ...more,
});
/**
 * The contents stand under both names, `bundles_services` and `items`. The bundle's own price
 * stays at 100 whatever they cost, unless `more` says otherwise.
 */
const bundle = (more: Payload = {}, ...contents: Payload[]) =>
  line(9, { is_bundle: true, bundles_services: contents, items: contents, ...more });
const save = (lines: Payload[], more: Payload = {}): Payload => ({
  ...{ lead_id: 2, estimate_id: 3, lead_tags: [], estimates_service: lines },
  ...more,
});

/**
 * Runs a whole merge. `seen` holds one or more versions that the device knew, and `choices` maps a
 * clash's key to the side that the user picked. Without a choice the clash is returned along with
 * the merged save.
 */
function merge(seen: Payload[], mine: Payload, theirs: Payload, choices: Choices = {}) {
  const all = { seen: seen.map(briefSave), mine, theirs };
  const open = (it: Payload) => openSave(it, all);
  const { merged, clashes } = mergeThree(
    ...([all.seen.map(open), open(mine), open(theirs)] as const),
    ...([estimateShape, choices] as const),
  );
  // Closing needs the server's version opened like the merged one, but the seen versions as they
  // were before `briefSave`.
  const closed = closeSave(merged, open(theirs), seen);
  return { saved: closed, lines: closed.estimates_service as Payload[], clashes };
}

/**
 * The common starting point of several tests: two lines at 100 each.
 */
const seen = save([line(1), line(2)]);

it.each<[string, Payload[], Payload[], Payload[]]>([
  [
    'what each has changed in a line, with the costs of its price',
    [line(1, { service_price: 120, company_cost: 45 }), line(2, { is_view_in_pdf: true })],
    [line(1, { is_view_in_pdf: true, company_cost: 30 }), line(2, { service_price: 130 })],
    [
      { service_price: 120, company_cost: 45, is_view_in_pdf: true },
      { service_price: 130, is_view_in_pdf: true },
    ],
  ],
  [
    'work that is done, and work that the crew has added',
    [line(1, { optional: '1' }), line(2)],
    [line(1, { service_status: 2 }), line(2, { service_status: 2 }), line(4)],
    [
      { optional: '1', service_status: 2, service: { optional: 1 } },
      { service_status: 2 },
      { id: 4, position: 2, serviceIndex: 2 },
    ],
  ],
  [
    'the costs of a line that nobody has changed, as they were saved',
    [line(1, { company_cost: 55 }), line(2)],
    [line(1), line(2, { crew: [{ crew_id: 5 }] })],
    [{ company_cost: 40 }, { crew: [{ crew_id: 5 }] }],
  ],
  [
    'an invoiced line',
    [line(1), line(2)],
    [line(1, { invoice_id: 7, service_price: 90 }), line(2)],
    [{ service_price: 90 }, {}],
  ],
])('a save keeps %s', (_, mine, theirs, lines) => {
  // In the row with a cost of 55 the device had already seen that cost, so the user has changed
  // nothing and the server's 40 must win. Started from `seen`, the 55 would look like the user's
  // own change.
  const before = mine[0].company_cost === 55 ? save(mine) : seen;
  const joined = merge([before], save(mine), save(theirs));
  expect(joined).toMatchObject({ lines, clashes: [] });
  expect(joined.lines).toHaveLength(lines.length);
});

it('keeps what a line says of its tree apart from what the tree costs', () => {
  const tree = (ties_number: string, price: number) =>
    save([line(1, { service_price: price, tree_inventory: { ties_number, ties_cost: price } })]);
  // One side corrects the number to 12, the other raises the cost from 100 to 130. Both changes
  // must survive, whichever side is the user's.
  for (const [mine, theirs] of [
    [tree('12', 100), tree('7', 130)],
    [tree('7', 130), tree('12', 100)],
  ]) {
    const { lines, clashes } = merge([tree('7', 100)], mine, theirs);
    expect([lines[0].tree_inventory, clashes]).toEqual([{ ties_number: '12', ties_cost: 130 }, []]);
    // The tree's fields belong in `tree_inventory` alone and may not be left on the line itself
    // after closing.
    expect(lines[0]).not.toHaveProperty('ties_number');
  }
});

it('declines work that is done only if the user knew that', () => {
  const [open, done, declined] = [0, 2, 1].map((service_status) =>
    save([line(1, { service_status, optional: service_status === 1 ? '1' : '0' })]),
  );
  // The user's version declines the line (status 1) while the server has it as done (status 2);
  // only what the device had seen differs. If it had seen the work done, the decline stands; if it
  // had seen the line open, the 2 stays.
  const statusAfter = (seen: Payload) => merge([seen], declined, done).lines[0].service_status;
  expect([done, open].map(statusAfter)).toEqual([1, 2]);
});

it('asks nothing about a bundle that only the user has touched', () => {
  const seen = [save([bundle({}, line(1))])];
  const saved = (invoice_id?: number) =>
    save([bundle({ invoice_id }, line(1, { invoice_id, company_cost: 55 }))]);
  // The user deletes the bundle while the server's copy differs in a company cost of 55, which is
  // not worth a question.
  expect(merge(seen, save([]), saved())).toMatchObject({ lines: [], clashes: [] });
  // what the server says in other words than the editor is nobody's change
  const tree = save([line(1, { accounting_code: '0', service_name: 'Tree #1' })]);
  const named = save([line(1, { accounting_code: '', service_name: 'Crown cleaning' })]);
  expect(merge([tree], save([]), named)).toMatchObject({ lines: [], clashes: [] });
  expect(merge(seen, seen[0], saved(7)).clashes).toEqual([]);
});

it('works out a bundle anew from the lines of both', () => {
  const before = save([bundle({}, line(1))]);
  const twice = { quantity: 2, service_price: 200 };
  const mine = save([bundle({ quantity: 2 }, line(1, twice), { ...line(0), tempId: 5 })]);
  const theirs = save([bundle({ service_price: 130 }, line(1), line(4, { service_price: 30 }))]);
  const { lines, clashes } = merge([before], mine, theirs);
  expect(clashes).toEqual([]);
  expect(lines).toMatchObject([
    {
      ...{ quantity: 2, service_price: 360 },
      bundles_services: [
        { id: 1, ...twice, parentIndex: 0, position: 1 },
        { id: 4, quantity: 2, service_price: 60, position: 2 },
        { tempId: 5, service_price: 100 },
      ],
    },
  ]);
  expect(lines[0].items).toEqual(lines[0].bundles_services);
});

it('gives a bundle one price, whoever saves first, and asks once for its quantity', () => {
  // `one` is the price of a single piece, so the line's price grows with the quantity: `at(3,
  // 130)` costs 390.
  const at = (quantity: number, one = 100) =>
    line(1, { quantity, cost: one, service_price: one * quantity });
  const [before, twice, thrice] = [1, 2, 3].map((quantity) =>
    save([bundle({ quantity }, at(quantity))]),
  );
  const added = { ...line(0, { service_price: 350, cost: 350 }), id: undefined, tempId: 5 };
  const dearer = save([bundle({}, at(1, 130), added)]);
  for (const [mine, theirs] of [
    [thrice, dearer],
    [dearer, thrice],
  ]) {
    const { lines, clashes } = merge([before], mine, theirs);
    // Three bundles at the other side's prices: 3 × 130 = 390 for the line and 3 × 350 = 1050 for
    // the added one.
    expect([lines[0], clashes]).toMatchObject([{ quantity: 3, service_price: 390 + 1050 }, []]);
  }
  const { lines, clashes } = merge([before], thrice, twice);
  // Quantities 3 and 2 differ in the bundle and in its line, yet there is one clash. Until it is
  // answered the user's side stands: 3 × 100 = 300.
  expect([lines[0].service_price, clashes.length]).toEqual([300, 1]);
  const chosen = merge([before], thrice, twice, { [clashes[0].key]: 'theirs' });
  expect(chosen.lines).toMatchObject([{ quantity: 2, service_price: 200 }]);

  // nobody knows the quantity yet for which a disputed price counts
  const [own, other] = [at(3, 130), at(2, 120)].map((line) =>
    save([bundle({ quantity: line.quantity }, line)]),
  );
  const both = merge([before], own, other);
  const words = { text: String, money: (amount) => `$${amount}` } as Partial<Words> as Words;
  const texts = both.clashes.map((clash) => clashText(clash, words));
  expect(texts.map(({ mine, theirs }) => [mine, theirs])).toEqual([
    ['3', '2'],
    ['\u20661 × $130\u2069', '\u20661 × $120\u2069'],
  ]);
  // Of the two clashes, the quantity's is the one that has the bundle itself as its record; the
  // price's has the line.
  const quantity = both.clashes.find(({ mine }) => mine?.is_bundle)!.key;
  const { lines: mixed } = merge([before], own, other, { [quantity]: 'theirs' });
  // The quantity is the server's 2, but the unanswered price stays the user's 130 a piece, which
  // makes 260.
  expect(mixed).toMatchObject([{ quantity: 2, service_price: 260 }]);
  // `pieces` serves to show a price per piece in a question, and may not get into the save.
  expect(listIn(mixed[0].bundles_services)[0]).not.toHaveProperty('pieces');
});

it('names the line of an invoiced bundle that the user has changed', () => {
  const before = save([bundle({}, line(1), line(2))]);
  const billed = { invoice_id: 7 };
  const theirs = save([bundle(billed, line(1, billed), line(2, billed))]);
  const words = { text: String, money: (amount) => `$${amount}` } as Partial<Words> as Words;
  for (const [change, texts] of [
    [{ service_price: 130 }, ['$130', '$100']],
    [{ service_description: 'Twice' }, ['Twice', 'x.deletedMeanwhile']],
  ] as const) {
    const { clashes } = merge([before], save([bundle({}, line(1), line(2, change))]), theirs);
    expect(clashes.map((clash) => clashText(clash, words))).toMatchObject([
      { mine: texts[0], theirs: texts[1] },
    ]);
  }
});

it('tells a recommended line from an optional one in its question', () => {
  // The starting line is mandatory, so both sides have changed it. Status 1 is what turns the
  // recommended line into a merely optional one.
  const [before, recommended, optional] = [{}, { optional: 1 }, { optional: 1, service_status: 1 }];
  const [seen, mine, theirs] = [before, recommended, optional].map((it) => save([line(1, it)]));
  const { clashes } = merge([seen], mine, theirs);
  const words = { text: String } as Partial<Words> as Words;
  expect(clashes.map((clash) => clashText(clash, words))).toMatchObject([
    { mine: 'e.optionalSelected', theirs: 'e.optional' },
  ]);
});

it('asks before a line goes that was done or planned since', () => {
  const done = save([line(1), line(2, { service_status: 2 })]);
  for (const theirs of [done, withPlan(seen, new Map([[2, '2031-05-06']]))]) {
    const { clashes } = merge([seen], save([line(1)]), theirs);
    expect(clashes).toMatchObject([{ mine: undefined, theirs: { id: 2 } }]);
    // Had the device already seen the line as done or planned, its deletion was meant so and
    // raises no question.
    expect(merge([theirs], save([line(1)]), theirs).clashes).toEqual([]);
  }
});

it('adds up what a save comes to, with the part that is invoiced', () => {
  const billed = { invoice_id: 7, service_price: 33.33 };
  const lines = [line(1, billed), bundle({}, line(3, { non_taxable: 1 })), line(2)];
  const terms = { estimate_tax_value: 13, discount: { discount_amount: 50 } };
  const saved = save(lines, { ...terms, invoices: [{ _id: 7, discount: { amount: 20 } }] });
  // The invoiced line is 33.33 less its invoice's discount of 20, with 13% tax: 15.06. Of the
  // discount of 50, 30 remain for the other 200, shared evenly by the taxed and the untaxed 100:
  // 85 × 1.13 + 85 = 181.05. Together that is 196.11.
  expect(totalOf(saved, saved)).toBe(196.11);
  const declined = line(2, { service_status: 1 });
  // With the only open line declined, just the invoiced part is left, and the remaining discount
  // doesn't reduce it.
  expect(totalOf(save([line(1, billed), declined], terms), saved)).toBe(15.06);
});

it('adds no line twice whose first save has got through, in a bundle neither', () => {
  // A line that was made on the device: it has a `tempId` and no id, by which the server's copy
  // with an id must be recognised.
  const added = (tempId: number, more: Payload = {}) => ({
    ...line(0, more),
    id: undefined,
    tempId,
  });
  const own = added(7, { is_bundle: true, bundles_services: [added(8)] });
  const before = save([line(1), bundle()]);
  const mine = save([line(1), added(5), bundle({}, added(6)), own]);
  const saved = { ...own, id: 17, bundles_services: [{ ...added(8), id: 18 }] };
  const theirs = save([
    ...[line(1), { ...added(5, { service_price: 110 }), id: 15 }],
    ...[bundle({}, { ...added(6), id: 16 }), saved],
  ]);
  const { lines, clashes } = merge([before], mine, theirs);
  const idsOf = (list: unknown): unknown =>
    (list as Payload[] | undefined)?.map(({ id, items }) => [id, idsOf(items) ?? []].flat());
  expect([idsOf(lines), clashes]).toEqual([[[1], [15], [9, [16]], [17, [18]]], []]);
  expect(lines[1]).toMatchObject({ service_price: 110 });
});

it('brings no file back, hides none and forgets none', () => {
  const files = (shown: string[], hidden: string[]) =>
    save([], { estimate_pdf_files: shown, hidden_photos: hidden });
  const before = files(['a', 'b'], ['c', 'd']);
  // the one has shown "d" and picked "e"; the other has deleted "a", hidden "b" and picked "f"
  const { saved } = merge(
    [before],
    files(['a', 'b', 'd', 'e'], ['c']),
    files(['f'], ['b', 'c', 'd']),
  );
  // "a" stays deleted and "b" hidden, as the other side wanted, while "d" and "e" follow the
  // server's "f".
  expect(saved).toMatchObject({ estimate_pdf_files: ['f', 'd', 'e'], hidden_photos: ['b', 'c'] });
});

it('takes the scheme that was drawn meanwhile, whatever its address says of the time', () => {
  const scheme = (result: string, source = 1) => ({
    presave_scheme: { result, elements: '{}' },
    estimate_scheme_source: `${result}?${source}`,
  });
  const [old, drawn] = ['uploads/scheme1.png', 'uploads/scheme2.png'];
  const address = `https://oak.example/${old}`;
  // The user's version differs from the seen one only after the question mark, which doesn't count
  // as a new drawing.
  const { saved, clashes } = merge(
    [save([], scheme(address))],
    save([], scheme(address, 2)),
    save([], scheme(drawn)),
  );
  expect([saved.presave_scheme, clashes]).toEqual([{ result: drawn, elements: '{}' }, []]);
});

it('takes a first save that knew no contact yet for no choice of one', () => {
  const told = save([line(1)], { lead_contact_id: 5 });
  // the contact was deleted meanwhile, and another one took their place
  for (const first of [save([line(1)]), save([line(1)], { lead_contact_id: null })]) {
    // The user's contact 5 equals one of the seen versions, so it is no change, and the server's 6
    // wins without a question.
    const { saved, clashes } = merge([told, first], told, { ...told, lead_contact_id: 6 });
    expect([saved.lead_contact_id, clashes]).toEqual([6, []]);
  }
});
