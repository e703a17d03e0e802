import { diffIndices } from 'node-diff3';

/** Lines of a text, from `start` to before `end`, that somebody has replaced, deleted or, if there are none, added. */
interface Change {
  start: number;
  end: number;
  lines: string[];
}

/** Lines that one or both people have changed. */
interface Place {
  start: number;
  end: number;
  mine: Change[];
  theirs: Change[];
}

/** What both have written in a place. */
interface Versions<T> {
  mine: T;
  theirs: T;
}

/**
 * Decides what stands in a place where both have changed the same lines (`before`) or, if `isAddition`, added some. Undefined
 * keeps both versions.
 */
type Choose = (
  versions: Versions<string[]>,
  isAddition: boolean,
  before: string[],
) => string[] | undefined;

/** The lines of a text as they are compared: without the spaces at their ends, and the blank lines around the text. */
export function linesOf(text: unknown): string[] {
  const all = String(text ?? '').trim();
  return all ? all.split(/[^\S\n]*\n/) : [];
}

/**
 * Joins two people's changes of a text, line by line. `seen`: the texts that the user began with; the server may have had
 * any of them. Where both have changed the same lines, both versions stay, the colleague's first, unless `choose` decides.
 */
export function joinTexts(
  seen: unknown[],
  mine: unknown,
  theirs: unknown,
  choose?: Choose,
): string {
  const userLines = linesOf(mine);
  const serverLines = linesOf(theirs);
  // Olivia's "Long ladder" still waits, and her screen shows it below Marcus's "Mind the dog". She saves that text
  // again. The server has only his line, but nobody has deleted hers: it just hasn't arrived. So the text that she
  // saves doesn't count as one that the server had.
  const versions = seen
    .map(linesOf)
    .filter((version, place) => place === 0 || !areSame(version, userLines));
  const known = nearest(versions, serverLines);
  const before = known.length ? known : commonStart(userLines, serverLines);
  // two additions in one place both stay, but if the text was empty, both people have written a whole text
  const chooseChange: Choose = (versions, isAddition, before) =>
    isAddition && known.length ? undefined : choose?.(versions, isAddition, before);
  const lines =
    textWithBoth(before, userLines, serverLines) ??
    joinLines(before, userLines, serverLines, chooseChange);
  return lines.join('\n').trim();
}

/**
 * The text of one person, if it has the other's changes already: the server's text after an answer that was lost, or
 * the user's after an earlier merge. To find that out, the other's changes are undone in the text and made again: if it
 * has them, that gives the same text.
 */
function textWithBoth(
  before: string[],
  userLines: string[],
  serverLines: string[],
): string[] | undefined {
  const withoutUsers = joinLines(userLines, before, serverLines);
  const withoutServers = joinLines(serverLines, before, userLines);
  const isInServers = hasSameWords(serverLines, joinLines(before, userLines, withoutUsers));
  const isInUsers = hasSameWords(userLines, joinLines(before, withoutServers, serverLines));
  const texts = [
    ...(isInServers && hasAdded(before, userLines) ? [serverLines] : []),
    ...(isInUsers && hasAdded(before, serverLines) ? [userLines] : []),
  ];
  // if both are such texts, the longer one still has lines that the other person has deleted
  return texts.sort((a, b) => a.length - b.length)[0];
}

/**
 * Joins texts like `joinTexts`, but where both have changed the same lines, `choose` says whose version counts; it gets
 * the number of the place. `clashes`: what both have written there.
 */
export function joinWordings(
  seen: unknown[],
  mine: unknown,
  theirs: unknown,
  choose: (place: number) => keyof Versions<unknown>,
): { text: string; clashes: Versions<string>[] } {
  const clashes: Versions<string>[] = [];
  const text = joinTexts(seen, mine, theirs, (versions) => {
    clashes.push({ mine: versions.mine.join('\n'), theirs: versions.theirs.join('\n') });
    return versions[choose(clashes.length - 1)];
  });
  return { text, clashes };
}

/**
 * A text that a screen shows, with the lines that the user has reworded since on other screens. `changes`: the oldest first.
 * Lines that they have only added or deleted there are left to the merge.
 */
