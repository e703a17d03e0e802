import { isRecord } from '../core/records';
import { coversChange, Payload } from './offline-request';
import { SyncEndpoints } from './sync-endpoints';
import { payloadOf } from './temporary-ids';
import { Draft, HeldCall, Noted, revised, seenSince } from './waiting-work';

const { clients, contacts, lead } = SyncEndpoints;

/** Paths whose later call says all that an earlier one has said, when it has the same members. */
const isWhole = (path: string) =>
  path === lead.update ||
  /^\/schedule\/(team\/update|save_team_note|change_team_man_hours)$/.test(path) ||
  [clients.update, '/jobs/save_expenses'].some((whole) => path.startsWith(`${whole}/`));

/** Whether a later call may take the place of this one, or be joined with it, as long as it hasn't left the device. */
export const isReplaceable = (call: HeldCall) =>
  !!contactOf(call) || Array.isArray(call.doc) || isWhole(call.url);

/** The held posts with a new one at their end. What it makes needless goes. */
export function withHeldPost(own: Noted<HeldCall>[], added: Draft<HeldCall>): Draft<HeldCall>[] {
  const { url, doc } = added.item;
  if (contactOf(added.item)) return withContactChange(own, added);
  if (Array.isArray(doc)) return withRows(own, added);
  // One that has left the device stays: it may still arrive, and must not undo the later one then. So does one that counts
  // whatever the server has by then, or the later one would take that for a colleague's.
  const isNeedless = ({ item, note }: Noted<HeldCall>) =>
    item.url === url &&
    !note.isTried &&
    (!!note.seen || !added.note?.seen) &&
    isWhole(url) &&
    coversChange(item.doc, doc);
  return [...own.filter((held) => !isNeedless(held)), inPlaceOf(own.filter(isNeedless), added)];
}

type Row = Payload & { id?: unknown };

const rowsOf = (list: unknown): Row[] => (Array.isArray(list) ? list.filter(isRecord) : []);

/** Rows with the same id as one, which says what they all have said. */
function byId(rows: Row[]): Row[] {
  const joined = new Map<unknown, Row>();
  for (const row of rows) joined.set(row.id, { ...joined.get(row.id), ...row });
  return [...joined.values()];
}

/** A change of several records that is also about one of an earlier change says that one too: both are one change. */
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
    list: byId([...later.flat().reverse(), version].flatMap(({ list }) => rowsOf(list))),
  }));
  const note = { ...added.note, ...(former.length && { seen }) };
  return [...own.filter((held) => !isJoined(held)), { item: { ...added.item, doc }, note }];
}

/** The change remembers what the user saw before those that it makes needless. */
const inPlaceOf = (former: Noted<HeldCall>[], added: Draft<HeldCall>): Draft<HeldCall> => ({
  ...added,
  note: former.reduce((note, held) => ({ ...note, ...seenSince(held, note) }), added.note),
});

/** The id of the contact that a call makes, changes or deletes. */
function contactOf(call: HeldCall): string | undefined {
  if (call.url === contacts.create) return String(payloadOf(call.doc).tmp_contact_id ?? '');
  return /^\/contacts\/(?:update|delete)\/(\d+)$/.exec(call.url)?.[1];
}

/**
 * A contact that waits to be made is made as it was changed last, or not at all once it is deleted. A change gives way
 * to a later one, and to the deletion. If the server may have the earlier call, the later one follows it.
 */
function withContactChange(own: Noted<HeldCall>[], added: Draft<HeldCall>): Draft<HeldCall>[] {
  const id = contactOf(added.item);
  const isOfContact = ({ item }: Noted<HeldCall>) => contactOf(item) === id;
  const making = own.find((held) => isOfContact(held) && held.item.url === contacts.create);
  const stays = (held: Noted<HeldCall>) =>
    !isOfContact(held) || held === making || !!held.note.isTried;
  const others = own.filter(stays);

  if (added.item.url.startsWith('/contacts/delete/')) {
    const isUnknown = making && !making.note.isTried;
    return isUnknown ? others.filter((held) => held !== making) : [...others, added];
  }
  if (!making) {
    const former = own.filter((held) => !stays(held));
    const docs = former.map(({ item }) => payloadOf(item.doc));
    const doc = Object.assign({}, ...docs, payloadOf(added.item.doc));
    return [...others, { ...inPlaceOf(former, added), item: { ...added.item, doc } }];
  }
  const doc = { ...payloadOf(making.item.doc), ...payloadOf(added.item.doc) };
  const changed = others.map((held) =>
    held === making ? revised(making, { ...making.item, doc }) : held,
  );
  // at the place of the making, the mark of the primary contact would go to whoever has got it since
  const isPrimary = (call: HeldCall) => Number(payloadOf(call.doc).cc_primary) > 0;
  const later = others.slice(others.indexOf(making) + 1);
  const isLate = isPrimary(added.item) && later.some(({ item }) => isPrimary(item));
  return making.note.isTried || isLate ? [...changed, added] : changed;
}
