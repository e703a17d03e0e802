/*
 * Drives the picture editor by touch, mouse and keyboard, and compares what was done on the screen
 * with what the server holds afterwards. Most tests use a picture with four coloured quarters, so
 * a few sampled pixels tell how it was turned or cropped and where something was drawn. `onScreen`
 * turns fractions of the picture into screen points, and `onServer` samples the uploaded result at
 * such fractions, so both speak the same coordinates. `saveEdit` returns the stored drawing for
 * checks on its objects. Several tests close, reload or disconnect the page to see what the device
 * keeps and when it lets go of it.
 */
import type { Locator, Page } from '@playwright/test';
import type { Company } from '../company.ts';
import { keptOnDevice, keysWith } from '../device.ts';
import { expect, signIn, test } from '../fixtures.ts';
import { Office } from '../office.ts';
import { type At, fingersOn } from './fingers.ts';
import { add, expectNames, file, open, pdf, saveInEditor, tiles } from './strip.ts';

/**
 * The first four must stay first and in this order, as `quarters` paints with them. New colours
 * must differ from the others by at least 30 in some channel, or a pixel could match two: the
 * sticker and the badge have 36 and 66 for blue.
 */
const COLOURS = {
  blue: [0, 0, 255],
  green: [0, 160, 0],
  black: [0, 0, 0],
  white: [255, 255, 255],
  sticker: [229, 53, 36],
  badge: [204, 76, 66],
  yellow: [225, 177, 44],
};
/**
 * In the order top left, top right, bottom left, bottom right, a little inside the edges.
 */
const CORNERS: At[] = [0.05, 0.95].flatMap((y) => [0.05, 0.95].map((x): At => [x, y]));

/** Makes a picture of 1600 by 1200 pixels: blue and green above, black and white below. */
async function quarters(page: Page, name: string) {
  const dataUrl = await page.evaluate((colours) => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1600, height: 1200 });
    const pen = canvas.getContext('2d')!;
    // The index gives the quarter: 3 has column 1 and row 1, so white is painted from 800, 600.
    for (const [i, colour] of colours.slice(0, 4).entries()) {
      pen.fillStyle = `rgb(${colour})`;
      pen.fillRect((i % 2) * 800, Math.floor(i / 2) * 600, 800, 600);
    }
    return canvas.toDataURL('image/jpeg');
  }, Object.values(COLOURS));
  return file(name, 'image/jpeg', Buffer.from(dataUrl.split(',')[1], 'base64'));
}

/** Reads the size of a tile's picture on the server, and its colours at some fractions of its sides. */
async function onServer(tile: Locator, points: At[]) {
  await expect(tile.locator('img')).toHaveAttribute('src', /\/uploads\//);
  const { size, pixels } = await tile.locator('img').evaluate(async (img, points) => {
    // Bypasses the cache, so that the bytes come from the server. The bitmap has the picture's
    // full size, whatever the size of the tile.
    const response = await fetch(img.getAttribute('src')!, { cache: 'no-store' });
    const bitmap = await createImageBitmap(await response.blob());
    const { width, height } = bitmap;
    const pen = new OffscreenCanvas(width, height).getContext('2d')!;
    pen.drawImage(bitmap, 0, 0);
    const pixels = points.map(([x, y]) => [...pen.getImageData(x * width, y * height, 1, 1).data]);
    return { size: `${width}x${height}`, pixels };
  }, points);
  // A channel may be off by up to 14, as JPEG changes colours slightly. The alpha value is
  // ignored, since the colours have three channels.
  const nameOf = (pixel: number[]) =>
    Object.entries(COLOURS).find(([, rgb]) => rgb.every((it, i) => Math.abs(it - pixel[i]) < 15));
  // A colour without a name is returned as its numbers, so a failed comparison shows what was
  // there.
  return [size, ...pixels.map((pixel) => nameOf(pixel)?.[0] ?? `${pixel}`)];
}

/** Converts fractions of the picture in the editor to points on the screen. */
async function onScreen(page: Page, ...points: At[]): Promise<At[]> {
  const picture = page.locator('.editor-picture');
  await picture.hover({ trial: true }); // waits until it stands still
  // Measured anew on each call, because turning, cropping and zooming change the box. With a box
  // at x 100 and a width of 400, the fraction 0.25 gives x 200.
  const { x, y, width, height } = (await picture.boundingBox())!;
  return points.map(([left, top]) => [x + left * width, y + top * height]);
}

async function addSticker(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name: 'Stickers' }).click();
  await pickSticker(page.getByRole('button', { name, exact: true }));
}

