/** Messages to people's phones. They go to the outbox: what a device would get stands there. */
import type { Store } from '../core/store.ts';
import { sessions } from '../signin/session.ts';
import { outbox } from './outbox.ts';

/** What the app reads; the action says which screen the message is about. */
export interface Push {
  action: string;
  message: { body: string };
  params: object;
}

export function sendPush(store: Store, user: number, push: Push): void {
  for (const { pushToken } of store.list(sessions, { user })) {
    if (!/\D/.test(pushToken)) continue; // a browser gives the time
    store.add(outbox, {
      sent: new Date().toISOString(),
      kind: 'push',
      to: pushToken,
      subject: push.message.body,
      text: JSON.stringify({ quorvin_data: JSON.stringify(push) }),
    });
  }
}
