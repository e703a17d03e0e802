import type { Email } from '../../../server/messaging/records';
import type { Raw } from '../company/models/raw';

/** States of an e-mail to a client. The server's `email_status` is the name in lower case. */
export const emailStates = [
  { name: 'Accepted', tone: '_info', description: 'e.lastEmailAccepted' },
  { name: 'Delivered', tone: '_info', description: 'e.lastEmailDelivered' },
  { name: 'Opened', tone: '_ok', description: 'e.lastEmailOpened' },
  { name: 'Clicked', tone: '_ok', description: 'e.lastEmailClicked' },
  { name: 'Rejected', tone: '_danger', description: 'e.lastEmailRejected' },
  { name: 'Bounce', tone: '_danger', description: 'e.lastEmailBounce' },
  { name: 'Complained', tone: '_danger', description: 'e.lastEmailComplained' },
  { name: 'Unsubscribed', tone: '_danger', description: 'e.lastEmailUnsubscribed' },
  { name: 'Error', tone: '_danger', description: 'e.lastEmailError' },
] as const;

/** A letter for the state. "Clicked" and "Complained" differ by a "!", not only by their colour. */
export const letterOf = ({ name, tone }: (typeof emailStates)[number]) =>
  name[0] + (tone === '_danger' ? '!' : '');

/** State and time of the last e-mail to a client. `emails` has the newest first. */
export function lastEmailOf(emails: Raw<Email>[] | null | undefined) {
  const email = emails?.[0];
  if (!email) return undefined;
  const state = emailStates.find(({ name }) => name.toLowerCase() === email.email_status);
  return { state, status: email.email_status, date: email.email_created_at };
}
