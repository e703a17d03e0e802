import type { Payload } from '../../offline/queue/offline-request';
import type { TagModel } from './tag.model';

/** The call that a body belongs to. `withClient` is "/clients/create", which makes a client together with the first lead. */
export type SavingCall = 'create' | 'update' | 'withClient';

/** Converts a value that the server takes in another form than the app's records have it. */
interface Conversion {
  write(value: unknown): unknown;
  read(sent: unknown): unknown;
}

/** A field's name in the body of each call. It is empty or missing where a body doesn't have the field. */
type Row = readonly [create: string, update: string, withClient?: string, conversion?: Conversion];
type Fields = Record<string, Row>;

const tagNames: Conversion = {
  write: (tags) => (tags as TagModel[]).map(({ name }) => name),
  read: (names) => (Array.isArray(names) ? names : []).map((name: string) => ({ id: 0, name })),
};

/**
 * The fields of a lead. Their rows make the bodies of all three calls, read those that still wait, and turn a creation that
 * was edited on its way into an update.
 *
 * A new field also needs a member in `LeadModel`, not an optional one, so that the compiler asks for the place where the
 * server's record is read; a control in `leads/lead-form/lead-form-fields.ts`, and its name for the
 * dialog "clashes" in `leads/shared-lead.service.ts`. The lead's profile is in `clients/projects/lead-tab/`. In `server/leads/`,
 * `create`, `update` and `addLead` store it (`tables.ts`), and `leadRow` in `leads.rows.ts` sends it (`records.ts`); leads are also made in `server/clients/clients.ts` and `server/estimates/estimates.copy.ts`.
 */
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

/** The fields of a lead's address, which are sent together or not at all. */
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

/** The fields that say who has referred the client, which are sent together or not at all. */
export const referralFields = {
  refferedBy: ['reffered', 'reffered', 'reffered'],
  refferedClientId: ['lead_reffered_client', 'lead_reffered_client', 'reff_id'],
  refferedEmployeeId: ['lead_reffered_user', 'lead_reffered_user', 'reff_id'],
  refferedComment: ['lead_reffered_other', 'lead_reffered_other', 'other_comment'],
} as const satisfies Fields;

/**
 * The fields of a client. A new field also needs its server's name in `clientNames` (`client.model.ts`), and the compiler
 * then asks for it in `clients/client-payload.ts` and `clients/shared-client.service.ts`. It has a control in
 * `clients/client-form/client-form-fields.ts`, and is shown in `clients/profile/info/client-profile-info.component.html`.
 * The server's part is in `server/clients/`: wherever `brand` stands there. If a search is to find clients by it:
 * `texts` in `clients/client.service.ts`, and `book` in `server/clients/clients.ts`.
 */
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

/** The members of a client's tax, and of the tax of the first lead. */
export const taxFields = {
  name: ['', 'client_tax_name', 'lead_tax_name'],
  rate: ['', 'client_tax_rate', 'lead_tax_rate'],
  value: ['', 'client_tax_value', 'lead_tax_value'],
} as const satisfies Fields;

/** The members that a body of the call "update" has for some fields. */
export type SavedMember<Rows extends Fields> = Exclude<Rows[keyof Rows][1], ''>;

const COLUMNS = { create: 0, update: 1, withClient: 2 } as const;

/** Writes values into a body, without those that are undefined. Of two fields with the same name, the first value counts. */
export function bodyOf(values: object, fields: Fields, call: SavingCall): Payload {
  const body: Payload = {};
  for (const [member, row] of Object.entries(fields)) {
    const [name, value] = [row[COLUMNS[call]], (values as Payload)[member]];
    if (name && value !== undefined) body[name] ??= row[3] ? row[3].write(value) : value;
  }
  return body;
}

/** Reads from a body what `bodyOf` has written. */
export function valuesIn<Table extends Fields>(
  body: Payload,
  fields: Table,
  call: SavingCall,
): Partial<Record<keyof Table, unknown>> {
  const values = Object.entries(fields).map(([member, row]) => {
    const sent = body[row[COLUMNS[call]] ?? ''];
    return [member, row[3] && sent !== undefined ? row[3].read(sent) : sent];
  });
  return Object.fromEntries(values) as Partial<Record<keyof Table, unknown>>;
}

const allOfLead = { ...leadFields, ...placeFields, ...referralFields };
export type LeadField = keyof typeof allOfLead;

/** Reads all fields of a lead from a body. */
export const leadIn = (body: Payload, call: SavingCall) => valuesIn(body, allOfLead, call);
