/*
 * Drives the estimate editor in a real browser to check how a project scheme is drawn, stored,
 * restored, replaced and deleted, with and without a network. The helpers walk from the estimate
 * into the scheme editor and back. The tests then compare three places: what the page offers, what
 * the device still holds, and what was sent to the server. A listener on uploads has to be in
 * place before the first drawing is saved, because it sees only later requests. Where a second
 * person or device takes part, it talks to the server through an Office session, without a page.
 */
import type { Page } from '@playwright/test';
import type { Estimate } from '../../server/estimates/records.ts';
import { keptOnDevice, keysWith } from '../device.ts';
import { expect, expectTold, FAULT, offlineNote, settled, signIn, test } from '../fixtures.ts';
import { coloursIn, type Offset } from '../maps/map-page.ts';
import { goOffline, goOnline, saveInEditor } from '../media/strip.ts';
import { Office } from '../office.ts';

const EDITOR = '/estimator/estimate/create?type=estimate';
/** The editor's address for a lead that has no estimate yet. */
const NEW = `${EDITOR}&client_id=10036&lead_id=20068`;
/**
 * The stored scheme of this estimate starts with one object on it, so one more badge makes two.
 * The expected counts below build on that.
 */
const WITH_SCHEME = `${EDITOR}&client_id=10045&lead_id=20045&estimate_id=30044`;
const WITH_SCHEME_OF_WEB = `${EDITOR}&client_id=10042&lead_id=20042&estimate_id=30041`;
const UPLOAD = '**/estimates/presave_scheme';

/**
 * Without `exact`, Playwright matches a name as a part of the label and ignores case, so a short
 * name such as "Edit" or "Save" could find several buttons.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
/** The button that leads from the estimate to its scheme. */
const way = (page: Page, action: 'Add' | 'Edit' | 'Restore') =>
  button(page, `${action} project scheme`);
/**
 * A drawing that the server doesn't have yet is kept under a key that ends like "/20068_scheme".
 * Only key names are looked at. What is still being typed in the editor has another kind of key,
 * "typed_scheme 20068", and doesn't count as held.
 */
const isHeld = async (page: Page) =>
  Object.keys(await keptOnDevice(page)).some((key) => /\/\d+_scheme$/.test(key));

/** Puts one more badge on the picture in the editor, and saves. */
async function draw(page: Page): Promise<void> {
  // Adds exactly one object per call. The lists that the tests expect, such as [1, 2], rely on it.
  await addBadge(page);
  await saveInEditor(page);
}

/**
 * Needs an open editor and leaves the new badge unsaved, so that a test can end the app at that
 * point.
 */
async function addBadge(page: Page): Promise<void> {
  // the map's picture waits up to 20 seconds for the ground
  const timeout = 40_000;
  // The tools are used only once the editor is no longer busy, and the limit is twice the longest
  // wait for the picture.
  await expect(page.getByRole('application')).toHaveAttribute('aria-busy', 'false', { timeout });
  await page.getByRole('button', { name: 'Stickers' }).click();
  await page.locator('#ieAddNewNumberPicker').click();
}

/**
 * Starts from an estimate without a scheme, since only then is the way in called "Add". The
 * picture of the map is taken first and then drawn on.
 */
async function takeScreenAndDraw(page: Page): Promise<void> {
  await way(page, 'Add').click();
  await button(page, 'Take a screen').click();
  await draw(page);
}

/**
 * Needs a scheme that counts as stored. After a reload with a drawing still held on the device,
 * the button is called "Restore" instead and leads straight into the editor.
 */
async function drawAgain(page: Page): Promise<void> {
  await way(page, 'Edit').click();
  await button(page, 'Edit Scheme').click();
  await draw(page);
}

/** Waits until the server has the drawing. */
async function expectStored(page: Page): Promise<void> {
  // Both checks are needed. The button is disabled while an upload runs, but it is enabled again
  // after a drawing without network, when the device still holds the only copy.
  await expect(way(page, 'Edit')).toBeEnabled();
  await expect.poll(() => isHeld(page)).toBe(false);
}

async function saveEstimate(page: Page): Promise<void> {
  await page.locator('#estimateSubmit').click();
  // Leaving the editor's address is all that is waited for. Without network the page leaves too,
  // so a test that needs the server to have the estimate must check that separately.
  await page.waitForURL((url) => !url.pathname.includes('/estimate/create'));
}

