import { isRecord } from '../../core/records';
import type { Payload } from '../queue/offline-request';
import { joinTexts, joinWordings, linesOf } from './join-texts';

/**
 * How the members of a kind of record are merged when two people have changed it. Any other member is one value: if both
 * have changed it, the user chooses.
 */
export interface MergeShape {
  /**
   * Members that say one thing together, such as the city and the street of an address. Whoever changes one of them changes
   * all: Olivia's street never ends up in Marcus's city.
   */
  groups?: readonly (readonly string[])[];
  /** Notes to which several people add. They are joined line by line; where both have changed the same line, both stay. */
  texts?: readonly string[];
  /** Texts that a client reads and signs. They are joined too, but where both have changed the same line, that is a clash. */
  signedTexts?: readonly string[];
  /** Lists whose order says nothing, such as tags, also as a text like "7,8". What either user has added or removed counts. */
  sets?: readonly string[];
  /** Lists of what a call only adds to the record, such as new photos. They are sent as they are. */
  added?: readonly string[];
  /**
   * Members that the app may work out from their group, such as the position of an address. If nothing else differs in the
   * server's version, nobody has changed the group.
   */
  derived?: readonly string[];
  /** Members that the app always works out from their group, such as the costs of a line. They go with it, uncompared. */
  computed?: readonly string[];
  /** Members that the device may not know yet. A version in which one is missing or null hasn't changed it. */
  maybeUnknown?: readonly string[];
  /** Lists of records, by their members. They are merged row by row. */
  rows?: Record<string, RowShape>;
  /** Two members of which the first can't be above the second, such as the start and the end of a task. */
  ranges?: readonly (readonly [from: string, to: string])[];
  /**
   * A day, and the times that are meant on it. As long as both have the same day, each time is merged by itself. Otherwise
   * day and times are a group: Olivia's four o'clock today never becomes four o'clock on the day to which Marcus has moved
   * the task.
   */
  appointments?: readonly (readonly [day: string, ...times: string[]])[];
  /** Members that say which record is meant, or that no user can change. The caller's values count. */
  fixed?: readonly string[];
}

export interface RowShape extends MergeShape {
  /** The member by which a row is found in the other versions. */
  id: string;
  /** Where the server gives out the ids: the member by which the device knows a row that has none yet. */
  newId?: string;
  /** A row that has this member on the server stays as it is there, such as a line that was invoiced. */
  closedBy?: string;
}

/** The versions of a record that are merged. */
export interface Versions {
  /** What the server may have without a colleague's doing: see `mergeThree`. */
  seen: Payload[];
  /** What the user has made of the record. */
  mine: Payload;
  /** What the server has now. */
  theirs: Payload;
}

/** A merge conflict: the same thing, changed by two people in different ways. */
export interface Clash {
  /** Tells the clash from the others of the same merge. */
  key: string;
  /** Names of the members that differ, in the row when there is one. Empty for a row that one side has deleted. */
  members: string[];
  /** Name of the list, for a clash in one of its rows. */
  list?: string;
  /** The user's version of the record or its row. Missing when they have deleted the row. */
  mine?: Payload;
  theirs?: Payload;
  /** Whether the row is closed: the user gets to know that their change doesn't count. */
  isClosed?: boolean;
}

/** Whose value counts, by the keys of the clashes. */
export type Choices = Record<string, 'mine' | 'theirs'>;

export interface Merge {
  merged: Payload;
  clashes: Clash[];
}

const isNothing = (value: unknown) =>
  value === undefined || value === null || value === '' || (Array.isArray(value) && !value.length);

/** Whether a value is a number or the text of one. A phone number or post code that begins with a zero isn't. */
const isNumeric = (value: unknown) =>
  typeof value === 'number' ||
  (typeof value === 'string' && /^-?(0|[1-9]\d*)(\.\d+)?$/.test(value));

/**
 * Whether two values say the same to the server, which takes numbers as texts and an empty text for nothing, and removes
 * the spaces around a text.
 */
