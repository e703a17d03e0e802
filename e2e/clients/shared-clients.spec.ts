/*
 * Checks that a user and a colleague can work on the same client without undoing each other's
 * changes. The user has a form, a profile or a list open in the page, the colleague writes through
 * the session from atDesk, and the user then saves, deletes or calls from a screen that is out of
 * date. Several cases repeat this with the browser offline, where the user's changes wait and are
 * sent after the colleague's. The order in each test matters: the page must have loaded its old
 * data before the colleague writes.
 */
import type { Page } from '@playwright/test';
import type { Client, Contact } from '../../server/clients/records.ts';
import { expect, settled, signIn, test } from '../fixtures.ts';
import { Office } from '../office.ts';

const [whitlock, contact] = [10002, 15006];
/**
 * The exact match keeps a short name such as 'Yes' or 'Call' from also matching buttons whose
 * names merely contain it.
 */
const choose = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).click();

async function atDesk(port: number) {
  const marcus = await new Office(port, 'marcus.lind').signIn();
  // The method is bound because the tests call it on this new object, where it would otherwise
  // lose the session it belongs to.
  return {
    ask: marcus.ask.bind(marcus),
    saved: () => marcus.ask<Client>(`/clients/details/${whitlock}`),
  };
}

test("a client's name is corrected while a colleague adds tags, an address and an access note", async ({
  page,
  company,
}) => {
  const marcus = await atDesk(company.port);
  // Writes the address in three places: as the address, within the intersection and as a tag. It
  // returns the first two in the form in which the saved client holds them. The tags are left out
  // because the client returns them as objects with a name, so they need a check of their own.
  const change = async (address: string) => {
    const client = {
      client_tags: ['Repeat client', 'Heritage tree', address],
      ...{ client_address: address, client_main_intersection: `Behind ${address}` },
    };
    await marcus.ask(`/clients/update/${whitlock}`, client);
    const { client_tags: _, ...place } = client;
    return place;
  };
  await signIn(page, 'olivia.hart');
  // Fills in the name without saving, so that the colleague's change can come between the loading
  // of the form and the click on Update.
  const rename = async (name: string) => {
    await page.goto(`/estimator/client/create?client_id=${whitlock}`);
    await page.getByLabel('Name', { exact: true }).fill(name);
  };

  await rename('Margaret Whitlock-Bell');
  const first = await change('5 Elm Street');
  await choose(page, 'Update');
  await expect(page.getByText('5 Elm Street').first()).toBeVisible();
  const now = await marcus.saved();
  // letters address the contact, who had the client's name
  const names = (name: string) => ({ name, contacts: [{ cc_name: name }] });
  expect(now).toMatchObject({ ...first, ...names('Margaret Whitlock-Bell') });
  expect(now.tags.map(({ name }) => name)).toContain('5 Elm Street');

  await rename('Margaret Bell');
  // Cuts off only the page's browser context; the colleague's session still reaches the server.
  await page.context().setOffline(true);
  await choose(page, 'Update');
  // Makes sure that the user's changes are already waiting before the colleague writes, so they
  // are the older ones when they are sent.
  await expect(page.locator('#usWaiting')).toContainText('2');
  const second = await change('6 Oak Street');
  await page.context().setOffline(false);
  await expect.poll(() => marcus.saved()).toMatchObject({ ...second, ...names('Margaret Bell') });
});

test("a contact's title is corrected while a colleague changes the number, and then deletes the contact", async ({
  page,
  company,
}) => {
  const marcus = await atDesk(company.port);
  const call = (cc_phone: string) =>
    marcus.ask(`/contacts/update/${contact}`, { cc_client_id: whitlock, cc_phone });
  // Reads the client again at each call, so that it can be polled; the result is undefined once
  // the contact is gone.
  const saved = async () =>
    (await marcus.saved()).contacts.find(({ cc_id }): boolean => cc_id === contact);
  const dialog = page.getByRole('dialog');
  await signIn(page, 'olivia.hart');
  await page.goto(`/estimator/client/profile/${whitlock}`);
  await settled(page); // a late answer would show the colleague's change
  const entry = page.locator('.client-profile-entry').filter({ hasText: 'Margaret Whitlock' });
  const edit = async (title: string) => {
    await entry.getByRole('button', { name: 'Edit contact' }).click();
    await dialog.getByLabel('Contact title').fill(title);
  };

  await edit('Owner');
  // The dialog was opened with the former number. If Update sent that number back along with the
  // title, the colleague's correction would be lost, so the check below wants both new values.
  await call('7055550111');
  await choose(page, 'Update');
  await expect(entry).toContainText('(705) 555-0111');
  expect(await saved()).toMatchObject({ cc_title: 'Owner', cc_phone: '7055550111' });

  await edit('Landlady');
  await page.context().setOffline(true);
  await choose(page, 'Update');
  await expect(dialog).toHaveCount(0);
  await call('7055550122');
  await page.context().setOffline(false);
  await expect.poll(saved).toMatchObject({ cc_title: 'Landlady', cc_phone: '7055550122' });

  const bell: Partial<Contact> = {
    cc_client_id: whitlock,
    cc_name: 'Ann Bell',
    cc_phone: '7055550133',
  };
  await marcus.ask('/contacts/create', bell);
  await edit('Client');
  await marcus.ask(`/contacts/delete/${contact}`);
  await choose(page, 'Update');
  await expect(page.getByText('This contact has been deleted meanwhile.')).toBeVisible();
  // The failed save must leave the dialog open with the typed title in it, so that the user's text
  // is not lost.
  await expect(dialog.getByLabel('Contact title')).toHaveValue('Client');
});

