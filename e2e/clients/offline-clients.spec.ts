/*
 * Checks in a browser that clients and contacts changed without network survive the end of the
 * page and arrive on the server without duplicates. The helpers at the top work the profile screen
 * through its dialogs and return once a dialog, entry or name shows the result, so their calls can
 * follow one another directly. The first test compares the screen offline after a restart, the
 * screen after reconnecting, and the records read through StoryOffice. The second follows a
 * half-typed name from a client's offline number to the number it has after sending.
 */
import type { Locator, Page } from '@playwright/test';
import { keysWith } from '../device.ts';
import { answer, expect, offlineNote, settled, signIn, test } from '../fixtures.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { StoryOffice } from '../offline/chaos/office.ts';
import { create, fillClient, fillLead, next } from './client-form.ts';

/**
 * The text filter matches part of an entry, regardless of case: 'Cy' would also find 'Cyd'. Names
 * used on one screen must therefore not contain each other at the time they are looked up.
 */
const entry = (page: Page, name: string): Locator =>
  page.locator('.client-profile-entry').filter({ hasText: name });
/**
 * An array given to toHaveText fixes both the number of entries and their order. Each name becomes
 * a regular expression, so it need match just part of the entry, and a name with characters such
 * as brackets or a plus sign would need escaping first.
 */
const shown = (page: Page, names: string[]) =>
  expect(page.locator('.client-profile-entry')).toHaveText(names.map((name) => new RegExp(name)));

/**
 * Needs the contact dialog to be open already. Fields that aren't named keep their content, an
 * empty text clears its field, and without isPrimary the box is left as it is and not unticked.
 */
async function saveContact(page: Page, fields: Record<string, string>, isPrimary = false) {
  const dialog = page.getByRole('dialog');
  for (const [label, text] of Object.entries(fields)) await dialog.getByLabel(label).fill(text);
  if (isPrimary) await dialog.getByLabel('Use as primary').check();
  await dialog.locator('#saveBtn').click();
  await expect(dialog).toHaveCount(0);
}

async function change(page: Page, name: string, fields: Record<string, string>, isPrimary = false) {
  await entry(page, name).getByRole('button', { name: 'Edit contact' }).click();
  await saveContact(page, fields, isPrimary);
}

async function add(page: Page, name: string) {
  await page.getByRole('button', { name: 'Add contact' }).click();
  await saveContact(page, { 'Contact name': name, Phone: '7055550177' });
}

async function remove(page: Page, name: string) {
  await entry(page, name).getByRole('button', { name: 'Delete contact' }).click();
  await answer(page, 'Yes');
  await expect(entry(page, name)).toHaveCount(0);
}

async function rename(page: Page, name: string) {
  await page.locator('#clientEdit').click();
  await page.locator('#formTextInput_name').fill(name);
  await page.getByRole('button', { name: 'Update' }).click();
  await expect(page).toHaveURL(/client\/profile/);
  await expect(page.locator('.client-profile-name')).toContainText(name);
}

