/** E-mails and text messages to clients. Nothing leaves the machine: they go to the outbox. */
import { forFieldWorkers } from '../core/access.ts';
import { now } from '../core/clock.ts';
import {
  type Actor,
  type Body,
  type CallRequest,
  type Domain,
  Refusal,
  Reply,
  type Temporary,
  text,
} from '../core/domain.ts';
import { idOf, isOn, listOf, objectOf } from '../core/fields.ts';
import type { DateTime, Html } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';
import { setEstimateStatus } from '../estimates/estimates.changes.ts';
import { setInvoiceStatus } from '../clients/invoices/invoices.changes.ts';
import { isTemporary, realId, recall } from '../offline/temporary-ids.ts';
import { company } from '../company/company.ts';
import { estimateStatuses, invoiceStatuses, workorderStatuses } from '../company/statuses.ts';
import { workorders } from '../workorders/tables.ts';
import { setWorkorderStatus } from '../workorders/workorders.changes.ts';
import { emails } from './emails.ts';
import { addNote } from './notes.ts';
import { outbox, sendEmail } from './outbox.ts';
import { sendPush } from './push.ts';
import type { SmsResult } from './records.ts';
import { isAboutInvoice, type Topic, topicOf } from './topic.ts';

/**
 * One row for each number that a message went out to; refused numbers leave none.
 */
interface StoredSms extends Row {
  /** The phone number as it was typed. */
  number: string;
  message: string;
  user: number;
  created: DateTime;
}

export const textMessages = table<StoredSms>('text_messages');

export const mailDomain: Domain = {
  calls: {
    'POST /templates/sendEmail': forFieldWorkers(sendTemplate),
    'POST /templates/sendSms': forFieldWorkers(sendSms),
  },
};

const isAddress = (address: string) => /^[^\s@,;<>]+@[^\s@,;<>]+\.[^\s@,;<>]+$/.test(address);

/** Converts HTML, such as that of an e-mail, into plain text. */
export const plainText = (html: Html): string =>
  html
    .replace(/<(style|script|head)\b.*?<\/\1>/gis, '')
    // an editor leaves its first line without an element
    .replace(/(?<=[^\s>])<(p|div|ul|ol|table|h\d)\b[^>]*>/gi, '\n')
    .replace(/<br\b[^>]*>|<\/(p|div|li|tr|h\d)>/gi, '\n')
    .replace(/<[^>]*>/g, '')
    .replaceAll('&nbsp;', ' ')
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replaceAll('&quot;', '"')
    .replaceAll('&amp;', '&')
    .trim();

export interface Mail {
  from: string;
  to: string[];
  cc: string[];
  bcc: string[];
  subject: string;
  body: Html;
  attachment?: boolean;
}

/**
 * Sends an e-mail to a client, adds it to the client's notes and to the record's e-mails, and changes the record's
 * status. Returns false when it can't be delivered.
 */
export function mailClient(actor: Actor, topic: Topic, mail: Mail): boolean {
  const { store } = actor;
  const { client, lead, estimate, invoice } = topic;
  const { to, subject, body } = mail;
  const words = plainText(body);
  sendEmail(store, to.join(', '), subject, words, mail);

  if (client) {
    // The invoice goes before its estimate when the topic has both, as it does for the stored
    // e-mail and the change of status below.
    const about = invoice
      ? ({ type: 'Invoice', id: invoice.id } as const)
      : estimate && ({ type: 'Estimate', id: estimate.id } as const);
    addNote(actor, {
      client: client.id,
      lead: lead?.id ?? null,
      kind: 'email',
      subject: about ?? null,
      words: `To ${to.join(', ')}: ${subject}\n\n${words}`,
    });
  }

  // Delivery is simulated: one address that starts with "bounce", also among cc and bcc, makes the
  // whole mail fail. The note, the stored e-mail and the new status follow all the same.
  const arrives = ![...to, ...mail.cc, ...mail.bcc].some((address) => /^bounce/i.test(address));
  if (invoice || estimate) {
    // Just one of the two ids is set, so a mail about an invoice isn't listed at the estimate as
    // well.
    store.add(emails, {
      estimate: invoice ? null : estimate!.id,
      invoice: invoice?.id ?? null,
      to,
      subject,
      state: arrives ? 'delivered' : 'bounce',
      created: now(),
      time: Date.now(),
    });
  }
  // Only a record in its default status moves on to "sent". A second mail therefore changes
  // nothing, and an accepted estimate isn't set back. A mail about an invoice leaves the
  // estimate's status alone.
  if (invoice) {
    const statuses = invoiceStatuses(store);
    if (statuses.is(invoice.status, 'default')) {
      setInvoiceStatus(actor, invoice, statuses.first('sent'));
    }
  } else if (estimate) {
    const statuses = estimateStatuses(store);
    if (statuses.is(estimate.status, 'default')) {
      setEstimateStatus(actor, estimate, statuses.first('sent'));
    }
  }
  return arrives;
}

/** Fields of `app_data.mail` that contain a record's id. */
const namedRecords: Record<string, Temporary> = {
  clientId: 'client',
  leadId: 'lead',
  invoiceId: 'invoice',
  workorderId: 'workorder',
  taskId: 'task',
};

/** Replaces a temporary id, whatever kind of record it belongs to. A job's real id looks like a temporary one. */
function realIdOf(actor: Actor, id: unknown, isJob: boolean): number {
  // Real ids and those of jobs are returned as they are; without the exception a job would be
  // looked up as a record made offline.
  if (!isTemporary(id) || isJob) return idOf(id);
  // The id doesn't tell its kind, so each kind is tried in turn. The client comes last, through
  // realId, which also deals with an id that none of them knows.
  const kinds = ['estimate', 'task', 'lead'] as const;
  const known = kinds.map((kind) => recall(actor, kind, id)).find(Boolean);
  return known ?? realId(actor, 'client', id);
}

