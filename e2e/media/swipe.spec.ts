/*
 * Swipes with simulated fingers and checks when the app steps through its history. While the
 * fingers are down, `.swipe-hint` tells whether a move counts as a swipe; lifting them then takes
 * the step, and a cancelled touch takes none.
 */
import type { Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';
import { stepTo } from './documents.ts';
import { type At, fingersOn } from './fingers.ts';

const hint = (page: Page) => page.locator('.swipe-hint');
const across = (y: number, ...xs: number[]) => xs.map((x): At => [x, y]);

async function open(page: Page, path: string) {
  await signIn(page, 'olivia.hart');
  await stepTo(page, path);
  await expect(page).toHaveURL(path);
  return fingersOn(page);
}

// In ltr a move from 40 to 140 goes back and one from 350 to 250 goes forward; rtl swaps the two.
for (const [dir, start, end] of [
  ['ltr', [40, 140], [350, 250]],
  ['rtl', [350, 250], [40, 140]],
] as const) {
  test(`a swipe from the edge is one step back or forward, ${dir}`, async ({ page }) => {
    const fingers = await open(page, '/settings');
    await page.locator('body').evaluate((body, dir) => (body.style.direction = dir), dir);
    await fingers.press(across(600, ...start));
    await expect(hint(page)).toBeVisible();
    await fingers.lift();
    await expect(page).toHaveURL('/estimator/dashboard');
    await expect(hint(page)).toHaveCount(0);
    await fingers.drag(across(600, ...end));
    await expect(page).toHaveURL('/settings');
  });
}

test('other moves make no step, nor do those on a canvas or in a strip', async ({ page }) => {
  const fingers = await open(page, '/estimator/estimate/sign/30045');
  await page.locator('#signatureIsShowSignature').click();
  await page.locator('.card:has(#estimateSignEmail)').evaluate((card) => {
    const strip = '<div id="strip" style="overflow: auto"><p style="width: 200vw">Tiles</p></div>';
    card.insertAdjacentHTML('beforebegin', strip);
  });
  // Measured after the strip is inserted, since that can push the canvas down.
  const pad = (await page.locator('canvas').boundingBox())!;
  const strip = (await page.locator('#strip').boundingBox())!;
  // The withdrawn move goes 100 to the right and returns to 70, and the steep one goes 60 across
  // but 80 down.
  const moves: Record<string, At[]> = {
    'in a strip': across(strip.y + 10, 50, 200),
    'on a canvas': across(pad.y + 40, 50, 200),
    'from the middle': across(150, 100, 250),
    "from the browser's own band": across(150, 10, 200),
    withdrawn: across(150, 40, 140, 70),
    steep: [...across(150, 40), ...across(230, 100)],
  };
  for (const [name, move] of Object.entries(moves)) {
    await fingers.press(move);
    // Two frames give a hint the time to be drawn. Without them the count of 0 could pass before
    // it appears.
    await page.evaluate(
      () => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))),
    );
    await expect(hint(page), name).toHaveCount(0);
    await fingers.lift();
  }

  // the system takes a swipe over
  await fingers.press(across(150, 40, 140));
  await expect(hint(page)).toBeVisible();
  await fingers.cancel();
  await expect(hint(page)).toHaveCount(0);
  await expect(page).toHaveURL('/estimator/estimate/sign/30045');
});
