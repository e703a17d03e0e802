import { format, toTzDate } from '../core/dates';
import { isRecord } from '../core/records';
import { convertAddress } from '../core/text';
import type { AddressInfo } from '../maps/address.model';
import type { Payload } from '../offline/offline-request';
import { listIn, serverPathOf } from '../offline/save-body';
import { SyncEndpoints } from '../offline/sync-endpoints';
import { idOf, kindOf, namesMadeBy } from '../offline/temporary-ids';
import type { Entry } from '../offline/waiting-work';
import type { ClientReference } from '../signin/configuration.model';
import type { ClientModel } from '../signin/models/client.model';
import { ContactModel, getFormattedContact } from '../signin/models/contact.model';
import type { FileModel } from '../signin/models/file.model';
import type { LeadModel } from '../signin/models/lead.model';
import type { PersonModel } from '../signin/models/person.model';
import { clearUndefined, hasValue } from '../signin/models/raw';
import type { ServiceModel } from '../signin/models/service.model';
import { NOT_ASSIGNED } from '../signin/user.model';
import type { LeadFormRecord } from './lead-form.model';

/** What the payloads need to know of the company. */
export interface LeadCompany {
  office(): { lat: number; lon: number };
  getReference(id: number | undefined): Partial<ClientReference>;
  /** Of the catalogue. */
  service(id: number): ServiceModel | undefined;
}

type Kind = 'services' | 'products' | 'bundles';

/** The catalogue's ids of what the lead asks for. Nothing when the record doesn't tell. */
function itemIds(lead: LeadFormRecord, kind: Kind): number[] | undefined {
  return lead[`${kind}Id`] ?? lead[kind]?.map(({ serviceId, _id }) => Number(serviceId || _id));
}

export function itemsOf(lead: LeadFormRecord, kind: Kind, company: LeadCompany): ServiceModel[] {
  return (itemIds(lead, kind) ?? []).flatMap(
    (id) => company.service(id) ?? lead[kind]?.find(({ serviceId }) => serviceId === id) ?? [],
  );
}

/** Of client, employee and comment only what the source asks for. */
export function referralOf(
  lead: LeadFormRecord,
  company: Pick<LeadCompany, 'getReference'>,
): Pick<LeadFormRecord, 'refferedClientId' | 'refferedEmployeeId' | 'refferedComment'> {
  const { refferedBy, reference: chosen } = lead;
  const reference = chosen?.id === refferedBy ? chosen : company.getReference(refferedBy);
  const isKnown = reference?.id !== undefined;
  const { isClient = !isKnown, isEmployee = !isKnown, isComment = !isKnown } = reference ?? {};
  return {
    refferedClientId: (isClient && lead.refferedClientId) || null,
    refferedEmployeeId: (isEmployee && lead.refferedEmployeeId) || null,
    refferedComment: (isComment && lead.refferedComment) || null,
  };
}

/** Where the lead stands. The form keeps its address apart from the record's own members. */
export function placeOf(lead: LeadFormRecord): Partial<AddressInfo> {
  const { address, city, state, zip, country, additionalInfo, addressInfo } = lead;
  if (addressInfo?.address) return addressInfo;
  const [latitude, longitude] = [lead.latitude, lead.longitude].map(
    (degrees) => Number(degrees) || undefined,
  );
  return { address: address ?? '', city, state, zip, country, additionalInfo, latitude, longitude };
}

