/*
 * Drives the file strip of one estimate in a real browser, from picking files to copying them out
 * of the company's library and deleting them again. Each test signs in afresh, opens the same
 * estimate and appends the names it expects to the three seeded ones. The small helpers go through
 * the same buttons as a user, and the deleting one leaves the viewer to the shared code. Reloads
 * tell what the server keeps from what the page merely shows. Two tests also cut the network, so
 * there the order of loading, cutting and restoring matters.
 */
import type { Page } from '@playwright/test';
import { expect, FAULT, signIn, test, tryAgain } from '../fixtures.ts';
import {
  deleteShown,
  expectNames,
  goOffline,
  goOnline,
  loadDialogs,
  open,
  pdf,
  photo,
  saveInEditor,
  tiles,
} from './strip.ts';

/**
 * The order is the strip's own. The dollar sign in the first pattern keeps a tile whose name goes
 * on with a hidden mark from matching.
 */
const SEEDED = [/Estimate$/, /Estimate, Hidden/, /^signature/];
const openFiles = (page: Page) => open(page, 'estimate', 20017);

async function copy(page: Page, name: string): Promise<void> {
  await page.locator('#estimatePhotos').getByRole('button', { name: 'Add file' }).click();
  await page.locator('#addFileTabCloud').click();
  await page.getByRole('dialog').getByRole('button', { name }).click();
}

/**
 * Two copies of one file share a name, so the last tile is taken. It opens in the viewer, and the
 * deletion applies to what is shown there.
 */
async function remove(page: Page, name: string): Promise<void> {
  await page.locator('#estimatePhotos').getByRole('button', { name }).last().click();
  await deleteShown(page);
}

test.beforeEach(({ page }) => signIn(page, 'olivia.hart'));

test('the sheet adds files of the device and copies from the library', async ({ page }) => {
  const files = await openFiles(page);
  const picked = [await photo(page, 'elm.jpg'), pdf('permit.pdf')];
  await files.getByRole('button', { name: 'Add file' }).click();
  // The wait begins before the click, or the event could pass unheard.
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Upload files' }).click();
  await (await chooser).setFiles(picked);
  await saveInEditor(page);
  await expectNames(files, [...SEEDED, /^permit/, /^elm/]);
  await expect(files.locator('[aria-busy]')).toHaveCount(0);

  const headers = { 'access-control-allow-origin': '*' };
  const library = '**/files/library';
  await page.route(library, (route) => route.fulfill(FAULT));
  await files.getByRole('button', { name: 'Add file' }).click();
  await page.locator('#addFileTabCloud').click();
  await tryAgain(page, library);
  await expect(page.getByRole('button', { name: 'Pruning guide.pdf' })).toBeVisible();
  await page.keyboard.press('Escape');

  const refusal = { status: 404, headers, json: { message: 'No such estimate' } };
  // Just one copy is refused, so the double click below reaches the server. It must make a single
  // copy: three seeded files, two picked ones, the guide and the crew photo give seven tiles.
  await page.route('**/copy/**', (route) => route.fulfill(refusal), { times: 1 });
  await copy(page, 'Pruning guide.pdf');
  await expect(page.getByText('No such estimate')).toBeVisible();
  await page.getByRole('button', { name: 'Pruning guide.pdf' }).dblclick();
  await expect(page.getByText('File Pruning guide.pdf copied to Estimate')).toBeVisible();
  await copy(page, 'Crew at work.png');
  await expect(tiles(files)).toHaveCount(7);
  await copy(page, 'Crew at work.png');
  await expect(tiles(files)).toHaveCount(8);

  // of two copies of one file, each is hidden and deleted by itself
  await tiles(files).nth(6).click();
  // The seventh tile is the first of the two crew copies. It is hidden here and the last one is
  // deleted below, so the copy that remains has to be the hidden one.
  const hidden = page.waitForResponse('**/hide_photo');
  await page.locator('#galleryShowPdf').click();
  await hidden;
  await page.keyboard.press('Escape');
  await remove(page, 'Crew at work.png');
  await expect(tiles(files)).toHaveCount(7);
  await page.reload();
  // The two files from the device may stand in either order here.
  await expectNames(files, [...SEEDED, /./, /./, 'Pruning guide.pdf, Estimate', /^Crew.*Hidden/]);

  await tiles(files).nth(5).click();
  await page.getByRole('button', { name: 'View PDF' }).click();
  await expect(page).toHaveURL(/\/pdf\?url=.*Pruning/);
  await expect(page.locator('canvas').first()).toBeVisible();
});

