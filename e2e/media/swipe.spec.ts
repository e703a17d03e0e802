import type { Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';
import { type At, fingersOn } from './fingers.ts';

const hint = (page: Page) => page.locator('.swipe-hint');
const across = (y: number, ...xs: number[]) => xs.map((x): At => [x, y]);

async function openFromBench(page: Page, name: string) {
  await signIn(page, 'olivia.hart');
  await page.goto('/bench');
  await page.getByRole('link', { name }).click();
  await expect(page).toHaveURL(`/bench/${name}`);
  return fingersOn(page);
}

for (const [dir, start, end] of [
  ['ltr', [40, 140], [350, 250]],
  ['rtl', [350, 250], [40, 140]],
] as const) {
  test(`a swipe from the edge is one step back or forward, ${dir}`, async ({ page }) => {
    const fingers = await openFromBench(page, 'capture');
    await page.locator('body').evaluate((body, dir) => (body.style.direction = dir), dir);
    await fingers.press(across(600, ...start));
    await expect(hint(page)).toBeVisible();
    await fingers.lift();
    await expect(page).toHaveURL('/bench');
    await expect(hint(page)).toHaveCount(0);
    await fingers.drag(across(600, ...end));
    await expect(page).toHaveURL('/bench/capture');
  });
}

test('other moves make no step, nor do those on a canvas or in a strip', async ({ page }) => {
  const fingers = await openFromBench(page, 'signature');
  await page.locator('#signatureIsShowSignature').click();
  const pad = (await page.locator('canvas').boundingBox())!;
  await page.locator('bench-reports').evaluate((reports) => {
    const strip = '<div id="strip" style="overflow: auto"><p style="width: 200vw">Tiles</p></div>';
    reports.insertAdjacentHTML('beforebegin', strip);
  });
  const strip = (await page.locator('#strip').boundingBox())!;
  const moves: Record<string, At[]> = {
    'from the middle': across(700, 100, 250),
    "from the browser's own band": across(700, 10, 200),
    withdrawn: across(700, 40, 140, 70),
    steep: [...across(650, 40), ...across(730, 100)],
    'in a strip': across(strip.y + 10, 50, 200),
    'on a canvas': across(pad.y + 40, 50, 200),
  };
  for (const [name, move] of Object.entries(moves)) {
    await fingers.press(move);
    await page.evaluate(
      () => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))),
    );
    await expect(hint(page), name).toHaveCount(0);
    await fingers.lift();
  }

  // the system takes a swipe over
  await fingers.press(across(700, 40, 140));
  await expect(hint(page)).toBeVisible();
  await fingers.cancel();
  await expect(hint(page)).toHaveCount(0);
  await expect(page).toHaveURL('/bench/signature');
});
