import { isRecord } from '../../core/records';
import { keyOf, membersOf } from '../calls';
import { isProjectSave, OfflineRequest, pathOf, Payload } from './offline-request';
import { listIn } from './save-body';
import { SyncEndpoints } from './sync-endpoints';
import type { Entry, Note, ServerIds } from './waiting-work';

// A record is named by its kind and its id, "lead_20001". A temporary id is the time at which the record was made, so a new
// client and their first lead may have the same id, but not the same name.

export const kindOf = (name: string) => name.split('_')[0];
export const idOf = (name: string) => name.split('_')[1];
/** Whether a name has a temporary id. A job's id is as long, but comes from the server. */
export const isTemporaryName = (name: string) =>
  /^(client|contact|lead|estimate|workorder|invoice|tree)_\d{12,}$/.test(name);

/** The name that the record has on the server, as far as that is known. */
export const serverName = (name: string, ids: ServerIds) =>
  `${kindOf(name)}_${ids[name] ?? idOf(name)}`;

export const TREE_SAVE = '/treeinventory/save';
export const TREE_DELETION = '/treeinventory/delete';
export const LINE_STATUS = '/estimatesservices/update_status';

export interface Call<Path extends string = string> {
  path: Path;
  body: Payload;
}

/** Body of a call. The bare list that a few calls send becomes the member `list`. */
export const payloadOf = (body: unknown): Payload =>
  Array.isArray(body) ? { list: body } : isRecord(body) ? body : {};

/** Replaces each id in a call, wherever that stands, by what `replace` makes of the record's name. */
function mapIds({ path, body }: Call, replace: (name: string) => number | undefined): Call {
  const newId = <T>(kind: string | undefined, id: T) =>
    (kind && /^[1-9]\d*$/.test(String(id)) && replace(`${kind}_${id}`)) || id;

  // "/clients/update/5" has the key "/clients/update/:client".
  const keyParts = keyOf(path)?.split('/') ?? [];
  const parts = path
    .split('/')
    .map((part, at) => (keyParts[at]?.startsWith(':') ? newId(keyParts[at].slice(1), part) : part));

  const members = membersOf({ path, body });
  const inValue = (value: unknown, member: string): unknown => {
    if (Array.isArray(value)) return value.map((inner) => inValue(inner, ''));
    if (!isRecord(value)) return newId(members[member], value);
    return Object.fromEntries(
      Object.entries(value).map(([key, inner]) => [key, inValue(inner, key)]),
    );
  };
  const mapped = inValue(body, '') as Payload;
  // A creation gets no `lead_id`: the server knows a repeat by `tmp_lead_id`.
  const isMaking = path === SyncEndpoints.lead.create || path === SyncEndpoints.clients.create;
  const lead = !body.lead_id && body.tmp_lead_id && replace(`lead_${body.tmp_lead_id}`);
  if (lead && !isMaking) mapped.lead_id = lead;
  return { path: parts.join('/'), body: mapped };
}

/** Names of all records that a call speaks of, such as "lead_20001". */
export function namesIn(call: Call): string[] {
  const names = new Set<string>();
  mapIds(call, (name) => void names.add(name));
  return [...names];
}

/**
 * The call with the server's ids. A client's creation keeps the client's temporary id, by which the server knows a
 * repeat.
 */
export function withServerIds(call: Call, ids: ServerIds): Call {
  const created = call.path === SyncEndpoints.clients.create && `client_${call.body.client_id}`;
  return mapIds(call, (name) => (name === created ? undefined : ids[name]));
}

/** What the user had seen of the record that a waiting call changes, with the server's ids. */
export const seenWithServerIds = (
  { path, note }: Pick<Entry, 'path'> & { note: Pick<Note, 'seen'> },
  ids: ServerIds,
): Payload[] => (note.seen ?? []).map((body) => withServerIds({ path, body }, ids).body);

/** Names of the contacts in a client's creation, row by row. */
export const contactNames = ({ contacts }: Payload): string[] =>
  listIn(contacts).map(({ _id }) => `contact_${_id}`);

/** Names of the records that this request makes. They have temporary ids until the answer brings the server's. */
export function namesMadeBy({
  url,
  obj = {},
  nextToSync,
}: Pick<OfflineRequest, 'url' | 'obj' | 'nextToSync'>): string[] {
  const { clients, contacts, lead, estimates, invoices } = SyncEndpoints;
  const path = pathOf(url);
  // A new client's first lead, and an estimate that was saved without `tmpEstId`, may stand only among the storage keys
  // that the request clears, such as "lead_1709629200000".
  const namesInHolds = (...kinds: string[]) =>
    (nextToSync?.clearOptions?.holds ?? []).filter((key) => kinds.includes(kindOf(key)));

  let names: string[] = [];
  if (path === clients.create)
    names = [
      ...[`client_${obj.client_id}`, `lead_${obj.tmp_lead_id}`, ...namesInHolds('lead')],
      ...contactNames(obj),
    ];
  if (path === contacts.create) names = [`contact_${obj.tmp_contact_id}`];
  if (path === lead.create) names = [`lead_${obj.tmp_lead_id}`];
  if (path === TREE_SAVE) names = [`tree_${obj.tmp_ti_id}`];
  if (isProjectSave(path)) {
    const kinds = ['estimate'];
    if (path !== estimates.save) kinds.push('workorder');
    if (path === invoices.save) kinds.push('invoice');
    names = [...kinds.map((kind) => `${kind}_${obj.tmpEstId}`), ...namesInHolds(...kinds)];
    // The save of a project makes its lead, if that has no creation of its own.
    if (!obj.lead_id) names.push(`lead_${obj.tmp_lead_id}`);
  }
  return [...new Set(names.filter(isTemporaryName))];
}

/** Names of the records that this entry makes, as in `namesMadeBy`. */
export function madeBy({ list, item, path, body }: Entry): string[] {
  if (list === 'requests') return namesMadeBy(item);
  return list === 'post_requests' ? madeByPost({ path, body }) : [];
}

/** Names of the contact or the tree that a held post makes. */
export function madeByPost({ path, body }: Call): string[] {
  const isMaking = path === SyncEndpoints.contacts.create || path === TREE_SAVE;
  return isMaking ? namesMadeBy({ url: `/app${path}`, obj: body }) : [];
}
