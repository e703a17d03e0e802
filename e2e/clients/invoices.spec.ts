/*
 * Follows invoices from the list and from the work order: finding and deleting them, saving them
 * without network, and billing chosen lines with part of the discount. Much of it concerns a page
 * that knows less than the server, because an answer was lost, a colleague changed something or a
 * payment came in meanwhile. Office and Books make such changes outside the page. What the app
 * keeps on the device is polled before the page is left, since the next page load relies on it.
 */
import type { Page } from '@playwright/test';
import type { Estimate } from '../../server/estimates/records.ts';
import { keptOnDevice, keysWith } from '../device.ts';
import { expect, expectTold, FAULT, saveUnpriced, signIn, test } from '../fixtures.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';
import { Books } from './books.ts';

const CLIENT = 'Jamal Carter';
const TOTAL = '$ 203.40';

const rows = (page: Page) => page.locator('#invoiceList .inv');
/**
 * The text may stand anywhere in the row, so a short number such as 20013-I would also match
 * 20013-I-2 if that were listed.
 */
const row = (page: Page, text: string) => rows(page).filter({ hasText: text });
const openMenu = (page: Page, text: string) =>
  row(page, text).getByRole('button', { name: 'Menu' }).click();
/**
 * The name has to match exactly, as Playwright otherwise accepts any button whose name contains
 * the text, whatever its case. "All" would then fit far too much.
 */
const choose = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).click();

async function open(page: Page): Promise<void> {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/invoice/list');
  await expect(rows(page).first()).toBeVisible();
}

test('invoices are found, opened in their project and deleted, unless money was paid on them @wide', async ({
  page,
}) => {
  await open(page);
  const total = page.locator('#invoiceListTotal');
  // The count under the filter the list starts with, kept to tell when the search has been undone.
  const own = Number(await total.innerText());
  await page.getByRole('searchbox').fill('alvarez');
  // The list must hold these two rows in this order and no others. The s flag lets the dot cross
  // line breaks within a row, and the search finds Álvarez without its accent.
  await expect(rows(page)).toHaveText([/20010-I-2.*Rosa Álvarez/s, /20010-I-1.*Rosa Álvarez/s]);
  await page.getByRole('searchbox').fill('');
  await expect(total).toHaveText(String(own));
  await page.locator('#invoiceListFilter').click();
  await choose(page, 'Clear');
  await choose(page, 'Apply');
  // Clearing the filter brings in the invoices it had left out, so the later count of 24 is this
  // one less the single deletion.
  await expect(total).toHaveText('25');

  await openMenu(page, '20013-I');
  await choose(page, 'Delete');
  // An invoice with payments is refused straight away, without the question that the next one has
  // to answer with Yes.
  await expect(page.getByText(/^Invoice 20013-I .* has payments/)).toBeVisible();
  await openMenu(page, '20017-I-1');
  await choose(page, 'Delete');
  await choose(page, 'Yes');
  await expect(total).toHaveText('24');
  await expect(row(page, '20017-I-1')).toHaveCount(0);
  await expect(row(page, '20013-I')).toHaveCount(1);

  await row(page, '20010-I-2').locator('.row-open').click();
  await expect(page).toHaveURL(/project\/invoice\/20010\/\d+$/);
});

