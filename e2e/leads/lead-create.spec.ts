/*
 * Fills in the form for a new lead as a user would and checks what becomes of it when the server
 * refuses, the line hangs, the network is gone, or the user moves on too early. Many tests hold a
 * request back behind a promise, act while it is pending, and then release it, which makes the
 * awkward moment last as long as needed. `made` yields the id that the server gives the lead, and
 * it has to be started before the step that sends the form.
 */
import type { Locator, Page } from '@playwright/test';
import { fillClient, fillLead, next } from '../clients/client-form.ts';
import { keysWith } from '../device.ts';
import { expect, offlineNote, signIn, test } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { add, expectNames, goOffline, goOnline, pdf, viewPdf } from '../media/strip.ts';

/**
 * The exact name keeps 'Client' from also matching 'Referral client', which appears for some
 * sources.
 */
const field = (page: Page, name: string) => page.getByRole('combobox', { name, exact: true });
const create = (page: Page) => page.locator('#formButton_createLeadCreate');

async function choose(page: Page, name: string, option: string): Promise<void> {
  // The options exist only while the list is open, so the field is clicked first. The option's
  // name may be a part of the full text.
  await field(page, name).click();
  await page.getByRole('option', { name: option }).click();
}

const project = (id: number) => `/estimator/client/project/lead/${id}`;

const made = async (page: Page): Promise<number> => {
  const isCall = (url: string) => url.endsWith('/leads/create_lead');
  // Other answers from the same address are passed over: a preflight by its method, and a refused
  // attempt by `ok()`. So the id belongs to a lead that was really made.
  const reply = await page.waitForResponse(
    (it) => isCall(it.url()) && it.request().method() === 'POST' && it.ok(),
  );
  return (await reply.json()).data.lead_id;
};

test.beforeEach(({ page }) => signIn(page, 'olivia.hart'));

test('a lead that lacks something is not sent: a tap on the button marks what, goes there and says so', async ({
  page,
}) => {
  await page.goto('/estimator/lead/create');
  await expect(create(page)).toBeDisabled();
  await page.getByLabel('Lead description').fill('Two ash trees');
  // `force` skips Playwright's wait for an enabled button, which would never end here. Two taps
  // must still give only one message, as counted below.
  await create(page).dblclick({ force: true });
  await expect(field(page, 'Client')).toBeFocused();
  await expect(page.getByText('Please fill in required fields')).toHaveCount(1);
  const marked = page.locator('._missing');
  // The two are the client and the source, as the choices below take the count from 2 to 1 to 0.
  await expect(marked).toHaveCount(2);
  // a client who has had leads before would fill in this one too
  await choose(page, 'Referred by', 'Website');
  await expect(marked).toHaveCount(1);
  await create(page).click({ force: true });
  await expect(field(page, 'Client')).toBeFocused();
  await choose(page, 'Client', 'Jamal Carter');
  await expect(marked).toHaveCount(0);
  await expect(create(page)).toBeEnabled();
});

test('a lead is taken during a call; when it is refused nothing is lost, and a double tap makes one', async ({
  page,
}) => {
  await page.locator('#usPlus').click();
  await page.locator('#usCreateLead').click();
  await expect(field(page, 'Client')).toBeFocused();
  await expect(create(page)).toBeDisabled();
  // with the keyboard alone
  await page.keyboard.press('j');
  await expect(page.locator('#selectSearch')).toBeFocused();
  // the server's answer takes the place of what the device has found
  const found = page.waitForResponse(
    (answer) => !!answer.request().postData()?.includes('"search":"jamal"'),
  );
  await page.keyboard.type('amal');
  await (await found).finished();
  await expect(page.getByRole('option')).toHaveText(/Jamal Carter/);
  for (const key of ['ArrowDown', 'Enter']) await page.keyboard.press(key);
  await expect(field(page, 'Client')).toHaveText('Jamal Carter');
  await choose(page, 'Referred by', 'Website');
  await page.getByLabel("Lead address (if different from client's address)").check();
  await page.getByRole('button', { name: 'Address in separate fields' }).click();
  // Characters with a meaning in HTML must come back unchanged in the editor at the end.
  await page.getByLabel('Street').fill('9 <Elm> & Oak');
  await page.getByLabel('Lead description').fill('Two ash trees & a stump');
  await page.getByText('Emergency').click();
  await add(page.locator('photos'), pdf('permit.pdf'));
  await expect(page.getByRole('button', { name: 'permit.pdf' })).toBeVisible();

  // The page takes its data from another origin, so without this header the browser would keep the
  // made-up answer from it.
  const headers = { 'access-control-allow-origin': '*' };
  const gate = Promise.withResolvers<void>();
  await page.route('**/leads/create_lead', async (route) => {
    // Holds the refusal back until the form has been tried in the state where it is being sent.
    await gate.promise;
    const json = { status: false, message: 'No more leads today' };
    await route.fulfill({ status: 400, headers, json });
  });
  const sent = page.waitForRequest('**/leads/create_lead');
  await create(page).click();
  await sent;
  // what is typed now would be lost
  await page.getByLabel('Lead description').focus();
  await expect(page.getByLabel('Lead description')).not.toBeFocused();
  gate.resolve();
  await expect(page.getByText('No more leads today')).toBeVisible();
  // The next attempt has to reach the real server. What was typed isn't entered again, so it must
  // have survived the refusal.
  await page.unrouteAll();

  const calls: string[] = [];
  page.on('request', (request) => calls.push(request.url()));
  const lead = made(page);
  // Two quick taps on an enabled button; the count of calls below must still be one.
  await create(page).dblclick();
  const id = await lead;
  await expect(create(page)).toHaveCount(0);
  expect(calls.filter((url) => url.endsWith('/leads/create_lead'))).toHaveLength(1);

  await expect(page).toHaveURL(project(id));
  await expect(page.locator('#leadPhotos').getByRole('button', { name: /permit/ })).toBeVisible();
  await page.locator('#leadMenu').click();
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  const dialog = page.getByRole('dialog', { name: 'Edit lead' });
  await expect(dialog.getByRole('combobox', { name: 'Referred by' })).toHaveText('Website');
  await expect(dialog.getByLabel('Lead description')).toHaveValue('Two ash trees & a stump');
  await expect(dialog.getByLabel('Address', { exact: true })).toHaveValue(/^9 <Elm> & Oak/);
  await expect(dialog.getByRole('radio', { name: 'Emergency' })).toBeChecked();
});