/** The body of "/leads/create_lead". */
export function creationPayload(lead: LeadFormRecord, company: LeadCompany): Payload {
  const { client, projectContact, refferedBy, files } = lead;
  const place = lead.isDifferentAddress ? placeOf(lead) : undefined;
  const { lat, lon } = company.office();
  const referral = referralOf(lead, company);
  const items = (kind: Kind) => itemsOf(lead, kind, company);
  return {
    client_id: client?._id ?? lead.clientId,
    client: client ? convertClientToPayload(client, company) : {},
    lead_estimator: lead.estimatorId === NOT_ASSIGNED ? null : lead.estimatorId || null,
    new_add: place ? 1 : 0,
    full_address:
      place?.fullAddress ||
      (place && convertAddress(place.address, place.city, place.state, place.zip)) ||
      null,
    new_address: place?.address ?? null,
    new_city: place?.city ?? null,
    new_state: place?.state ?? null,
    new_zip: place?.zip ?? null,
    lead_country: place?.country ?? null,
    lead_add_info: place?.additionalInfo ?? null,
    new_lat: place ? (place.latitude ?? lat) : null,
    new_lon: place ? (place.longitude ?? lon) : null,
    new_client_lead: lead.description ?? '',
    new_lead_priority: lead.priority,
    lead_call: lead.isCallClient,
    lead_tags: tagNames(lead),
    est_services: (['services', 'products', 'bundles'] as const)
      .flatMap((kind) => itemIds(lead, kind) ?? [])
      .join('|'),
    services: items('services'),
    products: items('products'),
    bundles: items('bundles'),
    lead_reffered_by: refferedBy,
    reffered: refferedBy,
    lead_reffered_client: referral.refferedClientId,
    lead_reffered_user: referral.refferedEmployeeId,
    lead_reffered_other: referral.refferedComment,
    tax: lead.tax,
    ...(lead.isDraft && { is_draft: true }),
    ...(files && { pre_uploaded_files: files.map(uploadedFile) }),
    ...(projectContact && contactPart(projectContact, client?._id)),
  };
}

/**
 * The body of "/leads/update_lead". What the record doesn't tell isn't sent, and so stays as it is. The status is never sent:
 * it has a call of its own, and may have changed since the record was loaded.
 */
export function updatePayload(
  lead: LeadFormRecord,
  company: Pick<LeadCompany, 'getReference'>,
): Payload {
  const { client, projectContact, refferedBy } = lead;
  const place = placeOf(lead);
  const ids = (kind: Kind) => itemIds(lead, kind)?.join(',');
  const clientId = lead.clientId ?? client?._id;
  const referral = referralOf(lead, company);
  const textOf = (id?: number | null) => (id ? String(id) : null);
  return {
    lead_id: lead._id,
    client_id: clientId,
    est_services: ids('services'),
    est_products: ids('products'),
    est_bundles: ids('bundles'),
    lead_priority: lead.priority,
    lead_call: lead.isCallClient,
    lead_body: lead.description,
    tags: lead.tags && tagNames(lead),
    lead_estimator: lead.estimatorId,
    tax: lead.tax,
    ...(place.address && {
      full_address: place.fullAddress || null,
      lead_address: place.address,
      lead_city: place.city,
      lead_state: place.state,
      lead_zip: place.zip,
      lead_country: place.country,
      lead_add_info: place.additionalInfo,
      latitude: place.latitude,
      longitude: place.longitude,
    }),
    ...(refferedBy !== undefined && {
      lead_reffered_by: String(refferedBy || 0),
      reffered: String(refferedBy || 0),
      lead_reffered_client: textOf(referral.refferedClientId),
      lead_reffered_user: textOf(referral.refferedEmployeeId),
      lead_reffered_other: referral.refferedComment,
    }),
    ...(projectContact && contactPart(projectContact, clientId)),
  };
}

export function convertClientToPayload(
  client: ClientModel,
  company: Pick<LeadCompany, 'office'>,
): Payload {
  const office = company.office();
  const contact = client.contacts?.[0] ?? client.primaryContact;
  return {
    _id: client._id,
    client_id: client._id,
    client_name: client.name,
    client_type: client.type,
    client_brand_id: client.brandId,
    client_address: client.address,
    client_city: client.city,
    client_state: client.state,
    client_zip: client.zip,
    client_country: client.country,
    client_main_intersection: client.additionalInfo,
    client_lat: client.latitude ?? office.lat,
    client_lng: client.longitude ?? office.lon,
    cc_name: client.name,
    cc_email: contact?.email ?? null,
    cc_phone: contact?.phone ?? null,
    tags: (client.tagNames ?? []).map((tag) => (isRecord(tag) ? (tag.name ?? tag.text) : tag)),
  };
}

function contactPart(contact: Partial<ContactModel>, clientId?: number | null): Payload {
  const { _id, name, email, phone, phoneLocal, isPrimary, title } = contact;
  return {
    lead_contact_id: _id,
    lead_contact: {
      cc_id: _id,
      cc_client_id: clientId,
      cc_name: name,
      cc_email: email,
      cc_phone: phone,
      cc_phone_int: phone,
      cc_phone_view: phoneLocal,
      cc_print: isPrimary,
      cc_title: title,
    },
  };
}

