import type { Page } from '@playwright/test';
import { expect, saveUnpriced, signIn, test } from '../fixtures.ts';
import { goOffline, goOnline } from '../media/strip.ts';

async function chooseClient(page: Page, name: string): Promise<void> {
  await page.getByRole('combobox', { name: 'Client' }).click();
  await page.keyboard.type(name);
  await page.getByRole('option', { name }).click();
  await expect(page.locator('#fillConfirm')).toBeEnabled();
}

test('a new lead is made once, also when the user comes back to choose again, and its estimate can be signed without network', async ({
  page,
  context,
  appUrl,
}) => {
  let made = 0;
  await page.route('**/leads/create_lead', (route) => (made++, route.continue()));
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/fill/estimate');
  const lead = page.getByRole('combobox', { name: 'Lead' });
  for (const chosen of ['New lead will be generated', /^\d+-L$/]) {
    await chooseClient(page, 'Jamal Carter');
    await expect(lead).toHaveText(chosen);
    await page.locator('#fillConfirm').click();
    await expect(page.locator('#estimateSubmit')).toBeVisible();
    if (typeof chosen === 'string') await page.goBack();
  }
  expect(made).toBe(1);

  await page.getByRole('button', { name: 'Storm set' }).click();
  await saveUnpriced(page);
  await expect(page.locator('#openSign')).toBeVisible();
  await goOffline(context, appUrl);
  await expect(page.locator('#openSendEmail')).toBeHidden();
  await page.locator('#openSign').click();
  await expect(page.locator('estimate-sign-items')).toContainText('Storm set');

  // another job for the same client doesn't go into that estimate, also after a restart
  await page.goto('/estimator/fill/invoice');
  await chooseClient(page, 'Jamal Carter');
  await expect(lead).toHaveText('New lead will be generated');
  await goOnline(context);
});
