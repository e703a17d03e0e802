import type { LeadFormRecord } from '../leads/lead-form.model';
import { NOBODY } from '../leads/lead-form.model';
import {
  getClientFromFullLeadPayload,
  LeadCompany,
  placeOf,
  referralOf,
  uploadedFile,
} from '../leads/lead-payload';
import type { AddressInfo } from '../maps/address.model';
import type { Payload } from '../offline/offline-request';
import { SyncEndpoints } from '../offline/sync-endpoints';
import type { Entry } from '../offline/waiting-work';
import type { ClientModel } from '../signin/models/client.model';
import type { ContactModel } from '../signin/models/contact.model';
import type { TagModel } from '../signin/models/tag.model';

/** A client as the client form edits it. A new one has no `_id`. */
export interface ClientFormRecord extends Partial<ClientModel> {
  addressInfo?: Partial<AddressInfo>;
  tags?: TagModel[];
}

/** The body of "/clients/create", which makes the client's first lead too. */
export function clientCreationPayload(
  client: ClientFormRecord,
  lead: LeadFormRecord,
  company: LeadCompany,
): Payload {
  const { addressInfo: home = {}, contacts = [], tax } = client;
  const place = placeOf(lead);
  const office = company.office();
  const referral = referralOf(lead, company);
  const primary = contacts.find(({ isPrimary }) => isPrimary) ?? contacts.at(0);
  const column = (of: (contact: Partial<ContactModel>) => unknown) =>
    contacts.map((contact) => of(contact) || null);
  return {
    contacts,
    cc_title: primary?.title,
    cc_phone: primary?.phone || null,
    cc_email: primary?.email,
    client_email: column(({ email }) => email),
    client_name: column(({ name }) => name),
    client_phone: column(({ phone }) => phone),
    client_title: column(({ title }) => title),
    client_print: contacts.map((contact) => (contact === primary ? '1' : '0')),
    client_brand_id: client.brandId,
    lead_call: lead.isCallClient,
    lead_tags: names(lead.tags),
    pre_uploaded_files: (lead.files ?? []).map(uploadedFile),
    tag_names: names(client.tags),
    full_address: home.fullAddress,
    full_address1: place.fullAddress,
    reffered: lead.refferedBy,
    reff_id: referral.refferedClientId ?? referral.refferedEmployeeId ?? null,
    other_comment: referral.refferedComment,
    est_bundles: (lead.bundlesId ?? []).join('|'),
    est_products: (lead.productsId ?? []).join('|'),
    est_services: (lead.servicesId ?? []).join('|'),
    new_lead_priority: lead.priority,
    new_client_address: home.address,
    new_client_city: home.city,
    new_client_country: home.country,
    new_client_lat: home.latitude || office.lat,
    new_client_lng: home.longitude || office.lon,
    new_client_state: home.state,
    new_client_zip: home.zip,
    new_client_name: client.name,
    new_client_type: client.type,
    new_client_lead: lead.description ?? '',
    new_address: place.address,
    new_city: place.city,
    new_country: place.country,
    new_lat: place.latitude || office.lat,
    new_lon: place.longitude || office.lon,
    new_state: place.state,
    new_zip: place.zip,
    new_client_main_intersection: home.additionalInfo,
    lead_add_info: place.additionalInfo,
    lead_estimator: lead.estimatorId === NOBODY ? null : (lead.estimatorId ?? null),
    tax,
    ...(lead.tax && { lead_tax: lead.tax }),
    lead_tax_rate: lead.tax?.rate,
    lead_tax_value: lead.tax?.value,
    lead_tax_name: lead.tax?.name,
  };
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
    client_tags: names(client.tags),
    client_id: client._id,
    client_tax_name: tax?.name,
    client_tax_rate: tax?.rate,
    client_tax_value: tax?.value,
  };
}

/** A known client with what the form has changed. */
export function editedClient(before: ClientModel, client: ClientFormRecord): ClientModel {
  const { name, type, brandId, tax, tags, addressInfo } = client;
  const { latitude, longitude, fullAddress: _, ...place } = addressInfo ?? {};
  return {
    ...before,
    ...{ name, tax, tagNames: names(tags) },
    type: type ?? before.type,
    brandId: brandId ?? before.brandId,
    ...(addressInfo && { ...place, latitude, longitude }),
  };
}

/** The client whom a waiting request is to make. What can't be read gives none, and hides no other. */
export function clientIn({ list, path, body }: Pick<Entry, 'list' | 'path' | 'body'>) {
  if (list !== 'requests' || path !== SyncEndpoints.clients.create) return undefined;
  try {
    return getClientFromFullLeadPayload(body);
  } catch (error) {
    return void console.error("Error while reading a waiting client's creation: ", error);
  }
}

const names = (tags: TagModel[] = []) => tags.map(({ name }) => name);
