import type { Contact } from '../../../../server/clients/records';
import { deepEqual, isRecord } from '../../core/records';
import {
  bodyOf,
  clientFields,
  leadFields,
  leadIn,
  placeFields,
  referralFields,
  taxFields,
  valuesIn,
} from '../../company/models/saved-fields';
import { NOT_ASSIGNED } from '../../signin/user.model';
import type { ComparedPath } from '../calls';
import { saysSame } from '../merge/three-way';
import { isProjectSave, type Payload } from '../queue/offline-request';
import { listIn } from '../queue/save-body';
import { SyncEndpoints } from '../queue/sync-endpoints';
import type { Call } from '../queue/temporary-ids';
import { MARK } from './outcome';

// Olivia adds the client Smith, and the answer to this creation is lost. Then she corrects the name to Smyth. When the
// creation is sent again, the server knows it, and answers with the client that it has made: Smith. So "Smyth" has to
// follow as a change.

/** Turns the creation of a lead, or of a client with the first lead, into an update of that lead. */
function leadChange(
  body: Payload,
  lead_id: number,
  call: 'create' | 'withClient',
): Call<ComparedPath> {
  const lead = leadIn(body, call);
  const estimatorId = lead.estimatorId === null ? NOT_ASSIGNED : lead.estimatorId;
  const refferedBy = String(lead.refferedBy || 0);
  const client = isRecord(body.client)
    ? valuesIn(body.client, clientFields, 'update')
    : valuesIn(body, clientFields, 'create');
  const place = lead.address ? lead : client;
  const additionalInfo = place.additionalInfo ?? lead.additionalInfo;
  const fullAddress = lead.fullAddress ?? body.full_address;
  return {
    path: SyncEndpoints.lead.update,
    body: {
      lead_id,
      ...bodyOf({ ...lead, estimatorId }, leadFields, 'update'),
      ...bodyOf({ ...lead, refferedBy }, referralFields, 'update'),
      lead_reffered_by: refferedBy,
      ...itemsIn(body),
      ...(!!place.address &&
        bodyOf({ ...place, additionalInfo, fullAddress }, placeFields, 'update')),
    },
  };
}

/**
 * The items of a creation by their kinds. In a client's creation each kind has a list of ids. In a lead's creation one
 * list has all ids, and the records tell which are products or bundles.
 */
function itemsIn(body: Payload): Payload {
  if (!('est_services' in body)) return {};
  const ids = (list: unknown) =>
    String(list ?? '')
      .split('|')
      .filter(Boolean);
  const [products, bundles] = ['products', 'bundles'].map((kind) =>
    `est_${kind}` in body
      ? ids(body[`est_${kind}`])
      : listIn(body[kind]).map(({ serviceId, _id }) => String(serviceId || _id)),
  );
  const others = [...products, ...bundles];
  const services = ids(body.est_services).filter((id) => !others.includes(id));
  return {
    est_services: services.join(','),
    est_products: products.join(','),
    est_bundles: bundles.join(','),
  };
}

export function clientChange(body: Payload, client_id: number): Call<ComparedPath> {
  return {
    path: `/clients/update/${client_id}`,
    body: {
      client_id,
      ...bodyOf(valuesIn(body, clientFields, 'create'), clientFields, 'update'),
      ...(isRecord(body.tax) && bodyOf(body.tax, taxFields, 'update')),
    },
  };
}

/**
 * `seen`: the same members as the earlier versions of the creation had them. If the server has one of these values, no
 * colleague has changed it.
 */
export interface LaterChange extends Call<ComparedPath> {
  seen?: Payload[];
}

/**
 * What the user may have changed in a creation, as changes of the records that it has `made`. `sent`: the versions that may
 * have reached the server before this `body`. `contacts`: those that the server has of a new client.
 */
export function laterChanges(
  { path, body }: Call,
  sent: Payload[],
  made: Payload,
  contacts: Contact[],
): LaterChange[] {
  const since = (change: (version: Payload) => Call<ComparedPath>) => ({
    ...change(body),
    // Without a known version, all that the server has counts as a colleague's.
    seen: (sent.length ? sent : [{}]).map((version) => change(version).body),
  });
  const isClient = path === SyncEndpoints.clients.create;
  const call = isClient ? 'withClient' : 'create';
  const lead = since((version) => leadChange(version, Number(made.lead_id), call));
  if (!isClient) return [lead];
  const id = Number(made.client_id);
  const client = since((version) => clientChange(version, id));
  const done = carriedOut([...sent, body], contacts);
  return [lead, client, ...contactChanges(body, done, id, contacts)];
}

/** The ids of a new client's contacts, in the order of the rows of the creation that has made them. */
export const contactIds = (contacts: Contact[]) =>
  contacts.map(({ cc_id }) => cc_id).sort((a, b) => a - b);

