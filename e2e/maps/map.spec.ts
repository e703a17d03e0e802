import type { Locator, Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';
import {
  click,
  coloursOn,
  fingerOn,
  keptCamera,
  mapOn,
  type Offset,
  openLeadMap,
  openTrees,
  pointOf,
  SITE,
} from './map-page.ts';

// The processor draws the map here, so fewer pixels save much time.
test.use({ deviceScaleFactor: 1.5 });

// Over the lead: its pin, a field worker's, and the ground.
const LEAD: Offset = [-9, -17];
const USER: Offset = [20, -22];
const ROAD: Offset = [-128, 62];
const LAND: Offset = [5, -218];
const [GREEN, ORANGE, WHITE, DAY_LAND] = ['#2e7d4f', '#c7672c', '#ffffff', '#eef1e8'];
/** Colour of the house under the lead's pin. */
const HOUSE = '#dde2d7';
const [NIGHT_ROAD, NIGHT_LAND] = ['#38414e', '#242f3e'];

// Over the trees: the stems of two pins, and the survey's western edge. A pin is 46 pixels high.
const TREE_5: Offset = [-12, 64];
const TREE_6: Offset = [-73, 27];
const SURVEY: Offset[] = [
  [-90, -20],
  [-78, -20],
];
const [OLIVE, TREE_GREEN, LAWN, SATELLITE_LAND] = ['#5d7f2e', '#008000', '#9cbe7c', '#56683f'];

const switchDarkMode = (page: Page) => page.locator('#usDark').dispatchEvent('click');

/** Waits for the next save of a tree, and gives its place in pixels of zoom 19 east and south of 0, 0. */
async function savedPlace(page: Page): Promise<Offset> {
  const sent = (await page.waitForRequest('**/treeinventory/save')).postData()!;
  const degrees = (name: string) => Number(new RegExp(`name="${name}"\\s+(\\S+)`).exec(sent)![1]);
  const pixels = (256 * 2 ** 19) / 360;
  const stretch = 1 / Math.cos((SITE.lat * Math.PI) / 180);
  return [degrees('ti_lng') * pixels, -degrees('ti_lat') * pixels * stretch];
}

test('a tree is saved where it was dropped, and a tap finds the one that shows behind it', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  const map = await openTrees(page);
  await expect.poll(() => coloursOn(map, TREE_5, ...SURVEY)).toEqual([OLIVE, SATELLITE_LAND, LAWN]);
  const drag = async (from: Offset, to: Offset) => {
    const finger = await fingerOn(map, from);
    await finger.rest();
    await finger.moveTo([to[0] + 20, to[1]]);
    await finger.moveTo(to);
    return finger;
  };
  let saving = savedPlace(page);
  await (await drag(TREE_5, [28, 34])).lift();
  const [x, y] = await saving;

  // A phone call breaks the next drag off.
  await (await drag([28, 34], [100, -60])).interrupt();
  await expect.poll(() => coloursOn(map, [28, 34])).toEqual([OLIVE]);

  saving = savedPlace(page);
  await (await drag([28, 34], [-60, 39])).lift();
  const [nextX, nextY] = await saving;
  expect([nextX - x, nextY - y]).toEqual([expect.closeTo(-88, -0.5), expect.closeTo(5, -0.5)]);

  // The box of the dropped pin covers the head of the other, but its picture doesn't.
  await click(map, [TREE_6[0], TREE_6[1] - 21]);
  await expect(page.getByRole('dialog').getByLabel('Tree #')).toHaveValue('6');
});

