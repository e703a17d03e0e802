import type { LeadFormRecord } from '../leads/lead-form.model';
import {
  getClientFromFullLeadPayload,
  LeadCompany,
  newLeadBody,
  placeOf,
  withPosition,
} from '../leads/lead-payload';
import type { AddressInfo } from '../maps/address.model';
import { saysSame } from '../offline/merge/three-way';
import type { Payload } from '../offline/queue/offline-request';
import { taxModel } from '../company/configuration';
import type { ClientModel } from '../company/models/client.model';
import { clearUndefined, hasValue } from '../company/models/raw';
import { bodyOf, clientFields, taxFields, valuesIn } from '../company/models/saved-fields';
import type { TagModel } from '../company/models/tag.model';
import { ClientContacts, contactColumns } from './contacts/client-contacts';

/** A client as the client form edits it. A new one has no `_id`. */
export interface ClientFormRecord extends Partial<ClientModel> {
  addressInfo?: Partial<AddressInfo>;
  tags?: TagModel[];
}

/** The body of "/clients/create", which makes the client's first lead too. The client's id is the lead's temporary one as well. */
export function clientCreationPayload(
  client: ClientFormRecord,
  lead: LeadFormRecord,
  company: LeadCompany,
  id: number,
): Payload {
  // each try gives the contacts the same ids, or a repeat would pass for a changed creation
  const contacts = (client.contacts ?? []).map((one, row) => ({ ...one, _id: id + row }));
  return {
    id,
    client_id: id,
    tmp_lead_id: lead.tmp_lead_id ?? id,
    ...contactColumns(contacts),
    ...ownMembers({ addressInfo: {}, tags: [], ...client }, company),
    ...newLeadBody({ ...lead, files: lead.files ?? [] }, company, 'withClient', placeOf(lead)),
    est_bundles: (lead.bundlesId ?? []).join('|'),
    est_products: (lead.productsId ?? []).join('|'),
    est_services: (lead.servicesId ?? []).join('|'),
    ...bodyOf({ ...lead.tax }, taxFields, 'withClient'),
  };
}

/** What a client's creation says of the client alone. What the record doesn't tell is left out. */
function ownMembers(client: ClientFormRecord, company: Pick<LeadCompany, 'office'>): Payload {
  const home = client.addressInfo && withPosition(client.addressInfo, company);
  return {
    ...bodyOf({ ...ownFields(client), ...home }, clientFields, 'create'),
    ...clearUndefined({ tax: client.tax }),
    ...(home && { full_address: home.fullAddress }),
  };
}

/**
 * What the user has changed of a client or a contact since they have `seen` them. The rest may have been changed elsewhere
 * meanwhile, such as in another tab.
 */
export function changedSince<T extends object>(record: T, seen: T): Partial<T> {
  const before = new Map<string, unknown>(Object.entries(seen));
  return Object.fromEntries(
    Object.entries(record).filter(([name, value]) => !saysSame(value, before.get(name))),
  ) as Partial<T>;
}

/** A waiting creation after the client form has been saved again. The first lead stays as it is. */
export function editedCreation(
  body: Payload,
  client: ClientFormRecord,
  company: Pick<LeadCompany, 'office'>,
): Payload {
  return {
    ...body,
    ...ownMembers(client, company),
    ...(client.contacts && contactColumns(client.contacts)),
  };
}

/** A waiting creation after a change of the client's contacts. */
export function creationWithContacts(
  body: Payload,
  changed: (client: ClientModel) => ClientContacts,
): Payload {
  const { contacts = [] } = changed(getClientFromFullLeadPayload(body));
  return { ...body, ...contactColumns(contacts) };
}

/** The body of "/clients/update/…". The contacts have calls of their own. */
export function clientUpdatePayload(client: ClientFormRecord): Payload {
  return {
    ...bodyOf({ ...ownFields(client), ...client.addressInfo }, clientFields, 'update'),
    ...bodyOf({ ...client.tax }, taxFields, 'update'),
    client_id: client._id,
  };
}

/** A client after such an update: what it doesn't say stays. */
export function updatedClient<T extends ClientModel>(before: T, update: Payload): T {
  const { name, value, rate } = valuesIn(update, taxFields, 'update');
  return {
    ...before,
    ...clearUndefined(valuesIn(update, clientFields, 'update')),
    ...(hasValue(value) && { tax: taxModel(String(name ?? ''), value, rate) }),
  };
}

/** The values of the form for `clientFields`, apart from the address. */
const ownFields = ({
  name,
  type,
  brandId,
  tags,
}: ClientFormRecord): Record<Exclude<keyof typeof clientFields, keyof AddressInfo>, unknown> => ({
  name,
  type,
  brandId,
  tagNames: tags?.map((tag) => tag.name),
});
