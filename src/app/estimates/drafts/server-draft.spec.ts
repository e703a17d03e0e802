/*
 * Checks that merging the server's draft into the device's keeps what both sides have changed.
 * Most tests follow one path: a first reading of the server's draft fills an empty one and records
 * what the server had, then local changes are made and marked in `progress`, and a second reading
 * is the merge under test. That order matters, as the merge tells a change from an old value by
 * the recorded versions. Lines are compared as short texts, with an id taken from the line's name,
 * so that both devices mean the same line.
 */
import type { Choices } from '../../offline/merge/three-way';
import { getFormattedService, type ServiceModel } from '../../company/models/service.model';
import { itemForBackend } from '../saving/item-for-backend';
import type { WorkingEstimate } from '../working-estimate.model';
import { isLineSent, newDraft } from './draft';
import { briefRow, type LineForm, noteReplaced, takeFiles, takeFromServer } from './server-draft';

const order = { clientId: 1, leadId: 2, isKnown: false, crew: () => undefined };
const form: LineForm = {
  save: (line) => itemForBackend(line, order, { isSave: true }),
  read: (row) => getFormattedService(row as never, { config: { url: () => '' } } as never),
};

/** Lines by their names, with what differs in them; a line that isn't named is deleted. Other fields are the estimate's. */
interface Version extends Partial<WorkingEstimate> {
  lines?: Lines;
}
/**
 * `{}` stands for a line left as it was, while a missing name stands for a deleted line.
 */
type Lines = Record<string, Partial<ServiceModel>>;

/**
 * 'A' gives 65 and 'B' 66, so names used together must differ in their first character.
 */
const idOf = (name: string) => name.charCodeAt(0);
/**
 * `more` is laid over the line after it was read, so it takes the model's names, such as `price`,
 * and not the row's `service_price`.
 */
const lineOf = (name: string, more: Partial<ServiceModel>): ServiceModel => ({
  ...form.read({ service_name: name, service_price: 100, quantity: 1, tempId: idOf(name) }),
  ...more,
});
const photo = (uuid: string) => ({ uuid, name: uuid }) as ServiceModel['files'][number];
const percent = (amount: number) => ({ total: 0, amount, isPercent: true, comment: '' });
const begun: Version & { lines: Lines } = {
  lines: { A: {}, B: {} },
  officeNotes: 'Gate 12',
  discount: { total: 0, amount: 0, isPercent: false, comment: '' },
  tax: { name: 'HST', title: 'HST', value: 13, isInclude: false },
};

/** Changes a draft on two devices that both have had it as it was begun, and gives what the user then sees. */
function join(mine: Version, theirs: Version, choices?: Choices) {
  // Starts without lines, so that A and B come in by the first reading, and `progress.seen` then
  // holds them as the server's versions.
  const draft = newDraft('key', { leadId: 2, clientFiles: [], ...begun, items: [] } as never);
  const read = (version: Version, choices?: Choices) => {
    // Fields that a version doesn't name stay as begun, but `lines` replaces the whole list: `{ B:
    // {} }` means that A is gone.
    const { lines, ...fields } = { ...begun, ...version };
    const items = Object.entries(lines).map(([name, more]) => lineOf(name, more));
    // The merge asks only whether these names have a value in the raw record; the values
    // themselves come from the fields beside it.
    const raw = { estimate_office_notes: 1, discount: 1, estimate_tax_value: 1 };
    return takeFromServer(draft, { ...fields, items, clientFiles: [] }, raw, form, choices).clashes;
  };
  read({});
  const { estimate, progress } = draft;
  const [shown] = estimate.items;

  // A field has to be in `names` to be marked in `progress`, and a new line in `mine` would have
  // no effect, as the loop passes over the lines already there.
  const { lines = begun.lines, ...fields } = mine;
  Object.assign(estimate, fields);
  const names = { officeNotes: 'estimate_office_notes', discount: 'discount' };
  for (const [field, name] of Object.entries(names))
    if (field in fields) progress.fields[name] = { time: 9, value: 'as it was sent' };
  for (const line of [...estimate.items]) {
    const [change, id] = [lines[line.name!], line.tempId!];
    if (change && !Object.keys(change).length) continue;
    progress.lines[id] = { time: 9, isRemoved: !change };
    Object.assign(line, change);
    // The merge looks up the versions of a deleted line by this id, and so can tell it from a line
    // that is new on the server.
    if (!change) progress.removed.push(id);
  }
  // Comes after the loop, which has to meet the deleted lines too.
  estimate.items = estimate.items.filter(({ name }) => lines[name!]);
  const clashes = read(theirs, choices);
  // A screen may hold the line, so the merge must change that very object and not put another in
  // its place.
  if (lines['A'] && estimate.items[0]?.name === 'A') expect(estimate.items[0]).toBe(shown);
  const texts = estimate.items.map(({ name, price, description, files }) =>
    [name, price, description, ...files.map(({ uuid }) => uuid)].filter(Boolean).join(' '),
  );
  return { draft, estimate, keys: clashes.map(({ key }) => key), lines: texts.join(', ') };
}

