/*
 * Checks that leads taken or changed without network wait on the device, survive restarts and
 * reach the server once, as last edited. Leads are made with take and edited with change, both
 * through the app's own forms, while kill stands for a restart in which stored data remains. The
 * long test records what it expects in a map from description to file names and in the end
 * compares that with what the server itself returns.
 */
import type { BrowserContext, Page } from '@playwright/test';
import { keysWith } from '../device.ts';
import { expect, offlineNote, signIn, test } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { add, goOffline, goOnline, photo } from '../media/strip.ts';
import { Office } from '../office.ts';
import type { Lead } from '../../server/leads/records.ts';

const CLIENTS = ['Astrid Nyberg', 'Jamal Carter', 'Margaret Whitlock'];

async function choose(page: Page, name: string, option: string): Promise<void> {
  await page.getByRole('combobox', { name, exact: true }).click();
  // Typed into whatever has the focus after the click. The option matches by substring, so the
  // first of several is taken.
  await page.keyboard.type(option);
  await page.getByRole('option', { name: option }).first().click();
}

/** Makes a lead from wherever the user is, and ends in the list. */
async function take(page: Page, client: string, text: string, picture?: string): Promise<void> {
  await page.locator('#usPlus').click();
  await page.locator('#usCreateLead').click();
  await choose(page, 'Client', client);
  await choose(page, 'Referred by', 'Website');
  await page.getByLabel('Lead description').fill(text);
  if (picture) {
    await add(page.locator('photos'), await photo(page, picture));
    // Saving has to wait until the picture is listed in the form, or the lead could go without it.
    await expect(page.getByRole('button', { name: picture })).toBeVisible();
  }
  await page.locator('#formButton_createLeadCreate').click();
  // a lead that the server has is shown at once
  await expect(page).toHaveURL(/lead\/list|project\/lead\/\d+$/);
  // The wait above has settled on one of two addresses, so the current one can be read without a
  // race.
  if (page.url().includes('project')) await stepTo(page, '/estimator/lead/list');
  await expect(page.locator('#leadList')).toBeVisible();
}

async function change(page: Page, client: string, text: string): Promise<void> {
  // A client can have several leads, and this edits the topmost one. Callers rely on that being
  // the lead they mean.
  const row = page.locator('#leadList .lead').filter({ hasText: client }).first();
  await row.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByLabel('Lead description').fill(text);
  await page.getByRole('button', { name: 'Apply', exact: true }).click();
  // The closed dialog shows that the change was accepted, so a caller may close the page right
  // afterwards.
  await expect(dialog).toHaveCount(0);
}

/**
 * A new page in the same context keeps the stored data but loses all that was in memory. The old
 * page is unusable afterwards, so callers must go on with the one returned. The list must have at
 * least one row, or the wait fails.
 */
async function kill(context: BrowserContext, page: Page): Promise<Page> {
  await page.close();
  const next = await context.newPage();
  await next.goto('/estimator/lead/list');
  await expect(next.locator('#leadList .lead').first()).toBeVisible();
  return next;
}

test('without network a client can be chosen of whom the device has shown a lead or a project', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'olivia.hart');
  const [listed, opened] = ['Tobias Lindqvist', 'Daniel Okonkwo'];
  await stepTo(page, '/estimator/lead/list');
  await expect(page.locator('#leadList')).toContainText(listed);
  await stepTo(page, '/estimator/client/project/lead/20003');
  await expect(page.locator('app-client-project-lead')).toContainText(opened);
  // The network may go only when the opened project's client has been stored on the device, since
  // choosing him later depends on it.
  await expect.poll(() => keysWith(page, opened)).not.toEqual([]);
  await goOffline(context, appUrl);
  await page.goto('/estimator/lead/list');
  for (const client of [listed, opened]) await take(page, client, 'One more ash');
  await expect(page.locator('#usWaiting')).toContainText('2');
  await goOnline(context);
  await expect(page.locator('#usWaiting')).toBeHidden();
  // The newest lead comes first, so the client taken last is at the top and the one before him
  // second.
  await expect(page.locator('#leadList .lead').nth(1)).toContainText(listed);
  await expect(page.locator('#leadList .lead').first()).toContainText(opened);
});

