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
import type { Payload } from '../queue/offline-request';
import { listIn } from '../queue/save-body';
import { SyncEndpoints } from '../queue/sync-endpoints';
import type { Call } from '../queue/temporary-ids';
import { MARK } from './outcome';

// The server answers a creation that it knows with the first result, whatever it says now. What the user has changed
// since it was first sent must follow as changes.

/** Turns the creation of a lead, or of a client with the first lead, into an update of that lead. */
function leadChange(
  body: Payload,
  lead_id: number,
  call: 'create' | 'withClient',
): Call<ComparedPath> {
  const said = leadIn(body, call);
  const estimatorId = said.estimatorId === null ? NOT_ASSIGNED : said.estimatorId;
  const refferedBy = String(said.refferedBy || 0);
  // a lead without an address of its own stands at the client's
  const home = isRecord(body.client)
    ? valuesIn(body.client, clientFields, 'update')
    : valuesIn(body, clientFields, 'create');
  const place = said.address ? said : home;
  const additionalInfo = place.additionalInfo ?? said.additionalInfo;
  const fullAddress = said.fullAddress ?? body.full_address;
  return {
    path: SyncEndpoints.lead.update,
    body: {
      lead_id,
      ...bodyOf({ ...said, estimatorId }, leadFields, 'update'),
      ...bodyOf({ ...said, refferedBy }, referralFields, 'update'),
      lead_reffered_by: refferedBy,
      ...itemsIn(body),
      ...(!!place.address &&
        bodyOf({ ...place, additionalInfo, fullAddress }, placeFields, 'update')),
    },
  };
}

/** A client's creation has a list for each kind of item. That of a lead has one for all, and their records. */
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

/** `seen`: what the server may have in the place of the body's members without a colleague's doing. */
export interface LaterChange extends Call<ComparedPath> {
  seen?: Payload[];
}

/**
 * What the user may have changed in a creation, as changes of the records that it has `made`. `sent`: the versions that may
 * have reached the server before this `body`. `has`: the contacts of a new client.
 */
export function laterChanges(
  { path, body }: Call,
  sent: Payload[],
  made: Payload,
  has: Contact[],
): LaterChange[] {
  const since = (change: (version: Payload) => Call<ComparedPath>) => ({
    ...change(body),
    // when nobody knows what the server has got, all that it has counts as a colleague's
    seen: (sent.length ? sent : [{}]).map((version) => change(version).body),
  });
  const isClient = path === SyncEndpoints.clients.create;
  const call = isClient ? 'withClient' : 'create';
  const lead = since((version) => leadChange(version, Number(made.lead_id), call));
  if (!isClient) return [lead];
  const id = Number(made.client_id);
  const client = since((version) => clientChange(version, id));
  return [lead, client, ...contactChanges(body, carriedOut([...sent, body], has), id, has)];
}

/** The ids of a new client's contacts, in the order of the rows of the creation that has made them. */
export const contactIds = (has: Contact[]) => has.map(({ cc_id }) => cc_id).sort((a, b) => a - b);

/** Finds the version of a client's creation that the server has carried out: the one with the contacts that it has. */
export function carriedOut(sent: Payload[], has: Contact[]): Payload {
  const ids = contactIds(has);
  const names = ids.map((id) => has.find(({ cc_id }) => cc_id === id)!.cc_name);
  const fits = ({ client_name }: Payload) =>
    listIn<unknown>(client_name).filter((name, row) => name === names[row]).length;
  const most = Math.max(...sent.map(fits));
  return sent.find((body) => fits(body) === most)!;
}

/**
 * Whom a colleague has added or deleted since `made` stays so. The deletions come last, as a client always keeps one
 * contact.
 */
function contactChanges(
  body: Payload,
  made: Payload,
  cc_client_id: number,
  has: Contact[],
): LaterChange[] {
  const [before, after] = [made, body].map((version) => contactRows(version, cc_client_id));
  const ids = contactIds(has);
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
        const own = { tmp_contact_id: id, [MARK]: `make contact ${id}` };
        return { path: SyncEndpoints.contacts.create, body: { ...contact, ...own } };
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
    const of = (key: string) => listIn<unknown>(body[key])[row] ?? '';
    const contact: Payload = {
      cc_client_id,
      cc_name,
      cc_title: of('client_title'),
      cc_email: of('client_email'),
      cc_phone: String(of('client_phone')).replace('+', ''),
      cc_primary: Number(of('client_print')),
    };
    return { id: listIn(body.contacts)[row]?._id ?? row, contact };
  });

/** Converts a queued creation to a change of its record. Returns undefined for other requests. */
export function asChange(path: string, body: Payload): Call<ComparedPath> | undefined {
  const { clients, lead } = SyncEndpoints;
  if (path === lead.create) return leadChange(body, Number(body.tmp_lead_id), 'create');
  return path === clients.create ? clientChange(body, Number(body.client_id)) : undefined;
}

/** Compares two versions of a queued creation. Returns the difference as a change of the record, if there is any. */
export function changeBetween(
  path: string,
  older: Payload,
  newer: Payload,
): Call<ComparedPath> | undefined {
  const [before, after] = [older, newer].map((body) => asChange(path, body));
  if (!before || !after) return undefined;
  const changed = Object.entries(after.body).filter(
    ([key, it]) => !deepEqual(it, before.body[key]),
  );
  if (!changed.length) return undefined;
  const { lead_id, client_id } = after.body;
  return { path: after.path, body: { lead_id, client_id, ...Object.fromEntries(changed) } };
}
