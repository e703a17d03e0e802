import type { Contact } from '../../../../server/clients/records';
import { deepEqual, isRecord } from '../../core/records';
import { NOT_ASSIGNED } from '../../signin/user.model';
import type { Payload } from '../offline-request';
import { listIn } from '../save-body';
import { SyncEndpoints } from '../sync-endpoints';
import type { Call } from '../temporary-ids';

// The server answers a creation that it knows with the first result, whatever it says now. What the user has changed
// since it was first sent must follow as changes.

const renamed = (body: Payload, names: Record<string, string>): Payload =>
  Object.fromEntries(Object.entries(names).map(([name, from]) => [name, body[from]]));

/** From the creation of a lead, or of the client whose first lead it is. */
export function leadChange(body: Payload, lead_id: number): Call {
  // a client's creation has one member for both referrers; null is a value
  const either = (name: string, other: string) => body[name in body ? name : other];
  const change: Payload = {
    lead_id,
    ...renamed(body, {
      lead_body: 'new_client_lead',
      lead_priority: 'new_lead_priority',
      lead_call: 'lead_call',
      lead_contact_id: 'lead_contact_id',
      tags: 'lead_tags',
      reffered: 'reffered',
      lead_reffered_by: 'reffered',
    }),
    lead_estimator: body.lead_estimator === null ? NOT_ASSIGNED : body.lead_estimator,
    lead_reffered_client: either('lead_reffered_client', 'reff_id'),
    lead_reffered_user: either('lead_reffered_user', 'reff_id'),
    lead_reffered_other: either('lead_reffered_other', 'other_comment'),
    tax: 'new_client_name' in body ? body.lead_tax : body.tax,
  };
  return { path: '/leads/update_lead', body: { ...change, ...itemsIn(body), ...placeIn(body) } };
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

/** A lead without an address of its own stands at the client's. */
function placeIn(body: Payload): Payload {
  const [place, prefix] = body.new_address
    ? [body, 'new_']
    : isRecord(body.client)
      ? [body.client, 'client_']
      : [body, 'new_client_'];
  const of = (name: string) => place[prefix + name];
  if (!of('address')) return {};
  return {
    full_address: body.full_address1 ?? body.full_address,
    lead_address: of('address'),
    lead_city: of('city'),
    lead_state: of('state'),
    lead_zip: of('zip'),
    lead_country: body.lead_country ?? of('country'),
    lead_add_info: of('main_intersection') ?? body.lead_add_info,
    latitude: of('lat'),
    longitude: of('lng') ?? of('lon'),
  };
}

export function clientChange(body: Payload, client_id: number): Call {
  const members = 'name type address city state zip country lat lng main_intersection'.split(' ');
  const names = Object.fromEntries(members.map((name) => [`client_${name}`, `new_client_${name}`]));
  const tax = { client_tax_name: 'name', client_tax_value: 'value', client_tax_rate: 'rate' };
  return {
    path: `/clients/update/${client_id}`,
    body: {
      client_id,
      ...renamed(body, { ...names, client_brand_id: 'client_brand_id', client_tags: 'tag_names' }),
      ...(isRecord(body.tax) && renamed(body.tax, tax)),
    },
  };
}

/** Makes the contacts that the server has those of the creation, row by row. */
export function contactChanges(body: Payload, cc_client_id: number, has: Contact[]): Call[] {
  const ids = has.map(({ cc_id }) => cc_id).sort((a, b) => a - b);
  const rows = listIn(body.client_name).map((cc_name, row): Call => {
    const of = (key: string) => listIn<unknown>(body[key])[row] ?? '';
    return {
      path: ids[row] ? `/contacts/update/${ids[row]}` : '/contacts/create',
      body: {
        cc_client_id,
        cc_name,
        cc_title: of('client_title'),
        cc_email: of('client_email'),
        cc_phone: of('client_phone'),
        cc_primary: Number(of('client_print')),
      },
    };
  });
  const gone = ids.slice(rows.length).map((id) => ({ path: `/contacts/delete/${id}`, body: {} }));
  return rows.length ? [...rows, ...gone] : [];
}

/** What a newer version of a queued creation says otherwise, as a change of its record; nothing when that is nothing. */
export function changeBetween(path: string, older: Payload, newer: Payload): Call | undefined {
  const { clients, lead } = SyncEndpoints;
  if (path !== lead.create && path !== clients.create) return undefined;
  const [before, after] = [older, newer].map((body) =>
    path === lead.create
      ? leadChange(body, Number(body.tmp_lead_id))
      : clientChange(body, Number(body.client_id)),
  );
  const changed = Object.entries(after.body).filter(
    ([key, it]) => !deepEqual(it, before.body[key]),
  );
  if (!changed.length) return undefined;
  return {
    path: after.path,
    body: { lead_id: after.body.lead_id, ...Object.fromEntries(changed) },
  };
}
