import { isRecord } from '../../core/records';
import type { Payload } from '../queue/offline-request';
import { joinTexts, joinWordings, linesOf } from './join-texts';

/** How the members of a kind of record are merged when two people have changed it. Any other member is one value. */
export interface MergeShape {
  /** Members that say one thing, such as an address with its position: a change of one is a change of all. */
  groups?: string[][];
  /** Notes to which several people add. They are joined line by line; where both have changed the same line, both stay. */
  texts?: string[];
  /** Texts that a client reads and signs. They are joined too, but where both have changed the same line, that is a clash. */
  signedTexts?: string[];
  /** Lists without an order, such as tags, or texts that join one by ",". What either user has added or removed counts. */
  sets?: string[];
  /** Lists of what a call brings along, such as new photos, which the record has elsewhere. All of it counts. */
  added?: string[];
  /**
   * Members that the app may work out from their group, such as the position of an address. A colleague's version in which
   * nothing else differs is no change.
   */
  derived?: string[];
  /** Members that the app always works out from their group, such as the costs of a line. They go with it, uncompared. */
  computed?: string[];
  /** Members of which a version may say nothing at all, or null, which is no change of them. */
  untold?: string[];
  /** Lists of records, by their members. They are merged row by row. */
  rows?: Record<string, RowShape>;
  /** Two members of which the first can't be above the second, such as the start and the end of a task. */
  ranges?: [from: string, to: string][];
  /** Members that say which record is meant, or nothing that a user could have changed. The caller's values count. */
  fixed?: string[];
}

export interface RowShape extends MergeShape {
  /** The member by which a row is found in the other versions. */
  id: string;
  /** Member by which the device knows a row that has no id yet, where the server gives out the ids. */
  newId?: string;
  /** A row that has this member on the server stays as it is there, such as a line that was invoiced. */
  closedBy?: string;
}

/** A merge conflict: the same thing, changed by two people in different ways. */
export interface Clash {
  /** Key that tells the clash from the others of the same merge. */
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

/** The items that the other list lacks, or has fewer times. */
export function lackingIn<T>(others: T[], items: T[]): T[] {
  const left = [...others];
  return items.filter((item) => {
    const place = left.findIndex((it) => saysSame(it, item));
    if (place >= 0) left.splice(place, 1);
    return place < 0;
  });
}

const itemsOf = (set: unknown): unknown[] =>
  typeof set === 'string' ? set.split(',').filter(Boolean) : Array.isArray(set) ? set : [];

const hasItem = (set: unknown[], item: unknown) => set.some((it) => saysSame(it, item));

function saysSameSet(a: unknown, b: unknown): boolean {
  const [one, other] = [itemsOf(a), itemsOf(b)];
  return one.every((item) => hasItem(other, item)) && other.every((item) => hasItem(one, item));
}

/** Whether a member is a text that is joined line by line. */
export const isText = (name: string, { texts, signedTexts }: MergeShape) =>
  [texts, signedTexts].some((all) => all?.includes(name));

/** Whether two texts differ at most in how their lines end. */
function saysSameText(a: unknown, b: unknown): boolean {
  const [one, other] = [a, b].map((it) => (typeof it === 'string' ? linesOf(it).join('\n') : it));
  return saysSame(one, other);
}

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
  const [one, other] = [rowsOf(a), rowsOf(b)];
  const isSame = (row: Payload, place: number) =>
    isSameRow(row, other[place], shape) && saysSameRow(row, other[place], ownMembers(shape));
  return one.length === other.length && one.every(isSame);
}

/** Whether two versions of a row say the same, as far as both speak. */
const saysSameRow = (one: Payload, other: Payload, shape: MergeShape) =>
  !changedMembers(one, { ...one, ...other }, shape).length &&
  !changedMembers(other, { ...other, ...one }, shape).length;

/** Whether two rows are the same one: by the server's id or, while one of them has none, by the device's. */
function isSameRow(one: Payload, other: Payload, { id, newId = id }: RowShape): boolean {
  const name = one[id] && other[id] ? id : newId;
  return !!one[name] && saysSame(one[name], other[name]);
}

/** How a row's own members are merged, without those by which the row is known. */
const ownMembers = ({ id, newId = id, closedBy = id, fixed = [], ...shape }: RowShape) => ({
  ...shape,
  fixed: [...fixed, id, newId, closedBy],
});

/** The members of `body` that say something else than the user has seen, with all others of their groups. */
export function changedMembers(seen: Payload, body: Payload, shape: MergeShape) {
  return groupsOf(body, shape.groups, shape.fixed)
    .filter((members) => !areSame(members, seen, body, shape))
    .flat();
}

/**
 * Joins what the user has made of a record (`mine`) with what the server has now (`theirs`). `seen`: what the record was
 * when the user began, and what they have sent since without an answer: where the server has one of these, nobody else
 * has changed anything. A member that a version lacks is empty there. What both have changed is a clash, about which the
 * caller asks the user: in the merged record the user's value stands there, unless `choices` says otherwise.
 */
