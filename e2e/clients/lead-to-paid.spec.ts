/*
 * Takes one client from a new lead to two paid invoices in a single run, as an office worker
 * would, and compares the outcome with the books on the server. The helpers each do one step and
 * wait for its visible result before they return, so they can be called one after another. The
 * order matters: the estimate is signed before its lines are invoiced, and the deposit paid
 * earlier lowers the first invoice. Buttons that create something are often clicked twice in a
 * row, which must not book anything twice.
 */
import type { Page } from '@playwright/test';
import { drawSignature } from '../estimates/signature.ts';
import { answer, expect, expectTold, signIn, test } from '../fixtures.ts';
import { Books } from './books.ts';

/**
 * When several dialogs are open, the last one in the page is the one meant.
 */
const dialog = (page: Page) => page.getByRole('dialog').last();
const sums = (page: Page) => page.locator('client-project-calculation');

/**
 * Typing narrows the options before one is picked. The first match is taken, since an option fits
 * when its name merely contains the text.
 */
async function choose(page: Page, name: string, option: string): Promise<void> {
  await page.getByRole('combobox', { name, exact: true }).last().click();
  await page.keyboard.type(option);
  await page.getByRole('option', { name: option }).first().click();
}

async function addLine(page: Page, name: string, price: string): Promise<void> {
  await page.getByRole('button', { name, exact: true }).click();
  await page.locator('#servTotal').click();
  await page.keyboard.type(price);
  await page.locator('#servSave').click();
  // The submit button is back only when the line has been saved, so the next line can be started.
  await expect(page.locator('#estimateSubmit')).toBeVisible();
}

/**
 * Without an amount the field keeps what the dialog proposes, which the calls below rely on to pay
 * the whole rest.
 */
async function pay(page: Page, amount?: string): Promise<void> {
  await page.getByRole('button', { name: 'Add payment' }).click();
  await choose(page, 'Payment method', 'Cheque');
  await choose(page, 'Payment account', 'Tree services');
  const field = dialog(page).getByLabel('Amount', { exact: true });
  if (amount) await field.fill(amount);
  // Leaving the field lets the app take in the typed amount before the button is pressed.
  await field.blur();
  await dialog(page).getByRole('button', { name: 'Add payment' }).dblclick();
  await expect(page.getByRole('dialog')).toHaveCount(0);
}

async function openMenu(page: Page, menu: string, entry: string): Promise<void> {
  await page.locator(menu).click();
  await page.locator('.popmenu_item').filter({ hasText: entry }).click();
}

async function readPdf(page: Page): Promise<void> {
  // A canvas has to be there before the way back, so that the PDF has really been opened.
  await expect(page.locator('canvas').first()).toBeVisible();
  await page.locator('#pdfBack').click();
}

/**
 * Starts from the work order tab, checks the named lines and ends on the page of the new invoice,
 * where pay can follow at once.
 */
async function invoice(page: Page, ...lines: string[]): Promise<void> {
  await page.locator('#prTabWorkorder').click();
  await openMenu(page, '#woMenu', 'Create partial invoice');
  for (const name of lines) await dialog(page).getByRole('checkbox', { name }).check();
  await page.locator('#createBtn').dblclick();
  await expect(page).toHaveURL(/project\/invoice\/\d+\/\d+$/);
}

test(
  'a new lead becomes an estimate, is signed, invoiced in two parts and paid, all without a reload',
  { tag: '@wide' },
  async ({ page, company, companyPort }) => {
    test.slow(); // so many steps take over two minutes on a busy machine
    await signIn(page, 'olivia.hart');
    // A mark on the window is lost as soon as the document is loaded again, so finding it at the
    // end proves there was no reload.
    await page.evaluate(() => Object.assign(window, { isSamePage: true }));
    await page.locator('#usPlus').click();
    await page.locator('#usCreateLead').click();
    await choose(page, 'Client', 'Astrid Nyberg');
    await choose(page, 'Referred by', 'Website');
    await page.locator('#formButton_createLeadCreate').click();
    await expect(page).toHaveURL(/project\/lead\/\d+$/);
    // The project number exists only once the lead is made, and is read from the end of the
    // address.
    const project = Number(page.url().split('/').pop());

    await page.locator('#prTabEstimate').click();
    await answer(page, 'Yes');
    await addLine(page, 'Crown cleaning', '1000');
    await addLine(page, 'Tree removal', '600');
    await addLine(page, 'Stump grinding', '400');
    await page.locator('#estimateSubmit').click();

    // the client reads it and leaves a deposit
    await page.locator('#openEstimatePdf').click();
    await readPdf(page);
    await page.locator('#openSendEmail').click();
    await page.getByRole('button', { name: 'Send', exact: true }).click();
    await expectTold(page, 'Email was successfully sent');
    // The lines come to 2,000.00, and 13% tax makes 2,260.00. The mail is read from the server, as
    // the page only says that it was sent.
    expect((await company.lastMail())?.text).toContain('$ 2,260.00');
    await pay(page, '500');
    // The deposit of 500 is taken off the 2,260.00.
    await expect(sums(page)).toContainText('$ 1,760.00');

    await page.getByRole('button', { name: 'Open sign page' }).click();
    await drawSignature(page);
    await page.locator('#estimateSignConfirm').dblclick();
    await expect(page.locator('app-client-project-estimate')).toContainText('Confirmed');

    await invoice(page, 'Crown cleaning');
    // 1,000.00 with tax is 1,130.00, less the deposit of 500 that now counts towards this invoice.
    await expect(sums(page)).toContainText('$ 630.00');
    await pay(page, '200');
    await expect(sums(page)).toContainText('$ 430.00');
    await invoice(page, 'Tree removal', 'Stump grinding');
    // 600 and 400 with tax are 1,130.00 again, this time with no deposit left to take off.
    await expect(sums(page)).toContainText('$ 1,130.00');
    await openMenu(page, '#invoiceMenu', 'Invoice PDF');
    await readPdf(page);
    await pay(page);
    await expect(page.locator('#invoiceStatus')).toHaveText('Paid');

    await page.locator('#prTabInvoice').click();
    const invoices = page.locator('.project-invoices');
    // The second invoice is paid, so what the project still owes is the rest of the first: 630.00
    // less 200.
    await expect(invoices.locator('.sums')).toContainText('$ 430.00');
    await invoices.getByRole('button', { name: `${project}-I-1` }).click();
    await pay(page);
    await expect(page.locator('#invoiceStatus')).toHaveText('Paid');
    await page.locator('#prTabPayments').click();
    await expect(page.locator('#projectPayments .payment')).toHaveCount(4);

    const { paid, due } = await (await Books.open(companyPort, project)).read();
    // Whole-number keys of an object come in ascending order, so the invoice with the lower id is
    // first.
    const [first, second] = Object.keys(due).map(Number);
    expect(due).toEqual({ [first]: 0, [second]: 0 });
    // Listed in the order of payment. The deposit stands under the first invoice, though it was
    // paid before that existed, and 500, 200 and 430 add up to its 1,130.
    expect(paid).toEqual([
      [first, 500],
      [first, 200],
      [second, 1130],
      [first, 430],
    ]);

    // the way back has no step that shows the same again
    await page.locator('#usBack').click();
    await expect(page).toHaveURL(/estimator\/navigation\/estimate\/create$/);
    expect(await page.evaluate(() => 'isSamePage' in window)).toBe(true);
  },
);
