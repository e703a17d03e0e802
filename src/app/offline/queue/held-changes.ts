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

/** Adds a new call at the end of the held posts, and removes those that it makes needless. */
export function withHeldPost(own: Noted<HeldCall>[], added: Draft<HeldCall>): Draft<HeldCall>[] {
  const { url, doc } = added.item;
  const part = partOf(added.item);
  if (part) return withPartChange(own, added, part);
  const { replaces } = rowOf(url);
  if (replaces === 'rows') return withRows(own, added);
  if (replaces === 'last' && timeOf(added.item)) return withTime(own, added);
  // One that has left the device stays: it may still arrive, and must not undo the later one then. Once it was refused it
  // would only hold the later one back. One that counts whatever the server has by then stays too, or the later one would
  // take that for a colleague's.
  const isNeedless = ({ item, note }: Noted<HeldCall>) =>
    item.url === url &&
    (replaces === 'all'
      ? !note.isTried || isRefused(note)
      : replaces === 'what it covers' &&
        (!note.isTried || (isRefused(note) && !note.seen)) &&
        (!!note.seen || !added.note?.seen) &&
        coversChange(item.doc, doc) &&
        isKnownTo(added, { item, note }));
  const former = own.filter(isNeedless);
  const others = own.filter((held) => !former.includes(held));
  const next = inPlaceOf(former, added);
  // The statuses that the summary gives to the job's lines must not go before it. Nor must it go before an older summary
  // that stays.
  if (former.length && replaces === 'all') {
    const { at, made } = former[0].note;
    const isLast = !others.some(({ item, note }) => item.url === url && note.at > at);
    if (isLast) next.note = { ...next.note, at, made };
  }
  return [...others, next];
}

/**
 * Whether the user saw what an earlier change says when they made the next one. Another tab may still have shown the record
 * without it. Then the next change says nothing of it either, and both have to be sent.
 */
function isKnownTo(next: Draft<HeldCall>, { item, note }: Noted<HeldCall>): boolean {
  const [earlier, later] = [item.doc, next.item.doc].map(payloadOf);
  const shown = next.note?.seen?.at(-1);
  if (!shown || !note.seen) return true;
  const texts = Object.keys(earlier).filter(
    (name) => name !== MARK && !saysSame(earlier[name], later[name]),
  );
  const only = (version: Payload): Payload =>
    Object.fromEntries(texts.map((name) => [name, version[name]]));
  const { merged } = mergeThree(note.seen.map(only), only(earlier), only(shown), { texts });
  return texts.every((name) => saysSame(merged[name], shown[name]));
}

type Row = Payload & { id?: unknown };

const rowsOf = (list: unknown): Row[] => (Array.isArray(list) ? list.filter(isRecord) : []);

/** Joins the rows that have the same id. Of a member that several have, the last one counts. */
function byId(rows: Row[]): Row[] {
  const joined = new Map<unknown, Row>();
  for (const row of rows) joined.set(row.id, { ...joined.get(row.id), ...row });
  return [...joined.values()];
}

/** Adds a change of several records. Earlier changes that are about one of them too are joined with it. */
function withRows(own: Noted<HeldCall>[], added: Draft<HeldCall>): Draft<HeldCall>[] {
  const rows = rowsOf(added.item.doc);
  const isJoined = ({ item, note }: Noted<HeldCall>) =>
    item.url === added.item.url &&
    !!note.seen &&
    !note.isTried &&
    rowsOf(item.doc).some(({ id }) => rows.some((row) => row.id === id));
  const former = own.filter(isJoined);
  const doc = byId([...former.flatMap(({ item }) => rowsOf(item.doc)), ...rows]);
  // of each row, what the user saw before they changed it first
  const [first, ...later] = [...former, added].map(({ note }) => note?.seen ?? []);
  const seen = first.map((version) => ({
    ...(added.note?.seen?.at(-1) ?? version),
    list: byId([...later.flat().reverse(), version].flatMap(({ list }) => rowsOf(list))),
  }));
  const note = { ...added.note, ...(former.length && { seen }) };
  return [...own.filter((held) => !isJoined(held)), { item: { ...added.item, doc }, note }];
}

/** A change that replaces earlier ones, with what the user saw before these in its note: the earliest version is first. */
const inPlaceOf = (former: Noted<HeldCall>[], added: Draft<HeldCall>): Draft<HeldCall> => ({
  ...added,
  note: former.reduceRight((note, held) => ({ ...note, ...seenSince(held, note) }), added.note),
});

/** Id of the working time that a call corrects. A call that adds one has none. */
const timeOf = ({ doc }: HeldCall) => payloadOf(payloadOf(doc).data).login_id;

/**
 * Adds a correction of a working time. It takes the place of an earlier one, which may have been a slip. If another time
 * of that member and day was changed in between, both are sent: the server refuses times that overlap, so the order counts.
 */
