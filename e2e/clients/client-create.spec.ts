/*
 * Takes the two-step form for a new client and their first lead through refusals, lost networks,
 * reloads and interrupted typing. The form keeps what is typed on the device, so the tests check
 * both that nothing is lost on the way and that nothing passes to the next client. Most end by
 * asking the server, as another user, what was really made. A client made without network lives
 * under a temporary id until the queue has been sent, which is why those checks are repeated for
 * up to a minute.
 */
import type { Page } from '@playwright/test';
import type { Client } from '../../server/clients/records.ts';
import { changeConfiguration } from '../configuration.ts';
import { keptOnDevice, keysWith } from '../device.ts';
import { expect, offlineNote, signIn, test } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { add, goOffline, goOnline, pdf, viewPdf } from '../media/strip.ts';
import { StoryOffice } from '../offline/chaos/office.ts';
import { contact, create, fillClient, fillLead, next } from './client-form.ts';

/** Fills in a new client and their first lead. */
async function fillBoth(page: Page): Promise<void> {
  // Stops at the filled-in lead without pressing Create, so a test can still add files, cut the
  // network or block the request.
  await fillClient(page, 'Mill Lofts');
  await next(page).click();
  await fillLead(page, 'Two ash trees');
}

test.beforeEach(({ page }) => signIn(page, 'olivia.hart'));

test('a new client and their lead have the default tax that the company has chosen since the last start', async ({
  page,
  context,
  company,
}) => {
  const tax = (name: string) => page.getByRole('combobox', { name });
  await page.goto('/estimator/client/create');
  await expect(tax('Client tax')).toHaveText('HST (13%)');
  const default_tax = { name: 'GST', value: 5, rate: 1.05 };
  await changeConfiguration(context, company, { default_tax });
  await page.reload();
  await expect(tax('Client tax')).toHaveText('GST (5%)');
  // Without the route the server's own configuration applies again, and the form for a lead must
  // follow it back to HST.
  await context.unroute('**/app/configurations*');
  await page.goto('/estimator/lead/create');
  await expect(tax('Project tax')).toHaveText('HST (13%)');
});

test('a client with several contacts is made with the first lead, once, and nothing typed is lost on the way @wide', async ({
  page,
  server,
}) => {
  test.slow();
  const start = page.url();
  await page.locator('#usPlus').click();
  await page.locator('#usCreateClient').click();
  // The tags in the name must come out as plain text. The later search for the name with its tags
  // finds nothing if the page renders them as markup.
  await fillClient(page, 'Mill <b>Lofts</b>');
  await page.getByRole('combobox', { name: 'Client tax' }).click();
  await page.getByRole('option', { name: 'GST (5%)' }).click();
  await expect(next(page)).toBeEnabled();

  await page.getByRole('button', { name: 'Add contact' }).click();
  const second = contact(page, 1);
  await second.getByLabel('Contact name').fill('Bob');
  await expect(next(page)).toBeDisabled();
  const [phone, email] = ['Phone', 'Email'].map((name) => second.getByRole('textbox', { name }));
  // Ten digits alone don't make a phone number: 4160000000 keeps Next disabled, 4165550142 enables
  // it, and a half-typed email disables it again.
  await phone.fill('4160000000');
  await expect(next(page)).toBeDisabled();
  await phone.fill('4165550142');
  await expect(next(page)).toBeEnabled();
  await email.fill('bob@');
  await expect(next(page)).toBeDisabled();
  await email.fill('bob@example.com');
  await second.getByRole('button', { name: 'Make primary' }).click();
  await next(page).click();

  // The tax chosen for the client in the first step becomes the default of the project in the
  // second.
  await expect(page.getByRole('combobox', { name: 'Project tax' })).toHaveText('GST (5%)');
  await fillLead(page, 'Two ash trees');
  await add(page.locator('photos'), pdf('permit.pdf'));
  await expect(create(page)).toBeEnabled();
  // Goes back to the first step and forward again, then into the PDF viewer and back. Contacts and
  // lead must outlast both detours.
  await page.locator('#usBack').click();
  await expect(contact(page, 1).getByLabel('Contact name')).toHaveValue('Bob');
  await expect(page.getByRole('button', { name: 'Cancel' })).toHaveCount(0);
  await next(page).click();
  await viewPdf(page, 'permit.pdf');
  await expect(page).toHaveURL(/\/pdf/);
  await page.goBack();
  await expect(page.getByLabel('Lead description')).toHaveValue('Two ash trees');

  const refusal = { status: false, message: 'No more clients today' };
  const headers = { 'access-control-allow-origin': '*' };
  const path = '**/clients/create';
  // Refuses once; the form has to stay filled in, as the next press on Create sends it again
  // without any typing.
  await page.route(path, (route) => route.fulfill({ status: 400, headers, json: refusal }), {
    times: 1,
  });
  await create(page).click();
  await expect(page.getByText(refusal.message)).toBeVisible();
  const calls: string[] = [];
  // The listener comes after the refused attempt, so that one isn't counted. Preflight requests go
  // to the same address, which is why only POST counts below.
  page.on('request', (it) => it.url().endsWith('/clients/create') && calls.push(it.method()));
  await create(page).dblclick();
  await expect(page).toHaveURL(/\/client\/profile\/\d{5}\?/);
  await expect(page.getByText('Mill <b>Lofts</b>').first()).toBeVisible();
  expect(calls.filter((method) => method === 'POST')).toHaveLength(1);
  await page.goBack();
  // The way back from the new profile skips both steps of the form, so Create can't be reached
  // again from there.
  await expect(page).toHaveURL(start);

  const office = await new StoryOffice(server.port, 'marcus.lind').signIn();
  expect(await office.clients('Lofts')).toMatchObject([
    {
      name: 'Mill <b>Lofts</b>',
      contacts: ['Mill <b>Lofts</b>', 'Bob'],
      leads: [{ text: 'Two ash trees', files: [{ name: 'permit.pdf' }] }],
    },
  ]);
  const [{ primary_contact, client_tax_name }] = await office.ask<Client[]>('/clients/get/1', {
    filters: { search: 'Lofts' },
  });
  const { cc_name, cc_phone } = primary_contact!;
  // Bob was added second but made primary, so the server must name him here, with his phone and
  // the tax that was picked.
  expect([cc_name, cc_phone, client_tax_name]).toEqual(['Bob', '4165550142', 'GST']);
});

