/**
 * Everything that the server would send: e-mails, messages to phones, requests to the web site. Read it at /dev/outbox.
 */
import type { Html } from '../core/records.ts';
import { type Row, type Store, table } from '../core/store.ts';

export interface Message extends Row {
  sent: string; // ISO
  kind: 'email' | 'sms' | 'push' | 'request';
  to: string;
  subject: string;
  text: string;
  /** Further fields of an e-mail that a user has written. */
  mail?: { from: string; cc: string[]; bcc: string[]; body: Html; attachment?: boolean };
}

export const outbox = table<Message>('outbox', { purpose: 'traffic' });

export function sendEmail(
  store: Store,
  to: string,
  subject: string,
  text: string,
  mail?: Message['mail'],
): void {
  store.add(outbox, { sent: new Date().toISOString(), kind: 'email', to, subject, text, mail });
}