function withTime(own: Noted<HeldCall>[], added: Draft<HeldCall>): Draft<HeldCall>[] {
  const dayOf = ({ url, doc }: HeldCall) => {
    const { of } = rowOf(url);
    return typeof of === 'function' && of(payloadOf(doc));
  };
  const isOfDay = ({ item }: Noted<HeldCall>) => dayOf(item) === dayOf(added.item);
  const former = own.filter(isOfDay).at(-1);
  const isReplaced = !!former?.note.seen && !former.note.isTried;
  if (!isReplaced || timeOf(former.item) !== timeOf(added.item)) return [...own, added];
  const { at, made } = former.note;
  const { item, note } = inPlaceOf([former], added);
  return [...own.filter((held) => held !== former), { item, note: { ...note, at, made } }];
}

/** A call that makes, changes or deletes a contact or a tree. */
interface PartCall {
  /** Name of the contact or tree. */
  name: string;
  kind: 'making' | 'change' | 'deletion';
}

function partOf({ url: path, doc }: HeldCall): PartCall | undefined {
  const { replaces, of } = rowOf(path);
  if (replaces !== 'joined') return undefined;
  const call = { path, body: payloadOf(doc) };
  const [made] = madeByPost(call);
  if (made) return { name: made, kind: 'making' };
  const name = namesIn(call).find((it) => kindOf(it) === of);
  return name ? { name, kind: deedOf(call) === 'deletes' ? 'deletion' : 'change' } : undefined;
}

/** Joins the bodies of several calls about one record. The last value counts, but a photo that was added stays. */
function joined(docs: unknown[]): Payload {
  const bodies = docs.map(payloadOf);
  const files = new Set(bodies.flatMap((body) => listIn<unknown>(body.files)));
  return Object.assign({}, ...bodies, files.size && { files: [...files] });
}

/** What the user has changed with a call. In a whole record, the other members are as they saw them. */
function newsIn({ item, note }: Draft<HeldCall>): Payload {
  const [body, shown] = [payloadOf(item.doc), note?.seen?.at(-1)];
  if (!shown) return body;
  return Object.fromEntries(
    Object.entries(body).filter(([name, it]) => !saysSame(it, shown[name])),
  );
}

/**
 * Adds a call about a contact or a tree. One that still waits to be made is made as it was changed last, or not at all
 * once it is deleted. A later change replaces an earlier one that the user saw when they made it, and the deletion replaces
 * all. If the server may have the earlier call, the later one follows it.
 */
function withPartChange(
  own: Noted<HeldCall>[],
  added: Draft<HeldCall>,
  { name, kind }: PartCall,
): Draft<HeldCall>[] {
  const isOfPart = ({ item }: Noted<HeldCall>) => partOf(item)?.name === name;
  const making = own.find((held) => isOfPart(held) && partOf(held.item)!.kind === 'making');
  const stays = (held: Noted<HeldCall>) =>
    !isOfPart(held) ||
    held === making ||
    !!held.note.isTried ||
    (kind === 'change' && !isKnownTo(added, held)) ||
    (!isRefused(held.note) && makesRoom(held, own.slice(own.indexOf(held) + 1)));
  const others = own.filter(stays);
  const former = own.filter((held) => !stays(held));

  if (kind === 'deletion') {
    const isUnknown = making && !making.note.isTried;
    return isUnknown
      ? others.filter((held) => held !== making)
      : [...others, inPlaceOf(former, added)];
  }
  const all = joined([...former, added].map(({ item }) => item.doc));
  const change = { ...inPlaceOf(former, added), item: { ...added.item, doc: all } };
  if (!making) return [...others, change];
  // the server's id, or the one that stands in for it, is none of the making's
  const { ti_id: _, ...doc } = joined([making.item.doc, newsIn(added)]);
  // the server ignores what is new in a making that it has carried out, so later photos go with the change
  if (making.note.isTried && doc.files) doc.files = payloadOf(making.item.doc).files;
  const made = revised(making, { ...making.item, doc });
  const uniqueOf = (body: unknown) => uniqueIn({ path: making.item.url, body: payloadOf(body) });
  if (!making.note.isTried && uniqueOf(doc) !== uniqueOf(making.item.doc)) {
    // another record may have let go of that value only since the making
    const last = { ...made, note: { ...made.note, at: undefined } };
    return [...others.filter((held) => held !== making), last];
  }
  const changed = others.map((held) => (held === making ? made : held));
  // at the place of the making, the mark of the primary contact would go to whoever has got it since
  const isPrimary = (call: HeldCall) => Number(payloadOf(call.doc).cc_primary) > 0;
  const later = others.slice(others.indexOf(making) + 1);
  const isLate = isPrimary(change.item) && later.some(({ item }) => isPrimary(item));
  return making.note.isTried || isLate ? [...changed, change] : changed;
}
