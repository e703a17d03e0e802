/*
 * Checks the map of work orders through the short note that tells how many are shown, that nothing
 * was found, or that the network is off. One test narrows the list and reloads the page, the other
 * lets the list fail and then cuts the network.
 */
import type { Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';

const MAP = '/estimator/workorder/map';
const LIST = '**/workorders/list/**';

const note = (page: Page) => page.locator('.map-note');

test('search and filters narrow the map, and are there the next time', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto(MAP);
  await expect(note(page)).toHaveText('Workorders 15');

  await page.getByRole('button', { name: 'Filters' }).click();
  const filters = page.getByRole('dialog', { name: 'Filters' });
  await filters.getByRole('combobox', { name: 'Status' }).click();
  await page.getByRole('option', { name: 'Finished' }).click();
  // Closes the list of options; the dialog has to stay open for Apply.
  await page.keyboard.press('Escape');
  await filters.getByRole('button', { name: 'Apply' }).click();
  await expect(page.locator('.sub .count')).toHaveText('2');
  // The pattern below would also match the old count of 15, so the change is awaited first.
  await expect(note(page)).not.toHaveText('Workorders 15');
  await expect(note(page)).toHaveText(/Workorders \d+/);

  await page.getByPlaceholder('Search').fill('no such street');
  await expect(note(page)).toHaveText('Nothing found');
  await page.reload();
  await expect(page.getByPlaceholder('Search')).toHaveValue('no such street');
  await expect(note(page)).toHaveText('Nothing found');
});

test('a failure is told, and "Try again" and the network bring the work orders', async ({
  page,
  context,
}) => {
  await signIn(page, 'olivia.hart');
  await page.route(LIST, (route) => route.fulfill({ status: 500, json: {} }));
  await page.goto(MAP);
  await expect(page.getByText('Something went wrong').first()).toBeVisible();
  await page.unroute(LIST);
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect(note(page)).toHaveText('Workorders 15');

  await context.setOffline(true);
  await page.getByPlaceholder('Search').fill('elm');
  await expect(note(page)).toHaveText('Workorders 15 You are in offline mode.');
  await context.setOffline(false);
  // One digit at the very end: neither 15 nor the offline sentence can match, so the search typed
  // offline must have been run.
  await expect(note(page)).toHaveText(/Workorders \d$/);
});
