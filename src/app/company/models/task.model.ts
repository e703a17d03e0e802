import type { Task } from '../../../../server/estimatorhome/records';
import { areIdsEqual } from '../../core/records';
import { ContactModel, getFormattedContact } from './contact.model';
import type { LeadModel } from './lead.model';
import { Raw, Renamed, renameFields } from './raw';

const taskNames = {
  status: 'task_status',
  date: 'task_date',
  address: 'task_address',
  city: 'task_city',
  state: 'task_state',
  zip: 'task_zip',
  latitude: 'task_latitude',
  longitude: 'task_longitude',
  additionalInfo: 'task_add_info',
  description: 'task_desc',
  leadId: 'task_lead_id',
  clientId: 'client_id',
  clientEmail: 'cc_email',
  clientPhone: 'cc_phone',
  estimatorEmail: 'user_email',
  estimatorPhone: 'emp_phone',
} as const;

/** A task of an estimator, or a time at which they are busy. */
export interface TaskModel extends Renamed<Task, typeof taskNames> {
  _id: number;
  category: number;
  /** Start of the task as "YYYY-MM-DD HH:mm:ss", in the company's zone. */
  startDate: string;
  endDate: string;
  estimatorId: number;
  estimateId?: number;
  projectContact?: Partial<ContactModel>;
}

/**
 * Where a task is. A visit is where its lead is: the task's own address is a copy, and stays as it was when the lead's is
 * corrected.
 */
export function placeOf(task: Raw<Task>) {
  const lead = task.task_lead_id && [task.lead, task].find((one) => one?.lead_address);
  return lead
    ? {
        address: lead.lead_address,
        city: lead.lead_city,
        state: lead.lead_state,
        zip: lead.lead_zip,
        latitude: lead.latitude,
        longitude: lead.longitude,
        additionalInfo: 'lead_add_info' in lead ? lead.lead_add_info : task.task_add_info,
      }
    : {
        address: task.task_address,
        city: task.task_city,
        state: task.task_state,
        zip: task.task_zip,
        latitude: task.task_latitude,
        longitude: task.task_longitude,
        additionalInfo: task.task_add_info,
      };
}

const placeIn = ({
  address,
  city,
  state,
  zip,
  additionalInfo,
  latitude,
  longitude,
}: LeadModel) => ({
  ...{ address, city, state, zip, additionalInfo },
  latitude: Number(latitude),
  longitude: Number(longitude),
});

/** A task whose lead has got another address on this device. */
export function withLeadAt<T extends Raw<Task>>(task: T, now: LeadModel): T {
  const { additionalInfo, ...place } = placeIn(now);
  const { address, city, state, zip } = place;
  const own = { lead_address: address, lead_city: city, lead_state: state, lead_zip: zip };
  return { ...task, lead: { ...task.lead, ...place, ...own, lead_add_info: additionalInfo } };
}

/** The tasks of a client, each where its lead is now. */
export const tasksAtLeads = (tasks: TaskModel[] = [], leads: LeadModel[] = []): TaskModel[] =>
  tasks.map((task) => {
    const lead = leads.find(({ _id }) => areIdsEqual(_id, task.leadId));
    return lead?.address ? { ...task, ...placeIn(lead) } : task;
  });

export function getFormattedTask(raw: Raw<Task>): TaskModel {
  const at = (time: string | null | undefined) => [raw.task_date, time].filter(Boolean).join(' ');
  return {
    _id: Number(raw.task_id),
    ...renameFields(raw, taskNames),
    ...placeOf(raw),
    category: Number(raw.task_category),
    startDate: at(raw.task_start),
    endDate: at(raw.task_end),
    estimatorId: Number(raw.task_assigned_user),
    estimateId:
      raw.estimate_id || raw.estimate?.estimate_id || raw.lead?.estimate?.estimate_id || undefined,
    projectContact: raw.client_contact ? getFormattedContact(raw.client_contact) : undefined,
  };
}
