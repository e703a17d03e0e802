/*
 * Checks a client's notes from writing to reading: the composer with its draft and photo, the
 * filtered and paged list, pinning, and the links to invoices. Most tests start with `openNotes`,
 * which waits for the first entry. Requests are then refused, held or dropped at chosen moments,
 * to show that the page neither doubles a note nor loses text nor lets a late answer replace a
 * newer list. A hold or a route has to be in place before the click or scroll that sends the
 * request.
 */
import type { Page, Route } from '@playwright/test';
import { expect, FAULT, holdNext, signIn, test, tryAgain } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { colleague } from './colleague.ts';
import { expectDrawn, goOffline, goOnline, photo, saveInEditor } from '../media/strip.ts';

/** Notes of Colin MacRae, who has some of every kind, and a project with an invoice. */
const colin = '/estimator/client/profile/10017?tab=4';
const project = '/estimator/client/project';

const entries = (page: Page) => page.locator('note-entry');
const entry = (page: Page, text: string) => entries(page).filter({ hasText: text });
const box = (page: Page) => page.locator('#clientNoteText');
const send = (page: Page) => page.locator('#clientNoteSend');
const alert = (page: Page) => page.locator('.qix-alert-in');

async function openNotes(page: Page): Promise<void> {
  await signIn(page, 'olivia.hart');
  await stepTo(page, colin);
  await expect(entries(page).first()).toBeVisible();
}

/**
 * Waits for the dialog to close, so that the next click doesn't land on it. It doesn't wait for
 * the filtered list; callers check that themselves.
 */
async function choose(page: Page, kind: string): Promise<void> {
  await page.getByRole('combobox', { name: 'Filter' }).click();
  await page.getByRole('dialog').getByText(kind).click();
  await expect(page.getByRole('dialog')).toHaveCount(0);
}

async function write(page: Page, words: string): Promise<void> {
  // `insertText` goes to whatever has the focus, so the click must come first.
  await box(page).click();
  await page.keyboard.insertText(words);
}

async function attachPhoto(page: Page): Promise<void> {
  await page.locator('#clientNoteFile input').setInputFiles(await photo(page, 'Crown.jpg'));
  // Sending stays blocked while the photo is still in the editor, even though text may already be
  // there.
  await expect(send(page)).toBeDisabled();
  await saveInEditor(page);
  await expectDrawn(page.locator('note-composer photo-tile img'));
}

test('a note with a photo is written once, whatever happens to its first answers, and pinned', async ({
  page,
  company,
}) => {
  await openNotes(page);
  await expect(send(page)).toBeDisabled();
  await write(page, 'The crown is thin');
  await attachPhoto(page);

  // `fulfill` answers with status 200 by default, so the refusal is told only by `status: false`
  // in the body. The page must read the body to notice it, and must keep the text and the photo
  // for the next attempt.
  const refusal = { status: false, message: 'Not now' };
  const refuse = (route: Route) => route.fulfill({ json: refusal });
  await page.route('**/clientsNotes/addNote', refuse, { times: 1 });
  await send(page).click();
  await expect(alert(page)).toContainText(refusal.message);

  // Lets the server take the note and then drops the answer, so the page sees a network error for
  // a note that is in fact stored. Sending it again as a new one would leave two.
  const loseAnswer = async (route: Route) => {
    const { pathname } = new URL(route.request().url());
    const taken = await route.fetch({ url: `http://127.0.0.1:${company.port}${pathname}` });
    expect(taken.ok()).toBe(true);
    await route.abort();
  };
  await page.route('**/clientsNotes/addNote', loseAnswer, { times: 1 });
  // The double click adds a second chance of a duplicate to the lost answer. Nothing is clicked
  // after it, so the page has to settle the note by itself.
  await send(page).dblclick();
  await expect(box(page)).toBeEmpty();
  await expect(page.locator('note-composer photo-tile')).toHaveCount(0);
  const note = entry(page, 'The crown is thin');
  const star = note.getByRole('button', { name: 'Pin' });
  await expect(star).toBeEnabled(); // it has its id
  await expect(note).toHaveCount(1);
  await expectDrawn(note.locator('.note-file img'));

  await page.route('**/clientsNotes/setTopNote', refuse, { times: 1 });
  await star.click();
  await expect(alert(page)).toContainText(refusal.message);
  // A refused pin must leave the star unpressed. The route served only once, so the next click
  // reaches the server.
  await expect(star).toHaveAttribute('aria-pressed', 'false');
  await star.click();
  await expect(entries(page).first()).toContainText('The crown is thin');
  // After a reload the pressed star can come only from what was stored, not from the state of the
  // page.
  await page.reload();
  await expect(star).toHaveAttribute('aria-pressed', 'true');
});

