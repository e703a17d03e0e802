/*
 * Browser tests of choosing an address on a map, in a picker opened from a tree project's form
 * that itself lies over the page's map. An address comes from typing, a tap, the keyboard or the
 * device's position, and is handed to the form with the submit button; saving the form then sends
 * it to the server. Before each test the project is opened afresh. Several tests hold back or
 * break the lookups, to see that a late or failed answer doesn't replace what the user chose.
 */
import type { Page } from '@playwright/test';
import { house } from '../../server/maps/town.ts';
import { answer, expect, signIn, test } from '../fixtures.ts';
import { coloursOn, mapOn, type Offset, openTrees } from './map-page.ts';

// The processor draws the map here, so fewer pixels save much time.
test.use({ deviceScaleFactor: 1.5 });

/** A point on the page's map, at the edge of the project's survey. */
const SURVEY: Offset = [-78, -20];
/**
 * Colour of the survey at that point. As long as it shows there, the page's map hasn't moved.
 */
const LAWN = '#9cbe7c';
const GEOCODING = '**/geocode/json*';

/** Opens the map picker from the form of a tree project, which itself stands over a map. */
async function openPicker(page: Page) {
  await page.locator('#treeProjectEdit').click();
  await page.locator('#addressBoxMap').click();
  const picker = page.locator('map-picker-modal');
  const map = picker.locator('canvas');
  await expect(map).toBeVisible();
  // Taps and lookups start only when the loader has gone, so the tests don't act on a half-loaded
  // map.
  await expect(picker.locator('.loading')).toHaveCount(0);
  return {
    picker,
    map,
    line: picker.getByRole('combobox'),
    submit: picker.getByRole('button', { name: 'Set location' }),
    locate: picker.getByRole('button', { name: 'Use my location' }),
    latitude: picker.locator('#latitude'),
  };
}

const projectForm = (page: Page) => page.getByRole('dialog', { name: 'Edit tree inventory' });
const addressBox = (page: Page) => projectForm(page).getByRole('combobox');

/** Saves the tree project's form, and gives the field that it sends under this name. */
async function savedField(page: Page, name: string): Promise<string> {
  // Waiting starts before the click, so a request that is sent at once isn't missed.
  const saving = page.waitForRequest('**/treeinventory/save_project');
  await page.locator('#treeProjectSave').click();
  // In the multipart body the value follows its name after an empty line and ends before the
  // dashes of the next boundary. The pattern skips the white space on both sides, so a city comes
  // out as plain Fernhollow.
  return new RegExp(`name="${name}"\\s+(.*?)\\s*--`, 's').exec((await saving).postData()!)![1];
}

test.beforeEach(async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await openTrees(page);
});

test("an address is typed, then tapped, and the page's map moves there", async ({ page }) => {
  const pageMap = mapOn(page);
  // The survey has to be seen here first, or its absence at the end would prove nothing.
  await expect.poll(() => coloursOn(pageMap, SURVEY)).toEqual([LAWN]);
  const { picker, map, line, submit, latitude } = await openPicker(page);
  await line.fill('');
  await expect(submit).toBeDisabled();
  await line.pressSequentially('61 lark');
  await page.getByRole('option', { name: /^61 Larkspur Crescent/ }).click();
  await expect(latitude).toHaveText(house(61, 'Larkspur Crescent').lat.toFixed(6));
  await expect(submit).toBeEnabled();

  // What the box shows is what is set: a text typed over the choice is no address yet.
  await line.pressSequentially('x');
  await expect(submit).toBeDisabled();
  await line.blur();
  // until the map has moved to the chosen address, the project's own house and its neighbours are there
  await expect(async () => {
    await map.click({ position: { x: 120, y: 320 } });
    await expect(submit).toBeEnabled();
    // The pattern covers the numbers 61 and 130 to 149. Such an address means that the tap came
    // before the map had moved, and it is repeated.
    await expect(line).not.toHaveValue(/^(61|1[34]\d) Lark/, { timeout: 2000 });
  }).toPass();
  const tapped = await line.inputValue();
  await submit.click();
  await expect(picker).toBeHidden();
  await expect(addressBox(page)).toHaveValue(tapped);

  // The trees stay where they are, so the survey is a small picture far from them.
  expect(await savedField(page, 'tis_lat')).toMatch(/^44\.3/);
  await expect(projectForm(page)).toBeHidden();
  await expect.poll(() => coloursOn(pageMap, SURVEY)).not.toEqual([LAWN]);
});

test('the keyboard alone picks an address on the map @wide', async ({ page }) => {
  const { picker, map, line, submit } = await openPicker(page);
  const before = await line.inputValue();
  await line.focus();
  await page.keyboard.press('Tab');
  // The second Tab reaches the map, so a new control between the two would break this order.
  await page.keyboard.press('Tab');
  await expect(map).toBeFocused();
  // The arrow moves the map under its middle, and Enter then taps that middle.
  await page.keyboard.press('ArrowRight');
  // Until the map has moved, the marker of the old address is in its middle.
  await expect(async () => {
    await page.keyboard.press('Enter');
    // If the address is still the old one after a second, Enter is pressed again.
    await expect(line).not.toHaveValue(before, { timeout: 1000 });
  }).toPass();
  await submit.press('Enter');
  await expect(picker).toBeHidden();
  // Focus must return to the button that opened the picker, or a keyboard user would lose their
  // place.
  await expect(page.locator('#addressBoxMap')).toBeFocused();
  expect(await savedField(page, 'tis_city')).toBe('Fernhollow');
});