// The number is given where a clash is left. Until it is decided the device's side stands: with
// prices 90 and 180, A stays at 90 but still takes over 'Oak', which only the other device has
// set.
it.each<[string, Lines, Lines, string, number?]>([
  [
    'a price and a text',
    { A: { description: 'Oak' }, B: {} },
    { A: { price: 180 }, B: {} },
    'A 180 Oak, B 100',
  ],
  [
    'photos, and a deleted one',
    { A: { files: [photo('p1')] }, B: {} },
    { A: { files: [photo('p2')] }, B: {} },
    'A 100 p2 p1, B 100',
  ],
  ['a new line', { A: { price: 90 }, B: {} }, { A: {}, B: {}, C: {} }, 'A 90, B 100, C 100'],
  ['the same price', { A: { price: 180 }, B: {} }, { A: { price: 180 }, B: {} }, 'A 180, B 100'],
  [
    'two prices',
    { A: { price: 90 }, B: {} },
    { A: { price: 180, description: 'Oak' }, B: {} },
    'A 90 Oak, B 100',
    1,
  ],
  ['a line deleted there', { A: {}, B: {} }, { B: {} }, 'B 100'],
  ['… and changed here', { A: { description: 'Oak' }, B: {} }, { B: {} }, 'A 100 Oak, B 100', 1],
  ['a line deleted here', { B: {} }, { A: {}, B: {} }, 'B 100'],
  ['… and changed there', { B: {} }, { A: { price: 180 }, B: {} }, 'B 100', 1],
])('keeps what two devices have made of the lines: %s', (_, mine, theirs, result, clashes = 0) => {
  const joined = join({ lines: mine }, { lines: theirs });
  expect(joined.lines).toBe(result);
  // what is in dispute isn't sent
  const { disputed = [] } = joined.draft.progress;
  // A clash in a line is noted by the line's id as text, so A is '65'.
  expect(disputed).toEqual(clashes ? [`${idOf('A')}`] : []);
});

it('keeps a new line that may have been lost on its way to the server', () => {
  const draft = newDraft('key', { leadId: 2, clientFiles: [], ...begun, items: [] } as never);
  const added = lineOf('A', {});
  draft.estimate.items = [added];
  // `null` is the server without the line, the row is the server with it. As one possible version
  // lacks A, its absence from the answer doesn't count as a deletion.
  draft.progress.seen![added.tempId!] = [null, briefRow(added, form)];
  takeFromServer(draft, { items: [lineOf('B', {})] }, {}, form);
  expect(draft.estimate.items.map(({ name }) => name).sort()).toEqual(['A', 'B']);
});

it('lets the user decide about a price, a deleted line and a discount', () => {
  const mine = { lines: { A: { price: 90 } }, discount: percent(10) };
  const theirs = { lines: { A: { price: 180 }, B: { price: 70 } }, discount: percent(20) };
  const { keys, lines } = join(mine, theirs);
  expect([keys.length, lines]).toEqual([3, 'A 90']);
  for (const [choice, result, amount] of [
    ['mine', 'A 90', 10],
    ['theirs', 'A 180, B 70', 20],
  ] as const) {
    // Each join starts from a new draft with the same input, so the keys of the first clashes fit
    // here too.
    const decided = join(mine, theirs, Object.fromEntries(keys.map((key) => [key, choice])));
    expect(decided).toMatchObject({ keys: [], lines: result, estimate: { discount: { amount } } });
    // B's id, 66, stays in `removed` if the deletion counts, and leaves it once the merge has
    // brought the line back.
    expect(decided.draft.progress).toMatchObject({
      disputed: [],
      removed: choice === 'mine' ? [idOf('B')] : [],
    });
  }
});