/** Picks a sticker once it has been fetched, as the next steps need it on the picture. */
async function pickSticker(sticker: Locator): Promise<void> {
  await expect(sticker.locator('img')).toHaveAttribute('src', /^data:/);
  await sticker.click();
}

async function edit(tile: Locator): Promise<void> {
  await expect(tile).not.toHaveAttribute('aria-busy'); // it doesn't open while it is uploaded
  await tile.click();
  await tile.page().locator('#galleryEdit').click();
  // Steps that follow need the picture loaded; the editor is marked as busy until then.
  await expect(tile.page().getByRole('application')).toHaveAttribute('aria-busy', 'false');
}

/** Saves the edit of a picture on the server, and returns the drawing that the server has then. */
async function saveEdit(tile: Locator, { port }: Company) {
  const page = tile.page();
  const saved = () =>
    page.evaluate(() => {
      const calls = performance.getEntriesByType('resource');
      return calls.filter(({ name }) => name.endsWith('/paint/save')).length;
    });
  // Counted before saving, as earlier saves on the same page have left entries too.
  const before = await saved();
  const picture = tile.locator('img');
  const former = await picture.getAttribute('src');
  await saveInEditor(page);
  await expect.poll(saved).toBeGreaterThan(before);
  await expect(page.getByRole('button', { name: /Not uploaded/ })).toHaveCount(0);
  // The tile must first drop its former address. Otherwise the check for an uploaded picture could
  // pass on the old one, and the drawing of the old file would be fetched.
  await expect(picture).not.toHaveAttribute('src', former!);
  await expect(picture).toHaveAttribute('src', /\/uploads\//);
  // Drops the leading slash, so '/uploads/a.png' becomes 'uploads/a.png'.
  const file = new URL((await picture.getAttribute('src'))!).pathname.slice(1);
  const office = await new Office(port, 'olivia.hart').signIn();
  const paint = await office.ask<{ paint_source_data: string }>('/paint/source', { file });
  return JSON.parse(paint.paint_source_data);
}

/** Goes back as by the phone's back button, which a test can't press. */
const stepBack = (page: Page) =>
  page.evaluate(() => {
    // A plain `Event` ignores unknown options, so the two navigation fields are assigned
    // afterwards. It has to be cancelable for the app to be able to hold the navigation back.
    const event = new Event('navigate', { cancelable: true });
    Object.assign(event, { navigationType: 'traverse', userInitiated: true });
    navigation.dispatchEvent(event);
  });

test.beforeEach(({ page }) => signIn(page, 'olivia.hart'));

test('a finger draws, places and bins things, and the server gets what was shown', async ({
  page,
}) => {
  const lead = await open(page);
  const fingers = await fingersOn(page);
  const drag = async (...path: At[]) => fingers.drag(await onScreen(page, ...path));
  await lead.locator('#fileSelect').setInputFiles(await quarters(page, 'trunk.jpg'));

  await addSticker(page, 'Cross');
  await drag([0.5, 0.5], [0.2, 0.2]);
  await addSticker(page, 'Cross');
  // Holds the sticker over the bin without lifting, so that the bin's active state can be seen.
  // Lifting then removes the sticker.
  await fingers.press(await onScreen(page, [0.5, 0.5], [0.5, 0.9]));
  await expect(page.locator('#delete-wrapper')).toHaveClass(/_active/);
  await fingers.lift();
  await expect(page.locator('#delete-wrapper')).toBeHidden();

  await addSticker(page, 'Number');
  await drag([0.5, 0.5], [0.8, 0.25]);
  await fingers.doubleTap((await onScreen(page, [0.8, 0.25]))[0]);
  // Shows that the number is being edited, so the keys typed next go into it.
  await expect(page.locator('#ieCloseBtn')).toBeDisabled();
  await page.keyboard.type('7\n');

  await page.getByRole('button', { name: 'Draw' }).tap();
  await page.getByRole('button', { name: 'Color' }).tap();
  await page.getByRole('button', { name: 'Yellow' }).tap();
  await page.getByLabel('Brush size').fill('20');
  // This stroke is undone, so the point [0.2, 0.6] must still be black on the server.
  await drag([0.1, 0.6], [0.3, 0.6]);
  await page.getByRole('button', { name: 'Undo' }).tap();
  await fingers.pinch((await onScreen(page, [0.25, 0.9]))[0], 20, 120);
  // the phone takes the last touch away, as it does when a palm or rain meets the screen
  await fingers.press(await onScreen(page, [0.1, 0.8], [0.3, 0.8]));
  // A cancelled touch must keep its stroke: the point [0.2, 0.8] is expected to be yellow. The
  // stroke is also drawn while zoomed in, so this checks the conversion of points as well.
  await fingers.cancel();
  await saveInEditor(page);

  await expectNames(lead, [/willow/, /drive/, /trunk/]);
  // The points are chosen to be clear of other colours. The binned one lies just right of the
  // middle, inside the white quarter, and the badge is sampled beside its centre, away from the
  // digit.
  const [sticker, binned, badge]: At[] = [
    [0.2, 0.2],
    [0.51, 0.91],
    [0.85, 0.25],
  ];
  expect(
    await onServer(tiles(lead).last(), [
      sticker,
      binned,
      badge,
      [0.2, 0.6],
      [0.2, 0.8],
      [0.15, 0.9],
    ]),
  ).toEqual(['1600x1200', 'sticker', 'white', 'badge', 'black', 'yellow', 'black']);
  // The device may remove its copies of the picture after the upload, hence the poll.
  await expect
    .poll(async () => Object.keys(await keptOnDevice(page)).join())
    .not.toMatch(/edited_|origin_image/);
});

test('each picture keeps its own turn and crop @wide', async ({ page }) => {
  const lead = await open(page);
  const drag = async (from: At, to: At) => {
    const [start, end] = await onScreen(page, from, to);
    await page.mouse.move(...start);
    await page.mouse.down();
    await page.mouse.move(...end, { steps: 3 });
    await page.mouse.up();
  };
  const editor = page.getByRole('dialog');
  const thumbnail = (name: string) => editor.getByRole('button', { name, exact: true });
  const picked = [await quarters(page, 'a.jpg'), await quarters(page, 'b.jpg')];
  // Two pictures come from the lead's own input, and a third is then added from inside the editor.
  await lead.locator('#fileSelect').setInputFiles(picked);
  await editor.locator('#fileSelect').setInputFiles(await quarters(page, 'c.jpg'));

  await page.getByRole('button', { name: 'Rotate right' }).click();
  await addSticker(page, 'Cross');
  await page.getByRole('button', { name: 'Crop' }).click();
  const warning = page.getByText('After cropping you will lose all applied elements!');
  // Ends where it starts, so it brings up the warning about the sticker without cropping anything.
  await drag([1, 1], [1, 1]);
  await expect(warning).toBeVisible();
  // Drags the bottom edge up to 0.4. The turned picture is 1200 by 1600, so 1200 by 640 remains,
  // with black on the left and blue on the right. The next drag is undone and must leave no trace.
  await drag([1, 1], [1, 0.4]);
  await expect(warning).toBeHidden();
  await drag([0, 0], [0.6, 0]);
  await page.getByRole('button', { name: 'Undo' }).click();

  await thumbnail('c.jpg').click();
  await expect(editor.locator('[aria-current]')).toHaveAccessibleName('c.jpg');
  await addSticker(page, 'Cross');
  await drag([0.5, 0.5], [0.25, 0.25]);
  // Turning left moves a point [x, y] to [y, 1 - x], so the sticker at [0.25, 0.25] is expected at
  // [0.25, 0.75].
  await page.getByRole('button', { name: 'Rotate left' }).click();
  await thumbnail('b.jpg').click();
  // Deletes the picture that is open, so the editor has to move to another one, and b.jpg must not
  // reach the lead.
  await thumbnail('Delete b.jpg').click();
  await expect(editor.locator('[aria-current]')).toHaveAccessibleName('a.jpg');
  await page.locator('#ieClose').click();

  await expectNames(lead, [/willow/, /drive/, /^a/, /^c/]);
  const [size, ...corners] = await onServer(tiles(lead).nth(2), CORNERS);
  const [width, height] = size.split('x').map(Number);
  // Compares the ratio, since the exact crop depends on how screen points are rounded.
  expect(width / height).toBeCloseTo(1200 / 640, 1);
  expect(corners).toEqual(['black', 'blue', 'black', 'blue']);
  expect(await onServer(tiles(lead).nth(3), [...CORNERS, [0.25, 0.75]])).toEqual([
    ...['1200x1600', 'green', 'white', 'blue', 'black', 'sticker'],
  ]);
});

test('what was drawn is changed later on another screen, by keyboard alone', async ({
  page,
  company,
}) => {
  const lead = await open(page);
  const tile = tiles(lead).last();
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  await add(lead, await quarters(page, 'trunk.jpg'));
  await expect(tile).toHaveAccessibleName('trunk.jpg, Lead');
  await edit(tile);
  await addSticker(page, 'Number');
  // Four digits are typed, but the badge keeps three.
  await press('Enter', '1', '2', '3', '4', 'Shift+ArrowUp');
  await page.getByRole('button', { name: 'Add text' }).press('Enter');
  await page.keyboard.type('Split');
  await press('Escape', ...Array(10).fill('ArrowUp'));
  await page.getByRole('button', { name: 'Rotate right' }).press('Enter');
  const first = await saveEdit(tile, company);
  expect(first).toMatchObject({ deg: 90, width: 390 });
  // The badge turns with the picture, while its number is turned back by 90 degrees within it and
  // so stays upright. The free text turns along.
  expect(first.objects.objects).toMatchObject([
    { angle: 90, objects: [{ type: 'Circle' }, { text: '123', angle: -90, underline: true }] },
    { angle: 90, text: 'Split' },
  ]);

  // A larger window shows the picture larger, so the stored drawing has to be scaled when it is
  // opened again.
  await page.setViewportSize({ width: 1200, height: 1000 });
  await page.reload();
  await edit(tile);
  await page.getByRole('application').focus();
  // Selects the badge and moves it down, then selects the text and deletes it. Escape then asks
  // whether to leave, which is answered with No.
  await press('Space', 'ArrowDown', 'Space', 'Delete', 'Escape');
  const no = page.getByRole('button', { name: 'No', exact: true });
  await no.press('Enter');
  // The first question must be gone before going back, or the second answer could hit the old
  // button.
  await expect(no).toHaveCount(0);
  await stepBack(page);
  await no.press('Enter');
  const second = await saveEdit(tile, company);
  const [before, [badge, ...others]] = [first.objects.objects[0], second.objects.objects];
  const ratio = second.width / first.width;
  expect([second.deg, others, ratio > 1.5]).toEqual([90, [], true]);
  // The old position is scaled and the one arrow press adds 8: with a top of 100 and a ratio of 2
  // it would be 208.
  expect(badge.top).toBeCloseTo(before.top * ratio + 8, 1);
  expect(badge.scaleX).toBeCloseTo(before.scaleX * ratio);
  expect(await onServer(tile, CORNERS)).toEqual(['1200x1600', 'black', 'blue', 'white', 'green']);
});

test('all that the editor draws comes back from the server as it was saved @wide', async ({
  page,
  company,
}) => {
  const lead = await open(page);
  const tile = tiles(lead).first();
  await edit(tile);
  for (let sticker = 0; sticker < 18; sticker++) {
    await page.locator('#ieToggleStickers').click();
    await pickSticker(page.locator(`#ieAddSticker${sticker}`));
  }
  await addSticker(page, 'Number');
  const [centre, corner] = await onScreen(page, [0.5, 0.5], [0.1, 0.1]);
  // The number badge was added last and lies on top of the stickers in the middle, so it receives
  // the double click.
  await page.mouse.dblclick(...centre);
  await page.keyboard.type('5\n');
  await page.getByRole('button', { name: 'Add text' }).click();
  await page.keyboard.type('خطر');
  await page.getByRole('button', { name: 'Draw' }).click();
  await expect(page.getByLabel('Brush size')).toBeVisible();
  // A click without movement must leave a dot, stored as a path.
  await page.mouse.click(...corner);
  await page.getByRole('button', { name: 'Rotate left' }).click();
  const { objects } = await saveEdit(tile, company);
  // The 18 stickers come first, so the slice starts with the badge.
  expect(objects.objects.slice(18)).toMatchObject([
    { objects: [{}, { text: '5' }] },
    { text: 'خطر' },
    { type: 'Path' },
  ]);

  await page.reload();
  await edit(tile);
  // Nothing is changed before this save, so any difference comes from loading and saving the
  // drawing.
  expect((await saveEdit(tile, company)).objects).toEqual(objects);
});

test('photos that are being marked when the app ends are in the editor again, with their marks, until they are saved or given up', async ({
  page,
  context,
}) => {
  const lead = await open(page);
  const picked = [await quarters(page, 'trunk.jpg'), await quarters(page, 'crown.jpg')];
  await lead.locator('#fileSelect').setInputFiles(picked);
  await addSticker(page, 'Cross');
  // Waits until a drawing with at least one object is stored. Closing the page earlier would lose
  // the sticker that the new tab has to show.
  await expect.poll(() => keysWith(page, /typed_pictures.*"objects":\[{/)).toHaveLength(1);
  await page.close();

  // A page of the same context shares its storage, like the app being started again on the same
  // device.
  const tab = await context.newPage();
  const strip = await open(tab);
  await expect(tab.locator('editor-strip').getByRole('button', { name: /^Delete/ })).toHaveCount(2);
  await expect(tab.getByRole('application')).toHaveAttribute('aria-busy', 'false');
  await saveInEditor(tab);
  await expectNames(strip, [/^willow/, /^drive/, /^trunk.jpg/, /^crown.jpg/]);
  expect(await onServer(tiles(strip).nth(2), [[0.5, 0.5]])).toEqual(['1600x1200', 'sticker']);
  await expect(tiles(strip).nth(3).locator('img')).toHaveAttribute('src', /\/uploads\//);
  expect(await keysWith(tab, 'typed_pictures')).toEqual([]);

  // Leaving the editor without saving must also clear what was kept, not just a save.
  await strip.locator('#fileSelect').setInputFiles(picked[0]!);
  await expect(tab.getByRole('application')).toHaveAttribute('aria-busy', 'false');
  await tab.keyboard.press('Escape');
  await expect.poll(() => keysWith(tab, 'typed_pictures')).toEqual([]);
});

test('a photo is there once when the app has ended right after its upload', async ({
  page,
  context,
}) => {
  // the device hasn't got round to removing what it kept while the photo was in the editor
  await page.addInitScript(() => {
    // Sends deletions of the kept pictures to another key, so these entries stay, while the caller
    // still gets a real request. The script belongs to this page alone; the tab opened later
    // deletes normally.
    const { delete: remove } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.delete = function (key) {
      return remove.call(this, String(key).includes('typed_pictures') ? '' : key);
    };
  });
  const lead = await open(page);
  const picked = [await quarters(page, 'trunk.jpg'), pdf('permit.pdf')];
  await lead.locator('#fileSelect').setInputFiles(picked);
  await addSticker(page, 'Cross');
  await saveInEditor(page);
  // The PDF comes before the photo, although it was picked second, as the photo is still in the
  // editor.
  const names = [/^willow/, /^drive/, /^permit.pdf/, /^trunk.jpg/];
  await expectNames(lead, names);
  await expect(tiles(lead).last().locator('img')).toHaveAttribute('src', /\/uploads\//);
  expect(await keysWith(page, 'quorvin_typed_pictures')).not.toEqual([]);
  await page.close();

  const tab = await context.newPage();
  const strip = await open(tab);
  // The new tab has to recognise the leftover as already uploaded and remove it without opening
  // the editor. The names after the reload show that the photo wasn't added twice.
  await expect.poll(() => keysWith(tab, 'quorvin_typed_pictures')).toEqual([]);
  await expect(tab.getByRole('application')).toHaveCount(0);
  await tab.reload();
  await expectNames(strip, names);
});

test('a broken drawing opens plain, and a broken picture is told and leaves the screen as it was', async ({
  page,
  company,
}) => {
  const lead = await open(page);
  const headers = { 'access-control-allow-origin': '*' };
  await page.route('https://elsewhere.test/', () => undefined); // never answers
  // Read by the handler below on each request. While it is undefined, JSON leaves the field out;
  // setting it later makes the same route name a picture that can't be read.
  let paint_source_path: string | undefined = undefined;
  await page.route('**/paint/source', (route) => {
    // An unknown type, an empty entry and an image that never loads: none may keep the editor from
    // opening. Only the sticker added below is expected in the saved drawing.
    const objects = [{ type: 'Unheard' }, null, { type: 'Image', src: 'https://elsewhere.test/' }];
    const paint_source_data = JSON.stringify({ objects: { objects } });
    const paint_path = route.request().postDataJSON().file;
    const data = { paint_path, paint_source_path, paint_source_data };
    return route.fulfill({ headers, json: { status: true, data } });
  });
  await edit(tiles(lead).first());
  await addSticker(page, 'Tree');
  expect((await saveEdit(tiles(lead).first(), company)).objects.objects).toHaveLength(1);

  await page.reload();
  paint_source_path = 'uploads/broken.png';
  await page.route('**/broken.png*', (route) => route.fulfill({ headers, body: 'no picture' }));
  // Doesn't use `edit`, which would wait for an editor that is ready, and here none may remain.
  await tiles(lead).first().click();
  await page.locator('#galleryEdit').click();
  await expect(page.getByText('This file cannot be read: willow')).toBeVisible();
  await expect(page.locator('image-editor, .cover')).toHaveCount(0);
  await expect(page).toHaveURL(/project\/lead/);
});

test('without network the stickers are there, once the app has been idle', async ({
  page,
  context,
}) => {
  const stickers = new Set<string>();
  // Attached before `open`, so that requests during loading are counted. The set counts a repeated
  // address once.
  page.on('requestfinished', (it) => it.url().includes('/stickers/') && stickers.add(it.url()));
  const lead = await open(page);
  await expect.poll(() => stickers.size).toBe(19);
  await context.setOffline(true);
  await lead.locator('#fileSelect').setInputFiles(await quarters(page, 'trunk.jpg'));
  await addSticker(page, 'Cross');
  await saveInEditor(page);
  await expect(tiles(lead).last()).toHaveAccessibleName(/Not uploaded/);
  await context.setOffline(false);
  // Nothing is clicked after the network returns: `onServer` waits for the app to upload the
  // picture by itself.
  expect(await onServer(tiles(lead).last(), [[0.5, 0.5]])).toEqual(['1600x1200', 'sticker']);
  await expect
    .poll(async () => Object.keys(await keptOnDevice(page)).join())
    .not.toMatch(/edited_|origin_image/);
});