test('a finger presses long and pans, a mouse clicks twice, and the keyboard taps', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  const map = await openTrees(page);
  await expect.poll(() => coloursOn(map, TREE_6)).toEqual([TREE_GREEN]);
  const dialog = page.getByRole('dialog', { name: 'Add marker' });
  await page.locator('#treePolygon').click();
  const resting = await fingerOn(map, [-130, 120]);
  await expect(dialog).toBeVisible();
  await resting.rest(); // longer than a double tap would take
  await resting.lift();
  await dialog.locator('#closeBtn').click();

  await map.focus();
  await page.keyboard.press('ArrowDown');
  await expect.poll(() => coloursOn(map, [TREE_6[0], TREE_6[1] - 100])).toEqual([TREE_GREEN]);
  await page.keyboard.press('Enter');
  // A corner stands in the middle, and none where the finger was lifted.
  await expect.poll(() => coloursOn(map, [0, 0])).toEqual([WHITE]);
  expect(await coloursOn(map, [-130, 20])).not.toEqual([WHITE]);

  await page.locator('#treePolygonOff').click();
  const { x, y } = await pointOf(map, [-100, -40]);
  await page.mouse.dblclick(x, y);
  await dialog.locator('#closeBtn').click();
  // One zoom closer, the tree stands twice as far from that point.
  await expect.poll(() => coloursOn(map, [-46, -97])).toEqual([TREE_GREEN]);

  // also where the finger comes down on a pin: both trees move with the map
  const panning = await fingerOn(map, [-46, -97]);
  await panning.moveTo([-26, -97]);
  await panning.moveTo([24, -97]);
  await expect.poll(() => coloursOn(map, [24, -97], [146, -23])).toEqual([TREE_GREEN, OLIVE]);
  await panning.lift();
});

test('a user’s name is shown as it is written, until their pin goes', async ({
  page,
  companyPort,
}) => {
  await page.route('**/allUsers', async (route) => {
    const response = await route.fetch({ url: `http://127.0.0.1:${companyPort}/app/allUsers` });
    const body = (await response.text()).replaceAll('"Diego"', '"<b>Diego</b>"');
    await route.fulfill({ response, body });
  });
  await signIn(page, 'olivia.hart');
  const map = await openLeadMap(page);
  await expect.poll(() => coloursOn(map, USER)).toEqual([ORANGE]);
  await click(map, USER);
  await expect(page.getByText('<b>Diego</b> Ramos')).toBeVisible();
  await page.getByRole('button', { name: 'Filters' }).click();
  await page.getByRole('checkbox', { name: 'Users' }).uncheck();
  await page.getByRole('button', { name: 'Apply' }).click();
  await expect(page.getByText('<b>Diego</b> Ramos')).toBeHidden();
  await expect.poll(() => coloursOn(map, USER)).not.toEqual([ORANGE]);
});

/** Takes the graphics context away as a phone may do, and returns a function that brings it back. */
async function loseContext(map: Locator): Promise<() => Promise<void>> {
  const context = await map.evaluateHandle(async (canvas: HTMLCanvasElement) => {
    const context = canvas.getContext('webgl2')!.getExtension('WEBGL_lose_context')!;
    context.loseContext();
    await new Promise((resolve) => canvas.addEventListener('webglcontextlost', resolve));
    return context;
  });
  return () => context.evaluate((context) => context.restoreContext());
}

test('all is drawn again when the device gives the graphics context back', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  const leads = await openLeadMap(page);
  const shown = () => coloursOn(leads, LAND, ROAD, LEAD);
  await expect.poll(shown).toEqual([DAY_LAND, WHITE, GREEN]);
  await switchDarkMode(page);
  await expect.poll(shown).toEqual([NIGHT_LAND, NIGHT_ROAD, GREEN]);
  let restore = await loseContext(leads);
  await switchDarkMode(page);
  await restore();
  await expect.poll(shown).toEqual([DAY_LAND, WHITE, GREEN]);

  const trees = await openTrees(page);
  await expect.poll(() => coloursOn(trees, TREE_5, SURVEY[1])).toEqual([OLIVE, LAWN]);
  await page.locator('#treePolygon').click();
  for (const corner of [
    [-150, -150],
    [0, -150],
    [-150, -90],
  ] as Offset[]) {
    await click(trees, corner);
    await expect.poll(() => coloursOn(trees, corner)).toEqual([WHITE]);
  }
  const places: Offset[] = [[-130, -130], TREE_5, SURVEY[1]];
  const before = await coloursOn(trees, ...places);
  restore = await loseContext(trees);
  await restore();
  await expect.poll(() => coloursOn(trees, ...places)).toEqual(before);
  expect(before[0]).not.toBe(SATELLITE_LAND);
});