test('an invoice saved without network is pending, with its total, until the server has made it', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/fill/invoice');
  await page.getByRole('combobox', { name: 'Client' }).click();
  await page.keyboard.type(CLIENT);
  await page.getByRole('option', { name: CLIENT }).click();
  await page.locator('#fillConfirm').click();
  await page.getByRole('button', { name: 'Storm set' }).click();
  await expect(page.locator('#estimateTotalDue')).toHaveText(TOTAL);
  // The network goes only once the form has worked out its total, so that just the saving happens
  // offline.
  await goOffline(context, appUrl);
  await saveUnpriced(page);
  await expect(page.locator('estimate-navigate strong')).toContainText(CLIENT);

  await page.goto('/estimator/invoice/list');
  await expect(row(page, CLIENT)).toHaveCount(0);
  await choose(page, 'Pending');
  // The slice leaves 203.40, because a dollar sign inside a pattern would stand for the end of the
  // text.
  await expect(rows(page)).toHaveText([new RegExp(`${CLIENT}.*${TOTAL.slice(2)}`, 's')]);
  await rows(page).locator('.row-open').click();
  // Until the server has made it, the invoice opens under a 13-digit number at an address of its
  // own, not within a project.
  await expect(page).toHaveURL(/invoice\/profile\/\d{13}$/);
  await page.goBack();
  await choose(page, 'Pending');
  await expect(rows(page)).toHaveCount(1);
  await goOnline(context);
  await expect(row(page, CLIENT)).toBeVisible();
});

test('what was paid since invoices were listed counts in their list without network too', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  await open(page);
  await expect(row(page, '20010-I-2')).toContainText('$ 872.40');
  // The payment is booked past the page, so the list already loaded still says 872.40.
  const books = await Books.open(company.port, 20010);
  const { due } = await books.read();
  // Amounts due are keyed by invoice id, and a paid invoice has 0, which find passes over. The
  // first one that still owes something gets the 800, leaving 72.40.
  await books.pay(Number(Object.keys(due).find((id) => due[Number(id)])), 800);
  await row(page, '20010-I-2').locator('.row-open').click();
  await expect(page.locator('client-project-calculation')).toContainText('$ 72.40');
  // the app may end once the device has it
  const isKept = /^\["quorvin_invoice_.*"totalDue":72\.4\b/;
  // JSON writes the amount as 72.4 without the last zero, and the word boundary keeps 72.45 from
  // matching.
  await expect.poll(() => keysWith(page, isKept)).not.toEqual([]);

  await goOffline(context, appUrl);
  await page.goto('/estimator/invoice/list');
  // The list was last fetched with 872.40, so this figure can only come from the invoice that was
  // opened afterwards.
  await expect(row(page, '20010-I-2')).toContainText('$ 72.40');
});

