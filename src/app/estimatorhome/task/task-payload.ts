import type { Task } from '../../../../server/estimatorhome/records';
import { areIdsEqual } from '../../core/records';
import { convertAddress } from '../../core/text';
import { addressOf } from '../../leads/lead-form/lead-form-rules';
import { saysSame } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/queue/offline-request';
import { type ClientModel, tagsOfClient } from '../../company/models/client.model';
import type { LeadModel, RawLead } from '../../company/models/lead.model';
import { clearUndefined, type Raw } from '../../company/models/raw';
import { type TaskValues, variantOf } from './task-rules';

type Client = Partial<ClientModel>;
type Lead = Partial<LeadModel>;
export type Place = Partial<
  Record<'address' | 'city' | 'state' | 'zip' | 'country', string | null>
> &
  Partial<Record<'latitude' | 'longitude', string | number | null>>;

/** Converts a task to the values of its form. */
export function taskValues(
  task: Raw<Task>,
  office: string,
  leadOf: (lead: RawLead) => LeadModel,
): TaskValues {
  const clock = (time?: string | null) => time?.split(' ')[1]?.slice(0, 5) ?? '';
  const place = {
    address: task.task_address ?? '',
    city: task.task_city ?? '',
    state: task.task_state ?? '',
    zip: task.task_zip ?? '',
    latitude: task.task_latitude ?? 0,
    longitude: task.task_longitude ?? 0,
  };
  const client = {
    _id: Number(task.client_id),
    name: task.client_name,
    type: Number(task.client_type),
    primaryContact: { name: task.cc_name, email: task.cc_email, phone: task.cc_phone },
    ...place,
  } as Partial<ClientModel>;
  return {
    type: Number(task.task_category),
    assigned_id: Number(task.ass_id) || null,
    details: task.task_desc ?? '',
    start_date: [task.task_date_clear ?? ''],
    start_time: clock(task.task_start_date),
    end_time: clock(task.task_end_date),
    client: task.client_id ? client : null,
    lead: task.lead ? leadOf(task.lead) : null,
    office_task: !task.client_id && !!office && task.task_address === office,
    address: addressOf(place),
  };
}

/** Request body of `/tasks/create_task`; with `task_id` and `status`, that of `/leads/update_task`. */
export type TaskSavePayload = ReturnType<typeof taskPayload>;

/**
 * Converts the form's values to the request body. A busy time has neither a client nor a place, even if these were
 * chosen before. `isAgain`: an edited task that was cancelled or done is planned again.
 */
export function taskPayload(values: TaskValues, edited?: Raw<Task>, isAgain = false) {
  const variant = variantOf(values);
  const client = variant === 'client' ? values.client : undefined;
  const lead = client && values.lead?._id ? values.lead : undefined;
  return clearUndefined({
    anytime: false,
    category: Number(values.type) || 0,
    assigned_id: String(values.assigned_id),
    start_date: values.start_date[0],
    start_time: values.start_time,
    end_time: values.end_time,
    description: values.details,
    office_task: variant === 'default' && values.office_task,
    ...placeBody(lead?.address ? lead : (client ?? (variant === 'default' ? values.address : {}))),
    full_address: variant === 'default' ? values.address.fullAddress : undefined,
    client_id: client ? String(client._id) : undefined,
    task_client: client ? clientRecord(client) : undefined,
    lead_id: lead?._id,
    task_lead: lead && leadRecord(lead),
    task_id: edited?.task_id ?? undefined,
    status: isAgain ? 'new' : (edited?.task_status ?? undefined),
  });
}

/** Fields that say for whom a task is, and where. They are merged together. */
export const WHERE = [
  ...['client_id', 'lead_id', 'task_client', 'task_lead', 'office_task', 'full_address'],
  ...['address', 'city', 'state', 'zip', 'country', 'lat', 'lng'],
] as const;

/** Whether two bodies are about the same task: for the same people, at the same time, with the same words. */
export const isSameTask = (one: Payload, other: Payload): boolean =>
  [
    ...['category', 'assigned_id', 'client_id', 'lead_id'],
    ...['start_date', 'start_time', 'end_time', 'description'],
  ].every((name) => saysSame(one[name], other[name]));

