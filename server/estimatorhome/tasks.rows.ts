/** Tasks in the form in which replies contain them: a flat record with their people, client and lead. */
import { contactRow } from '../clients/clients.rows.ts';
import { clients, contacts } from '../clients/tables.ts';
import { type Reader, textFlag } from '../core/domain.ts';
import { estimates } from '../estimates/tables.ts';
import { leadRow } from '../leads/leads.rows.ts';
import { leads } from '../leads/tables.ts';
import { company } from '../company/company.ts';
import { estimateStatuses } from '../company/statuses.ts';
import { users } from '../signin/users.ts';
import type { Task } from './records.ts';
import type { StoredTask } from './tables.ts';

/**
 * Flattens a stored task for a reply. Several values go out under more than one name, such as the
 * assignee's id as `task_assigned_user` and `ass_id`, so a change to one of them has to be made to
 * its twins. Links that lead nowhere become '' or null in the reply.
 */
export function taskRow(reader: Reader, task: StoredTask): Task {
  const { store } = reader;
  const { day, start, end, place } = task;
  // A category that the company doesn't list leaves name and colour empty, while the id is still
  // sent.
  const category = company(store).task_categories.find((one) => one.category_id === task.category);
  const assignee = store.need(users, task.assignee);
  const creator = store.need(users, task.creator);
  // A task without a client or lead looks up id 0, which finds nothing, so the fields below fall
  // back to ''.
  const client = store.get(clients, task.client ?? 0);
  const project = store.get(leads, task.lead ?? 0);
  // Both forms of the lead are needed: the row fills the reply, and the stored record supplies the
  // place for the position.
  const lead = project && leadRow(reader, project);
  const estimate = store.get(estimates, lead?.estimate_id ?? 0);
  const primary = client && store.find(contacts, { client: client.id, primary: true });
  // The contact of the lead goes before the client's primary contact, which serves tasks that have
  // a client but no lead.
  const contact = lead?.contact ?? (primary ? contactRow(primary) : null);
  // The position follows the lead, while `task_address` and its neighbours keep what was stored
  // with the task. If a lead is moved to 0/0 later, `latitude` is 0 at once, without a change to
  // the task.
  const position = project?.place ?? place;

  return {
    task_id: task.id,
    task_status: task.status,
    task_category: task.category,
    category_id: task.category,
    category_name: category?.category_name ?? '',
    category_color: category?.category_color ?? '',
    task_desc: task.description,
    task_add_info: place.info,
    task_date: day,
    task_date_clear: day,
    task_start: start,
    task_end: end,
    task_start_date: `${day} ${start}`,
    task_end_date: `${day} ${end}`,
    task_date_created: task.created,
    task_address: place.address,
    task_city: place.city,
    task_state: place.state,
    task_zip: place.zip,
    task_latitude: place.lat,
    task_longitude: place.lng,
    task_assigned_user: assignee.id,
    ass_id: assignee.id,
    ass_firstname: assignee.firstname,
    ass_lastname: assignee.lastname,
    ass_email: assignee.email,
    ass_color: assignee.color,
    user_email: assignee.email,
    emp_phone: assignee.phone,
    firstname: creator.firstname,
    lastname: creator.lastname,
    client_id: client?.id ?? '',
    cc_client_id: client?.id ?? '',
    client_name: client?.name ?? '',
    client_type: client?.type ?? '',
    cc_name: contact?.cc_name ?? '',
    cc_email: contact?.cc_email ?? '',
    cc_phone: contact?.cc_phone ?? '',
    client_contact: contact,
    task_lead_id: lead?.id ?? '',
    lead: lead ?? null,
    lead_priority: lead?.priority ?? '',
    lead_call: lead?.call ?? '',
    lead_address: lead?.address ?? '',
    lead_city: lead?.city ?? '',
    lead_state: lead?.state ?? '',
    lead_zip: lead?.zip ?? '',
    latitude: position.lat,
    longitude: position.lng,
    lead_status_estimated: lead?.status.lead_status_estimated ?? 0,
    estimate_id: estimate?.id ?? '',
    estimate: estimate ? { estimate_id: estimate.id } : null,
    est_status_declined: textFlag(
      !!estimate && estimateStatuses(store).is(estimate.status, 'declined'),
    ),
  };
}
