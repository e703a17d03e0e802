/*
 * Checks how an open picture answers pinches, drags, double taps, the wheel and keys, by comparing
 * its box on the screen with computed numbers. openPicture takes the box at rest and the height
 * for the gestures, and expectBox polls until a movement has ended. The steps build on one
 * another: an expected box starts from the one before.
 */
import type { Locator, Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';
import { fingersOn } from './fingers.ts';
import { open, tiles } from './strip.ts';

// as wide as the seed's pictures
test.use({ viewport: { width: 320, height: 640 } });

async function openPicture(page: Page) {
  await signIn(page, 'olivia.hart');
  await tiles(await open(page))
    .first()
    .click();
  const picture = page.locator('gallery-pane img');
  await expect(page.locator('gallery-pane .loading')).toHaveCount(0);
  await picture.hover(); // waits until the dialog stands still
  const plain = (await picture.boundingBox())!;
  return { picture, plain, middle: plain.y + plain.height / 2 };
}

async function expectBox(picture: Locator, box: { x: number; width: number }): Promise<void> {
  await expect
    .poll(() => picture.boundingBox())
    .toMatchObject({ x: expect.closeTo(box.x, 0), width: expect.closeTo(box.width, 0) });
}

test('fingers zoom and pan a picture, and turn the page only when it is not zoomed', async ({
  page,
}) => {
  const { picture, plain, middle } = await openPicture(page);
  const fingers = await fingersOn(page);
  const position = page.locator('.gallery .num');
  const swipe = (from: number, to: number) =>
    fingers.drag([
      [from, middle],
      [to, middle],
    ]);
  expect(plain.width).toBe(320);

  // Three times the distance makes 320 wide 960, and the middle stays: 160 - 3 * 160 = -320.
  await fingers.pinch([160, middle], 100, 300);
  await expectBox(picture, { x: -320, width: 960 });
  await swipe(300, 200);
  await expectBox(picture, { x: -420, width: 960 });
  // 300 to the left would give -720, but the right edge stops at 320 - 960 = -640, without turning
  // the page.
  await swipe(310, 10);
  await expectBox(picture, { x: -640, width: 960 });
  await expect(position).toHaveText(/^1 /);

  // The tapped point stays put: (290 + 640) / 960 * 1280 = 1240, and 290 - 1240 = -950.
  await fingers.doubleTap([290, middle]);
  await expectBox(picture, { x: -950, width: 1280 });
  await fingers.doubleTap([100, middle]);
  await expectBox(picture, plain);
  // Sixfold is asked for, fourfold is the limit.
  await fingers.pinch([160, middle], 50, 300);
  await expectBox(picture, { x: -480, width: 1280 });
  await fingers.pinch([160, middle], 300, 50);
  await expectBox(picture, plain);

  await swipe(300, 200);
  await expect(position).toHaveText(/^2 /);
});

test('the wheel, the mouse and the keys zoom and pan', async ({ page }) => {
  const { picture, plain, middle } = await openPicture(page);
  const position = page.locator('.gallery .num');
  await page.mouse.move(100, middle);
  // 352 is 1.1 * 320, and the point under the mouse stays: 100 - 110 = -10.
  await page.mouse.wheel(0, -300);
  await expectBox(picture, { x: -10, width: 352 });
  await page.mouse.down();
  await page.mouse.move(200, middle, { steps: 3 });
  await page.mouse.up();
  await expectBox(picture, { x: 0, width: 352 });

  await page.keyboard.press('0');
  await expectBox(picture, plain);
  await page.keyboard.press('+');
  await page.keyboard.press('ArrowRight');
  await expectBox(picture, { x: -140, width: 480 });
  await expect(position).toHaveText(/^1 /);
  await page.keyboard.press('-');
  await page.keyboard.press('ArrowRight');
  await expect(position).toHaveText(/^2 /);
});
