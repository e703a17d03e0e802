import type { Payload } from '../../offline/offline-request';
import type { TagModel } from './tag.model';

/**
 * The calls that save a record. `withClient` is "/clients/create" for the lead that it makes too; the others are the
 * record's own.
 */
export type SavingCall = 'create' | 'update' | 'withClient';

/** How a value is written where the server takes another form of it, and how that is read. Neither gets `undefined`. */
interface Conversion {
  write(value: unknown): unknown;
  read(sent: unknown): unknown;
}

/** The names of a field in the bodies of the three calls. A body that has no place for it has no name. */
type Row = readonly [create: string, update: string, withClient?: string, conversion?: Conversion];
type Fields = Record<string, Row>;

const tagNames: Conversion = {
  write: (tags) => (tags as TagModel[]).map(({ name }) => name),
  read: (names) => (Array.isArray(names) ? names : []).map((name: string) => ({ id: 0, name })),
};

/** Every field of a lead has its row here or below: reading, writing and the queue's changes all go by it. */
export const leadFields = {
  description: ['new_client_lead', 'lead_body', 'new_client_lead'],
  priority: ['new_lead_priority', 'lead_priority', 'new_lead_priority'],
  isCallClient: ['lead_call', 'lead_call', 'lead_call'],
  estimatorId: ['lead_estimator', 'lead_estimator', 'lead_estimator'],
  tags: ['lead_tags', 'tags', 'lead_tags', tagNames],
  tax: ['tax', 'tax', 'lead_tax'],
  projectContactId: ['lead_contact_id', 'lead_contact_id'],
  files: ['pre_uploaded_files', '', 'pre_uploaded_files'],
  isDraft: ['is_draft', ''],
  isDifferentAddress: ['new_add', ''],
} as const satisfies Fields;

/** Where the lead stands. These go together, or not at all. */
export const placeFields = {
  fullAddress: ['full_address', 'full_address', 'full_address1'],
  address: ['new_address', 'lead_address', 'new_address'],
  city: ['new_city', 'lead_city', 'new_city'],
  state: ['new_state', 'lead_state', 'new_state'],
  zip: ['new_zip', 'lead_zip', 'new_zip'],
  country: ['lead_country', 'lead_country', 'new_country'],
  additionalInfo: ['lead_add_info', 'lead_add_info', 'lead_add_info'],
  latitude: ['new_lat', 'latitude', 'new_lat'],
  longitude: ['new_lon', 'longitude', 'new_lon'],
} as const satisfies Fields;

/** Who has sent the client. These go together too. */
export const referralFields = {
  refferedBy: ['reffered', 'reffered', 'reffered'],
  refferedClientId: ['lead_reffered_client', 'lead_reffered_client', 'reff_id'],
  refferedEmployeeId: ['lead_reffered_user', 'lead_reffered_user', 'reff_id'],
  refferedComment: ['lead_reffered_other', 'lead_reffered_other', 'other_comment'],
} as const satisfies Fields;

export const clientFields = {
  name: ['new_client_name', 'client_name'],
  type: ['new_client_type', 'client_type'],
  brandId: ['client_brand_id', 'client_brand_id'],
  tagNames: ['tag_names', 'client_tags'],
  address: ['new_client_address', 'client_address'],
  city: ['new_client_city', 'client_city'],
  state: ['new_client_state', 'client_state'],
  zip: ['new_client_zip', 'client_zip'],
  country: ['new_client_country', 'client_country'],
  additionalInfo: ['new_client_main_intersection', 'client_main_intersection'],
  latitude: ['new_client_lat', 'client_lat'],
  longitude: ['new_client_lng', 'client_lng'],
} as const satisfies Fields;

const COLUMNS = { create: 0, update: 1, withClient: 2 } as const;

/** What `values` tells, under the names of the call's body. Of two fields with one name, the first that has a value counts. */
export function bodyOf(values: object, fields: Fields, call: SavingCall): Payload {
  const body: Payload = {};
  for (const [member, row] of Object.entries(fields)) {
    const [name, value] = [row[COLUMNS[call]], (values as Payload)[member]];
    if (name && value !== undefined) body[name] ??= row[3] ? row[3].write(value) : value;
  }
  return body;
}

/** The way back: what a body tells, under the names of the record. */
export function valuesIn<Table extends Fields>(
  body: Payload,
  fields: Table,
  call: SavingCall,
): { [Member in keyof Table]?: unknown } {
  const told = Object.entries(fields).map(([member, row]) => {
    const sent = body[row[COLUMNS[call]] ?? ''];
    return [member, row[3] && sent !== undefined ? row[3].read(sent) : sent];
  });
  return Object.fromEntries(told) as { [Member in keyof Table]?: unknown };
}

const allOfLead = { ...leadFields, ...placeFields, ...referralFields };
export type LeadField = keyof typeof allOfLead;

export const leadIn = (body: Payload, call: SavingCall) => valuesIn(body, allOfLead, call);
