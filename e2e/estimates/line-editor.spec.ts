/*
 * Exercises the editor of a single estimate line: its price calculation, its fields, its photos,
 * and what survives when a tab is reloaded, closed or cut off. Before each test the user is signed
 * in and the same new estimate is opened, so tests start from `EDITOR` and add their own lines.
 * Pages of one browser context share local storage, which is how a new page stands in for an app
 * that was restarted. Tests that end or reload a page therefore first poll the device until the
 * state they rely on has been written. Requests are held back with promises where the order of an
 * answer and a user action matters.
 */
import type { Page } from '@playwright/test';
import { keysWith } from '../device.ts';
import { answer, expect, expectSignedIn, signIn, test } from '../fixtures.ts';
import {
  add,
  expectDrawn,
  goOffline,
  goOnline,
  pdf,
  photo,
  saveInEditor,
  tiles,
} from '../media/strip.ts';

const EDITOR = '/estimator/estimate/create?type=estimate&client_id=10002&lead_id=20072';

const lines = (page: Page) => page.locator('estimate-line');
const total = (page: Page) => page.locator('#servTotal');

/** Adds a service that is offered with one tap, which opens its editor. */
async function addService(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name, exact: true }).click();
  // The heading shows that the line's editor has opened; callers go on to fill its fields at once.
  await expect(page.getByRole('heading', { name, level: 2 })).toBeVisible();
}

async function choose(page: Page, field: string, name: string): Promise<void> {
  await page.getByRole('combobox', { name: field }).click();
  await page.getByRole('dialog').getByText(name, { exact: true }).click();
}

test.beforeEach(async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto(EDITOR);
});

test('a service gets its price from the work that it takes @wide', async ({ page }) => {
  await addService(page, 'Crown cleaning');
  await page.getByRole('switch', { name: 'Calc.' }).check();
  // Starts the calculation from nothing, so the sums below come from the values entered here and
  // the counters begin at 0.
  await page.getByRole('button', { name: 'Clear all calculation' }).click();
  await page.getByLabel('Hours (h)').fill('8');
  await page.getByLabel('Travel (h)').fill('1');

  await page.getByRole('button', { name: 'Crew (0)' }).click();
  // Three are added and one CL1 is removed again, which leaves the two that the button counts.
  // Their 756 is spread over 9 hours, 8 of work and 1 of travel.
  for (const crew of ['CL0', 'CL1', 'CL1'])
    await page.getByRole('button', { name: crew }).first().click();
  await page.getByRole('button', { name: 'Delete: CL1' }).last().click();
  await expect(page.getByRole('button', { name: 'Crew (2)' })).toContainText('$ 756.00');

  await page.getByRole('button', { name: 'Vehicles (0)' }).click();
  await page.getByRole('button', { name: 'Add equipment' }).click();
  await choose(page, '1. Vehicle', 'Bucket truck');
  // The second choice replaces the first in slot 1, and the trailer is cleared again, so the
  // counter must stay at one vehicle.
  await choose(page, '1. Vehicle', 'Chip truck');
  await choose(page, '1. Trailer', 'Chipper');
  await page.getByRole('button', { name: 'Clear: 1. Trailer' }).click();
  await page.getByRole('button', { name: '20 in' }).click();
  await expect(page.getByRole('button', { name: 'Vehicles (1)' })).toContainText('$ 396.00');

  await page.getByRole('button', { name: 'Area (0)' }).click();
  await page.getByRole('button', { name: 'Add area' }).click();
  // The counter confirms that the new area exists before its fields are filled. `getByLabel` also
  // matches part of a label, whatever the case, hence the `first()` below.
  await expect(page.getByRole('button', { name: 'Area (1)' })).toBeVisible();
  await page.getByLabel('Cost').first().fill('2');
  await page.getByRole('textbox', { name: 'Area size' }).fill('100');

  await page.getByRole('button', { name: 'Add-ons (0)' }).click();
  await page.getByRole('button', { name: 'Add add-on' }).click();
  await expect(page.getByRole('button', { name: 'Add-ons (1)' })).toBeVisible();
  await page.getByRole('combobox', { name: 'Name' }).click();
  await page.getByRole('dialog').getByRole('option').nth(1).click();
  await page.getByLabel('Rate').fill('4');
  await page.getByLabel('Unit cost').fill('10');

  await page.locator('#servExpenses').click();
  const expenses = page.getByRole('dialog');
  await expect(expenses).toContainText('No expenses added yet');
  await expenses.getByRole('button', { name: 'Add expense' }).click();
  await expenses.getByLabel('Amount').fill('30');
  // Leaving the dialog with Escape must keep the amount: the 30 is part of the cost expected
  // below.
  await page.keyboard.press('Escape');

  // 756 for the crews, 216 overhead, 396 for machines, and 200 + 40 + 30
  await expect(page.locator('#servCompanyCost')).toHaveValue('$ 1,638.00');
  // Half of 1,638 is 819, which gives the suggested 2,457.
  await page.getByLabel('Markup (%)').fill('50');
  await expect(page.getByLabel('MHR ($/h)')).toHaveValue('$ 134.83');
  await expect(page.locator('#servSuggested')).toHaveText('$ 2,457.00');

  // a typed rate stays, and the markup follows it
  await page.getByLabel('MHR ($/h)').fill('91');
  // Two crews for 9 hours make 18 hours, and 18 times 91 is 1,638, exactly the company cost, so
  // nothing is left for markup.
  await expect(page.getByLabel('Markup (%)')).toHaveValue('0.00');
  await page.getByLabel('Markup (%)').fill('50');
  await page.getByRole('button', { name: 'Use the suggested price' }).click();
  await expect(total(page)).toHaveValue('$ 2,457.00');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(lines(page)).toContainText('$ 2,457.00');
});