/** Data that the app gets back when the mail can't be delivered, with real ids. */
function appData(request: CallRequest): Body {
  // Copied because the ids are replaced in place, and the request's own body should keep what the
  // app sent.
  const mail = { ...objectOf(objectOf(request.body.app_data).mail) };
  for (const [member, kind] of Object.entries(namedRecords)) {
    if (isTemporary(mail[member])) mail[member] = realId(request, kind, mail[member]);
  }
  // Handled apart from the named fields because its kind depends on the entity type.
  if (isTemporary(mail.entityId))
    mail.entityId = realIdOf(request, mail.entityId, isAboutJob(mail));
  return mail;
}

const isAboutJob = ({ entityType }: Body) => entityType === 'job' || entityType === 'workorder';

function checkMail({ from, to, cc, bcc, subject, body }: Mail): void {
  const errors: Record<string, string> = {};
  // The lists are checked together and the first wrong address is reported under "to", even if it
  // stands in cc or bcc.
  const wrong = [...to, ...cc, ...bcc].find((address) => !isAddress(address));
  if (!to.length) errors.to = 'The address is missing';
  else if (wrong) errors.to = `"${wrong}" is not an e-mail address`;
  if (!isAddress(from)) errors.from = 'The sender is missing';
  if (!subject.trim()) errors.subject = 'The subject is missing';
  // A mail that consists of just an image is accepted, although its plain text is empty.
  if (!plainText(body) && !/<img\b/i.test(body)) errors.body = 'The text is missing';
  const [first] = Object.values(errors);
  // Sent with HTTP status 200: the app learns of the refusal from the body, which has the first
  // error as its message and all of them by field.
  if (first) throw new Refusal(200, first, { errors });
}

function sendTemplate(request: CallRequest): void {
  const { store, user, body } = request;
  const addresses = (sent: unknown) => listOf(sent).map((one) => text(one).trim());
  const mail: Mail = {
    from: addresses(body.from)[0] ?? '',
    to: addresses(body.to),
    cc: addresses(body.cc),
    bcc: addresses(body.bcc),
    subject: text(body.subject),
    body: text(body.body),
    attachment: isOn(body.attach_pdf),
  };
  // Comes before the topic is looked up, so a mail with a mistake changes nothing.
  checkMail(mail);

  const data = appData(request);
  const { entityType } = data;
  // The entity type decides if it names an invoice or an estimate; otherwise the label of the
  // template does. A mail with type "estimate" and a label for invoices is about the estimate.
  const isInvoice =
    entityType === 'invoice' ||
    (entityType !== 'estimate' && isAboutInvoice(text(body.system_label)));
  // The data in app_data goes first, and the outer fields of the request fill in what it lacks.
  // With an empty `mail` object, the id comes from body.id.
  const topic = topicOf(store, {
    id: idOf(data.entityId) || realIdOf(request, body.id, isAboutJob(data)),
    invoice: idOf(data.invoiceId),
    client: idOf(data.clientId) || idOf(body.client_id),
    workorder: idOf(data.workorderId) || idOf(objectOf(body.callback_args).wo_id),
    isInvoice,
  });
  // A mail that bounces doesn't make the request fail. Its sender gets a notification instead,
  // with the data that the app sent along and real ids in it.
  if (!mailClient(request, topic, mail)) {
    sendPush(store, user.id, {
      action: 'Email/fail',
      message: { body: `Your e-mail to ${mail.to.join(', ')} could not be delivered` },
      params: { mail: data },
    });
  }
  // Happens whether or not the mail was delivered.
  if (body.callback === 'set_wo_pending') setPending(request);
}

function setPending(request: CallRequest): void {
  const { store, body } = request;
  const id = realId(request, 'workorder', objectOf(body.callback_args).wo_id);
  const workorder = store.get(workorders, id);
  const pending = company(store).workorder_statuses.find(
    ({ wo_status_name }) => wo_status_name === 'Pending',
  );
  // a letter must not take a finished one back, which would delete its invoices
  const isFinished = workorderStatuses(store).is(workorder?.status ?? 0, 'finished');
  // Without such a work order, or without a status named "Pending", nothing happens and the
  // request still succeeds, since the mail has gone out by now.
  if (workorder && pending && !isFinished)
    setWorkorderStatus(request, workorder, pending.wo_status_id);
}

function sendSms({ store, user, body }: CallRequest): Reply {
  const message = text(body.message);
  const numbers = listOf(body.number).map(text);
  if (!message.trim() || !numbers.length)
    throw new Refusal(400, 'The number or the text is missing');
  // Each number gets its own result, so a wrong one doesn't hold up the others.
  const errors = numbers.map((number): SmsResult => {
    // Leaves out the extension and then all but the digits: "705-555-0123 #12" gives 7055550123,
    // which is long enough with 10 digits.
    const digits = number.replace(/#.*/, '').replace(/\D/g, '');
    if (digits.length < 7) return { error: `"${number}" is not a phone number` };
    if (digits.endsWith('0000')) return { error: `${number} cannot receive text messages` };
    // Stored twice: this row supplies the id for the app's answer, and the outbox shows the
    // message as sent.
    const { id } = store.add(textMessages, { number, message, user: user.id, created: now() });
    const sent = new Date().toISOString();
    store.add(outbox, { sent, kind: 'sms', to: number, subject: 'Text message', text: message });
    return { message: { sms_id: id } };
  });
  // True if at least one message went out. Despite its name, `errors` also holds the results of
  // those that succeeded.
  return new Reply({ status: errors.some((one) => 'message' in one), errors });
}
