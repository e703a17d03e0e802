/*
 * Checks the pure rules behind a status change: which changes may undo something, when a reason is
 * needed and which statuses are listed. Each case builds bare statuses with only the flags it
 * needs.
 */
import { mayUndo, needsReason, reasonIn, type Status, statusesFor } from './status-change';

const status = (id: number, flags: Partial<Status> = {}): Status => ({ id, name: '', ...flags });
const plain = status(1);

it('holds back what depends on the project as it is then', () => {
  const types = ['lead', 'estimate', 'workorder', 'invoice'] as const;
  expect(types.filter((type) => mayUndo(type, plain))).toEqual(types);
  expect(mayUndo('workorder', status(5, { finished: true }))).toBe(false);
  expect(mayUndo('invoice', status(4, { completed: true }))).toBe(false);
});

// Neither 7 nor null is in the list, so both give the reason with id 1; without that one there is
// no reason.
it('asks for a reason where a lead or an estimate is declined, and starts with one', () => {
  const declined = status(4, { declined: true });
  const types = ['lead', 'estimate', 'workorder', 'invoice'] as const;
  expect(types.filter((type) => needsReason(type, declined))).toEqual(['lead', 'estimate']);
  const reasons = [status(2), status(1)];
  expect([2, 7, null].map((chosen) => reasonIn(reasons, chosen)?.id)).toEqual([2, 1, 1]);
  expect(reasonIn([status(2)], undefined)).toBeUndefined();
});

// For status 12 the entry -12 stays, and -13 is dropped.
it('lists a status that the company lacks only for a record that has it', () => {
  const all = [plain, status(-12), status(-13)];
  expect(statusesFor(all, 12).map(({ id }) => id)).toEqual([1, -12]);
  expect(statusesFor(all, 1)).toEqual([plain]);
});