test('an app that has ended inside a line starts in the estimate', async ({ page, context }) => {
  await addService(page, 'Crown cleaning');
  await total(page).fill('512');
  // The page may be closed only after the price is on the device. The word boundary keeps a longer
  // number such as 5120 from matching.
  await expect.poll(() => keysWith(page, /"price":512\b/)).not.toEqual([]);
  const line = page.url();
  await page.close();

  // A page of the same context finds the same local storage but has a history of its own, much
  // like an app that starts again.
  const next = await context.newPage();
  await next.goto('/');
  await expectSignedIn(next);
  await next.goto(line);
  await expect(lines(next)).toContainText('$ 512.00');
  await expect(next).toHaveURL(EDITOR);
  // Back must lead past the estimate to the dashboard, so the line's address may not stay behind
  // as an entry of its own.
  await next.goBack();
  await expect(next).toHaveURL(/dashboard/);
});

test('a tab that starts anew inside a line returns to its own estimate, whatever another tab has opened', async ({
  page,
  context,
}) => {
  await addService(page, 'Crown cleaning');
  // This tab shares local storage with the first one and opens another client's estimate, so a
  // single shared note of the last opened estimate would send the reloaded tab to the wrong one.
  const other = await context.newPage();
  await other.goto('/estimator/estimate/create?type=estimate&client_id=10036&lead_id=20068');
  await expect(other.locator('#estimateSubmit')).toBeVisible();
  await page.reload();
  await expect(page).toHaveURL(EDITOR);
});

test('a new line stays only if it was changed or saved', async ({ page }) => {
  await addService(page, 'Crown cleaning');
  // Nothing was changed or saved, so going back has to take the new line away.
  await page.goBack();
  await expect(page.getByRole('button', { name: 'Product' })).toBeVisible();
  await expect(lines(page)).toHaveCount(0);

  await addService(page, 'Crown cleaning');
  await total(page).fill('250');
  // A reload instead of Save: the changed price alone must be enough to keep the line.
  await page.reload();
  await expect(lines(page)).toContainText('$ 250.00');
  await lines(page).getByRole('button', { name: 'Crown cleaning' }).click();
  // This time nothing is changed after opening, yet the line stays, because it was already kept
  // before.
  await page.goBack();
  await expect(lines(page)).toContainText('$ 250.00');

  await addService(page, 'Tree removal');
  // The second click of the double click must not add the line again: one line from before and
  // this one make 2.
  await page.getByRole('button', { name: 'Save' }).dblclick();
  await expect(lines(page)).toHaveCount(2);
  await lines(page).getByRole('button', { name: 'Tree removal' }).click();
  // Tree removal was never changed, but it was saved, so leaving it untouched must not remove it
  // the way the first line was removed.
  await page.goBack();
  await expect(lines(page)).toHaveCount(2);
});

