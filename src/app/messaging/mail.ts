import type { EmailTemplate, SmsResult } from '../../../server/messaging/records';
import { isRecord } from '../core/records';

type Id = number | string;

/** A message about a record. Who opens the e-mail dialog fills what they know; the dialog reads and writes it in place. */
export interface MailDetails {
  entityType?: 'job' | 'estimate' | 'invoice' | 'task' | 'client' | 'workorder';
  entityId?: Id;
  clientId?: Id;
  leadId?: Id;
  /** Where the work is, for those who know no lead. */
  leadAddress?: string;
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
  /** Some openers give it as a list. */
  from?: string | string[];
  subject?: string;
  text?: string;
  isAttachPDF?: boolean;
  isAddLikeBlock?: boolean;
  clientEmail?: string | null;
  clientPhone?: string | null;
  estimatorEmail?: string | null;
  estimatorPhone?: string | null;
  /** Openers may add members of their own. */
  [more: string]: unknown;
}

/** The company's templates that bring a client an estimate, an invoice or thanks for paying it. */
export const CLIENT_TEMPLATES: Record<
  'estimate' | 'invoice' | 'paidInvoice',
  { email: string[]; sms: string[] }
> = {
  estimate: { email: ['new_estimate_for'], sms: ['new_estimate_sms'] },
  invoice: { email: ['invoice_for_tree_services'], sms: ['new_invoice_sms'] },
  paidInvoice: { email: ['invoice_paid_thanks'], sms: [] },
};

/** What leads back to the record when its e-mail couldn't be delivered. */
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

/** The texts of a list that hold anything. */
export const trim = (list: unknown): string[] =>
  (Array.isArray(list) ? list : [])
    .filter((entry) => typeof entry === 'string')
    .map((entry) => entry.trim())
    .filter(Boolean);

/** What a filled template says. */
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

/** The body of a request that sends an e-mail. `more` stands first, and gives way to the mail's own members. */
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

/** What the server says of each number, in their order. */
export function smsResults(reply: unknown): SmsResult[] {
  const errors = isRecord(reply) ? reply.errors : [];
  return Array.isArray(errors) ? errors.filter(isRecord as (it: unknown) => it is SmsResult) : [];
}

/** Whether HTML shows nothing. */
export const isBlank = (html = '') =>
  !/<(img|hr)\b/i.test(html) && !html.replace(/<[^>]*>|&nbsp;|\s/g, '');
