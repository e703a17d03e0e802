import { CLIENT_TEMPLATES, type MailDetails } from '../messaging/mail';
import type { TaskModel } from '../company/models/task.model';

const reminders = ['client_schedule_appointment', 'estimator_schedule_appointment'];

/** Templates by the type of message, with the one for the client first. */
const TEMPLATES = {
  ...CLIENT_TEMPLATES,
  reminder: { email: reminders, sms: reminders },
};

export type TaskMailKind = keyof typeof TEMPLATES;

/**
 * Inputs of the dialog "email" for a message about a task: the estimate, an invoice, or a reminder of the appointment.
 */
export function taskMail(
  task: TaskModel,
  kind: TaskMailKind,
  invoiceId?: number,
): { templates: { email: string[]; sms: string[] }; mail: MailDetails } {
  const { _id, clientId, estimateId, estimatorEmail, estimatorPhone, projectContact } = task;
  const clientEmail = projectContact?.email || task.clientEmail || null;
  const clientPhone = projectContact?.phone || task.clientPhone || null;
  const { email, sms } = TEMPLATES[kind];
  const first = clientId ? 0 : 1;
  return {
    templates: { email: email.slice(first), sms: sms.slice(first) },
    mail: {
      entityType: 'task',
      entityId: kind === 'reminder' ? _id : estimateId,
      taskId: _id,
      clientId: clientId || undefined,
      leadId: task.leadId || undefined,
      invoiceId,
      emails: [clientEmail || estimatorEmail].flatMap((email) => email || []),
      phones: [clientPhone || estimatorPhone].flatMap((phone) => phone || []),
      clientEmail,
      clientPhone,
      estimatorEmail: estimatorEmail || null,
      estimatorPhone: estimatorPhone || null,
    },
  };
}