/** Uses the place of `other` if client and lead are the same, as the place depends on these and isn't a change then. */
export function withPlaceOf(other: Payload, body: Payload): Payload {
  const isSame = ['client_id', 'lead_id'].every((id) => saysSame(body[id], other[id]));
  if (!body.client_id || !isSame) return body;
  return { ...body, ...Object.fromEntries(WHERE.map((name) => [name, other[name]])) };
}

/** All fields of a place, even empty ones, so that nothing of a task's former place is kept. */
export const placeBody = ({ address, city, state, zip, country, latitude, longitude }: Place) => ({
  address: address ?? '',
  city: city ?? '',
  state: state ?? '',
  zip: zip ?? '',
  country: country ?? '',
  lat: Number(latitude) || 0,
  lng: Number(longitude) || 0,
});

/** The fields for the client that a new or changed task needs until the server sends its own record. */
function clientRecord(client: Client) {
  const { address, city, state, zip, additionalInfo, primaryContact, contacts, tax } = client;
  const primary = contactRecord(primaryContact ?? {});
  return {
    client_id: client._id,
    client_name: client.name,
    client_type: client.type,
    client_brand_id: client.brandId,
    client_address: address,
    client_city: city,
    client_state: state,
    client_zip: zip,
    client_country: client.country,
    client_main_intersection: additionalInfo,
    client_lat: client.latitude,
    client_lng: client.longitude,
    full_address: convertAddress(address, city, state, zip, additionalInfo),
    cc_name: primary.cc_name,
    cc_email: primary.cc_email,
    cc_phone: primary.cc_phone,
    client_contact: primary,
    primary_contact: primary,
    contacts: (contacts ?? []).map(contactRecord),
    client_tax_name: tax?.name,
    client_tax_value: tax?.value,
    client_tax_rate: tax?.rate,
    tags: tagsOfClient(client),
  };
}

const contactRecord = ({
  _id,
  name,
  email,
  phone,
  title,
}: NonNullable<ClientModel['primaryContact']>) => ({
  cc_id: _id,
  cc_name: name,
  cc_email: email,
  cc_phone: phone,
  cc_title: title,
});

const leadRecord = (lead: Lead) => ({
  lead_id: lead._id,
  lead_no: lead.no,
  lead_address: lead.address,
  lead_city: lead.city,
  lead_state: lead.state,
  lead_zip: lead.zip,
  lead_country: lead.country,
  lead_add_info: lead.additionalInfo,
  latitude: lead.latitude,
  longitude: lead.longitude,
});

/** Applies a queued change to a cached task, so that the user can continue from it. */
export function editedTask(
  task: Raw<Task>,
  payload: TaskSavePayload,
  category_name: string,
  assignee: string,
): Raw<Task> {
  const { category, start_date: day, task_client: client, task_lead: lead } = payload;
  const [start, end] = [payload.start_time, payload.end_time].map((time) => `${time}:00`);
  const isSameLead = areIdsEqual(lead?.lead_id, task.task_lead_id);
  return {
    ...task,
    task_category: category,
    category_id: category,
    category_name,
    task_desc: payload.description,
    task_status: payload.status ?? task.task_status,
    task_date: day,
    task_date_clear: day,
    task_start: start,
    task_end: end,
    task_start_date: `${day} ${start}`,
    task_end_date: `${day} ${end}`,
    task_address: payload.address,
    task_city: payload.city,
    task_add_info: '',
    task_state: payload.state,
    task_zip: payload.zip,
    task_latitude: payload.lat,
    task_longitude: payload.lng,
    ass_id: Number(payload.assigned_id),
    task_assigned_user: Number(payload.assigned_id),
    ass_firstname: assignee,
    ass_lastname: '',
    client_id: client?.client_id ?? '',
    client_name: client?.client_name,
    client_type: client?.client_type as Task['client_type'],
    cc_name: client?.cc_name,
    cc_email: client?.cc_email,
    cc_phone: client?.cc_phone,
    task_lead_id: lead?.lead_id ?? '',
    ...(!isSameLead && {
      client_contact: null,
      estimate: null,
      estimate_id: '',
      lead: (lead ?? null) as Raw<Task>['lead'],
      lead_status_estimated: 0,
      lead_address: lead?.lead_address ?? '',
      lead_city: lead?.lead_city ?? '',
      lead_state: lead?.lead_state ?? '',
      lead_zip: lead?.lead_zip ?? '',
      latitude: Number(lead?.latitude) || payload.lat,
      longitude: Number(lead?.longitude) || payload.lng,
    }),
  };
}