export function saysSame(a: unknown, b: unknown): boolean {
  if (a === b || (isNothing(a) && isNothing(b))) return true;
  if (typeof a === 'boolean' || typeof b === 'boolean') return Number(a) === Number(b);
  if (isNumeric(a) && isNumeric(b)) return Number(a) === Number(b);
  if (typeof a === 'string' && typeof b === 'string') return a.trim() === b.trim();
  if (Array.isArray(a) && Array.isArray(b))
    return a.length === b.length && a.every((item, place) => saysSame(item, b[place]));
  if (!isRecord(a) || !isRecord(b)) return false;
  return [...new Set([...Object.keys(a), ...Object.keys(b)])].every((key) =>
    saysSame(a[key], b[key]),
  );
}

/** The `items` that `list` lacks. An item that stands there fewer times is among them: "oak" for ["oak"] and ["oak", "oak"]. */
export function lackingIn<T>(list: T[], items: T[]): T[] {
  const unmatched = [...list];
  return items.filter((item) => {
    const place = unmatched.findIndex((candidate) => saysSame(candidate, item));
    if (place >= 0) unmatched.splice(place, 1);
    return place < 0;
  });
}

const itemsOf = (set: unknown): unknown[] =>
  typeof set === 'string' ? set.split(',').filter(Boolean) : Array.isArray(set) ? set : [];

const hasItem = (items: unknown[], item: unknown) => items.some((known) => saysSame(known, item));

function saysSameSet(a: unknown, b: unknown): boolean {
  const [itemsA, itemsB] = [itemsOf(a), itemsOf(b)];
  return (
    itemsA.every((item) => hasItem(itemsB, item)) && itemsB.every((item) => hasItem(itemsA, item))
  );
}

/** Whether a member is a text that is joined line by line. */
export const isText = (name: string, { texts, signedTexts }: MergeShape) =>
  [texts, signedTexts].some((names) => names?.includes(name));

/** Whether two texts differ at most in how their lines end. */
function saysSameText(a: unknown, b: unknown): boolean {
  const trimmed = (text: unknown) => (typeof text === 'string' ? linesOf(text).join('\n') : text);
  return saysSame(trimmed(a), trimmed(b));
}

/** Whether two versions of a record have the same values in some members, as far as these are compared. */
function areSame(members: string[], one: Payload, other: Payload, shape: MergeShape): boolean {
  const { sets, computed, rows } = shape;
  return members.every((name) => {
    const values = [one[name], other[name]] as const;
    if (computed?.includes(name)) return true;
    if (rows?.[name]) return saysSameRows(...values, rows[name]);
    if (isText(name, shape)) return saysSameText(...values);
    return (sets?.includes(name) ? saysSameSet : saysSame)(...values);
  });
}

function saysSameRows(a: unknown, b: unknown, shape: RowShape): boolean {
  const [rowsA, rowsB] = [rowsOf(a), rowsOf(b)];
  const isSame = (row: Payload, place: number) =>
    isSameRow(row, rowsB[place], shape) && saysSameRow(row, rowsB[place], contentShape(shape));
  return rowsA.length === rowsB.length && rowsA.every(isSame);
}

/** Whether two versions of a row say the same in all members that both have. */
const saysSameRow = (one: Payload, other: Payload, shape: MergeShape) =>
  !changedMembers(one, { ...one, ...other }, shape).length &&
  !changedMembers(other, { ...other, ...one }, shape).length;

/** Whether two rows are versions of the same one: by the server's id or, while one of them has none, by the device's. */
function isSameRow(one: Payload, other: Payload, { id, newId = id }: RowShape): boolean {
  const name = one[id] && other[id] ? id : newId;
  return !!one[name] && saysSame(one[name], other[name]);
}

/** How the content of a row is merged, which is all but the members by which the row is known. */
const contentShape = ({ id, newId = id, closedBy = id, fixed = [], ...shape }: RowShape) => ({
  ...shape,
  fixed: [...fixed, id, newId, closedBy],
});

/** Names of the members in which `body` differs from what the user saw, with all others of their groups. */
export function changedMembers(seen: Payload, body: Payload, shape: MergeShape) {
  return groupsOf(body, shape.groups, shape.fixed)
    .filter((members) => !areSame(members, seen, body, shape))
    .flat();
}

