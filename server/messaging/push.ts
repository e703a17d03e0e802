/** Push messages to users' phones. They go to the outbox, which shows what a device would get. */
import { forEverybody } from '../core/access.ts';
import { now } from '../core/clock.ts';
import type { Domain } from '../core/domain.ts';
import type { DateTime } from '../core/records.ts';
import { type Row, type Store, table } from '../core/store.ts';
import { sessions } from '../signin/session.ts';
import { outbox } from './outbox.ts';
import type { Notification } from './records.ts';

/** A push message. Its action tells the app which screen it is about. */
export interface Push {
  action: string;
  message: { body: string };
  params: object;
}

/** The push messages of each user, on whatever phone. */
export const notifications = table<Row & Push & { user: number; created: DateTime }>(
  'notifications',
  {
    purpose: 'traffic',
    indexes: ['user'],
  },
);

export function sendPush(store: Store, user: number, push: Push): void {
  store.add(notifications, { user, ...push, created: now() });
  for (const { pushToken } of store.list(sessions, { user })) {
    if (!/\D/.test(pushToken)) continue; // a browser has no token and sends the time in its place
    store.add(outbox, {
      sent: new Date().toISOString(),
      kind: 'push',
      to: pushToken,
      subject: push.message.body,
      text: JSON.stringify({ quorvin_data: JSON.stringify(push) }),
    });
  }
}

export const notificationsDomain: Domain = {
  calls: {
    'GET /notifications': forEverybody(({ store, user }) =>
      store
        .list(notifications, { user: user.id })
        .reverse()
        .map(({ id, action, message, params, created }): Notification => {
          return { id, action, body: message.body, params, created_at: created };
        }),
    ),
  },
};