const tagNames = ({ tags }: LeadFormRecord) => (tags ?? []).map(({ name }) => name);

/** A file that still waits on the device is found by its `uuid` and its `fileName`, and follows its lead. */
export function uploadedFile(file: FileModel | string): Payload {
  if (typeof file === 'string') return { filepath: serverPathOf(file), url: file };
  const { uuid, id, name, fileName = name, ext, size, type, serverUrl, show_client } = file;
  const filepath = [serverUrl, file.filepath, file.url].map(serverPathOf).find(Boolean);
  if (!filepath) return { uuid, name, fileName, ext, type, show_client };
  const sent = { filepath, id, name: fileName, original_filename: fileName, size, type };
  return { ...sent, url: serverUrl };
}

/**
 * The creation of a lead that still waits, after its record has been changed. What the record doesn't tell stays, and so do
 * its files.
 */
export function convertLeadToPartialLeadCreatePayload(
  queued: Payload,
  lead: LeadFormRecord,
  company: LeadCompany & People,
): Payload {
  const before = convertPartialLeadPayloadToLead(queued, company);
  const after: LeadFormRecord = { ...before, ...clearUndefined(lead) };
  const [place, client] = [placeOf(after), after.client];
  const isDifferentAddress = (['address', 'city', 'state', 'zip', 'additionalInfo'] as const).some(
    (member) => (place[member] ?? '') !== (client?.[member] ?? ''),
  );
  // one without a position stays so: only a new lead gets the office's
  const addressInfo = { latitude: 0, longitude: 0, ...clearUndefined(place) };
  const changed = { ...after, addressInfo, files: undefined, isDifferentAddress };
  return {
    ...queued,
    ...creationPayload(changed, company),
    ...(!lead.client && { client_id: queued.client_id, client: queued.client }),
  };
}

/** What a change of a lead says, for its form. */
export function changedLead(body: Payload): LeadFormRecord {
  const said = body as Queued;
  const idsIn = (ids: unknown) =>
    ids === undefined ? undefined : String(ids).split(',').filter(Boolean).map(Number);
  const { lead_contact: contact, lead_estimator: estimator } = body;
  return clearUndefined({
    description: said.lead_body,
    priority: said.lead_priority,
    isCallClient: said.lead_call,
    estimatorId: estimator === undefined ? undefined : Number(estimator),
    tags: body.tags && listIn<string>(body.tags).map((name) => ({ id: 0, name })),
    tax: body.tax,
    servicesId: idsIn(said.est_services),
    productsId: idsIn(said.est_products),
    bundlesId: idsIn(said.est_bundles),
    projectContact: isRecord(contact) ? getFormattedContact(contact) : undefined,
    ...(said.lead_address && {
      addressInfo: {
        address: said.lead_address,
        city: said.lead_city,
        state: said.lead_state,
        zip: said.lead_zip,
        country: said.lead_country,
        additionalInfo: said.lead_add_info,
        latitude: said.latitude,
        longitude: said.longitude,
      },
    }),
    ...(said.reffered !== undefined && {
      refferedBy: Number(said.reffered),
      refferedClientId: Number(said.lead_reffered_client) || null,
      refferedEmployeeId: Number(said.lead_reffered_user) || null,
      refferedComment: said.lead_reffered_other,
    }),
  }) as LeadFormRecord;
}

/** A listed lead after its form's record has been taken. */
export function editedLead<T extends LeadModel>(
  before: T,
  lead: LeadFormRecord,
  company: LeadCompany,
): T {
  const { client, clientId = client?._id, estimatorId, projectContact } = lead;
  const { latitude, longitude, fullAddress: _, ...place } = placeOf(lead);
  const position = { latitude: String(latitude || ''), longitude: String(longitude || '') };
  const items = (kind: Kind) => itemIds(lead, kind) && itemsOf(lead, kind, company);
  const { description, priority, isCallClient, tags, tax, refferedBy } = lead;
  return {
    ...before,
    ...clearUndefined({
      ...{ description, priority, isCallClient, tags, tax, clientId, client },
      ...(place.address && { ...place, ...position }),
      ...(refferedBy !== undefined && { refferedBy, ...referralOf(lead, company) }),
      services: items('services'),
      products: items('products'),
      bundles: items('bundles'),
      estimatorId: estimatorId === NOT_ASSIGNED ? 0 : estimatorId,
      projectContact,
      projectContactId: projectContact?._id,
    }),
  };
}

