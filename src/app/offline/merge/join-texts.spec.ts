/*
 * Checks that merging two people's edits of a text keeps what either has added and brings back
 * nothing that either has deleted. One table gives exact results where both versions stay, and
 * another the questions asked when one wording has to count. The last test states the same rules
 * for random texts, where no result is written down beforehand. The tables and the random test
 * write texts in one line, which helpers turn into real lines and back.
 */
import { joinTexts, joinWordings } from './join-texts';

/** Writes a text in one line: "/" ends a line. */
const text = (brief: string) => brief.replaceAll('/', '\n');
/**
 * `flat` lets a row give one seen text or several, the oldest first. No `choose` is passed, so
 * clashing versions both stay.
 */
const join = (seen: string | string[], mine: string, theirs: string) =>
  joinTexts([seen].flat().map(text), text(mine), text(theirs)).replaceAll('\n', '/');

it.each<[string, seen: string | string[], mine: string, theirs: string, joined: string]>([
  [
    'work that stands under several trees',
    '',
    'Oak:/- dead wood/- haul/Birch:/- dead wood/- haul/Maple:/- leave',
    'Gate code 4711',
    'Gate code 4711/Oak:/- dead wood/- haul/Birch:/- dead wood/- haul/Maple:/- leave',
  ],
  [
    'work that one has taken from one tree',
    'Oak:/- haul/Birch:/- haul',
    'Oak:/Birch:/- haul',
    'Ring first/Oak:/- haul/Birch:/- haul',
    'Ring first/Oak:/Birch:/- haul',
  ],
  [
    'paragraphs between blank lines',
    'Oak//Birch',
    'Oak//Birch//Maple//Ash',
    'Ring first//Oak//Birch',
    'Ring first//Oak//Birch//Maple//Ash',
  ],
  [
    'a new paragraph of each',
    'Oak//Birch',
    'Oak//Elm//Birch',
    'Oak//Ash//Birch',
    'Oak//Ash//Elm//Birch',
  ],
  ['a line that goes on with the paragraph', 'Oak', 'Oak/Haul', 'Oak//Birch', 'Oak/Haul//Birch'],
  [
    'a line that goes on with the list',
    'Oak:/- prune',
    'Oak:/- prune/- haul',
    'Oak:/- prune/Birch:/- haul',
    'Oak:/- prune/- haul/Birch:/- haul',
  ],
  [
    'a line beside a changed one',
    'Oak/Birch',
    'Old oak/Birch',
    'Oak/Elm/Birch',
    'Old oak/Elm/Birch',
  ],
  [
    'lines of which both have changed one',
    'Oak 1/Elm 1/Ash',
    'Oak 2/Elm 2/Ash',
    'Oak 1/Elm 3/Ash',
    'Oak 2/Elm 3/Elm 2/Ash',
  ],
  [
    'the same line',
    'Code 1234/Ring',
    'Code 4711/Ring',
    'Code 1234, dog/Ring',
    'Code 1234, dog/Code 4711/Ring',
  ],
  ['a text that one has emptied', 'Oak/Birch', '', 'Oak/Old birch', 'Old birch'],
  ['texts that begin alike', '', 'Ring/Dog', 'Ring/Cat', 'Ring/Cat/Dog'],
  [
    'Arabic',
    'البلوط:/- تقليم',
    'البلوط:/- تقليم/- نقل',
    'اتصل أولا/البلوط:/- تقليم',
    'اتصل أولا/البلوط:/- تقليم/- نقل',
  ],
  [
    'a line that the user has added and deleted again',
    ['Oak', 'Oak/Elm'],
    'Oak',
    'Oak/Elm/Ash',
    'Oak/Ash',
  ],
  [
    'what only the screen has joined yet',
    ['', 'Ring/Dog/Gate'],
    'Ring/Dog/Gate',
    'Ring/Dog',
    'Ring/Dog/Gate',
  ],
  ['what the server has already', 'Oak', 'Oak//Elm', 'Oak//Ash//Elm', 'Oak//Ash//Elm'],
  [
    'what the server has already, with another blank line',
    'Oak/Birch',
    'Oak/Elm/Birch',
    'Oak//Elm/Birch/Ash',
    'Oak//Elm/Birch/Ash',
  ],
  [
    'what both have, where one has deleted more',
    'Oak/Birch/Ash',
    'Elm/Ash',
    'Elm/Birch/Ash',
    'Elm/Ash',
  ],
])('joins %s', (_, seen, mine, theirs, joined) => {
  expect(join(seen, mine, theirs)).toBe(joined);
  // Merging again with the result as the server's text must change nothing, or work sent twice
  // would double its lines.
  expect(join(seen, mine, joined)).toBe(joined);
});

