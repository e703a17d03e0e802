/*
 * Changes the status of leads, estimates, work orders and invoices through one shared dialog and
 * checks what the change brings with it: questions, refusals, visits, payments and lists. The
 * tests go through the page as the user, while an `Office` or `Books` speaks to the server
 * directly, to act as a colleague or to read what was really saved. Where two requests race, a
 * test holds, refuses or drops one of them, and the handler has to be in place before the button
 * is pressed.
 */
import type { Page } from '@playwright/test';
import { addDays, today } from '../../server/core/clock.ts';
import type { Task } from '../../server/estimatorhome/records.ts';
import {
  answer,
  expect,
  expectTold,
  holdNext,
  offlineNote,
  saveAllTheSame,
  settled,
  signIn,
  test,
} from '../fixtures.ts';
import { Office } from '../office.ts';
import { Books, loseAnswer } from './books.ts';

const dialog = (page: Page) => page.getByRole('dialog', { name: 'Change status' });
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

/** Opens the status dialog from a record's tab, whose address ends as `record` says. */
async function open(page: Page, record: string, button: string): Promise<void> {
  await signIn(page, 'olivia.hart');
  await page.goto(`/estimator/client/project/${record}`);
  await page.locator(button).click();
}

/**
 * Presses the button and gives the JSON body of the request that follows. The wait begins before
 * the press, since a request sent in between would be missed. `apply` names another button where a
 * question stands between Apply and the request, as Yes does for an estimate.
 */
async function applied(page: Page, path: string, apply = 'Apply'): Promise<unknown> {
  const sent = page.waitForRequest(`**${path}`);
  await press(page, apply);
  return (await sent).postDataJSON();
}

test('a lead is declined for a reason, unless the server refuses or the network has gone; its estimate makes it estimated', async ({
  page,
  context,
}) => {
  const refusal = { status: false, message: 'The office has this lead open' };
  const status = page.locator('#leadStatus');
  await open(page, 'lead/20058', '#leadStatus');
  // Choosing Estimated for a lead without an estimate leads to a question, and No closes the
  // status dialog along with it.
  await dialog(page).getByLabel('Estimated').check();
  await press(page, 'Apply');
  await expect(page.getByText('The Estimate has not been created')).toBeVisible();
  await press(page, 'No');
  await expect(dialog(page)).toBeHidden();

  const before = (await status.textContent())!;
  // Only the first change is refused; the second one, further down, reaches the server.
  await page.route('**/leads/update_status', (route) => route.fulfill({ json: refusal }), {
    times: 1,
  });
  await status.click();
  await dialog(page).getByLabel('No go').check();
  // No reason has been picked here, yet the body must carry reason 1, so the dialog has to come
  // with one already chosen.
  const body = { lead_id: 20058, status_id: 4, lead_reason_status_id: 1 };
  // the office may have changed it
  const anew = page.waitForResponse('**/project/details/20058');
  expect(await applied(page, '/leads/update_status')).toMatchObject(body);
  await expect(page.getByText(refusal.message)).toBeVisible();
  // The wait for the reload was set up before Apply, because the answer may be in before the
  // refusal is seen. Only after it do the old status and the closed dialog mean anything.
  await anew;
  await expect(dialog(page)).toBeHidden();
  await expect(status).toHaveText(before);

  await status.click();
  await dialog(page).getByLabel('No go').check();
  await dialog(page).getByRole('combobox').click();
  // `nth` counts from zero, so this is the second reason. Its name comes from the list itself and
  // must turn up among the lead's facts after saving.
  const reason = page.getByRole('option').nth(1);
  const name = (await reason.textContent())!.trim();
  await reason.click();
  await applied(page, '/leads/update_status');
  await expect(status).toHaveText('No go');
  await expect(page.locator('app-client-project-lead .facts')).toContainText(name);

  await status.click();
  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  await dialog(page).getByLabel('Follow up').check();
  await press(page, 'Apply');
  // who knows what a colleague makes of the lead until then
  await expectTold(page, 'You are in offline mode');
  await press(page, 'Cancel');
  await expect(status).toHaveText('No go');
  // Nothing may be queued for later either, or the change would still go out once the network is
  // back.
  await expect(page.locator('#usWaiting')).toBeHidden();
});

