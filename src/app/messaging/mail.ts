import type { EmailTemplate, SmsResult } from '../../../server/messaging/records';
import { isRecord } from '../core/records';

type Id = number | string;

/**
 * A message about a record. The caller of the e-mail dialog fills in what it knows; the dialog reads and changes it in
 * place.
 */
export interface MailDetails {
  entityType?: 'job' | 'estimate' | 'invoice' | 'task' | 'client' | 'workorder';
  entityId?: Id;
  clientId?: Id;
  leadId?: Id;
  /** Address of the work, for callers that don't know the lead. */
  leadAddress?: string | null;
  invoiceId?: Id;
  jobId?: Id;
  jobDate?: string;
  leaderId?: Id;
  taskId?: Id;
  teamId?: Id;
  date?: string;
  startTime?: string;
  workorderId?: Id;
  emails?: string[];
  phones?: string[];
  cc?: string[];
  bcc?: string[];
  /** Address of the sender; some callers pass a list. */
  from?: string | string[];
  subject?: string;
  text?: string;
  isAttachPDF?: boolean;
  isAddLikeBlock?: boolean;
  clientEmail?: string | null;
  clientPhone?: string | null;
  estimatorEmail?: string | null;
  estimatorPhone?: string | null;
  /** Callers may add further members. */
  [more: string]: unknown;
}

export interface MailTemplates {
  /** System labels of the e-mail templates. */
  email?: readonly string[];
  sms?: readonly (string | null)[];
  /** Ids of the company's own e-mail templates. */
  ids?: readonly number[];
}

/** Templates that bring a client an estimate, an invoice or thanks for paying it, by their system labels. */
export const CLIENT_TEMPLATES: Record<
  'estimate' | 'invoice' | 'paidInvoice',
  { email: string[]; sms: string[] }
> = {
  estimate: { email: ['new_estimate_for'], sms: ['new_estimate_sms'] },
  invoice: { email: ['invoice_for_tree_services'], sms: ['new_invoice_sms'] },
  paidInvoice: { email: ['invoice_paid_thanks'], sms: [] },
};

/**
 * Fields that are sent with an e-mail, so that the push message about a failed delivery can lead back to the record.
 */
export const emailFailPushKeys = [
  'entityType',
  'jobDate',
  'leadId',
  'clientId',
  'entityId',
  'invoiceId',
  'leaderId',
  'taskId',
  'teamId',
  'date',
  'startTime',
  'workorderId',
  'jobId',
] as const;

export function getEmailFailPushData(mail: MailDetails): Record<string, unknown> {
  return Object.fromEntries(
    emailFailPushKeys.map((key) => [key, mail[key]]).filter(([, value]) => value != null),
  );
}

/** Trims the texts of a list, and leaves out empty ones. */
export const trim = (list: unknown): string[] =>
  (Array.isArray(list) ? list : [])
    .filter((entry) => typeof entry === 'string')
    .map((entry) => entry.trim())
    .filter(Boolean);

/** Reads the fields of a message from a filled template. */
export function contentOf(template: EmailTemplate) {
  return {
    subject: template.email_template_title ?? '',
    text: template.email_template_text ?? '',
    from: template.email_from ?? '',
    cc: trim(template.email_static_cc?.split(',')),
    bcc: trim(template.email_static_bcc?.split(',')),
    isAttachPDF: Number(template.attach_pdf) === 1,
    isAddLikeBlock: !!template.add_like_block,
  } satisfies MailDetails;
}

/** Body of a request that sends an e-mail. The mail's own fields override those of `more`. */
export function emailPayload(mail: MailDetails, systemLabel?: string | null, more: object = {}) {
  const fields = {
    ...more,
    from: trim([mail.from].flat())[0] ?? '',
    to: mail.emails ?? [],
    cc: mail.cc ?? [],
    bcc: mail.bcc ?? [],
    subject: mail.subject ?? '',
    id: Number(mail.invoiceId ?? mail.entityId) || null,
    system_label: systemLabel,
    add_like_block: mail.isAddLikeBlock,
    attach_pdf: mail.isAttachPDF,
    client_id: mail.clientId ?? undefined,
  };
  return {
    ...fields,
    body: mail.text ?? '',
    app_data: { ...fields, mail: getEmailFailPushData(mail) },
  };
}

/** Reads the server's result for each phone number, in their order. */
export function smsResults(reply: unknown): SmsResult[] {
  const errors = isRecord(reply) ? reply.errors : [];
  return Array.isArray(errors) ? errors.filter(isRecord as (it: unknown) => it is SmsResult) : [];
}

/** Whether HTML shows nothing. */
export const isBlank = (html = '') =>
  !/<(img|hr)\b/i.test(html) && !html.replace(/<[^>]*>|&nbsp;|\s/g, '');
