import type { Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';
import {
  click,
  coloursIn,
  coloursOn,
  fingerOn,
  type Offset,
  openMapPage,
  pointOf,
  press,
  reported,
} from './map-page.ts';

// The processor draws the map here, so fewer pixels save much time.
test.use({ deviceScaleFactor: 1.5 });

interface Point {
  latitude: number;
  longitude: number;
}

/** The bench page opens on this point at zoom 19. */
const SITE = { latitude: 44.348933, longitude: -79.5452 };
const DEGREES_PER_PIXEL = 360 / 256 / 2 ** 19;

/** How many pixels east and south of the site a point is. */
function offsetOf({ latitude, longitude }: Point): Offset {
  const stretch = 1 / Math.cos((SITE.latitude * Math.PI) / 180);
  const degrees = [longitude - SITE.longitude, (SITE.latitude - latitude) * stretch];
  return degrees.map((length) => Math.round(length / DEGREES_PER_PIXEL)) as Offset;
}
const near = ([x, y]: Offset) => [expect.closeTo(x, -0.5), expect.closeTo(y, -0.5)];

const USER_PIN: Offset = [-126, -123];
const TREE_PIN: Offset = [0, -20];
const GROUND: Offset = [-60, 45];
const ROAD: Offset = [-100, 0];
const POLYGON: Offset = [110, 120];
// The plan is 240 pixels wide, which are 120 at this zoom, around -84.
const PLAN_EDGES: Offset[] = [-147, -141, -27, -21].map((x) => [x, 150]);
const [LAND, NIGHT_LAND, YELLOW, BLUE] = ['#eef1e8', '#242f3e', '#ffd23f', '#1f66cc'];

const switchDarkMode = (page: Page) => page.locator('#usDark').dispatchEvent('click');

test('pins, a polygon and a plan are on the screen and in the snapshot @wide', async ({ page }) => {
  const map = await openMapPage(page);
  const places = [USER_PIN, ROAD, ...PLAN_EDGES];
  const expected = [YELLOW, '#ffffff', LAND, BLUE, BLUE, LAND];
  await expect.poll(() => coloursOn(map, ...places)).toEqual(expected);
  const [polygon] = await coloursOn(map, POLYGON);
  expect(polygon).toMatch(/^#a.d.b.$/);

  await press(page, 'Nowhere');
  await press(page, 'Snapshot');
  const snapshot = (await page.locator('#snapshot').getAttribute('src'))!;
  const { width } = (await map.boundingBox())!;
  expect(await coloursIn(page, snapshot, width, [...places, POLYGON])).toEqual([
    ...expected,
    polygon,
  ]);
  expect(await reported(page, 'camera')).toEqual([]);

  await click(map, USER_PIN);
  await expect(page.getByText('June <b>Marlowe</b>')).toBeVisible();
  await expect.poll(() => reported(page, 'marker')).toEqual(['user']);

  await press(page, 'No pins');
  await expect(page.getByText('Seen at 9:41')).toBeHidden();
  await expect.poll(() => coloursOn(map, USER_PIN)).toEqual([LAND]);
  await click(map, USER_PIN);
  await expect
    .poll(async () => (await reported<Point>(page, 'tap')).map(offsetOf))
    .toEqual([near(USER_PIN)]);
});

test('a pin is dragged while the dark mode is switched, and an interrupted drag puts it back', async ({
  page,
}) => {
  const map = await openMapPage(page);
  const finger = await fingerOn(map, TREE_PIN);
  await finger.moveTo([20, 10]);
  await switchDarkMode(page);
  await expect
    .poll(() => coloursOn(map, GROUND, ROAD, USER_PIN, PLAN_EDGES[1]))
    .toEqual([NIGHT_LAND, '#38414e', YELLOW, BLUE]);
  await finger.moveTo([-60, 33]);
  await finger.lift();
  await expect.poll(() => reported(page, 'drop')).toMatchObject([{ mId: 'tree', metaData: {} }]);
  expect(offsetOf((await reported<Point>(page, 'drop'))[0])).toEqual(near([-60, 53]));

  const again = await fingerOn(map, [-60, 33]);
  await again.moveTo([60, -60]);
  await again.interrupt();
  await expect.poll(() => coloursOn(map, GROUND)).toEqual(['#8a5a2b']);
  expect(await reported(page, 'drop')).toHaveLength(1);
  expect(await page.locator('#reports').textContent()).not.toMatch(/(camera|tap|marker) /);
});

test('a finger presses long and pans, a mouse clicks twice, and the keyboard taps', async ({
  page,
}) => {
  const map = await openMapPage(page);
  const resting = await fingerOn(map, GROUND);
  await expect.poll(() => reported(page, 'long')).toHaveLength(1);
  await resting.lift();
  expect(offsetOf((await reported<Point>(page, 'long'))[0])).toEqual(near(GROUND));

  await map.focus();
  await page.keyboard.press('ArrowDown');
  await expect.poll(() => reported(page, 'camera')).toHaveLength(1);
  await page.keyboard.press('Enter');
  await expect
    .poll(async () => (await reported<Point>(page, 'tap')).map(offsetOf))
    .toEqual([near([0, 100])]);

  const { x, y } = await pointOf(map, GROUND);
  await page.mouse.dblclick(x, y);
  await expect.poll(() => reported(page, 'double')).toHaveLength(1);
  await expect.poll(() => reported(page, 'camera')).toMatchObject([{ zoom: 19 }, { zoom: 20 }]);

  const panning = await fingerOn(map, [150, 150]);
  await panning.moveTo([100, 150]);
  await panning.moveTo([50, 150]);
  await panning.lift();
  await expect.poll(() => reported(page, 'camera')).toHaveLength(3);
});

test('a crowd is clustered below zoom 12, and a tap on a cluster zooms in to its pins', async ({
  page,
}) => {
  const map = await openMapPage(page);
  await press(page, 'Region');
  await press(page, 'Crowd');
  await expect(page.locator('#reports')).toContainText('drawn 5000', { timeout: 60_000 });
  await click(map, [0, -20]);
  await expect.poll(() => reported(page, 'camera')).toMatchObject([{ zoom: 11 }, { zoom: 13 }]);
  await click(map, [0, 0]);
  await expect.poll(() => reported(page, 'marker')).toEqual([expect.stringMatching(/^lead/)]);
});

for (const missing of ['style', 'shapes']) {
  test(`without the ${missing} the pins stand on a plain ground, until the network is back`, async ({
    page,
    context,
  }) => {
    await page.route(`**/maps/${missing}/*`, (route) => route.abort());
    const map = await openMapPage(page);
    await expect.poll(() => coloursOn(map, USER_PIN, ROAD)).toEqual([YELLOW, LAND]);
    await context.setOffline(true);
    await page.unrouteAll();
    await context.setOffline(false);
    await expect.poll(() => coloursOn(map, USER_PIN, ROAD)).toEqual([YELLOW, '#ffffff']);
  });
}

test('tiles that failed are fetched again when the network is back', async ({ page }) => {
  const tiles = ['http://tiles.test/{z}/{x}/{y}'];
  const style = {
    // With one level of tiles the library can't fall back on coarser ones.
    sources: { photo: { type: 'raster', tiles, minzoom: 18, maxzoom: 18 } },
    layers: [{ id: 'photo', type: 'raster', source: 'photo' }],
  };
  const headers = { 'Access-Control-Allow-Origin': '*' };
  await page.route('**/maps/style/*', (route) => route.fulfill({ json: style, headers }));
  await page.route('http://tiles.test/**', (route) => route.abort());
  const map = await openMapPage(page);

  // Every tile is one blue pixel of the plan.
  const body = await page.screenshot({
    clip: { ...(await pointOf(map, PLAN_EDGES[1])), width: 1, height: 1 },
  });
  await page.route('http://tiles.test/**', (route) => route.fulfill({ body, headers }));
  await page.evaluate(() => dispatchEvent(new Event('online')));
  await expect.poll(() => coloursOn(map, GROUND, USER_PIN)).toEqual([BLUE, YELLOW]);
});

test('a tap beside a pin goes to the one that shows through the corner of its box', async ({
  page,
}) => {
  const map = await openMapPage(page);
  const finger = await fingerOn(map, TREE_PIN);
  // The tree's box then covers the middle of the user's pin, but its picture doesn't.
  await finger.moveTo([USER_PIN[0] + 15, USER_PIN[1] + 10]);
  await finger.lift();
  await expect.poll(() => reported(page, 'drop')).toHaveLength(1);
  await click(map, USER_PIN);
  await expect.poll(() => reported(page, 'marker')).toEqual(['user']);
});

test('all is drawn again when the device gives the graphics context back', async ({ page }) => {
  const map = await openMapPage(page);
  const context = await map.evaluateHandle(async (canvas: HTMLCanvasElement) => {
    const context = canvas.getContext('webgl2')!.getExtension('WEBGL_lose_context')!;
    context.loseContext();
    await new Promise((resolve) => canvas.addEventListener('webglcontextlost', resolve));
    return context;
  });
  await switchDarkMode(page);
  await context.evaluate((context) => context.restoreContext());
  await expect
    .poll(() => coloursOn(map, ROAD, USER_PIN, PLAN_EDGES[1]))
    .toEqual(['#38414e', YELLOW, BLUE]);
  expect(await coloursOn(map, POLYGON)).not.toEqual([NIGHT_LAND]);
});

test.describe('with a position', () => {
  const geolocation = { ...SITE, longitude: SITE.longitude + ROAD[0] * DEGREES_PER_PIXEL };
  test.use({ permissions: ['geolocation'], geolocation });

  test('a dot shows a user who is clocked in, also through a new list', async ({ page }) => {
    await signIn(page, 'tomasz.wolny');
    await page.goto('/profile');
    await press(page, 'Clock in');
    await expect(page.getByRole('button', { name: 'Clock out' })).toBeVisible();
    await page.goto('/bench/map');
    const map = page.locator('main canvas');
    await expect.poll(() => coloursOn(map, ROAD, USER_PIN)).toEqual(['#5384ed', YELLOW]);
    await press(page, 'No pins');
    await expect.poll(() => coloursOn(map, ROAD, USER_PIN)).toEqual(['#5384ed', LAND]);
  });
});
