import type { RawEstimate } from '../company/models/estimate.model';
import type { RawInvoice } from '../company/models/invoice.model';
import { isTemporaryId } from '../core/records';
import type { ClashText } from '../offline/merge/shared-record';
import { lastEmailOf } from './email-states';
import type { MailDetails } from './mail';

/** How far the estimate or invoice of a letter has come. Another letter, or the client's answer, may make this one needless. */
export interface Progress {
  status: string;
  /** When the last e-mail about it left; "" if none has. */
  lastEmail: string;
}

/** Path of the estimate or invoice that a letter is about. Other letters have none, and neither has one that the server lacks. */
export function subjectPath({ entityType, entityId, invoiceId }: MailDetails): string | undefined {
  const id = invoiceId ?? entityId;
  const isKnown = entityType === 'estimate' || entityType === 'invoice';
  if (!isKnown || !id || isTemporaryId(id)) return undefined;
  return `/${invoiceId ? 'invoices' : 'estimates'}/fetch/${id}`;
}

export const progressOf = (subject: RawEstimate | RawInvoice): Progress => ({
  status:
    ('estimate_status' in subject
      ? subject.estimate_status?.est_status_name
      : (subject as RawInvoice).status?.invoice_status_name) ?? '',
  lastEmail: lastEmailOf(subject.lastemail)?.date ?? '',
});

/** What is new since `before`. `timeOf` writes a time for the user. */
export const newsSince = (
  before: Progress,
  now: Progress,
  timeOf: (time: string) => string,
): ClashText[] =>
  [
    { name: 'c.status', mine: before.status, theirs: now.status },
    {
      name: 'e.lastEmailModalTitle',
      mine: timeOf(before.lastEmail),
      theirs: timeOf(now.lastEmail),
    },
  ].filter(({ mine, theirs }) => mine !== theirs);
