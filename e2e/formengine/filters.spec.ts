import { expect, signIn, test } from '../fixtures.ts';

test("filters chosen in pickers over the dialog narrow the server's leads, and are kept", async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/bench/choosers');
  const leads = page.locator('#leads button');
  const filters = page.getByRole('dialog', { name: 'Filters' });
  await expect(leads.first()).toContainText('Olivia Hart');

  await page.getByRole('button', { name: 'Filter leads' }).click();
  await filters.getByRole('combobox', { name: /^Services/ }).click();
  await expect(page.getByRole('treeitem', { name: 'Crown cleaning' })).toBeVisible();
  await page.keyboard.press('Escape');

  // by the keyboard alone
  const estimators = filters.getByRole('combobox', { name: 'Estimators' });
  await estimators.press('Enter');
  await expect(page.getByRole('option', { name: 'Olivia Hart', selected: true })).toBeVisible();
  for (const name of ['Olivia', 'Marcus']) {
    await page.getByRole('combobox', { name: 'Search' }).fill(name);
    await expect(page.getByRole('option')).toHaveText([new RegExp(name)]);
    await page.keyboard.press('Enter');
  }
  await page.keyboard.press('Control+Enter');
  await expect(estimators).toBeFocused();
  await expect(estimators).toHaveText('1 selected');

  await filters.getByRole('combobox', { name: 'Priority' }).click();
  await page.getByRole('option', { name: 'Regular' }).click();
  await filters.getByRole('button', { name: 'Apply' }).dblclick();
  const expectNarrowed = async () => {
    await expect(leads.first()).toContainText('Regular, Marcus Lind');
    await expect(leads.filter({ hasNotText: 'Regular, Marcus Lind' })).toHaveCount(0);
  };
  await expectNarrowed();
  await page.reload();
  await expectNarrowed();

  // the server has the new estimator: the lead no longer passes
  const count = await leads.count();
  await leads.first().click();
  await page.getByRole('option', { name: 'Assign to me' }).click();
  await expect(leads.first()).toContainText('Olivia Hart');
  await page.reload();
  await expect(leads).toHaveCount(count - 1);
});

test('Enter in the text applies the filters, and does not open them again', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/bench/choosers');
  await page.getByRole('button', { name: 'Filter workorders' }).press('Enter');
  const range = page.locator('date-picker').first();
  await range.locator('button').first().click();
  await page.getByRole('button', { name: 'Today', exact: true }).click();
  await expect(range).toContainText('Today');
  await page.getByLabel('Service description').fill('oak');
  await page.keyboard.press('Enter');
  await expect(page.locator('#reports li')).toContainText('"workorderDescription":"oak"');
  await expect(page.locator('.modal')).toHaveCount(0);
});