for (const isOnline of [true, false]) {
  test(`who lacks a client for a new estimate makes one and goes on with the estimate, ${isOnline ? 'with' : 'without'} network`, async ({
    page,
    context,
    appUrl,
    server,
  }) => {
    test.slow();
    await page.goto('/estimator/fill/estimate');
    await expect(page.locator('#fillConfirm')).toBeVisible();
    if (!isOnline) {
      // Goes offline only after the page for filling in is visible, so its first load doesn't
      // depend on the missing network.
      await goOffline(context, appUrl);
      await expect(offlineNote(page)).toBeVisible();
    }
    await page.getByRole('button', { name: 'Create client' }).click();
    await fillBoth(page);
    await add(page.locator('photos'), pdf('permit.pdf'));
    await create(page).click();
    await expect(page).toHaveURL(/\/estimator\/estimate\/create\?/);
    await expect(page.getByText('Mill Lofts').first()).toBeVisible();

    const office = await new StoryOffice(server.port, 'marcus.lind').signIn();
    // Back online only after the estimate has opened, which proves that the estimate doesn't wait
    // for the client to reach the server.
    if (!isOnline) await goOnline(context);
    await expect(async () =>
      expect(await office.clients('Lofts')).toMatchObject([
        {
          contacts: ['Mill Lofts'],
          leads: [{ text: 'Two ash trees', files: [{ name: 'permit.pdf' }] }],
        },
      ]),
    ).toPass({ timeout: 60_000 });
  });
}

