import { isRecord } from '../../core/records';
import { deedOf, rowOf } from '../calls';
import { coversChange, Payload } from './offline-request';
import { mergeThree, saysSame } from '../merge/three-way';
import { MARK } from '../replay/outcome';
import { listIn } from './save-body';
import { makesRoom, uniqueIn } from './unique-values';
import { kindOf, madeByPost, namesIn, payloadOf } from './temporary-ids';
import { Draft, HeldCall, isRefused, Noted, revised, seenSince } from './waiting-work';

/** Whether a later call may replace this one, or be joined with it, as long as this one hasn't left the device. */
export const isReplaceable = (call: HeldCall) => {
  const { replaces } = rowOf(call.url);
  if (replaces === 'last') return !!timeOf(call);
  return !!replaces && replaces !== 'record';
};

/** Adds a new call at the end of the queued posts, and removes those that it makes needless. */
export function withHeldPost(queued: Noted<HeldCall>[], added: Draft<HeldCall>): Draft<HeldCall>[] {
  const part = partOf(added.item);
  if (part) return withPartChange(queued, added, part);
  const { replaces } = rowOf(added.item.url);
  if (replaces === 'rows') return withRows(queued, added);
  if (replaces === 'last' && timeOf(added.item)) return withTime(queued, added);
  const needless = queued.filter(
    (earlier) => isNeedless(earlier, added) && !isNeededBy(queued, earlier, isOfTeam(added)),
  );
  const others = queued.filter((earlier) => !needless.includes(earlier));
  const next = inPlaceOf(needless, added);
  return [...others, replaces === 'all' ? atFormerPlace(next, needless, others) : next];
}

/**
 * Whether an earlier call needn't be sent, as a later one says all that it says. A call that has left the device has to
 * be sent again: its first try may still arrive, and would undo the later call if the server didn't know it by then.
 */
function isNeedless({ item, note }: Noted<HeldCall>, later: Draft<HeldCall>): boolean {
  if (item.url !== later.item.url) return false;
  const { replaces } = rowOf(item.url);
  if (replaces === 'all') return !note.isTried || isRefused(note);
  if (replaces !== 'what it covers') return false;
  if (note.isTried && (!isRefused(note) || note.seen)) return false;
  // Olivia has set a price from 100 to 200 by a call that isn't merged, and now sets it to 250 by one that is. Without
  // the first call, the server still has the 100, which would pass for a colleague's.
  if (!note.seen && later.note?.seen) return false;
  return coversChange(item.doc, later.item.doc) && isKnownTo(later, { item, note });
}

const isOfTeam =
  (added: Draft<HeldCall>) =>
  ({ item }: Draft<HeldCall>) =>
    saysSame(payloadOf(item.doc).team_id, payloadOf(added.item.doc).team_id);

/**
 * Whether a call that waits behind an earlier one may need it (see `isBasis`). Nia leaves Diego's crew and joins Tomasz's, and
 * then Lea joins Diego's: if only the last change of Diego's crew were sent, Nia would still be in it when she joins the
 * other. `isAlike`: whether a call is about the same records as the new one.
 */
function isNeededBy(
  queued: Noted<HeldCall>[],
  earlier: Noted<HeldCall>,
  isAlike: (call: Noted<HeldCall>) => boolean,
): boolean {
  const { isBasis, of } = rowOf(earlier.item.url);
  if (!isBasis || isRefused(earlier.note)) return false;
  const later = queued.slice(queued.indexOf(earlier) + 1);
  return later.some((call) => rowOf(call.item.url).of === of && !isAlike(call));
}

/**
 * Whether the user saw what an earlier change says when they made the next one. Olivia adds the line "Dog" to a note in
 * one tab. In another tab, which shows the note without it, she adds "Gate". The second change doesn't say "Dog", so
 * both are sent.
 */
function isKnownTo(next: Draft<HeldCall>, { item, note }: Noted<HeldCall>): boolean {
  const earlier = payloadOf(item.doc);
  const later = payloadOf(next.item.doc);
  const shown = next.note?.seen?.at(-1);
  if (!shown || !note.seen) return true;
  const changed = Object.keys(earlier).filter(
    (name) => name !== MARK && !saysSame(earlier[name], later[name]),
  );
  const onlyChanged = (version: Payload): Payload =>
    Object.fromEntries(changed.map((name) => [name, version[name]]));
  const seen = note.seen.map(onlyChanged);
  const { merged } = mergeThree(seen, onlyChanged(earlier), onlyChanged(shown), { texts: changed });
  return changed.every((name) => saysSame(merged[name], shown[name]));
}

