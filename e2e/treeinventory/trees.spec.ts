/*
 * Takes one user through the work with trees in the browser: recording them in projects, drawing
 * on a survey, and turning selected trees into the lines of an estimate. Many tests intercept
 * requests to delay, fail or hold them, so that a step falls exactly into the moment under test.
 * Waits for a request or response are therefore set up before the action that causes it, and
 * routes are removed before the page should recover. A colleague's direct requests to the server
 * supply changes from outside and show what it has stored.
 */
import type { Page, Request } from '@playwright/test';
import type { TreeInventoryData } from '../../server/treeinventory/records.ts';
import { keysWith } from '../device.ts';
import {
  answer,
  expect,
  expectTold,
  FAULT,
  holdNext,
  offlineNote,
  settled,
  signIn,
  test,
} from '../fixtures.ts';
import { coloursIn, coloursOn, fingerOn, mapOn, type Offset, openTrees } from '../maps/map-page.ts';
import { add, file, saveInEditor } from '../media/strip.ts';
import { Office } from '../office.ts';

/** Taps the map at these fractions of its width and height. */
async function tapMap(page: Page, ...places: [x: number, y: number][]): Promise<void> {
  // The box is measured at the time of the call, so fractions hold for whatever size the map has.
  // On a map 400 pixels wide, x = 0.5 clicks 200 pixels from its left edge.
  const map = (await page.locator('wmap').boundingBox())!;
  for (const [x, y] of places) {
    await page.mouse.click(map.x + x * map.width, map.y + y * map.height);
    await page.waitForTimeout(400); // two taps in a row would zoom in
  }
}

const selected = (page: Page) => page.locator('#treeList .tree-row._selected');

/** Makes an estimate from the trees on the map, for this lead or for a new one. */
async function makeEstimate(page: Page, lead?: number): Promise<void> {
  await page.locator('#treeEstimate').click();
  // Without a lead, the choice that the dialog starts with stays as it is.
  if (lead) await page.locator(`#treeEstimateLead${lead}`).click();
  await page.locator('#treeEstimateSelect').click();
}

