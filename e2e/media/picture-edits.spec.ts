/*
 * Drives a browser through edits of a project's pictures and checks what becomes of a drawing
 * after a refusal, a lost network, a closed tab, an ended session or a colleague's change. The
 * shape is the evidence: a quarter turn swaps wide and tall, so `expectShape` tells which version
 * a tile shows. Before the network or a tab is cut, the tests wait for a sign that the edit is
 * held, such as the `#usWaiting` count or a stored `typed_drawing` key. `colleagueWhoDraws` works
 * from the test process, so the browser's offline mode and routes don't touch it.
 */
import type { Locator, Page, Route } from '@playwright/test';
import type { Lead } from '../../server/leads/records.ts';
import { keysWith } from '../device.ts';
import {
  answer,
  expect,
  expectTold,
  expectSignedIn,
  FAULT,
  holdNext,
  offlineNote,
  settled,
  signIn,
  submitSignIn,
  test,
} from '../fixtures.ts';
import { Office } from '../office.ts';
import {
  add,
  deleteShown,
  expectDrawn,
  expectNames,
  goOffline,
  goOnline,
  loadDialogs,
  open,
  openNewLead,
  pdf,
  photo,
  saveInEditor,
  tiles,
} from './strip.ts';

/** Turns a picture by a quarter, an edit that shows in its size. The seed's photos are wide, a screenshot is tall. */
async function turn(tile: Locator): Promise<void> {
  const page = tile.page();
  await tile.click();
  await page.locator('#galleryEdit').click();
  await page.locator('#ieRotateCanvas').click();
  await saveInEditor(page);
}

/**
 * An image that has not loaded has a `naturalWidth` of 0, which is returned as it is. It equals
 * neither shape, so the poll goes on until a picture has loaded.
 */
const expectShape = (tile: Locator, shape: 'wide' | 'tall') =>
  expect
    .poll(() =>
      tile
        .locator('img')
        .evaluate(
          ({ naturalWidth, naturalHeight }: HTMLImageElement) =>
            naturalWidth && (naturalWidth > naturalHeight ? 'wide' : 'tall'),
        ),
    )
    .toBe(shape);

/** Gives a function with which a colleague replaces a picture of the project by a tall one. */
async function colleagueWhoDraws(page: Page, port: number) {
  // The record is read once, so `place` counts in the files as they were at this moment, and later
  // deletions in the strip don't shift it.
  const marcus = await new Office(port, 'marcus.lind').signIn();
  const { lead } = await marcus.ask<{ lead: Lead }>('/project/details/20072');
  const { buffer } = await photo(page, '');
  let deg = 0;
  return async (place: number) => {
    const form = new FormData();
    // The counter is added behind the JPEG's data, where decoders ignore it. The first call ends
    // in "1" and the second in "2", so that no two uploads have the same bytes.
    const drawn = new Blob([buffer, String(++deg)], { type: 'image/jpeg' });
    form.append('file', drawn, 'tall.jpg');
    form.append('file_url', lead.files![place]!.filepath);
    form.append('objects', JSON.stringify({ objects: { objects: [] }, deg }));
    const headers = { authorization: marcus.token };
    const url = `http://127.0.0.1:${port}/app/paint/save`;
    expect((await fetch(url, { method: 'POST', headers, body: form })).ok).toBe(true);
  };
}

test.beforeEach(({ page }) => signIn(page, 'olivia.hart'));