// ── back from queued creations ──

/** A lead that the server doesn't have yet. */
export type LeadDraft = LeadModel & Pick<LeadFormRecord, 'isDifferentAddress' | 'isDraft'>;

export interface People {
  timezone(): string;
  /** Of the company's users; 0 is nobody. */
  person(id: number): Partial<PersonModel>;
}

/** What a queued creation says, which may come from an older version of the app. */
type Queued = Record<string, string | number | null | undefined>;

/** A payload that makes the client too has no record of him. */
export const isFullPayload = (payload: Payload) => !('client' in payload);

/** The leads that a waiting request is to make. What can't be read gives none, and hides no other. */
export function draftsIn({ list, item, path, body }: Entry, people: People): LeadDraft[] {
  const { clients, lead } = SyncEndpoints;
  if (list !== 'requests' || (path !== clients.create && path !== lead.create)) return [];
  const ids = namesMadeBy(item)
    .filter((name) => kindOf(name) === 'lead')
    .map(idOf);
  try {
    return ids.map((id) =>
      isFullPayload(body)
        ? convertFullLeadPayloadToLead(body, people, Number(id))
        : convertPartialLeadPayloadToLead(body, people),
    );
  } catch (error) {
    console.error('Error while LeadDraft retrieving: ', error);
    return [];
  }
}

/** Of "/leads/create_lead". */
export function convertPartialLeadPayloadToLead(payload: Payload, people: People): LeadDraft {
  const said = payload as Queued;
  const client = getClientFromPartialLeadPayload(payload);
  const isDifferentAddress = !!Number(said.new_add);
  const contact = isRecord(payload.lead_contact) ? payload.lead_contact : undefined;
  const place = isDifferentAddress
    ? {
        address: said.new_address,
        city: said.new_city,
        state: said.new_state,
        zip: said.new_zip,
        country: said.lead_country,
        additionalInfo: said.lead_add_info,
        latitude: said.new_lat,
        longitude: said.new_lon,
      }
    : client;
  return {
    ...draftOf(payload, Number(said.tmp_lead_id), place, people),
    client,
    clientId: client._id,
    isDifferentAddress,
    isDraft: !!said.is_draft,
    refferedClientId: Number(said.lead_reffered_client) || null,
    refferedEmployeeId: Number(said.lead_reffered_user) || null,
    refferedComment: textOf(said.lead_reffered_other) || null,
    projectContactId: Number(said.lead_contact_id) || null,
    projectContact: contact && getFormattedContact(contact),
    tax: (payload.tax ?? {}) as LeadModel['tax'],
  };
}

/** The first lead in a client's creation, which may know its id only beside the payload. */
export function convertFullLeadPayloadToLead(
  payload: Payload,
  people: People,
  id = Number(payload.tmp_lead_id),
): LeadDraft {
  const said = payload as Queued;
  const client = getClientFromFullLeadPayload(payload);
  const isDifferentAddress = !!said.new_address;
  const place = isDifferentAddress
    ? {
        address: said.new_address,
        city: said.new_city,
        state: said.new_state,
        zip: said.new_zip,
        country: said.new_country,
        latitude: said.new_lat,
        longitude: said.new_lon,
      }
    : client;
  return {
    ...draftOf(payload, id, { ...place, additionalInfo: said.lead_add_info }, people),
    client,
    clientId: client._id,
    isDifferentAddress,
    refferedClientId: Number(said.reff_id) || null,
    refferedEmployeeId: Number(said.reff_id) || null,
    refferedComment: textOf(said.other_comment) || null,
    tax: (payload.lead_tax ?? {}) as LeadModel['tax'],
  };
}

