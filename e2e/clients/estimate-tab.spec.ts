/*
 * Drives the estimate tab of a client project through the browser: its strip of files, and the
 * sums that follow from its lines, discount and tax. Page routes hold requests back, refuse them
 * or make them fail, and the tests then check what the tab shows. Going to another tab and back,
 * or loading the page again, tells whether a state outlives the view that first showed it. Waiters
 * for an event or a response are set up before the step that causes it, because a later one could
 * miss it.
 */
import type { Locator, Page, Route } from '@playwright/test';
import { answer, expect, FAULT, offlineNote, signIn, test, toldOn, tryAgain } from '../fixtures.ts';
import { expectNames, goOffline, goOnline, pdf, tiles } from '../media/strip.ts';

const PROJECT = '/estimator/client/project/estimate';
const strip = (page: Page) => page.locator('#estimatePhotos');

/**
 * The wait for the chooser starts before the clicks and is awaited only after them. Awaiting it at
 * once would hang, as nothing would have opened the chooser yet.
 */
async function add(page: Page, name: string): Promise<void> {
  const chooser = page.waitForEvent('filechooser');
  await strip(page).getByRole('button', { name: 'Add file' }).click();
  await page.getByRole('button', { name: 'Upload files' }).click();
  await (await chooser).setFiles(pdf(name));
}

/** Shows another tab of the project, and then the estimate again. */
async function leaveAndReturn(page: Page): Promise<void> {
  await page.locator('#prTabLead').click();
  // The strip has to be gone before the way back, or the checks that follow could pass on the old
  // view instead of one built anew.
  await expect(strip(page)).toHaveCount(0);
  await page.locator('#prTabEstimate').click();
}

const sums = (page: Page): Locator => page.locator('client-project-calculation');

test('files are added, hidden from the client and deleted, also without network', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto(`${PROJECT}/20017`);
  const seed = [/Estimate$/, /Estimate, Hidden from the client$/, /^signature.*Estimate$/];
  await expectNames(strip(page), seed);

  await add(page, 'permit.pdf');
  await expectNames(strip(page), [...seed, 'permit.pdf, Estimate']);
  // The upload must have ended before the tile is pressed, so that the hiding concerns a file the
  // server already has.
  await expect(strip(page).locator('[aria-busy]')).toHaveCount(0);
  const hidden = page.waitForResponse('**/estimates/hide_photo');
  // A press held for 1100 ms hides the file, while the plain click further down opens it in a
  // dialog.
  await tiles(strip(page)).last().click({ delay: 1100 });
  await hidden;
  await leaveAndReturn(page);
  await expectNames(strip(page), [...seed, 'permit.pdf, Estimate, Hidden from the client']);

  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await add(page, 'gate.pdf');
  await expect(tiles(strip(page)).last()).toHaveAccessibleName(/^gate.pdf, .*Not uploaded yet/);
  await leaveAndReturn(page);
  await expect(tiles(strip(page)).last()).toHaveAccessibleName(/^gate.pdf, .*Not uploaded yet/);
  await tiles(strip(page)).first().click();
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await answer(page, 'Yes');
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click();
  await leaveAndReturn(page);
  // Three files from the start, plus permit.pdf and gate.pdf, less the one just deleted, make 4.
  // The deletion shows although the network is still off.
  await expect(tiles(strip(page))).toHaveCount(4);

  const uploaded = page.waitForResponse('**/estimates/upload');
  await goOnline(context);
  await uploaded;
  await expect(tiles(strip(page)).last()).toHaveAccessibleName('gate.pdf, Estimate');
  // A fresh load shows what the server holds: both the deletion made offline and the late upload
  // have to be there, and permit.pdf must still be hidden.
  await page.goto(`${PROJECT}/20017`);
  await expectNames(strip(page), [
    ...seed.slice(1),
    'permit.pdf, Estimate, Hidden from the client',
    'gate.pdf, Estimate',
  ]);
});

test('an upload that ends late shows in its own project alone', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/estimate/list');
  const open = async (no: string) => {
    await page.locator(`#estListItem${no}-E`).click();
    await expect(page).toHaveURL(new RegExp(`/estimate/${no}`));
  };
  await open('20043');
  const gate = Promise.withResolvers<void>();
  // The upload stays open until the gate resolves, which leaves time to change to another project.
  // Later uploads would pass straight through, as the promise stays resolved.
  await page.route('**/estimates/upload', (route) => gate.promise.then(() => route.continue()));
  await add(page, 'permit.pdf');
  await expect(strip(page).locator('[aria-busy]')).toHaveCount(1);
  await page.goBack();
  await open('20045');
  // This project has one file of its own, so a count of 2 would mean that the upload of 20043 had
  // leaked into it.
  await expect(tiles(strip(page))).toHaveCount(1);
  const uploaded = page.waitForResponse('**/estimates/upload');
  gate.resolve();
  await uploaded;
  // The strip is built once more after the upload has ended, since a wrong tile might show only
  // then.
  await leaveAndReturn(page);
  await expect(tiles(strip(page))).toHaveCount(1);
  await page.goBack();
  await open('20043');
  await expectNames(strip(page), ['permit.pdf, Estimate']);
});

