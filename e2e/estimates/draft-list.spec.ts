/*
 * Begins estimates without pressing a save button and follows them through the list of drafts:
 * opened, deleted, and looked for by another user in the same browser. The steps build on each
 * other, as the drafts that one leaves are counted by the next.
 */
import type { Page } from '@playwright/test';
import { expect, signIn, signOut, submitSignIn, test } from '../fixtures.ts';

const rows = (page: Page) => page.locator('#draftList .est');
const choose = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).click();

async function begin(page: Page, clientId: number, leadId: number): Promise<void> {
  await page.goto(
    `/estimator/estimate/create?type=estimate&client_id=${clientId}&lead_id=${leadId}`,
  );
  // The total that follows shows that the set has been priced; a test that left the page sooner
  // might leave no draft behind.
  await page.getByRole('button', { name: 'Storm set' }).click();
  await expect(page.locator('#estimateTotal')).toHaveText('$ 180.00');
}

test('an estimate that was begun is found among the drafts of its user, and deleted there', async ({
  page,
  context,
}) => {
  await signIn(page, 'olivia.hart');
  await begin(page, 10011, 20050);
  await begin(page, 10001, 20052);
  await page.goto('/estimator/estimate/list');
  await page.locator('#estListDrafts').click();
  await expect(rows(page)).toHaveText([/180.00.*14/s, /180.00.*14/s]);

  await page.getByRole('button', { name: 'Heron Court' }).click();
  await expect(page.locator('estimate-bundle')).toBeVisible();
  await page.goBack();

  for (const [answer, left] of [
    ['No', 2],
    ['Yes', 1],
  ] as const) {
    await page.locator('#draftMenu20052').click();
    await choose(page, 'Delete');
    await choose(page, answer);
    await expect(rows(page)).toHaveCount(left);
    // Takes effect after the No, so the Yes of the second round is given offline and the row must
    // go without the network.
    await context.setOffline(true);
  }
  await context.setOffline(false);
  // Shows that the deletion outlasts a fresh start of the page.
  await page.reload();
  await expect(rows(page)).toHaveText([/Heron Court/]);

  await signOut(page);
  await submitSignIn(page, 'marcus.lind');
  await expect(page.locator('#usLogout')).toBeAttached();
  await page.goto('/estimator/estimate/drafts');
  await expect(page.getByText('Nothing found')).toBeVisible();
});
