/*
 * Tests the client profile as a whole: tabs and addresses, the menu, payments, tasks, project
 * filters, and what stays on the screen when the network or the server fails. `profile` builds the
 * page's address and `details` the pattern of the request for its record, which tests hold, abort
 * or answer with an error. `openMenu` gives the entries and leaves the menu open, so a test can
 * compare them or click one. `Office` and `Books` work on the same server beside the page, to
 * prepare data or to read what was really stored.
 */
import type { Page } from '@playwright/test';
import type { Client } from '../../server/clients/records.ts';
import { answer, expect, offlineNote, signIn, test, tryAgain } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';
import { Books, loseAnswer } from './books.ts';
import { create, fillClient, fillLead, next } from './client-form.ts';

const profile = (id: number | string, query = '') => `/estimator/client/profile/${id}${query}`;
const details = (id: number) => `**/clients/details/${id}`;

const tab = (page: Page, name: string) => page.locator(`#clientTab${name}`);
const active = (page: Page) => page.locator('.strip._top .tab._active');
const tasks = (page: Page) => page.locator('client-profile-tasks .task');
const entries = (page: Page) => page.locator('.popmenu .popmenu_item').allInnerTexts();

/**
 * Waits for the menu before reading it, because `allInnerTexts` takes what is there at that moment
 * and would give an empty list too early.
 */
async function openMenu(page: Page, button = '#clientMenu'): Promise<string[]> {
  await page.locator(button).click();
  await expect(page.locator('.popmenu')).toBeVisible();
  return entries(page);
}

/**
 * Deletes the first task shown, so a second call takes the one that has moved up.
 */
const removeTask = async (page: Page) => {
  await openMenu(page, '#clientTaskMenu0');
  await page.getByRole('button', { name: 'Delete' }).click();
  await answer(page, 'Yes');
};

test('the address names the tab, also after a step back', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await stepTo(page, '/estimator/lead/list');
  await expect(page.locator('#leadList')).toBeVisible();
  // A missing or unknown tab becomes tab 1 in the address. One step back must then reach the lead
  // list, so the corrected address replaces the entry in the history and doesn't add one.
  for (const query of ['', '?tab=abc']) {
    await stepTo(page, profile(10001, query));
    await expect(page).toHaveURL(/10001\?tab=1$/);
    await expect(active(page)).toHaveText('Info');
    await page.goBack();
    await expect(page).toHaveURL(/lead\/list$/);
  }

  await stepTo(page, profile(10001));
  await tab(page, 'Tasks').click();
  await expect(page).toHaveURL(/\?tab=3$/);
  await expect(active(page)).toHaveText('Tasks (2)');
  await openMenu(page, '#clientTaskMenu0');
  await page.getByRole('button', { name: 'Lead profile' }).click();
  await expect(page).toHaveURL(/client\/project\/lead\/\d+$/);
  await page.goBack();
  await expect(active(page)).toHaveText('Tasks (2)');

  await tab(page, 'Notes').click();
  await expect(page.locator('client-notes')).toBeVisible();
  await expect(page.locator('#clientMenu')).toHaveCount(0);
  // Tasks and Notes were opened one after the other, yet a single step back leaves the profile:
  // changing tabs adds nothing to the history.
  await page.goBack();
  await expect(page).toHaveURL(/lead\/list$/);

  // On so narrow a screen the last tab may lie outside the strip; `ratio: 1` demands that it is
  // scrolled fully into view.
  await page.setViewportSize({ width: 280, height: 650 });
  await stepTo(page, profile(10001, '?tab=4'));
  await expect(tab(page, 'Notes')).toBeInViewport({ ratio: 1 });

  // No client has this id, so the page must say so and stop its loading sign.
  await stepTo(page, profile(19999));
  await expect(page.getByText('Client info is not available')).toBeVisible();
  await expect(page.locator('.pageload')).toHaveCount(0);

  // The handler neither answers nor passes the request on, so the load hangs until the user goes
  // back, which must remove the loading sign as well.
  await page.route(details(10002), () => undefined); // no answer
  await stepTo(page, profile(10002));
  await expect(page.locator('.pageload')).toBeVisible();
  await page.goBack();
  await expect(page.locator('.pageload')).toHaveCount(0, { timeout: 5000 });
});