test('while a note waits for its answer the user goes elsewhere, and finds it taken', async ({
  page,
}) => {
  await openNotes(page);
  await write(page, 'The crown is thin');
  // Not awaited yet: the hold must be set up before the click, and it resolves to the route only
  // once the request is made.
  const sent = holdNext(page, '**/clientsNotes/addNote');
  await send(page).click();
  const late = await sent;
  await page.locator('#clientTabInfo').click();
  await page.locator('#clientTabNotes').click();
  await expect(entries(page).first()).toBeVisible();
  // The composer was left and built anew, yet it still knows that its note is on the way and
  // doesn't let it be sent twice.
  await expect(send(page)).toBeDisabled();
  await box(page).click();
  // Puts the caret behind the text already sent, so that the new words follow it.
  await page.keyboard.press('ControlOrMeta+End');
  await page.keyboard.type('. Call the city', { delay: 20 });
  await late.continue();
  await expect(entry(page, 'The crown is thin')).toHaveCount(1);
  // Only the part that was sent is taken out. The box held 'The crown is thin. Call the city', the
  // note took 'The crown is thin', and the rest stays as a draft.
  await expect(box(page)).toHaveText('. Call the city');
});

test('the list is always that of the chosen filter', async ({ page }) => {
  await openNotes(page);
  for (const [kind, text] of [
    ['Info notes', 'Prefers to be reached'],
    ['Attachment notes', 'Silver maple.png'],
    ['System notes', 'New task'],
    ['Email notes', 'here is your invoice'],
    ['SMS notes', 'The swing is on the porch'],
    ['Calls notes', 'Front desk'],
  ]) {
    await choose(page, kind);
    await expect(entry(page, text)).toHaveCount(1);
  }
  // Counts the entries of the last kind in the loop, the calls.
  await expect(entries(page)).toHaveCount(4);
  const player = page.locator('audio');
  // The duration is NaN until the audio's metadata has loaded, hence the poll. With 0 digits the
  // value may differ from 3 by less than half a second.
  await expect
    .poll(() => player.evaluate((audio: HTMLAudioElement) => audio.duration))
    .toBeCloseTo(3, 0);
  await page.getByRole('button', { name: '(249) 555-0116' }).click();
  await expect(page.getByRole('dialog')).toContainText('555-0116');
  await page.keyboard.press('Escape');

  const asked = holdNext(page, '**/clientsNotes/getNotes');
  await choose(page, 'Info notes');
  const late = await asked;
  // The old entries go as soon as another filter is chosen, without waiting for the answer, so no
  // list stands under the wrong filter.
  await expect(entries(page)).toHaveCount(0);
  await choose(page, 'SMS notes');
  await expect(entries(page)).toHaveCount(6);
  // The SMS answer is already in, as its 6 entries are drawn, so this waits for the held answer of
  // the filter chosen before. That one must not change the list.
  const answered = page.waitForResponse('**/clientsNotes/getNotes');
  await late.continue();
  await (await answered).finished();
  await expect(entry(page, 'Prefers to be reached')).toHaveCount(0);
  await expect(entries(page)).toHaveCount(6);

  // a new note shows, although the filter would hide it
  await write(page, 'The crown is thin');
  await send(page).click();
  await expect(entry(page, 'The crown is thin').getByRole('button', { name: 'Pin' })).toBeEnabled();
  await expect(entry(page, 'Prefers to be reached')).toHaveCount(1);
  await expect(page.getByRole('combobox', { name: 'Filter' })).toContainText('All notes');
});