test('some lines of a work order are invoiced once, with their share of the discount, though the first answer is lost', async ({
  page,
  companyPort,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/workorder/20017');
  await page.locator('#woMenu').click();
  await choose(page, 'Create partial invoice');
  const dialog = page.getByRole('dialog');
  const create = dialog.locator('#createBtn');
  const line = (name: string) => dialog.getByRole('checkbox', { name });
  await expect(dialog.getByRole('checkbox')).toHaveCount(2);
  await choose(page, 'All');
  await expect(line('Firewood cutting')).toBeChecked();
  // All checks both lines, and taking one off must leave the other checked.
  await line('Firewood cutting').uncheck();
  await expect(line('Stump grinding')).toBeChecked();

  const discount = dialog.getByLabel('Invoice discount');
  await discount.fill('60');
  await create.click();
  // A discount of 60 is refused, as it exceeds what is still available, and the dialog stays open
  // for another amount.
  await expectTold(page, 'The discount is bigger than the available amount');
  await discount.fill('20.10');
  // The remaining line costs 220.00, and 220.00 less 20.10 is 199.90, before tax.
  await expect(dialog.locator('#addInvTotal')).toHaveText('$ 199.90');

  const path = '/workorder/create_invoice';
  await page.route(
    `**${path}`,
    async (route) => {
      // The request does reach the server, which makes the invoice, and only then is the
      // connection dropped. To the page this looks like a network failure, although the work is
      // done.
      await route.fetch({ url: `http://127.0.0.1:${companyPort}/app${path}` });
      await route.abort();
    },
    { times: 1 },
  );
  await create.click();
  await expectTold(page, 'Something wrong. Please check your internet');
  // Two quick clicks on top of the lost attempt make up to three requests for the same lines, yet
  // only one new invoice may come of them.
  await create.dblclick();
  await expect(dialog).toBeHidden();
  await expect(page).toHaveURL(/project\/invoice\/20017\/50026$/);
  // The project had one invoice before, so 2 shows that the repeated attempts added just one.
  await expect(page.locator('#prTabInvoice')).toContainText('2');
});

test('whoever adds a line to an estimate that is invoiced reads that no invoice has it, and invoices it', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/estimate/20013');
  await page.locator('#estimateMenu').click();
  await choose(page, 'Edit');
  await choose(page, 'Stump grinding');
  await page.locator('#servSave').click();
  await page.locator('#estimateSubmit').click();
  const saved = page.locator('estimate-navigate');
  // The estimate keeps its invoice, but the new line is not put on it and has to be named as open.
  await expect(saved).toContainText('with Invoice 20013-I');
  await expect(saved).toContainText('Not on an invoice yet: Stump grinding');
  await saved.getByRole('link', { name: '20013-I' }).click();
  await page.locator('#prTabInvoice').click();
  const invoices = page.locator('.project-invoices');
  await expect(invoices).toContainText('Not on an invoice yet: Stump grinding');
  // Back to the page with the saved estimate, which offers an invoice for what is left.
  await page.goBack();

  await choose(page, 'Create partial invoice');
  await page.getByRole('dialog').getByRole('checkbox', { name: 'Stump grinding' }).check();
  await page.locator('#createBtn').click();
  await expect(page).toHaveURL(/project\/invoice\/20013\/50026$/);
  await expect(page.locator('client-project-calculation')).toContainText('$ 248.60');
  await page.locator('#prTabInvoice').click();
  // The old invoice and the new one are listed, and with no line left over the hint has to go.
  await expect(invoices.locator('.list-row')).toHaveCount(2);
  await expect(invoices).not.toContainText('Not on an invoice yet');
});

test('a line that was checked and then declined by a colleague stays off the invoice', async ({
  page,
  company,
}) => {
  const office = await new Office(company.port, 'marcus.lind').signIn();
  const { data } = await office.get<{ data: Estimate }>('/estimates/fetch/30017');
  const declined = data.estimates_service.find((it) => it.service_name === 'Firewood cutting')!;

  await signIn(page, 'olivia.hart');
  const openDialog = async () => {
    await page.goto('/estimator/client/project/workorder/20017');
    await page.locator('#woMenu').click();
    await choose(page, 'Create partial invoice');
  };
  await openDialog();
  await choose(page, 'All');
  await expect(page.getByRole('dialog').getByRole('checkbox', { checked: true })).toHaveCount(2);
  const keys = async () => Object.keys(await keptOnDevice(page)).join();
  // The checked lines must be stored on the device before the page is loaded again, or the dialog
  // would open without them.
  await expect.poll(keys).toMatch(/invoice \d/);
  const status = { estimates_services_id: declined.id, estimates_services_status_id: 1 };
  // The line is declined after it was checked, so the stored choice now names a line that may no
  // longer be invoiced.
  await office.ask('/estimatesservices/update_status', status);

  await openDialog();
  // No box is touched here: the invoice has to come from the stored choice, without the declined
  // line getting in its way.
  await page.locator('#createBtn').click();
  await expect(page).toHaveURL(/project\/invoice\/20017\/50026$/);
});