test('a contact whom a colleague has changed is deleted only after another question', async ({
  page,
  company,
}) => {
  const marcus = await atDesk(company.port);
  const bell: Partial<Contact> = { cc_client_id: whitlock, cc_name: 'Ann Bell' };
  const contacts = async () => (await marcus.saved()).contacts;
  await marcus.ask('/contacts/create', { ...bell, cc_phone: '7055550133' });
  await marcus.ask('/contacts/create', { ...bell, cc_name: 'Tom Bell', cc_phone: '7055550144' });
  const id = (await contacts()).find(({ cc_name }) => cc_name === 'Ann Bell')!.cc_id;
  await signIn(page, 'olivia.hart');
  await page.goto(`/estimator/client/profile/${whitlock}`);
  await settled(page); // a late answer would show the colleague's change
  const entry = (name: string) => page.locator('.client-profile-entry').filter({ hasText: name });
  const remove = async (name: string) => {
    await entry(name).getByRole('button', { name: 'Delete contact' }).click();
    await choose(page, 'Yes');
  };

  await expect(entry('Ann Bell')).toBeVisible();
  // The page must still show 7055550133 at this moment; the visible entry above proves that it had
  // loaded.
  await marcus.ask(`/contacts/update/${id}`, { cc_client_id: whitlock, cc_phone: '7055550199' });
  await remove('Ann Bell');
  const changed = page.getByRole('dialog', { name: /changed since you saw it/ });
  await expect(changed).toContainText('7055550199');
  await changed.getByRole('button', { name: 'Cancel' }).click();
  await expect(entry('Ann Bell')).toContainText('(705) 555-0199');

  // their own correction is nobody else's
  await entry('Tom Bell').getByRole('button', { name: 'Edit contact' }).click();
  await page.getByRole('dialog').getByLabel('Contact title').fill('Owner');
  // The correction and the deletion are both made offline, so the deletion follows a change of the
  // same contact that the server does not know yet. It must go through without the second question
  // that the other contact brought up.
  await page.context().setOffline(true);
  await choose(page, 'Update');
  await remove('Tom Bell');
  await expect(entry('Tom Bell')).toHaveCount(0);
  await page.context().setOffline(false);
  // The client began with one contact and was given two; with one of those deleted, two remain.
  // The counter must then be hidden, which shows that nothing is still waiting to be sent.
  await expect.poll(async () => (await contacts()).length).toBe(2);
  await expect(page.locator('#usWaiting')).toBeHidden();
});

test('from an old list, the user calls and drives to what a colleague has corrected, and the list follows', async ({
  page,
  company,
}) => {
  // The page's clock is replaced before the app loads, so that the timers it sets can be run
  // forward below.
  await page.clock.install();
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/lead/list');
  const row = page.locator('.list-row').filter({ hasText: '20072-L' });
  await expect(row).toContainText('555-0131');
  const marcus = await atDesk(company.port);
  const call = { cc_client_id: whitlock, cc_phone: '7055550999' };
  await marcus.ask(`/contacts/update/${contact}`, call);
  await marcus.ask('/leads/update_lead', { lead_id: 20072, lead_address: '5 Elm Street' });

  const sheet = page.getByRole('dialog');
  for (const [entry, corrected] of [
    ['Call', '(705) 555-0999'],
    ['Navigate', '5 Elm Street'],
  ]) {
    await row.getByRole('button', { name: 'Menu' }).click();
    await choose(page, entry);
    await expect(sheet).toContainText(corrected);
    await page.keyboard.press('Escape');
    await expect(sheet).toBeHidden();
  }
  // The row still has the old number although the sheets showed the corrected one, so the sheets
  // did not take their data from the list.
  await expect(row).toContainText('555-0131');
  // Runs the page's timers through one minute, within which the list has to read its rows again.
  await page.clock.runFor('01:00');
  await expect(row).toContainText('555-0999');
});
