import type { Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';

async function openJob(page: Page): Promise<void> {
  await signIn(page, 'diego.ramos');
  await page.goto('/bench/job');
}

async function complete(page: Page, line: string): Promise<void> {
  const head = page.getByRole('button', { name: line });
  await head.click();
  await page.getByRole('button', { name: 'Change status' }).click();
  await page.getByRole('dialog', { name: line }).getByLabel('Completed').check();
  await page.getByRole('button', { name: 'Apply' }).click();
  await expect(head).toContainText('Completed');
}

test('the leader completes the lines, and then the work order', async ({ page }) => {
  await openJob(page);
  await complete(page, 'Crown cleaning');
  await page.getByRole('button', { name: 'Crown cleaning' }).click();
  await complete(page, 'Steel cabling');
  const finished = page.waitForResponse('**/workorders/update_status');
  await page.getByRole('button', { name: 'Yes' }).click();
  expect(await (await finished).json()).toMatchObject({ invoice_id: expect.any(Number) });
});

test('the summary takes what was used, however it is typed', async ({ page }) => {
  await openJob(page);
  await page.getByLabel('Summary').check();
  await page.getByRole('button', { name: 'Steel cabling' }).click();
  const used = page.getByLabel('Amount used').first();
  for (const [typed, shown, amount] of [
    ['1,250.5', '1,250.5', 1250.5],
    ['0,125', '0.125', 0.125],
    ['2.123456789', '2.12345678', 2.12345678],
    ['x', '', 0],
  ] as const) {
    await used.clear();
    await used.pressSequentially(typed);
    await page.getByRole('button', { name: 'Save' }).click();
    await expect(page.locator('#reports li').last()).toHaveText(`used [${amount},0]`);
    await expect(used).toHaveValue(shown || '0');
  }
});