test('the discount of an invoice whose answer never came is not taken again by the next one', async ({
  page,
  companyPort,
}) => {
  await signIn(page, 'olivia.hart');
  const dialog = page.getByRole('dialog');
  const discount = dialog.getByLabel('Invoice discount');
  const openDialog = async () => {
    await page.goto('/estimator/client/project/workorder/20017');
    await page.locator('#woMenu').click();
    await choose(page, 'Create partial invoice');
  };
  await openDialog();
  await dialog.getByRole('checkbox', { name: 'Stump grinding' }).check();
  await discount.fill('20');
  // The typed discount has to be on the device before the page is left, otherwise the test
  // couldn't tell whether it wrongly comes back.
  await expect.poll(() => keysWith(page, /invoice \d.*"discount":20/)).toHaveLength(1);

  const path = '/workorder/create_invoice';
  // The server makes the invoice, but the route neither fulfils nor aborts the request, so the
  // page waits for an answer until it is loaded anew. The promise resolves once the server has
  // answered, which is the earliest moment to move on.
  const made = new Promise<void>((done) =>
    page.route(`**${path}`, async (route) => {
      await route.fetch({ url: `http://127.0.0.1:${companyPort}/app${path}` });
      done();
    }),
  );
  await page.locator('#createBtn').click();
  await made;
  await openDialog();
  // Of a discount of 50.00, the invoice that was made took 20.00, so 30.00 is left.
  await expect(dialog.getByText('$ 30.00')).toBeVisible();
  await dialog.getByRole('checkbox', { name: 'Firewood cutting' }).check();
  // The field offers the 30.00 that remain, not the 20 typed for the earlier invoice, which would
  // count that part twice.
  await expect(discount).toHaveValue('$ 30.00');
});

test('a typed part of the discount is asked about again once a colleague has changed the discount', async ({
  page,
  companyPort,
}) => {
  const office = await new Office(companyPort, 'marcus.lind').signIn();
  // Sets the discount of the estimate as a fixed amount, as a colleague, while the dialog on the
  // page goes on showing what it loaded earlier.
  const giveDiscount = (discount_amount: number) =>
    office.ask('/estimates/updateDiscount', {
      estimate_id: 30036,
      discount_amount,
      discount_percents: 0,
    });
  await giveDiscount(100);
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/workorder/20037');
  await page.locator('#woMenu').click();
  await choose(page, 'Create partial invoice');
  const dialog = page.getByRole('dialog');
  await choose(page, 'All');
  const discount = dialog.getByLabel('Invoice discount');
  // it stands there already, and only what is typed stays
  await discount.fill('0');
  await discount.fill('100');

  await giveDiscount(150);
  await page.locator('#createBtn').click();
  await expectTold(
    page,
    'This has changed since you saw it. With this discount, the client pays more',
  );
  // The discount is now 150 but only 100 was typed. The 50 left out are 56.50 with 13% tax, and
  // that is what the client would pay more.
  await expect(dialog.getByRole('status')).toContainText('$ 56.50');

  await giveDiscount(0);
  await page.locator('#createBtn').click();
  // The discount is gone altogether, so the page has to ask once more. The space after the dollar
  // sign is a non-breaking one, hence the escape.
  await expectTold(page, '→ $\u00a0229.50');
  // Nothing has changed since the last message, so this click counts as consent and the invoice is
  // made.
  await page.locator('#createBtn').click();
  await expect(dialog).toBeHidden();
});

test('a new partial invoice is shown, and its line as invoiced, although the project can’t be loaded anew', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/workorder/20017');
  await page.locator('#woMenu').click();
  await choose(page, 'Create partial invoice');
  await page.getByRole('dialog').getByRole('checkbox', { name: 'Stump grinding' }).check();
  // Set after the dialog has opened with its data, so that only the loading after the invoice was
  // made fails.
  await page.route('**/project/details/**', (route) => route.fulfill(FAULT));
  await page.locator('#createBtn').click();
  await expect(page).toHaveURL(/project\/invoice\/20017\/50026$/);
  // The line of 220.00 with 13% tax.
  await expect(page.locator('client-project-calculation')).toContainText('$ 248.60');
  await page.locator('#prTabWorkorder').click();
  await page.getByRole('button', { name: 'Stump grinding' }).click();
  // The status of the line must follow from the answer to the new invoice, as the project itself
  // couldn't be fetched.
  await expect(page.locator('#serviceStatus1')).toHaveText('Completed');
});