/**
 * Merges what the user has made of a record (`mine`) with what the server has now (`theirs`). `seen`: the record as it was
 * when the user began, and each version that they have sent since without an answer. The server may have any of these, and
 * then nobody else has changed anything.
 *
 * Olivia has changed a price from 100 to 200, got no answer, and changed it to 250. If the server has 100 or 200, it gets
 * her 250. If it has 180, that is Marcus's price and a clash: the merged record has her 250 until `choices` says "theirs".
 */
export function mergeThree(
  seen: Payload[],
  mine: Payload,
  theirs: Payload,
  shape: MergeShape,
  choices: Choices = {},
): Merge {
  if (!seen.length) return { merged: { ...mine }, clashes: [] };
  const versions = { seen, mine, theirs };
  const uncompared = [...(shape.fixed ?? []), ...(shape.added ?? [])];
  const onOtherDays = (shape.appointments ?? []).filter(
    ([day]) => !saysSame(mine[day], theirs[day]),
  );
  const together = [...(shape.groups ?? []), ...onOtherDays];
  const groups = groupsOf({ ...theirs, ...mine }, together, uncompared);
  const merges = groups.map((members) => mergeMembers(members, versions, shape, choices));
  const merge: Merge = {
    merged: Object.assign({}, mine, ...merges.map(({ merged }) => merged)),
    clashes: merges.flatMap(({ clashes }) => clashes),
  };
  return (shape.ranges ?? []).reduce(
    (before, range) => mergeRange(range, before, versions, choices),
    merge,
  );
}

function groupsOf(
  body: Payload,
  groups: MergeShape['groups'] = [],
  fixed: readonly string[] = [],
): string[][] {
  const names = Object.keys(body).filter((name) => !fixed.includes(name));
  const grouped = groups.map((group) => group.filter((name) => names.includes(name)));
  const alone = names.filter((name) => !groups.some((group) => group.includes(name)));
  return [...grouped.filter(({ length }) => length), ...alone.map((name) => [name])];
}

/** Merges one member, or a group. `merged` has only the values that take the place of the user's. */
function mergeMembers(
  members: string[],
  versions: Versions,
  shape: MergeShape,
  choices: Choices,
): Merge {
  const [name] = members;
  const rowShape = shape.rows?.[name];
  if (rowShape) return mergeLists(name, versions, rowShape, choices);
  if (isUnchangedByUser(members, versions, shape))
    return { merged: valuesOf(members, versions.theirs), clashes: [] };
  if (isUnchangedByOthers(members, versions, shape)) return { merged: {}, clashes: [] };

  const values = valuesIn(name, versions);
  if (shape.texts?.includes(name)) return { merged: { [name]: joinTexts(...values) }, clashes: [] };
  if (shape.sets?.includes(name)) return { merged: { [name]: joinSets(...values) }, clashes: [] };
  if (shape.signedTexts?.includes(name)) return mergeSignedText(name, versions, choices);
  return clashIn(members, versions, choices);
}

const valuesOf = (members: readonly string[], version: Payload): Payload =>
  Object.fromEntries(members.map((name) => [name, version[name]]));

/** The values of one member in all versions. */
const valuesIn = (
  name: string,
  { seen, mine, theirs }: Versions,
): [seen: unknown[], mine: unknown, theirs: unknown] => [
  seen.map((version) => version[name]),
  mine[name],
  theirs[name],
];

/** Whether the user has left members as they saw them, or doesn't know them yet. */
function isUnchangedByUser(
  members: string[],
  { seen, mine }: Versions,
  shape: MergeShape,
): boolean {
  const [name] = members;
  const isKnown = (version: Payload) =>
    !shape.maybeUnknown?.includes(name) || (version[name] !== undefined && version[name] !== null);
  const known = seen.some(isKnown) ? seen.filter(isKnown) : seen;
  return !isKnown(mine) || known.every((version) => areSame(members, version, mine, shape));
}

/** Whether the server has members as the user saw or made them, so that nobody else has changed them. */
function isUnchangedByOthers(
  members: string[],
  { seen, mine, theirs }: Versions,
  shape: MergeShape,
): boolean {
  const chosen = members.filter((name) => !shape.derived?.includes(name));
  return [...seen, mine].some((version) => areSame(chosen, version, theirs, shape));
}