// `asked` has a pair for each question, the user's version first; '' means that they deleted the
// lines. In the row with "Mow", "Cut to 3 m" shares no word with "Haul brush", the line at its
// place, so the change isn't cut and both lines are one question.
it.each<[string, seen: string, mine: string, theirs: string, asked: string[][], joined: string]>([
  ['a rewritten line', 'a/b', 'A/b', 'a2/b/c', [['A', 'a2']], 'a2/b/c'],
  ['a line that one has deleted', 'a/b', 'b', 'a2/b', [['', 'a2']], 'a2/b'],
  [
    'lines of which one has deleted the first and reworded the second',
    'Haul brush/Cut to 2 m/Rake',
    'Cut to 3 m/Mow/Rake',
    'Haul all brush/Cut to 2 m/Rake',
    [['Cut to 3 m/Mow', 'Haul all brush/Cut to 2 m']],
    'Haul all brush/Cut to 2 m/Rake',
  ],
  ['a text that both have written', '', 'a/b', 'a/b2', [['b', 'b2']], 'a/b2'],
  ['lines that each has added, not at all', 'a', 'a/b', 'a/c', [], 'a/c/b'],
])('asks whose wording counts for %s', (_, seen, mine, theirs, asked, joined) => {
  const result = joinWordings([text(seen)], text(mine), text(theirs), () => 'theirs');
  expect(result.clashes.map((it) => [it.mine, it.theirs])).toEqual(
    asked.map((versions) => versions.map(text)),
  );
  expect(result.text).toBe(text(joined));
});

it('keeps each line that somebody has added or both have left, and no line that somebody has deleted', () => {
  let dice = 7;
  // The fixed seed gives the same texts on each run, so a failing round can be repeated. Products
  // stay far below 2^53 and are therefore exact.
  const roll = (sides: number) => (dice = (dice * 48271) % 0x7fffffff) % sides;
  let count = 0;
  // The counter makes each line that isn't blank unique, so `includes` can tell who wrote it.
  // About one in four is blank.
  const line = (by: string) => (roll(4) ? `${roll(2) ? '- ' : ''}${by}${count++}` : '');
  // Half of the outcomes keep the line; the others delete it, replace it or add one below.
  const edited = (lines: string[], by: string) =>
    lines.flatMap((it) => [[it], [it], [it], [], [line(by)], [it, line(by)]][roll(6)]);
  for (let round = 0; round < 200; round++) {
    const before = Array.from({ length: roll(9) }, () => line('seen'));
    const [mine, theirs] = ['mine', 'theirs'].map((by) => [...edited(before, by), line(by)]);
    const [seen, own, saved] = [before, mine, theirs].map((lines) => lines.join('/'));
    // Blank lines are left out, as the merge may move or drop them.
    const joined = join(seen, own, saved).split('/').filter(Boolean);
    const isThere = (it: string) =>
      !!it && (!before.includes(it) || (mine.includes(it) && theirs.includes(it)));
    const expected = new Set([...mine, ...theirs].filter(isThere));
    // `joined` stays an array, so a line that the merge had doubled would fail here.
    expect([...joined].sort()).toEqual([...expected].sort());
    // Each person's lines keep their own order; how the two are interleaved is left open.
    for (const lines of [mine, theirs])
      expect(joined.filter((it) => lines.includes(it))).toEqual(
        lines.filter((it) => expected.has(it)),
      );
    // Swapping the two people changes whose lines come first, hence the sorting, but not which
    // lines stay.
    expect(join(seen, saved, own).split('/').filter(Boolean).sort()).toEqual([...joined].sort());
  }
});