test('trees are recorded in a new project, and each has a number of its own', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/profile/10003');
  await page.locator('#clientMenu').click();
  await page.locator('.popmenu').getByText('Tree inventory').click();
  await page.locator('#treeInventoryAdd').click();
  await page.locator('#treeProjectSave').click();
  await expectTold(page, 'Please fill in required fields');
  await page.getByLabel('Title').fill('Back yard');
  const address = page.locator('lib-modal selector-address input').first();
  const street = await address.inputValue();
  await address.fill('');
  await address.fill(street); // typed, so nobody has said where it lies
  const saved = page.waitForRequest('**/treeinventory/save_project');
  // The double click tries to save twice. A second project would show up further down, where the
  // list of this client must hold exactly one.
  await page.locator('#treeProjectSave').dblclick();
  expect((await saved).postData()).toMatch(/name="tis_lat"\s+44\./);
  await expect(page).toHaveURL(/tree_inventory_scheme\/\d+\?clientId=10003$/);

  // an address that nobody finds leaves the project where it was
  await page.locator('#treeProjectEdit').click();
  await page.getByLabel('Title').fill('Back yard, west');
  await address.fill('7 Nowhere Lane, Nowhere, ON');
  const edited = page.waitForRequest('**/treeinventory/save_project');
  await page.locator('#treeProjectSave').click();
  expect((await edited).postData()).toMatch(/name="tis_lat"\s+44\./);
  await expect(page.getByText('Back yard, west')).toBeVisible();

  // one that takes long to be found is waited for
  const [, latitude] = /name="tis_lat"\s+(\S+)/.exec((await edited).postData()!)!;
  await page.locator('#treeProjectEdit').click();
  await page.route('**/geocode/json*', async (route) => {
    await page.waitForTimeout(3500);
    await route.continue();
  });
  await address.fill('9 Elm Street, Fernhollow, ON');
  const found = page.waitForRequest('**/treeinventory/save_project');
  await page.locator('#treeProjectSave').click();
  expect((await found).postData()).toMatch(/name="tis_lat"\s+44\./);
  // A save that did not wait the 3.5 seconds for the new address would still send the old
  // latitude, which also begins with 44. Only this check tells the two apart.
  expect((await found).postData()).not.toContain(latitude);
  await page.unroute('**/geocode/json*');

  // whoever leaves without saving while the address is looked up keeps the project as it was
  const lookUp = Promise.withResolvers<void>();
  await page.route('**/geocode/json*', (route) => lookUp.promise.then(() => route.continue()));
  await page.locator('#treeProjectEdit').click();
  await page.getByLabel('Title').fill('Front yard');
  await address.fill('12 Elm Street, Fernhollow, ON');
  const isLookedUp = page.waitForRequest('**/geocode/json*');
  await page.locator('#treeProjectSave').click();
  // Leaving has to happen while the look-up is under way. Without this wait the dialog might close
  // before the request has gone out, and the test would miss the case.
  await isLookedUp;
  await page.locator('#closeBtn').click();
  await answer(page, 'Yes');
  // Lets the look-up finish only after the user has left. If it still led to a save, the project
  // would be called "Front yard" and the check of the list for "Back yard" would fail.
  lookUp.resolve();

  await page.locator('#treeAddFirst').click();
  await add(page.locator('wnform'), file('notes.txt', 'text/plain', 'no picture'));
  await expect(page.getByText('This kind of file cannot be attached')).toBeVisible();
  await page.getByLabel('Cost').fill('1234.5');
  await page.locator('#treeSave').click();
  await expect(page.locator('#treeList')).toContainText('$ 1,234.50');
  await page.locator('#treeAdd').click();
  const number = page.getByLabel('Tree #');
  await expect(number).toHaveValue('2');
  // The number 1 belongs to the first tree, so the server's project may not take it twice and the
  // form stays open. That lets the same form go on to 7 after the question about leaving is
  // declined.
  await number.fill('1');
  await page.locator('#treeSave').click();
  await expect(page.getByText('a tree with the number 1 already')).toBeVisible();
  await number.fill('7');
  await page.locator('#closeBtn').click();
  await expect(page.getByText('Leave without saving your changes?')).toBeVisible();
  await answer(page, 'No');
  await page.locator('#treeSave').click();
  await expect(page.locator('#treeList')).toContainText('Tree #7');

  // a tree that is deleted in another tab leaves this one once the server refuses to delete it again
  const other = await page.context().newPage();
  await other.goto(page.url());
  // The other tab deletes first, while this one still lists the tree. Both must end with one row,
  // the tree with the number 1.
  for (const tab of [other, page]) {
    await tab.bringToFront();
    await tab.locator('#treeList .tree-row', { hasText: '#7' }).getByLabel('Menu').click();
    await tab.locator('.popmenu').getByText('Delete').click();
    await answer(tab, 'Yes');
    await expect(tab.locator('#treeList .tree-row')).toHaveCount(1);
  }
  await other.close();

  await page.goBack();
  await expect(page.locator('#treeInventoryList [role=listitem]')).toHaveText([/Back yard/]);

  // a new project opens by itself, but not for somebody who has left before it came
  const gate = Promise.withResolvers<void>();
  // Holds the loading of the project until the gate opens, which leaves time to go back to the
  // client before the copy arrives.
  await page.route('**/Treeinventory/fetch/*', (route) =>
    gate.promise.then(() => route.continue()),
  );
  const isFetch = (request: Request) => request.url().includes('/Treeinventory/fetch/');
  await page.locator('#treeInventoryList').getByLabel('Copy').click();
  const asked = page.waitForRequest(isFetch);
  await page.locator('#treeProjectSave').click();
  await asked;
  await page.goBack();
  await expect(page).toHaveURL(/client\/profile/);
  // Set up before the gate opens, since a response that came earlier would be missed. Waiting for
  // `finished` as well means that the body has arrived before the page is checked.
  const late = page.waitForResponse((response) => isFetch(response.request()));
  gate.resolve();
  await (await late).finished();
  // the copy is in the list, which would be gone if the project had opened
  await page.locator('#clientMenu').click();
  await page.locator('.popmenu').getByText('Tree inventory').click();
  await expect(page.locator('#treeInventoryList [role=listitem]')).toHaveCount(2);
});

