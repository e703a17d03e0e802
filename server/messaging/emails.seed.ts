/** States of the latest e-mails to clients: each state is at one estimate. */
import type { Store } from '../core/store.ts';
import { estimates } from '../estimates/tables.ts';
import { contactOf } from '../leads/project.ts';
import { leads } from '../leads/tables.ts';
import { estimateStatuses } from '../company/statuses.ts';
import { emails } from './emails.ts';
import type { EmailState } from './records.ts';

/**
 * The order counts: the last state goes to the last of the chosen estimates.
 */
const states: EmailState[] = [
  'accepted',
  'delivered',
  'opened',
  'clicked',
  'rejected',
  'bounce',
  'complained',
  'unsubscribed',
  'error',
];

export function seedEmails(store: Store): void {
  const statuses = estimateStatuses(store);
  // Estimates still in the default status are left out, as mailing one moves it on from there.
  const sent = store.list(estimates).filter(({ status }) => !statuses.is(status, 'default'));
  // Takes at most nine estimates, so each index has a state. With time 0 the e-mails are long past
  // their two seconds of "accepted" and show the stored state at once.
  sent.slice(-states.length).forEach(({ id, lead, created }, index) => {
    const { address } = store.need(leads, lead).place;
    store.add(emails, {
      estimate: id,
      invoice: null,
      to: [contactOf(store, store.need(leads, lead))?.email || 'client@example.com'],
      subject: `Your estimate for ${address}`,
      state: states[index]!,
      created,
      time: 0,
    });
  });
}
