/*
 * Signs an incident form by finger and then by typed name, and checks the ink on the sheet and in
 * the picture that is sent. `draw` takes fractions of the sheet and `inkOf` returns fractions, so
 * strokes and measurements compare directly, whatever the size of the screen.
 */
import type { Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';

test.use({ viewport: { width: 390, height: 500 }, hasTouch: true });

/** Draws with a finger through points, which are fractions of the sheet's width and height. */
async function draw(page: Page, ...points: [number, number][]): Promise<void> {
  const box = (await page.locator('canvas').boundingBox())!;
  const device = await page.context().newCDPSession(page);
  // The first point puts the finger down and later ones move it. A single point therefore gives a
  // touch without a move, which is a dot.
  for (const [at, [x, y]] of points.entries()) {
    await device.send('Input.dispatchTouchEvent', {
      type: at ? 'touchMove' : 'touchStart',
      touchPoints: [{ x: box.x + x * box.width, y: box.y + y * box.height }],
    });
  }
  await device.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
}

/** Measures where a picture's ink begins and ends, as fractions of its width and height. Its paper must be white. */
function inkOf(page: Page, picture?: string): Promise<number[]> {
  return page.evaluate(async (picture) => {
    const shown = picture
      ? Object.assign(new Image(), { src: picture })
      : document.querySelector('canvas')!;
    // Only an image has `decode`, and it must be decoded before it can be drawn. A canvas is ready
    // as it is.
    if ('decode' in shown) await shown.decode();
    const sheet = new OffscreenCanvas(1000, 1000).getContext('2d')!;
    sheet.drawImage(shown, 0, 0, 1000, 1000);
    const { data } = sheet.getImageData(0, 0, 1000, 1000);
    let [left, top, right, bottom] = [1000, 1000, 0, 0];
    for (let pixel = 0; pixel < 1e6; pixel++) {
      // Looks at the red value alone, where 80 or less counts as ink. A transparent pixel reads as
      // 0 and would count too, hence the need for white paper.
      if (data[pixel * 4] > 80) continue;
      const [x, y] = [pixel % 1000, Math.floor(pixel / 1000)];
      [left, right] = [Math.min(left, x), Math.max(right, x)];
      [top, bottom] = [Math.min(top, y), Math.max(bottom, y)];
    }
    // Rounds to tenths, so an edge at 497 of 1000 becomes 0.5. A sheet without ink keeps the
    // starting values and gives [1, 1, 0, 0].
    return [left, top, right, bottom].map((edge) => Math.round(edge / 100) / 10);
  }, picture);
}

test('a finger signs in dark ink on white, whichever way the phone is held, or a name is typed; that is sent', async ({
  page,
}) => {
  const reports: string[] = [];
  await page.route('**/safety/incident', (route) => {
    reports.push(route.request().postDataJSON().sign);
    return route.continue();
  });
  await signIn(page, 'nia.brooks');
  await page.goto('/forms');
  await page.getByText('Incident form').click();
  await expect(page.locator('selector-address input').first()).toHaveValue('93 Orchard Street');
  await page.getByLabel('Describe injury').fill('A branch fell beside the truck');
  await page.locator('html').evaluate((html) => html.classList.add('dark'));
  const send = page.getByRole('button', { name: 'Send', exact: true });

  await page.getByRole('button', { name: 'Sign here' }).tap();
  await expect(page.getByRole('button', { name: 'Sign by hand' })).toBeFocused();
  const place = await page.locator('canvas').boundingBox();
  await draw(page, [0.2, 0.8], [0.3, 0.6], [0.4, 0.4], [0.5, 0.2]);
  await expect.poll(() => inkOf(page)).toEqual([0.2, 0.2, 0.5, 0.8]);
  // The finger must draw and not scroll the page, so the sheet has to be where it was.
  expect(await page.locator('canvas').boundingBox()).toEqual(place);
  await expect(send).toBeEnabled();

  await page.setViewportSize({ width: 844, height: 390 });
  await page.locator('canvas').scrollIntoViewIfNeeded();
  // no bar of the screen lies over the sheet
  const isFree = ([x, y]: number[]) =>
    page.locator('canvas').evaluate(
      (sheet, [x, y]) => {
        const { left, top, width, height } = sheet.getBoundingClientRect();
        return document.elementFromPoint(left + x * width, top + y * height) === sheet;
      },
      [x, y],
    );
  const corners = [0.02, 0.98].flatMap((x) => [0.02, 0.98].map((y) => [x, y]));
  expect(await Promise.all(corners.map(isFree))).toEqual([true, true, true, true]);
  // The dot moves only the right edge, from 0.5 to 0.9. The other edges show that the first stroke
  // kept its proportions when the screen turned, and undoing takes away the dot alone.
  await draw(page, [0.9, 0.5]); // a dot
  await expect.poll(() => inkOf(page)).toEqual([0.2, 0.2, 0.9, 0.8]);
  await page.getByRole('button', { name: 'Undo' }).tap();
  await expect.poll(() => inkOf(page)).toEqual([0.2, 0.2, 0.5, 0.8]);
  await page.getByRole('button', { name: 'Clear' }).tap();
  await expect(send).toBeDisabled();

  // with the keyboard alone
  await page.getByRole('button', { name: 'Type your name' }).press('Enter');
  await expect(page.getByLabel('Full name')).toBeFocused();
  await page.keyboard.type(' ');
  await expect(send).toBeDisabled();
  await page.keyboard.insertText('Marianne Wilhelmina Ostrander de la Cruz');
  await expect(send).toBeEnabled();
  await page.keyboard.press('Enter');
  await page.evaluate(async () => void (await document.fonts.ready)); // it is drawn anew in its own hand
  const [left, top, right, bottom] = await inkOf(page);
  // The long name must fill the sheet's width: edges at 0.1 and 0.9 both lie 0.4 from the middle
  // and pass. A height of at most 0.2 after rounding keeps it flat.
  expect([left, right].map((edge) => Math.abs(edge - 0.5) > 0.3)).toEqual([true, true]);
  expect(bottom - top).toBeLessThan(0.25);
  // Enter in the name field must not have sent the form.
  expect(reports).toEqual([]);
  await send.press('Enter');
  await expect.poll(() => reports.length).toBe(1);
  expect(await inkOf(page, reports[0])).toEqual([left, top, right, bottom]);
});