test('whoever goes on right after a save finds what was saved, and the next number for a tree', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/tree_inventory_scheme/90001?clientId=10026');
  let isSaved = false;
  // Notes the save and passes the request on. From then on the fetch route below leaves its
  // requests unanswered, so whatever the page shows after a save has to come from what it already
  // holds.
  await page.route(/treeinventory\/save/, (route) => {
    isSaved = true;
    return route.fallback();
  });
  // the line is too slow to load the project again
  await page.route('**/Treeinventory/fetch/*', (route) => (isSaved ? undefined : route.fallback()));
  const tree = page.locator('#treeList .tree-row', { hasText: 'Tree #2' }).locator('.tree-open');
  for (const [opener, label, save] of [
    [tree, 'Note', '#treeSave'],
    [page.locator('#treeProjectEdit'), 'Title', '#treeProjectSave'],
  ] as const) {
    // Lets the project load normally again until the next save of this round.
    isSaved = false;
    await opener.click();
    await page.getByLabel(label).fill('Old oaks');
    await page.locator(save).click();
    await expect(page.getByRole('dialog')).toHaveCount(0);
    await opener.click();
    await expect(page.getByLabel(label)).toHaveValue('Old oaks');
    await page.locator('#closeBtn').click();
  }
  await expect(page.locator('.tree-project')).toContainText('Old oaks');
  // The flag is still set from the last round, so the project cannot load here either. The 8 can
  // be offered only if the page counts the tree with the number 7 that it has just saved.
  for (const number of ['7', '8']) {
    await page.locator('#treeAdd').click();
    await expect(page.getByLabel('Tree #')).toHaveValue(number);
    await page.locator('#treeSave').click();
    await expect(page.locator('#treeList')).toContainText(`Tree #${number}`);
  }
});

test('a tree whose form was open when the app ended stands where it was begun', async ({
  page,
}) => {
  const note = page.getByLabel('Note');
  const begunElsewhere = page.getByText('begun this tree at another place');
  // Resting a finger on the map opens the form for a new tree at that place. The offsets count
  // from the middle of the map.
  const restOn = async (place: Offset) => {
    const finger = await fingerOn(mapOn(page), place);
    await finger.rest();
    await finger.lift();
    await expect(note).toBeVisible();
  };
  const save = async () => {
    const saved = page.waitForRequest('**/treeinventory/save');
    await page.locator('#treeSave').click();
    await expect(note).toHaveCount(0);
    // Takes the latitude out of the form data that was sent, where the value follows the field's
    // name after white space.
    return Number(/name="ti_lat"\s+(\S+)/.exec((await saved).postData()!)![1]);
  };
  await signIn(page, 'olivia.hart');
  const latitudes: number[] = [];
  for (const startsOver of [false, true]) {
    // The rounds use different sides, so that the second one does not touch the tree that the
    // first has recorded.
    const east = startsOver ? -100 : 100; // beside the first tree
    await openTrees(page);
    await restOn([east, -150]);
    await note.fill('Hollow');
    await expect(begunElsewhere).toBeHidden();
    // The note has to be kept on the device before the page is opened anew, or there would be
    // nothing to bring back.
    await expect.poll(() => keysWith(page, 'Hollow')).not.toEqual([]);
    await openTrees(page);
    await restOn([east, 150]);
    await expect(begunElsewhere).toBeVisible();
    await expect(note).toHaveValue('Hollow');
    if (startsOver) await page.getByRole('button', { name: 'Start over' }).click();
    await expect(note).toHaveValue(startsOver ? '' : 'Hollow');
    latitudes.push(await save());
  }
  // The first round keeps the begun tree, at y = -150, and the second starts over at y = 150. The
  // upper place lies further north on the map, so the first latitude must be larger.
  expect(latitudes[0]! - latitudes[1]!).toBeGreaterThan(0.0002);

  // at the same place, the user might take it for the form of the next tree
  for (const isBack of [false, true]) {
    await openTrees(page);
    await page.locator('#treeAdd').click();
    await expect(note).toHaveValue(isBack ? 'Ivy' : '');
    await expect(page.getByText('What you had entered is here again')).toHaveCount(Number(isBack));
    await note.fill('Ivy');
    await expect.poll(() => keysWith(page, 'Ivy')).not.toEqual([]);
  }
});