test("the device's position is refused, allowed and taken away", async ({ page, context }) => {
  const { line, submit, locate, latitude } = await openPicker(page);
  const refusal = page.getByText('To track your location, GPS needs to be enabled');
  // An empty list grants nothing, and the page is refused without a prompt.
  await context.grantPermissions([]);
  await locate.click();
  await expect(refusal).toBeVisible();
  // The message has to be gone, or the check after the second refusal could find this first one.
  await expect(refusal).toBeHidden();

  const { lat, lng } = house(88, 'Maple Avenue');
  await context.setGeolocation({ latitude: lat, longitude: lng });
  await context.grantPermissions(['geolocation']);
  await locate.click();
  await expect(line).toHaveValue(/^88 Maple Avenue/);
  await expect(latitude).toHaveText(lat.toFixed(6));

  await context.clearPermissions();
  await context.grantPermissions([]);
  await locate.click();
  await expect(refusal).toBeVisible();
  // The refusal leaves the address found before in place, so it can still be set.
  await expect(submit).toBeEnabled();
});

test('a slow lookup neither undoes a newer choice nor outlives the dialog', async ({ page }) => {
  const { picker, map, line, submit } = await openPicker(page);
  const wait = page.getByText('Fetching address, please wait...');
  // The test decides when the lookup goes on: requests wait for this promise until it is resolved.
  const held = Promise.withResolvers<void>();
  await page.route(GEOCODING, (route) => held.promise.then(() => route.continue()));
  await map.click({ position: { x: 120, y: 320 } });
  await expect(wait).toBeVisible();
  await expect(submit).toBeDisabled();
  // A choice from the list is made while the tap's lookup still hangs, so the older request will
  // be answered last.
  await line.fill('61 lark');
  await page.getByRole('option', { name: /^61 Larkspur Crescent/ }).click();
  await expect(submit).toBeEnabled();
  held.resolve();
  // Without waiting for the late answer, the check of the line would pass before it could do any
  // harm. The wait begins in the same turn as the release, so the answer can't slip by.
  await (await page.waitForResponse(GEOCODING)).finished();
  await expect(wait).toBeHidden();
  await expect(line).toHaveValue(/^61 Larkspur Crescent/);

  // The suggestion is still offered, but the request for its position fails.
  await page.route('**/place/details/json*', (route) => route.abort());
  await line.fill('88 maple');
  await page.getByRole('option', { name: /^88 Maple Avenue/ }).click();
  await expect(page.getByText('Location not found')).toBeVisible();
  // The same words are expected after the next failure, so this message must have gone first.
  await expect(page.getByText('Location not found')).toBeHidden();

  // The route added last is asked first, so this one takes over from the held one, as the pending
  // one does further down.
  await page.route(GEOCODING, (route) => route.abort());
  await map.click({ position: { x: 60, y: 60 } });
  await expect(page.getByText('Location not found')).toBeVisible();
  // The failed lookup gives no address for the tapped point, so there is nothing to set.
  await expect(submit).toBeDisabled();

  await page.route(GEOCODING, () => undefined);
  await map.click({ position: { x: 260, y: 90 } });
  await expect(wait).toBeVisible();
  await page.keyboard.press('Escape');
  await answer(page, 'Yes');
  await expect(picker).toBeHidden();
  // The lookup never ends by itself, so the message can go only because the dialog closed. The
  // short limit makes sure that it goes with it.
  await expect(wait).toBeHidden({ timeout: 1500 });
});

test('without WebGL an address can still be typed', async ({ page }) => {
  await page.addInitScript(() => {
    const { getContext } = HTMLCanvasElement.prototype;
    Object.assign(HTMLCanvasElement.prototype, {
      getContext(kind: string, options: unknown) {
        return kind.startsWith('webgl') ? null : getContext.call(this, kind, options);
      },
    });
  });
  // The page was opened before the script was added, and only a new document runs it.
  await page.reload();
  await page.locator('#treeProjectEdit').click();
  await page.locator('#addressBoxMap').click();
  // openPicker can't be used here, because it waits for a canvas that never appears.
  const picker = page.locator('map-picker-modal');
  await expect(picker.locator('wmap .empty')).toBeVisible();
  await picker.getByRole('combobox').fill('');
  await picker.getByRole('combobox').pressSequentially('61 lark');
  await page.getByRole('option', { name: /^61 Larkspur Crescent/ }).click();
  await picker.getByRole('button', { name: 'Set location' }).click();
  await expect(addressBox(page)).toHaveValue(/^61 Larkspur Crescent/);
});
