import type { Locator } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';
import {
  add,
  deleteShown,
  expectDrawn,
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

/** A quarter turn is an edit that shows in a picture's size. The seed's photos are wide, a screenshot is tall. */
async function turn(tile: Locator): Promise<void> {
  const page = tile.page();
  await tile.click();
  await page.locator('#galleryEdit').click();
  await page.locator('#ieRotateCanvas').click();
  await saveInEditor(page);
}

const expectShape = (tile: Locator, shape: 'wide' | 'tall') =>
  expect
    .poll(() =>
      tile
        .locator('img')
        .evaluate(
          ({ naturalWidth, naturalHeight }: HTMLImageElement) =>
            naturalWidth && (naturalWidth > naturalHeight ? 'wide' : 'tall'),
        ),
    )
    .toBe(shape);

test.beforeEach(({ page }) => signIn(page, 'olivia.hart'));

test("a server picture's edit shows at once, and the old picture is back when it is refused", async ({
  page,
}) => {
  const { lead } = await open(page);
  const [oak, crack] = [tiles(lead).first(), tiles(lead).last()];
  const gate = Promise.withResolvers<void>();
  const headers = { 'access-control-allow-origin': '*' };
  await page.route('**/paint/save', async (route) => {
    await gate.promise;
    await route.fulfill({ headers, json: { status: false, message: 'No room' } });
  });
  await turn(oak);
  await expectShape(oak, 'tall');
  await expect(oak).toHaveAccessibleName(/Not uploaded yet/);
  gate.resolve();
  await expect(page.getByText('No room')).toBeVisible();
  await expectShape(oak, 'wide');

  await page.unrouteAll();
  await turn(oak);
  await expectShape(oak, 'tall');
  await expect(oak).not.toHaveAccessibleName(/Not uploaded yet/);
  await expectShape(oak, 'tall');
  await page.reload();
  await expectShape(oak, 'tall');
  await expectShape(crack, 'wide');
});

test('edits made without network outlast their tab, and reach the server once', async ({
  page,
  context,
  appUrl,
}) => {
  const saves: string[] = [];
  context.on('requestfinished', (request) => {
    if (request.method() === 'POST' && request.url().endsWith('/paint/save')) saves.push('saved');
  });
  let { lead } = await open(page);
  const elm = await photo(page, 'elm.jpg');
  await loadDialogs(lead);
  // without a route, which would switch off the browser's cache of the pictures
  await expect(page.locator('app-alert-wrapper')).toBeAttached(); // it loads in idle time
  await context.setOffline(true);
  await add(lead, elm);
  await expect(tiles(lead).last()).toHaveAccessibleName(/^elm.*Not uploaded/);
  // the count below tells that the last edit is held only when that edit adds to it
  for (const place of [2, 0, 1]) await turn(tiles(lead).nth(place));
  await expectShape(tiles(lead).last(), 'wide');
  await expect(page.locator('#usWaiting')).toContainText('3');
  await page.close();

  await goOffline(context, appUrl);
  page = await context.newPage();
  ({ lead } = await open(page));
  await expectNames(lead, [/^oak.*Not uploaded/, /^crack.*Not uploaded/, /^elm.*Not uploaded/]);
  await expectShape(tiles(lead).first(), 'tall');
  await tiles(lead).nth(1).click();
  await deleteShown(page);
  await page.keyboard.press('Escape');
  // a second and a third edit take the place of the first
  await turn(tiles(lead).first());
  await expectShape(tiles(lead).first(), 'wide');
  await turn(tiles(lead).first());
  await expectShape(tiles(lead).first(), 'tall');

  await goOnline(context);
  await expect(page.locator('#usWaiting')).toBeHidden();
  for (const isReloaded of [false, true]) {
    if (isReloaded) await page.reload();
    await expectNames(lead, [/^oak.*Lead$/, 'elm.jpg, Lead']);
    await expectShape(tiles(lead).first(), 'tall');
    await expectShape(tiles(lead).last(), 'wide');
  }
  expect(saves).toHaveLength(1);
});

test('an edit that waits and is then refused gives way to the old picture', async ({ page }) => {
  const { lead } = await open(page);
  const oak = tiles(lead).first();
  await page.route('**/paint/save', (route) => route.abort());
  await turn(oak);
  await expect(page.locator('#usWaiting')).toBeVisible();
  await expectShape(oak, 'tall');
  const headers = { 'access-control-allow-origin': '*' };
  const refusal = { status: 422, headers, json: { message: 'No room' } };
  await page.route('**/paint/save', (route) => route.fulfill(refusal));
  await expectShape(oak, 'wide');
  await page.locator('#usWaiting').click();
  await expect(page.getByRole('dialog')).toContainText('No room');
});

test('a picture that was seen is shown and edited without network, and others come with it', async ({
  page,
  context,
}) => {
  const { lead } = await open(page);
  const [oak, crack] = [tiles(lead).first(), tiles(lead).last()];
  await expectShape(crack, 'wide');
  await loadDialogs(lead);
  const comeBackOffline = async () => {
    await page.locator('#usMenu').click();
    await page.locator('#usSettings').click();
    await expect(lead).toHaveCount(0);
    await context.setOffline(true);
    await expect(page.getByText('No internet')).toBeVisible();
    await page.goBack();
  };
  await comeBackOffline();
  await expectShape(crack, 'wide');
  await turn(oak);
  await expectShape(oak, 'tall');
  await context.setOffline(false);
  await expect(page.locator('#usWaiting')).toBeHidden();

  await (await context.newCDPSession(page)).send('Network.clearBrowserCache');
  await comeBackOffline();
  await crack.click();
  await expect(page.getByText('IMAGE IS NOT AVAILABLE')).toBeVisible();
  await context.setOffline(false);
  await expectDrawn(page.locator('gallery-pane img'));
  await expectShape(crack, 'wide');
  await expectShape(oak, 'tall');
});

test("a photo is added as it is when the editor's code can't be fetched", async ({
  page,
  context,
}) => {
  await context.route('**/*.js', async (route) => {
    const response = await route.fetch();
    const isEditor = (await response.text()).includes('ieCloseBtn');
    await (isEditor ? route.abort() : route.fulfill({ response }));
  });
  const { lead } = await open(page);
  await lead.locator('input[type=file]').setInputFiles(await photo(page, 'elm.jpg'));
  await expect(page.getByText('Pictures are added as they are')).toBeVisible();
  await expectNames(lead, [/^oak/, /^crack/, 'elm.jpg, Lead']);
  await expect(lead.locator('[aria-busy]')).toHaveCount(0);
  await context.unrouteAll({ behavior: 'ignoreErrors' });
  await page.reload();
  await expectShape(tiles(lead).nth(2), 'tall');
});

test('a picture that stays on the device is edited there, and its screen hears of it', async ({
  page,
}) => {
  await open(page);
  const receipt = page.locator('#receipt');
  await add(receipt, await photo(page, 'bill.jpg'));
  await turn(tiles(receipt));
  await expectShape(tiles(receipt), 'wide');
  await turn(tiles(receipt));
  await expectShape(tiles(receipt), 'tall');
  await expect(page.locator('#reports li')).toHaveText(Array(3).fill(/receipt.*bill.jpg/));
});

test("leaving the editor drops a pick's pictures and adds its other files", async ({ page }) => {
  const { form } = await open(page);
  await form.locator('input[type=file]').setInputFiles([await photo(page, 'a.jpg'), pdf('b.pdf')]);
  await expect(page.locator('#ieCloseBtn')).toBeVisible();
  await page.keyboard.press('Escape');
  await expectNames(form, ['b.pdf']);
  await expect(page.locator('#formButton_create')).toBeEnabled();
});