test('the list stays where it is when a tree in it is deleted', async ({ page, company }) => {
  await company.addTrees(10030, 60);
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/tree_inventory/10030');
  await page.getByRole('button', { name: 'Forest' }).click();
  const tree = (number: number) =>
    page
      .locator('#treeList .tree-row')
      .filter({ has: page.getByText(`Tree #${number}`, { exact: true }) });
  await expect(tree(1)).toBeInViewport();
  const box = page.locator('#treeList .scroll-box');
  // Half of 60 rows lie above this position, which brings the tree with the number 31 into view.
  // After its deletion number 32 must be visible; a list that jumped back to its top would show
  // the first trees instead.
  await box.evaluate((list) => (list.scrollTop = list.scrollHeight / 2));
  await expect(tree(31)).toBeInViewport();
  await tree(31).getByLabel('Menu').click();
  await page.locator('.popmenu').getByText('Delete').click();
  await answer(page, 'Yes');
  await expect(tree(31)).toHaveCount(0);
  await expect(tree(32)).toBeInViewport();
});

test("what anybody draws on a project's survey is on the map", async ({ page, companyPort }) => {
  await signIn(page, 'olivia.hart');
  const map = await openTrees(page);
  // Reads the colour at one point, 80 pixels to the right of the middle. It shows the ground at
  // first, and something else once the survey has been turned.
  const besideSurvey = async () => (await coloursOn(map, [80, 0]))[0];
  await settled(page);
  const ground = await besideSurvey();
  await page.locator('#treeProjectEdit').click();
  await page.locator('lib-modal photo-tile button').click();
  await page.locator('#galleryEdit').click();
  await page.locator('#ieRotateCanvas').click();
  await saveInEditor(page);
  await page.locator('#treeProjectSave').click();
  await expect.poll(besideSurvey).not.toBe(ground);
  await settled(page); // the server has her picture before his

  const marcus = await new Office(companyPort, 'marcus.lind').signIn();
  const { data } = await marcus.get<{ data: TreeInventoryData }>('/Treeinventory/fetch/10026');
  // The browser draws the red picture, as it has a canvas. The bytes come back as a plain array of
  // numbers, which `evaluate` can hand over, and are packed into a file again below.
  const red = await page.evaluate(async () => {
    const canvas = new OffscreenCanvas(900, 900);
    const pen = canvas.getContext('2d')!;
    pen.fillStyle = 'red';
    pen.fillRect(0, 0, 900, 900);
    return [...new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer())];
  });
  const form = new FormData();
  form.append('file', new Blob([new Uint8Array(red)], { type: 'image/png' }), 'survey.png');
  // The picture is saved over the survey that the project names at this moment, with the first
  // character of its path left out.
  form.append('file_url', data.client.schemes[0]!.tis_overlay_path.slice(1));
  const headers = { authorization: marcus.token };
  const url = `http://127.0.0.1:${companyPort}/app/paint/save`;
  expect((await fetch(url, { method: 'POST', headers, body: form })).ok).toBe(true);
  await page.reload();
  await expect.poll(besideSurvey).toBe('#ff0000');
});

test('a project is copied with what the user has just drawn on its survey', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/tree_inventory/10026');
  await page.locator('#treeInventoryList').getByLabel('Copy').click();
  await page.locator('lib-modal photo-tile button').click();
  await page.locator('#galleryEdit').click();
  await page.locator('#ieRotateCanvas').click();
  // Has to be in place before the editor saves, because it catches the next upload. With the
  // upload held back, the server cannot have the new drawing when the project is copied.
  const drawing = holdNext(page, '**/paint/save');
  await saveInEditor(page);
  await drawing;
  const copied = page.waitForRequest('**/treeinventory/save_project');
  await page.locator('#treeProjectSave').click();
  // The copy must therefore carry the picture itself as a file, rather than rely on the upload
  // that is still held.
  expect((await copied).postData()).toContain('name="tis_overlay"; filename="survey.png"');
  await expect(page).toHaveURL(/tree_inventory_scheme/);
  await (await drawing).continue();
});

