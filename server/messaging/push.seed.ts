/** The push messages that Olivia's phone has shown lately. */
import { clients } from '../clients/tables.ts';
import type { Store } from '../core/store.ts';
import { tasks } from '../estimatorhome/tables.ts';
import { estimates } from '../estimates/tables.ts';
import { leads } from '../leads/tables.ts';
import { daysAgo, marcus, olivia } from '../seeding.ts';
import { estimateStatuses } from '../company/statuses.ts';
import { notifications, type Push } from './push.ts';

/**
 * Writes straight to the table instead of calling sendPush, which would stamp each message with
 * the present time and also fill the outbox for sessions with a device token.
 */
export function seedNotifications(store: Store): void {
  const statuses = estimateStatuses(store);
  // The last two confirmed estimates in the store's order, or fewer if she has fewer; the days
  // below then shift, as they go by index.
  const confirmed = store
    .list(estimates, { estimator: olivia })
    .filter(({ status }) => statuses.is(status, 'confirmed'))
    .slice(-2)
    .map(({ lead }) => store.need(leads, lead))
    .map(({ id, client }): Push => {
      const body = `${store.need(clients, client).name} has confirmed the estimate ${id}-E`;
      return { action: 'Estimate/profile', message: { body }, params: { lead_id: id } };
    });
  const task = store.list(tasks, { assignee: olivia }).at(-1);
  const pushes: Push[] = [
    ...confirmed,
    {
      action: 'Agenda/est',
      message: { body: `New in your agenda: ${task?.day} at ${task?.start.slice(0, 5)}` },
      params: { task_id: task?.id },
    },
    {
      action: 'Chat/message',
      message: { body: 'Diego Ramos: The gate code is 4471.' },
      params: { from: 4 },
    },
    {
      action: 'Chat/message',
      message: { body: 'Marcus Lind: I have sent them the estimate. Fingers crossed!' },
      params: { from: marcus },
    },
  ];
  // Oldest first, since GET /notifications reverses the stored order. With five messages the first
  // argument runs 4, 3, 2, 1, 1, and the index keeps the last two apart.
  pushes.forEach((push, index) => {
    const created = daysAgo(Math.max(1, 4 - index), index);
    store.add(notifications, { user: olivia, ...push, created });
  });
}
