/*
 * Browser tests of measuring an area on a map for a service in an estimate. A test adds such a
 * service, opens the map dialog, taps corners counted in pixels from the map's middle, and
 * compares the area shown with the one worked out from those pixels. Closing with the set button
 * carries the figure into the form, while the other button drops it. The last tests take the map
 * away and expect a message in its place.
 */
import type { Locator, Page } from '@playwright/test';
import { expect, expectTold, signIn, test } from '../fixtures.ts';
import { goOffline } from '../media/strip.ts';
import { click, coloursOn, fingerOn, type Offset } from './map-page.ts';

// The processor draws the map here, so fewer pixels save much time.
test.use({ deviceScaleFactor: 1.5 });

/** Feet on the ground for each pixel, at zoom 17 and the site's latitude. */
const FEET = ((40_030_229 / 256 / 2 ** 17) * Math.cos((44.3489 * Math.PI) / 180)) / 0.3048;

const EDITOR = '/estimator/estimate/create?type=estimate&client_id=10002&lead_id=20072';

/** Opens an estimate, and adds a service that is paid by its area. */
async function addArea(page: Page): Promise<void> {
  await signIn(page, 'olivia.hart');
  await page.goto(EDITOR);
  await page.getByRole('button', { name: 'Crown cleaning', exact: true }).click();
  await page.getByRole('switch', { name: 'Calc.' }).check();
  await page.getByRole('button', { name: 'Area (0)' }).click();
  await page.getByRole('button', { name: 'Add area' }).click();
}

/**
 * Kept apart from openDialog, which waits for a working map and would never finish in the tests
 * where there is none.
 */
const measure = (page: Page) => page.getByRole('button', { name: /^Area size/ }).click();

async function openDialog(page: Page): Promise<Locator> {
  await measure(page);
  // The scale bar with its unit is the sign that the map is ready for taps.
  await expect(page.locator('#areaMap .maplibregl-ctrl-scale')).toContainText('ft');
  return page.locator('#areaMap canvas');
}

async function setCorners(map: Locator, ...corners: Offset[]): Promise<void> {
  // Drawing is switched on for each call, so a second call can add corners to a line left open by
  // the first.
  await map.page().locator('#areaDraw').click();
  for (const corner of corners) await click(map, corner);
}

/** The area that the dialog shows, in square pixels at zoom 17. */
const shownArea = async (page: Page) =>
  parseFloat(await page.locator('#areaText').innerText()) / FEET ** 2;

test('a plot is measured, opened again, changed and cleared @wide', async ({ page, isMobile }) => {
  await addArea(page);
  const size = page.getByRole('textbox', { name: 'Area size' });
  let map = await openDialog(page);
  await expect(page.locator('#areaText')).toHaveText('0 sq.f');
  await click(map, [0, 0]); // sets no corner while the map is being moved
  await setCorners(map, [-50, -30], [50, -30], [50, 30], [-50, 30]);
  // A precision of -1 allows a difference below 5, so 5996 would pass for 6000.
  await expect.poll(() => shownArea(page)).toBeCloseTo(100 * 60, -1);
  const text = await page.locator('#areaText').innerText();
  expect(text).toMatch(/^\d+\.\d\d sq\.ft$/);
  // The field groups thousands and the dialog adds a unit. As numbers, "13,250.50" and "13250.50
  // sq.ft" both become 13250.5.
  await page.locator('#closeSetArea').click();
  await expect
    .poll(async () => `${parseFloat((await size.inputValue()).replace(',', ''))}`)
    .toBe(`${parseFloat(text)}`);

  // The outline is fitted into the map: one zoom closer on a phone, three on a wide screen.
  map = await openDialog(page);
  await expect(page.locator('#areaText')).toHaveText(text);
  // Each zoom level doubles the size: one gives 2, three give 2 ** 3 = 8. The corner at 50, 30 is
  // then at 100, 60 or at 400, 240.
  const scale = isMobile ? 2 : 8;
  const corner: Offset = [50 * scale, 30 * scale];
  await expect.poll(() => coloursOn(map, corner)).toEqual(['#ffffff']);
  const finger = await fingerOn(map, corner);
  // The finger has to rest until it has picked up the corner, before it moves.
  await finger.rest();
  await finger.moveTo([0, corner[1]]);
  await finger.lift();
  // The lower right corner now stands at 0, 30. The parallel sides are 100 and 50 long, on average
  // 75, at a height of 60.
  await expect.poll(() => shownArea(page)).toBeCloseTo(75 * 60, -1);
  // This button closes without taking the change over, so the first area is expected next.
  await page.locator('#closeAreaModal').click();

  await openDialog(page);
  await expect(page.locator('#areaText')).toHaveText(text);
  await page.locator('#areaTrash').click();
  await page.locator('#closeSetArea').click();
  await expect(size).toHaveValue('0.00');
});

test('an open line is refused, and without network a closed one is still measured', async ({
  page,
  context,
  appUrl,
}) => {
  await addArea(page);
  const map = await openDialog(page);
  // The network goes only after the map has loaded, as measuring itself must not need it.
  await goOffline(context, appUrl);
  await setCorners(map, [-50, -30], [50, -30]);
  await page.locator('#closeSetArea').click();
  await expectTold(page, 'Lines must be closed');
  await setCorners(map, [50, 30]);
  // The third corner joins the two kept from before, and the triangle is half of 100 * 60.
  await expect.poll(() => shownArea(page)).toBeCloseTo(50 * 60, -1);
});

const failures: Record<string, (page: Page) => Promise<unknown>> = {
  'without WebGL': (page) =>
    page.addInitScript(() => {
      const { getContext } = HTMLCanvasElement.prototype;
      HTMLCanvasElement.prototype.getContext = function (
        this: never,
        type: string,
        options: never,
      ) {
        // A browser without WebGL answers null too. Other kinds of context still come from the
        // saved original.
        return type.startsWith('webgl') ? null : getContext.call(this, type, options);
      } as typeof getContext;
    }),
  'when the library never comes': (page) => page.route('**/maplibre/*', () => undefined),
};

for (const [name, fail] of Object.entries(failures)) {
  test(`${name}, no loader stays and the dialog closes`, async ({ page }) => {
    // This has to come before the page is opened, since an init script works only on documents
    // loaded later.
    await fail(page);
    await addArea(page);
    await measure(page);
    // A request that stays pending raises no error, so the message can come only once the page
    // gives up waiting.
    await expect(page.getByText('The map cannot be shown')).toBeVisible({ timeout: 30_000 });
    await expect(page.locator('.loading')).toHaveCount(0);
    await page.locator('#closeAreaModal').click();
    await expect(page.getByRole('dialog')).toBeHidden();
  });
}
