import { isRecord } from '../core/records';
import { isProjectSave, OfflineRequest, pathOf, Payload } from './offline-request';
import { listIn } from './save-body';
import { SyncEndpoints } from './sync-endpoints';
import type { Entry, Note, ServerIds } from './waiting-work';

// A record is named by its kind and its id, "lead_20001". A temporary id is the time of the record's making, so a
// client and their first lead may have the same: only the names differ.

export const kindOf = (name: string) => name.split('_')[0];
export const idOf = (name: string) => name.split('_')[1];
/** Whether a name has a temporary id. A job's id is as long as one, but it is the server's own. */
export const isTemporaryName = (name: string) =>
  /^(client|contact|lead|estimate|workorder|invoice|tree)_\d{12,}$/.test(name);

/** The name that the record has on the server, as far as that is known. */
export const serverName = (name: string, ids: ServerIds) =>
  `${kindOf(name)}_${ids[name] ?? idOf(name)}`;

const MEMBER_KINDS: Record<string, string | undefined> = {
  client_id: 'client',
  cc_client_id: 'client',
  new_client_id: 'client',
  lead_reffered_client: 'client',
  reff_id: 'client',
  lead_contact_id: 'contact',
  cc_id: 'contact',
  lead_id: 'lead',
  Lead_id: 'lead',
  estimate_id: 'estimate',
  estimate: 'estimate',
  workorder_id: 'workorder',
  wo_id: 'workorder',
  invoice_id: 'invoice',
  estimates_services_id: 'line',
  task_id: 'task',
  team_id: 'team',
  ti_id: 'tree',
};

export const TREE_SAVE = '/treeinventory/save';
export const TREE_DELETION = '/treeinventory/delete';
export const LINE_STATUS = '/estimatesservices/update_status';

/** Kinds of record that members name in one call only, by the call's path. */
const OWN_MEMBERS: Record<string, Record<string, string | undefined> | undefined> = {
  [SyncEndpoints.schedule.copyTeam]: { crew_id: 'team' },
  '/jobs/change_pw_work_classification': { event_id: 'job' },
  [LINE_STATUS]: { job_id: 'job' },
  '/schedule/event/update': { id: 'event' },
  '/schedule/event/delete': { id: 'event' },
};

const KIND_WORD = /^(client|contact|lead|estimate|workorder|invoice|task|job|team)s?$/;

export interface Call {
  path: string;
  body: Payload;
}

/** Body of a call. The bare list that a few calls send becomes the member `list`. */
export const payloadOf = (body: unknown): Payload =>
  Array.isArray(body) ? { list: body } : isRecord(body) ? body : {};

/** Replaces each id in a call, wherever that stands, by what `replace` makes of the record's name. */
function mapIds({ path, body }: Call, replace: (name: string) => number | undefined): Call {
  const ask = <T>(kind: string | undefined, id: T) =>
    (kind && /^[1-9]\d*$/.test(String(id)) && replace(`${kind}_${id}`)) || id;

  // in a path an id is of the kind that was spoken of last
  const words = path.split('/');
  let kinds: string[] = [];
  const parts = words.map((word) => {
    const kind = KIND_WORD.exec(word)?.[1];
    if (kind || word === 'copyDraft') kinds = kind ? [kind] : ['client', 'lead'];
    return /^\d+$/.test(word) ? ask(kinds.shift(), word) : word;
  });

  const kindIn = (member: string) => OWN_MEMBERS[path]?.[member] ?? MEMBER_KINDS[member];
  const inValue = (value: unknown, member: string): unknown => {
    if (Array.isArray(value)) return value.map((inner) => inValue(inner, ''));
    if (!isRecord(value)) return ask(kindIn(member), value);
    return Object.fromEntries(Object.entries(value).map(([key, it]) => [key, inValue(it, key)]));
  };
  const mapped = inValue(body, '') as Payload;
  const subject = words[2] === 'addresses' ? 'address' : KIND_WORD.exec(words[1])?.[1];
  if (body.id) mapped.id = ask(subject, body.id);
  // of the records that a template may be about, only an estimate can have a temporary id
  if (/^\/templates\/get/.test(path) && body.id) mapped.id = ask('estimate', body.id);
  if (path === '/templates/sendEmail') Object.assign(mapped, mailWith(mapped, ask));
  // the server knows a repeat by `tmp_lead_id`, so that stays
  const isMaking = path === SyncEndpoints.lead.create || path === SyncEndpoints.clients.create;
  const lead = !body.lead_id && body.tmp_lead_id && replace(`lead_${body.tmp_lead_id}`);
  if (lead && !isMaking) mapped.lead_id = lead;
  return { path: parts.join('/'), body: mapped };
}