/** What both payloads say in the same way. */
function draftOf(
  payload: Payload,
  _id: number,
  place: { [Member in keyof AddressInfo]?: unknown },
  { person, timezone }: People,
) {
  const said = payload as Queued;
  const estimatorId = Number(said.lead_estimator) || 0;
  const tags = listIn<string>(payload.lead_tags).map((name) => ({ id: 0, name }));
  return {
    _id,
    tmp_lead_id: _id,
    address: textOf(place.address),
    city: textOf(place.city),
    state: textOf(place.state),
    zip: textOf(place.zip),
    country: textOf(place.country),
    additionalInfo: textOf(place.additionalInfo),
    latitude: textOf(place.latitude || ''),
    longitude: textOf(place.longitude || ''),
    description: textOf(said.new_client_lead),
    // a temporary id is the time of the making
    dateCreated: format(toTzDate(timezone())(_id), 'yyyy-MM-dd HH:mm:ss'),
    estimatorId,
    estimator: person(estimatorId),
    statusId: 0,
    priority: said.new_lead_priority as LeadModel['priority'],
    isCallClient: Number(said.lead_call) as LeadModel['isCallClient'],
    tags,
    services: listIn<ServiceModel>(payload.services),
    products: listIn<ServiceModel>(payload.products),
    bundles: listIn<ServiceModel>(payload.bundles),
    files: listIn<FileModel | string>(payload.pre_uploaded_files),
    refferedBy: Number(said.reffered) || 0,
  };
}

export function getClientFromPartialLeadPayload(payload: Payload): ClientModel {
  const said = (isRecord(payload.client) ? payload.client : {}) as Queued;
  const { client_type: type } = said;
  const contact = {
    name: textOf(said.cc_name),
    email: textOf(said.cc_email),
    phone: textOf(said.cc_phone),
    isPrimary: 1 as const,
  };
  return {
    _id: Number(payload.client_id || said._id),
    name: textOf(said.client_name || said.cc_name),
    type: Number(type) || { Residential: 1, Commercial: 2 }[String(type)] || 3,
    brandId: Number(said.client_brand_id),
    address: textOf(said.client_address),
    city: textOf(said.client_city),
    state: textOf(said.client_state),
    zip: textOf(said.client_zip),
    country: textOf(said.client_country),
    additionalInfo: textOf(said.client_main_intersection),
    latitude: Number(said.client_lat),
    longitude: Number(said.client_lng),
    tagNames: (said.tags ?? []) as ClientModel['tagNames'],
    contacts: [],
    primaryContact: contact,
  };
}

/** The first contact that is marked, or else the first of all, is the primary one. */
export function getClientFromFullLeadPayload(payload: Payload): ClientModel {
  const said = payload as Queued;
  const _id = Number(said.client_id);
  const { new_client_type: type } = said;
  const names = [payload.client_name ?? []].flat() as string[];
  const known = listIn<Partial<ContactModel>>(payload.contacts);
  const row = (key: string, place: number) => textOf([payload[key] ?? []].flat()[place]);
  const primary = Math.max(
    names.findIndex((_, place) => row('client_print', place) === '1'),
    0,
  );
  const contacts = names.map((name, place) => ({
    _id: known[place]?._id ?? _id + place,
    name: textOf(name),
    email: row('client_email', place),
    phone: row('client_phone', place),
    title: row('client_title', place),
    isPrimary: place === primary ? (1 as const) : (0 as const),
  }));
  const primaryContact = contacts.at(primary);
  return {
    _id,
    name: textOf(said.new_client_name || names[0]),
    type: Number(type) || { Residential: 1, Commercial: 2 }[String(type)] || 3,
    brandId: Number(said.client_brand_id),
    address: textOf(said.new_client_address),
    city: textOf(said.new_client_city),
    state: textOf(said.new_client_state),
    zip: textOf(said.new_client_zip),
    country: textOf(said.new_client_country),
    additionalInfo: textOf(said.new_client_main_intersection),
    latitude: Number(said.new_client_lat),
    longitude: Number(said.new_client_lng),
    tagNames: listIn<string>(payload.tag_names),
    tax: (payload.tax ?? undefined) as ClientModel['tax'],
    contacts,
    primaryContact,
    primaryContactId: primaryContact?._id,
  };
}

const textOf = (value: unknown) => (hasValue(value) ? String(value) : '');
