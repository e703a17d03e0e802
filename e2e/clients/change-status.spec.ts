import type { Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';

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