export function rewritten(shown: unknown, changes: [before: unknown, after: unknown][]): string {
  const versions = [linesOf(shown)];
  for (const [before, after] of changes) {
    const oldLines = linesOf(before);
    const rewordings = changesIn(oldLines, linesOf(after)).filter(isRewording);
    const newLines = withChanges(oldLines, rewordings, 0);
    // Olivia has changed "Elm" to "Oak", and then "Elm" to "Ash" on a screen that still showed "Elm". The second change
    // doesn't fit the version with "Oak", so it is made in the one before.
    for (const version of [...versions].reverse()) {
      const next = joinWithoutClash(oldLines, newLines, version);
      if (!next) continue;
      if (!areSame(next, version)) versions.push(next);
      break;
    }
  }
  return versions.at(-1)!.join('\n');
}

const isRewording = ({ start, end, lines }: Change) =>
  lines.length > 0 && lines.length <= end - start;

/** Joins two texts; undefined if both have changed the same lines. */
function joinWithoutClash(
  before: string[],
  userLines: string[],
  otherLines: string[],
): string[] | undefined {
  let isClash = false;
  const joined = joinLines(before, userLines, otherLines, ({ theirs }) => {
    isClash = true;
    return theirs;
  });
  return isClash ? undefined : joined;
}

const hasAdded = (before: string[], after: string[]) =>
  changesIn(before, after).some(({ lines }) => lines.some(Boolean));

/** Whether texts differ at most in blank lines. */
const hasSameWords = (a: string[], b: string[]) => areSame(a.filter(Boolean), b.filter(Boolean));

function joinLines(
  before: string[],
  userLines: string[],
  serverLines: string[],
  choose?: Choose,
): string[] {
  const joined: string[] = [];
  let done = 0;
  for (const place of placesOf(before, userLines, serverLines)) {
    joined.push(...before.slice(done, place.start), ...joinPlace(before, place, choose));
    done = place.end;
  }
  return [...joined, ...before.slice(done)];
}

/** The lines that stand in a place after both people's changes. */
function joinPlace(
  before: string[],
  { start, end, mine, theirs }: Place,
  choose?: Choose,
): string[] {
  const versions = { mine: linesIn(mine), theirs: linesIn(theirs) };
  if (!theirs.length) return versions.mine;
  if (!mine.length || areSame(versions.mine, versions.theirs)) return versions.theirs;
  const lines = before.slice(start, end);
  const wholeOf = (changes: Change[]) => withChanges(lines, changes, start);
  const chosen = choose?.({ mine: wholeOf(mine), theirs: wholeOf(theirs) }, start === end, lines);
  return chosen ?? keepBoth(versions, start < end || !!before[start - 1]);
}

const areSame = (a: string[], b: string[]) =>
  a.length === b.length && a.every((line, place) => line === b[place]);

const linesIn = (changes: Change[]) => changes.flatMap(({ lines }) => lines);

/**
 * Finds what differs between two texts. A blank line belongs to the paragraph below it: otherwise texts that share only their
 * blank lines would seem alike.
 */
function changesIn(before: string[], after: string[]): Change[] {
  const marked = (lines: string[]) =>
    lines.reduceRight<string[]>((below, line) => [line || `\n${below[0]}`, ...below], []);
  return diffIndices(marked(before), marked(after)).map(
    ({ buffer1: [start, length], buffer2: [from, count] }) => {
      const oldLines = before.slice(start, start + length);
      const newLines = after.slice(from, from + count);
      const same = countSameStart(oldLines, newLines);
      return { start: start + same, end: start + length, lines: newLines.slice(same) };
    },
  );
}

/** The number of lines with which both texts begin. */
function countSameStart(a: string[], b: string[]): number {
  const end = a.findIndex((line, place) => line !== b[place]);
  return end < 0 ? a.length : end;
}

/** The lines with which both texts begin: if nobody knows what they were before, these are all that is sure. */
const commonStart = (a: string[], b: string[]) =>
  linesOf(a.slice(0, countSameStart(a, b)).join('\n'));

