import type { EmailTemplate } from '../../../server/messaging/records';
import { isRecord } from '../core/records';
import type { Payload } from '../offline/queue/offline-request';
import type { Call } from '../offline/queue/temporary-ids';
import {
  emailTemplate,
  type LetterBasis,
  smsTemplate,
  type TemplateCall,
  type TemplateReply,
} from './company-text';
import { contentOf, emailPayload, getEmailFailPushData, type MailDetails } from './mail';
import type { RecipientKind } from './present-recipients';

/**
 * What a message rests on that follows the save of an estimate. It waits behind that, and the company's text is filled in
 * when it leaves.
 */
export interface UnwrittenMessage extends Payload {
  /** The estimate's total as the user has seen it: with another one nothing is sent. Null if they see no prices. */
  total: number | null;
  letter: LetterBasis['letter'];
  /**
   * Time of the last e-mail about the estimate that the user knows of; null if there was none, as the estimate is new. Undefined if it
   * makes no difference.
   */
  lastEmail?: string | null;
  seenContacts?: LetterBasis['seenContacts'];
  /** Which recipients the user has left as proposed, for an e-mail that they word themselves. */
  proposed?: RecipientKind[];
  /** Address of the sender for a template that names none; without it, the template's usual one. */
  from?: string;
}

export const isUnwritten = (seen: Payload): seen is UnwrittenMessage => 'total' in seen;

/** The bodies of such messages while they wait: who gets them, and what they are about. */
export function unwrittenEmail({ letter: { mail, templates } }: UnwrittenMessage) {
  const { to, id, system_label, client_id } = emailPayload(mail, templates.email?.[0]);
  return { to, id, system_label, client_id, app_data: { mail: getEmailFailPushData(mail) } };
}
export const unwrittenSms = ({ letter: { mail } }: UnwrittenMessage) => ({
  number: mail.phones ?? [],
  app_data: { mail: getEmailFailPushData(mail) },
});

const isSms = (body: Payload) => 'number' in body;

/** The records that a waiting body is about; by now by the server's ids. */
export const mailIn = ({ app_data }: Payload): MailDetails =>
  isRecord(app_data) && isRecord(app_data.mail) ? app_data.mail : {};

export function templateOf({ body }: Call, { letter }: UnwrittenMessage): TemplateCall {
  const { entityId: id, clientId: client_id, invoiceId: invoice_id } = mailIn(body);
  const { email = [], sms = [] } = letter.templates;
  return isSms(body)
    ? smsTemplate(sms[0], invoice_id ?? id, letter.mail.emails)
    : emailTemplate({ system_label: email[0], client_id, id, invoice_id });
}

/** The message with the company's text. */
export function written(body: Payload, text: TemplateReply, { from }: UnwrittenMessage): Payload {
  if (isSms(body)) {
    const { app_data: _, ...sms } = body;
    return { ...sms, message: text.sms_text };
  }
  const content = contentOf(text as EmailTemplate);
  if (from !== undefined) content.from = text.email_static_sender || from || content.from;
  const mail = { ...content, ...mailIn(body), emails: body.to as string[] };
  return { ...body, ...emailPayload(mail, body.system_label as string) };
}
