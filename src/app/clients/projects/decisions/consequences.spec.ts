/*
 * Checks which records of a project go when one is deleted or gets another status, and which paid
 * record is named. The tables share one estimate with a work order and two invoices. Their numbers
 * are joined in the order of the result, so an empty string means that nothing goes.
 */
import type { EstimateModel } from '../../../company/models/estimate.model';
import type { Status } from '../status/status-change';
import { goneByStatus, goneWith, paidAmong } from './consequences';

/**
 * Takes payments by record number. One that isn't given is 0, which doesn't count as paid.
 */
const estimateWith = (paid: Partial<Record<'E' | 'I1' | 'I2', number>> = {}) => {
  const billed = (_id: number, no: 'E' | 'I1' | 'I2') => ({
    ...{ _id, no, calculation: { total: 100, totalPaid: paid[no] ?? 0 } },
  });
  return {
    ...billed(3, 'E'),
    workorder: { _id: 6, no: 'W' },
    invoices: [billed(51, 'I1'), billed(52, 'I2')],
  } as unknown as EstimateModel;
};
const numbers = (records: { no: string }[]) => records.map(({ no }) => no).join(' ');

it.each([
  ['lead', 2, 'E W I1 I2'],
  ['estimate', 3, 'E W I1 I2'],
  ['workorder', 6, 'W I1 I2'],
  ['invoice', 52, 'I2'],
  // a colleague has deleted it, and made another one
  ['estimate', 4, ''],
] as const)('with the %s %i go "%s"', (stage, id, gone) => {
  expect(numbers(goneWith(stage, id, estimateWith()))).toBe(gone);
});

/**
 * Flags that aren't given are undefined, and so count as not set.
 */
const status = (flags: Partial<Status> = {}): Status => ({ id: 1, name: '', ...flags });
const finished = status({ finished: true });

it.each([
  ['lead', 2, status(), status(), 'E W I1 I2'],
  ['estimate', 3, status(), status({ confirmed: true }), ''],
  ['estimate', 3, status({ confirmed: true }), status(), 'W I1 I2'],
  ['workorder', 6, status(), status(), ''],
  ['workorder', 6, finished, finished, ''],
  ['workorder', 6, finished, status(), 'I1 I2'],
  ['invoice', 51, status({ completed: true }), status(), ''],
] as const)('when the %s %i goes from %j to %j, "%s" are deleted', (stage, id, from, to, gone) => {
  expect(numbers(goneByStatus(stage, id, estimateWith(), from, to))).toBe(gone);
});

// In the last row the estimate is paid too and comes first in the list, but `paidAmong` searches
// the invoices before it.
it.each([
  [{}, undefined],
  [{ E: 5 }, 'E'],
  [{ E: 5, I2: 5 }, 'I2'],
])('of payments %j it names %s', (paid, no) => {
  expect(paidAmong(goneWith('lead', 2, estimateWith(paid)))?.no).toBe(no);
});