test('the menu offers what can be done now', async ({ page, context }) => {
  await signIn(page, 'olivia.hart');
  await stepTo(page, profile(10001));
  const create = ['Add lead', 'Add estimate', 'Add workorder', 'Add invoice'];
  // What is left without network: payments, messages and tasks drop out of the full menu. The
  // comparisons below check the order too.
  const anywhere = [...create, 'Tree inventory', 'Edit'];
  const all = [...create, 'Send email/SMS', 'Add task', 'Tree inventory', 'Edit'];
  expect(await openMenu(page)).toEqual(['Add payment', ...all]);
  await page.getByRole('button', { name: 'Add invoice' }).click();
  await expect(page).toHaveURL(/fill\/invoice\?client_id=10001/);
  await page.goBack();

  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  expect(await openMenu(page)).toEqual(anywhere);
});

test('a payment from the menu shows in the totals, and a task leads to each of the invoices', async ({
  page,
  companyPort,
}) => {
  // Gives the project a second invoice, so that the task's menu has to list each one.
  await (await Books.open(companyPort, 20017)).addInvoice();
  const office = await new Office(companyPort, 'olivia.hart').signIn();
  // The client is found by name, since the test needs the id for the address and for the route
  // below.
  const [{ client_id }] = await office.ask<Client[]>('/clients/get/1', {
    filters: { search: 'MacRae' },
  });
  // The task belongs to the lead with the two invoices; that link brings them into its menu.
  await office.ask('/tasks/create_task', {
    ...{ category: 1, assigned_id: 1, lead_id: 20017 },
    ...{ start_date: '2030-01-02', start_time: '12:30', end_time: '13:30' },
  });
  // Marcus has fewer rights, and the same menus
  await signIn(page, 'marcus.lind');
  await stepTo(page, profile(client_id, '?tab=2'));
  await page.locator('#clientTotalsSales').click();
  // Makes sure the sums before any payment are on the screen, so that a later change is seen.
  await expect(page.locator('.client-sales')).toContainText('0%');
  // `last` picks the dialog that comes latest in the page if more than one is open.
  const dialog = page.getByRole('dialog').last();
  const enter = async (amount: string) => {
    await openMenu(page);
    await page.getByRole('button', { name: 'Add payment' }).click();
    for (const [name, option] of [
      ['Payment method', 'Cheque'],
      ['Payment account', 'Tree services'],
    ]) {
      await dialog.getByRole('combobox', { name }).click();
      await page.getByRole('option', { name: option }).click();
    }
    await dialog.getByLabel('Amount', { exact: true }).fill(amount);
    await dialog.getByLabel('Amount', { exact: true }).blur();
  };
  await enter('1000');
  // a lost answer doesn't leave the old sums there
  await page.route('**/process-payment', async (route) => {
    // Armed only when the payment is on its way, so no earlier load uses up the single abort. The
    // payment itself goes through, but the first reload after it is lost.
    await page.route(details(client_id), (reload) => reload.abort(), { times: 1 });
    await route.continue();
  });
  await dialog.getByRole('button', { name: 'Add payment' }).click();
  await expect(page.locator('.client-sales')).toContainText('$ 1,000.00');
  await expect(page.getByRole('dialog')).toHaveCount(0);

  // whoever looks whether the payment was taken sees it behind the dialog
  await enter('200');
  // Called after the form is filled and just before the click, so that it concerns this payment.
  await loseAnswer(page, companyPort);
  await dialog.getByRole('button', { name: 'Add payment' }).click();
  // 1,000 + 200: the second payment was taken although its answer was lost. The dialog is still
  // open and is cancelled by hand.
  await expect(page.locator('.client-sales')).toContainText('$ 1,200.00');
  await dialog.getByRole('button', { name: 'Cancel' }).click();

  await tab(page, 'Tasks').click();
  const menu = await openMenu(page, '#clientTaskMenu0');
  const invoices = ['20017-I-1', '20017-I-2'];
  // Grouped by action, then by invoice: "Invoice profile 20017-I-1", "Invoice profile 20017-I-2",
  // then both for the status and both for the PDF, six entries in all. They must follow "Delete"
  // and end the menu.
  const each = ['Invoice profile', 'Change invoice status', 'Invoice PDF'].flatMap((entry) =>
    invoices.map((no) => `${entry} ${no}`),
  );
  expect(menu.slice(menu.indexOf('Delete') + 1)).toEqual(each);
});