test('the trees within a polygon become the lines of an estimate', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  const fetched = '**/Treeinventory/fetch/*';
  await page.route(fetched, (route) =>
    route.request().method() === 'GET' ? route.fulfill(FAULT) : route.continue(),
  );
  await page.goto('/estimator/tree_inventory_scheme/90002?clientId=10030');
  const again = page.getByRole('button', { name: 'Try again' });
  await expect(again).toBeVisible();
  // The fault has to be gone before "Try again" is clicked, or the second load would fail like the
  // first.
  await page.unroute(fetched);
  await again.click();
  await expect(selected(page)).toHaveCount(8);
  await page.locator('#treeFilters').click();
  await page.getByRole('combobox', { name: 'Priority' }).click();
  await page.getByRole('option', { name: 'High' }).click();
  await page.locator('#applyBtn').click();
  await expect(selected(page)).toHaveCount(2);

  await page.locator('#treePolygon').click();
  const map = (await page.locator('wmap').boundingBox())!;
  // Dividing by the height turns 50 pixels into a fraction: on a map 500 pixels high, 0.5 + 0.1
  // gives 0.6. A tap on a pin must not open its tree while a polygon is being drawn.
  await tapMap(page, [0.5, 0.5 + 50 / map.height]); // a pin
  await expect(page.getByRole('dialog')).toHaveCount(0);
  // Whatever the tap on the pin added is removed, so that the polygon consists of the four corners
  // that follow.
  await page.locator('#treePolygonClear').click();
  await tapMap(page, [0.02, 0.02], [0.98, 0.02], [0.98, 0.42], [0.02, 0.42]);
  // The filter has cut the 8 selected trees to 2, and the polygon now leaves one of these.
  await expect(selected(page)).toHaveCount(1);
  // the stem of a pin, the polygon, and the ground
  const places: Offset[] = [
    [0, 61],
    [-150, -60],
    [150, 140],
  ];
  let shown: string[] = [];
  const look = async () => (shown = await coloursOn(mapOn(page), ...places));
  // Waits until the three places have three different colours. Otherwise a blank map could match a
  // blank picture. `shown` keeps the last colours read, for the comparison with the picture that
  // is sent.
  await expect.poll(async () => new Set(await look()).size).toBe(3);
  await page.locator('#treePolygonEstimate').click();
  await page.locator('#treeEstimateLead20051').click();
  const made = page.waitForRequest('**/treeinventory/create_estimate');
  await page.locator('#treeEstimateSelect').click();
  const { screen_map } = (await made).postDataJSON();
  const { width } = page.viewportSize()!;
  // The picture of the map that goes with the estimate must have the same colours at the same
  // places as the screen had.
  expect(await coloursIn(page, screen_map, width, places)).toEqual(shown);
  await expect(page).toHaveURL(/estimate\/create.*lead_id=20051/);
  await expect(page.locator('body')).toContainText('Tree #3');
  await expect(page.locator('body')).toContainText('$ 650.00');
  await expect(page.locator('estimate-files img')).toHaveCount(1);

  await page.locator('#estimateSubmit').click();
  await page.waitForURL(/navigation/);
  await page.goto('/estimator/tree_inventory_scheme/90002?clientId=10030');
  // Only the tree within the polygon became part of the estimate, so its history names the lead
  // while that of another tree stays empty.
  for (const [tree, found] of [
    ['Tree #3', '#20051'],
    ['Tree #1', 'no Estimates'],
  ]) {
    await page.locator('#treeList .tree-row', { hasText: tree }).getByLabel('Menu').click();
    await page.locator('.popmenu').getByText('History').click();
    await expect(page.getByRole('dialog')).toContainText(found);
    await page.locator('#closeBtn').click();
  }
});

test('an estimate that is made again for fewer trees asks what becomes of the others', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  const make = () => makeEstimate(page, 20051);
  // Matches the whole text, so a longer text that merely mentions a tree is not counted as a line.
  const lines = page.getByText(/^Tree #\d+$/);
  await page.goto('/estimator/tree_inventory_scheme/90002?clientId=10030');
  await expect(selected(page)).toHaveCount(8);
  await make();
  await expect(page).toHaveURL(/estimate\/create/);
  await expect(lines).toHaveCount(8);

  await page.goto('/estimator/tree_inventory_scheme/90002?clientId=10030');
  await expect(selected(page)).toHaveCount(8);
  await page.locator('#treeFilters').click();
  await page.getByRole('combobox', { name: 'Priority' }).click();
  await page.getByRole('option', { name: 'High' }).click();
  await page.locator('#applyBtn').click();
  await expect(selected(page)).toHaveCount(2);
  await make();
  // The estimate has 8 lines and now 2 trees are chosen, so the question must list the other 6.
  // Applying it removes their lines.
  await expect(page.locator('#changedTrees li')).toHaveCount(6);
  await page.locator('.modal-footer #applyBtn').last().click();
  await expect(page).toHaveURL(/estimate\/create/);
  await expect(lines).toHaveCount(2);
  // Loading the page anew shows that the 6 lines are gone for good and not just from the view.
  await page.reload();
  await expect(lines).toHaveCount(2);
});

