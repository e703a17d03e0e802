/*
 * Tests the client list with hundreds of clients, with a rewritten reply and without network. The
 * small locators at the top are shared by the tests and evaluated at each use, so they follow the
 * list as it is redrawn. Routes on `/clients/get/1` hold or change what the server answers to the
 * list, and the last test makes a client with the form helpers, then follows the row from the
 * device's own copy to the server's.
 */
import type { Page, Route } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { contact, create, fillClient, fillLead, next } from './client-form.ts';

const rows = (page: Page) => page.locator('#clientList .client-row');
const row = (page: Page, client: string) => rows(page).filter({ hasText: client });
const openMenu = (page: Page, client: string) =>
  row(page, client).getByRole('button', { name: 'Menu' }).click();
/**
 * `exact` matters because a name otherwise matches any button that contains it.
 */
const choose = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).click();

test('a client is found among hundreds by words, a filter and scrolling, and shows tags on demand @wide', async ({
  page,
  company,
}) => {
  // The company has 48 clients of its own, so 300 more give the 348 below; the last test expects
  // 48 + 1 = 49.
  await company.addClients(300);
  await signIn(page, 'olivia.hart');
  // The menu button shows in some layouts only, and there it has to be opened first.
  if (await page.locator('#usMenu').isVisible()) await page.locator('#usMenu').click();
  await page.locator('#usClients').click();
  const total = page.locator('#clientListTotal');
  await expect(total).toHaveText('348');

  const tag = page.locator('.tag', { hasText: 'Commercial' });
  const search = page.getByRole('searchbox');
  // until the server has answered, nobody else stands under the text
  const held = Promise.withResolvers<void>();
  const waitForIt = (route: Route) => held.promise.then(() => route.continue());
  await page.route('**/clients/get/1', waitForIt, { times: 1 });
  await search.fill('ropewalk co-op');
  await expect(rows(page)).toHaveCount(0);
  await expect(page.locator('#clientList')).toContainText('Loading');
  held.resolve();
  // The list form of `toHaveText` also demands exactly one row. The two words typed needn't be
  // neighbours: "Housing" stands between them in the name. The `s` flag lets the pattern run over
  // line breaks.
  await expect(rows(page)).toHaveText([/^\s*C\s*Ropewalk Housing Co-op.*60 Ropewalk Avenue/s]);
  await expect(tag).toBeHidden();
  await page.locator('#clientListTags').click();
  await expect(tag).toBeVisible();
  await search.fill('');
  await expect(total).toHaveText('348');

  await page.locator('#clientListFilter').click();
  await page.getByRole('combobox', { name: 'Client type' }).click();
  await page.getByRole('option', { name: 'Municipal' }).click();
  await choose(page, 'Apply');
  await expect(page.locator('#clientListFilter .count')).toHaveText('1');
  // Waits for the filtered total before the first row is looked at, since the unfiltered rows may
  // still be there.
  await expect(total).not.toHaveText('348');
  await expect(rows(page).first()).toHaveText(/^\s*M/);
  await page.locator('#clientListFilter').click();
  await choose(page, 'Clear');
  await choose(page, 'Apply');
  await expect(total).toHaveText('348');

  const fiftieth = page.locator('[aria-posinset="50"]');
  // never past rows that are yet to be drawn
  await expect(async () => {
    // Rows are drawn as the list is scrolled, so the last one drawn is brought into view again and
    // again until the fiftieth exists. The short timeout keeps each round quick.
    await rows(page)
      .last()
      .evaluate((row) => row.scrollIntoView());
    await expect(fiftieth).toBeAttached({ timeout: 200 });
  }).toPass();
  await fiftieth.scrollIntoViewIfNeeded();
  // Kept to prove that going back restores the same row at the same place; `useInnerText` makes
  // the later comparison read the text in the same way.
  const text = await fiftieth.innerText();
  await fiftieth.locator('.row-open').click();
  await expect(page).toHaveURL(/client\/profile\/\d+\?tab=1/);
  await page.goBack();
  await expect(fiftieth).toHaveText(text, { useInnerText: true });
  await expect(fiftieth).toBeInViewport();
});

test('the menu reaches a client without a primary contact by the first one', async ({
  page,
  companyPort,
}) => {
  const client = 'Ash & <b>Sons</b>';
  await page.route('**/clients/get/1', async (route) => {
    // The reply is fetched from the company's server and only its first client is changed, so the
    // rest of the list stays real. The tags in the name must appear as plain text.
    const url = `http://127.0.0.1:${companyPort}/app/clients/get/1`;
    const reply = await (await route.fetch({ url })).json();
    Object.assign(reply.data[0], { name: client, primary_contact: null });
    await route.fulfill({ json: reply });
  });
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/list');
  await expect(row(page, client)).toContainText('Not added');
  const sheet = page.getByRole('dialog');
  for (const [entry, shown] of [
    ['Call', '(705) 555-0177'],
    ['Navigate', '245 Hawthorn Drive'],
  ]) {
    await openMenu(page, client);
    await choose(page, entry);
    await expect(sheet).toContainText(shown);
    await page.keyboard.press('Escape');
    // The sheet has to be gone before the next round opens the menu of the row.
    await expect(sheet).toBeHidden();
  }
  await openMenu(page, client);
  await choose(page, 'Send email/SMS');
  await expect(sheet).toContainText('astrid.nyberg@example.com');
});

test('a client made without network stands alone in the list until the server has made them', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/list');
  // The list must have loaded once while online, as it is shown again without network later.
  await expect(row(page, 'Astrid Nyberg')).toBeVisible();
  await page.locator('#usPlus').click();
  await page.locator('#usCreateClient').click();
  await fillClient(page, 'Greta Lund');
  await contact(page, 0).getByRole('textbox', { name: 'Phone' }).fill('7055550111');
  await next(page).click();
  await fillLead(page, 'Two ash trees');
  await goOffline(context, appUrl);
  await create(page).click();
  // A client made offline has a provisional id of thirteen digits, while the server's ids, such as
  // 10001, have five.
  await expect(page).toHaveURL(/client\/profile\/\d{13}/);

  await page.goto('/estimator/client/list');
  // One pattern means one row: known clients such as Astrid Nyberg are not shown until "Clients"
  // is chosen.
  await expect(rows(page)).toHaveText([/Greta Lund.*555-?\s?0111.*9 Elm Street/s]);
  await choose(page, 'Clients');
  await expect(row(page, 'Astrid Nyberg')).toBeVisible();
  await expect(row(page, 'Greta Lund')).toHaveCount(1);
  await choose(page, 'Pending');
  await expect(rows(page)).toHaveCount(1);
  await rows(page).locator('.row-open').click();
  await expect(page.locator('client-profile')).toContainText('Greta Lund');
  await page.goBack();

  // Listens before the network returns, as the waiting client may be sent at once.
  const made = page.waitForResponse('**/clients/create');
  await goOnline(context);
  const { data } = await (await made).json();
  await expect(page.locator(`#clientListItem${data.client_id}`)).toContainText('Greta Lund');
  // The row with the provisional id must be gone, not stand beside the server's.
  await expect(row(page, 'Greta Lund')).toHaveCount(1);
  await expect(page.locator('#clientListTotal')).toHaveText('49');
});