export function mergeThree(
  seen: Payload[],
  mine: Payload,
  theirs: Payload,
  shape: MergeShape,
  choices: Choices = {},
): { merged: Payload; clashes: Clash[] } {
  const merged: Payload = { ...mine };
  const clashes: Clash[] = [];
  if (!seen.length) return { merged, clashes };
  const uncompared = [...(shape.fixed ?? []), ...(shape.added ?? [])];
  const versionsOf = (name: string): [seen: unknown[], mine: unknown, theirs: unknown] => [
    seen.map((version) => version[name]),
    mine[name],
    theirs[name],
  ];
  for (const members of groupsOf({ ...theirs, ...mine }, shape.groups, uncompared)) {
    const isSame = (one: Payload, other: Payload) => areSame(members, one, other, shape);
    const told = members.filter((name) => !shape.derived?.includes(name));
    const isUnchanged = (version: Payload) => areSame(told, version, theirs, shape);
    const [name] = members;
    const row = shape.rows?.[name];
    if (row) {
      if (saysSame(mine[name], theirs[name])) continue;
      const lists = [...seen, mine, theirs].map((version) => rowsOf(version[name]));
      const [own, saved] = lists.splice(-2);
      const joined = mergeRows(lists, own, saved, row, { list: name, choices });
      merged[name] = joined.rows;
      clashes.push(...joined.clashes);
      continue;
    }
    const takeTheirs = () => members.forEach((it) => (merged[it] = theirs[it]));
    const tells = (version: Payload) =>
      !shape.untold?.includes(name) || (version[name] !== undefined && version[name] !== null);
    const telling = seen.some(tells) ? seen.filter(tells) : seen;
    if (!tells(mine) || telling.every((version) => isSame(version, mine))) takeTheirs();
    else if ([...seen, mine].some(isUnchanged)) continue;
    else if (shape.texts?.includes(name)) merged[name] = joinTexts(...versionsOf(name));
    else if (shape.sets?.includes(name)) merged[name] = joinSets(...versionsOf(name));
    else if (shape.signedTexts?.includes(name)) {
      const keyOf = (place: number) => `${name} ${place}`;
      const joined = joinWordings(...versionsOf(name), (place) => choices[keyOf(place)] ?? 'mine');
      merged[name] = joined.text;
      for (const [place, words] of joined.clashes.entries())
        clashes.push({
          ...{ key: keyOf(place), members },
          ...{ mine: { ...mine, [name]: words.mine }, theirs: { ...theirs, [name]: words.theirs } },
        });
    } else {
      const key = members.join();
      clashes.push({
        key,
        mine,
        theirs,
        members: members.filter((it) => !saysSame(mine[it], theirs[it])),
      });
      if (choices[key] === 'theirs') takeTheirs();
    }
  }

  // the start of one and the end of the other may not go together: both ends are one question then
  for (const members of shape.ranges ?? []) {
    const isTurned = (body: Payload) => body[members[0]]! > body[members[1]]!;
    const others = clashes.filter((clash) => clash.list || !members.includes(clash.key));
    const isMixed = isTurned(merged) && !isTurned(mine) && !isTurned(theirs);
    if (!isMixed && clashes.length - others.length < members.length) continue;
    const key = members.join();
    const isTheirs = [key, ...members].some((it) => choices[it] === 'theirs');
    members.forEach((it) => (merged[it] = (isTheirs ? theirs : mine)[it]));
    clashes.splice(0, clashes.length, ...others, { key, members, mine, theirs });
  }
  return { merged, clashes };
}

function groupsOf(body: Payload, groups: string[][] = [], fixed: string[] = []): string[][] {
  const names = Object.keys(body).filter((name) => !fixed.includes(name));
  const grouped = groups.map((group) => group.filter((name) => names.includes(name)));
  const alone = names.filter((name) => !groups.some((group) => group.includes(name)));
  return [...grouped.filter(({ length }) => length), ...alone.map((name) => [name])];
}

const rowsOf = (value: unknown) => (Array.isArray(value) ? (value as Payload[]) : []);