test('tasks are filtered and deleted, and stay when the server refuses', async ({
  page,
  context,
  appUrl,
  server,
}) => {
  const office = await new Office(server.port, 'olivia.hart').signIn();
  // Asks the server anew at each call, since the page may drop a task before the server has.
  const tasksOf = async () => (await office.ask<Client>('/clients/details/10001')).tasks!.length;
  await signIn(page, 'olivia.hart');
  await stepTo(page, profile(10001, '?tab=3'));
  await expect(tasks(page)).toHaveCount(2);
  await page.locator('#clientTasksFilter').getByRole('combobox').click();
  await page.getByRole('option', { name: 'Done tasks' }).click();
  await expect(page.getByText('Nothing found')).toBeVisible();
  // The count is of all the tasks, not of those the filter lets through.
  await expect(page.locator('#clientTasksCount')).toHaveText('2');
  await page.locator('#clientTasksFilter').getByRole('combobox').click();
  await page.getByRole('option', { name: 'New tasks' }).click();
  await expect(tasks(page)).toHaveCount(2);

  // The refusal comes with HTTP status 200; only `status: false` in the body tells that nothing
  // was deleted.
  const refusal = { status: false, message: 'The office keeps this task' };
  await page.route('**/tasks/delete_task', (route) => route.fulfill({ json: refusal }), {
    times: 1,
  });
  await removeTask(page);
  await expect(page.getByText(refusal.message)).toBeVisible();
  await expect(tasks(page)).toHaveCount(2);
  await removeTask(page);
  await expect(tasks(page)).toHaveCount(1);
  expect(await tasksOf()).toBe(1);

  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  // Offline the task leaves the page at once and the deletion waits. The test then leaves the
  // profile and returns, to see that the task doesn't come back, and the server reaches 0 only
  // after the network does.
  await removeTask(page);
  await expect(tasks(page)).toHaveCount(0);
  await stepTo(page, '/estimator/lead/list');
  await expect(page.locator('#leadList')).toBeVisible();
  await stepTo(page, profile(10001, '?tab=3'));
  await expect(active(page)).toHaveText('Tasks');
  await goOnline(context);
  await expect.poll(tasksOf).toBe(0);
});

test('the filters of the projects stay as long as the user goes about this client', async ({
  page,
}) => {
  const count = page.locator('#clientProjectsFilter .count');
  await signIn(page, 'olivia.hart');
  await stepTo(page, profile(10001, '?tab=2'));
  await page.locator('#clientProjectsFilter').click();
  await page.getByRole('combobox', { name: 'Lead address' }).click();
  await page.getByRole('option', { name: 'Station Road' }).click();
  await page.getByRole('button', { name: 'Apply' }).click();
  await expect(count).toHaveText('1');
  // nothing is cleared before it is applied
  await page.locator('#clientProjectsFilter').click();
  const address = page.getByRole('combobox', { name: 'Lead address' });
  await expect(address).toContainText('Station Road');
  await page.getByRole('button', { name: 'Clear', exact: true }).click();
  await expect(address).toHaveText('Not selected');
  // Closes the filter without applying, so the cleared choice is dropped and the count stays at 1.
  await page.keyboard.press('Escape');
  await expect(count).toHaveText('1');
  // Visiting a project of the client and coming back keeps the filter; opening another client's
  // profile, further down, ends it even for the first one.
  await stepTo(page, '/estimator/client/project/lead/20058');
  await expect(page.locator('header h1')).toHaveText('Project 20058');
  await page.goBack();
  await expect(count).toHaveText('1');
  await stepTo(page, profile(10002, '?tab=2'));
  await expect(page.locator('client-profile-projects')).not.toContainText('Town of Fernhollow');
  // The button must be seen first, because a count of 0 would also hold on a page that isn't drawn
  // yet.
  await expect(page.locator('#clientProjectsFilter')).toBeVisible();
  await expect(count).toHaveCount(0);
  await page.goBack();
  await expect(page.locator('client-profile-projects')).toContainText('Town of Fernhollow');
  await expect(count).toHaveCount(0);
});

