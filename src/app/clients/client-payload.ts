import type { LeadFormRecord } from '../leads/lead-form.model';
import {
  getClientFromFullLeadPayload,
  LeadCompany,
  placeOf,
  referralOf,
  uploadedFile,
} from '../leads/lead-payload';
import type { AddressInfo } from '../maps/address.model';
import type { Payload } from '../offline/offline-request';
import { taxModel } from '../signin/configuration';
import type { ClientModel } from '../signin/models/client.model';
import { clearUndefined, hasValue } from '../signin/models/raw';
import type { TagModel } from '../signin/models/tag.model';
import { NOT_ASSIGNED } from '../signin/user.model';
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
  const place = placeOf(lead);
  const office = company.office();
  const referral = referralOf(lead, company);
  // the same ones at each try, or a repeat would pass for a changed creation
  const contacts = (client.contacts ?? []).map((one, row) => ({ ...one, _id: id + row }));
  return {
    ...{ id, client_id: id, tmp_lead_id: lead.tmp_lead_id ?? id },
    ...contactColumns(contacts),
    ...ownMembers({ addressInfo: {}, tags: [], ...client }, company),
    lead_call: lead.isCallClient,
    lead_tags: names(lead.tags),
    pre_uploaded_files: (lead.files ?? []).map(uploadedFile),
    full_address1: place.fullAddress,
    reffered: lead.refferedBy,
    reff_id: referral.refferedClientId ?? referral.refferedEmployeeId ?? null,
    other_comment: referral.refferedComment,
    est_bundles: (lead.bundlesId ?? []).join('|'),
    est_products: (lead.productsId ?? []).join('|'),
    est_services: (lead.servicesId ?? []).join('|'),
    new_lead_priority: lead.priority,
    new_client_lead: lead.description ?? '',
    new_address: place.address,
    new_city: place.city,
    new_country: place.country,
    new_lat: place.latitude ?? office.lat,
    new_lon: place.longitude ?? office.lon,
    new_state: place.state,
    new_zip: place.zip,
    lead_add_info: place.additionalInfo,
    lead_estimator: lead.estimatorId === NOT_ASSIGNED ? null : (lead.estimatorId ?? null),
    ...(lead.tax && { lead_tax: lead.tax }),
    lead_tax_rate: lead.tax?.rate,
    lead_tax_value: lead.tax?.value,
    lead_tax_name: lead.tax?.name,
  };
}

/** What a client's creation says of the client alone. What the record doesn't tell is left out. */
function ownMembers(
  { name, type, brandId, tax, tags, addressInfo }: ClientFormRecord,
  company: Pick<LeadCompany, 'office'>,
): Payload {
  const office = company.office();
  return {
    ...clearUndefined({
      new_client_name: name,
      new_client_type: type,
      client_brand_id: brandId,
      tag_names: tags && names(tags),
      tax,
    }),
    ...(addressInfo && {
      full_address: addressInfo.fullAddress,
      new_client_address: addressInfo.address,
      new_client_city: addressInfo.city,
      new_client_country: addressInfo.country,
      new_client_state: addressInfo.state,
      new_client_zip: addressInfo.zip,
      new_client_lat: addressInfo.latitude ?? office.lat,
      new_client_lng: addressInfo.longitude ?? office.lon,
      new_client_main_intersection: addressInfo.additionalInfo,
    }),
  };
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
  const { addressInfo: home = {}, tax } = client;
  return {
    client_main_intersection: home.additionalInfo,
    client_name: client.name,
    client_type: client.type,
    client_address: home.address,
    client_city: home.city,
    client_zip: home.zip,
    client_country: home.country,
    client_state: home.state,
    client_lat: home.latitude,
    client_lng: home.longitude,
    client_brand_id: client.brandId,
    client_tags: client.tags && names(client.tags),
    client_id: client._id,
    client_tax_name: tax?.name,
    client_tax_rate: tax?.rate,
    client_tax_value: tax?.value,
  };
}

const updateNames = {
  name: 'client_name',
  type: 'client_type',
  address: 'client_address',
  city: 'client_city',
  state: 'client_state',
  zip: 'client_zip',
  country: 'client_country',
  additionalInfo: 'client_main_intersection',
  latitude: 'client_lat',
  longitude: 'client_lng',
  brandId: 'client_brand_id',
  tagNames: 'client_tags',
};

/** A client after such an update: what it doesn't say stays. */
export function updatedClient<T extends ClientModel>(before: T, update: Payload): T {
  const said = Object.entries(updateNames).map(([member, name]) => [member, update[name]]);
  const { client_tax_name: name, client_tax_value: value, client_tax_rate: rate } = update;
  return {
    ...before,
    ...clearUndefined(Object.fromEntries(said)),
    ...(hasValue(value) && { tax: taxModel(String(name ?? ''), value, rate) }),
  };
}

const names = (tags: TagModel[] = []) => tags.map(({ name }) => name);
