import type { Page } from '@playwright/test';
import { expect, offlineNote, signIn, test } from '../fixtures.ts';
import { Books, loseAnswer } from './books.ts';

const dialog = (page: Page) => page.getByRole('dialog', { name: 'Change status' });
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

/** Opens the status dialog from a record's tab, whose address ends as `record` says. */
async function open(page: Page, record: string, button: string): Promise<void> {
  await signIn(page, 'olivia.hart');
  await page.goto(`/estimator/client/project/${record}`);
  await page.locator(button).click();
}

async function applied(page: Page, path: string, apply = 'Apply'): Promise<unknown> {
  const sent = page.waitForRequest(`**${path}`);
  await press(page, apply);
  return (await sent).postDataJSON();
}

test('a lead is declined for a reason, unless the server refuses or the network has gone; its estimate makes it estimated', async ({
  page,
  context,
}) => {
  const refusal = { status: false, message: 'The office has this lead open' };
  const status = page.locator('#leadStatus');
  await open(page, 'lead/20058', '#leadStatus');
  await dialog(page).getByLabel('Estimated').check();
  await press(page, 'Apply');
  await expect(page.getByText('The Estimate has not been created')).toBeVisible();
  await press(page, 'No');
  await expect(dialog(page)).toBeHidden();

  const before = (await status.textContent())!;
  await page.route('**/leads/update_status', (route) => route.fulfill({ json: refusal }), {
    times: 1,
  });
  await status.click();
  await dialog(page).getByLabel('No go').check();
  const body = { lead_id: 20058, status_id: 4, lead_reason_status_id: 1 };
  // the office may have changed it
  const anew = page.waitForResponse('**/project/details/20058');
  expect(await applied(page, '/leads/update_status')).toMatchObject(body);
  await expect(page.getByText(refusal.message)).toBeVisible();
  await anew;
  await expect(dialog(page)).toBeHidden();
  await expect(status).toHaveText(before);

  await status.click();
  await dialog(page).getByLabel('No go').check();
  await dialog(page).getByRole('combobox').click();
  const reason = page.getByRole('option').nth(1);
  const name = (await reason.textContent())!.trim();
  await reason.click();
  await applied(page, '/leads/update_status');
  await expect(status).toHaveText('No go');
  await expect(page.locator('app-client-project-lead .facts')).toContainText(name);

  await status.click();
  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  await dialog(page).getByLabel('Follow up').check();
  await press(page, 'Apply');
  // who knows what a colleague makes of the lead until then
  await expect(page.getByText('You are in offline mode')).toBeVisible();
  await press(page, 'Cancel');
  await expect(status).toHaveText('No go');
  await expect(page.locator('#usWaiting')).toBeHidden();
});

test('the lists have a new status without network too', async ({ page, context }) => {
  await signIn(page, 'olivia.hart');
  const row = (client: string) => page.locator('.list-row').filter({ hasText: client });
  const changeAndGoBack = async (list: string, client: string, button: string, to: string) => {
    const status = page.locator(button);
    await context.setOffline(false);
    await page.goto(`/estimator/${list}/list`);
    await row(client).locator('.row-open').click();
    await status.click();
    await dialog(page).getByLabel(to).check();
    await press(page, 'Apply');
    await expect(status).toHaveText(to);
    await context.setOffline(true);
    await expect(offlineNote(page)).toBeVisible();
    await page.goBack();
  };
  await changeAndGoBack('workorder', 'Naomi Feldman', '#woStatus', 'On hold');
  await expect(row('Naomi Feldman')).toContainText('On hold');
  await changeAndGoBack('lead', 'Tobias Lindqvist', '#leadStatus', 'No go');
  await expect(row('Margaret Whitlock')).toBeVisible();
  await expect(row('Tobias Lindqvist')).toBeHidden();
});

test('a confirmed estimate keeps its work order until the user says yes', async ({ page }) => {
  await open(page, 'estimate/20041', '#estimateStatus');
  let sent = 0;
  page.on('request', (request) => void (sent += +request.url().endsWith('/update_status')));
  await dialog(page).getByLabel('On hold').check();
  await press(page, 'Apply');
  await press(page, 'No');
  await expect(dialog(page).getByLabel('On hold')).toBeChecked();
  expect(sent).toBe(0);
  await press(page, 'Apply');
  expect(await applied(page, '/estimates/update_status', 'Yes')).toMatchObject({
    estimate_id: 30040,
    status_id: 5,
    reason_id: null,
  });
  await expect(dialog(page)).toBeHidden();
  await expect(page.locator('#estimateStatus')).toHaveText('On hold');
  await expect(page.locator('#prTabWorkorder')).toHaveClass(/_none/);
  expect(sent).toBe(1);
});

test('an invoice is completed by its payment, which is never asked for twice', async ({
  page,
  companyPort,
}) => {
  const books = await Books.open(companyPort, 20014);
  const choose = async (name: string, option: string) => {
    await dialog(page).getByRole('combobox', { name }).click();
    await page.getByRole('option', { name: option }).click();
  };
  const apply = page.getByRole('button', { name: 'Apply' });
  const choosePaid = () => dialog(page).getByRole('radio', { name: 'Paid', exact: true }).check();
  await open(page, 'invoice/20014/50022', '#invoiceStatus');
  await choosePaid();
  await expect(apply).toBeDisabled();
  await choose('Payment method', 'Cash');
  await choose('Payment account', 'Tree services');
  const amount = dialog(page).getByLabel('Amount');
  await amount.fill('203.39');
  await apply.click();
  await expect(page.getByText('Minimum payment amount is $ 203.40')).toBeVisible();

  // the tab still shows the old due when the answer is lost, and when the status is refused
  await page.route('**/project/details/20014', (route) => route.fulfill({ status: 502 }));
  await amount.fill('203.40');
  const marks = await loseAnswer(page, companyPort);
  await apply.click();
  await expect(page.getByText(/payment may have been taken/)).toBeVisible();
  await expect(amount).toBeHidden();
  const refusal = { status: false, message: 'The office has this invoice open' };
  await page.route('**/invoices/update_status', (route) => route.fulfill({ json: refusal }), {
    times: 1,
  });
  await apply.click();
  await expect(page.getByText(refusal.message)).toBeVisible();
  await expect(page.locator('#invoiceAddPayment')).toBeVisible();
  await expect(page.getByText(/payment may have been taken/)).toBeHidden({ timeout: 2000 });
  await page.locator('#invoiceStatus').click();
  await choosePaid();
  await expect(amount).toBeHidden();
  await apply.click();
  await expect(page.locator('#invoiceStatus')).toHaveText('Paid');
  const { paid, due } = await books.read();
  expect([marks.length, paid.at(-1), due[50022]]).toEqual([1, [50022, 203.4], 0]);
});

test('an invoice that was overpaid says so, whichever status was chosen', async ({ page }) => {
  await open(page, 'invoice/20014/50022', '#invoiceStatus');
  await dialog(page).getByRole('radio', { name: 'Paid', exact: true }).check();
  for (const [name, option] of [
    ['Payment method', 'Cash'],
    ['Payment account', 'Tree services'],
  ]) {
    await dialog(page).getByRole('combobox', { name }).click();
    await page.getByRole('option', { name: option }).click();
  }
  await dialog(page).getByLabel('Amount').fill('250');
  await press(page, 'Apply');
  await expect(page.getByText('$ 46.60 more than is due')).toBeVisible();
  await press(page, 'Yes');
  await expect(dialog(page)).toBeHidden();
  await page.reload();
  await expect(page.locator('#invoiceStatus')).toHaveText('Overpaid');
});