test('the next call is taken while what the last ones were about is still being sent', async ({
  page,
}) => {
  const line = Promise.withResolvers<void>();
  const calls = /\/(leads\/create_lead|tasks\/create_task|clients\/create)$/;
  // Holds all three kinds of calls on one promise, so a single `resolve` lets the whole backlog
  // go.
  await page.route(calls, (route) => line.promise.then(() => route.fallback()));
  const begin = async (entry: string, path: string) => {
    await page.locator('#usPlus').click();
    await page.locator(entry).click();
    // the form before has a field "Client" too
    await expect(page).toHaveURL(new RegExp(`/${path}/create$`));
  };
  const send = async (button: Locator) => {
    // Waits only for the request to go out. Its answer is held back, so waiting for that would
    // block the test.
    const sent = page.waitForRequest(calls);
    await button.click();
    await sent;
  };
  const details = page.getByLabel('Details', { exact: true });
  await begin('#usTask', 'task');
  await details.fill('Ring Ann');
  await page.getByLabel('Start time').fill('13:00');
  await page.getByLabel('Office task').check();
  await send(page.locator('#formButton_submit'));
  await begin('#usTask', 'task');
  // The new form must start fresh although the visit before is still under way.
  await expect(details).not.toHaveValue('Ring Ann');

  await begin('#usCreateLead', 'lead');
  await choose(page, 'Client', 'Astrid Nyberg');
  await choose(page, 'Referred by', 'Website');
  await send(create(page));
  await begin('#usCreateLead', 'lead');
  await expect(field(page, 'Client')).toHaveText('Not selected');

  await begin('#usCreateClient', 'client');
  await fillClient(page, 'Mill Lofts');
  await next(page).click();
  await fillLead(page, 'Two ash trees');
  await send(create(page));
  await begin('#usCreateClient', 'client');
  await expect(page.locator('#formTextInput_name')).toHaveValue('');
  await fillClient(page, 'Elm Court');
  const made = page.waitForResponse('**/clients/create');
  // Releases the backlog while 'Elm Court' is half filled in, so the answer for 'Mill Lofts'
  // arrives in the middle of it.
  line.resolve();
  await (await made).finished();
  // the answer doesn't take the user away
  await next(page).click();
  await fillLead(page, 'One oak');
  await create(page).click();
  await expect(page.getByRole('heading', { name: 'Elm Court' })).toBeVisible();
});

test('a lead is made although its user goes on while its address is looked up', async ({
  page,
}) => {
  await page.goto('/estimator/lead/create?client_id=10008');
  // An enabled button shows that the client's data has arrived, so the address look-up is all that
  // can delay the lead.
  await expect(create(page)).toBeEnabled();
  await page.getByLabel("Lead address (if different from client's address)").check();
  const gate = Promise.withResolvers<void>();
  await page.route('**/geocode/json*', (route) => gate.promise.then(() => route.continue()));
  const asked = page.waitForRequest('**/geocode/json*');
  await page.getByLabel('Address', { exact: true }).fill('9 Elm Street, Fernhollow, ON');
  const lead = made(page);
  await create(page).click();
  // The look-up must have begun before the user leaves, or the test would miss the moment it is
  // about.
  await asked;
  await page.locator('#usAgenda').click();
  // The form is gone before the look-up is answered, so the sending can't depend on its being on
  // the screen.
  await expect(create(page)).toHaveCount(0);
  gate.resolve();
  expect(await lead).toBeGreaterThan(0);
});