/** The version that differs from the server's text in the fewest lines, of equals the latest. */
function nearest(versions: string[][], serverLines: string[]): string[] {
  const differences = versions.map((version) =>
    changesIn(version, serverLines).reduce(
      (count, { start, end, lines }) => count + end - start + lines.length,
      0,
    ),
  );
  return versions[differences.lastIndexOf(Math.min(...differences))];
}

/**
 * Finds the places in which a text was changed, in their order. Changes of both that concern the same lines, or add some
 * between the same two, are one place. If Olivia rewords a line, and Marcus adds one below it, these are two.
 */
function placesOf(before: string[], userLines: string[], serverLines: string[]): Place[] {
  const mine = changesIn(before, userLines);
  const theirs = changesIn(before, serverLines);
  const all = [
    ...cutAt(before, mine, theirs).map((change) => ({ change, isMine: true })),
    ...cutAt(before, theirs, mine).map((change) => ({ change, isMine: false })),
  ].sort(({ change: a }, { change: b }) => a.start - b.start || a.end - b.end);
  const places: Place[] = [];
  for (const { change, isMine } of all) {
    const { start, end } = change;
    let place = places.at(-1);
    if (!place || (start >= place.end && end > place.start))
      places.push((place = { start, end, mine: [], theirs: [] }));
    place.end = Math.max(place.end, end);
    (isMine ? place.mine : place.theirs).push(change);
  }
  return places;
}

/**
 * Cuts one person's changes where those of the other begin and end: if Olivia has reworded lines 1 to 3, and Marcus line 2,
 * only line 2 is changed by both. A change that has also deleted or added lines stays whole, as nobody knows which of its
 * lines belongs to which of the old ones.
 */
function cutAt(before: string[], changes: Change[], others: Change[]): Change[] {
  const edges = others.flatMap(({ start, end }) => [start, end]);
  return changes.flatMap((change) => {
    const { start, end, lines } = change;
    const inside = edges.filter((edge) => edge > start && edge < end);
    if (!inside.length || !isReworded(before.slice(start, end), lines)) return change;
    const ends = [...new Set([...inside, end])].sort((a, b) => a - b);
    return ends.map((end, index) => {
      const from = ends[index - 1] ?? start;
      return { start: from, end, lines: lines.slice(from - start, end - start) };
    });
  });
}

/** Whether each line is a new wording of the one at its place, with which it shares more words than with any other. */
function isReworded(before: string[], after: string[]): boolean {
  const words = before.map((line) => line.split(/\s+/));
  const isNewWording = (line: string, place: number) => {
    const newWords = new Set(line.split(/\s+/));
    const shared = words.map((oldWords) => oldWords.filter((word) => newWords.has(word)).length);
    return shared.every((count, index) => index === place || count < shared[place]);
  };
  return before.length === after.length && after.every(isNewWording);
}

/** Carries out one person's changes of some lines, of which the first one stands at `start` in the text. */
function withChanges(lines: string[], changes: Change[], start: number): string[] {
  return changes.reduceRight(
    (now, change) => [
      ...now.slice(0, change.start - start),
      ...change.lines,
      ...now.slice(change.end - start),
    ],
    lines,
  );
}

const isItem = (line: string) => /^\s*([-–•*+]|\p{N}+[.)])\s/u.test(line);

/**
 * Keeps what both have written in one place, the colleague's lines first. If a paragraph or list goes on there (`isInside`),
 * the user's lines stay in it: under "Elm", Olivia has added "- haul the brush", and Marcus "- prune", "Oak" and "- fell".
 * Her line goes behind "- prune", so that it stays under the elm.
 */
function keepBoth({ mine, theirs }: Versions<string[]>, isInside: boolean): string[] {
  const beginsAnew = (line: string) => !line || (isItem(mine[0]) && !isItem(line));
  const next = isInside && mine[0] ? theirs.findIndex(beginsAnew) : -1;
  const place = next < 0 ? theirs.length : next;
  return [...theirs.slice(0, place), ...mine, ...theirs.slice(place)];
}
