/*
 * Drives the info tab of a client's profile in a browser: contacts, project addresses and payment
 * cards are changed through the page and then checked. `open` signs in and loads the profile,
 * `entry` finds a block by its text, and `refuse` arms one refusal, so that an action can fail
 * first and then be repeated against the real server. `yes` confirms a deletion in between. What
 * was stored is checked apart from the open page, for contacts by asking the server through
 * `Office`, for addresses by a reload.
 */
import type { Locator, Page } from '@playwright/test';
import type { Client, Contact } from '../../server/clients/records.ts';
import { keysWith } from '../device.ts';
import { answer, expect, signIn, test } from '../fixtures.ts';
import { Office } from '../office.ts';

const town = 10001;

async function open(page: Page, client = town): Promise<void> {
  await signIn(page, 'olivia.hart');
  await page.goto(`/estimator/client/profile/${client}`);
}

/**
 * A string matches any part of the text, whatever its case, and the locator is looked up again at
 * each use. After a rename the old name finds nothing, so a renamed contact needs a new locator.
 */
const entry = (page: Page, name: string | RegExp): Locator =>
  page.locator('.client-profile-entry').filter({ hasText: name });

/** Has the server refuse the next call of a path, and gives its message. */
async function refuse(page: Page, path: string): Promise<string> {
  const message = 'The office is working on it';
  const refusal = { status: 409, json: { status: false, message } };
  // `times: 1` drops the route after one call, so the second try goes to the server. Call this
  // before the click that sends the request.
  await page.route(`**${path}`, (route) => route.fulfill(refusal), { times: 1 });
  return message;
}

const yes = (page: Page) => answer(page, 'Yes');

test('contacts are added, changed, made the primary one and deleted, unless the server refuses', async ({
  page,
  companyPort,
}) => {
  // A second user asks the server directly, so the last check doesn't depend on what the page has
  // kept.
  const office = await new Office(companyPort, 'marcus.lind').signIn();
  const contacts = async (): Promise<Contact[]> =>
    (await office.ask<Client>(`/clients/details/${town}`)).contacts;
  const dialog = page.getByRole('dialog');
  const save = dialog.locator('#saveBtn');
  await open(page);

  await page.getByRole('button', { name: 'Add contact' }).click();
  // The client starts with five contacts, so the next title proposed is number 6.
  await expect(dialog.getByLabel('Contact title')).toHaveValue('Contact #6');
  await dialog.getByLabel('Contact name').fill('Ola <Nordmann>');
  // A name alone is not enough to save; the button is enabled once an email is typed, even one
  // that the next check rejects.
  await expect(save).toBeDisabled();
  await dialog.getByLabel('Email').fill('ola@example');
  await save.click();
  await expect(dialog.getByText('Please enter a valid email address.')).toBeVisible();
  await dialog.getByLabel('Email').fill('ola@example.com');
  // The server may give a field's fault as a list or as plain text, and both forms must reach the
  // user.
  const faults = { cc_name: ['This name is taken'], cc_email: 'This mailbox is full' };
  await page.route(
    '**/contacts/create',
    (route) => route.fulfill({ status: 422, json: { status: false, data: faults } }),
    { times: 1 },
  );
  await save.click();
  await expect(page.getByText('This name is taken')).toBeVisible();
  await expect(page.getByText('This mailbox is full')).toBeVisible();
  await expect(dialog.getByLabel('Contact name')).toHaveValue('Ola <Nordmann>');
  await dialog.getByLabel('Phone').fill('7055550177');
  await dialog.getByLabel('Use as primary').check();
  // A double click must not make two contacts: the heading below counts 6, and the final list
  // holds one Ola.
  await save.dblclick();
  await expect(dialog).toHaveCount(0);
  const ola = entry(page, 'Ola <Nordmann>');
  await expect(ola).toContainText('(705) 555-0177');
  await expect(ola.getByRole('img', { name: 'Primary' })).toBeVisible();
  // The primary contact can't be deleted, so its entry has no such button.
  await expect(ola.getByRole('button', { name: 'Delete contact' })).toHaveCount(0);
  await expect(page.getByText('Contacts - 6')).toBeVisible();

  await ola.getByRole('button', { name: 'Edit contact' }).click();
  await expect(dialog.getByText('Primary', { exact: true })).toBeVisible();
  // An emptied phone is stored as an empty string and shown as "Not added"; the final list checks
  // the stored side.
  await dialog.getByLabel('Phone').fill('');
  await save.click();
  await expect(ola).toContainText('Not added');

  const gordon = entry(page, 'Gordon Teale');
  const remove = gordon.getByRole('button', { name: 'Delete contact' });
  const message = await refuse(page, '/contacts/delete/15002');
  await remove.click();
  await yes(page);
  await expect(page.getByText(message)).toBeVisible();
  await remove.click();
  await yes(page);
  await expect(gordon).toHaveCount(0);
  await entry(page, 'Mei Tanaka').getByRole('button', { name: 'Edit contact' }).click();
  await dialog.getByLabel('Contact name').fill('Mei Sato');
  await save.click();
  await expect(entry(page, 'Mei Sato')).toBeVisible();

  // The order counts too: the new contact comes last and a rename moves nobody. Six contacts less
  // Gordon leave five, and just the one saved with "Use as primary" has 1 in `cc_print`.
  const kept = (await contacts()).map((it) => [it.cc_name, it.cc_phone, it.cc_print]);
  expect(kept).toEqual([
    ['Priya Raman', expect.any(String), 0],
    ['Mei Sato', expect.any(String), 0],
    ['Luc Fortier', expect.any(String), 0],
    ['Abena Osei', expect.any(String), 0],
    ['Ola <Nordmann>', '', 1],
  ]);
});

