/*
 * Runs the app for a company whose lists are still empty, to see that pages built on those lists
 * keep working. The configuration is changed before signing in, and then a client, a work order, a
 * lead and the schedule are opened in turn.
 */
import { changeConfiguration } from '../configuration.ts';
import { expect, signIn, test } from '../fixtures.ts';
import { create, fillClient, next } from './client-form.ts';

test('a company that has just signed up takes its first client, and hears what it lacks', async ({
  page,
  context,
  company,
}) => {
  test.slow(); // the app starts five times
  const lists = { client_references: [], lead_declined_reasons: [], brands: [], crews: [] };
  await changeConfiguration(context, company, { ...lists, formio_enabled: false });
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/create');
  await fillClient(page, 'Quince Lofts');
  await next(page).click();
  await page.getByLabel('Lead description').fill('Two ash trees');
  await create(page).click();
  await expect(page).toHaveURL(/\/client\/profile\/\d{5}\b/);

  await page.goto('/estimator/client/project/workorder/20018');
  await expect(page.getByText('Total due')).toBeVisible();
  // Checked only after the sums are visible, since an empty page would pass as well.
  await expect(page.getByText('Require start form')).toHaveCount(0);

  await page.goto('/estimator/client/project/lead/20072');
  const status = page.locator('#leadStatus');
  await status.click();
  await page.getByRole('dialog').getByText('No go').click();
  await page.getByRole('button', { name: 'Apply' }).click();
  // The lead can be declined although there are no reasons to choose from.
  await expect(status).toContainText('No go');

  await page.goto('/estimator/schedule');
  await page.getByRole('button', { name: 'New crew' }).click();
  // With no crews to pick, nothing can be saved.
  await expect(page.getByRole('button', { name: 'Save' })).toBeDisabled();
});
