/*
 * Checks which entries the menus of work orders and invoices offer, and in which order. `start()`
 * makes a project with an open line and a sum due; each case changes it and names the entries that
 * then go missing from `ALL`. The change has to come before `shown()`, which builds the menu from
 * the records as they are at that moment.
 */
import { TestBed } from '@angular/core/testing';
import { startLists } from '../../offline/lists/lists.testing';
import { ConfigService } from '../../company/config.service';
import type { ClientModel } from '../../company/models/client.model';
import type { EstimateModel } from '../../company/models/estimate.model';
import type { InvoiceModel } from '../../company/models/invoice.model';
import type { LeadModel } from '../../company/models/lead.model';
import type { WorkorderModel } from '../../company/models/workorder.model';
import { WorkorderMenuService } from '../../workorders/workorder-menu.service';
import { InvoiceMenuService } from '../invoices/invoice-menu.service';

function start() {
  const app = startLists();
  const config = TestBed.inject(ConfigService);
  const status = { default: false, confirmed: false };
  // The work order starts with status 2, so it counts as finished only once a case sets 5.
  config.workorderStatuses.set([{ id: 5, name: 'Finished', ...status, finished: true }]);
  const paid = { id: 4, name: 'Paid', default: false, completed: true };
  config.invoiceStatuses.set([{ ...paid, overdue: false, overpaid: false, sent: false }]);
  config.invoice_status_done.set(paid.id);

  // Spread into both records, so each has its own copy and a case can change one without the
  // other.
  const made: object = {
    _id: 7,
    dateCreated: '2026-03-01 10:00:00',
    totalDue: 100,
    portalUrl: '/7',
  };
  const client = { _id: 10001, primaryContact: { phone: '7055550131' } } as ClientModel;
  const lead = { _id: 20001, address: '1 Elm Street' } as LeadModel;
  // Has no `invoiceId`, so there is something left to invoice.
  const line: unknown = { statusId: 0 };
  const calculation = { totalDue: 100 };
  const workorder = { ...made, statusId: 2 } as WorkorderModel;
  const estimate = { _id: 30001, items: [line], calculation, workorder } as EstimateModel;
  const invoice = { ...made, statusId: 1 } as InvoiceModel;
  // Opens the menu and reads back the names that aren't hidden, in the menu's order.
  const shown = (kind: string) => {
    if (kind === 'invoice')
      TestBed.inject(InvoiceMenuService).invoiceMenu(client, lead, estimate, invoice);
    else TestBed.inject(WorkorderMenuService).workorderMenu(client, lead, estimate, workorder);
    return config.menu().flatMap(({ name, hidden }) => (hidden ? [] : name));
  };
  return { ...app, config, estimate, workorder, invoice, shown };
}

// Keeps what one case has stored from reaching the next.
beforeEach(() => localStorage.clear());

/**
 * The order counts, because the result is compared with `toEqual`.
 */
const ALL = {
  workorder:
    'workorderProfile clientProfile createPartialInvoice copy call changeStatus addPayment workorderPDF ride editNotes scheduleWorkorder delete',
  invoice:
    'invoiceProfile clientProfile copy changeStatus call sendEmail addPayment invoicePDF editNotes ride invoicePortal delete invoiceDates',
};

type App = Awaited<ReturnType<typeof start>>;
/**
 * One day after `dateCreated` of both records, which puts them into the closed period.
 */
const close = ({ config }: App) => config.lock_financial_period_date.set('2026.03.02');
const forbid = ({ config }: App) => config.permissions.set({ isADPC: 0 });

// Each row holds the kind of record, the end of the title, the change and the names that go
// missing.
it.each<[keyof typeof ALL, string, (app: App) => unknown, string[]]>([
  ['workorder', '', () => 0, []],
  ['workorder', ' in a closed period', close, ['delete']],
  [
    'workorder',
    ' that was finished in a closed period',
    (app) => [close(app), (app.workorder.statusId = 5)],
    ['changeStatus', 'delete'],
  ],
  ['workorder', ' for who may not change what is done', forbid, ['delete']],
  [
    'workorder',
    ' that is invoiced and paid',
    ({ estimate }) => {
      // The only line is now invoiced, so no partial invoice can be made. The sum of 0 below takes
      // the payment entry away.
      estimate.items![0].invoiceId = 7;
      estimate.calculation.totalDue = 0;
    },
    ['createPartialInvoice', 'addPayment', 'scheduleWorkorder'],
  ],
  ['invoice', '', () => 0, []],
  ['invoice', ' in a closed period', close, ['delete']],
  [
    'invoice',
    ' that was paid in a closed period',
    (app) => [close(app), Object.assign(app.invoice, { statusId: 4, totalDue: 0 })],
    ['changeStatus', 'addPayment', 'delete'],
  ],
  [
    'invoice',
    ' that is paid, for who may not change what is done',
    (app) => [forbid(app), (app.invoice.statusId = 4)],
    ['changeStatus', 'delete'],
  ],
])('offers for the %s%s what can be done', async (kind, _, change, missing) => {
  const app = start();
  change(app);
  // Filtering keeps the order of `ALL`, so a row may name its missing entries in any order.
  const expected = ALL[kind].split(' ').filter((name) => !missing.includes(name));
  expect(app.shown(kind)).toEqual(expected);
});

it('offers without network only what the device can do', async () => {
  const { online, shown } = start();
  // Set before the menus are built. "ride" goes although the lead has an address, while "call"
  // needs only the phone number.
  online.set(false);
  expect(shown('workorder')).toEqual(['workorderProfile', 'clientProfile', 'call']);
  expect(shown('invoice')).toEqual(['invoiceProfile', 'clientProfile', 'call', 'invoicePortal']);
});