/**
 * Joins sets. Olivia saw the tags "oak" and "elm", and has only "oak" now: she has removed "elm", and whatever Marcus
 * has added since stays. The result is a text if the user's set is one.
 */
function joinSets(seen: unknown[], mine: unknown, theirs: unknown): unknown {
  const [userItems, serverItems] = [mine, theirs].map(itemsOf);
  const firstItems = itemsOf(seen[0]);
  const seenItems = seen.flatMap(itemsOf);
  const joined = [
    ...serverItems.filter((item) => hasItem(userItems, item) || !hasItem(seenItems, item)),
    ...userItems.filter((item) => !hasItem(serverItems, item) && !hasItem(firstItems, item)),
  ];
  return typeof mine === 'string' ? joined.join(',') : joined;
}

/** Joins a text that a client signs. Each place that both have changed is a clash of its own. */
function mergeSignedText(name: string, versions: Versions, choices: Choices): Merge {
  const { mine, theirs } = versions;
  const keyOf = (place: number) => `${name} ${place}`;
  const chosen = (place: number) => choices[keyOf(place)] ?? 'mine';
  const joined = joinWordings(...valuesIn(name, versions), chosen);
  const clashes = joined.clashes.map((wordings, place) => ({
    key: keyOf(place),
    members: [name],
    mine: { ...mine, [name]: wordings.mine },
    theirs: { ...theirs, [name]: wordings.theirs },
  }));
  return { merged: { [name]: joined.text }, clashes };
}

/** The clash of members that both have changed. The user's values stay until they choose the others. */
function clashIn(members: string[], { mine, theirs }: Versions, choices: Choices): Merge {
  const key = members.join();
  const differing = members.filter((name) => !saysSame(mine[name], theirs[name]));
  return {
    merged: choices[key] === 'theirs' ? valuesOf(members, theirs) : {},
    clashes: [{ key, members: differing, mine, theirs }],
  };
}

/**
 * Makes one clash of both ends of a range that don't go together. A task lasts from 9:00 to 10:00; Olivia lets it end at
 * 9:30, and Marcus lets it begin at 9:45. The ends are one clash too where both people have changed both.
 */
function mergeRange(
  range: readonly [from: string, to: string],
  { merged, clashes }: Merge,
  { mine, theirs }: Versions,
  choices: Choices,
): Merge {
  const [from, to] = range;
  const isTurned = (version: Payload) => version[from]! > version[to]!;
  const isMixed = isTurned(merged) && !isTurned(mine) && !isTurned(theirs);
  const otherClashes = clashes.filter(({ list, key }) => list || !range.includes(key));
  const areBothClashes = clashes.length - otherClashes.length === range.length;
  if (!isMixed && !areBothClashes) return { merged, clashes };
  const key = range.join();
  const isTheirs = [key, from, to].some((name) => choices[name] === 'theirs');
  return {
    merged: { ...merged, ...valuesOf(range, isTheirs ? theirs : mine) },
    clashes: [...otherClashes, { key, members: [from, to], mine, theirs }],
  };
}

/** The versions of a list that are merged, and how. */
interface Lists {
  /** Name of the member that has the list. */
  name: string;
  seen: Payload[][];
  mine: Payload[];
  theirs: Payload[];
  shape: RowShape;
  choices: Choices;
}

/** The two versions of a row. One is missing if only the other side has the row. */
interface RowPair {
  userRow?: Payload;
  serverRow?: Payload;
}

/** What has become of a row. Without `row` it stays deleted. */
interface RowMerge {
  row?: Payload;
  clashes?: Clash[];
}

const rowsOf = (value: unknown) => (Array.isArray(value) ? (value as Payload[]) : []);

function mergeLists(
  name: string,
  { seen, mine, theirs }: Versions,
  shape: RowShape,
  choices: Choices,
): Merge {
  if (saysSame(mine[name], theirs[name])) return { merged: {}, clashes: [] };
  const lists: Lists = {
    name,
    seen: seen.map((version) => rowsOf(version[name])),
    mine: rowsOf(mine[name]),
    theirs: rowsOf(theirs[name]),
    shape,
    choices,
  };
  const merges = pairRows(lists).map((pair) => ({ ...pair, ...mergeRow(pair, lists) }));
  return {
    merged: { [name]: inOrder(merges, lists) },
    clashes: merges.flatMap(({ clashes = [] }) => clashes),
  };
}

