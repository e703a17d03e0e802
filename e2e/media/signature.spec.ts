import type { Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';

test.use({ viewport: { width: 390, height: 500 }, hasTouch: true });

async function openPad(page: Page): Promise<void> {
  await signIn(page, 'diego.ramos');
  await page.goto('/bench/signature');
}

/** Draws with a finger through points that are shares of the sheet's width and height. */
async function draw(page: Page, ...points: [number, number][]): Promise<void> {
  const box = (await page.locator('canvas').boundingBox())!;
  const device = await page.context().newCDPSession(page);
  for (const [at, [x, y]] of points.entries()) {
    await device.send('Input.dispatchTouchEvent', {
      type: at ? 'touchMove' : 'touchStart',
      touchPoints: [{ x: box.x + x * box.width, y: box.y + y * box.height }],
    });
  }
  await device.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
}

/** The shares of a picture's width and height that its ink reaches from and to. Its paper must be white. */
function inkOf(page: Page, selector = '#picture'): Promise<number[]> {
  return page.locator(selector).evaluate(async (shown: HTMLImageElement | HTMLCanvasElement) => {
    if ('decode' in shown) await shown.decode();
    const sheet = new OffscreenCanvas(1000, 1000).getContext('2d')!;
    sheet.drawImage(shown, 0, 0, 1000, 1000);
    const { data } = sheet.getImageData(0, 0, 1000, 1000);
    let [left, top, right, bottom] = [1000, 1000, 0, 0];
    for (let pixel = 0; pixel < 1e6; pixel++) {
      if (data[pixel * 4] > 80) continue;
      const [x, y] = [pixel % 1000, Math.floor(pixel / 1000)];
      [left, right] = [Math.min(left, x), Math.max(right, x)];
      [top, bottom] = [Math.min(top, y), Math.max(bottom, y)];
    }
    return [left, top, right, bottom].map((edge) => Math.round(edge / 100) / 10);
  });
}

test('a finger signs in dark ink on white, whichever way the phone is held', async ({ page }) => {
  await openPad(page);
  await page.locator('html').evaluate((html) => html.classList.add('dark'));
  await page.getByRole('button', { name: 'Sign here' }).tap();
  await expect(page.getByRole('button', { name: 'Sign by hand' })).toBeFocused();
  const place = await page.locator('canvas').boundingBox();
  await draw(page, [0.2, 0.8], [0.3, 0.6], [0.4, 0.4], [0.5, 0.2]);
  await expect.poll(() => inkOf(page)).toEqual([0.2, 0.2, 0.5, 0.8]);
  expect(await page.locator('canvas').boundingBox()).toEqual(place);

  await page.setViewportSize({ width: 844, height: 390 });
  await page.locator('canvas').scrollIntoViewIfNeeded();
  await draw(page, [0.9, 0.5]); // a dot
  await expect.poll(() => inkOf(page)).toEqual([0.2, 0.2, 0.9, 0.8]);
  await page.getByRole('button', { name: 'Undo' }).tap();
  await expect.poll(() => inkOf(page)).toEqual([0.2, 0.2, 0.5, 0.8]);

  // what a stored form will send is shown on the pad
  await page.reload();
  await expect.poll(() => inkOf(page, 'canvas')).toEqual([0.2, 0.2, 0.5, 0.8]);
  await page.getByRole('button', { name: 'Edit' }).tap();
  await page.getByRole('button', { name: 'Clear' }).tap();
  await page.getByRole('button', { name: 'Save' }).tap();
  await expect(page.getByText('Please sign')).toBeVisible();
});

test('a name is typed with the keyboard alone, and a long one fits', async ({ page }) => {
  await openPad(page);
  await page.getByRole('button', { name: 'Save' }).press('Enter');
  await expect(page.getByRole('button', { name: 'Sign here' })).toBeFocused();
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Type your name' }).press('Enter');
  await expect(page.getByLabel('Full name')).toBeFocused();
  await page.keyboard.type(' ');
  await expect(page.locator('#picture')).toHaveCount(0);

  await page.keyboard.insertText('Marianne Wilhelmina Ostrander de la Cruz');
  await page.keyboard.press('Enter');
  const [left, top, right, bottom] = await inkOf(page);
  expect([left, right].map((edge) => Math.abs(edge - 0.5) > 0.3)).toEqual([true, true]);
  expect(bottom - top).toBeLessThan(0.25);
  await page.getByRole('button', { name: 'Save' }).press('Enter');
  await expect(page.locator('#reports li')).toHaveText(['submit']);
});
