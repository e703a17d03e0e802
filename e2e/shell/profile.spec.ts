/*
 * Goes through the profile page: the picture, the clock, the contact sheet and the layout on a
 * small phone. Pictures are generated in the browser with known colours, so both size and rotation
 * can be read back from the pixels. Several tests hold back, fake or cut off the server's replies
 * to see what the page shows from the device and what it tells the user.
 */
import type { Locator, Page } from '@playwright/test';
import { removeCached } from '../device.ts';
import { expect, expectTold, offlineNote, signIn, signOut, test } from '../fixtures.ts';

/** Makes a photo as an upright phone does: stored on its side, red then blue, with a note that turns red to the top. */
async function photo(page: Page) {
  const dataUrl = await page.evaluate(() => {
    // The stored picture is wider than high, with red on its left half, x 0 to 1999, and blue on
    // the right. Turned upright, red is at the top and blue at the bottom.
    const canvas = Object.assign(document.createElement('canvas'), { width: 4000, height: 3000 });
    const pen = canvas.getContext('2d')!;
    ['red', 'blue'].forEach((colour, half) => {
      pen.fillStyle = colour;
      pen.fillRect(half * 2000, 0, 2000, 3000);
    });
    return canvas.toDataURL('image/jpeg');
  });
  const jpeg = Buffer.from(dataUrl.split(',')[1]!, 'base64');
  const exif = 'ffe100224578696600004d4d002a00000008000101120003000000010006000000000000';
  // The note goes directly after the two bytes that begin a JPEG, ahead of everything the canvas
  // has written.
  const buffer = Buffer.concat([jpeg.subarray(0, 2), Buffer.from(exif, 'hex'), jpeg.subarray(2)]);
  return { name: 'me.jpg', mimeType: 'image/jpeg', buffer };
}

async function openProfile(page: Page): Promise<void> {
  await signIn(page, 'olivia.hart');
  await page.goto('/profile');
}

async function choose(page: Page, file: Awaited<ReturnType<typeof photo>>): Promise<void> {
  // The wait for the chooser starts before the click that opens it, or the event could be missed.
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Change picture' }).click();
  await (await chooser).setFiles(file);
}

/** Saves the picture by key, as a mouse that rests there would keep the next alert open. */
const save = (page: Page) => page.locator('#ieCloseBtn').press('Enter');

/** Reads a picture's width, and the colours at the end of its first row and the beginning of its last. */
const look = (image: Locator) =>
  image.evaluate(async (picture: HTMLImageElement) => {
    // The picture must be decoded before it is drawn. Shrunk to 10 by 10, an upright one has red
    // at (9, 0) and blue at (0, 9), while one still on its side has them the other way round.
    await picture.decode();
    const pen = document.createElement('canvas').getContext('2d')!;
    pen.drawImage(picture, 0, 0, 10, 10);
    const colour = (x: number, y: number) =>
      pen.getImageData(x, y, 1, 1).data[0]! > 128 ? 'red' : 'blue';
    return [picture.naturalWidth, colour(9, 0), colour(0, 9)];
  });

test('a new picture is sent small and upright, shows everywhere, and stays without the server', async ({
  page,
}) => {
  await openProfile(page);
  await choose(page, await photo(page));
  await save(page);
  await expect(page.locator('ava img')).toHaveCount(3);

  // Requests to the company's host fail from here on, so the picture after the reload has to come
  // from the device.
  await page.route('**/fernhollow.localhost:3000/**', (route) => route.abort());
  await page.reload();
  expect(await look(page.locator('#trackProfileLink img'))).toEqual([512, 'red', 'blue']);

  // With the server back, the picture must also be there after signing out and in again, still 512
  // pixels wide.
  await page.unrouteAll();
  await signOut(page);
  await openProfile(page);
  await expect(page.locator('main ava img')).toHaveJSProperty('naturalWidth', 512);
});

test('a picture that does not get through is told, and changes nothing', async ({
  page,
  context,
}) => {
  await openProfile(page);
  const file = await photo(page);
  // Name and type still claim a JPEG and only the content is wrong, so the page can't judge by
  // those two alone.
  await choose(page, { ...file, buffer: Buffer.from('a letter') });
  await expect(page.getByText('Choose a JPEG or PNG picture')).toBeVisible();

  // The reply reports success and carries its error inside `data`. The route answers once, so the
  // later uploads don't meet it.
  const json = { status: true, data: { error: 'No room for pictures' } };
  await page.route('**/users/picture', (route) => route.fulfill({ json }), { times: 1 });
  await choose(page, file);
  await save(page);
  await expect(page.getByText('No room for pictures')).toBeVisible();

  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  await page.getByRole('button', { name: 'Change picture' }).click();
  await expectTold(page, 'You are in offline mode');
  await context.setOffline(false);
  await expect(offlineNote(page)).toBeHidden();
  // Neither the wrong file, the refusal nor the try without network may leave a picture behind.
  await expect(page.locator('ava img')).toHaveCount(0);

  // This handler never answers, so the upload is still under way at sign-out. Waiting for the
  // request first makes sure that it has begun, and its failure then has to be told.
  await page.route('**/users/picture', () => undefined);
  await choose(page, file);
  const sent = page.waitForRequest('**/users/picture');
  await save(page);
  await sent;
  await signOut(page);
  await expectTold(page, 'Error occurred while uploading file');
});

