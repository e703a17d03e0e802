/*
 * Checks the two summaries of a project: its steps from lead to invoices, and the amounts that
 * lead to what is due. The steps are compared as one line of text with stage and state, so their
 * number and order are checked too. The amounts must add up to the total.
 */
import { expect, test } from 'vitest';
import type { EstimateModel } from '../../../company/models/estimate.model';
import type { ClientProject } from '../client-profile.service';
import { amountsOf, stepsOf } from './project-stages';

const [DECLINED, PAID] = [9, 4];
/**
 * A missing id becomes -1 with an empty name, so looking up a work order or invoice that doesn't
 * exist still gives an object to read from.
 */
const status = (id: unknown) => ({ id: Number(id) || -1, name: `${id ?? ''}` });
const company = {
  leadStatus: (id: unknown) => ({ ...status(id), declined: id === DECLINED }),
  estimateStatus: (id: unknown) => ({ ...status(id), declined: id === DECLINED }),
  workorderStatus: status,
  invoiceStatus: (id: unknown) => ({ ...status(id), completed: id === PAID }),
};

const project = (estimate?: object, statusId = 1) => ({ statusId, estimate }) as ClientProject;
const estimate = { statusId: 1, items: [{ statusId: 0 }], invoices: [] };
/**
 * The line still has status 0 here. That keeps the work order at "begun" in the row with a paid
 * part, while its invoice is already "done".
 */
const sold = { ...estimate, workorder: { statusId: 1 } };
const invoiced = { ...sold, items: [{ statusId: 2, invoiceId: 7 }] };

test.each([
  ['a lead', project(), 'lead begun, estimate none, workorder none, invoice none'],
  ['a declined lead', project(undefined, DECLINED), 'lead declined'],
  ['an estimate', project(estimate), 'lead done, estimate begun, workorder none, invoice none'],
  [
    'a declined estimate',
    project({ ...estimate, statusId: DECLINED }),
    'lead done, estimate declined',
  ],
  [
    'a part that is paid',
    project({ ...sold, invoices: [{ statusId: PAID }] }),
    'lead done, estimate done, workorder begun, invoice done',
  ],
  [
    'several invoices, one of them due',
    project({ ...invoiced, invoices: [{ statusId: PAID }, { statusId: 1 }] }),
    'lead done, estimate done, workorder done, invoices begun',
  ],
  [
    'declined after an invoice',
    project({ ...invoiced, invoices: [{ statusId: 1 }] }, DECLINED),
    'lead declined, invoice begun',
  ],
])('the steps of %s', (_, one, steps) => {
  const found = stepsOf(one, company).map(({ stage, state }) => `${stage} ${state}`);
  expect(found.join(', ')).toBe(steps);
});

test.each([
  ['tax on top', { isInclude: false, total: 117 }, 517],
  ['tax that the prices contain', { isInclude: true, total: 104 }, 400],
])('the amounts add up: %s', (_, tax, totalDue) => {
  // Worked through: 1000 - 100 + 117 - 500 = 517 with tax on top, and 1000 - 100 - 500 = 400 when
  // the prices contain it.
  const calculation = { totalClearServices: 1000, totalPaid: 500, totalInterests: 0, totalDue };
  const amounts = amountsOf({ calculation, discount: { total: 100 }, tax } as EstimateModel);
  // Taking the last amount off first leaves just the ones that must add up to it.
  const due = amounts.pop();
  expect(due).toEqual({ label: 'cl.due', amount: totalDue });
  expect(amounts.reduce((sum, { amount }) => sum + amount, 0)).toBe(totalDue);
});
