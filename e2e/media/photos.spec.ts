/*
 * Follows files through the strip of a lead or an estimate: picked, sent, held on the device,
 * shown in the viewer, hidden and deleted. Uploads are steered by routes, and often by a promise
 * that keeps a request waiting until the test has looked at the state in between. Routes and waits
 * are set up before the step that sends the request, or it would slip past them. Tests that cut
 * the network then check what the queue does when it returns. A reload at the end of many tests
 * compares the strip with what the server has.
 */
import type { Page } from '@playwright/test';
import { expect, expectTold, FAULT, signIn, test } from '../fixtures.ts';
import { Office } from '../office.ts';
import { stepTo } from './documents.ts';
import {
  add,
  deleteShown,
  expectDrawn,
  expectNames,
  file,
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

const create = (page: Page) => page.locator('#formButton_createLeadCreate');
/** Names of the seed's files of the estimate 20017. */
const SEEDED = [/Estimate$/, /Estimate, Hidden/, /^signature/];

test.beforeEach(({ page }) => signIn(page, 'olivia.hart'));

test('a lead is made with the files that went ahead of it', async ({ page }) => {
  const form = await openNewLead(page);
  await add(form, pdf('wrong.pdf'));
  await expectNames(form, [/^wrong.pdf/]);
  // The upload has to be over, so that the deletion meets a finished file.
  await expect(form.locator('[aria-busy], .bone')).toHaveCount(0);
  await tiles(form).click();
  await deleteShown(page);
  // The viewer closes by itself when its last file is gone.
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await expectNames(form, []);

  // Holds the uploads at the door, so that the bars and the disabled button can be seen for as
  // long as the checks need.
  const gate = Promise.withResolvers<void>();
  await page.route('**/leads/preupload', (route) => gate.promise.then(() => route.continue()));
  // The two fail at different places: the page itself cannot read the first as a picture, while
  // the second goes off and its upload fails.
  const [broken, refused] = [
    file('b.jpg', 'image/jpeg', '?'),
    file('c.pdf', 'application/pdf', '\0'),
  ];
  const picked = [await photo(page, 'oak.jpg'), broken, refused, pdf('permit.pdf')];
  await form.locator('input[type=file]').setInputFiles(picked);
  await expect(page.getByText('This file cannot be read: b.jpg')).toBeVisible();
  await saveInEditor(page);
  // Four files were picked, and the unreadable one never starts.
  await expect(form.getByRole('progressbar')).toHaveCount(3);
  await expect(create(page)).toBeDisabled();
  gate.resolve();
  await expect(page.getByText('Error occurred while uploading file c.pdf')).toBeVisible();
  await expectNames(form, [/^permit.pdf/, /^oak.jpg/]);

  await create(page).click();
  const lead = page.locator('#leadPhotos');
  // the server lists them as they have arrived
  await expectNames(lead, [/, Lead/, /, Lead/]);
  await expect(lead.getByRole('button', { name: 'permit.pdf' })).toBeVisible();
  await expectDrawn(lead.locator('img'));
});

test('the viewer steps through the files, and downloads, hides and deletes them', async ({
  page,
}) => {
  const files = await open(page, 'estimate', 20017);
  await add(files, file('gate.txt', 'text/plain', 'Code <b>4411</b>'));
  await expect(tiles(files).nth(3)).toHaveAccessibleName('gate.txt, Estimate');
  await expect(files.locator('[aria-busy]')).toHaveCount(0);
  await tiles(files).nth(1).click();
  const viewer = page.getByRole('dialog');
  await expectDrawn(viewer.locator('img'));
  // This button turns the state over. The second seeded file is hidden, so it becomes visible
  // here, which the names at the end confirm.
  await viewer.getByRole('button', { name: 'Show to the client' }).click();
  // From the second file the keys lead to the first, the second and the third.
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('ArrowRight');
  await expect(viewer).toContainText('3 / 4');

  await viewer.locator('img').tap(); // waits until the viewer has slid into its place
  const touch = await page.context().newCDPSession(page);
  // The finger goes left from 300 to 150, which brings the fourth file. The last entry has no x
  // and so sends an empty list of points, as the end of a touch requires.
  for (const [type, x] of [
    ['touchStart', 300],
    ['touchMove', 250],
    ['touchMove', 150],
    ['touchEnd'],
  ] as const) {
    await touch.send('Input.dispatchTouchEvent', { type, touchPoints: x ? [{ x, y: 400 }] : [] });
  }
  // The tags have to appear as plain characters, not as bold text.
  await expect(viewer.locator('pre')).toHaveText('Code <b>4411</b>');
  const download = page.waitForEvent('download');
  await viewer.getByRole('button', { name: 'Download' }).click();
  expect((await download).suggestedFilename()).toBe('gate.txt');

  // A page of another origin could not read the message of the made-up answer without this header.
  const headers = { 'access-control-allow-origin': '*' };
  await page.route('**/delete', (route) =>
    route.fulfill({ status: 403, headers, json: { message: 'Not yours' } }),
  );
  await deleteShown(page);
  await expect(page.getByText('Not yours')).toBeVisible();
  // After a refusal the file stays in the viewer and in the count.
  await expect(viewer).toContainText('4 / 4');
  await page.unrouteAll();
  await deleteShown(page);
  // The deleted file was the last, so the viewer falls back to the one before it.
  await expect(viewer).toContainText('3 / 3');
  await page.reload();
  await expectNames(files, [/Estimate$/, /Estimate$/, /^signature/]);
});

test('files picked without network outlast their tab, and arrive once and as they were left', async ({
  page,
  context,
  appUrl,
}) => {
  let files = await open(page, 'estimate', 20017);
  const oak = await photo(page, 'oak.jpg');
  await goOffline(context, appUrl);
  await add(files, oak);
  await add(files, pdf('wrong.pdf'), pdf('permit.pdf'));
  await expect(page.getByRole('button', { name: /Not uploaded yet/ })).toHaveCount(3);
  // Closing the tab drops all that lived in its memory. What the next tab shows while the network
  // is still away comes from the device.
  await page.close();

  page = await context.newPage();
  files = await open(page, 'estimate', 20017);
  await expectDrawn(files.getByRole('button', { name: 'oak.jpg' }).locator('img'));
  await files.getByRole('button', { name: 'wrong.pdf' }).click();
  await deleteShown(page);
  // The viewer stays open after a deletion when other files are left, and would cover the strip.
  await page.keyboard.press('Escape');
  await files.getByRole('button', { name: 'oak.jpg' }).click();
  // The photo was visible until now, so the same button hides it. The change has to reach the
  // server along with the file.
  await page.getByRole('button', { name: 'Show to the client' }).click();
  await page.keyboard.press('Escape');
  await expectNames(files, [...SEEDED, /^oak.jpg.*Hidden/, /^permit.pdf.*Not uploaded yet/]);

  await goOnline(context);
  await expect(page.getByRole('button', { name: /Not uploaded yet/ })).toHaveCount(0);
  await expect(page.locator('#usWaiting')).toBeHidden();
  await page.reload();
  // Whole strings are compared here, so a leftover note about the upload would fail.
  await expectNames(files, [
    ...SEEDED,
    'oak.jpg, Estimate, Hidden from the client',
    'permit.pdf, Estimate',
  ]);
});

test('files on their way are there for whoever comes back to the project, and arrive in their order', async ({
  page,
}) => {
  const files = await open(page);
  const gate = Promise.withResolvers<void>();
  await page.route('**/leads/upload', (route) => gate.promise.then(() => route.continue()));
  await add(files, pdf('first.pdf'), pdf('second.pdf'));
  // A locator looks anew at each check, so this one counts the bars of whichever project is open.
  const travelling = files.getByRole('progressbar');
  await expect(travelling).toHaveCount(2);
  await stepTo(page, '/estimator/client/project/lead/20070');
  await expect(page.getByText('Project 20070')).toBeVisible();
  // The other project must not show files that belong to the first.
  await expect(travelling).toHaveCount(0);
  await page.goBack();
  await expect(travelling).toHaveCount(2);
  gate.resolve();
  await expect(travelling).toHaveCount(0);
  const names = [/^willow/, /^drive/, 'first.pdf, Lead', 'second.pdf, Lead'];
  await expectNames(files, names);
  await page.reload();
  await expectNames(files, names);
});

test('a file that waits for its upload can be seen and deleted, and one that is being sent after that', async ({
  page,
}) => {
  const files = await open(page);
  const gate = Promise.withResolvers<void>();
  await page.route('**/leads/upload', (route) => gate.promise.then(() => route.continue()));
  await add(files, pdf('first.pdf'), pdf('second.pdf'), pdf('third.pdf'));
  await files.getByRole('button', { name: 'first.pdf' }).click();
  await files.getByRole('button', { name: 'second.pdf' }).click();
  const viewer = page.getByRole('dialog');
  // There are five tiles, but the one being sent is left out: willow, drive, second and third make
  // four, and the second file is number three.
  await expect(viewer).toContainText('3 / 4');
  await deleteShown(page);
  // The viewer steps back to the drive photo, so one key press leads to the third file.
  await expect(viewer).toContainText('2 / 3');
  await page.keyboard.press('ArrowRight');
  await expect(viewer).toContainText('third.pdf');
  // Both files go to the same address, so the request is told by the file name in its body.
  const sent = page.waitForRequest(
    (it) => it.url().endsWith('/leads/upload') && !!it.postData()?.includes('third.pdf'),
  );
  const last = Promise.withResolvers<void>();
  // The newest route is asked first. The first file already waits at the old gate, so this one
  // catches the third, which is sent after it.
  await page.route('**/leads/upload', (route) => last.promise.then(() => route.continue()));
  gate.resolve();
  await sent;
  // The file is on its way at this moment. The request is let through only afterwards, so the
  // deletion has to hold although the upload still succeeds.
  await deleteShown(page);
  last.resolve();
  await expect(viewer).not.toContainText('third.pdf');
  await page.reload();
  await expectNames(files, [/^willow/, /^drive/, 'first.pdf, Lead']);
});

test('a file is deleted although the queue sends it while the user is asked', async ({
  page,
  context,
}) => {
  const files = await open(page);
  await loadDialogs(files);
  await expect(page.locator('app-alert-wrapper')).toBeAttached(); // it loads in idle time
  await context.setOffline(true);
  await add(files, pdf('plan.pdf'));
  await files.getByRole('button', { name: /^plan.pdf.*Not uploaded/ }).click();
  await page.locator('#galleryDeleteFile').click();
  // Focusing waits until the question is there without answering it.
  await page.getByRole('button', { name: 'Yes' }).focus();
  const loaded = page.waitForResponse('**/project/details/20072');
  await context.setOffline(false);
  await expectTold(page, 'All delayed requests have been saved');
  // By now the queue has sent the file and the project has been read again. The answer given next
  // has to delete the server's file, not just the held one.
  await loaded;
  await page.getByRole('button', { name: 'Yes' }).click();
  await expect(page.getByRole('dialog')).not.toContainText('plan.pdf');
  await page.reload();
  await expectNames(files, [/^willow/, /^drive/]);
});

test('a file that another tab has sent is no longer shown as one that waits', async ({
  page,
  context,
}) => {
  const files = await open(page);
  // The route belongs to this page alone, so the other tab's upload gets through.
  await page.route('**/leads/upload', (route) => route.abort());
  await add(files, pdf('plan.pdf'));
  await expectNames(files, [/^willow/, /^drive/, /^plan.pdf.*Not uploaded/]);
  const other = await context.newPage();
  const sent = other.waitForResponse('**/leads/upload');
  // The other tab opens a different screen, which shows that the queue doesn't need the project to
  // be open.
  await other.goto('/estimator/agenda');
  await sent;
  await expectNames(files, [/^willow/, /^drive/, 'plan.pdf, Lead']);
});

test('a file that meets a broken server arrives later, and a refused one waits for the user', async ({
  page,
}) => {
  const headers = { 'access-control-allow-origin': '*' };
  let stumbles = true;
  await page.route('**/leads/upload', (route) => {
    const isPlan = route.request().postDataBuffer()!.includes('plan.pdf');
    const json = { status: false, message: 'No room for plans' };
    // The refusal is checked before the stumble, so that the plan cannot use up the one fault
    // meant for the permit.
    if (isPlan) return route.fulfill({ status: 422, headers, json });
    if (!stumbles) return route.continue();
    stumbles = false;
    return route.fulfill(FAULT);
  });
  const files = await open(page);
  await add(files, pdf('plan.pdf'), pdf('permit.pdf'));
  await expect(page.getByText('plan.pdf: No room for plans')).toBeVisible();
  await expectNames(files, [/^willow/, /^drive/, 'permit.pdf, Lead', /^plan.pdf.*Not uploaded/]);

  // With the refusal gone, the user's own try can succeed.
  await page.unrouteAll();
  await page.locator('#usWaiting').click();
  const dialog = page.getByRole('dialog');
  await expect(dialog).toContainText('plan.pdf');
  await expect(dialog).toContainText('No room for plans');
  await dialog.getByRole('button', { name: 'Try again' }).click();
  await expect(page.locator('#usWaiting')).toBeHidden();
  await page.reload();
  await expectNames(files, [/^willow/, /^drive/, 'permit.pdf, Lead', 'plan.pdf, Lead']);
});

test('when the network is back the button waits for held files, but not for a refused one', async ({
  page,
  context,
  appUrl,
}) => {
  const form = await openNewLead(page);
  const gate = Promise.withResolvers<void>();
  await page.route('**/leads/preupload', async (route) => {
    await gate.promise;
    // The permit goes through once the gate opens, while the plan fails at each attempt.
    const isPlan = route.request().postData()?.includes('plan.pdf');
    await (isPlan ? route.abort() : route.continue());
  });
  // the network goes in the middle of the first upload
  const begun = page.waitForRequest('**/leads/preupload');
  await add(form, pdf('permit.pdf'));
  await begun;
  await goOffline(context, appUrl);
  await expectNames(form, [/^permit.pdf.*Not uploaded yet/]);
  await add(form, pdf('plan.pdf'));
  await expect(page.getByRole('button', { name: /Not uploaded yet/ })).toHaveCount(2);
  // Without network the button doesn't wait, since the held files could not go ahead anyway.
  await expect(create(page)).toBeEnabled();

  await goOnline(context);
  // The held files get their chance first, and the closed gate keeps this state in view.
  await expect(create(page)).toBeDisabled();
  gate.resolve();
  // The look-ahead makes sure that the permit has lost its note, while the plan still carries it.
  await expectNames(form, [/^permit.pdf(?!.*Not uploaded)/, /^plan.pdf.*Not uploaded yet/]);

  // The plan could not go ahead of the lead, so it is sent to the lead once that exists. Both
  // waits start before the click that sets off the requests.
  const followed = page.waitForResponse('**/leads/upload');
  const made = page.waitForResponse('**/leads/create_lead');
  await create(page).click();
  await followed;
  const { data } = await (await made).json();
  await expectNames(await open(page, 'lead', data.lead_id), ['permit.pdf, Lead', 'plan.pdf, Lead']);
});

test('a photo for a lead that a colleague has deleted can still be looked at and saved', async ({
  page,
  context,
  appUrl,
  companyPort,
}) => {
  const files = await open(page);
  await loadDialogs(files);
  await goOffline(context, appUrl);
  await add(files, await photo(page, 'stump.jpg'));
  await expect(page.locator('#usWaiting')).toContainText('1');
  // The colleague talks to the server directly, so the page without network knows nothing of the
  // deletion.
  const marcus = await new Office(companyPort, 'marcus.lind').signIn();
  await marcus.ask('/leads/delete', { id: 20072 });
  await goOnline(context);
  // The upload has failed for good, so the entry in the list is the way left to the photo.
  await page.locator('#usWaiting', { hasText: 'Not saved' }).click();
  await page.getByRole('button', { name: 'Details stump.jpg' }).click();
  // The viewer opens above the list of waiting requests, so two dialogs are there and the last is
  // meant.
  const viewer = page.getByRole('dialog').last();
  await expectDrawn(viewer.locator('img'));
  // The photo never became a file of the lead, so picture and download have to come from the copy
  // on the device.
  const download = page.waitForEvent('download');
  await viewer.getByRole('button', { name: 'Download' }).click();
  expect((await download).suggestedFilename()).toBe('stump.jpg');
});