test('whoever closes the dialog while the app still looks at the record reads that the status isn’t saved', async ({
  page,
}) => {
  await open(page, 'lead/20058', '#leadStatus');
  const status = page.locator('#leadStatus');
  const before = (await status.textContent())!;
  await dialog(page).getByLabel('Follow up').check();
  // Apply reads the project before it saves. Holding that request keeps the dialog open long
  // enough for Cancel, and the hold must be asked for before Apply but awaited after it.
  const held = holdNext(page, '**/project/details/20058');
  await press(page, 'Apply');
  const look = await held;
  await press(page, 'Cancel');
  await look.continue();
  // U+2069 ends a Unicode direction isolate, so the title is expected inside an isolate, with a
  // line break after it.
  await expectTold(page, 'Change status\u2069\nNot saved');
  await expect(status).toHaveText(before);
});

test('who declines a lead or its estimate, or deletes it, can cancel its visit too, to which the estimator would still drive', async ({
  page,
  server,
}) => {
  const office = await new Office(server.port, 'olivia.hart').signIn();
  // Books a half-hour visit and gives its id. `days` counts from today: the default 1 is tomorrow,
  // -1 is yesterday. Without a lead, the visit hangs on the client alone.
  const book = async (lead_id: number | undefined, client_id: number, days = 1) => {
    const start_date = addDays(today(), days);
    const times = { start_date, start_time: '11:00', end_time: '11:30' };
    const visit = {
      category: 1,
      assigned_id: 2,
      description: 'Look',
      client_id,
      lead_id,
      ...times,
    };
    return (await office.ask<{ task_id: number }>('/tasks/create_task', visit)).task_id;
  };
  // Asks the server for the visit's status, so the checks don't depend on what the page shows.
  const state = async (id: number) =>
    (await office.get<{ task: Task }>(`/tasks/fetch/${id}`)).task.task_status;
  const question = page.getByText('Still planned for this client');

  const declined = await book(20071, 10014);
  // This visit is already over and must be missing from the question. The pattern below allows
  // exactly two entries with "Appointment" between the client's name and the end of the text, so a
  // third would fail it.
  const past = await book(20071, 10014, -1);
  await open(page, 'lead/20071', '#leadStatus');
  await dialog(page).getByLabel('No go').check();
  await press(page, 'Apply');
  // Olivia has one tomorrow, and what is over stays as it was
  await expect(question).toContainText(/Tobias Lindqvist[^,]*(, [^,]*Appointment [^,]*){2}$/);
  // Until the question is answered, no visit may be touched.
  expect(await state(declined)).toBe('new');
  // the phone is put away on a line that hangs
  const hanging = new Set<unknown>();
  const changes = '**/tasks/change_status';
  // The handler keeps each route without answering it, so both requests, one for each visit in the
  // question, stay open.
  await page.route(changes, (route) => void hanging.add(route));
  await answer(page, 'Yes');
  await expect.poll(() => hanging.size).toBe(2);
  // The handler has to go before the reload, or it would swallow the repeated requests too. The
  // reload drops the two open ones, so the visit can only become cancelled if the app remembered
  // the answer and sends it again.
  await page.unroute(changes);
  await page.reload();
  await expect.poll(() => state(declined)).toBe('cancelled');
  expect(await state(past)).toBe('new');
  // the client has called again
  await page.locator('#leadStatus').click();
  await dialog(page).getByLabel('New', { exact: true }).check();
  await press(page, 'Apply');
  const cancelled = page.getByText('Visits that stay canceled');
  // Setting the lead back to New doesn't revive its visits; the user is told which ones stay
  // canceled.
  await expect(cancelled).toContainText(/Tobias Lindqvist[^,]*Appointment/);

  // booked from the client's profile, where a visit needs no lead
  const discussed = await book(undefined, 10046);
  await page.goto('/estimator/client/project/estimate/20046');
  await page.locator('#estimateStatus').click();
  await dialog(page).getByLabel('Declined').check();
  await press(page, 'Apply');
  await expect(question).toContainText('Sofia Marinescu');
  await answer(page, 'Yes');
  await expect.poll(() => state(discussed)).toBe('cancelled');

  const deleted = await book(20068, 10036);
  const corrected = '562 Orchard Street';
  // Corrects the lead after the visit was booked, so that the two addresses differ when the lead
  // is deleted.
  await office.ask('/leads/update_lead', { lead_id: 20068, lead_address: corrected });
  await page.goto('/estimator/client/project/lead/20068');
  await page.locator('#leadMenu').click();
  await press(page, 'Delete');
  await answer(page, 'Yes');
  await expect(question).toContainText('Orchard Street Dental');
  // nobody may answer, and the visit's own copy of the address is older than the correction
  const visit = async () => (await office.get<{ task: Task }>(`/tasks/fetch/${deleted}`)).task;
  await expect.poll(async () => (await visit()).task_address).toBe(corrected);
  await answer(page, 'Yes');
  await expect.poll(() => state(deleted)).toBe('cancelled');
});

