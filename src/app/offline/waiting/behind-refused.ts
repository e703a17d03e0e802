import { plan } from '../replay/order';
import { madeBy } from '../queue/temporary-ids';
import type { Entry, Waiting } from '../queue/waiting-work';
import { isMessage } from './entry-label';

/**
 * For each entry that waits behind refused work: the refused entry. An estimate may wait for a refused change of its
 * lead.
 */
export function behindRefused(waiting: Waiting): Map<Entry, Entry> {
  const found = new Map<Entry, Entry>();
  for (const { entry, waitsFor } of plan(waiting)) {
    const earlier = waitsFor.map((it) => (it.note.refusal === undefined ? found.get(it) : it));
    const refused = earlier.find(Boolean);
    if (refused) found.set(entry, refused);
  }
  return found;
}

/**
 * What can't be sent any more once these refused entries are given up: it needs a record that they would have made. A message
 * that was written before only waits for the change, and leaves then.
 */
export const lostWith = (givenUp: Entry[], waiting: Waiting): Entry[] =>
  [...behindRefused(waiting)]
    .filter(([, refused]) => givenUp.includes(refused) && madeBy(refused).length)
    .filter(([{ path, note }, refused]) => !isMessage(path) || note.at > refused.note.at)
    .map(([entry]) => entry);