test('a line, the discount and the tax change what the estimate comes to', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto(`${PROJECT}/20043`);
  const due = sums(page).locator('._sum').last();
  // The lines come to 2,040.00, and 13% tax makes that 2,305.20.
  await expect(due).toHaveText('$ 2,305.20');

  await page.getByRole('button', { name: 'Firewood cutting' }).click();
  const status = page.locator('#serviceStatus2');
  const dialog = page.getByRole('dialog');
  await status.click();
  await dialog.getByRole('radio', { name: 'Completed' }).check();
  // A choice that was cancelled must not linger: the dialog opens again with New, the status the
  // line still has.
  await dialog.getByRole('button', { name: 'Cancel' }).click();
  await status.click();
  await expect(dialog.getByRole('radio', { name: 'New' })).toBeChecked();
  await dialog.getByRole('radio', { name: 'Declined' }).check();
  const invoiced = { status: false, message: 'The line is on an invoice' };
  // The refusal arrives as an ordinary answer with a false status in its body, not as an HTTP
  // error. It is given once, so the second Apply reaches the server.
  await page.route('**/update_status', (route) => route.fulfill({ json: invoiced }), { times: 1 });
  await dialog.getByRole('button', { name: 'Apply' }).click();
  await expect(page.getByText(invoiced.message)).toBeVisible();
  await expect(status).toHaveText('New');
  // The dialog is still open after the refusal with Declined chosen, so Apply alone is enough to
  // try again.
  await dialog.getByRole('button', { name: 'Apply' }).click();
  await expect(dialog).toHaveCount(0);
  // Without the declined line of 240.00 there remain 1,800.00, which is 2,034.00 with tax.
  await expect(due).toHaveText('$ 2,034.00');
  await expect(status).toHaveText('Declined');

  const change = async () => {
    await sums(page).getByRole('button', { name: 'Discount' }).click();
    // what was declined isn't paid for
    await expect(dialog).toContainText('1,800.00');
    await dialog.getByRole('button', { name: '%' }).click();
    await dialog.locator('#discountAmount').fill('10');
    await dialog.getByRole('button', { name: 'Apply' }).click();
  };
  const refusal = { status: false, message: 'The office has this estimate open' };
  await page.route('**/updateDiscount', (route) => route.fulfill({ json: refusal }), { times: 1 });
  await change();
  await expect(page.getByText(refusal.message)).toBeVisible();
  await expect(due).toHaveText('$ 2,034.00');
  const gate = Promise.withResolvers<void>();
  const wait = (route: Route) => gate.promise.then(() => route.continue());
  // This time the request is held, so that the tab can be left while the discount is still being
  // sent. The new sum has to appear in the view built after the return.
  await page.route('**/updateDiscount', wait, { times: 1 });
  await change();
  await expect(sums(page).getByRole('status')).toHaveText('Sending');
  await leaveAndReturn(page);
  gate.resolve();
  // 1,800.00 less 10% is 1,620.00, and 13% on top gives 1,830.60.
  await expect(due).toHaveText('$ 1,830.60');
  await expect(sums(page)).toContainText('Discount (10%)');

  await sums(page).getByRole('button', { name: 'Tax (13%)' }).click();
  await dialog.getByLabel('Tax included').check();
  await dialog.getByRole('button', { name: 'Apply' }).click();
  // With the tax included nothing is added to the 1,620.00 any more.
  await expect(due).toHaveText('$ 1,620.00');
  await sums(page).getByRole('button', { name: 'Tax (13%)' }).click();
  await expect(dialog.getByLabel('Tax included')).toBeChecked();
});

test('a change that the server has taken isn’t told as a failure when the project can’t be loaded anew', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto(`${PROJECT}/20043`);
  const due = sums(page).locator('._sum').last();
  await expect(due).toHaveText('$ 2,305.20');
  await sums(page).getByRole('button', { name: 'Discount' }).click();
  await page.locator('#discountAmount').fill('40');
  // Set only after the project has loaded, so what fails is the loading that follows the discount,
  // not the discount itself.
  await page.route('**/project/details/**', (route) => route.fulfill(FAULT));
  await page.getByRole('button', { name: 'Apply' }).click();
  await expect(page.getByText('could not be loaded again')).toBeVisible();
  expect((await toldOn(page)).join()).not.toContain('Something went wrong');
  await tryAgain(page, '**/project/details/**');
  // 2,040.00 less 40 is 2,000.00, or 2,260.00 with tax, which proves that the discount was taken
  // before the loading failed.
  await expect(due).toHaveText('$ 2,260.00');
});
