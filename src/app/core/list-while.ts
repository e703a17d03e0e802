import type { WritableSignal } from '@angular/core';

/**
 * For optimistic updates: lists a change until `send` ends. The screen lays the listed changes over the loaded records, so a
 * refusal leaves nothing to undo, and a load that comes meanwhile doesn't bring the old value back. Once the server has taken
 * the change, `send` makes it in the records themselves.
 */
export function listWhile<T, R>(
  list: WritableSignal<readonly T[]>,
  change: T,
  send: () => Promise<R>,
): Promise<R> {
  list.update((all) => (all.includes(change) ? all : [...all, change]));
  return send().finally(() => list.update((all) => all.filter((one) => one !== change)));
}
