import { rowOf } from '../calls';
import type { Payload } from './offline-request';
import { type Call, payloadOf } from './temporary-ids';
import type { Draft, HeldCall, Noted } from './waiting-work';

// Values that no two records may share, such as the number of a tree in its project. The row of a call names them.

export interface Renamed {
  /** The mark of the call. */
  mark: string;
  from: string;
  to: string;
}

const callOf = ({ item }: Noted<HeldCall>): Call => ({
  path: item.url,
  body: payloadOf(item.doc),
});

export function uniqueIn({ path, body }: Call): string | undefined {
  const { unique } = rowOf(path);
  const value = unique && body[unique.member];
  return value === undefined ? undefined : String(value);
}

/** Whether two calls give values that must differ, such as the numbers of two trees in one project. */
function mustDiffer(a: Call, b: Call): boolean {
  const { unique } = rowOf(a.path);
  return !!unique && a.path === b.path && a.body[unique.within] === b.body[unique.within];
}

/**
 * Whether a queued change frees a value that a later one gives to another record. To swap the numbers of two trees,
 * Olivia turns 5 into 999, 6 into 5, and 999 into 6. The third change doesn't replace the first, or the server would
 * refuse the second.
 */
export function makesRoom(change: Noted<HeldCall>, later: Noted<HeldCall>[]): boolean {
  const call = callOf(change);
  const seen = change.note.seen?.at(-1);
  const former = seen && uniqueIn({ ...call, body: seen });
  if (former === undefined || former === uniqueIn(call)) return false;
  return later.map(callOf).some((other) => mustDiffer(call, other) && uniqueIn(other) === former);
}

/** Whether a call has the value that the app has proposed: the user hasn't typed another. */
const isProposed = (queued: Noted<HeldCall>) =>
  queued.note.proposed !== undefined && queued.note.proposed === uniqueIn(callOf(queued));

/**
 * Replaces the values that the app has proposed where a colleague has used them since (`taken`): in the refused call
 * with this mark, and in the queued calls whose values must differ from that one's. Each gets the next free value.
 * Olivia has made the trees 7 and 8, and Marcus has a tree 7 by now: hers become 8 and 9.
 */
export function withFreeValues(
  queued: Noted<HeldCall>[],
  mark: string,
  taken: string[],
): { queued: Draft<HeldCall>[]; renamed: Renamed[] } {
  const refused = queued.find(({ note }) => note.mark === mark);
  if (!refused || !isProposed(refused)) return { queued, renamed: [] };
  const related = queued.filter((entry) => mustDiffer(callOf(refused), callOf(entry)));
  // The server may have a call that has left the device without an answer, so that one keeps its value.
  const changeable = related.filter(
    (entry) => isProposed(entry) && (entry === refused || !entry.note.isTried),
  );
  const fixed = related.filter((entry) => !changeable.includes(entry));
  const used = new Set([...taken, ...fixed.map((entry) => uniqueIn(callOf(entry)))]);
  const renamed: Renamed[] = [];
  const changed = queued.map((entry) => {
    if (!changeable.includes(entry)) return entry;
    const from = uniqueIn(callOf(entry))!;
    const to = nextFree(from, used);
    used.add(to);
    if (to === from) return entry;
    renamed.push({ mark: entry.note.mark, from, to });
    const { path, body } = callOf(entry);
    const doc: Payload = { ...body, [rowOf(path).unique!.member]: to };
    return { item: { ...entry.item, doc }, note: { ...entry.note, proposed: to } };
  });
  return { queued: changed, renamed };
}

function nextFree(value: string, used: Set<unknown>): string {
  let next = value;
  while (used.has(next)) next = String(Number(next) + 1);
  return next;
}