test('the old record stays while a load hangs or fails, and a late answer never lands on another client', async ({
  page,
  context,
}) => {
  await signIn(page, 'olivia.hart');
  await stepTo(page, profile(10001, '?tab=3'));
  await expect(tasks(page)).toHaveCount(2);
  const gate = Promise.withResolvers<void>();
  // Has no `times`, so every load of this record waits for the gate and passes freely once it is
  // open.
  await page.route(details(10001), (route) => gate.promise.then(() => route.continue()));
  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  // Coming back online makes the page load its record again. The wait is set up first, so that the
  // request isn't missed.
  const asked = page.waitForRequest(details(10001));
  await context.setOffline(false);
  await asked;
  await expect(tasks(page)).toHaveCount(2);
  await expect(page.locator('.pageload')).toHaveCount(0);

  await stepTo(page, profile(10002, '?tab=2'));
  const card = page.locator('client-profile-projects .client-name');
  // The name is read only when the first client's card has gone, or the wrong name would be kept
  // for the comparisons.
  await expect(card).not.toHaveText('Town of Fernhollow');
  const name = await card.innerText();
  const late = page.waitForResponse(details(10001));
  gate.resolve();
  // Waits for the whole body of the late answer, so that the page has had it when the name is
  // compared.
  await (await late).finished();
  await expect(card).toHaveText(name);

  await page.route(details(10002), (route) => route.fulfill({ status: 500, body: 'down' }));
  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  const failed = page.waitForResponse(details(10002));
  await context.setOffline(false);
  await (await failed).finished();
  await expect(card).toHaveText(name);

  await stepTo(page, profile(10001, '?tab=3'));
  await openMenu(page, '#clientTaskMenu0');
  // The newest route is tried first, so this one overrules the gate set above. It comes after the
  // profile has opened, so only the reload after the status change fails: the user is told, and
  // the old tasks stay.
  await page.route(details(10001), (route) => route.fulfill({ status: 500, body: 'down' }));
  await page.getByRole('button', { name: 'Change lead status' }).click();
  await page.getByText('Follow up').click();
  await page.getByRole('button', { name: 'Apply' }).click();
  await expect(page.getByText('Client info is not available')).toBeVisible();
  await expect(tasks(page)).toHaveCount(2);

  // The first load of this client fails, so there is no older record to show and the cards come
  // only after another try.
  await page.route(details(10003), (route) => route.fulfill({ status: 500, body: 'down' }));
  await stepTo(page, profile(10003, '?tab=2'));
  await tryAgain(page, details(10003));
  // `first` is needed as a client may have several cards, and the check accepts a single element
  // only.
  await expect(card.first()).toBeVisible();
});

test("a client who was made offline gets the server's id in the open profile", async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'olivia.hart');
  await stepTo(page, '/estimator/client/create');
  await expect(next(page)).toBeVisible(); // the company's configuration is there
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await fillClient(page, 'Ann Birch');
  await next(page).click();
  await fillLead(page, 'Two ash trees');
  await create(page).click();
  await expect(page).toHaveURL(/profile\/\d{12,}\?tab=1$/);
  // Until the server knows the client, even "Add lead" and "Tree inventory" are left out, which a
  // known client keeps offline.
  expect(await openMenu(page)).toEqual(['Add estimate', 'Add workorder', 'Add invoice', 'Edit']);
  await page.keyboard.press('Escape');
  await tab(page, 'Projects').click();
  await expect(page.locator('.project-card')).toHaveCount(1);
  await goOnline(context);
  // The open page changes to the server's five-digit id by itself and stays on the projects tab.
  await expect(page).toHaveURL(/profile\/\d{5}\?tab=2$/);
  await expect(page.locator('.project-card')).toContainText('9 Elm Street');
  // After a reload the new address has to work on its own, without what the open page still held.
  await page.reload();
  await expect(page.locator('.project-card')).toContainText('9 Elm Street');
});