test('what is done with clients in flight mode is shown after a restart, and reaches the server once', async ({
  page: first,
  context,
  appUrl,
  server,
}) => {
  // Triples the time limit of the test, as the wait for the server's number further down may take
  // 60 seconds by itself.
  test.slow();
  let page = first;
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/profile/10001');
  await expect(entry(page, 'Gordon Teale')).toBeVisible();
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();

  await remove(page, 'Gordon Teale');
  await add(page, 'Ola Nordmann');
  // This contact was itself made offline a moment ago, so the change concerns a record the server
  // doesn't know yet.
  await change(page, 'Ola Nordmann', { 'Contact name': 'Ola Dahl' });
  await change(page, 'Mei Tanaka', { Email: '' }, true);
  await rename(page, 'Fernhollow Parks');
  // The expected order on the profile: becoming primary doesn't move Mei Tanaka to the top, and
  // the contact added offline comes last.
  const town = ['Priya Raman', 'Mei Tanaka', 'Luc Fortier', 'Abena Osei', 'Ola Dahl'];

  await page.goto('/estimator/client/create');
  await fillClient(page, 'Mill Lofts');
  await next(page).click();
  await fillLead(page, 'Two ash trees');
  await create(page).click();
  // A client made offline has a number of thirteen digits in its address. The address is kept,
  // because the new page has to find the client by it while still offline.
  await expect(page).toHaveURL(/client\/profile\/\d{13}/);
  const lofts = page.url();
  await add(page, 'Bob');
  await add(page, 'Cy');
  await change(page, 'Cy', { 'Contact name': 'Cyd' }, true);
  // Bob is added and deleted before anything is sent, so he must be missing both from the screen
  // and from the server's contacts below.
  await remove(page, 'Bob');
  await rename(page, 'Mill & Lofts');

  // A new page in the same context has the stored data of the old one but nothing of its memory.
  // What it shows now must have been written to the device.
  await page.close();
  page = await context.newPage();
  await page.goto('/estimator/client/profile/10001');
  await expect(page.locator('.client-profile-name')).toContainText('Fernhollow Parks');
  await shown(page, town);
  await page.goto(lofts);
  await expect(page.locator('.client-profile-name')).toContainText('Mill & Lofts');
  await shown(page, ['Mill & Lofts', 'Cyd']);

  await goOnline(context);
  // The open page moves to the server's number without being reloaded. The word boundary after
  // five digits keeps the thirteen-digit address from matching too early.
  await expect(page).toHaveURL(/client\/profile\/\d{5}\b/, { timeout: 60_000 });
  await expect(page.locator('#usWaiting')).toBeHidden();
  await shown(page, ['Mill & Lofts', 'Cyd']);
  const office = await new StoryOffice(server.port, 'marcus.lind').signIn();
  // An array in toMatchObject must have the same length, so a client that was sent twice would
  // fail here. The first contact bears the client's name and has followed its change to 'Mill &
  // Lofts'.
  expect(await office.clients('Mill & Lofts')).toMatchObject([
    { contacts: ['Mill & Lofts', 'Cyd'], primary: 'Cyd', leads: [{ text: 'Two ash trees' }] },
  ]);
  expect(await office.clients('Fernhollow Parks')).toMatchObject([
    { contacts: town, primary: 'Mei Tanaka' },
  ]);
  await page.goto('/estimator/client/list');
  // 'Lofts' is part of both the old and the new name, so a leftover 'Mill Lofts' would make this
  // two rows.
  await expect(page.locator('.client-row').filter({ hasText: 'Lofts' })).toHaveCount(1);
});

test('a correction that was being typed when the app ended is there once the new client was sent', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/create');
  await settled(page);
  await goOffline(context, appUrl);
  await fillClient(page, 'Mill Lofts');
  await next(page).click();
  await fillLead(page, 'Two ash trees');
  await create(page).click();
  await expect(page).toHaveURL(/client\/profile\/\d{13}/);
  await page.locator('#clientEdit').click();
  await page.locator('#formTextInput_name').fill('Mill Lofts Ltd');
  // The page may be closed only when the typed name is found on the device. The form isn't
  // submitted, so closing earlier could lose the correction for good.
  await expect.poll(() => keysWith(page, 'Mill Lofts Ltd')).not.toEqual([]);
  await page.close();

  await goOnline(context);
  const tab = await context.newPage();
  await tab.goto('/estimator/client/list');
  await expect(tab.locator('#usWaiting')).toBeHidden();
  // The list still has the name the client was created with, as the correction was typed but not
  // confirmed.
  await tab.getByText('Mill Lofts').first().click();
  // One to nine digits up to the end or a query rule out the thirteen-digit number, so this is the
  // client as the server knows it. The correction typed under the old number must turn up in its
  // form.
  await expect(tab).toHaveURL(/client\/profile\/\d{1,9}(\?|$)/);
  await tab.locator('#clientEdit').click();
  await expect(tab.locator('#formTextInput_name')).toHaveValue('Mill Lofts Ltd');
});