test("an expense that is typed while the server's draft arrives stays", async ({
  page,
  companyPort,
}) => {
  await addService(page, 'Crown cleaning');
  // Waits for the answer to the very request that carried 250, so that the server's draft contains
  // the figure that is replaced below.
  const kept = page.waitForResponse((response) =>
    /"service_price":250\b/.test(response.request().postData() ?? ''),
  );
  await total(page).fill('250');
  await kept;
  // the device must have noted it too: what it takes for unsent wins over the server's draft
  await expect(async () => {
    expect(await keysWith(page, /"price":250\b/)).not.toEqual([]);
    expect(await keysWith(page, '"isSent":true')).not.toEqual([]);
  }).toPass();
  const gate = Promise.withResolvers<void>();
  // The draft is fetched at once but held until the gate opens, and its price is changed from 250
  // to 300. The new figure makes it visible when the late draft has been applied.
  await page.route('**/getDraftEstimate', async (route) => {
    // The request is sent directly to the company's server port under the same path.
    const url = `http://127.0.0.1:${companyPort}${new URL(route.request().url()).pathname}`;
    const response = await route.fetch({ url });
    await gate.promise;
    const body = (await response.text()).replaceAll('"service_price":250', '"service_price":300');
    await route.fulfill({ response, body });
  });
  await page.reload();
  await lines(page).getByRole('button', { name: 'Crown cleaning' }).click();
  await page.getByRole('switch', { name: 'Calc.' }).check();
  await page.locator('#servExpenses').click();
  // The dialog is already open before the draft is released, which is the moment this test is
  // about.
  await expect(page.getByRole('dialog')).toContainText('No expenses added yet');
  gate.resolve();
  // Seeing 300 proves that the draft has arrived; the expense is then added in a dialog that was
  // opened before it.
  await expect(total(page)).toHaveValue('$ 300.00');
  await page.getByRole('button', { name: 'Add expense' }).click();
  await page.getByLabel('Amount').fill('30');
  await page.getByRole('button', { name: 'Done' }).click();
  await expect(page.locator('#servExpenses')).toHaveText('$ 30.00');
});

test('an emptied field counts as 0', async ({ page }) => {
  await page.getByRole('button', { name: 'Product' }).click();
  await page.getByRole('dialog').getByText('Bark mulch').click();
  // The order of the labels fixes the order of the expected values: quantity, cost, price.
  const fields = ['Quantity:', 'Cost:', 'Price:'].map((label) => page.getByLabel(label));
  const values = () => Promise.all(fields.map((field) => field.inputValue()));
  await fields[0].fill('1,250.5');
  await fields[1].fill('2');
  // 1,250.5 times 2 is 2,501.00. Polling allows for the price and the formatting to follow a
  // moment after the input.
  await expect.poll(values).toEqual(['1,250.50', '$ 2', '$ 2,501.00']);
  await fields[0].fill('');
  // Moves the focus out of the emptied quantity, which then shows 0.00 and brings the price down
  // to 0 as well.
  await fields[1].focus();
  await expect.poll(values).toEqual(['0.00', '$ 2', '$ 0.00']);
});

test('a photo reaches its line, also after the user has left it', async ({
  page,
  context,
  appUrl,
}) => {
  const strip = page.locator('line-files');
  const oak = await photo(page, 'oak.jpg');
  await addService(page, 'Crown cleaning');
  const gate = Promise.withResolvers<void>();
  // The upload stands still until the gate opens, so Save closes the line while its photo is still
  // on the way.
  await page.route('**/services/preupload', (route) => gate.promise.then(() => route.continue()));
  await add(strip, oak);
  await page.getByRole('button', { name: 'Save' }).click();
  // Looks for the later request that reports the uploaded file's path for the line. It is awaited
  // from before the gate opens so that it can't slip by.
  const told = page.waitForRequest(
    (request) =>
      request.url().endsWith('/setEstimateDraftService') &&
      /"filepath":"uploads/.test(request.postData() ?? ''),
  );
  gate.resolve();
  await told;
  await lines(page).getByRole('button', { name: 'Crown cleaning' }).click();
  await expectDrawn(strip.locator('img'));

  // without network it waits on the device
  await page.unrouteAll();
  await goOffline(context, appUrl);
  await add(strip, oak, pdf('permit.pdf'));
  // The photo uploaded earlier plus the two files just added make 3.
  await expect(tiles(strip)).toHaveCount(3);
  await page.getByRole('button', { name: 'Save' }).click();
  await lines(page).getByRole('button', { name: 'Crown cleaning' }).click();
  // Both photos are called oak.jpg, so the part about the upload is what singles out the one that
  // was added without network.
  await expectDrawn(
    strip.getByRole('button', { name: 'oak.jpg, Not uploaded yet' }).locator('img'),
  );
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(lines(page)).toBeVisible();
  await goOnline(context);
  await expect(page.locator('#usWaiting')).toBeHidden();
  // After a reload the strip can't show what the old page merely held in memory, so the files must
  // have been stored with the line.
  await page.reload();
  await lines(page).getByRole('button', { name: 'Crown cleaning' }).click();
  await expect(tiles(strip)).toHaveCount(3);
  await expect(strip.getByRole('button', { name: 'Not uploaded yet' })).toHaveCount(0);
  await expectDrawn(strip.locator('img').nth(1));
});

