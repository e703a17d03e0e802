/*
 * Checks how `mergeThree` joins two people's changes to one made-up record, and what
 * `changedMembers` reports as changed. Most cases go through `merge`, which lays the differences
 * of each side over the shared record `seen`, so that a case names just what it is about. The
 * first group has two people at work. The second adds versions that the user has sent before
 * without an answer, which must not pass for a colleague's changes. The record and its rows are
 * shared by the tests, so a test copies a row before it changes it.
 */
import type { Payload } from '../queue/offline-request';
import { changedMembers, type Choices, mergeThree, type MergeShape } from './three-way';

/**
 * Rows of `lines` have a `newId` other than their `id`, so the merge takes a row without `id` for
 * a new one. `lat` is derived: a server version that differs from a known one just there doesn't
 * count as a change of the place. `cost` is computed, so it isn't compared at all and goes with
 * `price`.
 */
const shape: MergeShape = {
  fixed: ['id'],
  groups: [['city', 'lat']],
  texts: ['note'],
  signedTexts: ['offer'],
  sets: ['tags', 'items'],
  added: ['files'],
  derived: ['lat'],
  rows: {
    lines: {
      ...{ id: 'id', newId: 'key', closedBy: 'invoice', texts: ['note'], signedTexts: ['offer'] },
      ...{ groups: [['price', 'cost']], computed: ['cost'] },
    },
  },
};
/**
 * `tags` is a list and `items` a text with commas, as sets are merged in both forms.
 */
const seen = {
  ...{ id: 1, name: 'Elm', price: 5, city: 'York', lat: 1, note: 'a\nb', tags: ['x', 'y'] },
  items: '7,8',
  lines: [
    { id: 1, price: 10 },
    { id: 2, price: 20 },
    { id: 3, price: 30 },
  ],
};
/**
 * `seen` has to come first, as sets and deleted rows are judged by the first version, with which
 * the user began. The copies are shallow: a case that gives `lines` replaces the whole list.
 */
const merge = (mine: object, theirs: object, versions: object[] = []) =>
  mergeThree([seen, ...versions] as never, { ...seen, ...mine }, { ...seen, ...theirs }, shape);