test('the oldest of many notes can be read, though a page is late or doesn’t come', async ({
  page,
  company,
}) => {
  const writer = await colleague(company, 'olivia.hart');
  // One page holds 100 notes, so these make sure that the list needs a second one. They are
  // written one after another, which keeps their order certain.
  for (let i = 0; i < 100; i++)
    await writer.ask('/clientsNotes/addNote', { client_id: 10017, description: `Call ${i}` });
  await openNotes(page);
  // The plus says that more notes exist than have been loaded.
  await expect(page.locator('.notes-head')).toContainText('100+');
  await expect(entries(page)).toHaveCount(100);

  // the list is loaded again while its next page is on its way
  const asked = holdNext(page, '**/clientsNotes/getNotes');
  await entries(page).last().scrollIntoViewIfNeeded();
  const late = await asked;
  // Pinning makes the page load the list afresh. Waiting for that answer ensures that the held
  // page now belongs to an older list.
  const loaded = page.waitForResponse('**/clientsNotes/getNotes');
  await entries(page).first().getByRole('button', { name: 'Pin' }).click();
  await (await loaded).finished();
  // Set before the held page is let go, so that a next page asked for from here on meets the fault
  // and the user has to try again.
  await page.route('**/clientsNotes/getNotes', (route) => route.fulfill(FAULT));
  await late.continue();
  await entries(page).last().scrollIntoViewIfNeeded();
  await tryAgain(page, '**/clientsNotes/getNotes');
  // A full page of 100 and the remaining 17. A late page added on top of the fresh list would give
  // a different number.
  await expect(entries(page)).toHaveCount(117);
  // The count stands right before the filter's label, so '117Filter' also proves that the plus is
  // gone.
  await expect(page.locator('.notes-head')).toContainText('117Filter');

  // Delays only the first page of the new filter by a second. Its 105 notes come as 100 and then
  // 5, and the scroll must still bring the second part.
  const answerLate = (route: Route) => setTimeout(() => void route.continue(), 1000);
  await page.route('**/clientsNotes/getNotes', answerLate, { times: 1 });
  await choose(page, 'Info notes');
  await expect(entries(page)).toHaveCount(100);
  await entries(page).last().scrollIntoViewIfNeeded();
  await expect(entries(page)).toHaveCount(105);
});

test('a tap on a note about an invoice leads there, from the client and in the open project', async ({
  page,
}) => {
  await openNotes(page);
  // A locator is looked up anew at each use, so the same one finds the note on the client's page
  // and later in the project.
  const question = page.getByText('Colin has a question about the tax');
  const invoice = new RegExp(`${project}/invoice/20017/\\d+$`);
  await question.click();
  await expect(page).toHaveURL(invoice);
  await expect(page.locator('app-client-project-invoice')).toContainText('20017-I-1');

  await page.locator('#prTabNotes').click();
  await expect(page).toHaveURL(new RegExp(`${project}/notes/20017$`));
  await question.click();
  await expect(page).toHaveURL(invoice);
  // A single step back leaves the project for the client, so moving between the project's notes
  // and invoice must not pile up in the history.
  await page.goBack();
  await expect(page).toHaveURL(new RegExp('client/profile/10017'));
});

test('a long note is cut until it is opened', async ({ page }) => {
  await openNotes(page);
  const note = entry(page, 'Walk around the property');
  const height = () => note.locator('.note-text').evaluate((text) => text.clientHeight);
  // Polled because the height is settled only after layout. The cut text is 116 pixels high, and
  // the opened one must clearly exceed that.
  await expect.poll(height).toBe(116);
  await note.getByRole('button', { name: 'More' }).click();
  await expect.poll(height).toBeGreaterThan(150);
  // Just one 'Less' on the whole page: opening this note leaves the others cut.
  await expect(page.getByRole('button', { name: 'Less' })).toHaveCount(1);
});

test('what was typed outlasts a lost network, another tab and a restart, but not the client', async ({
  page,
  context,
  appUrl,
}) => {
  await openNotes(page);
  await write(page, 'Half a sen');
  await goOffline(context, appUrl);
  await expect(page.getByText('cannot be loaded when you are offline')).toBeVisible();
  await expect(box(page)).toBeHidden();
  await expect(entries(page)).toHaveCount(0);
  await goOnline(context);
  await expect(entries(page).first()).toBeVisible();
  await expect(box(page)).toHaveText('Half a sen');

  await page.locator('#clientTabInfo').click();
  // The box is gone from the page here, not merely hidden, so the draft has to be kept outside it
  // to come back.
  await expect(box(page)).toHaveCount(0);
  await page.locator('#clientTabNotes').click();
  await expect(box(page)).toHaveText('Half a sen');
  await page.reload();
  await expect(box(page)).toHaveText('Half a sen');
  // Same address with another client's number, which gives
  // `/estimator/client/profile/10003?tab=4`.
  await stepTo(page, colin.replace('10017', '10003'));
  // Waits for a note of the other client first, so that the empty box below is that client's and
  // not the one being left.
  await expect(entry(page, 'before the holidays')).toBeVisible();
  await expect(box(page)).toBeEmpty();
});
