/*
 * Covers the choice of a work order for an appointment: search, filters, the list with its total,
 * the map, and the dialog in which services are picked. The total is the main sign of where a
 * search stands, because it shows a number when the list is loaded and a loading text while it is
 * not. Search text and filters are kept on the device, so the tests reload the page to see them
 * come back. Failures are made by answering requests in the browser, or by not answering them.
 */
import type { Page } from '@playwright/test';
import { keptOnDevice } from '../device.ts';
import { expect, expectTold, signIn, test } from '../fixtures.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { openSchedule } from './schedule-page.ts';

const SELECT = '/estimator/workorder/select';
const ANY_TEAM = `${SELECT}/1/2026-12-28/08:00`;
const LIST = '**/workorders/list/**';

const found = (page: Page) => page.locator('#woSelectTotal');
const rows = (page: Page) => page.locator('.found');
const search = (page: Page) => page.getByPlaceholder('Search');
const details = (page: Page) => page.getByRole('dialog', { name: 'Select services for job' });

test('a work order is found by search and filters, and goes to the appointment with its lines', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  const { day, teams } = await openSchedule(page);
  const [{ team_id }] = teams;
  await page.goto(`${SELECT}/${team_id}/${day}/08:00`);
  // The unfiltered total is the measure for the filter below, which must bring it away from 27.
  await expect(found(page)).toHaveText('27');

  await page.locator('#selectWorkorderFilter').click();
  const filters = page.getByRole('dialog', { name: 'Filters' });
  await filters.getByRole('combobox', { name: 'Specialists' }).click();
  await page.getByRole('option', { name: 'CL2' }).click();
  await page.keyboard.press('Escape');
  await filters.getByRole('button', { name: 'Apply' }).click();
  const count = page.locator('#selectWorkorderFilter .count');
  await expect(count).toHaveText('1');
  await expect(found(page)).not.toHaveText('27');
  await search(page).fill('Diallo');
  // This search leaves the filters out once, so the badge with their count goes, but they aren't
  // forgotten.
  await page.getByRole('button', { name: 'Search without filters' }).click();
  await expect(rows(page).first()).toBeVisible();
  await expect(count).toHaveCount(0);
  // the user's own filters come back for the next search
  await search(page).fill('');
  await expect(count).toHaveText('1');
  await search(page).fill('station');
  // The filter is at work again here: the same word finds two work orders when no filter is set,
  // as the last test shows.
  await expect(found(page)).toHaveText('1');
  await expect(rows(page)).toHaveCount(1);
  await expect(rows(page)).toContainText(/\d+ days ago/);
  await page.reload();
  await expect(search(page)).toHaveValue('station');
  await expect(found(page)).toHaveText('1');

  await rows(page).getByText('Carmen Ortega').click();
  await details(page).getByRole('checkbox', { name: 'Crown cleaning' }).check();
  await details(page).getByRole('checkbox', { name: 'Steel cabling' }).check();
  await details(page).getByRole('button', { name: 'New' }).first().click();
  await page.getByText('Declined').click();
  await page.getByRole('button', { name: 'Apply' }).click();
  // The status of the first service was just changed to declined, and a declined one can't be
  // booked, although it had been checked before.
  await expect(details(page).getByRole('checkbox', { name: 'Crown cleaning' })).toBeDisabled();
  await details(page).getByRole('button', { name: 'Use' }).click();
  // The address must end in a single id, so the declined service was dropped and just the other
  // one goes along.
  await expect(page).toHaveURL(/appointment\?start_time=08:00&team_id=.*select_services=\d+$/);
  await expect(page.getByRole('checkbox', { name: 'Steel cabling' })).toBeChecked();
});

test('a pin opens its work order', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto(ANY_TEAM);
  await search(page).fill('183 station');
  await expect(found(page)).toHaveText('1');
  const kept = async () => (await keptOnDevice(page))['quorvin_workorderSelectFilters'];
  // The search has to be stored before the reload, or the page would open with the full list and
  // the map with another middle.
  await expect.poll(async () => JSON.stringify(await kept())).toContain('183 station');
  // the map opens anew, with this one in its middle
  await page.reload();
  await expect(found(page)).toHaveText('1');
  const canvas = page.locator('wmap canvas').first();
  // The map may not be drawn yet, or its pin not be there, so the click is repeated until the
  // dialog opens. It goes 20 pixels above the middle, as a pin stands over its point.
  await expect(async () => {
    const map = await canvas.boundingBox();
    if (map) await page.mouse.click(map.x + map.width / 2, map.y + map.height / 2 - 20);
    await expect(details(page)).toContainText('Carmen Ortega', { timeout: 3000 });
  }).toPass();
});

test('failures are told: of the list, which can be tried again, and of one work order', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'olivia.hart');
  await page.route(LIST, (route) => route.fulfill({ status: 500, json: {} }));
  await page.goto(ANY_TEAM);
  await expect(page.getByRole('alert')).toContainText('Failed to load the list of workorders.');
  await page.unroute(LIST);
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect(found(page)).toHaveText('27');

  // The request itself succeeds here, and the failure is told in the body by `status: false`. The
  // page has to look at that and not just at the HTTP status.
  await page.route('**/workorders/fetch/**', (route) =>
    route.fulfill({ json: { status: false, message: 'It is gone' } }),
  );
  await rows(page).getByText('Carmen Ortega').click();
  await expectTold(page, 'Error during workorder loading');
  await expect(details(page)).toHaveCount(0);

  // the rows of the search before stay, but not as if they were what is searched for
  await page.route(LIST, () => undefined);
  const asked = page.waitForRequest(LIST);
  await search(page).fill('elm');
  await expect(found(page)).toHaveText('Loading...');
  await asked;
  await goOffline(context, appUrl);
  // The hanging route goes before the next search, which then fails for lack of network and shows
  // the alert.
  await page.unroute(LIST);
  await search(page).fill('station');
  await expect(page.getByRole('alert').filter({ hasText: 'Failed to load' })).toBeVisible();
  await expect(rows(page).first()).toBeVisible();
  await goOnline(context);
  // Nobody presses "Try again" here: the list loads by itself when the network is back, for the
  // text now in the field.
  await expect(found(page)).toHaveText('2');
});