test('a worker clocks in, looks at last week, and clocks out without network @wide', async ({
  page,
  context,
}) => {
  await signIn(page, 'tomasz.wolny');
  await page.getByRole('link', { name: 'Clock in' }).click();
  // The second click of the pair must not undo the first, which the running timer below confirms.
  await page.getByRole('button', { name: 'Clock in' }).dblclick();
  await expect(page.locator('#trackProfileTime')).toHaveText('00:00');
  // Accepts 2 to 59 seconds. Starting at 2 shows that the timer moves, as one stuck at its first
  // value would never match.
  await expect(page.getByRole('timer')).toHaveText(/00:00:0[2-9]|00:00:[1-5]\d/);

  const monday = page.getByRole('button', { name: /^Mon / });
  // The button's text is kept, so a different one shows that the earlier week is really on the
  // screen before its Monday is opened.
  const thisMonday = (await monday.textContent())!;
  await page.getByRole('button', { name: 'Previous week' }).click();
  await expect(monday).not.toHaveText(thisMonday);
  await monday.click();
  await expect(page.locator('#trackerLunchInfo')).toHaveText('0h 30min');

  const clockOut = page.getByRole('button', { name: 'Clock out' });
  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  await clockOut.click();
  await expect(page.locator('#trackProfileTime')).toBeHidden();
  await expect(page.locator('#usWaiting')).toHaveText('Waiting to be sent 1');
  await context.setOffline(false);
  await expect(page.locator('#usWaiting')).toBeHidden();
  // Removes the hours kept on the device, so the time shown after the reload has to come from the
  // server. That proves the clock-out made offline has arrived.
  await removeCached(page, 'quorvin_tracker');
  await page.reload();
  await expect(page.locator('#trackerLogoutInfo')).toHaveText(/\d\d:\d\d [AP]M/);
});

test('a tap on "Clock out" counts also while the hours are loaded anew', async ({ page }) => {
  await signIn(page, 'tomasz.wolny');
  await page.goto('/profile');
  await page.getByRole('button', { name: 'Clock in' }).click();
  const clockOut = page.getByRole('button', { name: 'Clock out' });
  await expect(clockOut).toBeEnabled();
  // Requests for the hours are never answered, so after the reload the page stays in the state of
  // loading them.
  await page.route(/\/tracker\/\d/, () => undefined);
  await page.reload();
  await clockOut.dispatchEvent('click'); // at once, as a click waits until the button is active
  await expect(page.getByRole('button', { name: 'Clock in' })).toBeVisible();
});

test('the phone number and the e-mail address open the contact sheet', async ({ page }) => {
  await openProfile(page);
  const sheet = page.getByRole('dialog');
  const phone = page.getByRole('button', { name: '(705) 555-0111' });
  await phone.click();
  await expect(sheet.getByRole('link', { name: 'Call' })).toHaveAttribute(
    'href',
    'tel:+17055550111',
  );
  await page.keyboard.press('Escape');
  await expect(phone).toBeFocused();
  await page.getByRole('button', { name: 'olivia.hart@example.com' }).click();
  // The address may be written with a plain @ or its encoded form, as both lead to the same
  // recipient.
  await expect(sheet.getByRole('link', { name: 'Send' })).toHaveAttribute(
    'href',
    /^mailto:olivia\.hart(@|%40)example\.com$/,
  );
});

test('Clock in shows without scrolling on a small phone in the large interface', async ({
  page,
}) => {
  await page.setViewportSize({ width: 360, height: 640 });
  await signIn(page, 'nia.brooks');
  await page.goto('/settings');
  await page.getByRole('switch', { name: /interface/i }).check();
  await page.goto('/profile');
  // A ratio of 1 asks for the whole button to be in view, not just a part of it. The class in the
  // selector makes sure that the large interface is on.
  await expect(page.locator('.bigMode #trackerPlayStop')).toBeInViewport({ ratio: 1 });
});