/** Pairs the server's rows with the user's versions of them. The rows that only the user has come last. */
function pairRows(lists: Lists): RowPair[] {
  const { mine, theirs, shape } = lists;
  const pairs: RowPair[] = [];
  const isPaired = (row: Payload) => pairs.some(({ userRow }) => userRow === row);
  for (const serverRow of theirs) {
    // Olivia adds a row, and the answer is lost. If the server doesn't keep the device's id, its row is known only by
    // the content.
    const isSentAs = (row: Payload) =>
      !isPaired(row) && isAmong(sentVersions(row, lists), serverRow, shape);
    const isNew = !seenVersions(serverRow, lists).length;
    const userRow = findRow(mine, serverRow, shape) ?? (isNew ? mine.find(isSentAs) : undefined);
    pairs.push({ userRow, serverRow });
  }
  return [...pairs, ...mine.filter((row) => !isPaired(row)).map((userRow) => ({ userRow }))];
}

const findRow = (rows: Payload[], row: Payload, shape: RowShape) =>
  rows.find((candidate) => isSameRow(candidate, row, shape));

const isAmong = (versions: Payload[], row: Payload, shape: RowShape) =>
  versions.some((version) => saysSameRow(version, row, contentShape(shape)));

/** A row in all versions of the list that the user saw. */
const seenVersions = (row: Payload, { seen, shape }: Lists): Payload[] =>
  seen.map((rows) => findRow(rows, row, shape)).filter((version) => version !== undefined);

/** What the server may have of a row that the user has added: the row as it is now, and as they have sent it before. */
function sentVersions(userRow: Payload, { seen, shape }: Lists): Payload[] {
  const { id, newId = id } = shape;
  if (!hasServerIds(shape) || userRow[id]) return [];
  const isSent = (row: Payload) => !row[id] && saysSame(row[newId], userRow[newId]);
  return [userRow, ...seen.flatMap((rows) => rows.filter(isSent))];
}

/** Whether the server gives out the ids of the rows. */
const hasServerIds = ({ id, newId = id }: RowShape) => newId !== id;

function mergeRow({ userRow, serverRow }: RowPair, lists: Lists): RowMerge {
  const { id, closedBy = id } = lists.shape;
  if (!serverRow) return mergeMissingOnServer(userRow!, lists);
  if (closedBy !== id && serverRow[closedBy]) return keepClosed(serverRow, userRow, lists);
  return userRow ? mergeContent(userRow, serverRow, lists) : mergeMissingHere(serverRow, lists);
}

/** Keeps a closed row as the server has it. If that drops a change of the user's, they get to know. */
function keepClosed(serverRow: Payload, userRow: Payload | undefined, lists: Lists): RowMerge {
  const { name, shape } = lists;
  const versions = seenVersions(serverRow, lists);
  const isUnchanged = userRow
    ? isAmong([...versions, serverRow], userRow, shape)
    : !versions.length;
  if (isUnchanged) return { row: serverRow };
  const members = userRow ? changedMembers(serverRow, userRow, contentShape(shape)) : [];
  const key = keyOfRow(serverRow, lists);
  const clash = { key, list: name, members, mine: userRow, theirs: serverRow, isClosed: true };
  return { row: serverRow, clashes: [clash] };
}

const keyOfRow = (row: Payload, { name, shape }: Lists) => `${name} ${row[shape.id]}`;

function mergeContent(userRow: Payload, serverRow: Payload, lists: Lists): RowMerge {
  const { name, shape, choices } = lists;
  const prefix = `${keyOfRow(serverRow, lists)} `;
  const { merged, clashes } = mergeThree(
    versionsBefore(userRow, serverRow, lists),
    userRow,
    serverRow,
    contentShape(shape),
    within(choices, prefix),
  );
  return {
    row: { ...merged, [shape.id]: serverRow[shape.id] },
    clashes: clashes.map((clash) => ({ ...clash, list: name, key: prefix + clash.key })),
  };
}