/** A change that replaces earlier ones. Its note has what the user saw before these, the earliest version first. */
const inPlaceOf = (replaced: Noted<HeldCall>[], added: Draft<HeldCall>): Draft<HeldCall> => ({
  ...added,
  note: replaced.reduceRight(
    (note, earlier) => ({ ...note, ...seenSince(earlier, note) }),
    added.note,
  ),
});

/**
 * Puts the new summary of a job where the first replaced one was, as the statuses that come with it must not go before
 * it. If a summary that wasn't replaced comes after that place, the new one goes last.
 */
function atFormerPlace(
  next: Draft<HeldCall>,
  [first]: Noted<HeldCall>[],
  others: Noted<HeldCall>[],
): Draft<HeldCall> {
  if (!first) return next;
  const { at, made } = first.note;
  const isOvertaking = others.some(({ item, note }) => item.url === next.item.url && note.at > at);
  return isOvertaking ? next : { ...next, note: { ...next.note, at, made } };
}

type Row = Payload & { id?: unknown };

const rowsOf = (list: unknown): Row[] => (Array.isArray(list) ? list.filter(isRecord) : []);

/** Joins the rows that have the same id. Of a member that several have, the last one counts. */
function byId(rows: Row[]): Row[] {
  const joined = new Map<unknown, Row>();
  for (const row of rows) joined.set(row.id, { ...joined.get(row.id), ...row });
  return [...joined.values()];
}

/**
 * Adds a change of several records, such as moved jobs. Earlier changes that are about one of them too are joined with
 * it, unless another job may have moved into the place that they have left.
 */
function withRows(queued: Noted<HeldCall>[], added: Draft<HeldCall>): Draft<HeldCall>[] {
  const rows = rowsOf(added.item.doc);
  const isAlike = ({ item, note }: Noted<HeldCall>) =>
    item.url === added.item.url &&
    !!note.seen &&
    !note.isTried &&
    rowsOf(item.doc).some(({ id }) => rows.some((row) => row.id === id));
  const earlier = queued.filter((call) => isAlike(call) && !isNeededBy(queued, call, isAlike));
  const doc = byId([...earlier.flatMap(({ item }) => rowsOf(item.doc)), ...rows]);
  // Of each row, the version counts that the user saw before their first change of it. A refused change is shown only until
  // the records are read again: who changes the row after that has seen the server's version.
  const shown = rowsOf(added.note?.seen?.at(-1)?.list);
  const isShown = (change: Row) => shown.some((row) => saysSame({ ...row, ...change }, row));
  const before = earlier.map(({ item, note }) => {
    const stillShown = rowsOf(item.doc).filter(isShown);
    const isSeenAnew = ({ id }: Row) =>
      isRefused(note) &&
      rows.some((row) => row.id === id) &&
      !stillShown.some((row) => row.id === id);
    return (note.seen ?? []).map((version) => ({
      ...version,
      list: rowsOf(version.list).filter((row) => !isSeenAnew(row)),
    }));
  });
  const [first, ...later] = [...before, added.note?.seen ?? []];
  const seen = first.map((version) => ({
    ...(added.note?.seen?.at(-1) ?? version),
    list: byId([...later.flat().reverse(), version].flatMap(({ list }) => rowsOf(list))),
  }));
  const note = { ...added.note, ...(earlier.length && { seen }) };
  return [
    ...queued.filter((call) => !earlier.includes(call)),
    { item: { ...added.item, doc }, note },
  ];
}

/** Id of the working time that a call corrects. A call that adds one has none. */
const timeOf = ({ doc }: HeldCall) => payloadOf(payloadOf(doc).data).login_id;

/**
 * Adds a correction of a working time. It takes the place of an earlier one, which may have been a slip. If another time
 * of that member and day was changed in between, both are sent: the server refuses times that overlap, so the order counts.
 */
function withTime(queued: Noted<HeldCall>[], added: Draft<HeldCall>): Draft<HeldCall>[] {
  const dayOf = ({ url, doc }: HeldCall) => {
    const { of } = rowOf(url);
    return typeof of === 'function' && of(payloadOf(doc));
  };
  const last = queued.filter(({ item }) => dayOf(item) === dayOf(added.item)).at(-1);
  const isReplaced = !!last?.note.seen && !last.note.isTried;
  if (!isReplaced || timeOf(last.item) !== timeOf(added.item)) return [...queued, added];
  const { at, made } = last.note;
  const { item, note } = inPlaceOf([last], added);
  return [...queued.filter((call) => call !== last), { item, note: { ...note, at, made } }];
}

/** A call that makes, changes or deletes a part of a record: a contact of a client, or a tree of a project. */
interface PartCall {
  /** Name of the part, such as "contact_7". */
  name: string;
  kind: 'making' | 'change' | 'deletion';
}

