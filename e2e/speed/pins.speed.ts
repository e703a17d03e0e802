/*
 * Lets the bench page time its own work on a click, then reads both figures from its list of
 * reports.
 */
import { expect, signIn, test } from '../fixtures.ts';
import { record } from './benchmark.ts';

test('drawing pins and filling a marker store', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/bench/pins');
  await expect(page.locator('#zoom')).not.toBeEmpty();
  await page.getByRole('button', { name: 'Time', exact: true }).click();
  // Takes the second word of the report that contains the name, so "looks 312 ms" would give 312.
  const figure = async (name: string) =>
    Number((await page.locator('#reports li', { hasText: name }).innerText()).split(' ')[1]);
  record('Drawing 500 looks of the lead pin', await figure('looks'), { atMost: 400, unit: 'ms' });
  record('Adding 5,000 markers to a store, 500 of them at one position', await figure('markers'), {
    atMost: 200,
    unit: 'ms',
  });
});
