/*
 * Checks the order in which payable invoices and estimates are listed, how a typed amount is
 * divided among them, and what survives a reload. The tests pass leads through `payablesOf`,
 * change the resulting projects in place and compare ids and amounts. The steps of the second test
 * share one list, so their order matters.
 */
import type { LeadModel } from '../../company/models/lead.model';
import {
  choose,
  keepChoice,
  type Payable,
  payablesOf,
  preselect,
  sharesOf,
  spread,
  totalOf,
} from './payable-projects';

const [NEW, DECLINED, CONFIRMED] = [1, 4, 6];
const estimateStatus = (id: unknown) => ({
  ...{ id: Number(id), name: '' },
  ...{ default: id === NEW, declined: id === DECLINED, confirmed: id === CONFIRMED },
});
const statuses = { estimateStatus, invoiceStatus: () => ({ id: 3, name: 'Overdue' }) };

const OPEN = { statusId: 0 };
const BILLED = { statusId: 2, invoiceId: 1 };

/** Makes a project from the id of its estimate, which is the newer the higher it is, and the dues of its invoices. */
function lead(id: number, statusId: number, totalDue: number, items: object[], ...dues: number[]) {
  // Padding keeps the dates in the order of the ids when they are compared as text.
  const dateCreated = `2026-03-${String(id).padStart(2, '0')}`;
  const invoices = dues.map((due, i) => ({
    ...{ _id: id * 10 + i, estimateId: id, no: `${id}-I-${i}`, totalDue: due, dateCreated },
    calculation: { total: 500 },
  }));
  // The estimate's due includes that of its invoices, which `payablesOf` subtracts.
  const calculation = { total: 1000, totalDue };
  const estimate = { _id: id, no: `${id}-E`, statusId, dateCreated, calculation, items, invoices };
  return { estimate } as unknown as LeadModel;
}
const ids = (projects: Payable[]) => projects.map(({ _id }) => _id);
const paid = (projects: Payable[]) =>
  sharesOf(projects).map(({ invoiceId, estimateId, amount }) => [invoiceId ?? estimateId, amount]);

/**
 * Estimate 3 is fully billed, so only its invoice 30 is listed; estimate 1 drops out, as nothing
 * is due.
 */
const leads = [
  lead(5, NEW, 70, [OPEN]),
  lead(4, CONFIRMED, 250.3, [BILLED, { items: [BILLED, OPEN] }], 100.1, 50),
  lead(3, CONFIRMED, 80, [BILLED], 80),
  lead(2, DECLINED, 60, [OPEN]),
  lead(1, NEW, 0, [OPEN]),
  { estimate: undefined } as LeadModel,
];

it.each([
  // invoices, confirmed estimates, and those that the client hasn't agreed to
  [undefined, [30, 40, 41, 4, 5], []],
  [41, [41, 30, 40, 4, 5], [[41, 50]]],
  // the estimate's own rest waits for its invoices
  [
    4,
    [40, 41, 4, 30, 5],
    [
      [40, 100.1],
      [41, 50],
    ],
  ],
  [5, [5, 30, 40, 41, 4], [[5, 70]]],
  [2, [2, 30, 40, 41, 4, 5], [[2, 60]]],
])('opened for %s it lists %j, and pays %j', (entityId, listed, preselected) => {
  const projects = payablesOf(leads, statuses, entityId);
  preselect(projects, entityId);
  expect(ids(projects)).toEqual(listed);
  expect(paid(projects)).toEqual(preselected);
  // 250.3 less the invoices' 100.1 and 50.
  expect(projects.find(({ _id }) => _id === 4)!.calculation.totalDue).toBe(100.2);
});

it('fills what the user has ticked first, and an estimate that is not confirmed only then', () => {
  const projects = payablesOf(leads, statuses);
  const [oldest, , , , quote] = projects;
  spread(projects, 1000);
  expect(paid(projects)).toEqual([
    [30, 80],
    [40, 100.1],
    [41, 50],
    [4, 100.2],
  ]);
  // a ticked one takes what is left of the typed amount
  quote.selected = true;
  // 330.3 of the 1000 are taken, so 669.7 are left, enough for the whole 70.
  expect([choose(projects, quote, 1000), quote.amount]).toEqual([1000, 70]);

  // All five are chosen by now: 80 go to invoice 30 and 5 to invoice 40, and `keepChoice` leaves
  // only these two chosen.
  spread(projects, 85);
  keepChoice(projects);
  oldest.selected = false;
  expect(choose(projects, oldest, 85)).toBe(5);
  quote.selected = true;
  // Invoice 40 has the 5 already, so with nothing left the payment grows by the full 70.
  expect(choose(projects, quote, 5)).toBe(75);
  // Invoice 40 and estimate 5 are chosen and filled first, which leaves 4.9 for invoice 30.
  spread(projects, 175);
  expect(paid(projects)).toEqual([
    [30, 4.9],
    [40, 100.1],
    [5, 70],
  ]);
  projects[0].amount = 0.1;
  projects[1].amount = 0.2;
  projects[4].amount = null;
  expect(totalOf(projects)).toBe(0.3);
});

it('keeps what the user has entered when the dues are loaded anew', () => {
  const before = payablesOf(leads, statuses);
  spread(before, 130);
  // Nothing is due on invoice 30 any more, but it stays listed because it was selected.
  const now = [lead(4, CONFIRMED, 70, [BILLED], 70), lead(3, CONFIRMED, 0, [BILLED], 0)];
  const after = payablesOf(now, statuses, undefined, before);
  expect(after.map(({ _id, calculation, amount }) => [_id, calculation.totalDue, amount])).toEqual([
    [30, 0, 80],
    [40, 70, 50],
  ]);
});
