/*
 * Saves estimates under bad conditions: no network, lost answers, refusals, hanging uploads, a
 * closed app and jumps in the history. A test opens the editor, holds or breaks certain requests,
 * saves, and compares what the page tells with the estimates, invoices or messages that the server
 * has. Order matters throughout: pages are loaded before the network goes, waits for requests are
 * set up before the action that causes them, and held requests are released by resolving a
 * promise.
 */
import type { Page } from '@playwright/test';
import type { Estimate, Line } from '../../server/estimates/records.ts';
import { keysWith } from '../device.ts';
import {
  answer,
  expect,
  expectTold,
  offlineNote,
  saveUnpriced,
  settled,
  signIn,
  test,
} from '../fixtures.ts';
import { add, goOffline, goOnline, pdf, photo, tiles } from '../media/strip.ts';
import { Office } from '../office.ts';

const EDITOR = '/estimator/estimate/create?type=estimate';
/** The editor's address for a lead that has no estimate yet. */
const NEW = `${EDITOR}&client_id=10036&lead_id=20068`;

/**
 * Only taps. Callers wait for the outcome themselves, because many tests act while the save is
 * still under way.
 */
const save = (page: Page) => page.locator('#estimateSubmit').click();
/**
 * The line shown after a save, which tells whose estimate it was and whether it was created or
 * updated.
 */
const told = (page: Page) => page.locator('estimate-navigate strong');

/**
 * Typing narrows the list, and the first match is taken, since an option's name may merely contain
 * the text.
 */
async function choose(page: Page, name: string, option: string): Promise<void> {
  await page.getByRole('combobox', { name, exact: true }).click();
  await page.keyboard.type(option);
  await page.getByRole('option', { name: option }).first().click();
}

async function addBundle(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name: 'Bundle', exact: true }).click();
  await page.getByRole('dialog').getByText(name, { exact: true }).click();
  // Waits for the bundle at index 0, so a caller can save or go offline straight away. For a
  // second bundle in the same estimate this wait would prove nothing.
  await expect(page.locator('#bundleQuantity0')).toBeVisible();
}

/** Adds a photo to a line, and goes back to the estimate. */
async function addPhoto(page: Page, line: string, name: string): Promise<void> {
  await page.locator('estimate-line').getByText(line).click();
  await add(page.locator('line-files photos'), await photo(page, name));
  // The photo has to be in the line before the line is saved and left.
  await expect(page.getByRole('button', { name })).toBeVisible();
  await page.locator('#servSave').click();
  await expect(page.locator('#estimateSubmit')).toBeVisible();
}

/**
 * Filters the server's list by the client's name here; estimates without a client drop out.
 */
const estimatesOf = (office: Office, client: string) =>
  office
    .ask<Estimate[]>('/estimates/get_with_filters/1', { filters: {} })
    .then((all) => all.filter((one) => one.client?.client_name === client));

