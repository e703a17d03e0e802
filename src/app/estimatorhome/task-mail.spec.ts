/*
 * Checks which templates, recipients and record ids taskMail gives for an estimate, a reminder and
 * invoices. One complete task serves as the base. Tests that need another case spread it into a
 * copy, so no test changes it for the next.
 */
import { expect, test } from 'vitest';
import type { TaskModel } from '../company/models/task.model';
import { taskMail } from './task-mail';

const task = {
  ...{ _id: 7, estimateId: 30, clientId: 10 },
  ...{ clientEmail: 'client@example.com', clientPhone: '1' },
  ...{ estimatorEmail: 'estimator@example.com', estimatorPhone: '2' },
} as TaskModel;

test('an estimate goes to the contact of the project', () => {
  const projectContact = { email: 'site@example.com' };
  const { templates, mail } = taskMail({ ...task, projectContact }, 'estimate');
  expect(templates).toEqual({ email: ['new_estimate_for'], sms: ['new_estimate_sms'] });
  expect(mail).toMatchObject({ entityType: 'task', entityId: 30, taskId: 7, clientId: 10 });
  // The contact has an email address but no phone, and each falls back by itself: the phone is
  // still '1' from the task.
  expect([mail.emails, mail.phones]).toEqual([['site@example.com'], ['1']]);
});

test('without a client only the estimator is reminded', () => {
  // An empty clientId makes taskMail skip the first template of each list, which is the client's.
  const own = { ...task, clientId: '', clientEmail: '', clientPhone: '' } as TaskModel;
  const { templates, mail } = taskMail(own, 'reminder');
  expect(templates.email).toEqual(['estimator_schedule_appointment']);
  // A reminder is about the task, so entityId is 7 and not the estimate's 30.
  expect(mail).toMatchObject({ entityId: 7, clientEmail: null, clientPhone: null });
  expect([mail.emails, mail.phones]).toEqual([['estimator@example.com'], ['2']]);
});

test('each invoice is sent by itself, and a failed mail leads back to the task', () => {
  const [open, paid] = [taskMail(task, 'invoice', 40), taskMail(task, 'paidInvoice', 41)];
  expect(open.templates).toEqual({
    email: ['invoice_for_tree_services'],
    sms: ['new_invoice_sms'],
  });
  expect(paid.templates).toEqual({ email: ['invoice_paid_thanks'], sms: [] });
  expect([open.mail.invoiceId, paid.mail.invoiceId]).toEqual([40, 41]);
  expect(open.mail).toMatchObject({ entityType: 'task', entityId: 30, taskId: 7 });
});
