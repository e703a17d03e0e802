import type { BrowserContext, Locator, Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';
import {
  add,
  expectDrawn,
  expectNames,
  file,
  goOffline,
  goOnline,
  open,
  pdf,
  photo,
  saveInEditor,
  tiles,
} from './strip.ts';

const create = (page: Page) => page.locator('#formButton_create');

const expectPlaying = (player: Locator) =>
  expect.poll(() => player.evaluate((it: HTMLMediaElement) => it.currentTime)).toBeGreaterThan(0);

/** The id of the next lead that the server makes. */
async function nextLead(context: BrowserContext): Promise<number> {
  const reply = await context.waitForEvent('response', {
    predicate: (it) => it.url().endsWith('/leads/create_lead') && it.request().method() === 'POST',
    timeout: 30_000,
  });
  return (await reply.json()).data.lead_id;
}

test.beforeEach(({ page }) => signIn(page, 'olivia.hart'));

test('a lead is made with the files that went ahead of it', async ({ page, context }) => {
  const { form, lead } = await open(page);
  await add(form, pdf('wrong.pdf'));
  await expect(form.locator('[aria-busy], .bone')).toHaveCount(0);
  await tiles(form).click();
  await page.getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await create(page).click();
  await expect(form.getByRole('alert')).toHaveText('Add a photo of the tree');
  await expect(form.getByRole('button', { name: 'Add file' })).toBeFocused();

  const gate = Promise.withResolvers<void>();
  await page.route('**/leads/preupload', (route) => gate.promise.then(() => route.continue()));
  const [broken, refused] = [
    file('b.jpg', 'image/jpeg', '?'),
    file('c.pdf', 'application/pdf', '\0'),
  ];
  const picked = [await photo(page, 'oak.jpg'), broken, refused, pdf('permit.pdf')];
  await form.locator('input[type=file]').setInputFiles(picked);
  await expect(page.getByText('This file cannot be read: b.jpg')).toBeVisible();
  await saveInEditor(page);
  await expect(form.getByRole('progressbar')).toHaveCount(3);
  await expect(create(page)).toBeDisabled();
  gate.resolve();
  await expect(page.getByText('Error occurred while uploading file c.pdf')).toBeVisible();
  await expectNames(form, ['permit.pdf', 'oak.jpg']);

  const made = nextLead(context);
  await create(page).click();
  await expectNames(form, []);
  await open(page, `?lead=${await made}`);
  // the server lists them as they have arrived
  await expectNames(lead, [/, Lead/, /, Lead/]);
  await expect(lead.getByRole('button', { name: 'permit.pdf' })).toBeVisible();
  await expectDrawn(lead.locator('img'));
});

test('the viewer steps through the files, and downloads, hides and deletes them', async ({
  page,
}) => {
  const { lead } = await open(page);
  await add(lead, file('gate.txt', 'text/plain', 'Code <b>4411</b>'));
  await expect(tiles(lead).nth(2)).toHaveAccessibleName('gate.txt, Lead');
  await expect(lead.locator('[aria-busy]')).toHaveCount(0);
  await tiles(lead).first().click();
  const viewer = page.getByRole('dialog');
  await expectDrawn(viewer.locator('img'));
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('ArrowRight');
  await expect(viewer).toContainText('2 / 3');

  await viewer.locator('img').tap(); // waits until the viewer has slid into its place
  const touch = await page.context().newCDPSession(page);
  for (const [type, x] of [
    ['touchStart', 300],
    ['touchMove', 250],
    ['touchMove', 150],
    ['touchEnd'],
  ] as const) {
    await touch.send('Input.dispatchTouchEvent', { type, touchPoints: x ? [{ x, y: 400 }] : [] });
  }
  await expect(viewer.locator('pre')).toHaveText('Code <b>4411</b>');
  const download = page.waitForEvent('download');
  await viewer.getByRole('button', { name: 'Download' }).click();
  expect((await download).suggestedFilename()).toBe('gate.txt');

  const headers = { 'access-control-allow-origin': '*' };
  await page.route('**/delete', (route) =>
    route.fulfill({ status: 403, headers, json: { message: 'Not yours' } }),
  );
  const remove = async () => {
    await viewer.getByRole('button', { name: 'Delete' }).click();
    await page.getByRole('button', { name: 'Yes' }).click();
    await expect(page.getByRole('button', { name: 'Yes' })).toHaveCount(0);
  };
  await remove();
  await expect(page.getByText('Not yours')).toBeVisible();
  await expect(viewer).toContainText('3 / 3');
  await page.unrouteAll();
  await remove();
  await expect(viewer).toContainText('2 / 2');
  await viewer.getByRole('button', { name: 'Show to the client' }).click();
  await expect(page.locator('#reports li')).toHaveText([
    'deleted',
    'shown {"index":1,"state":false}',
  ]);
  await viewer.getByRole('button', { name: 'Close' }).click();

  const hidden = page.waitForResponse('**/leads/hide_photo');
  await tiles(lead).first().click({ delay: 1100 });
  await hidden;
  await expect(viewer).toHaveCount(0);
  await page.reload();
  await expectNames(lead, [/^oak.*Hidden from the client/, /^crack.*Hidden from the client/]);
});

test('files picked without network outlast their tab, and reach their leads once', async ({
  page,
  context,
  appUrl,
}) => {
  test.slow();
  let { form, lead } = await open(page);
  const oak = await photo(page, 'oak.jpg');
  await goOffline(context, appUrl);
  await add(form, oak);
  await add(form, pdf('wrong.pdf'), pdf('permit.pdf'));
  await add(lead, { ...oak, name: 'later.jpg' });
  await expect(page.getByRole('button', { name: /Not uploaded yet/ })).toHaveCount(4);
  await expect(create(page)).toBeEnabled();
  await page.close();

  page = await context.newPage();
  ({ form, lead } = await open(page));
  await expectDrawn(form.locator('img'));
  await expect(tiles(lead).last()).toHaveAccessibleName('later.jpg, Lead, Not uploaded yet');
  await tiles(form).nth(1).click();
  await page.getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await expectDrawn(page.getByRole('dialog').locator('img'));
  await page.getByRole('button', { name: 'Show to the client' }).click();
  await page.keyboard.press('Escape');
  await expectNames(form, [/^oak.jpg, Hidden/, 'permit.pdf, Not uploaded yet']);
  await create(page).click();
  await expectNames(form, []);
  // these are for no lead
  await add(form, pdf('left.pdf'));
  await expectNames(form, ['left.pdf, Not uploaded yet']);
  await page.close();

  await goOnline(context);
  const made = nextLead(context);
  page = await context.newPage();
  ({ form, lead } = await open(page));
  await expectNames(form, ['left.pdf']);
  await expect(page.getByRole('button', { name: /Not uploaded yet/ })).toHaveCount(0);
  await made;
  await expect(page.locator('#usWaiting')).toBeHidden();
  await page.reload();
  await expectNames(lead, [/^oak/, /^crack/, 'later.jpg, Lead']);
  await open(page, `?lead=${await made}`);
  await expectNames(lead, ['oak.jpg, Lead, Hidden from the client', 'permit.pdf, Lead']);
});

test('when the network is back the button waits for held files, but not for a refused one', async ({
  page,
  context,
  appUrl,
}) => {
  const { form, lead } = await open(page);
  const gate = Promise.withResolvers<void>();
  await page.route('**/leads/preupload', async (route) => {
    await gate.promise;
    const isPlan = route.request().postData()?.includes('plan.pdf');
    await (isPlan ? route.abort() : route.continue());
  });
  // the network goes in the middle of the first upload
  const begun = page.waitForRequest('**/leads/preupload');
  await add(form, pdf('permit.pdf'));
  await begun;
  await goOffline(context, appUrl);
  await expectNames(form, ['permit.pdf, Not uploaded yet']);
  await add(form, pdf('plan.pdf'));
  await expect(page.getByRole('button', { name: /Not uploaded yet/ })).toHaveCount(2);
  await expect(create(page)).toBeEnabled();

  await goOnline(context);
  await expect(create(page)).toBeDisabled();
  gate.resolve();
  await expectNames(form, ['permit.pdf', 'plan.pdf, Not uploaded yet']);

  const made = nextLead(context);
  const followed = page.waitForResponse('**/leads/upload');
  await create(page).click();
  await followed;
  await open(page, `?lead=${await made}`);
  await expectNames(lead, ['permit.pdf, Lead', 'plan.pdf, Lead']);
});

test("a photo and a voice note join a lead's files, and the note plays", async ({ page }) => {
  const { lead } = await open(page, '?platform=android');
  await lead.getByRole('button', { name: 'Take photo' }).click();
  await expectPlaying(page.locator('video'));
  await page.locator('#cameraTakePhoto').click();
  await saveInEditor(page);
  const record = lead.getByRole('button', { name: 'Record audio' });
  await record.click();
  await expect(record).toHaveText('00:01');
  await record.click();
  await expect(tiles(lead)).toHaveCount(4);
  await expect(lead.locator('[aria-busy]')).toHaveCount(0);

  await page.reload();
  await expectNames(lead, [/^oak/, /^crack/, /^tmp_\d+\.png/, /^recording_/]);
  await tiles(lead).last().click();
  await page.locator('audio').evaluate((player: HTMLAudioElement) => player.play());
  await expectPlaying(page.locator('audio'));
});