describe('two people who change one record', () => {
  // Each case has the user's changes, the server's, and the members to check in the result. For
  // the list in a text, "7,8" became "8,9" here and "6,7,8" there: 7 is dropped as the user
  // removed it, 6 stays as a colleague's, and 9 is added, which gives "6,8,9". In the last case
  // the server's city is still York, so its new `lat` of 5 doesn't count, and the user's Bath
  // keeps 1.
  it.each<[string, object, object, object]>([
    ['nobody else', { name: 'Oak' }, {}, { name: 'Oak' }],
    ['other members', { name: 'Oak' }, { price: 7 }, { name: 'Oak', price: 7 }],
    ['a number that comes as its text', { name: 'Oak' }, { price: '5.00' }, { name: 'Oak' }],
    ['the same to the same', { name: 'Oak' }, { name: 'Oak' }, { name: 'Oak' }],
    ['members that belong together', { name: 'Oak' }, { city: 'Bath' }, { city: 'Bath', lat: 1 }],
    ['one text', { note: 'a\nc\nb' }, { note: 'a\nb\nd' }, { note: 'a\nc\nb\nd' }],
    ['the ends of its lines', { note: 'a \r\nb' }, { note: 'a\nc' }, { note: 'a\nc' }],
    ['tags', { tags: ['x', 'z'] }, { tags: ['x', 'y', 'w'] }, { tags: ['x', 'w', 'z'] }],
    ['a list in a text', { items: '8,9' }, { items: '6,7,8' }, { items: '6,8,9' }],
    ['to one place', { city: 'Bath', lat: 2 }, { city: 'Bath', lat: 5 }, { lat: 2 }],
    ['a place of which only the position was found', { city: 'Bath' }, { lat: 5 }, { lat: 1 }],
  ])('%s', (_, mine, theirs, merged) => {
    expect(merge(mine, theirs)).toMatchObject({ merged, clashes: [] });
  });

  it('are not asked about photos that one has added in several changes', () => {
    const files = ['oak.png', 'elm.png'];
    // `files` is an `added` member, which is left out of the comparison. The user's list goes out
    // whole, though the version before it has just the first photo.
    expect(merge({ files }, {}, [{ ...seen, files: ['oak.png'] }])).toMatchObject({
      merged: { files },
      clashes: [],
    });
    expect(mergeThree([{ files: ['oak.png'] }], { files }, {}, shape).clashes).toEqual([]);
  });

  it('are asked only about what both have changed', () => {
    const { merged, clashes } = merge({ city: 'Bath', price: 6 }, { city: 'Hull', lat: 3 });
    expect(merged).toMatchObject({ city: 'Bath', lat: 1, price: 6 });
    // The key names the whole group, while `members` has those that differ. Here both do, as the
    // user's `lat` is still 1 and the server's is 3.
    expect(clashes).toMatchObject([{ key: 'city,lat', members: ['city', 'lat'] }]);
    const theirs = { ...seen, city: 'Hull', lat: 3 };
    const choices = { 'city,lat': 'theirs' } as const;
    expect(mergeThree([seen], { ...seen, city: 'Bath' }, theirs, shape, choices).merged).toEqual(
      theirs,
    );
  });

  // Each case has the user's range, the server's, the keys of the expected clashes, and the range
  // before anyone has chosen. All begin with 09:00 to 10:00. In the second, the server's start
  // 09:45 and the user's end 09:30 would give a range that ends before it starts, so both ends
  // become one clash and the user's range stays. In the last, 10:30 to 11:00 is in order, so just
  // `to` is asked about.
  it.each<[string, [string, string], [string, string], string[], [string, string]]>([
    ['fits', ['09:00', '09:30'], ['08:00', '10:00'], [], ['08:00', '09:30']],
    ['is behind it', ['09:00', '09:30'], ['09:45', '10:00'], ['from,to'], ['09:00', '09:30']],
    ['was moved too', ['13:00', '14:00'], ['11:00', '12:00'], ['from,to'], ['13:00', '14:00']],
    [
      'is behind the end of both',
      ['09:00', '11:00'],
      ['10:30', '12:00'],
      ['to'],
      ['10:30', '11:00'],
    ],
  ])('change an end of a range whose other end %s', (_, mine, theirs, asked, merged) => {
    const [before, own, saved] = [['09:00', '10:00'], mine, theirs].map(([from, to]) => ({
      from,
      to,
    }));
    const join = (choices = {}) =>
      mergeThree([before], own, saved, { ranges: [['from', 'to']] }, choices);
    expect(join().clashes.map(({ key }) => key)).toEqual(asked);
    expect(Object.values(join().merged)).toEqual(merged);
    const choices = Object.fromEntries(asked.map((key) => [key, 'theirs']));
    // Without a clash there is nothing to choose, and the result may be a mix that neither side
    // has, such as 08:00 to 09:30.
    if (asked.length) expect(join(choices).merged).toEqual(saved);
  });

  const monday = { day: 'Monday', from: '09:00', to: '10:00' };
  // While the days differ, day and times are one group with the key "day,from,to". In the last
  // case both have moved to Friday, so `from` is merged by itself and takes the server's 08:00.
  it.each<[string, object, object, string[], object]>([
    ['a time on the old day', { from: '08:00' }, { day: 'Friday' }, ['day,from,to'], {}],
    ['the day of an old time', { day: 'Friday' }, { from: '08:00' }, ['day,from,to'], {}],
    ['nothing of it', {}, { day: 'Friday', from: '08:00' }, [], { day: 'Friday', from: '08:00' }],
    ['the same day', { day: 'Friday' }, { day: 'Friday', from: '08:00' }, [], { from: '08:00' }],
  ])('move an appointment, of which one has changed %s', (_, mine, theirs, asked, merged) => {
    const [own, saved] = [mine, theirs].map((change) => ({ ...monday, ...change }));
    const appointments = [['day', 'from', 'to']] as const;
    const join = (choices = {}) => mergeThree([monday], own!, saved!, { appointments }, choices);
    expect(join().clashes.map(({ key }) => key)).toEqual(asked);
    expect(join().merged).toEqual({ ...own, ...merged });
    if (asked.length) expect(join({ [asked[0]!]: 'theirs' }).merged).toEqual(saved);
  });

  it('are not asked about spaces that the server has removed from a text', () => {
    const mine = { name: 'Ann Smith ' };
    // The server's text is compared with the user's own as well as with the seen one, and
    // `saysSame` trims both.
    expect(mergeThree([{ name: 'Ann' }], mine, { name: 'Ann Smith' }, shape).clashes).toEqual([]);
  });

  it('keep the lines that either has added, and lose those that either has deleted', () => {
    const [one, two, three] = seen.lines;
    // The new rows need different prices. If the server's row 4 cost 70 too, it would be taken for
    // the user's row 7, sent before without an answer, and the two would become one.
    const { merged, clashes } = merge(
      { lines: [one, { key: 7, price: 70 }, two] },
      { lines: [two, { ...three }, { id: 4, price: 40 }] },
    );
    expect(merged.lines).toEqual([{ key: 7, price: 70 }, two, { id: 4, price: 40 }]);
    expect(clashes).toEqual([]);
  });

  it('keep the order of who has changed it', () => {
    const [one, two, three] = seen.lines;
    const four = { id: 4, price: 40 };
    const moved = { lines: [three, one, two] };
    // The server still has 1, 2 and 3 in their old order, so the user's 3, 1, 2 leads. Row 4
    // follows row 1 on the server and is put behind it here.
    expect(merge(moved, { lines: [one, four, two, three] }).merged.lines).toEqual([
      ...[three, one, four, two],
    ]);
    // Now the server's order differs from the seen one, so it leads.
    expect(merge({ name: 'Oak' }, moved).merged.lines).toEqual(moved.lines);
  });

  it('are asked about a line that one has changed and the other has deleted', () => {
    const [one, two, three] = seen.lines;
    const mine = { ...seen, lines: [{ ...one, price: 11 }, two] };
    const theirs = { ...seen, lines: [two, { ...three, price: 31 }] };
    const { merged, clashes } = mergeThree([seen], mine, theirs, shape);
    // Rows that the server has are merged before those that only the user has, so the clash of row
    // 3 comes first.
    expect(clashes.map(({ key, mine, theirs }) => [key, !!mine, !!theirs])).toEqual([
      ['lines 3', false, true],
      ['lines 1', true, false],
    ]);
    // who hasn't decided yet is asked again when the merged lines are saved
    expect(mergeThree([seen], merged, theirs, shape).clashes).toEqual(clashes);
    // With "mine", row 3 stays deleted and row 1 gets an undefined `id`, which `toEqual` treats
    // like a missing one.
    const decide = (choice: 'mine' | 'theirs') =>
      mergeThree([seen], mine, theirs, shape, { 'lines 3': choice, 'lines 1': choice }).merged;
    // the server doesn't know its id any more
    expect(decide('mine').lines).toEqual([{ price: 11 }, two]);
    expect(decide('theirs')).toEqual(theirs);
  });

  it('clash in a line by its own members', () => {
    const [one, ...others] = seen.lines;
    const mine = { ...seen, lines: [{ ...one, price: 11 }, ...others] };
    const theirs = { ...seen, lines: [{ ...one, price: 12, note: 'c' }, ...others] };
    const { merged, clashes } = mergeThree([seen], mine, theirs, shape);
    // The key ends in `price` and not in `price,cost`, because a group counts just the members
    // that the rows have.
    expect(clashes).toMatchObject([{ key: 'lines 1 price', list: 'lines', members: ['price'] }]);
    expect((merged.lines as object[])[0]).toEqual({ id: 1, price: 11, note: 'c' });
    const choices = { 'lines 1 price': 'theirs' } as const;
    expect(mergeThree([seen], mine, theirs, shape, choices).merged).toEqual(theirs);
  });

  it('are asked only about the place of a text for the client that both have rewritten', () => {
    const line = (offer: string) => ({ lines: [{ id: 1, offer }] });
    const texts = [
      'Prune\nHaul\nTidy',
      'Prune < 3 cm\nHaul\nSweep',
      'Prune < 8 cm\nHaul all\nTidy',
    ];
    const [before, mine, theirs] = texts.map(line);
    const offerAfter = (choices: Choices) => {
      const { merged, clashes } = mergeThree([before], mine, theirs, shape, choices);
      // The 0 counts the clashes within the text, not its lines. The clash is reported even when a
      // choice settles it.
      expect(clashes).toMatchObject([
        {
          ...{ key: 'lines 1 offer 0', members: ['offer'] },
          ...{ mine: { offer: 'Prune < 3 cm' }, theirs: { offer: 'Prune < 8 cm' } },
        },
      ]);
      return (merged.lines as Payload[])[0].offer;
    };
    expect(offerAfter({})).toBe('Prune < 3 cm\nHaul all\nSweep');
    expect(offerAfter({ 'lines 1 offer 0': 'theirs' })).toBe('Prune < 8 cm\nHaul all\nSweep');
  });

  it('leave costs that the app has worked out anew as they are on the server', () => {
    const lines = (...costs: number[]) => ({
      lines: seen.lines.map((line, place) => ({ ...line, cost: costs[place] })),
    });
    const mine = lines(5, 6, 7);
    mine.lines[2].price = 31;
    const { merged, clashes } = merge(mine, lines(1, 2, 3), [lines(5, 6, 4)]);
    // In the first two rows the user's price is unchanged, so the server's costs stay. In the
    // third the price has gone from 30 to 31, and the user's cost of 7 goes with it.
    expect(merged.lines).toMatchObject([{ cost: 1 }, { cost: 2 }, { price: 31, cost: 7 }]);
    expect(clashes).toEqual([]);
  });

  it('hear that a line is closed which one of them has changed', () => {
    const [one, two, three] = seen.lines;
    const closed = { lines: [one, two, three].map((line) => ({ ...line, invoice: 4 })) };
    const { merged, clashes } = merge({ lines: [{ ...one, price: 11 }, three] }, closed);
    expect(merged.lines).toEqual(closed.lines);
    // Row 2 clashes because the user has deleted it. Row 3 is closed too, but the user has left it
    // as it was, so they hear nothing about it.
    expect(clashes).toMatchObject([
      { key: 'lines 1', members: ['price'], isClosed: true },
      { key: 'lines 2', isClosed: true },
    ]);
  });
});