/** Finds the version of a client's creation that the server has carried out: the one with the contacts that it has. */
export function carriedOut(sent: Payload[], contacts: Contact[]): Payload {
  const ids = contactIds(contacts);
  const names = ids.map((id) => contacts.find(({ cc_id }) => cc_id === id)!.cc_name);
  const countFitting = ({ client_name }: Payload) =>
    listIn<unknown>(client_name).filter((name, row) => name === names[row]).length;
  const most = Math.max(...sent.map(countFitting));
  return sent.find((body) => countFitting(body) === most)!;
}

/**
 * What the user has changed in the contacts since the version of the creation that was carried out (`done`). Contacts whom a
 * colleague has added or deleted since then stay as they are. Deletions come last, as a client always keeps one contact.
 */
function contactChanges(
  body: Payload,
  done: Payload,
  cc_client_id: number,
  contacts: Contact[],
): LaterChange[] {
  const before = contactRows(done, cc_client_id);
  const after = contactRows(body, cc_client_id);
  const ids = contactIds(contacts);
  const known = before.slice(0, ids.length).map((row, place) => ({ ...row, cc_id: ids[place] }));
  const isIn = (rows: ContactRow[], { id }: ContactRow) => rows.some((row) => row.id === id);
  return [
    ...known.flatMap(({ id, contact, cc_id }): LaterChange[] => {
      const now = after.find((row) => row.id === id);
      return now ? [{ path: `/contacts/update/${cc_id}`, body: now.contact, seen: [contact] }] : [];
    }),
    ...after
      .filter((row) => !isIn(before, row))
      .map(({ id, contact }) => {
        const made = { tmp_contact_id: id, [MARK]: `make contact ${id}` };
        return { path: SyncEndpoints.contacts.create, body: { ...contact, ...made } };
      }),
    ...known
      .filter((row) => !isIn(after, row))
      .map(({ contact: { cc_name }, cc_id }): LaterChange => ({
        path: `/contacts/delete/${cc_id}`,
        body: { cc_client_id, cc_name },
      })),
  ];
}

type ContactRow = ReturnType<typeof contactRows>[number];

const contactRows = (body: Payload, cc_client_id: number) =>
  listIn(body.client_name).map((cc_name, row) => {
    const valueOf = (key: string) => listIn<unknown>(body[key])[row] ?? '';
    const contact: Payload = {
      cc_client_id,
      cc_name,
      cc_title: valueOf('client_title'),
      cc_email: valueOf('client_email'),
      cc_phone: String(valueOf('client_phone')).replace('+', ''),
      cc_primary: Number(valueOf('client_print')),
    };
    return { id: listIn(body.contacts)[row]?._id ?? row, contact };
  });

/** Converts a queued creation to a change of its record. Returns undefined for other requests. */
export function asChange(path: string, body: Payload): Call<ComparedPath> | undefined {
  const { clients, lead } = SyncEndpoints;
  if (path === lead.create) return leadChange(body, Number(body.tmp_lead_id), 'create');
  return path === clients.create ? clientChange(body, Number(body.client_id)) : undefined;
}

/**
 * The latest version of a new client's first lead, as a waiting change of the lead has to know it. Olivia moves the lead to
 * another address, and then corrects the client's in the queued creation (`body`). The server will make the lead at the
 * corrected address, which would pass for a colleague's. Undefined for a change that leaves the lead where the user saw
 * it: the lead follows the client then.
 */
export function firstLeadSeen(
  body: Payload,
  change: Payload,
  seen: Payload[],
): Payload | undefined {
  const isMoved = ['lead_address', 'lead_city', 'lead_state', 'lead_zip', 'lead_country'].some(
    (name) => name in change && !saysSame(change[name], seen[0][name]),
  );
  if (!isMoved) return undefined;
  const lead = leadChange(body, Number(body.tmp_lead_id), 'withClient').body;
  const place = bodyOf(valuesIn(lead, placeFields, 'update'), placeFields, 'update');
  return { ...seen.at(-1), ...place };
}

/** Whether the save of a project would give its lead another contact or other tags than this change of the lead. */
export const hasOtherLead = ({ path, body }: Call, change: Payload): boolean =>
  isProjectSave(path) &&
  [leadFields.projectContactId, leadFields.tags].some(
    ([inSave, inChange]) => inChange in change && !saysSame(body[inSave], change[inChange]),
  );

/** Compares two versions of a queued creation. Returns the difference as a change of the record, if there is any. */
export function changeBetween(
  path: string,
  older: Payload,
  newer: Payload,
): Call<ComparedPath> | undefined {
  const before = asChange(path, older);
  const after = asChange(path, newer);
  if (!before || !after) return undefined;
  const changed = Object.entries(after.body).filter(
    ([key, value]) => !deepEqual(value, before.body[key]),
  );
  if (!changed.length) return undefined;
  const { lead_id, client_id } = after.body;
  return { path: after.path, body: { lead_id, client_id, ...Object.fromEntries(changed) } };
}