test('an estimate for a new lead that is priced and saved without network is on the server once, with its photos', async ({
  page,
  context,
  appUrl,
  server,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/fill/estimate');
  await choose(page, 'Client', 'Jamal Carter');
  await expect(page.locator('#fillConfirm')).toBeEnabled();
  const office = await new Office(server.port, 'olivia.hart').signIn();
  // The client may have estimates already, so the test compares with this count instead of a fixed
  // one.
  const before = await estimatesOf(office, 'Jamal Carter');

  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await page.getByLabel("Lead Address (if different from client's address)").check();
  await page.getByLabel('Street').fill('9 Weir Lane');
  await page.locator('#fillConfirm').click();
  await addBundle(page, 'Removal with stump');
  await addPhoto(page, 'Stump grinding', 'stump.jpg');
  await saveUnpriced(page);
  // The whole text is matched: there is no number between the words, as only the server gives one.
  // After the sending the same place must read like 123-E.
  await expect(told(page)).toHaveText(/^\s*Estimate\s+for\s+Jamal Carter\s+is created\s*$/);

  // it can be opened and changed as long as it waits
  await page.locator('#openEdit').click();
  await addPhoto(page, 'Tree removal', 'tree.jpg');
  await page.getByLabel('Office notes').fill('Gate code 12');
  await saveUnpriced(page);
  await expect(told(page)).toContainText('is updated');

  await goOnline(context);
  await expect(page.locator('#usWaiting')).toBeHidden({ timeout: 60_000 });
  await expect(told(page)).toHaveText(/Estimate\s+\d+-E/);
  const after = await estimatesOf(office, 'Jamal Carter');
  // Two saves were made offline, a creation and an update, yet the list may grow by one estimate
  // only.
  expect(after).toHaveLength(before.length + 1);
  // Relies on the newest estimate coming first in the list; an older one would fail on the notes
  // and the address.
  const [made] = after;
  expect(made).toMatchObject({
    estimate_office_notes: 'Gate code 12',
    lead: { lead_address: '9 Weir Lane' },
  });
  // Pairs a line's name with its file names. One photo was added before the first save and one
  // before the second, and the empty list in the middle shows that neither strayed to another
  // line.
  const files = (line: Line) => [line.service_name, line.files.map((it) => it.original_filename)];
  expect(made!.estimates_service[0]!.items!.map(files)).toEqual([
    ['Tree removal', ['tree.jpg']],
    ['Brush hauling', []],
    ['Stump grinding', ['stump.jpg']],
  ]);
});

test('an estimate whose save gets no answer is sent with its new total, once, though the app ends meanwhile', async ({
  page,
  context,
  company,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto(`${EDITOR}&client_id=10046&lead_id=20046&estimate_id=30045`);
  await page.getByRole('button', { name: 'Discount' }).click();
  await page.locator('#discountAmount').fill('100');
  await page.getByRole('button', { name: 'Apply' }).click();
  // The due amount with the discount of 100 taken off. Both messages must quote it, which shows
  // that they were sent after the new total had reached the server.
  await expect(page.locator('#estimateTotalDue')).toHaveText('$ 898.35');
  await page.getByLabel('Send email').check();
  await page.getByLabel('Send SMS').check();

  // the server does what it is asked, and each first answer is lost; the first page ends before its second try
  const lost = new Set<string>();
  // Set on the context and not on the page, because it has to catch the requests of the second
  // page too.
  await context.route(/\/(estimates\/save|templates\/send\w+)$/, async (route) => {
    const { pathname } = new URL(route.request().url());
    // Returning without an answer leaves the request hanging. Once the first save is lost, the
    // first page gets nothing more through, so any repeat must come from the next page.
    if (lost.size && route.request().frame().page() === page) return;
    if (route.request().method() !== 'POST' || lost.has(pathname)) return route.fallback();
    // Passes the request to the server for real, and the abort below then hides the answer. The
    // server has done the work while the app must take it for failed.
    await route.fetch({ url: `http://127.0.0.1:${company.port}${pathname}` });
    lost.add(pathname);
    await route.abort();
  });
  await save(page);
  // The page may be closed only after the server has done the save, or there would be no lost
  // answer to recover from.
  await expect.poll(() => lost.size).toBe(1);
  await page.close();

  const next = await context.newPage();
  await next.goto('/estimator/estimate/list');
  // The set holds paths, not requests: the save made it 1, and the first e-mail and the first SMS
  // make it 3. The repeated save is let through, since its path is in the set already.
  await expect.poll(() => lost.size).toBe(3);
  await expect(next.locator('#usWaiting')).toBeHidden();
  const sent = (await company.outbox()).map(({ kind, to, text }) => [kind, to, text]);
  const withTotal = expect.stringContaining('$ 898.35');
  // Each message was asked for at least twice, as its first answer was lost, but stands in the
  // outbox once. Sorting puts email before sms, whichever left first.
  expect(sent.sort()).toEqual([
    ['email', 'sofia.marinescu@example.com', withTotal],
    ['sms', expect.any(String), withTotal],
  ]);
});

test('a refused save keeps the estimate, and a double tap makes one', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto(NEW);
  await addBundle(page, 'Bed clean-up');
  let tries = 0;
  await page.route('**/estimates/save', async (route) => {
    // The first POST finds 0 and is refused; later ones find 1 or more and go on. Other methods
    // return before the counter is touched, so they don't spoil the count.
    if (route.request().method() !== 'POST' || tries++) return route.continue();
    // A faked answer has just the headers given here, and a page from another origin can't read it
    // without this one.
    const headers = { 'access-control-allow-origin': '*' };
    await route.fulfill({ json: { status: false, errors: ['The books are closed'] }, headers });
  });
  await save(page);
  await expect(page.getByText('The books are closed')).toBeVisible();
  await page.locator('#estimateSubmit').dblclick();
  await expect(told(page)).toContainText('Orchard Street Dental');
  // One refused try and one from the double tap. A second save by the second tap would make it 3.
  expect(tries).toBe(2);

  // back leads to the saved estimate, not to a new one
  await page.goBack();
  await expect(page).toHaveURL(/estimate_id=\d+/);
  await expect(page.locator('#bundleQuantity0')).toBeVisible();
});

test("back leads to each save and its own estimate, also after the next client's", async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  // Leaves four steps in the history: editor and confirmation for lead 20068, then the same pair
  // for 20050. The three steps back below pass the second editor, the first confirmation and the
  // first editor.
  for (const address of [NEW, `${EDITOR}&client_id=10011&lead_id=20050`]) {
    await page.goto(address);
    await addBundle(page, 'Bed clean-up');
    await save(page);
    await expect(told(page)).toBeVisible();
  }
  await expect(told(page)).toContainText('20050-E');
  await page.goBack();
  await expect(page.locator('#bundleQuantity0')).toBeVisible();
  await page.goBack();
  await expect(told(page)).toContainText('20068-E for Orchard Street Dental');
  // Set up before going back, so the fetch can't slip by. Its lead shows that the first editor
  // loads its own estimate and not the one saved last.
  const opened = page.waitForResponse('**/estimates/fetch/*');
  await page.goBack();
  expect((await (await opened).json()).data.lead_id).toBe(20068);
});

