/*
 * Checks the verdicts on deletions and status changes, with project replies that the test gives in
 * the server's place. `start` replaces the confirmation by one that notes its text in `asked` and
 * gives a fixed answer. `look` answers one reading of the project, along with the planned days
 * where the service needs them. A test therefore asks for a verdict without awaiting it, calls
 * `look` once for each reading, and awaits the verdict last.
 */
import { TestBed } from '@angular/core/testing';
import { AlertService } from '../../../core/alert/alert.service';
import { DateTz } from '../../../core/dates';
import { FrameService } from '../../../core/frame.service';
import { startLists } from '../../../offline/lists/lists.testing';
import { ConfigService } from '../../../company/config.service';
import { ProjectDecisions } from './project-decisions.service';

const status = (id: number, name: string, estimated = false) => ({
  ...{ id, name, estimated, declined: false, default: id === 1 },
});
const [NEW, FOLLOW_UP, ESTIMATED] = [
  status(1, 'New'),
  status(2, 'Follow up'),
  status(3, 'Estimated', true),
];

/**
 * What goes along with the lead in the project of `look`. The texts are translation keys, the work
 * order has no total, and of the two planned days only the one in 2999 is named, as the other has
 * passed.
 */
const LOSS =
  'a.alsoDeletes c.estimate 20001-E ($\u00a0113.00), c.workorder 20001-W, c.invoice 20001-I ($\u00a056.50), w.jobs (01/01/2999).';

beforeEach(() => localStorage.clear());

/** Prepares a project and its decisions. `isSure`: how the user answers all questions. */
function start(isSure = false) {
  const app = startLists();
  const asked: string[] = [];
  // `push` returns the new length, which is at least 1, so the answer is always `isSure`.
  TestBed.inject(AlertService).confirm = async (text) => !!asked.push(text) && isSure;
  const config = TestBed.inject(ConfigService);
  config.dateFormat.set('MM/DD/YYYY');
  config.leadStatuses.set([NEW, FOLLOW_UP, ESTIMATED]);

  /**
   * Has the app read the project, which is new, or has an invoice on which `paid` was paid. It then asks for the planned
   * days of the work order, unless there are none.
   */
  const look = async (
    paid?: number,
    days = ['2020-01-01', '2999-01-01'],
    lead_body = 'Fell the oak',
  ) => {
    const calculate = { total_with_tax: 113, payments_total: paid };
    const estimate = {
      ...{ estimate_id: 3, estimate_no: '20001-E', status: 1, calculate },
      workorder: { id: 6, workorder_no: '20001-W' },
      invoices: [
        {
          ...{ id: 5, invoice_no: '20001-I', in_status: 4 },
          calculate: { ...calculate, total_with_tax: 56.5 },
        },
      ],
    };
    // Leaving out `paid` is not the same as 0: without it there is only a new lead, while 0 gives
    // an estimated lead with an unpaid estimate, work order and invoice.
    const isNew = paid === undefined;
    const lead_status_id = isNew ? NEW.id : ESTIMATED.id;
    const lead = { lead_id: 20001, lead_body, lead_status_id };
    const data = isNew ? { lead } : { lead, estimate };
    await app.answer('/project/details/20001', { status: true, data });
    const schedules = days.map((day) => ({ event_date_time: `${day} 08:00:00` }));
    // With a payment the service doesn't get as far as the planned days in these tests: it either
    // refuses before that, or no work order would be deleted.
    if (paid === 0 && days.length)
      await app.answer('/workorders/fetch/6', { status: true, data: { schedules } });
  };
  return { ...app, asked, look, decisions: TestBed.inject(ProjectDecisions) };
}

it('goes on without a word when the status is what the user saw, and nothing is lost', async () => {
  const { decisions, look, asked } = start();
  const verdict = decisions.mayChangeStatus('lead', 20001, 20001, { statusId: 1 }, FOLLOW_UP);
  await look();
  expect([await verdict, asked]).toEqual(['yes', []]);

  // of an estimate that is gone the server says so itself
  const gone = decisions.mayChangeStatus('estimate', 4, 20001, { statusId: 1 }, FOLLOW_UP);
  await look();
  expect([await gone, asked]).toEqual(['yes', []]);
});