test('what was filled in for one client goes when another is chosen, however late it comes', async ({
  page,
}) => {
  await page.goto('/estimator/lead/create?client_id=10008');
  // A client given in the URL is fixed and can't be changed, so the second half opens the form
  // without one.
  await expect(field(page, 'Client')).toBeDisabled();
  await expect(field(page, 'Project tax')).toHaveText('GST (5%)');
  await expect(field(page, 'Referred by')).toHaveText('Client');
  await expect(field(page, 'Referral client')).toHaveCount(0);
  await expect(create(page)).toBeEnabled();

  await page.goto('/estimator/lead/create');
  await choose(page, 'Client', 'Jamal Carter');
  await expect(field(page, 'Referred by')).toHaveText('Client');
  const gate = Promise.withResolvers<void>();
  // Set only after the first visit to this client, so just the coming request for the details is
  // held back.
  await page.route('**/clients/details/10008', (route) =>
    gate.promise.then(() => route.continue()),
  );
  await field(page, 'Client').click();
  await page.locator('#selectSearch').fill('chapel');
  await page.getByRole('option', { name: 'Chapel Street Public School' }).click();
  await expect(field(page, 'Lead contact')).toHaveText(/Nadia Petrenko/);
  // 'Client' was filled in for Jamal Carter and must not stay for the next one, even before the
  // new details are there.
  await expect(field(page, 'Referred by')).toHaveText('Not selected');
  await expect(page.getByText('Loading client data, please wait')).toBeVisible();
  await expect(create(page)).toBeDisabled();
  await choose(page, 'Client', 'Astrid Nyberg');
  await choose(page, 'Referred by', 'Website');
  await expect(create(page)).toBeEnabled();
  // The listener is set before the release, and the checks come after the answer, so they see its
  // effect if it has one.
  const late = page.waitForResponse('**/clients/details/10008');
  gate.resolve();
  await late;
  await expect(field(page, 'Lead contact')).toHaveText(/Astrid Nyberg/);
  // The held answer belongs to client 10008, whose tax is GST (5%) as seen above. HST (13%) shows
  // that it didn't overwrite the client chosen since.
  await expect(field(page, 'Project tax')).toHaveText('HST (13%)');
  await expect(field(page, 'Referred by')).toHaveText('Website');
  await expect(page.getByText('Loading client data, please wait')).toHaveCount(0);

  // a source of another kind asks for something else
  await choose(page, 'Referred by', 'Employee');
  await expect(field(page, 'Referral employee')).toBeVisible();
  await expect(create(page)).toBeDisabled();
});

test('a lead that is typed in one tab outlasts the making of one in another, and the end of its tab', async ({
  page,
  context,
}) => {
  const path = '/estimator/lead/create';
  const text = (tab: Page) => tab.getByLabel('Lead description');
  await page.goto(path);
  await text(page).fill('Hedge along the lane');
  // A tab of the same context shares its storage, so the drafts of the two tabs could get in each
  // other's way.
  const other = await context.newPage();
  await other.goto(path);
  await choose(other, 'Client', 'Astrid Nyberg');
  await choose(other, 'Referred by', 'Website');
  await text(other).fill('Two ash trees');
  // The draft has to be on the device before the reload, which would otherwise lose it.
  await expect.poll(() => keysWith(other, 'Two ash trees')).not.toEqual([]);
  await Promise.all([page, other].map((tab) => tab.reload()));
  await expect(text(page)).toHaveValue('Hedge along the lane');
  await expect(text(other)).toHaveValue('Two ash trees');
  // `made` stands first so that it listens before the click sends the lead.
  await Promise.all([made(other), create(other).click()]);
  await expect(other).not.toHaveURL(path);

  // Making the other lead must clear only that tab's draft.
  await page.reload();
  await expect(text(page)).toHaveValue('Hedge along the lane');
  await page.close();
  // The tab that typed the draft is closed, and the remaining one takes it over when it opens the
  // form.
  await other.goto(path);
  await expect(text(other)).toHaveValue('Hedge along the lane');
});