test("a server picture's edit shows at once, and the old picture is back when it is refused", async ({
  page,
}) => {
  const lead = await open(page);
  const [willow, drive] = [tiles(lead).first(), tiles(lead).last()];
  // The save is held until the gate opens. Without it the refusal could arrive before the checks
  // have seen the turned picture.
  const gate = Promise.withResolvers<void>();
  const headers = { 'access-control-allow-origin': '*' };
  await page.route('**/paint/save', async (route) => {
    await gate.promise;
    await route.fulfill({ headers, json: { status: false, message: 'No room' } });
  });
  await turn(willow);
  await expectShape(willow, 'tall');
  await expect(willow).toHaveAccessibleName(/Not uploaded yet/);
  gate.resolve();
  await expect(page.getByText('No room')).toBeVisible();
  await expectShape(willow, 'wide');

  await expect(page.locator('#usWaiting')).toHaveText('Not saved 1');
  await page.unrouteAll();
  // the editor still has what was done there
  await willow.click();
  await page.locator('#galleryEdit').click();
  // Nothing is turned in this round, so the tall shape below can come only from the turn kept
  // since the refused save.
  await saveInEditor(page);
  await expect(page.locator('#usWaiting')).toBeHidden();
  await expectShape(willow, 'tall');
  await expect(willow).not.toHaveAccessibleName(/Not uploaded yet/);
  await expectShape(willow, 'tall');
  await page.reload();
  await expectShape(willow, 'tall');
  await expectShape(drive, 'wide');
});

test('what was being changed on a stored picture when the app ended is there at its next edit', async ({
  page,
  context,
}) => {
  await tiles(await open(page))
    .first()
    .click();
  await page.locator('#galleryEdit').click();
  await page.locator('#ieRotateCanvas').click();
  // The page may close only when the draft has been stored, or the next tab would have nothing to
  // take up.
  await expect.poll(() => keysWith(page, 'typed_drawing')).toHaveLength(1);
  await page.close();

  const tab = await context.newPage();
  const willow = tiles(await open(tab)).first();
  await willow.click();
  await tab.locator('#galleryEdit').click();
  await saveInEditor(tab);
  await expectShape(willow, 'tall');
  await expect.poll(() => keysWith(tab, 'typed_drawing')).toEqual([]);
});

for (const end of ['app', 'session']) {
  test(`an edit reaches the server although the ${end} has ended while it was looking for a colleague’s`, async ({
    page,
  }) => {
    const lead = await open(page);
    const willow = tiles(lead).first();
    await willow.click();
    await page.locator('#galleryEdit').click();
    await page.locator('#ieRotateCanvas').click();
    // The hold is set up before the save, because the save sets off the request. Awaiting it here
    // would block, as nothing has asked yet.
    const look = holdNext(page, '**/paint/source');
    await saveInEditor(page);
    const held = await look;
    await expect(willow).toHaveAccessibleName(/Not uploaded yet/);
    // The session ends with a 401 to the held request, after which the user signs in again. The
    // app ends with a reload that abandons the request. In both cases the edit must arrive without
    // being made again.
    if (end === 'session') {
      await held.fulfill({ ...FAULT, status: 401, json: { message: 'Unregistered Token' } });
      await submitSignIn(page, 'olivia.hart');
      await expectSignedIn(page);
      await open(page);
    } else await page.reload();
    await expectShape(willow, 'tall');
    await expect(willow).not.toHaveAccessibleName(/Not uploaded yet/);
    await expect(page.locator('#usWaiting')).toBeHidden();
    await page.reload();
    await expectShape(willow, 'tall');
  });
}