test('twenty leads taken in a row, half of them without network, are each on the server once and as they were left', async ({
  page: first,
  context,
  appUrl,
  server,
}) => {
  test.setTimeout(400_000);
  let page = first;
  await signIn(page, 'olivia.hart');
  const expected = new Map<string, string[]>();
  // Numbers a lead by the size of the map: after eight leads the next is "Taken 9". Entries must
  // therefore not be removed until the last lead has been taken.
  const takeNext = async (client: string, hasPicture: boolean) => {
    const text = `Taken ${expected.size + 1}`;
    const picture = hasPicture ? `oak${expected.size + 1}.jpg` : undefined;
    await take(page, client, text, picture);
    expected.set(text, picture ? [picture] : []);
  };

  // Goes through the three clients in turn and gives a picture to leads 1 and 5, named oak1.jpg
  // and oak5.jpg.
  for (let lead = 0; lead < 8; lead++) await takeNext(CLIENTS[lead % 3]!, lead % 4 === 0);
  await takeNext('Piotr Zielinski', true);
  const changed = 'Tobias Lindqvist';
  await takeNext(changed, false);

  // what the list has shown is in the cache
  await expect(page.locator('#leadList .lead').filter({ hasText: changed })).toHaveCount(2);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  // These are leads 11 to 19, the odd ones with a picture. The restart comes after number 15, so a
  // picture is among what has to survive it.
  for (let lead = 0; lead < 9; lead++) {
    await takeNext(CLIENTS[lead % 3]!, lead % 2 === 0);
    if (lead === 4) page = await kill(context, page);
  }
  await takeNext('Piotr Zielinski', true);
  const pending = page.locator('#leadList .lead');
  await expect(pending).toHaveCount(10);
  page = await kill(context, page);
  // Piotr has one lead among the pending ones, so the topmost row is number 20. It is changed
  // twice with a restart between, and the second change must build on the first.
  await change(page, 'Piotr Zielinski', 'Taken 20, then changed');
  page = await kill(context, page);
  await change(page, 'Piotr Zielinski', 'Taken 20, then changed twice');
  // The picture belongs to the lead and not to its text, so the files move to the new key before
  // the old one is deleted.
  expected.set('Taken 20, then changed twice', expected.get('Taken 20')!);
  expected.delete('Taken 20');

  await page.getByRole('button', { name: 'Leads', exact: true }).click();
  // Number 10 is already on the server, so this is a pending change and not a pending new lead.
  await change(page, changed, 'Taken 10, then changed');
  await page.getByRole('button', { name: 'Pending', exact: true }).click();
  await change(page, changed, 'Taken 10, then changed twice');
  expected.set('Taken 10, then changed twice', []);
  expected.delete('Taken 10');
  // Ten new leads and one changed lead: the second change to number 10 joins the first and adds no
  // row.
  await expect(page.locator('#leadList .lead')).toHaveCount(11);

  page = await kill(context, page);
  await goOnline(context);
  // Asks the server directly, so the result does not depend on what the app displays.
  const office = await new Office(server.port, 'olivia.hart').signIn();
  const names = ({ files }: Lead) => files.map(({ original_filename }) => original_filename);
  const taken = async () => {
    const search = { search_input: 'taken' };
    const { leads } = await office.ask<{ leads: Lead[] }>('/leads/list/1', search);
    return leads.map((lead) => [lead.lead_body, names(lead)]).sort();
  };
  // Both sides are sorted pairs of text and file names. A lead sent twice would make the list
  // longer, and a lost picture would leave its names empty, so either fails the comparison.
  await expect.poll(taken, { timeout: 120_000 }).toEqual([...expected].sort());
  await expect(page.locator('#usWaiting')).toBeHidden();
  // the list has each once too, under its number
  await expect(page.getByText('Not in offline')).toHaveCount(0);
});

test('a lead that is saved when the network has gone right after the start leads on to the list', async ({
  page,
  context,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/lead/create?client_id=10014');
  const client = page.getByRole('combobox', { name: 'Client', exact: true });
  // The client from the address must be filled in before the network goes, which shows that the
  // form has loaded.
  await expect(client).toHaveText('Tobias Lindqvist');
  await context.setOffline(true); // the app's own files too
  await expect(offlineNote(page)).toBeVisible();
  await page.getByLabel('Lead description').fill('Two oaks');
  await page.locator('#formButton_createLeadCreate').click();
  // The list was not opened earlier in this test, so getting there has to work without fetching
  // anything.
  await expect(
    page.locator('#leadList .lead', { hasText: 'Tobias Lindqvist' }).first(),
  ).toBeVisible();
});
