/** The e-mails that have gone to clients about an estimate or an invoice, and what has become of them. */
import type { DateTime } from '../core/records.ts';
import { type Row, type Store, table } from '../core/store.ts';
import type { Email, EmailState } from './records.ts';

export interface StoredEmail extends Row {
  /** One of these is set. */
  estimate: number | null;
  invoice: number | null;
  to: string[];
  subject: string;
  /** What becomes of it once it is on its way. */
  state: EmailState;
  created: DateTime;
  /** Milliseconds since the epoch. */
  time: number;
}

export const emails = table<StoredEmail>('client_emails', { indexes: ['estimate', 'invoice'] });

/** Milliseconds for which an e-mail is only accepted. */
const ON_ITS_WAY = 2000;

/** The latest first. */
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
