/** The e-mails that were sent to clients about an estimate or an invoice, and their states. */
import type { DateTime } from '../core/records.ts';
import { type Row, type Store, table } from '../core/store.ts';
import type { Email, EmailState } from './records.ts';

export interface StoredEmail extends Row {
  /** Id of the estimate; null for an e-mail about an invoice. */
  estimate: number | null;
  invoice: number | null;
  to: string[];
  subject: string;
  /** State of the e-mail once `ON_ITS_WAY` has passed. */
  state: EmailState;
  created: DateTime;
  /** Time of sending in milliseconds since 1970. */
  time: number;
}

export const emails = table<StoredEmail>('client_emails', { indexes: ['estimate', 'invoice'] });

/** Milliseconds for which a new e-mail has the state "accepted". */
const ON_ITS_WAY = 2000;

/** E-mails about a record, the latest first. */
export function emailRows(
  store: Store,
  about: { estimate: number } | { invoice: number },
): Email[] {
  return store
    .list(emails, about)
    .reverse()
    .map(({ to, subject, state, created, time }) => ({
      email_status: Date.now() < time + ON_ITS_WAY ? 'accepted' : state,
      email_created_at: created,
      email_subject: subject,
      email_to: to,
    }));
}
