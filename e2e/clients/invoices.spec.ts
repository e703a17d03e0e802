import type { Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';
import { goOffline, goOnline } from '../media/strip.ts';

const rows = (page: Page) => page.locator('#invoiceList .inv');
const row = (page: Page, text: string) => rows(page).filter({ hasText: text });
const openMenu = (page: Page, text: string) =>
  row(page, text).getByRole('button', { name: 'Menu' }).click();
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
  const own = Number(await total.innerText());
  await page.getByRole('searchbox').fill('alvarez');
  await expect(rows(page)).toHaveText([/Rosa Álvarez.*20010-I-2/s, /Rosa Álvarez.*20010-I-1/s]);
  await page.getByRole('searchbox').fill('');
  await expect(total).toHaveText(String(own));
  await page.locator('#invoiceListFilter').click();
  await choose(page, 'Clear');
  await choose(page, 'Apply');
  await expect(total).toHaveText('25');

  const unpaid = '20022-I-1';
  for (const [no, left] of [
    ['20013-I', 25],
    [unpaid, 24],
  ] as const) {
    await openMenu(page, no);
    await choose(page, 'Delete');
    const answered = page.waitForResponse('**/invoices/delete');
    await choose(page, 'Yes');
    await answered;
    await expect(total).toHaveText(String(left));
    await expect(row(page, no)).toHaveCount(left === 25 ? 1 : 0);
  }

  await row(page, '20010-I-2').locator('.inv-client').click();
  await expect(page).toHaveURL(/project\/invoice\/20010\/\d+$/);
});

test('an invoice saved without network is pending, with its total, until the server has made it', async ({
  page,
  context,
  appUrl,
}) => {
  await open(page);
  await page.goto('/estimator/lead/list');
  const lead = page.locator('#leadList .lead').filter({ hasText: 'Orchard Street Dental' });
  await expect(lead).toBeVisible();
  await page.waitForLoadState('networkidle');
  await goOffline(context, appUrl);
  await lead.getByRole('button', { name: 'Menu' }).click();
  await choose(page, 'Add invoice');
  await choose(page, 'Bundle');
  await page.getByRole('dialog').getByText('Removal with stump', { exact: true }).click();
  await page.locator('#estimateSubmit').click();
  await expect(page.locator('estimate-navigate strong')).toContainText('Orchard Street Dental');

  await page.goto('/estimator/invoice/list');
  await expect(row(page, 'Orchard Street Dental')).toHaveCount(0);
  await choose(page, 'Pending');
  await expect(rows(page)).toHaveText([/Orchard Street Dental/]);
  await rows(page).locator('.inv-client').click();
  await expect(page).toHaveURL(/invoice\/profile\/\d{13}$/);
  await page.goBack();
  await choose(page, 'Pending');
  await expect(rows(page)).toHaveCount(1);
  await goOnline(context);
  await expect(row(page, '-I').filter({ hasText: 'Orchard Street Dental' })).toBeVisible();
});
