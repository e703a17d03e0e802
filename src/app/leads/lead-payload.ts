import { format, toTzDate } from '../core/dates';
import { isRecord } from '../core/records';
import { convertAddress } from '../core/text';
import type { AddressInfo } from '../maps/address.model';
import type { Payload } from '../offline/queue/offline-request';
import { listIn, serverPathOf } from '../offline/queue/save-body';
import { SyncEndpoints } from '../offline/queue/sync-endpoints';
import { idOf, kindOf, namesMadeBy } from '../offline/queue/temporary-ids';
import type { Entry } from '../offline/queue/waiting-work';
import type { ClientReference } from '../company/configuration.model';
import type { ClientModel } from '../company/models/client.model';
import { ContactModel, getFormattedContact } from '../company/models/contact.model';
import type { FileModel } from '../company/models/file.model';
import type { LeadModel } from '../company/models/lead.model';
import type { PersonModel } from '../company/models/person.model';
import { clearUndefined, hasValue } from '../company/models/raw';
import {
  bodyOf,
  clientFields,
  leadFields,
  leadIn,
  placeFields,
  referralFields,
  valuesIn,
} from '../company/models/saved-fields';
import type { ServiceModel } from '../company/models/service.model';
import { NOT_ASSIGNED } from '../signin/user.model';
import type { LeadFormRecord, SavedLead } from './lead-form.model';

