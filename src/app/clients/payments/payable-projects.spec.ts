import type { LeadModel } from '../../signin/models/lead.model';
import {
  type Payable,
  payablesOf,
  preselect,
  sharesOf,
  spread,
  tick,
  totalOf,
} from './payable-projects';

/** A project by its estimate's id and due, its lines, and the dues of its invoices, each over one line. */
function lead(id: number, totalDue: number, lines: number, ...dues: number[]): LeadModel {
  const invoices = dues.map((due, i) => ({
    ...{ _id: id * 10 + i, estimateId: id, no: `${id}-I-${i}`, totalDue: due, items: [{}] },
    calculation: { total: 500 },
  }));
  const calculation = { total: 1000, totalDue };
  const items = Array(lines).fill({});
  return { estimate: { _id: id, no: `${id}-E`, calculation, items, invoices } } as never;
}
const duesOf = (projects: Payable[]) =>
  projects.map(({ _id, calculation }) => [_id, calculation.totalDue]);
const amountsOf = (projects: Payable[]) => projects.map(({ amount }) => amount);

it('offers what is due, the newest first: invoices, and what of an estimate has none', () => {
  const leads = [
    lead(1, 250.3, 3, 100.1, 50),
    lead(2, 80, 1, 0),
    lead(3, 0, 1),
    { estimate: undefined } as never,
    lead(4, 70, 2),
  ];
  expect(duesOf(payablesOf(leads))).toEqual([
    [4, 70],
    [11, 50],
    [10, 100.1],
    [1, 100.2],
  ]);
});

it.each([
  [11, [[11, 50]]],
  // the estimate's own share waits for its invoices
  [
    1,
    [
      [11, 50],
      [10, 100],
    ],
  ],
  [2, [[2, 70]]],
  [undefined, []],
])('is opened for %s with %j', (id, selected) => {
  const projects = payablesOf([lead(1, 250, 3, 100, 50), lead(2, 70, 2)]);
  preselect(projects, id);
  expect(sharesOf(projects).map((it) => [it.invoiceId ?? it.estimateId, it.amount])).toEqual(
    selected,
  );
});

it('spreads an amount over the projects, and adds their amounts up', () => {
  const projects = payablesOf([lead(1, 30, 1), lead(2, 50, 1), lead(3, 100, 1)]);
  spread(projects, 120);
  expect([amountsOf(projects), sharesOf(projects).length]).toEqual([[100, 20, 0], 2]);
  spread(projects, 200);
  expect(amountsOf(projects)).toEqual([100, 50, 30]);
  tick(projects[1], false);
  expect([totalOf(projects), sharesOf(projects).length]).toEqual([130, 2]);
  projects[0].amount = 0.1;
  projects[1].amount = 0.2;
  projects[2].amount = null;
  expect(totalOf(projects)).toBe(0.3);
});

it('keeps what the user has entered when the dues are loaded anew', () => {
  const before = payablesOf([lead(1, 100, 1), lead(2, 50, 1)]);
  spread(before, 80);
  const after = payablesOf([lead(1, 70, 1), lead(2, 0, 1), lead(3, 9, 1)], before);
  expect([duesOf(after), amountsOf(after)]).toEqual([
    [
      [3, 9],
      [2, 0],
      [1, 70],
    ],
    [0, 50, 30],
  ]);
});