it('knows a line that the server has got without an answer, and one that the web has made', () => {
  const draft = newDraft('key', {
    leadId: 2,
    ...begun,
    items: [lineOf('A', { price: 90 })],
  } as never);
  const { progress, estimate } = draft;
  // The server was last known to have 70, and still has it, so the 90 here is the user's change
  // and no clash.
  progress.seen![idOf('A')] = [briefRow(lineOf('A', { price: 70 }), form)];
  const read = (...items: ServiceModel[]) =>
    takeFromServer(draft, { items, clientFiles: [] }, {}, form).clashes;
  // Has to be a new object each time, as the merge writes an id into a line without one: 1e12 + 2
  // * 1000 plus its place. The second reading must arrive at the same id, or W would appear twice.
  const fromWeb = () => ({ ...lineOf('W', {}), tempId: undefined });
  for (let times = 0; times < 2; times++) {
    expect(read(fromWeb(), lineOf('A', { price: 70 }))).toEqual([]);
    expect(estimate.items.map(({ name, price }) => `${name} ${price}`)).toEqual(['W 100', 'A 90']);
    expect(estimate.items.map((line) => isLineSent(draft, line))).toEqual([false, false]);
  }
});

it('joins notes, and keeps a discount beside another tax', () => {
  const tax = { name: 'GST', title: 'GST', value: 5, isInclude: false };
  const mine = { officeNotes: 'Gate 12\nDog', discount: percent(10) };
  const joined = join(mine, { officeNotes: 'Call first\nGate 12', tax });
  expect(joined.keys).toEqual([]);
  expect(joined.estimate).toMatchObject({
    officeNotes: 'Call first\nGate 12\nDog',
    discount: percent(10),
    tax,
  });
});

it.each<[string, Partial<ServiceModel>, Partial<ServiceModel>, string[]]>([
  ['the former price', { price: 120 }, { description: 'Oak' }, ['A']],
  ['its former photos', { files: [photo('p1')] }, { description: 'Oak' }, ['A']],
  ['another price', { price: 120 }, { price: 130 }, []],
])('tells if a line that was changed here has %s now', (_, mine, theirs, names) => {
  const draft = newDraft('key', { leadId: 2, clientFiles: [], ...begun, items: [] } as never);
  const read = (line: Partial<ServiceModel>) =>
    takeFromServer(draft, { items: [lineOf('A', line)] }, {}, form).changedBack;
  read({});
  // Needs the reading before it. That noted a price of 100, so sending 120 records 100 as
  // replaced.
  noteReplaced(draft.progress, idOf('A'), briefRow(lineOf('A', mine), form));
  // The order counts: the server first has the sent 120, which is nothing former, and then 100
  // again, which names A. A price of 130 was never replaced, so it names nobody.
  expect([read(mine), read(theirs)]).toEqual([[], names]);
});

it('learns where photos are that another device has uploaded since it heard of them', () => {
  const onPhone = { uuid: 'p1', name: 'oak.jpg', filepath: 'quorvin/user_1/service65/oak.jpg' };
  const uploaded = { ...onPhone, filepath: 'uploads/oak.jpg' };
  const draft = newDraft('key', { leadId: 2, clientFiles: [], ...begun, items: [] } as never);
  for (const file of [onPhone, uploaded]) {
    // The line and the list of files get separate copies, so each has to learn the new path by
    // itself.
    const items = [lineOf('A', { files: [{ ...file } as ServiceModel['files'][number]] })];
    const server = { items, clientFiles: [{ ...file }] };
    takeFiles(draft, server, { pre_uploaded_client_files: server.clientFiles });
    takeFromServer(draft, server, {}, form);
  }
  const { clientFiles, items } = draft.estimate;
  // Matching the whole array also shows that the photo, known by its `uuid`, wasn't added a second
  // time.
  for (const files of [clientFiles, items[0].files]) expect(files).toMatchObject([uploaded]);
});

it('shows the present map of its trees when its list of files still names the former one', () => {
  const [photo, former, map] = ['oak.jpg', '1_tree_inventory_map.png', '2_tree_inventory_map.png'];
  const fileOf = (name: string) => ({ uuid: name, name, filepath: `uploads/${name}` });
  const draft = newDraft('key', { leadId: 2, clientFiles: [fileOf(former)], items: [] } as never);
  const clientFiles = [fileOf(former), fileOf(photo)];
  // The map has its path in `file`, and the merged record must carry it as `filepath`. Present
  // maps come before the other files.
  const files = [{ uuid: 'new', name: map, file: `uploads/${map}` }];
  takeFiles(draft, { clientFiles, files }, { pre_uploaded_client_files: clientFiles });
  const names = draft.estimate.clientFiles.map(({ filepath }) => filepath);
  expect(names).toEqual([`uploads/${map}`, `uploads/${photo}`]);
});