/**
 * Replaces the ids in an e-mail, which says in `app_data.mail` what it is about. Its entity is the client or, whatever
 * else `entityType` says, the estimate. `id` is the invoice's, or else that of the entity.
 */
function mailWith(
  { id, app_data }: Payload,
  ask: <T>(kind: string | undefined, id: T) => unknown,
): Payload {
  if (!isRecord(app_data) || !isRecord(app_data.mail)) return {};
  const { mail } = app_data;
  const entity = mail.entityType === 'client' ? 'client' : 'estimate';
  const kindIn = (member: string) =>
    member === 'entityId' ? entity : /^(client|lead|invoice|workorder|task)Id$/.exec(member)?.[1];
  const named = Object.entries(mail).map(([member, it]) => [member, ask(kindIn(member), it)]);
  const own = { id: ask(mail.invoiceId ? 'invoice' : entity, id) };
  return { ...own, app_data: { ...app_data, ...own, mail: Object.fromEntries(named) } };
}

/** Names of all records that a call speaks of, such as "lead_20001". */
export function namesIn(call: Call): string[] {
  const names = new Set<string>();
  mapIds(call, (name) => void names.add(name));
  return [...names];
}

/** The call with the server's ids. A client's creation keeps its own temporary id: a repeat is known by it. */
export function withServerIds(call: Call, ids: ServerIds): Call {
  const own = call.path === SyncEndpoints.clients.create && `client_${call.body.client_id}`;
  return mapIds(call, (name) => (name === own ? undefined : ids[name]));
}

/** What the user had seen of the record that a waiting call changes, with the server's ids. */
export const seenWithServerIds = (
  { path, note }: Pick<Entry, 'path'> & { note: Pick<Note, 'seen'> },
  ids: ServerIds,
): Payload[] => (note.seen ?? []).map((body) => withServerIds({ path, body }, ids).body);

/** Names of the contacts in a client's creation, row by row. */
export const contactNames = ({ contacts }: Payload): string[] =>
  listIn(contacts).map(({ _id }) => `contact_${_id}`);

/** The records with temporary ids that get the server's from the answer to this request. */
export function namesMadeBy({
  url,
  obj = {},
  nextToSync,
}: Pick<OfflineRequest, 'url' | 'obj' | 'nextToSync'>): string[] {
  const { clients, contacts, lead, estimates, invoices } = SyncEndpoints;
  const path = pathOf(url);
  // only the holds may know a new client's first lead, and an estimate that was saved without `tmpEstId`
  const held = (...kinds: string[]) =>
    (nextToSync?.clearOptions?.holds ?? []).filter((key) => kinds.includes(kindOf(key)));

  let names: string[] = [];
  if (path === clients.create)
    names = [
      ...[`client_${obj.client_id}`, `lead_${obj.tmp_lead_id}`, ...held('lead')],
      ...contactNames(obj),
    ];
  if (path === contacts.create) names = [`contact_${obj.tmp_contact_id}`];
  if (path === lead.create) names = [`lead_${obj.tmp_lead_id}`];
  if (path === TREE_SAVE) names = [`tree_${obj.tmp_ti_id}`];
  if (isProjectSave(path)) {
    const kinds = ['estimate'];
    if (path !== estimates.save) kinds.push('workorder');
    if (path === invoices.save) kinds.push('invoice');
    names = [...kinds.map((kind) => `${kind}_${obj.tmpEstId}`), ...held(...kinds)];
    // a lead that nobody has queued is made by its first save
    if (!obj.lead_id) names.push(`lead_${obj.tmp_lead_id}`);
  }
  return [...new Set(names.filter(isTemporaryName))];
}

/** The records with temporary ids that get the server's from the answer to this entry. */
export function madeBy({ list, item, path, body }: Entry): string[] {
  if (list === 'requests') return namesMadeBy(item);
  return list === 'post_requests' ? madeByPost({ path, body }) : [];
}

/** Names of the contact or the tree that a held post makes. */
export function madeByPost({ path, body }: Call): string[] {
  const isMaking = path === SyncEndpoints.contacts.create || path === TREE_SAVE;
  return isMaking ? namesMadeBy({ url: `/app${path}`, obj: body }) : [];
}
