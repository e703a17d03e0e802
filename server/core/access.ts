/** Access rights. A call is for estimators unless it is wrapped in one of these functions. */
import type { User } from '../signin/users.ts';
import { type Call, Refusal } from './domain.ts';

// The wrapper is a new function, because one handler may serve several paths with different rights.
const openTo =
  (openTo: Call['openTo']) =>
  (call: Call): Call =>
    Object.assign<Call, Call, Pick<Call, 'openTo'>>((request) => call(request), call, { openTo });

/** Opens a call to field workers as well as estimators. */
export const forFieldWorkers = openTo('field workers');
/** Opens a call to everybody who is signed in, whatever their role. */
export const forEverybody = openTo('everybody');

export function checkAccess({ openTo }: Pick<Call, 'openTo'>, user: User): void {
  if (user.estimator || openTo === 'everybody') return;
  if (user.fieldworker && openTo === 'field workers') return;
  throw new Refusal(403, 'You are not allowed to do this');
}
