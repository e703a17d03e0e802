/*
 * Drives the lead list in a browser: searching, filtering, scrolling, editing, handing over,
 * deleting, working without network, and what an estimator with fewer rights gets to see. The
 * tests get in through open, which waits for the first row, so later steps act on a loaded list.
 * The locator helpers look the page up anew at each use and so survive a redraw of the rows. To
 * have the server refuse, rename a client or be out of reach, a test intercepts requests or cuts
 * the connection.
 */
import type { Page } from '@playwright/test';
import { expect, offlineNote, signIn, test } from '../fixtures.ts';

const rows = (page: Page) => page.locator('#leadList .lead');
/**
 * The text may match anywhere in a row, and a click needs exactly one match, so a client passed to
 * openMenu must have a single row at that moment.
 */
const row = (page: Page, client: string) => rows(page).filter({ hasText: client });
const openMenu = (page: Page, client: string) =>
  row(page, client).getByRole('button', { name: 'Menu' }).click();
const choose = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).click();

async function open(page: Page, user: string): Promise<void> {
  await signIn(page, user);
  await page.goto('/estimator/lead/list');
  await expect(rows(page).first()).toBeVisible();
}

test('a lead is found by its words, by filters and by scrolling, and again after a step back @wide', async ({
  page,
  company,
}) => {
  // Added before the list is opened, because the total of 372 expected below includes them.
  await company.addLeads(300);
  await open(page, 'olivia.hart');
  const total = page.locator('#leadListTotal');
  const own = Number(await total.innerText());
  const search = page.getByRole('searchbox');
  await search.fill('whitlock larkspur');
  // An array demands exactly as many rows as it has entries, so this also shows that nothing else
  // was found. The s flag lets the dot cross line breaks between name and address.
  await expect(rows(page)).toHaveText([/Margaret Whitlock.*61 Larkspur/s]);
  await search.fill('nobody of that name');
  await expect(page.getByText('Nothing found')).toBeVisible();
  await search.fill('');
  await expect(total).toHaveText(String(own));

  await page.locator('#leadListFilter').click();
  await choose(page, 'Clear');
  await choose(page, 'Apply');
  await expect(total).toHaveText('372');
  await expect(page.locator('#leadListFilter .count')).toHaveCount(0);

  const fiftieth = page.locator('[aria-posinset="50"]');
  // never past it, though the list draws more rows at any moment
  await expect(async () => {
    // Picking the row and scrolling to it happen in one call inside the page, so no redraw comes
    // between. If rows 1 to 30 are drawn, it scrolls to 30; once 31 to 60 have followed, it stops
    // at 50. The short timeout below makes the next round come quickly.
    await page
      .locator('[aria-posinset]')
      .evaluateAll((drawn) =>
        drawn.findLast((row) => Number(row.ariaPosInSet) <= 50)?.scrollIntoView(),
      );
    await expect(fiftieth).toBeAttached({ timeout: 200 });
  }).toPass();
  await fiftieth.scrollIntoViewIfNeeded();
  const [text, place] = [await fiftieth.innerText(), await fiftieth.boundingBox()];
  await page.locator('#leadListMap').click();
  await expect(page).toHaveURL(/lead\/map/);
  // Registered before the step back, or a quick answer would be missed. The checks after it then
  // hold for the refreshed rows and not just for those drawn first.
  const refreshed = page.waitForResponse('**/leads/list/3');
  await page.goBack();
  await refreshed;
  // The text was read with innerText, whose whitespace can differ from the text content that is
  // compared by default.
  await expect(fiftieth).toHaveText(text, { useInnerText: true });
  await expect.poll(() => fiftieth.boundingBox()).toEqual(place);
});