test('a PDF can be looked at in the middle of a new lead', async ({ page }) => {
  await page.goto('/estimator/lead/create');
  await choose(page, 'Client', 'Astrid Nyberg');
  await page.getByLabel('Lead description').fill('Hedge along the lane');
  await add(page.locator('photos'), pdf('permit.pdf'));
  await viewPdf(page, 'permit.pdf');
  await expect(page).toHaveURL(/\/pdf/);
  // The PDF has a URL of its own, so going back returns to the form, which must still have its
  // client, text and file.
  await page.goBack();
  await expect(field(page, 'Client')).toHaveText('Astrid Nyberg');
  await expect(page.getByLabel('Lead description')).toHaveValue('Hedge along the lane');
  await expect(page.getByRole('button', { name: 'permit.pdf' })).toBeVisible();
});

test('a PDF lies above the dialog that has its file, and closing it leaves what was typed', async ({
  page,
}) => {
  await stepTo(page, '/estimator/task/create?client_id=10003');
  await page.getByRole('button', { name: 'New lead' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByLabel('Lead description').fill('Hedge along the lane');
  await add(dialog.locator('photos'), pdf('permit.pdf'));
  await viewPdf(page, 'permit.pdf');
  await page.locator('#pdfBack').click();
  await expect(page.locator('#pdfBack')).toHaveCount(0);
  await viewPdf(page, 'permit.pdf');
  await expect(page.locator('#pdfBack')).toBeVisible();
  // The first round closed the PDF with its button, this one uses the key. Escape must close the
  // PDF only and not the dialog beneath it.
  await page.keyboard.press('Escape');
  await expect(page.locator('#pdfBack')).toHaveCount(0);
  await expect(dialog.getByLabel('Lead description')).toHaveValue('Hedge along the lane');
});

test('nobody waits for files whose upload hangs to make a lead, which gets them later', async ({
  page,
}) => {
  await page.goto('/estimator/lead/create');
  await choose(page, 'Client', 'Astrid Nyberg');
  await choose(page, 'Referred by', 'Website');
  const line = Promise.withResolvers<void>();
  // Holds the uploads from before the files are added, so neither can finish early.
  await page.route('**/leads/preupload', (route) => line.promise.then(() => route.continue()));
  await add(page.locator('photos'), pdf('permit.pdf'), pdf('plan.pdf'));
  await expect(create(page)).toBeDisabled();
  const lead = made(page);
  // The click waits until the button is enabled. The uploads are still held, so it must become
  // enabled without them.
  await create(page).click();
  await expect(page).toHaveURL(/\/estimator\/lead\/list/);
  line.resolve();
  const id = await lead;
  // The mark for waiting work goes only when the files have followed, which may take longer than
  // the usual wait.
  await expect(page.locator('#usWaiting')).toBeHidden({ timeout: 60_000 });
  await stepTo(page, project(id));
  const strip = page.locator('#leadPhotos');
  // Exactly one of each: a file must be neither lost nor attached twice.
  for (const name of [/^permit/, /^plan/])
    await expect(strip.getByRole('button', { name })).toHaveCount(1);
});

test('without network a lead waits with its file, and both reach the server', async ({
  page,
  context,
  appUrl,
}) => {
  // Triples the time limit, as this test goes through several forms and an outage.
  test.slow();
  await page.goto('/estimator/lead/create');
  // the device keeps the clients that it has seen
  await field(page, 'Client').click();
  // Opening the list once with network lets the device store the clients; the choices made offline
  // depend on it.
  await expect(page.getByRole('option', { name: 'Astrid Nyberg' })).toBeVisible();
  await page.keyboard.press('Escape');
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await choose(page, 'Client', 'Astrid Nyberg');
  // the file of a form that is left comes back with it, and goes when the user throws that away
  await add(page.locator('photos'), pdf('left.pdf'));
  await stepTo(page, '/estimator/lead/list');
  await expect(page.locator('#leadList')).toBeVisible();
  await stepTo(page, '/estimator/lead/create');
  await expect(page.getByRole('button', { name: 'left.pdf' })).toBeVisible();
  // Clears the form and its file. The strip at the end expects 'permit' alone, so 'left.pdf'
  // mustn't come back with the next lead.
  await page.getByRole('button', { name: 'Start over' }).click();
  await expect(field(page, 'Client')).toHaveText('Not selected');
  await choose(page, 'Client', 'Astrid Nyberg');
  await choose(page, 'Referred by', 'Website');
  await page.getByLabel('Lead description').fill('Hedge along the lane');
  await add(page.locator('photos'), pdf('permit.pdf'));
  await create(page).click();
  await expect(page).toHaveURL(/\/estimator\/lead\/list/);

  // Both listeners are set before the network returns, since the waiting lead and its file may be
  // sent at once.
  const [lead, upload] = [made(page), page.waitForResponse('**/leads/upload')];
  await goOnline(context);
  const id = await lead;
  await upload;
  await stepTo(page, project(id));
  await expectNames(page.locator('#leadPhotos'), [/^permit/]);
});