test('the pins stand on a plain ground until the network brings the rest', async ({
  page,
  context,
}) => {
  await signIn(page, 'olivia.hart');
  const shown = (map: Locator) => coloursOn(map, LEAD, ROAD);
  for (const missing of ['style', 'shapes']) {
    await page.route(`**/maps/${missing}/*`, (route) => route.abort());
    const map = await openLeadMap(page);
    await expect.poll(() => shown(map)).toEqual([GREEN, DAY_LAND]);
    await context.setOffline(true);
    await page.unrouteAll();
    await context.setOffline(false);
    // a try that fails is repeated after 15 seconds
    await expect.poll(() => shown(map), { timeout: 40_000 }).toEqual([GREEN, WHITE]);
  }

  // With one level of tiles the library can't fall back on coarser ones.
  const tiles = ['http://tiles.test/{z}/{x}/{y}'];
  const json = {
    sources: { photo: { type: 'raster', tiles, minzoom: 18, maxzoom: 18 } },
    layers: [{ id: 'photo', type: 'raster', source: 'photo' }],
  };
  const headers = { 'Access-Control-Allow-Origin': '*' };
  await page.route('**/maps/style/*', (route) => route.fulfill({ json, headers }));
  await page.route('http://tiles.test/**', (route) => route.abort());
  const map = await openLeadMap(page);
  await expect.poll(() => shown(map)).toEqual([GREEN, DAY_LAND]);
  // every tile is one orange pixel
  const clip = { ...(await pointOf(map, USER)), width: 1, height: 1 };
  const body = await page.screenshot({ clip });
  await page.route('http://tiles.test/**', (route) => route.fulfill({ body, headers }));
  await page.evaluate(() => dispatchEvent(new Event('online')));
  await expect.poll(() => shown(map)).toEqual([GREEN, ORANGE]);
});

/** Moves the mouse outwards from the middle until it is over a pin or a cluster. */
async function findFigure(map: Locator): Promise<Offset> {
  for (let step = 0; step < 400; step++) {
    const [radius, angle] = [8 * Math.sqrt(step), step * 2.4];
    const offset: Offset = [radius * Math.cos(angle), radius * Math.sin(angle)];
    const { x, y } = await pointOf(map, offset);
    await map.page().mouse.move(x, y);
    if ((await map.evaluate((canvas) => canvas.style.cursor)) === 'pointer') return offset;
  }
  throw new Error('Nothing stands near the middle of the map');
}

test('a crowd is clustered below zoom 12, and taps on clusters lead to a record', async ({
  page,
  company,
}) => {
  await company.addLeads(500);
  await signIn(page, 'olivia.hart');
  await page.locator('#usLeadMap').click();
  await expect(page.locator('.map-note')).toContainText('Leads: 518');
  const map = mapOn(page);
  const zoom = async () => (await keptCamera(page))?.zoom;
  await expect.poll(zoom).toBe(12);
  await map.focus();
  await page.keyboard.press('-');
  await expect.poll(zoom).toBe(11);
  await click(map, await findFigure(map));
  await expect.poll(zoom).toBe(13);
  await click(map, await findFigure(map));
  await expect(page).toHaveURL(/project\/lead|task/);
});

test.describe('with a position', () => {
  const geolocation = {
    latitude: SITE.lat,
    longitude: SITE.lng - (128 * 360) / 256 / 2 ** 20,
  };
  test.use({ permissions: ['geolocation'], geolocation });

  test('a dot shows a user who is clocked in, also through a new list', async ({ page }) => {
    // The lead stands a little west of its address, where a task has its pin.
    const dot: Offset = [-113, 0];
    await signIn(page, 'olivia.hart');
    await page.goto('/profile');
    await page.getByRole('button', { name: 'Clock in' }).click();
    await expect(page.getByRole('button', { name: 'Clock out' })).toBeVisible();
    const map = await openLeadMap(page);
    await expect.poll(() => coloursOn(map, dot, LEAD)).toEqual(['#5384ed', GREEN]);
    await page.getByPlaceholder('Search').fill('elm');
    await page.keyboard.press('Enter');
    await expect.poll(() => coloursOn(map, dot, LEAD)).toEqual(['#5384ed', HOUSE]);
  });
});