/** What the payloads need to know of the company. */
export interface LeadCompany {
  office(): { lat: number; lon: number };
  getReference(id: number | undefined): Partial<ClientReference>;
  /** Finds an item of the catalogue. */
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

/** Reads who has referred the lead: a client, an employee or a comment, whichever the source asks for. */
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

/** A new record without a position gets that of the company's office. */
export function withPosition<Place extends { latitude?: unknown; longitude?: unknown }>(
  place: Place,
  company: Pick<LeadCompany, 'office'>,
) {
  const { lat, lon } = company.office();
  return { ...place, latitude: place.latitude ?? lat, longitude: place.longitude ?? lon };
}

/** What both creations of a lead have in common. `place`: where it differs from the client's address. */
export function newLeadBody(
  lead: LeadFormRecord,
  company: LeadCompany,
  call: 'create' | 'withClient',
  place: Partial<AddressInfo> | undefined,
): Payload {
  const { estimatorId, isDifferentAddress, isDraft } = lead;
  const own: SavedLead = {
    ...lead,
    description: lead.description ?? '',
    estimatorId: estimatorId === NOT_ASSIGNED ? null : estimatorId || null,
    tags: lead.tags ?? [],
    files: lead.files?.map(uploadedFile),
    projectContactId: lead.projectContact?._id,
    isDifferentAddress: isDifferentAddress ? 1 : 0,
    isDraft: isDraft || undefined,
  };
  return {
    ...bodyOf(own, leadFields, call),
    ...bodyOf({ ...lead, ...referralOf(lead, company) }, referralFields, call),
    ...(place && bodyOf(withPosition(place, company), placeFields, call)),
  };
}

const noPlace = Object.fromEntries(Object.values(placeFields).map(([name]) => [name, null]));

/** The body of "/leads/create_lead". */
export function creationPayload(lead: LeadFormRecord, company: LeadCompany): Payload {
  const { client, projectContact } = lead;
  const place = lead.isDifferentAddress ? placeOf(lead) : undefined;
  const fullAddress =
    place?.fullAddress || convertAddress(place?.address, place?.city, place?.state, place?.zip);
  const items = (kind: Kind) => itemsOf(lead, kind, company);
  return {
    client_id: client?._id ?? lead.clientId,
    client: client ? convertClientToPayload(client, company) : {},
    ...noPlace,
    ...newLeadBody(lead, company, 'create', place),
    full_address: fullAddress || null,
    lead_reffered_by: lead.refferedBy,
    est_services: (['services', 'products', 'bundles'] as const)
      .flatMap((kind) => itemIds(lead, kind) ?? [])
      .join('|'),
    services: items('services'),
    products: items('products'),
    bundles: items('bundles'),
    ...(projectContact && { lead_contact: contactPart(projectContact, client?._id) }),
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
  const { refferedClientId, refferedEmployeeId, refferedComment } = referralOf(lead, company);
  const referral = {
    refferedBy: String(refferedBy || 0),
    refferedClientId: refferedClientId && String(refferedClientId),
    refferedEmployeeId: refferedEmployeeId && String(refferedEmployeeId),
    refferedComment,
  };
  return {
    lead_id: lead._id,
    client_id: clientId,
    est_services: ids('services'),
    est_products: ids('products'),
    est_bundles: ids('bundles'),
    ...bodyOf({ ...lead, projectContactId: projectContact?._id }, leadFields, 'update'),
    ...(place.address && {
      ...bodyOf(place, placeFields, 'update'),
      full_address: place.fullAddress || null,
    }),
    ...(refferedBy !== undefined && {
      ...bodyOf(referral, referralFields, 'update'),
      lead_reffered_by: referral.refferedBy,
    }),
    ...(projectContact && { lead_contact: contactPart(projectContact, clientId) }),
  };
}

export function convertClientToPayload(
  client: ClientModel,
  company: Pick<LeadCompany, 'office'>,
): Payload {
  const contact = client.contacts?.[0] ?? client.primaryContact;
  return {
    _id: client._id,
    client_id: client._id,
    ...bodyOf({ ...withPosition(client, company), tagNames: undefined }, clientFields, 'update'),
    cc_name: client.name,
    cc_email: contact?.email ?? null,
    cc_phone: contact?.phone ?? null,
    tags: (client.tagNames ?? []).map((tag) => (isRecord(tag) ? (tag.name ?? tag.text) : tag)),
  };
}

export function contactPart(contact: Partial<ContactModel>, clientId?: number | null): Payload {
  const { _id, name, email, phone, phoneLocal, isPrimary, title } = contact;
  return {
    cc_id: _id,
    cc_client_id: clientId,
    cc_name: name,
    cc_email: email,
    cc_phone: phone,
    cc_phone_int: phone,
    cc_phone_view: phoneLocal,
    cc_print: isPrimary,
    cc_title: title,
  };
}

/** A file that still waits on the device is found by its `uuid` and its `fileName`, and follows its lead. */
function uploadedFile(file: FileModel | string): Payload {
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
  const isDifferentAddress = (
    ['address', 'city', 'state', 'zip', 'country', 'additionalInfo'] as const
  ).some((member) => (place[member] ?? '') !== (client?.[member] ?? ''));
  // one without a position stays so: only a new lead gets the office's
  const addressInfo = { latitude: 0, longitude: 0, ...clearUndefined(place) };
  const changed = { ...after, addressInfo, files: undefined, isDifferentAddress };
  return {
    ...queued,
    ...creationPayload(changed, company),
    ...(!lead.client && { client_id: queued.client_id, client: queued.client }),
  };
}

/** Reads ids that stand in one text: a creation puts "|" between them, an update a comma. */
const idsIn = (ids: unknown) =>
  ids === undefined ? undefined : String(ids).split(/[|,]/).filter(Boolean).map(Number);

/** What a change of a lead says, for its form. */
export function changedLead(body: Payload): LeadFormRecord {
  const said = leadIn(body, 'update');
  const { lead_contact: contact } = body;
  return clearUndefined({
    ...said,
    estimatorId: Number(said.estimatorId),
    ...(said.refferedBy !== undefined && {
      refferedBy: Number(said.refferedBy),
      refferedClientId: Number(said.refferedClientId) || null,
      refferedEmployeeId: Number(said.refferedEmployeeId) || null,
    }),
    servicesId: idsIn(body.est_services),
    productsId: idsIn(body.est_products),
    bundlesId: idsIn(body.est_bundles),
    projectContact: isRecord(contact) ? getFormattedContact(contact) : undefined,
  }) as LeadFormRecord;
}

/** The fields that an update may change. */
const changeable = (Object.keys(leadFields) as (keyof typeof leadFields)[]).filter(
  (member) => leadFields[member][1],
);

/** A listed lead after its form's record has been taken. */
export function editedLead<T extends LeadModel>(
  before: T,
  lead: LeadFormRecord,
  company: LeadCompany,
): T {
  const { client, clientId = client?._id, estimatorId, projectContact, refferedBy } = lead;
  const { latitude, longitude, fullAddress: _, ...place } = placeOf(lead);
  const position = { latitude: String(latitude || ''), longitude: String(longitude || '') };
  // a queued change has only the ids, and the catalogue may lack an old item
  const items = (kind: Kind) =>
    itemIds(lead, kind) && itemsOf({ ...lead, [kind]: lead[kind] ?? before[kind] }, kind, company);
  return {
    ...before,
    ...clearUndefined({
      ...Object.fromEntries(changeable.map((member) => [member, lead[member]])),
      clientId,
      client,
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
  /** Finds one of the company's users; 0 is nobody. */
  person(id: number): Partial<PersonModel>;
}

type DraftCompany = People & Pick<LeadCompany, 'service'>;

/** A payload that also makes the client holds no record of the client. */
export const isFullPayload = (payload: Payload) => !('client' in payload);

/** The leads that a waiting request is to make. What can't be read gives none, and hides no other. */
export function draftsIn({ list, item, path, body }: Entry, company: DraftCompany): LeadDraft[] {
  const { clients, lead } = SyncEndpoints;
  if (list !== 'requests' || (path !== clients.create && path !== lead.create)) return [];
  const ids = namesMadeBy(item)
    .filter((name) => kindOf(name) === 'lead')
    .map(idOf);
  try {
    return ids.map((id) =>
      isFullPayload(body)
        ? convertFullLeadPayloadToLead(body, company, Number(id))
        : convertPartialLeadPayloadToLead(body, company),
    );
  } catch (error) {
    console.error('Error while LeadDraft retrieving: ', error);
    return [];
  }
}

/** Reads the lead from a body for "/leads/create_lead". */
export const convertPartialLeadPayloadToLead = (
  payload: Payload,
  company: DraftCompany,
): LeadDraft => draftOf(payload, 'create', Number(payload.tmp_lead_id), company);

/** Reads the first lead from a client's creation. The payload may lack its id. */
export const convertFullLeadPayloadToLead = (
  payload: Payload,
  company: DraftCompany,
  id = Number(payload.tmp_lead_id),
): LeadDraft => draftOf(payload, 'withClient', id, company);

function draftOf(
  payload: Payload,
  call: 'create' | 'withClient',
  _id: number,
  { person, timezone, service }: DraftCompany,
): LeadDraft {
  const { fullAddress: _, ...said } = leadIn(payload, call);
  const isFull = call === 'withClient';
  const client = isFull
    ? getClientFromFullLeadPayload(payload)
    : getClientFromPartialLeadPayload(payload);
  const isDifferentAddress = isFull ? !!said.address : !!Number(said.isDifferentAddress);
  const { address, city, state, zip, country, ...place } = isDifferentAddress ? said : client;
  const estimatorId = Number(said.estimatorId) || 0;
  const contact = isRecord(payload.lead_contact) ? payload.lead_contact : undefined;
  // a client's creation has only the ids of what the lead asks for
  const items = (kind: Kind) =>
    isFull
      ? (idsIn(payload[`est_${kind}`]) ?? []).flatMap((id) => service(id) ?? [])
      : listIn<ServiceModel>(payload[kind]);
  return {
    ...(said as Pick<LeadModel, keyof typeof said & keyof LeadModel>),
    _id,
    tmp_lead_id: _id,
    client,
    clientId: client._id,
    isDifferentAddress,
    isDraft: !!said.isDraft,
    ...textsOf({ address, city, state, zip, country }),
    additionalInfo: textOf((isFull && said.additionalInfo) || place.additionalInfo),
    latitude: textOf(place.latitude || ''),
    longitude: textOf(place.longitude || ''),
    description: textOf(said.description),
    // a temporary id is the time of the making
    dateCreated: format(toTzDate(timezone())(_id), 'yyyy-MM-dd HH:mm:ss'),
    estimatorId,
    estimator: person(estimatorId),
    statusId: 0,
    isCallClient: Number(said.isCallClient) as LeadModel['isCallClient'],
    tags: (said.tags ?? []) as LeadModel['tags'],
    services: items('services'),
    products: items('products'),
    bundles: items('bundles'),
    files: listIn<FileModel | string>(said.files),
    refferedBy: Number(said.refferedBy) || 0,
    refferedClientId: Number(said.refferedClientId) || null,
    refferedEmployeeId: Number(said.refferedEmployeeId) || null,
    refferedComment: textOf(said.refferedComment) || null,
    projectContactId: Number(said.projectContactId) || null,
    projectContact: contact && getFormattedContact(contact),
    tax: (said.tax ?? {}) as LeadModel['tax'],
  };
}

/** Reads the client's own fields, which an older version of the app may have written. */
function clientIn(body: Payload, call: 'create' | 'update') {
  const said = valuesIn(body, clientFields, call);
  const { type } = said;
  return {
    ...textsOf(said),
    type: Number(type) || { Residential: 1, Commercial: 2 }[String(type)] || 3,
    brandId: Number(said.brandId),
    latitude: Number(said.latitude),
    longitude: Number(said.longitude),
  };
}

export function getClientFromPartialLeadPayload(payload: Payload): ClientModel {
  const said = isRecord(payload.client) ? payload.client : {};
  const own = clientIn(said, 'update');
  const contact = {
    name: textOf(said.cc_name),
    email: textOf(said.cc_email),
    phone: textOf(said.cc_phone),
    isPrimary: 1 as const,
  };
  return {
    _id: Number(payload.client_id || said._id),
    ...own,
    name: own.name || textOf(said.cc_name),
    tagNames: (said.tags ?? []) as ClientModel['tagNames'],
    contacts: [],
    primaryContact: contact,
  };
}

/** The first contact that is marked, or else the first of all, is the primary one. */
export function getClientFromFullLeadPayload(payload: Payload): ClientModel {
  const own = clientIn(payload, 'create');
  const _id = Number(payload.client_id);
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
    ...own,
    name: own.name || textOf(names[0]),
    tagNames: listIn<string>(payload.tag_names),
    tax: (payload.tax ?? undefined) as ClientModel['tax'],
    contacts,
    primaryContact,
    primaryContactId: primaryContact?._id,
  };
}

const textOf = (value: unknown) => (hasValue(value) ? String(value) : '');

const textsOf = <Values extends object>(values: Values) =>
  Object.fromEntries(
    Object.entries(values).map(([member, value]) => [member, textOf(value)]),
  ) as Record<keyof Values, string>;