describe('what the server has of an earlier try without an answer', () => {
  // `tried` is what the device sent, with its own `key`. `saved` is what the server made of it:
  // the row has an `id` and no `key`, so its content alone tells that it is the same.
  const tried = { ...seen, name: 'Oak', lines: [...seen.lines, { key: 7, price: 70 }] };
  const saved = { name: 'Oak', lines: [...seen.lines, { id: 4, price: 70 }] };

  it("is no colleague's change", () => {
    const { merged, clashes } = merge({ name: 'Ash' }, { name: 'Oak' }, [tried]);
    expect([merged.name, clashes]).toEqual(['Ash', []]);
    // changed back
    expect(merge({}, { name: 'Oak' }, [tried]).merged.name).toBe('Elm');
  });

  it('is no text that a colleague has written', () => {
    const typed = [{ ...seen, note: 'a\nb\nlong' }];
    const { merged } = merge({ note: 'a\nb\nlong ladder' }, { note: 'a\nb\nlong\nd' }, typed);
    expect(merged.note).toBe('a\nb\nlong ladder\nd');
  });

  it('is no tag that a colleague has added, and stays removed', () => {
    const theirs = { tags: ['x', 'y', 'z', 'w'] };
    // `z` is in a version that the user has sent and not in their present tags, so they have
    // removed it. No version has `w`, so it is a colleague's.
    const { merged } = merge({}, theirs, [{ ...seen, tags: ['x', 'y', 'z'] }]);
    expect(merged.tags).toEqual(['x', 'y', 'w']);
  });

  it('holds a new line already, which is not added twice', () => {
    expect(merge(tried, saved).merged.lines).toMatchObject([...seen.lines, { id: 4, price: 70 }]);
    // The server's row is found by the 70 that was sent before under the same `key`. That version
    // is also the base of the merge, so 71 is the user's change and no clash.
    const edited = { lines: [...seen.lines, { key: 7, price: 71 }] };
    expect(merge(edited, saved, [tried]).merged.lines).toMatchObject([
      ...seen.lines,
      { id: 4, price: 71 },
    ]);
  });

  // Each case has the new rows as sent before, as the user has them now, as the server has them,
  // and as they should end up. If the server lacks the row, it was never seen with an `id`, so it
  // counts as not arrived and is sent again instead of being taken for deleted.
  it.each<[string, object[], object[], object[], object[]]>([
    [
      'changed by a colleague',
      [],
      [{ key: 7, price: 70 }],
      [{ price: 75 }],
      [{ id: 4, price: 75 }],
    ],
    [
      'changed by both',
      [{ key: 7, price: 70 }],
      [{ key: 7, price: 70, note: 'b' }],
      [{ price: 75 }],
      [{ id: 4, price: 75, note: 'b' }],
    ],
    ['deleted since', [{ key: 7, price: 70 }], [], [{ price: 70 }], []],
    ['lost on the way', [{ key: 7, price: 70 }], [{ key: 7, price: 70 }], [], [{ price: 70 }]],
  ])('tells a new line by the id of the device: %s', (_, tried, mine, theirs, merged) => {
    // Here the server keeps the device's `key`, so a row is found by it even when its content has
    // changed.
    const saved = theirs.map((line) => ({ ...line, id: 4, key: 7 }));
    const versions = tried.length ? [{ ...seen, lines: tried }] : [];
    const joined = merge({ lines: mine }, { lines: saved }, [...versions]);
    const ofSeen = ({ id }: { id?: number }) => id && id < 4;
    const lines = (joined.merged.lines as object[]).filter((line) => !ofSeen(line));
    expect([lines.length, lines, joined.clashes]).toMatchObject([merged.length, merged, []]);
  });
});

it('finds what a user has changed, with what belongs to it', () => {
  // A new `lat` brings `city` along, as they are a group.
  expect(changedMembers(seen, { ...seen, lat: 2, tags: ['y', 'x', 'z'] }, shape)).toEqual([
    ...['city', 'lat', 'tags'],
  ]);
  const same = { ...seen, id: 9, tags: ['y', 'x'], items: '8,7' };
  expect(changedMembers(seen, same, shape)).toEqual([]);
  // A text that begins with a zero isn't taken for a number. Otherwise both would be 2139, and the
  // change would be lost.
  expect(changedMembers({ zip: '2139' }, { zip: '02139' }, shape)).toEqual(['zip']);
});
