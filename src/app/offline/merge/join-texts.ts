import { diffIndices } from 'node-diff3';

/** Lines of a text, from `start` to before `end`, that somebody has replaced, deleted or, if there are none, added. */
interface Change {
  start: number;
  end: number;
  lines: string[];
}

/** Lines that one or both have changed. */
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

/** Decides what stands in a place where both have changed the same lines or added some. Undefined keeps both versions. */
type Choose = (versions: Versions<string[]>, isAddition: boolean) => string[] | undefined;

/** Lines of a text as they are compared: how they end says nothing, and neither do blank lines around the text. */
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
  const [own, saved] = [mine, theirs].map(linesOf);
  // A screen may have shown the user's waiting lines together with a colleague's. The server never had that text, so nobody
  // has deleted what it lacks.
  const versions = seen
    .map(linesOf)
    .filter((version, place) => place === 0 || !areSame(version, own));
  const known = nearest(versions, saved);
  // of an unknown text, what both begin with is all that is sure
  const before = known.length ? known : linesOf(own.slice(0, sameStart(own, saved)).join('\n'));
  // One may have all of the other's changes: the server after an answer that was lost, the user after an earlier merge. Then
  // these can be undone there and made again. If both have, the shorter one also lacks what was deleted.
  const [whole] = [
    { text: saved, change: own, again: joinLines(before, own, joinLines(own, before, saved)) },
    { text: own, change: saved, again: joinLines(before, joinLines(saved, before, own), saved) },
  ]
    .filter(({ text, change, again }) => hasAdded(before, change) && hasSameWords(text, again))
    .sort((a, b) => a.text.length - b.text.length);
  const chooseChange: Choose = (versions, isAddition) =>
    // in an empty text both have written the whole
    isAddition && known.length ? undefined : choose?.(versions, isAddition);
  return (whole?.text ?? joinLines(before, own, saved, chooseChange)).join('\n').trim();
}

/**
 * Joins texts like `joinTexts`, but where both have changed the same lines, `choose` says by the number of the place whose
 * version counts. `clashes`: what both have written there.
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
 * A text that a screen shows, as the user's own changes on other screens have made it (`changes`, the oldest first): with the
 * lines that they have replaced there. Those that they have only added or deleted stay a matter of the merge.
 */
export function rewritten(shown: unknown, changes: [before: unknown, after: unknown][]): string {
  const versions = [linesOf(shown)];
  for (const [before, after] of changes) {
    const old = linesOf(before);
    const isReplaced = ({ start, end, lines }: Change) =>
      lines.length > 0 && lines.length <= end - start;
    const now = changed(old, changesIn(old, linesOf(after)).filter(isReplaced), 0);
    for (const version of [...versions].reverse()) {
      let isOther = false;
      const next = joinLines(old, now, version, ({ theirs }) => {
        isOther = true;
        return theirs;
      });
      if (isOther) continue;
      if (!areSame(next, version)) versions.push(next);
      break;
    }
  }
  return versions.at(-1)!.join('\n');
}

const hasAdded = (before: string[], after: string[]) =>
  changesIn(before, after).some(({ lines }) => lines.some(Boolean));

/** Whether texts differ at most in blank lines. */
const hasSameWords = (one: string[], other: string[]) =>
  areSame(one.filter(Boolean), other.filter(Boolean));

function joinLines(before: string[], own: string[], saved: string[], choose?: Choose): string[] {
  const joined: string[] = [];
  let done = 0;
  for (const { start, end, mine, theirs } of placesOf(before, own, saved)) {
    joined.push(...before.slice(done, start));
    done = end;
    const versions = { mine: linesIn(mine), theirs: linesIn(theirs) };
    if (!theirs.length || !mine.length || areSame(versions.mine, versions.theirs)) {
      joined.push(...(theirs.length ? versions.theirs : versions.mine));
      continue;
    }
    const wholeOf = (changes: Change[]) => changed(before.slice(start, end), changes, start);
    const chosen = choose?.({ mine: wholeOf(mine), theirs: wholeOf(theirs) }, start === end);
    joined.push(...(chosen ?? both(versions, start < end || !!before[start - 1])));
  }
  return [...joined, ...before.slice(done)];
}

const areSame = (one: string[], other: string[]) =>
  one.length === other.length && one.every((line, place) => line === other[place]);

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
      const [old, lines] = [before.slice(start, start + length), after.slice(from, from + count)];
      const same = sameStart(old, lines);
      return { start: start + same, end: start + length, lines: lines.slice(same) };
    },
  );
}

/** Counts the lines with which both begin. */
function sameStart(one: string[], other: string[]): number {
  const end = one.findIndex((line, place) => line !== other[place]);
  return end < 0 ? one.length : end;
}

/** The version that differs from the saved text in the fewest lines, of equals the latest. */
function nearest(versions: string[][], saved: string[]): string[] {
  const differences = versions.map((version) =>
    changesIn(version, saved).reduce((all, it) => all + it.end - it.start + it.lines.length, 0),
  );
  return versions[differences.lastIndexOf(Math.min(...differences))];
}

/**
 * Finds the places in which a text was changed, in their order. Changes of both that concern the same lines, or add some
 * between the same two, are one place; changes that only touch are two.
 */
function placesOf(before: string[], own: string[], saved: string[]): Place[] {
  const [mine, theirs] = [own, saved].map((text) => changesIn(before, text));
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
 * Cuts changes that reword each line where those of the other person begin and end. A change that has also deleted or added
 * lines stays whole: the user would be asked to choose between two lines that have nothing to do with each other.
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
  const isRewording = (line: string, place: number) => {
    const own = new Set(line.split(/\s+/));
    const shared = words.map((old) => old.filter((word) => own.has(word)).length);
    return shared.every((count, other) => other === place || count < shared[place]);
  };
  return before.length === after.length && after.every(isRewording);
}

/** Carries out one person's changes of some lines, of which the first one stands at `start` in the text. */
function changed(lines: string[], changes: Change[], start: number): string[] {
  return changes.reduceRight(
    (now, it) => [...now.slice(0, it.start - start), ...it.lines, ...now.slice(it.end - start)],
    lines,
  );
}

const isItem = (line: string) => /^\s*([-–•*+]|\p{N}+[.)])\s/u.test(line);

/**
 * Puts together what both have written in one place. If a paragraph goes on there (`isInside`), the user's lines go on with
 * it, or with its list, before the colleague begins anew: "- haul the brush" stays under its tree.
 */
function both({ mine, theirs }: Versions<string[]>, isInside: boolean): string[] {
  const isNew = (line: string) => !line || (isItem(mine[0]) && !isItem(line));
  const next = isInside && mine[0] ? theirs.findIndex(isNew) : -1;
  const place = next < 0 ? theirs.length : next;
  return [...theirs.slice(0, place), ...mine, ...theirs.slice(place)];
}