test('who gives a lead to a colleague reads which visit stays, and who plans one for a lead reads that it was declined', async ({
  page,
  server,
}) => {
  await signIn(page, 'olivia.hart');
  const menu = async (entry: string) => {
    await page.locator('#leadMenu').click();
    await press(page, entry);
  };
  await page.goto('/estimator/client/project/lead/20071');
  await menu('Change assignee');
  await page.getByRole('option', { name: 'Marcus Lind' }).click();
  await expectTold(page, 'Planned visits stay with: Olivia Hart (Appointment');

  await saveAllTheSame(page);
  await page.goto('/estimator/client/project/lead/20068');
  await menu('Add task');
  const save = page.locator('#formButton_submit');
  await page.getByLabel('Start time').fill('13:00'); // at the time that the form proposes she may be busy
  // The form must have finished loading before the colleague declines the lead. Only then was it
  // filled in under the old status, and the user can learn of the new one on saving.
  await settled(page);
  const office = await new Office(server.port, 'marcus.lind').signIn();
  const declined = { lead_id: 20068, status_id: 4, lead_reason_status_id: 1 };
  await office.ask('/leads/update_status', declined);
  await save.click();
  // The form closes although the lead was declined meanwhile: the status is news for the user, not
  // an error that stops the task.
  await expect(save).toHaveCount(0);
  await expectTold(page, 'The status is now: No go');
});

test('the lists have a new status without network too', async ({ page, context }) => {
  await signIn(page, 'olivia.hart');
  const row = (client: string) => page.locator('.list-row').filter({ hasText: client });
  const changeAndGoBack = async (list: string, client: string, button: string, to: string) => {
    const status = page.locator(button);
    // The round before ends without network, and `goto` needs it again.
    await context.setOffline(false);
    await page.goto(`/estimator/${list}/list`);
    await row(client).locator('.row-open').click();
    await status.click();
    await dialog(page).getByLabel(to).check();
    await press(page, 'Apply');
    await expect(status).toHaveText(to);
    // The network goes after the status is saved and before the way back, so the list can't fetch
    // the new status and must have it from the device.
    await context.setOffline(true);
    await expect(offlineNote(page)).toBeVisible();
    await page.goBack();
  };
  await changeAndGoBack('workorder', 'Naomi Feldman', '#woStatus', 'On hold');
  await expect(row('Naomi Feldman')).toContainText('On hold');
  await changeAndGoBack('lead', 'Tobias Lindqvist', '#leadStatus', 'No go');
  // Waiting for another lead first proves that the list is there; on a page still empty, the check
  // for the hidden row would pass at once. A declined lead leaves its list, while the work order
  // on hold stays in its own.
  await expect(row('Margaret Whitlock')).toBeVisible();
  await expect(row('Tobias Lindqvist')).toBeHidden();
});

test('a confirmed estimate keeps its work order until the user says yes', async ({ page }) => {
  await open(page, 'estimate/20041', '#estimateStatus');
  let sent = 0;
  // The unary plus turns the comparison into 1 or 0, so `sent` counts the requests for a new
  // status.
  page.on('request', (request) => void (sent += +request.url().endsWith('/update_status')));
  await dialog(page).getByLabel('On hold').check();
  await press(page, 'Apply');
  await press(page, 'No');
  // No returns to the dialog with the choice intact, and nothing has been sent.
  await expect(dialog(page).getByLabel('On hold')).toBeChecked();
  expect(sent).toBe(0);
  await press(page, 'Apply');
  expect(await applied(page, '/estimates/update_status', 'Yes')).toMatchObject({
    estimate_id: 30040,
    status_id: 5,
    reason_id: null,
  });
  await expect(dialog(page)).toBeHidden();
  await expect(page.locator('#estimateStatus')).toHaveText('On hold');
  await expect(page.locator('#prTabWorkorder')).toHaveClass(/_none/);
  // Two presses on Apply and one Yes make a single request.
  expect(sent).toBe(1);
});