test("a jump in the browser's history leads to another client's new estimate, and not to the saved one", async ({
  page,
  context,
  appUrl,
}) => {
  await page.setViewportSize({ width: 1200, height: 1000 });
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/fill/estimate');
  await choose(page, 'Client', 'Jamal Carter');
  await expect(page.locator('#fillConfirm')).toBeEnabled();
  // the address of the first estimate keeps the temporary id of its lead
  await goOffline(context, appUrl);
  // Confirmed without network, so the lead gets an id made on the device, and the address keeps it
  // after the network is back.
  await page.locator('#fillConfirm').click();
  await addBundle(page, 'Bed clean-up');
  await goOnline(context);
  await page.getByRole('link', { name: 'Leads' }).click();
  await page.locator('#leadListItem20068-L .row-open').click();
  await page.locator('#leadCreateEstimate').click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await addBundle(page, 'Bed clean-up');
  await save(page);
  await expect(told(page)).toContainText('20068-E');
  // Four steps back from the confirmation: the second editor, the lead, the list of leads, and
  // then the first editor. The jump skips the pages in between, so none of them can put the
  // editor's state right on the way.
  await page.evaluate(() => history.go(-4));
  await expect(page.locator('estimate-create')).toContainText('Jamal Carter');
  await expect(page.getByRole('heading', { name: 'Create estimate' })).toBeVisible();
  // An estimate_id here would mean that the first client's editor had taken over the estimate just
  // saved for lead 20068.
  await expect(page).not.toHaveURL(/estimate_id/);
});

