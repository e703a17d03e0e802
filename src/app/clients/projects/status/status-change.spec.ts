import { needsReason, reasonIn, type Status, statusesFor, warningBefore } from './status-change';

const status = (id: number, flags: Partial<Status> = {}): Status => ({ id, name: '', ...flags });
const [plain, other] = [status(1), status(2)];
const estimated = status(3, { estimated: true });
const confirmed = status(6, { confirmed: true });
const finished = status(5, { finished: true });

it.each([
  ['lead', plain, other, ''],
  ['lead', estimated, plain, 'a.changeLeadStatusWarning'],
  ['estimate', plain, confirmed, ''],
  ['estimate', confirmed, plain, 'a.changeEstimateStatusWarning'],
  ['estimate', confirmed, confirmed, ''],
  ['workorder', finished, plain, 'a.changeWorkorderStatusWarning'],
  ['workorder', plain, finished, 'a.completeServicesMakeWorkorderFinished'],
  ['invoice', plain, other, ''],
] as const)('%s from %j to %j asks "%s"', (type, from, to, question) => {
  expect(warningBefore(type, from, to)).toBe(question);
});

it('asks for a reason where a lead or an estimate is declined, and starts with one', () => {
  const declined = status(4, { declined: true });
  const types = ['lead', 'estimate', 'workorder', 'invoice'] as const;
  expect(types.filter((type) => needsReason(type, declined))).toEqual(['lead', 'estimate']);
  const reasons = [status(2), status(1)];
  expect([2, 7, null].map((chosen) => reasonIn(reasons, chosen)?.id)).toEqual([2, 1, 1]);
  expect(reasonIn([status(2)], undefined)).toBeUndefined();
});

it('lists a status that the company lacks only for a record that has it', () => {
  const all = [plain, status(-12), status(-13)];
  expect(statusesFor(all, 12).map(({ id }) => id)).toEqual([1, -12]);
  expect(statusesFor(all, 1)).toEqual([plain]);
});