test('lines that were removed from an estimate come back only if the user wants their trees', async ({
  page,
  companyPort,
}) => {
  await signIn(page, 'olivia.hart');
  const lines = page.getByText(/^Tree #\d+$/);
  const make = async (count: number) => {
    await page.goto('/estimator/tree_inventory_scheme/90002?clientId=10030');
    await expect(selected(page)).toHaveCount(count);
    await makeEstimate(page, 20051);
  };
  await make(8);
  await expect(lines).toHaveCount(8);
  for (const count of [7, 6]) {
    // The answer is awaited before the round ends. Without that, the page could be left while a
    // deletion is still on its way, and the counts further down would be wrong.
    const isSent = page.waitForResponse('**/estimates/deleteEstimateDraftItem');
    await page.locator('[id^=estimateLineMenu]').first().click();
    await page.locator('.popmenu').getByText('Delete').click();
    await answer(page, 'Yes');
    await expect(lines).toHaveCount(count);
    await isSent;
  }

  const marcus = await new Office(companyPort, 'marcus.lind').signIn();
  // A ninth tree that never had a line. It must join the estimate by itself, while the question
  // names only the two trees whose lines were removed.
  const tree = { ti_tree_number: '9', ti_tree_priority: 'low', ti_lat: 43.6, ti_lng: -79.4 };
  await marcus.ask('/treeinventory/save', { ...tree, ti_client_id: 10030, ti_tis_id: 90002 });
  await make(9);
  const missing = page.locator('#missingTrees').getByRole('checkbox');
  await expect(missing).toHaveCount(2);
  // One of the two removed lines is turned down. The 6 lines left, the one brought back and the
  // one of the new tree make 8.
  await missing.first().uncheck();
  await page.getByRole('button', { name: 'Yes' }).click();
  await expect(page).toHaveURL(/estimate\/create/);
  await expect(lines).toHaveCount(8);
  await expect(lines.filter({ hasText: '#9' })).toBeVisible();
});

test('an estimate of chosen trees that is made again gets no others without a question', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  const lines = page.getByText(/^Tree #\d+$/);
  const missing = page.locator('#missingTrees').getByRole('checkbox');
  // The full selection of 8 is awaited first, because a count of 2 says something about the filter
  // only once the project has loaded.
  const choose = async () => {
    await expect(selected(page)).toHaveCount(8);
    await page.locator('#treeFilters').click();
    await page.getByRole('combobox', { name: 'Priority' }).click();
    await page.getByRole('option', { name: 'High' }).click();
    await page.locator('#applyBtn').click();
    await expect(selected(page)).toHaveCount(2);
  };
  const decline = async (trees: number) => {
    await makeEstimate(page, 20051);
    await expect(missing).toHaveCount(trees);
    // Exact, as a name otherwise matches any button that has "no" somewhere in its label.
    await page.getByRole('button', { name: 'No', exact: true }).click();
    await expect(page).toHaveURL(/estimate\/create/);
  };
  await page.goto('/estimator/tree_inventory_scheme/90002?clientId=10030');
  await choose();
  await makeEstimate(page, 20051);
  await expect(lines).toHaveCount(2);

  await page.goBack();
  await expect(selected(page)).toHaveCount(8);
  // Going back has selected the 8 trees again, but the estimate was made for 2. The other 6 are
  // asked about, and declining leaves the 2 lines.
  await decline(6);
  await expect(lines).toHaveCount(2);

  const isSent = page.waitForResponse('**/estimates/deleteEstimateDraftItem');
  await page.locator('[id^=estimateLineMenu]').first().click();
  await page.locator('.popmenu').getByText('Delete').click();
  await answer(page, 'Yes');
  await isSent;
  await page.goBack();
  await choose();
  // One of the two chosen trees has lost its line, so the question is about that one alone, and
  // the estimate keeps a single line.
  await decline(1);
  await expect(lines).toHaveCount(1);
});

test('an estimate whose answer was lost is made once, and follows a price that was corrected since', async ({
  page,
  companyPort,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/tree_inventory_scheme/90001?clientId=10026');
  const path = '/treeinventory/create_estimate';
  await page.route(
    `**${path}`,
    async (route) => {
      // The request does reach the server, which makes the estimate, but the page gets a failed
      // connection in place of the answer. `times: 1` lets later attempts through.
      await route.fetch({ url: `http://127.0.0.1:${companyPort}/app${path}` });
      await route.abort();
    },
    { times: 1 },
  );
  await makeEstimate(page);
  await expectTold(page, 'check your internet connection');
  await page.reload(); // the phone has ended the app

  await page.locator('#treeList .tree-row', { hasText: 'Tree #2' }).locator('.tree-open').click();
  await page.getByLabel('Cost').fill('999');
  await page.locator('#treeSave').click();
  await expect(page.locator('#treeSave')).toHaveCount(0);

  // a colleague corrects another tree while the estimate is made
  const marcus = await new Office(companyPort, 'marcus.lind').signIn();
  const inventory = async () =>
    (await marcus.get<{ data: TreeInventoryData }>('/Treeinventory/fetch/10026')).data.client;
  // A lead without an estimate is one on which the estimate has been begun but not saved.
  const free = async () => (await inventory()).leads.filter(({ estimate_id }) => !estimate_id);
  const { lead_id } = (await free())[0]!;
  // Marks the lead of the lost attempt with an estimator, by which it can be recognised at the
  // end.
  await marcus.ask('/leads/assign_lead', { lead_id, lead_estimator: 2 });
  await page.route(
    `**${path}`,
    async (route) => {
      const { work_types: _, ...tree } = (await inventory()).schemes[0]!.points[2]!;
      // The new price is stored before the request goes on, so the server makes the estimate with
      // a price that the page has not seen. Both 999 and 888 must then be shown as changes.
      await marcus.ask('/treeinventory/save', { ...tree, ti_cost: 888, ti_stump_cost: 0 });
      await route.continue();
    },
    { times: 1 },
  );
  await makeEstimate(page);
  await page.getByRole('radio', { name: /^saved meanwhile Marcus Lind/ }).check();
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(page.locator('#changedTrees')).toContainText('$ 999.00');
  await expect(page.locator('#changedTrees')).toContainText('$ 888.00');
  await page.locator('#applyBtn').click();
  await expect(page).toHaveURL(/estimate\/create/);
  await expect(page.locator('body')).toContainText('$ 999.00');

  // Exactly one free lead, and the marked one: the second attempt has used what the first had
  // made. A second lead would make the lists differ in length.
  expect(await free()).toMatchObject([{ lead_estimator: 2 }]);
});

test('an estimate that the editor could not open is opened at the next try, and not made again', async ({
  page,
  companyPort,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/tree_inventory_scheme/90001?clientId=10026');
  // the line dies right after the answer
  const creation = '**/treeinventory/create_estimate';
  const rest = '**/app/**';
  // Once the creation is asked for, later requests to the server fail, but this one still goes
  // through. The estimate exists and the page knows it, yet the editor cannot load.
  await page.route(creation, async (route) => {
    await page.route(rest, (later) => later.abort());
    await route.continue();
  });
  await makeEstimate(page);
  await expectTold(page, 'You are in offline mode');
  await page.unroute(creation);
  await page.unroute(rest);
  // The page must have noticed that the connection is back before the next try.
  await expect(offlineNote(page)).toBeHidden();

  await makeEstimate(page);
  await expect(page).toHaveURL(/estimate\/create/);
  await expect(page.getByText(/^Tree #\d+$/).first()).toBeVisible();
  const marcus = await new Office(companyPort, 'marcus.lind').signIn();
  const free = async () => {
    const { data } = await marcus.get<{ data: TreeInventoryData }>('/Treeinventory/fetch/10026');
    return data.client.leads.filter(({ estimate_id }) => !estimate_id);
  };
  // Two tries have left one lead without a saved estimate, so the second opened what the first had
  // made.
  expect(await free()).toHaveLength(1);

  // once it has been open, "New" is another one
  await page.goto('/estimator/tree_inventory_scheme/90001?clientId=10026');
  await makeEstimate(page);
  await expect(page).toHaveURL(/estimate\/create/);
  expect(await free()).toHaveLength(2);
});