for (const [which, address] of [
  ['a new', NEW],
  ['a saved', `${EDITOR}&client_id=10046&lead_id=20046&estimate_id=30045`],
]) {
  test(`a queued save of ${which} estimate that the server refuses can be opened and mended`, async ({
    page,
    context,
    appUrl,
    server,
  }) => {
    await signIn(page, 'olivia.hart');
    await page.goto(address);
    // The saved estimate has its lines already; a new one needs something to save.
    if (address === NEW) await addBundle(page, 'Bed clean-up');
    const notes = page.getByLabel('Office notes');
    await page.getByLabel('Send email').check();
    await settled(page);
    await goOffline(context, appUrl);
    await expect(offlineNote(page)).toBeVisible();
    await notes.fill('Too long');
    await save(page);
    await expect(told(page)).toBeVisible();

    await page.route('**/estimates/save', async (route) => {
      // Refuses by content and not by count, so a repeat of the queued save fails as well, and the
      // corrected one with Short goes through.
      if (!route.request().postData()?.includes('Too long')) return route.continue();
      const headers = { 'access-control-allow-origin': '*' };
      await route.fulfill({ json: { status: false, errors: ['Too long'] }, headers });
    });
    await goOnline(context);
    await expect(page.locator('#usWaiting')).toContainText('Not saved');
    if (address === NEW) {
      // nobody must take it for lost, and make another
      await page.goto('/estimator/client/profile/10036?tab=2');
      const project = page.locator('#clientProject20068');
      await expect(project.getByRole('button', { name: 'Menu: Estimate' })).toBeVisible();
      await page.goto('/estimator/client/project/estimate/20068');
      // The refused estimate exists on the device alone, and its project page has to show it from
      // there.
      await expect(page.getByText('Too long')).toBeVisible();
      // the server has nothing to pay for yet, or to change
      await expect(page.getByRole('button', { name: /Add payment|Deposit|Discount/ })).toHaveCount(
        0,
      );
    }
    await page.goto('/estimator/estimate/list'); // its rows are kept on the device
    await expect(page.getByText('20046-E')).toBeVisible();
    await page.locator('#usWaiting').click();
    await page.getByRole('dialog').getByRole('button', { name: 'Edit' }).click();
    await expect(notes).toHaveValue('Too long');
    await notes.fill('Short');
    // The queued entry must be replaced by this save. If both were kept, the old one would go on
    // being refused.
    await save(page);
    await expect(told(page)).toHaveText(/Estimate\s+\d+-E/);
    const office = await new Office(server.port, 'olivia.hart').signIn();
    // Asks the server and not the page, whose list could also show what is merely kept on the
    // device.
    const mended = async () => {
      const all = await office.ask<Estimate[]>('/estimates/get_with_filters/1', { filters: {} });
      return all.filter((one) => one.estimate_office_notes === 'Short');
    };
    await expect.poll(mended).toHaveLength(1);
    // The box for the e-mail was ticked before the refused save and isn't touched again, so the
    // mended save has to bring the message along.
    await expect.poll(() => server.outbox()).toHaveLength(1);
  });
}

