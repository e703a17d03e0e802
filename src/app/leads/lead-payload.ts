import { isRecord } from '../core/records';
import type { AddressInfo } from '../maps/address.model';
import type { Payload } from '../offline/offline-request';
import { serverPathOf } from '../offline/save-body';
import type { ClientReference } from '../signin/configuration.model';
import type { ClientModel } from '../signin/models/client.model';
import type { ContactModel } from '../signin/models/contact.model';
import type { FileModel } from '../signin/models/file.model';
import type { LeadModel } from '../signin/models/lead.model';
import { clearUndefined } from '../signin/models/raw';
import type { ServiceModel } from '../signin/models/service.model';
import { LeadFormRecord, NOBODY } from './lead-form.model';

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
    client: client && convertClientToPayload(client, company),
    lead_estimator: lead.estimatorId === NOBODY ? null : (lead.estimatorId ?? null),
    new_add: place ? 1 : 0,
    full_address: place?.fullAddress ?? null,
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

/** The body of "/leads/update_lead". What the record doesn't tell isn't sent, and so stays as it is. */
export function updatePayload(lead: LeadFormRecord, company: LeadCompany): Payload {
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
    lead_status_id: lead.statusId,
    lead_reason_status_id: lead.reasonStatusId,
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
function uploadedFile(file: FileModel | string): Payload {
  if (typeof file === 'string') return { filepath: serverPathOf(file), url: file };
  const { uuid, id, name, fileName = name, ext, size, type, serverUrl, show_client } = file;
  const filepath = [serverUrl, file.filepath, file.url].map(serverPathOf).find(Boolean);
  if (!filepath) return { uuid, name, fileName, ext, type, show_client };
  const sent = { filepath, id, name: fileName, original_filename: fileName, size, type };
  return { ...sent, url: serverUrl };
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
      estimatorId: estimatorId === NOBODY ? 0 : estimatorId,
      projectContact,
      projectContactId: projectContact?._id,
    }),
  };
}

/** Whether a file of a creation still waits on the device. */
export const hasHeldFiles = ({ pre_uploaded_files: files }: Payload) =>
  Array.isArray(files) && files.some((file: Payload) => !file.filepath);