function partOf({ url: path, doc }: HeldCall): PartCall | undefined {
  const { replaces, of } = rowOf(path);
  if (replaces !== 'joined') return undefined;
  const call = { path, body: payloadOf(doc) };
  const [made] = madeByPost(call);
  if (made) return { name: made, kind: 'making' };
  const name = namesIn(call).find((named) => kindOf(named) === of);
  return name ? { name, kind: deedOf(call) === 'deletes' ? 'deletion' : 'change' } : undefined;
}

/**
 * Adds a call about a contact or a tree. One that still waits to be made is made as it was changed last, or not at all
 * once it is deleted. A later change replaces an earlier one that the user saw when they made it, and the deletion replaces
 * all. If the server may have the earlier call, the later one follows it.
 */
function withPartChange(
  queued: Noted<HeldCall>[],
  added: Draft<HeldCall>,
  { name, kind }: PartCall,
): Draft<HeldCall>[] {
  const isOfPart = ({ item }: Noted<HeldCall>) => partOf(item)?.name === name;
  const making = queued.find((call) => isOfPart(call) && partOf(call.item)!.kind === 'making');
  const isReplaced = (call: Noted<HeldCall>) =>
    isOfPart(call) &&
    call !== making &&
    !call.note.isTried &&
    (kind !== 'change' || isKnownTo(added, call)) &&
    (isRefused(call.note) || !makesRoom(call, queued.slice(queued.indexOf(call) + 1)));
  const replaced = queued.filter(isReplaced);
  const others = queued.filter((call) => !replaced.includes(call));
  const next = inPlaceOf(replaced, added);
  if (kind === 'deletion') {
    const isOnlyHere = making && !making.note.isTried;
    return isOnlyHere ? others.filter((call) => call !== making) : [...others, next];
  }
  const doc = joined([...replaced, added].map(({ item }) => item.doc));
  const change = { ...next, item: { ...added.item, doc } };
  return making ? withChangedMaking(others, making, added, change) : [...others, change];
}

/** Joins the bodies of several calls about one record. The last value counts, but a photo that was added stays. */
function joined(docs: unknown[]): Payload {
  const bodies = docs.map(payloadOf);
  const files = new Set(bodies.flatMap((body) => listIn<unknown>(body.files)));
  return Object.assign({}, ...bodies, files.size && { files: [...files] });
}

/**
 * Brings what the user has changed in a new contact or tree into the call that makes it. `change`: the same as a call
 * of its own. It is queued too if the server may have the contact or tree already, or if only a later call can make the
 * contact the primary one.
 */
function withChangedMaking(
  queued: Noted<HeldCall>[],
  making: Noted<HeldCall>,
  added: Draft<HeldCall>,
  change: Draft<HeldCall>,
): Draft<HeldCall>[] {
  const { isTried } = making.note;
  // The making has no `ti_id`: that is the server's id of the tree, or the temporary one in its place.
  const { ti_id: _, ...doc } = joined([making.item.doc, newsIn(added)]);
  // The server ignores what is new in a making that it has carried out, so later photos go with the change.
  if (isTried && doc.files) doc.files = payloadOf(making.item.doc).files;
  const changed = revised(making, { ...making.item, doc });
  const uniqueOf = (body: unknown) => uniqueIn({ path: making.item.url, body: payloadOf(body) });
  if (!isTried && uniqueOf(doc) !== uniqueOf(making.item.doc)) {
    // The new number may have become free only after the making: Olivia makes tree 8, turns tree 5 into 9, and then 8
    // into 5. So the making goes last.
    const last = { ...changed, note: { ...changed.note, at: undefined } };
    return [...queued.filter((call) => call !== making), last];
  }
  const all = queued.map((call) => (call === making ? changed : call));
  return isTried || isPrimaryAgain(change, making, queued) ? [...all, change] : all;
}

/** What the user has changed with a call. In a whole record, the other members are as they saw them. */
function newsIn({ item, note }: Draft<HeldCall>): Payload {
  const body = payloadOf(item.doc);
  const shown = note?.seen?.at(-1);
  if (!shown) return body;
  return Object.fromEntries(
    Object.entries(body).filter(([name, value]) => !saysSame(value, shown[name])),
  );
}

/**
 * Whether a new contact has to be made the primary one by a call of its own. Olivia adds Ann as the primary contact, then
 * prefers Bob, and then Ann again: if only the making of Ann said so, Bob's change would come after it.
 */
function isPrimaryAgain(
  change: Draft<HeldCall>,
  making: Noted<HeldCall>,
  queued: Noted<HeldCall>[],
): boolean {
  const isPrimary = ({ item }: Draft<HeldCall>) => Number(payloadOf(item.doc).cc_primary) > 0;
  return isPrimary(change) && queued.slice(queued.indexOf(making) + 1).some(isPrimary);
}
