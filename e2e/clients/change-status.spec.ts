import type { Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';
import { Books, loseAnswer } from './books.ts';

const dialog = (page: Page) => page.getByRole('dialog', { name: 'Change status' });
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

async function open(page: Page, type: string, id: number): Promise<void> {
  await signIn(page, 'olivia.hart');
  await page.goto(`/bench/project-dialogs?type=${type}&id=${id}`);
  await press(page, 'Status');
}

async function applied(page: Page, path: string, apply = 'Apply'): Promise<unknown> {
  const sent = page.waitForRequest(`**${path}`);
  await press(page, apply);
  return (await sent).postDataJSON();
}

test('a lead is declined for a reason, unless the server refuses, and also without network', async ({
  page,
  context,
}) => {
  const refusal = { status: false, message: 'The office has this lead open' };
  const reports = page.locator('#reports li');
  await open(page, 'lead', 20058);
  await page.route('**/leads/update_status', (route) => route.fulfill({ json: refusal }), {
    times: 1,
  });
  await dialog(page).getByLabel('No go').check();
  const body = { lead_id: 20058, status_id: 4, lead_reason_status_id: 1 };
  expect(await applied(page, '/leads/update_status')).toMatchObject(body);
  await expect(page.getByText(refusal.message)).toBeVisible();
  await expect(dialog(page)).toBeHidden();
  await expect(reports).toHaveCount(0);

  await press(page, 'Status');
  await dialog(page).getByLabel('No go').check();
  await dialog(page).getByRole('combobox').click();
  await page.getByRole('option').nth(1).click();
  await applied(page, '/leads/update_status');
  await expect(reports).toHaveText(['status [4,2]']);

  await context.setOffline(true);
  await expect(page.getByText('No internet connection')).toBeVisible();
  await press(page, 'Status');
  await dialog(page).getByLabel('Follow up').check();
  await press(page, 'Apply');
  await expect(reports).toHaveText(['status [4,2]', 'status [2,null]']);
});

test('a confirmed estimate keeps its work order until the user says yes', async ({ page }) => {
  await open(page, 'estimate', 30018);
  const reports = page.locator('#reports li');
  let sent = 0;
  page.on('request', (request) => void (sent += +request.url().endsWith('/update_status')));
  await dialog(page).getByLabel('On hold').check();
  await press(page, 'Apply');
  await press(page, 'No');
  await expect(dialog(page).getByLabel('On hold')).toBeChecked();
  expect(sent).toBe(0);
  await press(page, 'Apply');
  expect(await applied(page, '/estimates/update_status', 'Yes')).toMatchObject({
    estimate_id: 30018,
    status_id: 5,
    reason_id: null,
  });
  await expect(dialog(page)).toBeHidden();
  expect([sent, await reports.count()]).toEqual([1, 1]);
});

test('a lead becomes estimated by its estimate, not by its status', async ({ page }) => {
  await open(page, 'lead', 20058);
  await dialog(page).getByLabel('Estimated').check();
  await press(page, 'Apply');
  await expect(page.locator('#reports li')).toHaveText(['estimate']);
  await expect(dialog(page)).toBeHidden();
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
  await open(page, 'invoice', 50022);
  await choosePaid();
  await expect(apply).toBeDisabled();
  await choose('Payment method', 'Cash');
  await choose('Payment account', 'Tree services');
  const amount = dialog(page).getByLabel('Amount');
  await amount.fill('203.39');
  await apply.click();
  await expect(page.getByText('Minimum payment amount is $ 203.40')).toBeVisible();

  // the opener still shows the old due when the answer is lost, and when the status is refused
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
  await press(page, 'Status');
  await choosePaid();
  await expect(amount).toBeHidden();
  await apply.click();
  await expect(page.locator('#reports')).toHaveText('status [4,null]');
  const { paid, due } = await books.read();
  expect([marks.length, paid.at(-1), due[50022]]).toEqual([1, [50022, 203.4], 0]);
});
