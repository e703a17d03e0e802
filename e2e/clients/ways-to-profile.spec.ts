/*
 * Goes through a table of starting pages, each with the clicks that lead from there to a client,
 * and expects the same profile tab at the end. Going back once must return to the starting page,
 * so the profile may add just one entry to the history.
 */
import type { Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';

const menu = async (page: Page) => {
  await page.locator('.row-menu').first().click();
  await page.getByRole('button', { name: 'Client profile' }).click();
};

const ways: [from: string, go: (page: Page) => Promise<void>][] = [
  ['/estimator/client/project/lead/20017', (page) => page.locator('a.client-name').click()],
  ['/estimator/lead/list', menu],
  ['/estimator/estimate/list', menu],
  ['/estimator/workorder/list', menu],
  ['/estimator/invoice/list', menu],
  [
    '/chat/4',
    async (page) => {
      await page.locator('#chatSendField').click();
      await page.keyboard.insertText('https://fernhollow.localhost/10017');
      await page.locator('#chatSendBtn').click();
      await page.getByRole('link', { name: 'Client 10017' }).click();
    },
  ],
];

test('every way to a client arrives at the profile, and one step back returns', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  for (const [from, go] of ways) {
    await page.goto(from);
    await go(page);
    // Accepts any client number, because the lists open whichever client stands in their first
    // row.
    await expect(page).toHaveURL(/client\/profile\/\d+\?tab=1$/);
    await expect(page.locator('client-profile')).toContainText('@example.com');
    await page.goBack();
    await expect(page).toHaveURL(new RegExp(`${from}$`));
  }
});
