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
function areBeside(one: Call, other: Call): boolean {
  const { unique } = rowOf(one.path);
  return (
    !!unique && one.path === other.path && one.body[unique.within] === other.body[unique.within]
  );
}

/**
 * Whether another record gets the value that this change takes from its own. Then the change has to be sent, also when a
 * later one follows: tree 5 becomes 999, 6 becomes 5, and 999 becomes 6.
 */
export function makesRoom(held: Noted<HeldCall>, later: Noted<HeldCall>[]): boolean {
  const [call, seen] = [callOf(held), held.note.seen?.at(-1)];
  const former = seen && uniqueIn({ ...call, body: seen });
  if (former === undefined || former === uniqueIn(call)) return false;
  return later.map(callOf).some((other) => areBeside(call, other) && uniqueIn(other) === former);
}

/** Whether the app has proposed the value, and the user has left it. */
const isProposed = (held: Noted<HeldCall>) =>
  held.note.proposed !== undefined && held.note.proposed === uniqueIn(callOf(held));

/**
 * Replaces the values that the app has proposed in the refused call with this mark, and in those that wait beside it, where
 * others have them by now (`taken`). In the order of the calls each gets the next free one: of the new trees 7 and 8, a
 * colleague has 7, so they become 8 and 9.
 */
export function withFreeValues(
  own: Noted<HeldCall>[],
  mark: string,
  taken: string[],
): { held: Draft<HeldCall>[]; renamed: Renamed[] } {
  const refused = own.find(({ note }) => note.mark === mark);
  if (!refused || !isProposed(refused)) return { held: own, renamed: [] };
  const beside = own.filter((held) => areBeside(callOf(refused), callOf(held)));
  // one that has left the device without an answer may be on the server as it is
  const open = beside.filter(
    (held) => isProposed(held) && (held === refused || !held.note.isTried),
  );
  const fixed = beside.filter((held) => !open.includes(held));
  const used = new Set([...taken, ...fixed.map((held) => uniqueIn(callOf(held)))]);
  const renamed: Renamed[] = [];
  const held = own.map((entry) => {
    if (!open.includes(entry)) return entry;
    const from = uniqueIn(callOf(entry))!;
    const to = nextFree(from, used);
    used.add(to);
    if (to === from) return entry;
    renamed.push({ mark: entry.note.mark, from, to });
    const { path, body } = callOf(entry);
    const doc: Payload = { ...body, [rowOf(path).unique!.member]: to };
    return { item: { ...entry.item, doc }, note: { ...entry.note, proposed: to } };
  });
  return { held, renamed };
}

function nextFree(value: string, used: Set<unknown>): string {
  let next = value;
  while (used.has(next)) next = String(Number(next) + 1);
  return next;
}