test('a search that only the filters keep from a lead says so, and finds it without them', async ({
  page,
}) => {
  await open(page, 'olivia.hart');
  const total = page.locator('#leadListTotal');
  const own = await total.innerText();
  const filters = page.locator('#leadListFilter .count');
  const search = page.getByRole('searchbox');
  await search.fill('Farouk');
  await expect(page.getByText('Filters may hide results.')).toBeVisible();
  await choose(page, 'Search without filters');
  await expect(rows(page)).toHaveCount(1);
  await expect(filters).toHaveCount(0);
  await search.fill('nobody of that name');
  await expect(page.getByText('Nothing found')).toBeVisible();
  // The filters are already off for this search, so an empty result must not be blamed on them.
  await expect(page.getByText('Filters may hide results.')).toHaveCount(0);

  // the user's own filters come back for the next search
  await search.fill('');
  await expect(total).toHaveText(own);
  await expect(filters).toHaveText('2');
});

test('a search that begins while the filters are open stays when these are applied', async ({
  page,
}) => {
  await open(page, 'olivia.hart');
  const search = page.getByRole('searchbox');
  // The filters are opened without waiting for the search to be answered, and applied after the
  // answer has come. Applying them must then keep the search text as well as its result.
  const searched = page.waitForResponse('**/leads/list/1');
  await search.fill('whitlock');
  await page.locator('#leadListFilter').click();
  await searched;
  await choose(page, 'Apply');
  await expect(page.getByRole('dialog')).toBeHidden();
  await expect(search).toHaveValue('whitlock');
  await expect(rows(page)).toHaveText([/Margaret Whitlock/]);
});

test('a lead is changed, handed to a colleague and deleted, unless the server refuses', async ({
  page,
}) => {
  await open(page, 'olivia.hart');
  await openMenu(page, 'Piotr Zielinski');
  await choose(page, 'Edit');
  await page.getByRole('combobox', { name: 'Referred by' }).click();
  await page.getByRole('option').last().click();
  await page.getByRole('radio', { name: 'Emergency' }).check();
  // Fails a single request, so the first Apply is refused while the second, from the same open
  // dialog, reaches the server.
  await page.route('**/leads/update_lead', (route) => route.fulfill({ json: refusal }), {
    times: 1,
  });
  await choose(page, 'Apply');
  await expect(page.getByText(refusal.message)).toBeVisible();
  await expect(row(page, 'Piotr Zielinski')).toContainText('Regular');
  await choose(page, 'Apply');
  await expect(row(page, 'Piotr Zielinski')).toContainText('Emergency');

  await openMenu(page, 'Piotr Zielinski');
  await choose(page, 'Change assignee');
  await page.getByRole('option', { name: 'Marcus Lind' }).click();
  // the list is that of Olivia's leads
  await expect(row(page, 'Piotr Zielinski')).toBeHidden();

  const total = Number(await page.locator('#leadListTotal').innerText());
  await page.route('**/leads/delete', (route) => route.fulfill({ json: refusal }), { times: 1 });
  // With a total of 18 the rounds expect 18 and then 17: the refused delete leaves the row in
  // place, the second one removes it.
  for (const left of [total, total - 1]) {
    await openMenu(page, 'Tobias Lindqvist');
    await choose(page, 'Delete');
    // Without this wait the first round could pass before the refusal arrives, since the total it
    // expects is the one already shown.
    const answered = page.waitForResponse('**/leads/delete');
    await choose(page, 'Yes');
    await answered;
    await expect(page.locator('#leadListTotal')).toHaveText(String(left));
    await expect(row(page, 'Tobias Lindqvist')).toHaveCount(left === total ? 1 : 0);
  }
});

/**
 * Test bodies run after the module has loaded, so the test above can use this constant. The
 * refusal is in the body; the response itself has HTTP status 200.
 */
const refusal = { status: false, message: 'The office has this lead open' };

