/** What would have left the building: e-mails, messages to phones, requests to the web site. Read at /dev/outbox. */
import { type Row, type Store, table } from '../core/store.ts';

export interface Message extends Row {
  sent: string; // ISO
  kind: 'email' | 'push' | 'request';
  to: string;
  subject: string;
  text: string;
}

export const outbox = table<Message>('outbox', { purpose: 'traffic' });

export function sendEmail(store: Store, to: string, subject: string, text: string): void {
  store.add(outbox, { sent: new Date().toISOString(), kind: 'email', to, subject, text });
}