/** Collects how many badges were on each drawing that the server was sent. */
function sentDrawings(page: Page): number[] {
  // The array is returned at once and grows with later requests, so callers poll it or read it at
  // the end. It belongs to one page: a new tab needs its own.
  const sent: number[] = [];
  page.on('request', (request) => {
    if (!request.url().endsWith('/presave_scheme')) return;
    // The upload is a multipart form. The value of the part "elements" starts after an empty line,
    // and as the dot doesn't match a line break, the group ends with that line. A body without
    // such a part yields undefined and is skipped.
    const [, elements] = /name="elements"\r\n\r\n(.*)\r\n/.exec(request.postData() ?? '') ?? [];
    // The badges are in a list nested twice: {"objects":{"objects":[{},{}]}} adds 2. Requests are
    // counted when they are sent, whatever the server answers.
    if (elements) sent.push(JSON.parse(elements).objects.objects.length);
  });
  return sent;
}

test.beforeEach(({ page }) => signIn(page, 'olivia.hart'));

test('a drawing on the map stays with the draft, is drawn on again, and is deleted @wide', async ({
  page,
}) => {
  const sent = sentDrawings(page);
  await page.goto(NEW);
  await takeScreenAndDraw(page);
  await expectStored(page);

  // The reload drops what the page has in memory, so the second drawing has to start from the
  // stored one. That is why the second upload has 2 badges and not 1.
  await page.reload();
  await drawAgain(page);
  await expect.poll(() => sent).toEqual([1, 2]);
  await expectStored(page);

  await way(page, 'Edit').click();
  const picture = page.getByRole('img', { name: 'Project scheme' });
  const address = (await picture.getAttribute('src'))!;
  // Four x offsets times four y offsets give 16 points, from [-120, -200] to [120, 100], with none
  // in the middle strip between -80 and 80. An empty ground would show hardly more than a colour
  // or two there.
  const around = [-120, -80, 80, 120].flatMap((x) =>
    [-200, -100, 0, 100].map((y): Offset => [x, y]),
  );
  // houses and gardens, though the picture was taken as soon as there was a map
  expect(new Set(await coloursIn(page, address, 390, around)).size).toBeGreaterThan(4);
  await button(page, 'Delete').click();
  await button(page, 'Yes').click();
  await expect(button(page, 'Take a screen')).toBeEnabled();
  await page.locator('#schemeBack').click(); // a question that fades has a button "Close", too
  await expect(way(page, 'Add')).toBeVisible();
  // Checked once more after a reload, as the first check could pass on the page's own state alone.
  await page.reload();
  await expect(way(page, 'Add')).toBeVisible();
});