test('edits made without network outlast their tab, and reach the server once', async ({
  page,
  context,
  appUrl,
}) => {
  const saves: string[] = [];
  // Listening on the context counts the requests of both tabs. A request that fails offline raises
  // `requestfailed` instead, so only completed saves are counted.
  context.on('requestfinished', (request) => {
    if (request.method() === 'POST' && request.url().endsWith('/paint/save')) saves.push('saved');
  });
  let lead = await open(page);
  const elm = await photo(page, 'elm.jpg');
  await loadDialogs(lead);
  // without a route, which would switch off the browser's cache of the pictures
  await expect(page.locator('app-alert-wrapper')).toBeAttached(); // it loads in idle time
  await context.setOffline(true);
  await add(lead, elm);
  await expect(tiles(lead).last()).toHaveAccessibleName(/^elm.*Not uploaded/);
  // the count below tells that the last edit is held only when that edit adds to it
  for (const place of [2, 0, 1]) await turn(tiles(lead).nth(place));
  await expectShape(tiles(lead).last(), 'wide');
  // The turn of elm joins the upload that already waits and adds nothing to the count: elm makes
  // 1, willow 2 and drive 3.
  await expect(page.locator('#usWaiting')).toContainText('3');
  await page.close();

  // A fresh tab must load the app itself, which plain offline mode would prevent, so now the app's
  // files come through a route.
  await goOffline(context, appUrl);
  page = await context.newPage();
  lead = await open(page);
  await expectNames(lead, [/^willow.*Not uploaded/, /^drive.*Not uploaded/, /^elm.*Not uploaded/]);
  await expectShape(tiles(lead).first(), 'tall');
  await tiles(lead).nth(1).click();
  await deleteShown(page);
  await page.keyboard.press('Escape');
  // a second and a third edit take the place of the first
  const held = () => page.evaluate(() => localStorage['quorvin_uploadRequests_owners'] as string);
  for (const shape of ['wide', 'tall'] as const) {
    const before = await held();
    await turn(tiles(lead).first());
    await expectShape(tiles(lead).first(), shape);
    await expect.poll(held).not.toBe(before);
  }

  await goOnline(context);
  await expect(page.locator('#usWaiting')).toBeHidden();
  for (const isReloaded of [false, true]) {
    if (isReloaded) await page.reload();
    await expectNames(lead, [/^willow.*Lead$/, 'elm.jpg, Lead']);
    await expectShape(tiles(lead).first(), 'tall');
    await expectShape(tiles(lead).last(), 'wide');
  }
  // Willow's three edits go out as one save. Drive was deleted along with its edit, and elm went
  // up already turned, as a new file.
  expect(saves).toHaveLength(1);
});

test('what is drawn on a photo that is uploaded meanwhile stays on it, unless it is given up', async ({
  page,
  context,
}) => {
  const lead = await open(page);
  const photos = [await photo(page, 'oak.jpg'), await photo(page, 'elm.jpg')];
  await loadDialogs(lead);
  // Both photos get one turn before their upload and two after it. Oak's are given up, so it stays
  // tall. Elm's are saved, and three turns make it wide. Had the upload cost the first turn, the
  // two later ones would leave elm tall.
  for (const [i, picture] of photos.entries()) {
    await context.setOffline(true);
    await add(lead, picture);
    await expect(tiles(lead).last()).toHaveAccessibleName(/Not uploaded/);
    await tiles(lead).last().click();
    await page.locator('#galleryEdit').click();
    await page.locator('#ieRotateCanvas').click();
    await expect.poll(() => keysWith(page, 'typed_drawing')).toHaveLength(1);
    await context.setOffline(false);
    await expect(page.locator('#usWaiting')).toBeHidden();
    await settled(page);
    for (let turn = 0; turn < 2; turn++) await page.locator('#ieRotateCanvas').click();
    await settled(page);
    expect(await keysWith(page, 'typed_drawing')).toHaveLength(1);
    if (i > 0) break;
    await page.keyboard.press('Escape');
    await answer(page, 'Yes');
    await expect.poll(() => keysWith(page, 'typed_drawing')).toEqual([]);
  }
  await saveInEditor(page);
  await expectShape(tiles(lead).last(), 'wide');
  await settled(page);
  await page.reload();
  await expectNames(lead, [/^willow/, /^drive/, 'oak.jpg, Lead', 'elm.jpg, Lead']);
  await expectShape(tiles(lead).nth(2), 'tall');
  await expectShape(tiles(lead).last(), 'wide');
});

test('what was being drawn on a photo when the app ended is there after its upload', async ({
  page,
  context,
}) => {
  const lead = await open(page);
  const elm = await photo(page, 'elm.jpg');
  await loadDialogs(lead);
  await context.setOffline(true);
  await add(lead, elm);
  await expect(tiles(lead).last()).toHaveAccessibleName(/^elm.*Not uploaded/);
  await tiles(lead).last().click();
  await page.locator('#galleryEdit').click();
  await page.locator('#ieRotateCanvas').click();
  await expect.poll(() => keysWith(page, 'typed_drawing')).toHaveLength(1);
  await page.close();

  // The network is back before the new tab opens, so that tab uploads the photo that the closed
  // one left waiting. The exact name 'elm.jpg, Lead' matches only once "Not uploaded" is gone from
  // it.
  await context.setOffline(false);
  const tab = await context.newPage();
  const strip = await open(tab);
  await expectNames(strip, [/^willow/, /^drive/, 'elm.jpg, Lead']);
  await tiles(strip).last().click();
  await tab.locator('#galleryEdit').click();
  await saveInEditor(tab);
  await expectShape(tiles(strip).last(), 'wide');
  await expect.poll(() => keysWith(tab, 'typed_drawing')).toEqual([]);
});