test('copies made without network outlast their tab, and deleted ones never arrive', async ({
  page,
  context,
  appUrl,
}) => {
  let files = await openFiles(page);
  await copy(page, 'Aftercare.txt');
  await expect(tiles(files)).toHaveCount(4);
  await page.reload();
  await expect(tiles(files)).toHaveCount(4);
  await goOffline(context, appUrl);
  for (const name of ['Price list', 'Stump grinder', 'Pruning guide']) await copy(page, name);
  for (const name of ['Price list', 'Stump grinder']) {
    // The button is held down for more than a second, which hides the file instead of opening it.
    // With three copies and two such presses, five changes wait.
    await files.getByRole('button', { name }).click({ delay: 1100 });
  }
  await expect(page.locator('#usWaiting')).toContainText('5');
  await page.close();

  // The context outlives its page and keeps the stored data. The strip's locator belongs to the
  // closed page and has to be made anew.
  page = await context.newPage();
  files = await openFiles(page);
  const before = [...SEEDED, /^Aftercare/];
  await expectNames(files, [...before, /^Price.*Hidden.*Not uploaded/, /^Stump/, /^Pruning/]);
  await remove(page, 'Stump grinder');
  await page.keyboard.press('Escape');
  await expect(tiles(files)).toHaveCount(before.length + 2);
  await goOnline(context);
  await expectNames(files, [...before, /^Price.*Hidden from the client$/, /^Pruning.*Estimate$/]);
  await expect(page.locator('#usWaiting')).toBeHidden();

  // the strip has learnt which copy this is
  await remove(page, 'Pruning guide');
  // The four files from before and the price list are left.
  await expect(tiles(files)).toHaveCount(5);
  await page.reload();
  await expectNames(files, [...before, /^Price.*Hidden from the client$/]);
});

test('a copy whose answer was lost counts as deleted only when the server has none', async ({
  page,
  context,
  companyPort,
}) => {
  const files = await openFiles(page);
  await loadDialogs(files);
  await page.route('**/copy/**', async (route) => {
    const url = route
      .request()
      .url()
      .replace(/\/\/[^/]*/, `//127.0.0.1:${companyPort}`);
    // The server gets the request and makes the copy before the page sees its own request fail.
    // Aborting first would leave nothing on the server to delete.
    await route.fetch({ url });
    await route.abort();
  });
  await copy(page, 'Aftercare.txt');
  await expectNames(files, [...SEEDED, /^Aftercare.*Not uploaded/]);
  await expect(page.locator('app-alert-wrapper')).toBeAttached(); // it loads in idle time
  await context.setOffline(true);
  await remove(page, 'Aftercare.txt');
  await expect(page.locator('.qix-alert._error')).toBeVisible();
  await expect(tiles(files)).toHaveCount(4);

  // The route has to go before the network returns, or a repeated copy would lose its answer
  // again.
  await page.unrouteAll({ behavior: 'ignoreErrors' });
  await context.setOffline(false);
  await expect(page.locator('#usWaiting')).toBeHidden();
  // The viewer is still open on the file after the failed attempt, so no tile is clicked.
  await deleteShown(page);
  await expect(tiles(files)).toHaveCount(3);
  await page.reload();
  await expectNames(files, SEEDED);
});
