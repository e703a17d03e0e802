/*
 * Turns a task record of the server into the app's. One table of names drives both the type and
 * the copying of plain fields; ids, times, the estimate and the contact are worked out one by one.
 */
import type { Task } from '../../../../server/estimatorhome/records';
import { ContactModel, getFormattedContact } from './contact.model';
import { Raw, Renamed, renameFields } from './raw';

/**
 * The app's name stands left, the server's right. A row added here extends `TaskModel` and is
 * copied by `renameFields`, with no conversion of the value.
 */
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

export function getFormattedTask(raw: Raw<Task>): TaskModel {
  // Start and end share the task's one date. Empty parts are left out: "09:30:00" follows the date
  // after a space, without a time the date stands alone, and with neither the result is "".
  const at = (time: string | null | undefined) => [raw.task_date, time].filter(Boolean).join(' ');
  // The estimate's id is the first of three places that isn't empty or 0: the task, its estimate,
  // its lead's estimate.
  return {
    _id: Number(raw.task_id),
    ...renameFields(raw, taskNames),
    category: Number(raw.task_category),
    startDate: at(raw.task_start),
    endDate: at(raw.task_end),
    estimatorId: Number(raw.task_assigned_user),
    estimateId:
      raw.estimate_id || raw.estimate?.estimate_id || raw.lead?.estimate?.estimate_id || undefined,
    projectContact: raw.client_contact ? getFormattedContact(raw.client_contact) : undefined,
  };
}