test('of two who draw on one picture, neither loses their drawing without a word', async ({
  page,
  company,
}) => {
  const draw = await colleagueWhoDraws(page, company.port);
  const lead = await open(page);
  const [willow, drive] = [tiles(lead).first(), tiles(lead).nth(1)];
  await loadDialogs(lead);
  // Two turns keep a wide picture wide, while the colleague's version is tall, so the shapes tell
  // whose drawing is in which tile. The colleague draws after the editor has opened and before it
  // is saved, which makes the conflict certain.
  const drawMeanwhile = async (
    tile: Locator,
    place: number,
    turns = 2,
    then?: () => Promise<unknown>,
  ) => {
    await tile.click();
    await page.locator('#galleryEdit').click();
    // the server takes the same picture only once
    for (let turn = 0; turn < turns; turn++) await page.locator('#ieRotateCanvas').click();
    await draw(place);
    await then?.();
    await saveInEditor(page);
  };

  await drawMeanwhile(willow, 0);
  await expectTold(page, 'A colleague has drawn on this picture');
  await expectNames(lead, [/^willow/, /^drive/, /^willow/]);
  await expectShape(willow, 'tall');
  await expectShape(tiles(lead).last(), 'wide');

  await page.context().setOffline(true);
  await expect(page.getByText('No internet')).toBeVisible();
  // The colleague's save goes through although the browser is offline, as `fetch` runs in the test
  // process. The conflict comes to light only when the waiting edit is sent.
  await drawMeanwhile(drive, 1);
  await expect(drive).toHaveAccessibleName(/Not uploaded yet/);
  await expect(page.locator('#usWaiting')).toContainText('1');
  await page.context().setOffline(false);
  await expectTold(page, 'A colleague has drawn on this picture');
  await expect(page.locator('#usWaiting')).toBeHidden();
  await expectNames(lead, [/^willow/, /^drive/, /^willow/, /^drive/]);
  await expectShape(drive, 'tall');
  await expectShape(tiles(lead).last(), 'wide');

  const fault = (route: Route) => route.fulfill(FAULT);
  // The route is set after the colleague's save and fails one look at the source. Even so the
  // user's drawing must not replace the colleague's: a fifth picture joins the four, and drive
  // stays tall.
  await drawMeanwhile(drive, 1, 1, () => page.route('**/paint/source', fault, { times: 1 }));
  await expect(tiles(lead)).toHaveCount(5);
  await expectShape(drive, 'tall');
});

test('a picture on which a colleague has drawn since is deleted only when the user has heard of it', async ({
  page,
  context,
  company,
}) => {
  const draw = await colleagueWhoDraws(page, company.port);
  const lead = await open(page);
  const [willow, drive] = [tiles(lead).first(), tiles(lead).last()];
  await expectShape(drive, 'wide');
  await loadDialogs(lead);
  const question = page.getByRole('dialog').last();

  // the user's own drawing is no news
  await turn(willow);
  await expect(willow).not.toHaveAccessibleName(/Not uploaded yet/);
  await expectShape(willow, 'tall');
  await willow.click();
  await deleteShown(page);
  await expect(page.getByText('drawn on since')).toBeHidden();
  await page.keyboard.press('Escape');
  await expectNames(lead, [/^drive/]);

  await drive.click();
  // The viewer must have loaded the wide version before the colleague replaces it, so that the
  // user has surely seen the older one.
  await expectShape(page.getByRole('dialog').last(), 'wide');
  await draw(1);
  await deleteShown(page);
  await expect(question).toContainText(/drive.*drawn on since/);
  await question.getByRole('button', { name: 'Cancel' }).click();
  await expectShape(drive, 'tall');
  await page.keyboard.press('Escape');

  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  await drive.click();
  // Offline the deletion is only queued, so the colleague can draw between the user's answer and
  // its sending. Back online it stays in the list as not saved until the question is answered.
  await deleteShown(page);
  await expect(page.locator('#usWaiting')).toContainText('1');
  await draw(1);
  await context.setOffline(false);
  await expect(page.locator('#usWaiting')).toHaveText('Not saved 1');
  await page.locator('#usWaiting').click();
  await page.getByRole('button', { name: /^What counts/ }).click();
  await expect(question).toContainText(/drive.*drawn on since/);
  await question.getByRole('button', { name: 'Go on all the same' }).click();
  await expect(page.locator('#usWaiting')).toBeHidden();
  await page.reload();
  await expectNames(lead, []);
});