test('a drawing that was in the editor when the app ended goes on there, until it is saved', async ({
  page,
  context,
}) => {
  await page.goto(NEW);
  await way(page, 'Add').click();
  await button(page, 'Take a screen').click();
  await addBadge(page);
  // Asks for at least one object in the list, so an entry with an empty list doesn't pass for a
  // kept badge.
  const unsaved = (tab: Page) => keysWith(tab, /typed_scheme 20068.*"objects":\[\{/);
  // The tab may be closed only when the badge has been written to the device. Closing it earlier
  // would test nothing but a lost drawing.
  await expect.poll(() => unsaved(page)).not.toEqual([]);
  await page.close();

  const tab = await context.newPage();
  const sent = sentDrawings(tab);
  await tab.goto(NEW);
  // The way in is still "Add", because no upload has happened, yet it opens the editor directly,
  // without taking a new screen.
  await way(tab, 'Add').click();
  await draw(tab);
  await expectStored(tab);
  // One badge from the closed tab and one from this tab, in a single upload. Nothing was sent for
  // the unfinished drawing.
  expect(sent).toEqual([2]);
  expect(await unsaved(tab)).toEqual([]);
  await way(tab, 'Edit').click();
  await expect(button(tab, 'Edit Scheme')).toBeEnabled();
  // Once saved, the way leads to the scheme's own screen again and not back into the editor.
  await expect(tab.getByRole('application')).toHaveCount(0);
});

test('a drawing that is changed without network stays on the device until the server has it', async ({
  page,
  context,
  appUrl,
}) => {
  const sent = sentDrawings(page);
  await page.goto(NEW);
  await takeScreenAndDraw(page);
  await expectStored(page);

  await way(page, 'Edit').click();
  // The network goes while the scheme's screen is open: deleting is then barred, but drawing goes
  // on.
  await goOffline(context, appUrl);
  await expect(button(page, 'Delete')).toBeDisabled();
  await button(page, 'Edit Scheme').click();
  await draw(page);
  await expect(way(page, 'Edit')).toBeEnabled();
  expect(await isHeld(page)).toBe(true);

  await goOnline(context);
  await page.reload();
  await way(page, 'Restore').click();
  await draw(page);
  await expectStored(page);
  // The drawing with 2 badges was made without network and never sent by itself. It was restored
  // from the device, got a third badge and went as one upload.
  expect(sent).toEqual([1, 3]);
});

test('a drawing that was finished without network goes with the estimate’s save', async ({
  page,
  context,
  appUrl,
}) => {
  const sent = sentDrawings(page);
  await page.goto(WITH_SCHEME);
  await way(page, 'Edit').click();
  await button(page, 'Edit Scheme').click();
  // The editor has to be ready before the network goes, as the drawing is continued without it.
  await expect(page.getByRole('application')).toHaveAttribute('aria-busy', 'false');
  await goOffline(context, appUrl);
  await draw(page);
  await expect(way(page, 'Edit')).toBeEnabled();
  expect(await isHeld(page)).toBe(true);

  await goOnline(context);
  await expect(offlineNote(page)).toHaveCount(0);
  // The held drawing travels inside the estimate's own save and not as a separate upload. That is
  // why the list at the end is [3] and has no 2: one object from the start, one drawn offline, one
  // drawn now.
  await saveEstimate(page);
  await expect.poll(() => isHeld(page)).toBe(false);
  await page.goto(WITH_SCHEME);
  await drawAgain(page);
  // one was there from the start
  await expect.poll(() => sent).toEqual([3]);
});

test('a drawing that was finished without network joins the estimate that another device has made of the draft', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  // The same user on a second device, so this is not a conflict between two people.
  const laptop = await new Office(company.port, 'olivia.hart').signIn();
  await page.goto(NEW);
  await way(page, 'Add').click();
  await button(page, 'Take a screen').click();
  await expect(page.getByRole('application')).toHaveAttribute('aria-busy', 'false', {
    timeout: 40_000,
  });
  await goOffline(context, appUrl);
  await draw(page);
  await expect.poll(() => isHeld(page)).toBe(true);
  const line = { service_name: 'Pruning', service_price: 100, cost: 100, quantity: 1 };
  const lead = { client_id: 10036, lead_id: 20068 };
  // Turns the lead's draft into an estimate while the page is offline and can't learn of it.
  await laptop.ask('/estimates/save', { ...lead, estimates_service: [line] });

  await page.goto('/estimator/dashboard');
  // The network comes back on another screen, so the held drawing meets the new estimate only when
  // the editor is opened again.
  await goOnline(context);
  await page.goto(NEW);
  // The address that was opened has no estimate id. Finding one shows that the editor has moved on
  // to the saved estimate.
  await expect(page).toHaveURL(/estimate_id=/);
  await expectTold(page, 'Your draft was added');
  await saveEstimate(page);
  // the server refuses the question as long as there is no drawing
  const drawn = () =>
    laptop
      .ask<{ elements?: string }>('/estimates/scheme', { lead_id: 20068 })
      .catch(() => undefined);
  await expect.poll(async () => (await drawn())?.elements).toContain('objects');
  await expect.poll(() => isHeld(page)).toBe(false);
});

for (const [what, isReopened, isChanged] of [
  ['a drawing that is made after a desk has saved the draft joins the estimate', false, false],
  ['so does one when the estimate is opened', true, false],
  ['so does one that replaces the drawing with which the desk has saved the draft', true, true],
] as const)
  test(what, async ({ page, company }) => {
    const laptop = await new Office(company.port, 'olivia.hart').signIn();
    const lead = { client_id: 10036, lead_id: 20068 };
    type Draft = Estimate & { presave_scheme?: object };
    // Reads the draft as the server has it. The tests wait on this before the desk saves, or the
    // desk would copy a draft that lacks the line or the drawing.
    const drafted = async () =>
      (await laptop.ask<{ lead: { estimate?: Draft } }>('/estimates/getDraftEstimate', lead)).lead
        .estimate;
    const lines = async () => (await drafted())?.estimates_service;
    await page.goto(NEW);
    await button(page, 'Crown cleaning').click();
    await page.locator('#servTotal').fill('500');
    await button(page, 'Save').click();
    await expect.poll(lines).toHaveLength(1);
    if (isChanged) {
      await takeScreenAndDraw(page);
      await expect.poll(async () => (await drafted())?.presave_scheme).toBeTruthy();
    }
    const { estimates_service, presave_scheme } = (await drafted())!;
    const draft = { ...lead, estimates_service, presave_scheme };
    // The desk saves the lines, and in the last case the drawing as well, while the page still
    // shows the draft.
    const { estimate_id } = await laptop.ask<{ estimate_id: number }>('/estimates/save', draft);
    const saved = async () =>
      (await laptop.get<{ data: Estimate }>(`/estimates/fetch/${estimate_id}`)).data.files;
    const before = await saved();

    await (isChanged ? drawAgain(page) : takeScreenAndDraw(page));
    await expectStored(page);
    if (isReopened) {
      // The page may be left only after the device has noted this, because the note has to outlive
      // the reload.
      await expect.poll(() => keysWith(page, 'partedAt')).not.toEqual([]);
      if (isChanged) {
        // the server doesn't say at first whose drawing is the latest one
        const silence = page.waitForResponse('**/estimates/scheme');
        await page.route('**/estimates/scheme', (route) => route.fulfill(FAULT));
        await page.goto(NEW);
        await silence;
        await settled(page);
        await page.unroute('**/estimates/scheme');
      }
      await page.goto(NEW);
    } else {
      await page.locator('#estimateSubmit').click();
      await button(page, 'Yes').click();
    }
    await expect(page).toHaveURL(/estimate_id=/);
    await expect(way(page, 'Edit')).toBeVisible();
    await saveEstimate(page);
    // Exactly one scheme must be left: a replaced drawing may not stay beside the new one. The
    // next check shows that it is not the file from the desk's save.
    expect(await saved()).toEqual([expect.stringContaining('scheme')]);
    expect(await saved()).not.toEqual(before);
  });

test('two people draw on one scheme: the second one says whose drawing stays', async ({
  page,
  company,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  const read = () => marcus.ask<{ elements: string }>('/estimates/scheme', { lead_id: 20045 });
  const sent = sentDrawings(page);
  await page.goto(WITH_SCHEME);
  for (const [whose, note] of [
    ['saved meanwhile', 'Gate'],
    ['yours', 'Fence'],
  ]) {
    await way(page, 'Edit').click();
    await button(page, 'Edit Scheme').click();
    await expect(page.getByRole('application')).toHaveAttribute('aria-busy', 'false');
    const theirs = JSON.stringify({ objects: { objects: [] }, note });
    // Saved after the page has opened the scheme, so the page's drawing rests on an older one.
    // This upload doesn't go through the page and isn't in the list of sent drawings.
    await marcus.ask('/estimates/presave_scheme', { lead_id: 20045, elements: theirs, image: '' });
    await draw(page);
    const question = page.getByRole('dialog');
    await expect(question).toContainText('Project scheme');
    await question.getByRole('radio', { name: whose }).check();
    await question.getByRole('button', { name: 'Save' }).click();
    await expectStored(page);
    const isTheirs = (await read()).elements === theirs;
    expect(isTheirs).toBe(whose !== 'yours');
  }
  // the first call leaves theirs as it is
  expect(sent).toEqual([0, 1]);
});

test("a drawing that was finished without network doesn't replace a colleague's unasked", async ({
  page,
  context,
  company,
  appUrl,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  const read = () => marcus.ask<{ elements: string }>('/estimates/scheme', { lead_id: 20045 });
  await page.goto(WITH_SCHEME);
  await way(page, 'Edit').click();
  await button(page, 'Edit Scheme').click();
  await expect(page.getByRole('application')).toHaveAttribute('aria-busy', 'false');
  await goOffline(context, appUrl);
  await draw(page);
  await expect(way(page, 'Edit')).toBeEnabled();
  // Only leaves the editor here. The estimate's save waits on the device, and the colleague's
  // drawing reaches the server before it.
  await saveEstimate(page);

  // no estimate has it yet
  const theirs = JSON.stringify({ objects: { objects: [] }, note: 'Gate' });
  await marcus.ask('/estimates/presave_scheme', { lead_id: 20045, elements: theirs, image: '' });
  await goOnline(context);
  await button(page, 'Not saved 1').click();
  await page.getByRole('dialog').getByRole('button', { name: 'What counts' }).click();
  // The question opens on top of the list of waiting changes, which is a dialog too, so the last
  // one is meant.
  const question = page.getByRole('dialog').last();
  await expect(question).toContainText('Project scheme');
  await question.getByRole('radio', { name: 'saved meanwhile' }).check();
  await question.getByRole('button', { name: 'Save' }).click();
  await expect(page.locator('#usWaiting')).toBeHidden();
  expect((await read()).elements).toBe(theirs);
});

test('a saved estimate loses its scheme with the next save', async ({ page }) => {
  await page.goto(WITH_SCHEME);
  await drawAgain(page);
  await expectStored(page);
  await way(page, 'Edit').click();
  await button(page, 'Delete').click();
  await button(page, 'Yes').click();
  await page.locator('#schemeBack').click();
  // Deleting alone is not the end of it for a saved estimate; the test saves before it expects
  // "Add" on a fresh load.
  await saveEstimate(page);
  await page.goto(WITH_SCHEME);
  await expect(way(page, 'Add')).toBeVisible();
});

test('a scheme that was made on the web can only be replaced', async ({ page }) => {
  await page.goto(WITH_SCHEME_OF_WEB);
  await way(page, 'Edit').click();
  await button(page, 'Edit Scheme').click();
  await expect(page.getByText('was created on the web version')).toBeVisible();
  await button(page, 'Yes').click();
  await button(page, 'Take a screen').click();
  await draw(page);
  await expectStored(page);
});

test('a refused drawing is told, and can be sent again', async ({ page }) => {
  // Holds the server's answer back until the test is ready to look for the message.
  const answer = Promise.withResolvers<void>();
  await page.route(UPLOAD, async (route) => {
    await answer.promise;
    await route.fulfill({ status: 422, json: { message: 'The disk is full' } });
  });
  await page.goto(NEW);
  await takeScreenAndDraw(page);
  answer.resolve(); // its message doesn't stay for long
  await expect(page.getByText('The disk is full')).toBeVisible();
  await page.unroute(UPLOAD);
  await page.reload();
  // The refused drawing is still on the device and is offered for restoring, so the client needn't
  // draw it anew.
  await way(page, 'Restore').click();
  await draw(page);
  await expectStored(page);
});

test('nobody waits for an upload that hangs, and its late answer finds its own estimate', async ({
  page,
}) => {
  const answer = Promise.withResolvers<void>();
  await page.route(UPLOAD, async (route) => {
    await answer.promise;
    await route.continue();
  });
  await page.goto(NEW);
  await takeScreenAndDraw(page);
  await expect(way(page, 'Edit')).toBeDisabled();

  // to another estimate, without loading the app anew
  await page.evaluate((address) => {
    // `pushState` doesn't tell the page of a change, but going back does. With the address pushed
    // twice, the step back lands on the same address and fires `popstate`, so the app changes
    // estimates without a reload.
    history.pushState(null, '', address);
    history.pushState(null, '', address);
    history.back();
  }, WITH_SCHEME);
  await expect(way(page, 'Edit')).toBeEnabled();
  // Listened for before the upload is released. The request must name lead 20068, to which the
  // drawing belongs, though the screen shows lead 20045 by now.
  const drafted = page.waitForRequest('**/estimates/setEstimateDraftField');
  answer.resolve();
  expect((await drafted).postDataJSON()).toMatchObject({ lead_id: 20068 });
  await expectStored(page);
  await page.goto(NEW);
  await expectStored(page);
});

test('a dead network soon lets the estimate be saved, with its drawing', async ({
  page,
  context,
}) => {
  // Has to come before the page loads, so that the app's timers run on the clock that the test
  // moves.
  await context.clock.install();
  await page.goto(WITH_SCHEME);
  await way(page, 'Edit').click();
  await button(page, 'Edit Scheme').click();
  await expect(page.getByRole('application')).toHaveAttribute('aria-busy', 'false');
  const hangs = page.waitForRequest('**/estimates/scheme');
  // A handler that neither answers nor continues leaves the request hanging. That differs from
  // being offline, where requests fail at once.
  await context.route(/:3000\/app\//, () => undefined);
  await draw(page);
  await hangs;
  await expect(page.locator('#estimateSubmit')).toBeDisabled();
  // Goes 14 seconds ahead in steps of one, which lets the page react between them. After that the
  // submit button must work again although no answer has come.
  for (let second = 0; second < 14; second++) await page.clock.runFor(1000);
  await saveEstimate(page);

  await context.unroute(/:3000\/app\//);
  const saved = page.waitForRequest('**/estimates/save');
  for (let second = 0; second < 16; second++) await page.clock.runFor(1000);
  // The picture is inside the save as a data URL, so the drawing arrives even though its own
  // upload never got through.
  expect((await saved).postDataJSON().presave_scheme.result).toMatch(/^data:image/);
});