test('a file that was picked without network reaches the lead when the network is back before Create', async ({
  page,
  context,
  appUrl,
  server,
}) => {
  await page.goto('/estimator/client/create');
  await fillBoth(page);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await add(page.locator('photos'), pdf('permit.pdf'));
  await expect(page.getByRole('button', { name: 'permit.pdf' })).toBeVisible();
  // Listens before the network returns, because the upload may start at once. Create is pressed
  // only after the file has arrived, so the lead has to pick up a file that was uploaded ahead of
  // it.
  const upload = page.waitForResponse((it) => it.url().endsWith('/leads/preupload') && it.ok());
  await goOnline(context);
  await upload;
  await create(page).click();
  await expect(page).toHaveURL(/\/client\/profile\//);
  const office = await new StoryOffice(server.port, 'marcus.lind').signIn();
  await expect(async () =>
    expect(await office.clients('Lofts')).toMatchObject([
      { leads: [{ files: [{ name: 'permit.pdf' }] }] },
    ]),
  ).toPass({ timeout: 60_000 });
});

test('a client who is queued when the app ends is not offered to be made again', async ({
  page,
}) => {
  await page.goto('/estimator/client/create');
  await fillBoth(page);
  // Playwright asks the handler added last first. The refusal below therefore answers the first
  // request and is then used up; the second falls to this handler, which never answers.
  await page.route('**/clients/create', () => undefined);
  const headers = { 'access-control-allow-origin': '*' };
  const refusal = { status: 400, headers, json: { message: 'The name is too long' } };
  await page.route('**/clients/create', (route) => route.fulfill(refusal), { times: 1 });
  await create(page).click();
  await expect(page.getByText(refusal.json.message)).toBeVisible();
  await page.locator('#usBack').click();
  await page.locator('#formTextInput_name').fill('Lofts');
  await next(page).click();
  const typed = async () =>
    Object.keys(await keptOnDevice(page)).filter((key) => key.includes('typed_'));
  // Two entries are kept while the form is being filled in. Create must clear both although no
  // answer has come, as the queue now holds the client; otherwise the reload would offer the same
  // client again.
  await expect.poll(typed).toHaveLength(2);
  await create(page).click();
  await expect.poll(typed).toEqual([]);
  await page.reload();
  await expect(next(page)).toBeVisible();
  await expect(page.locator('#formTextInput_name')).toHaveValue('');
});

test('a client who is refused while the next one is typed waits with their lead', async ({
  page,
}) => {
  // Keeps the first client's request open until the second client has been typed.
  const answer = Promise.withResolvers<void>();
  await page.route('**/clients/create', async (route) => {
    await answer.promise;
    const headers = { 'access-control-allow-origin': '*' };
    await route.fulfill({ status: 400, headers, json: { status: false, message: 'Not now' } });
  });
  const begin = async () => {
    await page.locator('#usPlus').click();
    await page.locator('#usCreateClient').click();
  };
  await begin();
  await fillBoth(page);
  const sent = page.waitForRequest('**/clients/create');
  await create(page).click();
  // The request must be under way before the next client is begun, so that the empty form below is
  // due to a creation in progress.
  await sent;
  await begin();
  await expect(page.locator('#formTextInput_name')).toHaveValue('');
  await fillClient(page, 'Elm Court');
  answer.resolve();
  await page.locator('#usWaiting').filter({ hasText: 'Not saved' }).click();
  const waiting = page.getByRole('dialog', { name: 'Only on this device' });
  // The `s` flag lets the dot match line breaks, so the name and the reason may stand on different
  // lines.
  await expect(waiting).toContainText(/Mill Lofts.*Not now/s);
  await waiting.getByRole('button', { name: 'Close' }).last().click();
  await next(page).click();
  // The refused lead stays with Mill Lofts and must not appear in the form for Elm Court.
  await expect(page.getByLabel('Lead description')).toHaveValue('');
});

test("the next caller doesn't get the lead that was begun for the last one", async ({
  page,
  context,
}) => {
  const begin = async (tab: Page) => {
    await tab.locator('#usPlus').click();
    await tab.locator('#usCreateClient').click();
  };
  await begin(page);
  await fillBoth(page);
  await page.getByRole('link', { name: 'Agenda' }).click();
  // Leaving for the agenda doesn't discard anything: plus and create client lead back to the same
  // typing, in both steps.
  await begin(page);
  await expect(page.locator('#formTextInput_name')).toHaveValue('Mill Lofts');
  await next(page).click();
  await expect(page.getByLabel('Lead description')).toHaveValue('Two ash trees');
  await page.locator('#usBack').click();
  await page.getByRole('button', { name: 'Start over' }).first().click();
  await fillClient(page, 'Elm Court');
  await next(page).click();
  // "Start over" was pressed in the first step, yet it must have emptied the lead in the second
  // one too.
  await expect(page.getByLabel('Lead description')).toHaveValue('');

  // the next day, in another tab
  await fillLead(page, 'A cedar hedge');
  // Waits until the text is stored on the device, since closing the page any earlier could lose
  // it.
  await expect.poll(() => keysWith(page, 'A cedar hedge')).toHaveLength(1);
  // The new tab belongs to the same context and so shares its local storage, but not the session
  // storage of the closed one. It is opened first, so the context is never without a page.
  const tab = await context.newPage();
  await page.close();
  await tab.goto('/estimator/client/list');
  await begin(tab);
  await expect(tab.locator('#formTextInput_name')).toHaveValue('Elm Court');
  await tab.getByRole('button', { name: 'Start over' }).click();
  await fillClient(tab, 'Weir House');
  await next(tab).click();
  await expect(tab.getByLabel('Lead description')).toHaveValue('');
});

test('"Next" shows what a half typed phone number and address lack, also after the user has come back to the form', async ({
  page,
}) => {
  await page.goto('/estimator/client/create');
  await page.locator('#formTextInput_name').fill('Ann Moore');
  await contact(page, 0).getByRole('textbox', { name: 'Email' }).fill('ann@example.com');
  const phone = contact(page, 0).getByRole('textbox', { name: 'Phone' });
  await phone.pressSequentially('705555');
  await page.getByLabel('Address', { exact: true }).fill('9 Elm Street');
  await page.getByRole('link', { name: 'Agenda' }).click();
  await expect(page).toHaveURL(/agenda/); // the menu closes when the screen changes
  await page.locator('#usPlus').click();
  await page.locator('#usCreateClient').click();
  await expect(page.getByLabel('Address', { exact: true })).toHaveValue('9 Elm Street');
  // Next looks disabled while something is lacking, and `force` skips Playwright's wait for an
  // enabled button.
  await next(page).click({ force: true });
  await expect(phone).toBeFocused();
  // Six digits are an error, but an empty phone is fine beside the email. Once it is cleared, the
  // next thing lacking is the state, and the focus moves there.
  await phone.clear();
  await next(page).click({ force: true });
  await expect(page.getByLabel('State')).toBeFocused();
  await expect(page.getByText('Please fill in required fields')).toBeVisible();
});

test('a client is changed without the contacts, and an unknown one is told of', async ({
  page,
}) => {
  const start = page.url();
  await stepTo(page, '/estimator/client/profile/10001?tab=2');
  await page.locator('#clientMenu').click();
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  // The second click of the pair must not go back another step: the profile has to be what is left
  // on screen.
  await page.getByRole('button', { name: 'Cancel' }).dblclick();
  await expect(page).toHaveURL(/\/client\/profile\/10001\?tab=1/);
  await page.getByRole('button', { name: 'Edit client' }).click();
  await expect(page.getByRole('heading', { name: 'Edit client' })).toBeVisible();
  // The contacts are left out of the form when an existing client is changed.
  await expect(page.locator('.contact-editor')).toHaveCount(0);
  await page.locator('#formTextInput_name').fill('Raman & Daughters');
  await page.getByRole('button', { name: 'Update' }).click();
  await expect(page).toHaveURL(/\/client\/profile\/10001\?tab=1/);
  await expect(page.getByText('Raman & Daughters').first()).toBeVisible();
  // One step back leads to the start page, so neither the edit form nor the visits to the profile
  // have piled up in the history.
  await page.goBack();
  await expect(page).toHaveURL(start);

  await page.goto('/estimator/client/create?client_id=99999');
  await expect(page.getByText('Client info is not available')).toBeVisible();
});

test('the client of a waiting creation is still a new one on the way back, and can be changed before the server has them', async ({
  page,
  context,
  appUrl,
  server,
}) => {
  test.slow();
  await page.goto('/estimator/client/create');
  // The form has to be loaded before the network goes.
  await expect(next(page)).toBeVisible();
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await fillBoth(page);
  await page.getByRole('button', { name: 'Back', exact: true }).last().click();
  // The form for an existing client has a Cancel button, so its absence shows that this one still
  // counts as new.
  await expect(page.getByRole('button', { name: 'Cancel' })).toHaveCount(0);
  await contact(page, 0).getByRole('textbox', { name: 'Email' }).fill('');
  await expect(next(page)).toBeDisabled();
  await contact(page, 0).getByRole('textbox', { name: 'Email' }).fill('ann@example.com');
  await next(page).click();
  await create(page).click();
  // A client who waits for the server has an id of 13 digits, where the one made online above got
  // five.
  await expect(page).toHaveURL(/\/client\/profile\/\d{13}\?/);

  const [id] = /\d{13}/.exec(page.url())!;
  // Opens the waiting client by the temporary id, still without network, so the new name has to
  // join a creation that hasn't been sent yet.
  await page.goto(`/estimator/client/create?client_id=${id}`);
  await page.locator('#formTextInput_name').fill('Quince Lofts');
  await page.getByRole('button', { name: 'Update' }).click();
  await expect(page).toHaveURL(/\/client\/profile\/\d{13}\?/);
  await expect(page.getByText('Quince Lofts').first()).toBeVisible();

  const office = await new StoryOffice(server.port, 'marcus.lind').signIn();
  await goOnline(context);
  // An array must match in length too, so a second client, made under the old name or by the
  // change, would fail this. Both names contain "Lofts", so the search would find either.
  await expect(async () =>
    expect(await office.clients('Lofts')).toMatchObject([
      { name: 'Quince Lofts', leads: [{ text: 'Two ash trees' }] },
    ]),
  ).toPass({ timeout: 60_000 });
});