for (const waits of [false, true]) {
  test(`a drawing on a picture that a colleague has deleted meanwhile is a new picture${waits ? ', also when it has waited' : ''}`, async ({
    page,
    context,
    company,
    appUrl,
  }) => {
    const lead = await open(page);
    await tiles(lead).first().click();
    await page.locator('#galleryEdit').click();
    await page.locator('#ieRotateCanvas').click();
    const marcus = await new Office(company.port, 'marcus.lind').signIn();
    const { lead: record } = await marcus.ask<{ lead: Lead }>('/project/details/20072');
    await marcus.ask(`/files/${record.files![0].id}/delete`, {});
    if (waits) await goOffline(context, appUrl);
    // The wait starts before the save, since the response could otherwise pass unnoticed. That it
    // comes from `/leads/upload` shows the drawing going up as a new file, which is why willow
    // then stands behind drive.
    const uploaded = page.waitForResponse('**/leads/upload');
    await saveInEditor(page);
    if (waits) await expect(tiles(lead).first()).toHaveAccessibleName(/Not uploaded yet/);
    if (waits) await goOnline(context);
    await uploaded;
    await page.reload();
    await expectNames(lead, [/^drive/, /^willow/]);
  });
}

test('an edit that waits and is then refused gives way to the old picture', async ({ page }) => {
  const lead = await open(page);
  const willow = tiles(lead).first();
  await page.route('**/paint/save', (route) => route.abort());
  await turn(willow);
  await expect(page.locator('#usWaiting')).toBeVisible();
  await expectShape(willow, 'tall');
  const headers = { 'access-control-allow-origin': '*' };
  const refusal = { status: 422, headers, json: { message: 'No room' } };
  // The route added last is tried first, so it takes over from the aborting one. Nothing is
  // clicked in between: the app sends the waiting edit again by itself, and the refusal then
  // brings back the wide picture.
  await page.route('**/paint/save', (route) => route.fulfill(refusal));
  await expectShape(willow, 'wide');
  await page.locator('#usWaiting').click();
  await expect(page.getByRole('dialog')).toContainText('No room');
});

test('a picture that was seen is shown and edited without network, and others come with it', async ({
  page,
  context,
}) => {
  const lead = await open(page);
  const [willow, drive] = [tiles(lead).first(), tiles(lead).last()];
  await expectShape(drive, 'wide');
  await loadDialogs(lead);
  // Moves within the app, since a reload would need the network. The count of 0 confirms that the
  // strip is gone, so it is built anew on the way back.
  const comeBackOffline = async () => {
    await page.locator('#usMenu').click();
    await page.locator('#usSettings').click();
    await expect(lead).toHaveCount(0);
    await context.setOffline(true);
    await expect(page.getByText('No internet')).toBeVisible();
    await page.goBack();
  };
  await comeBackOffline();
  await expectShape(drive, 'wide');
  await turn(willow);
  await expectShape(willow, 'tall');
  await expect(page.locator('#usWaiting')).toContainText('1');
  await context.setOffline(false);
  await expect(page.locator('#usWaiting')).toBeHidden();

  // Without the browser's cache drive can't be shown offline. The viewer must say so, and then
  // show the picture without another click when the network returns.
  await (await context.newCDPSession(page)).send('Network.clearBrowserCache');
  await comeBackOffline();
  await drive.click();
  await expect(page.getByText('IMAGE IS NOT AVAILABLE')).toBeVisible();
  await context.setOffline(false);
  await expectDrawn(page.locator('gallery-pane img'));
  await expectShape(drive, 'wide');
  await expectShape(willow, 'tall');
});