test('a photo outlasts an app that ends during its upload', async ({ page, context }) => {
  await addService(page, 'Crown cleaning');
  // The route is set on the context, not on the page, so that it also holds uploads from the tab
  // that is opened later.
  await context.route('**/services/preupload', () => undefined);
  await add(page.locator('line-files'), await photo(page, 'oak.jpg'));
  // Takes the tab as a parameter because the first page is closed halfway. A missing entry is read
  // as empty text, which lets the last check pass when the whole entry is gone.
  const held = (tab: Page) =>
    tab.evaluate(() => localStorage.getItem('quorvin_uploadRequests') ?? '');
  await expect.poll(() => held(page)).toContain('oak.jpg');
  await page.close();

  const tab = await context.newPage();
  await tab.goto(EDITOR);
  await lines(tab).getByRole('button', { name: 'Crown cleaning' }).click();
  // it waits, or is being sent again
  await expect(tab.getByRole('button', { name: 'oak.jpg' })).toBeVisible();
  await expectDrawn(tab.locator('line-files img'));

  // it isn't sent for a line that is gone
  await tab.getByRole('button', { name: 'Save' }).click();
  // Makes sure that the upload is still waiting just before the line is deleted; otherwise its
  // absence at the end would prove nothing.
  expect(await held(tab)).toContain('oak.jpg');
  await lines(tab).getByRole('button', { name: 'Menu' }).click();
  await tab.getByRole('button', { name: 'Delete' }).click();
  await answer(tab, 'Yes');
  await expect.poll(() => held(tab)).not.toContain('oak.jpg');
});

/** Picks a photo for the open line, ends the app while the photo is in its editor, and opens the estimate in a new one. */
async function endWhileMarking(page: Page): Promise<Page> {
  await page.locator('line-files #fileSelect').setInputFiles(await photo(page, 'oak.jpg'));
  await expect(page.locator('#ieCloseBtn')).toBeVisible();
  // The picked photo and the draft with its line are both awaited on the device, since closing the
  // page sooner could lose either.
  await expect.poll(() => keysWith(page, /typed_pictures.*oak.jpg/)).not.toEqual([]);
  await expect.poll(() => keysWith(page, /estimateDraft.*Crown cleaning/i)).not.toEqual([]);
  await page.close();

  const tab = await page.context().newPage();
  await tab.goto(EDITOR);
  return tab;
}

test('a new line outlasts an app that ends while its first photo is in the editor, unless the photo is given up', async ({
  page,
}) => {
  await addService(page, 'Crown cleaning');
  const tab = await endWhileMarking(page);
  // Opening the line has to bring the photo back into its editor: `saveInEditor` follows without a
  // photo being picked again.
  await lines(tab).getByRole('button', { name: 'Crown cleaning' }).click();
  await saveInEditor(tab);
  await expect(tab.getByRole('button', { name: 'oak.jpg', exact: true })).toBeVisible();
  await tab.getByRole('button', { name: 'Save' }).click();
  await expect(lines(tab)).toHaveCount(1);

  await addService(tab, 'Brush hauling');
  await tab.locator('line-files #fileSelect').setInputFiles(await photo(tab, 'elm.jpg'));
  // Escape is pressed only after the photo editor has stopped being busy, so that it gives up a
  // loaded photo rather than one still loading.
  await expect(tab.getByRole('application')).toHaveAttribute('aria-busy', 'false');
  await tab.keyboard.press('Escape');
  await expect(tab.locator('#ieCloseBtn')).toHaveCount(0);
  await tab.goBack();
  // One line is left, Crown cleaning. Brush hauling had nothing but the photo that was given up,
  // so it goes like any unchanged new line.
  await expect(lines(tab)).toHaveCount(1);
});

test('an estimate waits for the photo that was being marked in one of its lines when the app ended', async ({
  page,
}) => {
  await addService(page, 'Crown cleaning');
  await total(page).fill('100');
  const tab = await endWhileMarking(page);
  // This first submit must not finish the estimate: it leads to the photo that is still unsaved in
  // the editor. After photo and line are saved, the second submit below creates it.
  await tab.locator('#estimateSubmit').click();
  await saveInEditor(tab);
  await expect(tab.getByRole('button', { name: 'oak.jpg', exact: true })).toBeVisible();
  await tab.getByRole('button', { name: 'Save' }).click();
  await tab.locator('#estimateSubmit').click();
  await expect(tab.locator('estimate-navigate strong')).toContainText('is created');
});