test('an invoice is completed by its payment, which is never asked for twice', async ({
  page,
  companyPort,
}) => {
  const books = await Books.open(companyPort, 20014);
  const choose = async (name: string, option: string) => {
    await dialog(page).getByRole('combobox', { name }).click();
    await page.getByRole('option', { name: option }).click();
  };
  const apply = page.getByRole('button', { name: 'Apply' });
  // Names match as substrings regardless of case unless `exact` is set, and "Paid" is also a part
  // of "Overpaid".
  const choosePaid = () => dialog(page).getByRole('radio', { name: 'Paid', exact: true }).check();
  await open(page, 'invoice/20014/50022', '#invoiceStatus');
  await choosePaid();
  await expect(apply).toBeDisabled();
  await choose('Payment method', 'Cash');
  await choose('Payment account', 'Tree services');
  const amount = dialog(page).getByLabel('Amount');
  // One cent below the 203.40 that is due, to hit the limit from just underneath.
  await amount.fill('203.39');
  await apply.click();
  await expect(page.getByText('Minimum payment amount is $ 203.40')).toBeVisible();

  // the tab still shows the old due when the answer is lost, and when the status is refused
  await page.route('**/project/details/20014', (route) => route.fulfill({ status: 502 }));
  await amount.fill('203.40');
  // From here on `marks` gains an entry for each payment request. The first one does reach the
  // server, but the app sees it fail, so it can't tell whether the money was taken.
  const marks = await loseAnswer(page, companyPort);
  await apply.click();
  await expect(page.getByText(/payment may have been taken/)).toBeVisible();
  // With the payment in doubt the amount disappears, so the next Apply can only concern the
  // status.
  await expect(amount).toBeHidden();
  const refusal = { status: false, message: 'The office has this invoice open' };
  await page.route('**/invoices/update_status', (route) => route.fulfill({ json: refusal }), {
    times: 1,
  });
  await apply.click();
  await expect(page.getByText(refusal.message)).toBeVisible();
  await expect(page.locator('#invoiceAddPayment')).toBeVisible();
  await expect(page.getByText(/payment may have been taken/)).toBeHidden({ timeout: 2000 });
  await page.locator('#invoiceStatus').click();
  await choosePaid();
  // Even a reopened dialog must not ask for the amount, although the project can't be reloaded and
  // the tab still shows the old due.
  await expect(amount).toBeHidden();
  await apply.click();
  await expect(page.locator('#invoiceStatus')).toHaveText('Paid');
  const { paid, due } = await books.read();
  // One payment request in all, the last amount booked is 203.4 for invoice 50022, and 0 is left
  // to pay.
  expect([marks.length, paid.at(-1), due[50022]]).toEqual([1, [50022, 203.4], 0]);
});

test('who takes the money for an invoice that a colleague has just deleted is told', async ({
  page,
  companyPort,
}) => {
  const office = await new Office(companyPort, 'marcus.lind').signIn();
  await open(page, 'invoice/20014/50022', '#invoiceStatus');
  await dialog(page).getByRole('radio', { name: 'Paid', exact: true }).check();
  for (const [name, option] of [
    ['Payment method', 'Cash'],
    ['Payment account', 'Tree services'],
  ]) {
    await dialog(page).getByRole('combobox', { name }).click();
    await page.getByRole('option', { name: option }).click();
  }
  // The invoice is deleted only when the dialog is filled in and at rest, so the app still
  // believes in it when Apply is pressed.
  await settled(page);
  await office.ask('/invoices/delete', { id: 50022 });
  await page.getByRole('button', { name: 'Apply' }).click();
  await expectTold(page, 'A colleague has deleted: Invoice');
  await expect(dialog(page)).toBeHidden();
});

test('an invoice that was overpaid says so, whichever status was chosen', async ({ page }) => {
  await open(page, 'invoice/20014/50022', '#invoiceStatus');
  await dialog(page).getByRole('radio', { name: 'Paid', exact: true }).check();
  for (const [name, option] of [
    ['Payment method', 'Cash'],
    ['Payment account', 'Tree services'],
  ]) {
    await dialog(page).getByRole('combobox', { name }).click();
    await page.getByRole('option', { name: option }).click();
  }
  // Of 250, 203.40 is due, which leaves the 46.60 that the question must name.
  await dialog(page).getByLabel('Amount').fill('250');
  await press(page, 'Apply');
  await expect(page.getByText('$ 46.60 more than is due')).toBeVisible();
  await press(page, 'Yes');
  await expect(dialog(page)).toBeHidden();
  // After the reload the status can't be a leftover of the dialog, where Paid was chosen; it must
  // read Overpaid.
  await page.reload();
  await expect(page.locator('#invoiceStatus')).toHaveText('Overpaid');
});