test("a photo is added as it is when the editor's code can't be fetched", async ({
  page,
  context,
}) => {
  // The editor's script is recognised by the id of its close button, so the test depends on no
  // file name. Other scripts are passed on unchanged.
  await context.route('**/*.js', async (route) => {
    const response = await route.fetch();
    const isEditor = (await response.text()).includes('ieCloseBtn');
    await (isEditor ? route.abort() : route.fulfill({ response }));
  });
  const lead = await open(page);
  await lead.locator('input[type=file]').setInputFiles(await photo(page, 'elm.jpg'));
  await expect(page.getByText('Pictures are added as they are')).toBeVisible();
  await expectNames(lead, [/^willow/, /^drive/, 'elm.jpg, Lead']);
  await expect(lead.locator('[aria-busy]')).toHaveCount(0);
  await context.unrouteAll({ behavior: 'ignoreErrors' });
  await page.reload();
  await expectShape(tiles(lead).nth(2), 'tall');
});

test('a picture that goes with a payment is edited on the device, and sent as it was left', async ({
  page,
}) => {
  await page.getByRole('button', { name: 'Create' }).click();
  await page.getByRole('button', { name: 'Payment' }).click();
  const dialog = page.getByRole('dialog').last();
  for (const [field, option] of [
    ['Client', 'Jamal Carter'],
    ['Payment method', 'Cheque'],
    ['Payment account', 'Tree services'],
  ]) {
    await dialog.getByRole('combobox', { name: field }).click();
    await page.getByRole('option', { name: option }).click();
  }
  await dialog.getByLabel('Amount', { exact: true }).fill('100');
  await dialog.getByRole('checkbox', { name: '20047-E' }).check();
  const receipt = dialog.locator('photos');
  await add(receipt, await photo(page, 'bill.jpg'));
  // The photo begins tall, so three turns end wide. Each starts from the result of the one before.
  for (const shape of ['wide', 'tall', 'wide'] as const) {
    await turn(tiles(receipt));
    await expectShape(tiles(receipt), shape);
  }
  const sent = new Promise<Buffer>((resolve) =>
    page.route('**/projects/process-payment', (route) => {
      resolve(route.request().postDataBuffer()!);
      return route.abort();
    }),
  );
  await dialog.getByRole('button', { name: 'Add payment' }).click();
  const body = await sent;
  // The body is a form with the picture inside it. The bytes ff d8 ff open a JPEG, so the slice
  // begins with the picture, and decoding ignores what follows its end. It travels as base64
  // because arguments of `evaluate` are serialised.
  const size = await page.evaluate(
    async (text) => {
      const bytes = Uint8Array.from(atob(text), (sign) => sign.charCodeAt(0));
      const { width, height } = await createImageBitmap(new Blob([bytes]));
      return { width, height };
    },
    body.subarray(body.indexOf(Buffer.from([0xff, 0xd8, 0xff]))).toString('base64'),
  );
  expect(size.width).toBeGreaterThan(size.height);
});

test("leaving the editor drops a pick's pictures and adds its other files", async ({ page }) => {
  const form = await openNewLead(page);
  await form.locator('input[type=file]').setInputFiles([await photo(page, 'a.jpg'), pdf('b.pdf')]);
  // The photo in the pick brings up the editor. Escape drops a.jpg, while b.pdf, which needs no
  // editor, still joins the form.
  await expect(page.locator('#ieCloseBtn')).toBeVisible();
  await page.keyboard.press('Escape');
  await expectNames(form, [/^b.pdf/]);
  await expect(page.locator('#formButton_createLeadCreate')).toBeEnabled();
});
