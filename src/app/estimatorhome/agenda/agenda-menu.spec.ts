/*
 * Opens the agenda menu for tasks in different stages and compares the visible entries, then
 * checks what the invoice entries send. `start` does the common work: it sets the invoice statuses
 * and the closed period, opens the menu, answers the project request and reads the entries back
 * from the config service. Most cases only vary the task's fields or the project in that answer.
 */
import { TestBed } from '@angular/core/testing';
import { ModalService } from '../../core/modal/modal.service';
import { startLists } from '../../offline/lists/lists.testing';
import { ConfigService } from '../../company/config.service';
import { AgendaMenuService } from './agenda-menu.service';
import { type AgendaTask, listed } from './agenda-tasks';

/**
 * `listed` adds the `id` 7 and the `index` 1 that an agenda task has beyond the server's record.
 * The cases override single fields of it.
 */
const [first] = listed([
  {
    ...{ task_id: 7, task_status: 'new', task_category: 1, category_id: 1 },
    ...{ task_lead_id: 20001, estimate_id: 30001, client_id: 10001, cc_phone: '7055550131' },
    ...{ lead_address: '1 Elm Street', task_address: '2 Elm Street', cc_email: 'a@example.com' },
  },
]);

/**
 * The date lies one day before the lock date that `start` sets, so each invoice made here falls
 * into the closed period.
 */
const invoice = (id: number, status = 1) => ({
  ...{ id, invoice_no: `${id}-I`, in_status: status, date_created: '2026-03-01 10:00:00' },
});

/**
 * `estimate` has three meanings: an object is the project's estimate, undefined leaves a lead
 * alone, and null makes the request fail with 404.
 */
async function start(task: Partial<AgendaTask>, estimate?: object | null) {
  const app = startLists();
  const config = TestBed.inject(ConfigService);
  const paid = { id: 4, name: 'Paid', default: false, completed: true };
  config.invoiceStatuses.set([{ ...paid, overdue: false, overpaid: false, sent: false }]);
  config.lock_financial_period_date.set('2026.03.02');

  const asked = { ...first, ...task };
  const [complete, refresh] = [vi.fn(), vi.fn()];
  // Not awaited yet, because the menu waits for the project, which is answered only further down.
  // Awaiting it here would never end.
  const shown = TestBed.inject(AgendaMenuService).showMenu(asked, {
    ...{ complete, refresh, isWanted: () => true },
  });
  const data = { lead: { lead_id: 20001 }, client: { client_id: 10001 }, estimate };
  // Without a lead no project is requested, so there is nothing to answer.
  if (asked.task_lead_id) {
    const path = '/project/details/20001';
    if (estimate === null) await app.answer(path, { status: false, message: 'Gone' }, 404);
    else await app.answer(path, { status: true, data });
  }
  await shown;
  const items = config.menu().filter(({ hidden }) => !hidden);
  // Adds the title only where it contains an invoice number, which tells the entries of several
  // invoices apart: "sendInvoice 5-I". With one invoice the plain name is expected.
  const names = items.map(({ name, title }) => (title?.match(/\d+-I/) ? `${name} ${title}` : name));
  return { items, names: names.join(', ') };
}

beforeEach(() => localStorage.clear());

const estimate = { estimate_id: 30001, estimate_status: { est_status_id: 1 } };
const workorder = { id: 40001, wo_status_id: 1, date_created: '2026-03-01 10:00:00' };

const noLead = { task_lead_id: '', estimate_id: '' } as const;
/**
 * Without a client, a phone and a task category, the entries for the profile, a new estimate, the
 * call and the ride drop out as well.
 */
const busy = { ...noLead, client_id: '', cc_phone: '', task_category: 0 } as const;
/**
 * Status 4 is the one that `start` defines as paid. Both invoices lie in the closed period, but
 * only the paid 6-I loses its status entry; 5-I keeps it.
 */
const [one, two] = [[invoice(5)], [invoice(5), invoice(6, 4)]];
const onWay = 'completeTask, call, ride';

it.each<{ name: string; task?: Partial<AgendaTask>; project?: object | null; offers: string }>([
  { name: 'a busy time', task: busy, offers: 'completeTask, sendReminder' },
  {
    name: 'a task without a lead',
    task: noLead,
    offers: `clientProfile, addEstimate, ${onWay}, sendReminder`,
  },
  {
    name: 'a project that can’t be had',
    project: null,
    offers: `clientProfile, ${onWay}, sendReminder`,
  },
  {
    name: 'a lead alone',
    task: { estimate_id: '' },
    offers: `clientProfile, addEstimate, changeStatus, ${onWay}, sendReminder`,
  },
  {
    name: 'an estimate',
    project: estimate,
    offers: `clientProfile, changeStatus, estimateProfile, copy, ${onWay}, sendReminder, estimatePDF`,
  },
  {
    name: 'a work order, when the task is done',
    task: { task_status: 'done' },
    project: { ...estimate, workorder },
    offers: 'clientProfile, changeStatus, copy, call, workorderPDF',
  },
  {
    name: 'an invoice',
    project: { ...estimate, workorder, invoices: one },
    offers: `clientProfile, leadProfile, invoiceProfile, copy, ${onWay}, sendInvoice, invoicePDF`,
  },
  {
    name: 'two invoices, of which one is paid and its period closed',
    project: { ...estimate, workorder, invoices: two },
    offers:
      'clientProfile, leadProfile, invoiceProfile 5-I, invoiceProfile 6-I, ' +
      `changeStatus b.invStatus5-I, copy, ${onWay}, sendInvoice 5-I, sendInvoice 6-I, ` +
      'invoicePDF 5-I, invoicePDF 6-I',
  },
])('offers for $name what can be done', async ({ task = {}, project, offers }) => {
  // The names are compared as one joined text, so the order of the entries is checked too.
  expect((await start(task, project)).names).toBe(offers);
});

it('sends the invoice of its own entry', async () => {
  const { items } = await start({}, { ...estimate, invoices: [invoice(5), invoice(6, 4)] });
  // The mock keeps dialogs from opening and records what they would have been given.
  const open = vi.spyOn(TestBed.inject(ModalService), 'open').mockReturnValue(undefined as never);
  items.filter(({ name }) => name === 'sendInvoice').forEach(({ click }) => click());
  // The calls must come in the order of the invoices: the unpaid one offers the text message for a
  // new invoice, the paid one the e-mail of thanks. Only the fields named here are compared, but
  // there must be exactly two calls.
  expect(open.mock.calls).toMatchObject([
    [
      {
        templates: { sms: ['new_invoice_sms'] },
        mail: { invoiceId: 5, taskId: 7, entityId: 30001 },
      },
    ],
    [{ templates: { email: ['invoice_paid_thanks'] }, mail: { invoiceId: 6, taskId: 7 } }],
  ]);
});