/** Saves an estimate and its messages without network, and goes back to correct it. */
async function leaveSaveWaiting(page: Page, appUrl: string, ...messages: string[]): Promise<void> {
  // Ends in the editor with note 12 in the waiting save and note 13 typed but not saved. Callers
  // must include Send email among the messages, because the box is expected to be ticked on the
  // way back.
  await signIn(page, 'olivia.hart');
  await page.goto(`${EDITOR}&client_id=10046&lead_id=20046&estimate_id=30045`);
  for (const message of messages) await page.getByLabel(message).check();
  await goOffline(page.context(), appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await page.getByLabel('Office notes').fill('Gate code 12');
  await save(page);
  await expect(told(page)).toBeVisible();
  await page.goBack();
  await expect(page.getByLabel('Send email')).toBeChecked();
  await page.getByLabel('Office notes').fill('Gate code 13');
}

// Runs once with the editor open while the queue is sent, and once with the app ended, when the
// editor learns of the sending only as it is opened again.
for (const isEnded of [false, true]) {
  test(`messages that wait with a save are not sent again with the next one, ${isEnded ? 'after the app has ended' : 'if the estimate is open as they leave'}`, async ({
    page,
    context,
    appUrl,
    server,
  }) => {
    await leaveSaveWaiting(page, appUrl, 'Send email', 'Send SMS');
    // Kept because the ended app comes back on the list of estimates, and the test has to find
    // this editor again.
    const editor = page.url();
    if (isEnded) {
      // Note 13 exists only in the page until the device has stored it, so leaving earlier would
      // lose it.
      await expect.poll(() => keysWith(page, 'Gate code 13')).not.toEqual([]);
      // Left while still offline, so that the waiting save goes out from the list page and not
      // from the open editor.
      await page.goto('about:blank');
      await goOnline(context);
      await page.goto('/estimator/estimate/list');
    } else {
      await goOnline(context);
      await expectTold(page, 'Your message has just been sent, without these changes.');
    }
    await expect.poll(() => server.outbox()).toHaveLength(2);
    if (isEnded) await page.goto(editor);
    await expect(page.locator('#estimateSubmit')).toHaveText('Update');
    // The messages have left, so their box must be cleared. The typed note has to survive that, as
    // it wasn't part of what was sent.
    await expect(page.getByLabel('Send email')).not.toBeChecked();
    await expect(page.getByLabel('Office notes')).toHaveValue('Gate code 13');
    await save(page);
    await expect(told(page)).toBeVisible();
    // The outbox holds 2 before this save already, so the count proves something only after a
    // third message has had time to arrive.
    await settled(page);
    expect(await server.outbox()).toHaveLength(2);
  });
}

test('who sends a new estimate again that has left while they corrected it isn’t asked about their own e-mail', async ({
  page,
  context,
  appUrl,
  server,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto(NEW);
  await addBundle(page, 'Bed clean-up');
  await page.getByLabel('Send email').check();
  await settled(page);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await save(page);
  await expect(told(page)).toBeVisible();
  await page.goBack();
  await page.getByLabel('Office notes').fill('Gate code 13');
  await goOnline(context);
  // The cleared box is the sign that the first e-mail has left. Ticking it again is then a fresh
  // wish, and not the rest of the old one.
  await expect(page.getByLabel('Send email')).not.toBeChecked();
  await page.getByLabel('Send email').check();
  await save(page);
  // Nothing here answers a question, so if the app asked before sending again, the count would
  // stay at 1 and the test would fail.
  await expect.poll(() => server.outbox()).toHaveLength(2);
});

test('a save sends the messages that the user sees as they tap, also if earlier ones leave just then', async ({
  page,
  context,
  appUrl,
  server,
}) => {
  await leaveSaveWaiting(page, appUrl, 'Send email');

  // Two gates fix the order: the first holds the queued save, the second the fetch of the lead
  // that the user's own save causes.
  const [first, lead] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  await page.route('**/estimates/save', (route) => first.promise.then(() => route.fallback()));
  const leaving = page.waitForRequest('**/estimates/save');
  await goOnline(context);
  await leaving;
  // Added only once the queued save is on its way, so fetches of the lead before that aren't held.
  await page.route('**/leads/fetch/20046*', (route) => lead.promise.then(() => route.fallback()));
  const checking = page.waitForRequest('**/leads/fetch/20046*');
  await save(page);
  await checking;
  // The user has tapped with the box ticked, and now the earlier e-mail leaves: the outbox goes to
  // 1 and the queue empties. When the second gate opens, the save must still send its own message,
  // which makes 2.
  first.resolve();
  await expect.poll(() => server.outbox()).toHaveLength(1);
  await expect(page.locator('#usWaiting')).toBeHidden();
  lead.resolve();
  await expect(told(page)).toBeVisible();
  await expect.poll(() => server.outbox()).toHaveLength(2);
});

test('a save during which the app ends goes on when it starts again, and leaves no draft', async ({
  page,
  context,
  server,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto(NEW);
  await addBundle(page, 'Bed clean-up');
  const asked = page.waitForRequest('**/estimates/save');
  // A handler that does nothing leaves the request without an answer, so the page closes in the
  // middle of its save.
  await context.route('**/estimates/save', () => undefined);
  await save(page);
  await asked;
  await page.close();
  // Must come before the next page opens, or its repeat of the save would hang too.
  await context.unroute('**/estimates/save');

  const next = await context.newPage();
  await next.goto('/estimator/estimate/drafts');
  const office = await new Office(server.port, 'olivia.hart').signIn();
  // This test saves one estimate, so the client has another from before. The drafts are checked
  // after this, as the draft may rightly exist until the server has the estimate.
  await expect.poll(() => estimatesOf(office, 'Orchard Street Dental')).toHaveLength(2);
  await expect(next.getByText('Orchard Street Dental')).toHaveCount(0);
});

test('a save on a slow network leaves no draft behind', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto(NEW);
  await addBundle(page, 'Bed clean-up');
  await page.getByLabel('Office notes').fill('Gate code 12');
  const gate = Promise.withResolvers<void>();
  // Holds the server's answer about the draft from the reload on. The note that appears meanwhile
  // can't come from that answer, so it was kept on the device.
  await page.route('**/getDraftEstimate', (route) => gate.promise.then(() => route.continue()));
  await page.reload();
  await expect(page.getByLabel('Office notes')).toHaveValue('Gate code 12');
  await save(page);
  // The answer arrives after the tap on save. It must not bring the draft back once the estimate
  // is saved.
  gate.resolve();
  await expect(told(page)).toContainText('Orchard Street Dental');
  await page.goto('/estimator/estimate/drafts');
  await expect(page.getByText('Nothing found')).toBeVisible();
});

test('nobody waits for photos whose upload hangs, and they join the estimate later', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto(NEW);
  await addBundle(page, 'Bed clean-up');
  const line = Promise.withResolvers<void>();
  // Holds the uploads until the estimate is saved, so the save can't have waited for them.
  await page.route('**/estimates/preupload', (route) => line.promise.then(() => route.continue()));
  await add(page.locator('estimate-files'), pdf('permit.pdf'), pdf('plan.pdf'));
  await expect(page.locator('#estimateSubmit')).toHaveText('Uploading files');
  await expect(page.locator('#estimateSubmit')).toBeDisabled();
  // The tap waits until the button is enabled. It gets through only because the app stops waiting
  // by itself, as the uploads are still held here.
  await save(page);
  await expect(told(page)).toContainText('Orchard Street Dental');
  line.resolve();
  await expect(page.locator('#usWaiting')).toBeHidden({ timeout: 60_000 });
  await page.goto('/estimator/client/project/estimate/20068');
  const names = [/^permit.pdf/, /^plan.pdf/];
  // The count rules out a file that joined twice, which the search by name alone would report less
  // clearly.
  await expect(tiles(page.locator('#estimatePhotos'))).toHaveCount(names.length);
  for (const name of names) await expect(page.getByRole('button', { name })).toBeVisible();
});

test('an invoice needs a line that the client pays for', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto(NEW.replace('type=estimate', 'type=invoice'));
  await addBundle(page, 'Bed clean-up');
  const choose = async (state: string) => {
    await page.locator('#estimateLineMenu0').click();
    await page.getByRole('button', { name: state, exact: true }).click();
  };
  // With its single bundle optional, the estimate has nothing that the client must pay for, and
  // the save is refused. Mandatory makes the same estimate pass.
  await choose('Optional');
  await save(page);
  await expect(page.getByText('Invoice can`t be created for Declined service')).toBeVisible();
  await choose('Mandatory');
  await save(page);
  await expect(told(page)).toHaveText(/Estimate\s+20068-E\s+with\s+Invoice/);
});