test("a contact's half typed phone number can be completed after a restart", async ({ page }) => {
  await open(page);
  const phone = page.getByRole('dialog').getByLabel('Phone');
  await page.getByRole('button', { name: 'Add contact' }).click();
  // The field formats while typing, so `705555` becomes `(705) 555`, which the poll below looks
  // for on the device before the page is reloaded.
  await phone.pressSequentially('705555');
  // the app keeps what is typed a moment later
  await expect.poll(() => keysWith(page, /contact of.*\(705\) 555/)).not.toEqual([]);
  await page.reload();
  await page.getByRole('button', { name: 'Add contact' }).click();
  await expect(phone).toHaveValue(/555/);
  // Puts the caret behind the restored digits; typed elsewhere, `0177` would not complete the
  // number.
  await phone.press('End');
  await phone.pressSequentially('0177');
  await expect(phone).toHaveValue('(705) 555-0177');
});

test("the contact dialog shows the field that is typed into, and its buttons, above a phone's keyboard", async ({
  page,
}) => {
  const free = 380;
  await open(page);
  await page.getByRole('button', { name: 'Add contact' }).click();
  const dialog = page.getByRole('dialog');
  const email = dialog.getByLabel('Email');
  await email.click();
  // No real keyboard opens here, so the visible height is overridden and the resize event sent by
  // hand, as the browser does when a keyboard takes up space.
  await page.evaluate((value) => {
    Object.defineProperty(visualViewport, 'height', { value });
    visualViewport!.dispatchEvent(new Event('resize'));
  }, free);
  // `y` grows downwards from the top of the viewport: a button at 330 that is 40 high ends at 370,
  // which is within the free 380.
  const bottomOf = async (element: Locator) => {
    const { y, height } = (await element.boundingBox())!;
    return y + height;
  };
  const save = dialog.locator('#saveBtn');
  await expect.poll(() => bottomOf(save)).toBeLessThanOrEqual(free);
  // Read only after the buttons have settled above the keyboard, as the email field must end above
  // this line.
  const { y } = (await save.boundingBox())!;
  await expect.poll(() => bottomOf(email)).toBeLessThan(y);
});

test("an address is renamed, also when its tab is left at once, and leads to the place's projects", async ({
  page,
}) => {
  await open(page);
  // The addresses are folded again after a tab change or a reload, so this is repeated each time.
  const unfold = () => page.getByRole('button', { name: 'Project addresses (3)' }).click();
  await unfold();
  const park = page.getByLabel('Address name').nth(1);
  const name = '/leads/addresses/update';
  await expect(park).toHaveValue('Millrace Park');

  const message = await refuse(page, name);
  // There is no save button: typing alone sends the name, and a refusal puts the old one back.
  await park.fill('Refused');
  await expect(page.getByText(message)).toBeVisible();
  await expect(park).toHaveValue('Millrace Park');

  // the first answer comes after the second name was typed
  const gate = Promise.withResolvers<void>();
  // Only the first update is held. The test waits until it is sent, types the second name and then
  // lets the first go on, so its answer arrives while a newer name stands in the field.
  await page.route(`**${name}`, (route) => gate.promise.then(() => route.continue()), { times: 1 });
  const sent = page.waitForRequest(`**${name}`);
  await park.fill('First');
  await sent;
  await park.fill('Second');
  // Listens before the gate opens, or the answer could pass unnoticed.
  const answered = page.waitForResponse(`**${name}`);
  gate.resolve();
  await answered;
  await page.locator('#clientTabNotes').click();
  await page.locator('#clientTabInfo').click();
  await unfold();
  await expect(park).toHaveValue('Second');
  // The second name may still be on its way when the page reloads, so loading is repeated until
  // the server gives it back.
  await expect(async () => {
    await page.reload();
    await unfold();
    await expect(park).toHaveValue('Second', { timeout: 2000 });
  }).toPass();

  await page.getByRole('link', { name: '20001-L' }).click();
  await expect(page).toHaveURL(/\/client\/project\/\w+\/20001/);
});

test('an address without projects is deleted, unless the server refuses', async ({ page }) => {
  await open(page, 10002);
  await page.getByRole('button', { name: 'Project addresses (2)' }).click();
  const street = entry(page, '12 Weir Street');
  const message = await refuse(page, '/leads/addresses/delete');
  await street.getByRole('button', { name: 'Delete' }).click();
  await yes(page);
  await expect(page.getByText(message)).toBeVisible();
  // Set up after the refusal, so it waits for the real deletion. The entry may vanish before the
  // server has answered, and a reload at that point could still bring it back.
  const deleted = page.waitForResponse('**/leads/addresses/delete');
  await street.getByRole('button', { name: 'Delete' }).click();
  await yes(page);
  await expect(street).toHaveCount(0);
  await deleted;
  await page.reload();
  await expect(page.getByRole('button', { name: 'Project addresses (1)' })).toBeVisible();
});

test('a payment card is added and deleted', async ({ page }) => {
  await open(page);
  await page.getByRole('button', { name: 'Billing details (0)' }).click();
  await page.getByRole('button', { name: 'Add credit card' }).click();
  const frame = page.frameLocator('#addCreditIframe');
  // the dialog grows with its page, and the first click may miss
  await expect(() => frame.getByLabel('Mastercard debit').check({ timeout: 1000 })).toPass();
  await frame.getByRole('button', { name: 'Save card' }).click();
  const card = page.locator('.row').filter({ hasText: 'XXXX XXXX XXXX 5556' });
  await expect(card.getByRole('img', { name: 'mastercard' })).toBeVisible();
  await card.getByRole('button', { name: 'Delete' }).click();
  await yes(page);
  await expect(card).toHaveCount(0);
  await expect(page.getByRole('button', { name: 'Billing details (0)' })).toBeVisible();
});
