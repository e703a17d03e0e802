/*
 * Turns a task into the templates, recipients and ids that the email dialog starts with. Contact
 * details of the client come before those of the estimator.
 */
import type { MailDetails } from '../../../messaging/mail';
import type { TaskModel } from '../../../signin/models/task.model';

/** Inputs of the dialog "email" about a task: it sends the estimate, or reminds of the appointment. */
export function taskMail(
  task: TaskModel,
  kind: 'estimate' | 'reminder',
): { templates: { email: string[]; sms: string[] }; mail: MailDetails } {
  const { _id, clientId, estimateId, estimatorEmail, estimatorPhone, projectContact } = task;
  // The project's contact wins over the task's own details. An empty text counts as missing, so it
  // falls through to the next one.
  const clientEmail = projectContact?.email || task.clientEmail || null;
  const clientPhone = projectContact?.phone || task.clientPhone || null;
  const reminders = ['client_schedule_appointment', 'estimator_schedule_appointment'];
  // Without a client, the first template is dropped and just the estimator's reminder is left.
  const reminder = clientId ? reminders : reminders.slice(1);
  // With neither a client's nor an estimator's address, `emails` is an empty list rather than one
  // holding null. The same goes for `phones`.
  return {
    templates:
      kind === 'estimate'
        ? { email: ['new_estimate_for'], sms: ['new_estimate_sms'] }
        : { email: reminder, sms: reminder },
    mail: {
      ...{ entityType: 'task', entityId: kind === 'estimate' ? estimateId : _id, taskId: _id },
      clientId: clientId || undefined,
      emails: [clientEmail || estimatorEmail].flatMap((email) => email || []),
      phones: [clientPhone || estimatorPhone].flatMap((phone) => phone || []),
      ...{ clientEmail, clientPhone },
      estimatorEmail: estimatorEmail || null,
      estimatorPhone: estimatorPhone || null,
    },
  };
}