for (const isTried of [false, true]) {
  const reason = isTried ? 'as its first try has failed' : 'without network';
  test(`an invoice that waits ${reason} is made with the corrected price`, async ({
    page,
    context,
    appUrl,
    company,
  }) => {
    await signIn(page, 'olivia.hart');
    await page.goto(NEW.replace('type=estimate', 'type=invoice'));
    const line = page.getByRole('button', { name: 'Crown cleaning', exact: true });
    await expect(line).toBeVisible();
    await settled(page);
    // Blocks the invoice alone, so the estimate is saved and its invoice fails and waits. In the
    // other case the estimate waits as well.
    if (isTried) await context.route('**/invoices/create_force', (route) => route.abort());
    else await goOffline(context, appUrl);
    await line.click();
    await page.locator('#servTotal').fill('1500');
    await page.goBack();
    await save(page);
    await expect(told(page)).toContainText('Invoice');
    // The address has no estimate_id, yet it must open the estimate just saved; the word updated
    // below confirms that no second one is made.
    await page.goto(NEW);
    await page.locator('estimate-line').getByText('Crown cleaning').click();
    await page.locator('#servTotal').fill('1400');
    await page.goBack();
    await save(page);
    await expect(told(page)).toContainText('is updated');
    await goOnline(context);
    // a new start doesn't wait for the time of the next try
    if (isTried) await page.reload();
    const office = await new Office(company.port, 'olivia.hart').signIn();
    const invoiced = async () => {
      const { estimate } = await office.ask<{ estimate?: Estimate }>('/project/details/20068');
      // The estimate is undefined until the server has it, and the polling goes on through that.
      // The old price would give 1695, and a list of two would mean a second invoice.
      return estimate?.invoices.map((invoice) => Number(invoice.total_with_tax));
    };
    await expect.poll(invoiced).toEqual([1582]); // 1400 and 13 % tax
  });
}

test('work without a price is named before the client gets it for nothing', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto(NEW);
  // Adds the work without a total, which is what the question is about.
  await page.getByRole('button', { name: 'Tree removal' }).first().click();
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  const question = page.getByText(/Tree removal.*No price.*Are you sure/s);
  await save(page);
  await expect(question).toBeVisible();
  // The answer No must keep the user in the editor, where the next step fills in the price.
  await answer(page, 'No');
  await page.locator('estimate-line').getByText('Tree removal').click();
  await page.getByLabel('Total:').fill('1000');
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await save(page);
  await expect(told(page)).toContainText('is created');

  // nor does a price go unnoticed that was emptied later
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  await page.locator('estimate-line').getByText('Tree removal').click();
  // The estimate was saved with 1000 before, so the check has to look at the present price and not
  // at whether the line is new.
  await page.getByLabel('Total:').fill('');
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await save(page);
  await expect(question).toBeVisible();
});