function mergeRows(
  seen: Payload[][],
  mine: Payload[],
  theirs: Payload[],
  shape: RowShape,
  { list, choices }: { list: string; choices: Choices },
): { rows: Payload[]; clashes: Clash[] } {
  const { id, newId = id, closedBy = id } = shape;
  const members = ownMembers(shape);
  const clashes: Clash[] = [];
  const find = (rows: Payload[], one: Payload) => rows.find((row) => isSameRow(row, one, shape));
  const versionsOf = (row: Payload): Payload[] =>
    seen.flatMap((rows): Payload[] => [find(rows, row) ?? []].flat());
  const isAmong = (versions: Payload[], row: Payload) =>
    versions.some((version) => saysSameRow(version, row, members));

  /** What the user may have sent of a new row of theirs, and what it is now: a server may forget the device's id. */
  const triesOf = (own: Payload) => {
    if (newId === id || own[id]) return [];
    const isIt = (row: Payload) => !row[id] && saysSame(row[newId], own[newId]);
    return [own, ...seen.flatMap((rows) => rows.filter(isIt))];
  };
  const mineOf = (saved: Payload) => {
    const isNew = !versionsOf(saved).length;
    const isIt = (own: Payload) =>
      !joined.some((it) => it.own === own) && isAmong(triesOf(own), saved);
    return find(mine, saved) ?? (isNew ? mine.find(isIt) : undefined);
  };

  const keyOf = (row: Payload) => `${list} ${row[id]}`;
  const clash = (own: Payload | undefined, saved: Payload | undefined) => {
    const key = keyOf((own ?? saved)!);
    clashes.push({ key, list, members: [], mine: own, theirs: saved });
    return choices[key] ?? 'mine';
  };

  // Where the server doesn't give out the ids, a row that wasn't there at first may be one that the user has added.
  const mayBeDeleted = (own: Payload) => newId !== id || !!find(seen[0], own);

  const joined: Joined[] = [];
  for (const saved of theirs) {
    const own = mineOf(saved);
    const versions = versionsOf(saved);
    if (closedBy !== id && saved[closedBy]) {
      const isLost = own ? !isAmong([...versions, saved], own) : !!versions.length;
      const changed = own ? changedMembers(saved, own, members) : [];
      const lost = { key: keyOf(saved), list, members: changed, mine: own, theirs: saved };
      if (isLost) clashes.push({ ...lost, isClosed: true });
      joined.push({ own, saved, row: saved });
    } else if (own) {
      const prefix = `${keyOf(saved)} `;
      // a new row that is there already is one that the user has sent
      const [latest, ...tries] = triesOf(own);
      const before = [versions, tries].find(({ length }) => length) ?? [latest ?? []].flat();
      const result = mergeThree(before, own, saved, members, within(choices, prefix));
      clashes.push(...result.clashes.map((it) => ({ ...it, list, key: prefix + it.key })));
      joined.push({ own, saved, row: { ...result.merged, [id]: saved[id] } });
    } else if (
      !versions.length ||
      // the user has deleted it: somebody may have worked on it since
      (!isAmong(versions, saved) && clash(undefined, saved) === 'theirs')
    )
      joined.push({ saved, row: saved });
  }
  for (const own of mine) {
    if (joined.some((it) => it.own === own)) continue;
    // somebody has deleted it, unless it has never got there
    const versions = mayBeDeleted(own) ? versionsOf(own).filter((version) => version[id]) : [];
    if (versions.length && (isAmong(versions, own) || clash(own, undefined) === 'theirs')) continue;
    // The server has forgotten the id of a row of its own. Until the user has decided, the next merge asks by that id.
    const isNew = versions.length && newId !== id && choices[keyOf(own)] === 'mine';
    joined.push({ own, row: isNew ? { ...own, [id]: undefined } : own });
  }

  // the order is that of who has changed it
  const isMoved = seen.every((rows) => {
    const places = rows.map((row) => theirs.findIndex((saved) => isSameRow(saved, row, shape)));
    return places.some((place, index) => place >= 0 && place < Math.max(...places.slice(0, index)));
  });
  const rows = isMoved ? inOrder(joined, theirs, mine) : inOrder(joined, mine, theirs);
  return { rows, clashes };
}

interface Joined {
  row: Payload;
  own?: Payload;
  saved?: Payload;
}

/** Sorts rows as in the first list. A row that only the second has stands behind the one that it follows there. */
function inOrder(joined: Joined[], first: Payload[], second: Payload[]): Payload[] {
  const joinedOf = (row: Payload) => joined.find(({ own, saved }) => own === row || saved === row);
  const sorted = first.flatMap((row) => joinedOf(row) ?? []);
  let place = 0;
  for (const row of second) {
    const it = joinedOf(row);
    if (!it) continue;
    if (!sorted.includes(it)) sorted.splice(place, 0, it);
    place = sorted.indexOf(it) + 1;
  }
  return sorted.map(({ row }) => row);
}

const within = (choices: Choices, prefix: string): Choices =>
  Object.fromEntries(
    Object.entries(choices).flatMap(([key, choice]) =>
      key.startsWith(prefix) ? [[key.slice(prefix.length), choice]] : [],
    ),
  );

/** Joins sets, in the form of the user's own. What they had in any version, and have no more, they have removed. */
function joinSets(seen: unknown[], mine: unknown, theirs: unknown): unknown {
  const [own, saved, before, ...others] = [mine, theirs, ...seen].map(itemsOf);
  const known = [before, ...others].flat();
  const joined = [
    ...saved.filter((item) => hasItem(own, item) || !hasItem(known, item)),
    ...own.filter((item) => !hasItem(saved, item) && !hasItem(before, item)),
  ];
  return typeof mine === 'string' ? joined.join(',') : joined;
}
