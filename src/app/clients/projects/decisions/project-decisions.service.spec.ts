import { TestBed } from '@angular/core/testing';
import { AlertService } from '../../../core/alert/alert.service';
import { startLists } from '../../../offline/lists/lists.testing';
import { ConfigService } from '../../../signin/config.service';
import { ProjectDecisions, Verdict } from './project-decisions.service';

const status = (id: number, name: string, estimated = false) => ({
  ...{ id, name, estimated, declined: false, default: id === 1 },
});
const [NEW, FOLLOW_UP, ESTIMATED] = [
  status(1, 'New'),
  status(2, 'Follow up'),
  status(3, 'Estimated', true),
];

/** What the server has, and how the user answers. */
function start(lead_status_id: number, paid = 0, isSure = false) {
  const app = startLists();
  const asked: string[] = [];
  TestBed.inject(AlertService).confirm = async (text) => !!asked.push(text) && isSure;
  const config = TestBed.inject(ConfigService);
  config.dateFormat.set('MM/DD/YYYY');
  config.leadStatuses.set([NEW, FOLLOW_UP, ESTIMATED]);
  const calculate = { total_with_tax: 113, payments_total: paid };
  const estimate = {
    ...{ estimate_id: 3, estimate_no: '20001-E', calculate },
    workorder: { id: 6, workorder_no: '20001-W' },
    invoices: [{ id: 5, invoice_no: '20001-I', calculate }],
  };
  const isEstimated = lead_status_id === ESTIMATED.id;
  const data = { lead: { lead_id: 20001, lead_status_id }, ...(isEstimated && { estimate }) };
  const schedules = [
    { event_date_time: '2020-01-01 08:00:00' },
    { event_date_time: '2999-01-01 08:00:00' },
  ];
  const project = () => app.answer('/project/details/20001', { status: true, data });
  const workorder = () => app.answer('/workorders/fetch/6', { status: true, data: { schedules } });
  return { ...app, asked, project, workorder, decisions: TestBed.inject(ProjectDecisions) };
}

const LOSS =
  'a.alsoDeletes c.estimate 20001-E ($\u00a0113.00), c.workorder 20001-W, c.invoice 20001-I ($\u00a0113.00), w.jobs (01/01/2999).';

beforeEach(() => localStorage.clear());

it('goes on without a word when the status is what the user saw, and nothing is lost', async () => {
  const { decisions, project, asked } = start(1);
  const verdict = decisions.mayChangeStatus('lead', 20001, 20001, 1, FOLLOW_UP);
  await project();
  expect([await verdict, asked]).toEqual(['yes', []]);

  // of an estimate that is gone the server says so itself
  const gone = decisions.mayChangeStatus('estimate', 4, 20001, 1, FOLLOW_UP);
  await project();
  expect([await gone, asked]).toEqual(['yes', []]);
});

it.each<[boolean, Verdict]>([
  [true, 'yes'],
  [false, 'outdated'],
])('names what a colleague has made since, and takes %s for "%s"', async (isSure, expected) => {
  const { decisions, project, workorder, asked } = start(3, 0, isSure);
  const verdict = decisions.mayChangeStatus('lead', 20001, 20001, 1, FOLLOW_UP);
  await project();
  await workorder();
  expect(await verdict).toBe(expected);
  expect(asked).toEqual([`a.statusIsNow Estimated. ${LOSS} a.wantChangeStatus`]);
});

it('asks before a deletion with what goes along, and not at all when money was paid on it', async () => {
  const free = start(3, 0, true);
  const verdict = free.decisions.mayDelete('lead', 20001, 20001, 'a.sure');
  await free.project();
  await free.workorder();
  expect([await verdict, free.asked]).toEqual(['yes', [`a.sure ${LOSS}`]]);

  const paid = start(3, 5, true);
  const refused = paid.decisions.mayDelete('lead', 20001, 20001, 'a.sure');
  await paid.project();
  expect([await refused, paid.asked]).toEqual(['no', []]);
  expect(paid.told).toEqual(['c.invoice 20001-I ($\u00a0113.00): a.hasPayments']);
});

it('decides nothing without the word of the server', async () => {
  const { decisions, answer, online, told } = start(1);
  const gone = decisions.mayDelete('lead', 20001, 20001, 'a.sure');
  await answer('/project/details/20001', { status: false, message: 'There is no such project' });
  expect(await gone).toBe('outdated');
  online.set(false);
  expect(await decisions.mayDelete('lead', 20001, 20001, 'a.sure')).toBe('no');
  expect(await decisions.mayChangeStatus('lead', 20001, 20001, 1, FOLLOW_UP)).toBe('no');
  expect(told).toEqual(['There is no such project', 'a.youOffline', 'a.youOffline']);
});
