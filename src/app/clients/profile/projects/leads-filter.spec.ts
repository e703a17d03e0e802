/*
 * Runs `leadsFilter` on single made-up projects and checks which tabs take them. A stub company
 * supplies the statuses, and `project` builds a lead with or without an estimate. The table covers
 * the tabs' borders, and a last test covers a company without invoice statuses.
 */
import { expect, test } from 'vitest';
import type { LeadModel } from '../../../company/models/lead.model';
import { leadsFilter, ProjectsTab, ProjectStatuses } from './leads-filter';

const [DECLINED, PAID, CLOSED] = [9, 4, 5];
/**
 * Two statuses count as completed here. The filter takes the first of them, 4, as the one for its
 * "completed" tab, so an invoice with status 5 is neither in that tab nor in progress.
 */
const invoiceStatuses = [
  { id: 1, completed: false },
  { id: PAID, completed: true },
  { id: CLOSED, completed: true },
];
const statuses: ProjectStatuses = {
  leadStatus: (id) => ({ declined: id === DECLINED }),
  estimateStatus: (id) => ({ declined: id === DECLINED }),
  invoiceStatus: (id) => invoiceStatuses.find((status) => status.id === id) ?? {},
  invoiceStatuses: () => invoiceStatuses,
};

const open = { statusId: 0 };
const refused = { statusId: 1 };
const invoiced = { statusId: 2, invoiceId: 7 };

/** Makes a project whose estimate has these lines, statuses of invoices, and status. */
const project = (lines?: object[], invoices: number[] = [], statusId = 1, leadStatusId = 1) =>
  ({
    statusId: leadStatusId,
    estimate: lines && {
      statusId,
      items: lines,
      invoices: invoices.map((id) => ({ statusId: id })),
    },
  }) as LeadModel;

test.each<[string, LeadModel, ProjectsTab[]]>([
  ['a lead', project(), ['inProgress']],
  ['a declined lead', project(undefined, [], 1, DECLINED), ['declined']],
  ['a declined estimate', project([open], [], DECLINED), ['declined']],
  ['an estimate without an open line or an invoice', project([refused]), ['inProgress']],
  ['all paid', project([refused, invoiced], [PAID, PAID]), ['completed']],
  ['all paid, and one more line', project([invoiced, open], [PAID]), ['inProgress']],
  ['an invoice that is due', project([invoiced], [PAID, 1]), ['inProgress']],
  ['declined after all was paid', project([invoiced], [PAID], DECLINED), ['completed', 'declined']],
  ['invoices closed in another way than paid', project([invoiced], [CLOSED]), []],
])('%s', (_, one, tabs) => {
  const names: ProjectsTab[] = ['inProgress', 'completed', 'declined', 'all'];
  // The list holds one project, so a length of 1 means that the tab takes it. The result keeps the
  // order of `names`, so a row with two tabs must list them in that order.
  expect(names.filter((tab) => leadsFilter([one], tab, statuses).length)).toEqual([...tabs, 'all']);
});

test('completes nothing in a company that has no status for it', () => {
  // With no completed status to compare with, the paid invoice's 4 is matched against undefined
  // and fails.
  const none = { ...statuses, invoiceStatuses: () => [] };
  expect(leadsFilter([project([invoiced], [PAID])], 'completed', none)).toEqual([]);
  expect(leadsFilter(undefined, 'all', none)).toEqual([]);
});