/** What the server had of a row before a colleague changed it: what the user saw, or what they have sent of a new row. */
function versionsBefore(userRow: Payload, serverRow: Payload, lists: Lists): Payload[] {
  const seen = seenVersions(serverRow, lists);
  if (seen.length) return seen;
  const [latest, ...earlier] = sentVersions(userRow, lists);
  if (earlier.length) return earlier;
  return latest ? [latest] : [];
}

/** The choices for the clashes whose keys begin with a prefix, by the rest of these keys. */
const within = (choices: Choices, prefix: string): Choices =>
  Object.fromEntries(
    Object.entries(choices).flatMap(([key, choice]) =>
      key.startsWith(prefix) ? [[key.slice(prefix.length), choice]] : [],
    ),
  );

/** Merges a row that the user's list lacks: a colleague has added it, or the user has deleted it. */
function mergeMissingHere(serverRow: Payload, lists: Lists): RowMerge {
  const seen = seenVersions(serverRow, lists);
  if (!seen.length) return { row: serverRow };
  if (isAmong(seen, serverRow, lists.shape)) return {};
  // a colleague has worked on what the user has deleted
  const clash = deletionClash({ serverRow }, lists);
  const isKept = lists.choices[clash.key] === 'theirs';
  return { row: isKept ? serverRow : undefined, clashes: [clash] };
}

/** The clash about a row that one side has changed and the other has deleted. */
function deletionClash({ userRow, serverRow }: RowPair, lists: Lists): Clash {
  const key = keyOfRow((userRow ?? serverRow)!, lists);
  return { key, list: lists.name, members: [], mine: userRow, theirs: serverRow };
}

/** Merges a row that the server lacks: the user has added it, or a colleague has deleted it. */
function mergeMissingOnServer(userRow: Payload, lists: Lists): RowMerge {
  const { shape, choices } = lists;
  const { id } = shape;
  // where the device gives out the ids, a row that wasn't there when the user began is one that they have added since
  const mayBeDeleted = hasServerIds(shape) || !!findRow(lists.seen[0], userRow, shape);
  const deleted = mayBeDeleted ? seenVersions(userRow, lists).filter((row) => row[id]) : [];
  if (!deleted.length) return { row: userRow };
  if (isAmong(deleted, userRow, shape)) return {};
  // the user has worked on what a colleague has deleted
  const clash = deletionClash({ userRow }, lists);
  const choice = choices[clash.key];
  if (choice === 'theirs') return { clashes: [clash] };
  // If the user keeps the row, the server makes it anew, under another id. Until they have decided, it has its old id,
  // by which the next merge finds the clash again.
  const isRenewed = hasServerIds(shape) && choice === 'mine';
  return { row: isRenewed ? { ...userRow, [id]: undefined } : userRow, clashes: [clash] };
}

/**
 * Sorts the merged rows as the server has them if a colleague has moved some, and otherwise as the user has them. A row that
 * only the other list has stands behind the one that it follows there.
 */
function inOrder(merges: (RowPair & RowMerge)[], lists: Lists): Payload[] {
  const { mine, theirs } = lists;
  const [first, second] = haveOthersMoved(lists) ? [theirs, mine] : [mine, theirs];
  const kept = merges.filter(({ row }) => row);
  const mergeOf = (row: Payload) =>
    kept.find(({ userRow, serverRow }) => userRow === row || serverRow === row);
  const sorted = first.flatMap((row) => mergeOf(row) ?? []);
  let place = 0;
  for (const row of second) {
    const merge = mergeOf(row);
    if (!merge) continue;
    if (!sorted.includes(merge)) sorted.splice(place, 0, merge);
    place = sorted.indexOf(merge) + 1;
  }
  return sorted.map(({ row }) => row!);
}

/** Whether the server has rows in another order than each version that the user saw. */
const haveOthersMoved = ({ seen, theirs, shape }: Lists): boolean =>
  seen.every((rows) => {
    const places = rows.map((row) => theirs.findIndex((saved) => isSameRow(saved, row, shape)));
    return places.some((place, index) => place >= 0 && place < Math.max(...places.slice(0, index)));
  });