it('names what a colleague has made since; after a no the screen is out of date', async () => {
  const { decisions, look, asked } = start();
  // The user saw status 1, but the server now has 3. As the new status isn't an `estimated` one,
  // all records made from the lead would go too, so the question has both the news and the loss.
  // It is the news that turns a no into "outdated".
  const verdict = decisions.mayChangeStatus('lead', 20001, 20001, { statusId: 1 }, FOLLOW_UP);
  await look(0);
  expect(await verdict).toBe('outdated');
  expect(asked).toEqual([`a.statusIsNow Estimated. ${LOSS} a.wantChangeStatus`]);
});

it('asks before an estimate is confirmed over another sum, and before an invoice that was paid is put back', async () => {
  const { decisions, look, asked } = start();
  const config = TestBed.inject(ConfigService);
  config.estimateStatuses.set([{ id: 1, name: 'New' }] as never);
  config.invoiceStatuses.set([{ id: 4, name: 'Paid', completed: true }] as never);
  const confirmed = { id: 6, name: 'Confirmed', confirmed: true };
  const verdicts: string[] = [];
  // the device may round otherwise; a list may not know the sum
  for (const total of [113.01, undefined, 90]) {
    // The server's total is 113. The first sum is only a cent off and the second is unknown, so
    // neither leads to a question; 90 does, and the answer is no.
    const verdict = decisions.mayChangeStatus(
      'estimate',
      3,
      20001,
      { statusId: 1, total },
      confirmed,
    );
    await look(1);
    verdicts.push(await verdict);
  }
  const sent = { id: 2, name: 'Sent' };
  // An invoice goes with no status change, so its payment doesn't matter here. The question comes
  // only from the status, which was seen as 1 and is now 4.
  const verdict = decisions.mayChangeStatus('invoice', 5, 20001, { statusId: 1 }, sent);
  await look(1);
  expect([...verdicts, await verdict]).toEqual(['yes', 'yes', 'outdated', 'outdated']);
  expect(asked).toEqual([
    'a.totalIsNow $ 113.00. a.wantChangeStatus',
    'a.statusIsNow Paid. a.wantChangeStatus',
  ]);
});

it('asks before a deletion, and once more when a colleague has gone on meanwhile', async () => {
  const { decisions, look, asked } = start(true);
  const verdict = decisions.mayDelete('lead', 20001, 20001, 'a.sure');
  // The first reading finds a lone lead and leads to the plain question. The second finds the
  // other records, so the text differs from what was agreed to and is asked again. The third gives
  // the same text, which settles it.
  await look();
  await look(0);
  await look(0);
  expect([await verdict, asked]).toEqual(['yes', ['a.sure', `a.sure ${LOSS}`]]);
});

it.each([
  { stage: 'estimate', id: 3, statusId: 1, total: 113, sum: '113.00' },
  { stage: 'invoice', id: 5, statusId: 4, total: 56.5, sum: '56.50' },
] as const)(
  'says what a colleague has made of an $stage since the user saw what they delete',
  async ({ stage, id, statusId, total, sum }) => {
    const { decisions, look, asked } = start();
    const config = TestBed.inject(ConfigService);
    config.estimateStatuses.set([{ id: 1, name: 'New' }] as never);
    config.invoiceStatuses.set([{ id: 4, name: 'New' }] as never);
    // The first entry matches the server's state and must bring no news; the second differs in
    // both status and total.
    for (const seen of [
      { statusId, total },
      { statusId: 2, total: 90 },
    ]) {
      const verdict = decisions.mayDelete(stage, id, 20001, 'a.sure', seen);
      // Deleting an invoice leaves the work order alone, so the service won't ask for planned
      // days, and none may be answered.
      await look(0, stage === 'invoice' ? [] : undefined);
      expect(await verdict).toBe('no');
    }
    const now = `a.statusIsNow New. a.totalIsNow $ ${sum}.`;
    expect(asked.map((text) => text.includes(now))).toEqual([false, true]);
  },
);

