import { expect, signIn, test } from '../fixtures.ts';

test('another contact is chosen for a project, unless the server refuses, and also without network', async ({
  page,
  context,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/bench/client-card?lead=20001');
  await page.getByRole('button', { name: 'Details' }).click();
  const chosen = page.getByRole('combobox');
  const phone = page.locator('button.row').filter({ hasText: '555' });
  const reports = page.locator('#reports li').filter({ hasText: 'contact' });
  const choose = async (name: string) => {
    await chosen.click();
    await page.getByRole('option', { name }).click();
  };
  await expect(chosen).toContainText('Priya Raman');

  const refusal = { status: false, message: 'The office has this lead open' };
  await page.route('**/leads/update_lead', (route) => route.fulfill({ json: refusal }), {
    times: 1,
  });
  await choose('Mei Tanaka');
  await expect(page.getByText(refusal.message)).toBeVisible();
  await expect(chosen).toContainText('Priya Raman');
  await expect(reports).toHaveCount(0);

  await choose('Mei Tanaka');
  await expect(reports).toHaveCount(1);
  await expect(phone).toHaveText('(249) 555-0111');
  await page.reload();
  await page.getByRole('button', { name: 'Details' }).click();
  await expect(chosen).toContainText('Mei Tanaka');

  await context.setOffline(true);
  await expect(page.getByText('No internet connection')).toBeVisible();
  await choose('Luc Fortier');
  await expect(reports).toHaveCount(1);
  await expect(phone).toHaveText('(249) 555-0112');
});