test('what is changed without network stands apart until it is sent, also after a restart', async ({
  page,
  context,
}) => {
  await open(page, 'olivia.hart');
  await expect(page.locator('app-alert-wrapper')).toBeAttached(); // it loads in idle time
  await openMenu(page, 'Tobias Lindqvist');
  await choose(page, 'Edit');
  await page.getByRole('combobox', { name: 'Referred by' }).click();
  await page.getByRole('option').last().click();
  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  await page.getByRole('radio', { name: 'Emergency' }).check();
  await choose(page, 'Apply');
  // The list now holds the waiting change alone; the other leads are behind the Leads button.
  await expect(rows(page)).toHaveText([/Emergency.*Tobias Lindqvist/s]);
  await choose(page, 'Leads');
  await expect(row(page, 'Margaret Whitlock')).toBeVisible();
  await expect(row(page, 'Tobias Lindqvist')).toBeHidden();
  await openMenu(page, 'Margaret Whitlock');
  await expect(page.getByRole('button', { name: 'Call' })).toBeVisible();
  // Call is awaited first, so the menu is known to be open when the absence of Delete is checked.
  await expect(page.getByRole('button', { name: 'Delete' })).toBeHidden();

  // the app's files come from a server, which the browser has to reach; the company's stays away
  await page.close();
  // Set while still offline, so that no request slips through to the company's server when the
  // connection returns. It covers both tabs opened below.
  await context.route('**/*', (route) =>
    route.request().url().includes(':3000') ? route.abort() : route.continue(),
  );
  await context.setOffline(false);
  const tab = await context.newPage();
  await tab.goto('/estimator/lead/list');
  await expect(rows(tab)).toHaveText([/Emergency.*Tobias Lindqvist/s]);
  const other = await context.newPage();
  await other.goto('/estimator/lead/list');
  await expect(rows(other)).toHaveText([/Emergency.*Tobias Lindqvist/s]);
  await context.unrouteAll();
  // one of them sends it
  for (const each of [tab, other]) {
    await expect(row(each, 'Margaret Whitlock')).toBeVisible({ timeout: 60_000 });
    await expect(row(each, 'Tobias Lindqvist')).toContainText('Emergency');
    await expect(each.locator('#usWaiting')).toBeHidden();
  }
});

test('an estimator with their own leads only sees no others, and names are plain text', async ({
  page,
  companyPort,
}) => {
  const name = 'Ash & Sons <b>Ltd</b>';
  await page.route('**/leads/list/1', async (route) => {
    const url = `http://127.0.0.1:${companyPort}/app/leads/list/1`;
    // The real answer is fetched and just the first lead's client renamed, in both name fields.
    const reply = await (await route.fetch({ url })).json();
    reply.data.leads[0].client.name = reply.data.leads[0].client.client_name = name;
    await route.fulfill({ json: reply });
  });
  await open(page, 'marcus.lind');
  // Were the name treated as markup, the row would read "Ash & Sons Ltd" and this text would not
  // be found.
  await expect(row(page, name)).toBeVisible();
  await page.locator('#leadListFilter').click();
  await choose(page, 'Clear');
  await choose(page, 'Apply');
  await expect(page.locator('#leadListFilter .count')).toHaveCount(0);
  await expect(rows(page).first()).toBeVisible();
  // allInnerTexts does not wait, and an empty list would pass the loop unchecked, hence the wait
  // for a first row above.
  for (const initials of await rows(page).locator('.ava').allInnerTexts()) {
    expect(initials).toBe('ML');
  }
  await openMenu(page, name);
  await expect(page.getByRole('button', { name: 'Edit' })).toBeVisible();
  await expect(page.getByRole('button', { name: /Change assignee|Delete/ })).toHaveCount(0);
});

test('a lead that was tapped when the line had just gone opens once it is back', async ({
  page,
  app,
}) => {
  await open(page, 'olivia.hart');
  app.isAway = true; // usually before the app has prefetched what a tap needs
  const project = /client\/project\/lead\/20072$/;
  // Listens before the tap for either result: a request fails, or the project opens after all.
  const outcome = Promise.race([page.waitForEvent('requestfailed'), page.waitForURL(project)]);
  await row(page, 'Margaret Whitlock').click();
  await outcome;
  app.isAway = false;
  await expect(async () => {
    // The address is checked before each new tap, because the row is gone once the project has
    // opened.
    if (!project.test(page.url())) await row(page, 'Margaret Whitlock').click();
    await expect(page).toHaveURL(project, { timeout: 2000 });
  }).toPass();
});