// Only added lines are news: a space at the end of a line doesn't count, nor does a line that was
// taken out. The last text has far more than 300 characters, and is cut after 75 times 4 of them.
it.each([
  ['Look at the oak', 'Fell the oak', 'Fell the oak'],
  ['', 'Fell the oak', 'Fell the oak'],
  ['Fell the oak', 'Fell the oak \nMind the dog', 'Mind the dog'],
  ['Fell the oak\nMind the dog', 'Fell the oak', ''],
  ['Fell the oak', 'Oak '.repeat(200), `${'Oak '.repeat(75)}…`],
])(
  'says before a lead with the text "%s" is deleted what a colleague has written into it: "%s"',
  async (description, lead_body, written) => {
    const { decisions, look, asked } = start();
    const seen = { statusId: NEW.id, description };
    const verdict = decisions.mayDelete('lead', 20001, 20001, 'a.sure', seen);
    await look(undefined, undefined, lead_body);
    // Without new lines this stays an empty string, and the question stands alone. Otherwise the
    // text is set between Unicode isolates, which keep its writing direction from affecting the
    // words around it.
    const news = written && ` \na.newInDescription \u2068${written}\u2069\n`;
    expect([await verdict, asked]).toEqual(['no', [`a.sure${news}`]]);
  },
);

it('has no news of a status that the company no longer lists, nor of an estimate that is gone', async () => {
  const { decisions, look, asked } = start();
  // Status 3 is now unknown to the configuration. The service still compares by the server's id,
  // which equals the one seen, so it reports no change and no empty name.
  TestBed.inject(ConfigService).leadStatuses.set([NEW, FOLLOW_UP]);
  const lead = decisions.mayDelete('lead', 20001, 20001, 'a.sure', { statusId: ESTIMATED.id });
  await look(0);
  await lead;
  // Both the status and the total seen would differ, but without an estimate in the reply there is
  // nothing to compare them with.
  const estimate = decisions.mayDelete('estimate', 3, 20001, 'a.sure', { statusId: 2, total: 90 });
  await look();
  await estimate;
  expect(asked).toEqual([`a.sure ${LOSS}`, 'a.sure']);
});

it('says that a crew is at work today', async () => {
  const { decisions, look, answer, asked } = start();
  // The day is taken in the company's time zone, as the service does, since the date of the device
  // may be another one.
  const today = DateTz.getDateInTz(TestBed.inject(ConfigService).timezone());
  const verdict = decisions.mayDelete('estimate', 3, 20001, 'a.sure');
  await look(0, [today]);
  const events = [
    { event_wo_id: 6, event_state: 2 },
    { event_wo_id: 7, event_state: 1 },
  ];
  // This is read only because today is among the planned days. The state 2 of work order 6 gives
  // the words after the date.
  await answer(`/schedule/teams/get/${today}`, { teams: [{ events }] });
  expect(await verdict).toBe('no');
  expect(asked).toEqual([expect.stringMatching(/w\.jobs \([\d/]+, f\.inProgress\)\.$/)]);
});

it('deletes nothing that money was paid on, also when it comes after the question', async () => {
  const { decisions, look, asked, told } = start(true);
  const verdict = decisions.mayDelete('lead', 20001, 20001, 'a.sure');
  await look();
  // The user has agreed by now, but the second reading finds payments on both the estimate and the
  // invoice. The refusal comes before another question and names the invoice.
  await look(5);
  expect([await verdict, asked]).toEqual(['no', ['a.sure']]);
  expect(told).toEqual(['c.invoice 20001-I ($\u00a056.50): a.hasPayments']);
});

it('says nothing of a deletion whose screen the user has left before the question', async () => {
  const { decisions, look, asked, told } = start();
  const verdict = decisions.mayDelete('lead', 20001, 20001, 'a.sure');
  // The screen is left after the call but before the reply, so the verdict is no, without a
  // question or a message.
  TestBed.inject(FrameService).leaveScreen();
  await look();
  expect([await verdict, asked, told]).toEqual(['no', [], []]);
});

it('decides nothing without the word of the server', async () => {
  const { decisions, answer, online, told } = start();
  const gone = decisions.mayDelete('lead', 20001, 20001, 'a.sure');
  // A project that the server no longer has makes the screen outdated, while being offline below
  // only gives a no. The user is told the reason each time.
  await answer('/project/details/20001', { status: false, message: 'There is no such project' });
  expect(await gone).toBe('outdated');
  online.set(false);
  expect(await decisions.mayDelete('lead', 20001, 20001, 'a.sure')).toBe('no');
  expect(await decisions.mayChangeStatus('lead', 20001, 20001, { statusId: 1 }, FOLLOW_UP)).toBe(
    'no',
  );
  expect(told).toEqual(['There is no such project', 'a.youOffline', 'a.youOffline']);
});
