import type { Page } from '@playwright/test';
import { keptOnDevice } from '../device.ts';
import { expect, signIn, test } from '../fixtures.ts';
import { goOffline, goOnline, saveInEditor } from '../media/strip.ts';

const BENCH = '/bench/scheme';
/** A lead that has no estimate yet. */
const NEW = `${BENCH}?client_id=10036&lead_id=20068`;
const WITH_SCHEME = `${BENCH}?client_id=10045&lead_id=20045&estimate_id=30044`;
const WITH_SCHEME_OF_WEB = `${BENCH}?client_id=10042&lead_id=20042&estimate_id=30041`;
const UPLOAD = '**/estimates/presave_scheme';

const open = (page: Page, name: string) =>
  page.getByRole('link', { name: `${name} scheme` }).click();
const reopen = (page: Page) =>
  page.getByRole('button', { name: 'Open the estimate again' }).click();
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const result = (page: Page) => page.locator('#result');
const isHeld = async (page: Page) =>
  Object.keys(await keptOnDevice(page)).some((key) => /\/\d+_scheme$/.test(key));

/** Puts one more badge on the picture in the editor, and saves. */
async function draw(page: Page): Promise<void> {
  await expect(page.getByRole('application')).toHaveAttribute('aria-busy', 'false');
  await page.getByRole('button', { name: 'Stickers' }).click();
  await page.locator('#ieAddNewNumberPicker').click();
  await saveInEditor(page);
}

async function takeScreenAndDraw(page: Page): Promise<void> {
  await open(page, 'Add');
  await button(page, 'Take a screen').click();
  await draw(page);
}

/** How many badges were on each drawing that the server was sent. */
function sentDrawings(page: Page): number[] {
  const sent: number[] = [];
  page.on('request', (request) => {
    if (!request.url().endsWith('/presave_scheme')) return;
    const [, elements] = /name="elements"\r\n\r\n(.*)\r\n/.exec(request.postData() ?? '') ?? [];
    if (elements) sent.push(JSON.parse(elements).objects.objects.length);
  });
  return sent;
}

test.beforeEach(async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto(NEW);
});

test('a drawing on the map stays with the draft, is drawn on again, and is deleted @wide', async ({
  page,
}) => {
  const sent = sentDrawings(page);
  await takeScreenAndDraw(page);
  await expect(result(page)).toHaveText(/^uploads.*scheme/);
  await expect(page.getByText('Ready')).toBeVisible();
  expect(await isHeld(page)).toBe(false);

  await page.reload();
  await open(page, 'Edit');
  await expect(page.getByRole('img', { name: 'Project scheme' })).toBeVisible();
  await button(page, 'Edit Scheme').click();
  await draw(page);
  await expect.poll(() => sent).toEqual([1, 2]);
  await expect(page.getByText('Ready')).toBeVisible();

  await open(page, 'Edit');
  await button(page, 'Delete').click();
  await button(page, 'Yes').click();
  await expect(button(page, 'Take a screen')).toBeEnabled();
  await button(page, 'Close').click();
  await expect(result(page)).toBeEmpty();
  await page.reload();
  await expect(page.getByRole('link', { name: 'Add scheme' })).toBeVisible();
});

test('a drawing that is changed without network stays on the device until the server has it', async ({
  page,
  context,
  appUrl,
}) => {
  const sent = sentDrawings(page);
  await takeScreenAndDraw(page);
  await expect(result(page)).toHaveText(/^uploads/);

  await goOffline(context, appUrl);
  await open(page, 'Edit');
  await expect(button(page, 'Delete')).toBeDisabled();
  await button(page, 'Edit Scheme').click();
  await draw(page);
  await expect(result(page)).toHaveText(/^data:image\/jpeg/);
  await expect(page.getByText('Ready')).toBeVisible();

  await goOnline(context);
  await reopen(page);
  await open(page, 'Restore');
  await draw(page);
  await expect(result(page)).toHaveText(/^uploads/);
  expect(sent).toEqual([1, 3]);
  await expect.poll(() => isHeld(page)).toBe(false);
});

test('a drawing that was finished without network goes with the estimate’s save', async ({
  page,
  context,
  appUrl,
}) => {
  const sent = sentDrawings(page);
  await page.goto(WITH_SCHEME);
  await open(page, 'Edit');
  await button(page, 'Edit Scheme').click();
  await expect(page.getByRole('application')).toHaveAttribute('aria-busy', 'false');
  await goOffline(context, appUrl);
  await draw(page);
  await expect(result(page)).toHaveText(/^data:image\/jpeg/);
  expect(await isHeld(page)).toBe(true);

  await goOnline(context);
  await expect(page.getByText('No internet connection')).toHaveCount(0);
  await button(page, 'Save the estimate').click();
  await expect(result(page)).toHaveCount(0);
  expect(await isHeld(page)).toBe(false);
  await reopen(page);
  await expect(result(page)).toHaveText(/uploads.*scheme/);
  await open(page, 'Edit');
  await button(page, 'Edit Scheme').click();
  await draw(page);
  // one was there from the start
  await expect.poll(() => sent).toEqual([3]);
});

test('a scheme that was made on the web can only be replaced', async ({ page }) => {
  await page.goto(WITH_SCHEME_OF_WEB);
  await open(page, 'Edit');
  await button(page, 'Edit Scheme').click();
  await expect(page.getByText('was created on the web version')).toBeVisible();
  await button(page, 'Yes').click();
  await expect(button(page, 'Take a screen')).toBeEnabled();
  await button(page, 'Close').click();
  // the server keeps it until the estimate is saved
  await reopen(page);
  await open(page, 'Edit');
  await button(page, 'Delete').click();
  await button(page, 'Yes').click();
  await button(page, 'Close').click();
  await button(page, 'Save the estimate').click();
  await expect(result(page)).toHaveCount(0);
  await reopen(page);
  await expect(page.getByRole('link', { name: 'Add scheme' })).toBeVisible();
});

test('a refused drawing is told, and can be sent again', async ({ page }) => {
  await page.route(UPLOAD, (route) =>
    route.fulfill({ status: 422, json: { message: 'The disk is full' } }),
  );
  await takeScreenAndDraw(page);
  await expect(page.getByText('The disk is full')).toBeVisible();
  await expect(page.getByText('Ready')).toBeVisible();
  await page.unroute(UPLOAD);
  await page.reload();
  await open(page, 'Restore');
  await draw(page);
  await expect(result(page)).toHaveText(/^uploads/);
});

test('nobody waits for an upload that hangs, and its late answer leaves other estimates alone', async ({
  page,
}) => {
  const answer = Promise.withResolvers<void>();
  await page.route(UPLOAD, async (route) => {
    await answer.promise;
    await route.continue();
  });
  await takeScreenAndDraw(page);
  await expect(page.getByText('Storing')).toBeVisible();
  await reopen(page);
  await expect(page.getByRole('link', { name: 'Restore scheme' })).toBeVisible();
  await expect(page.getByText('Ready')).toBeVisible();

  const drafted = page.waitForResponse('**/estimates/setEstimateDraftField');
  answer.resolve();
  await drafted;
  await expect.poll(() => isHeld(page)).toBe(false);
  await expect(result(page)).toHaveText(/^data:/);
  await reopen(page);
  await expect(result(page)).toHaveText(/^uploads/);
});
