import type { Page } from '@playwright/test';
import { today } from '../../server/core/clock.ts';
import type { ChainReply } from '../../server/leads/records.ts';
import { keysWith } from '../device.ts';
import { answer, expect, expectTold, signIn, test } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';

const AGENDA = '/estimator/agenda';

const cards = (page: Page) => page.locator('.agenda-card');
/**
 * The name is matched by its start, because a count such as "(5)" may follow it.
 */
const toDo = (page: Page) => page.getByRole('button', { name: /^Todo/ });
const done = (page: Page) => page.getByRole('button', { name: /^Done/ });

/**
 * Returns right after the tap and does not wait for the server, which lets several completions
 * overlap.
 */
async function complete(page: Page, client: string): Promise<void> {
  await cards(page).filter({ hasText: client }).locator('.task-menu').click();
  await page.getByRole('button', { name: 'Complete task' }).click();
}

test('tasks that are completed in quick succession are all done, and a refused one comes back', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.locator('#usAgenda').click();
  await expect(toDo(page)).toHaveText('Todo (5)');
  const clients = ['Margaret Whitlock', 'Orchard Street Dental', 'Town of Fernhollow'];
  let taken = 0;
  // Counts the answers to completions: the test on the address gives 1 for a match and 0
  // otherwise.
  page.on('response', (response) => void (taken += Number(/change_status$/.test(response.url()))));
  for (const client of clients) await complete(page, client);
  await expect(toDo(page)).toHaveText('Todo (2)');
  // The reload must wait for all three answers, or it could show a state from before the last one.
  // One task was done at the start, hence four afterwards.
  await expect.poll(() => taken).toBe(3);
  await page.reload();
  await expect(done(page)).toHaveText('Done (4)');

  // Holds back the refusal until the test opens the gate, so that the list can be loaded again in
  // between.
  const gate = Promise.withResolvers<void>();
  await page.route('**/tasks/change_status', async (route) => {
    await gate.promise;
    await route.fulfill({ json: { status: false, message: 'The day is closed' } });
  });
  const sent = page.waitForRequest('**/tasks/change_status');
  await complete(page, 'Lunch');
  await sent;
  // the list is loaded anew before the answer
  await page.locator('#agendaDates button').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Today', exact: true }).click();
  // The server still has the task as open, so the fresh list must not bring it back while its
  // completion is under way. Only the refusal raises the count from 1 to 2.
  await expect(toDo(page)).toHaveText('Todo (1)');
  gate.resolve();
  await expect(page.getByText('The day is closed')).toBeVisible();
  await expect(toDo(page)).toHaveText('Todo (2)');
});

test('without network the tasks are there, and what is completed arrives later', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto(AGENDA);
  await expect(toDo(page)).toHaveText('Todo (5)');
  await goOffline(context, appUrl);
  await page.reload();
  await complete(page, 'Margaret Whitlock');
  await expect(toDo(page)).toHaveText('Todo (4)');
  await page.reload();
  await expect(done(page)).toHaveText('Done (2)');
  // Listening starts before the network returns, as the waiting completion may be sent at once.
  const sent = page.waitForResponse('**/tasks/change_status');
  await goOnline(context);
  await sent;
  await expect(done(page)).toHaveText('Done (2)');
  await page.reload();
  await expect(done(page)).toHaveText('Done (2)');
});

test('without network, the tasks of today and tomorrow are there although the agenda was never opened', async ({
  page,
  context,
  appUrl,
}) => {
  // Signing in alone must cause this request. The wait is set up first and ends before the network
  // is cut, so tomorrow's tasks are on the device by then.
  const ahead = page.waitForResponse('**/leads/agenda/**');
  await signIn(page, 'olivia.hart');
  await ahead;
  await goOffline(context, appUrl);
  await page.locator('#usAgenda').click();
  await expect(toDo(page)).toHaveText('Todo (5)');
  await done(page).click();
  // Moves the page's date to the same time tomorrow and holds it there, while timers run on.
  await page.clock.setFixedTime(Date.now() + 24 * 3600_000);
  // the app has stayed open over night, or starts anew
  const wake = () => page.evaluate(() => window.dispatchEvent(new Event('focus')));
  for (const open of [wake, () => page.reload()]) {
    await open();
    // Tomorrow's number of tasks is left open, but it must not be zero.
    await expect(toDo(page)).toHaveText(/\([1-9]\)/);
    await expect(toDo(page)).toHaveAttribute('aria-pressed', 'true');
  }
});

test('without network, an estimate can be made at a visit that a colleague has booked meanwhile', async ({
  page,
  context,
  appUrl,
  companyPort,
}) => {
  await signIn(page, 'marcus.lind');
  await page.goto(AGENDA);
  // The agenda has to be loaded before the colleague books, so that the visit is really new to
  // this device.
  await expect(toDo(page)).toHaveText(/\d/);
  const office = await new Office(companyPort, 'olivia.hart').signIn();
  const { client_id, lead_id } = await office.ask<ChainReply>('/clients/create', {
    ...{ new_client_name: 'Rosa Feldman', new_client_lead: 'The maple leans', lead_estimator: 1 },
    ...{ full_address: '91 Larkspur Crescent', new_client_address: '91 Larkspur Crescent' },
    ...{ client_name: ['Rosa Feldman'], client_phone: ['7055550999'] },
  });
  // The visit is given to the user signed in on the device, on the company's current day, so it
  // appears in the agenda after the reload.
  await office.ask('/tasks/create_task', {
    ...{ category: 1, assigned_id: 2, client_id, lead_id },
    ...{ start_date: today(), start_time: '12:30', end_time: '13:30' },
  });
  await page.reload();
  await expect
    .poll(() => keysWith(page, 'The maple leans'), { timeout: 60_000 }) // when the device is idle
    .toContain(`quorvin_project_${lead_id}`);
  await goOffline(context, appUrl);
  await cards(page).filter({ hasText: 'Rosa Feldman' }).locator('.agenda-open').click();
  await page.getByRole('button', { name: 'Create estimate' }).click();
  await expect(page.locator('estimate-create')).toContainText('The maple leans');
});

test('without network, a task opens from its client’s list, and days that were never loaded have only new tasks and no count', async ({
  page,
  context,
  appUrl,
}) => {
  // No agenda request gets through in this test, so the device never learns the tasks of a day.
  // The client's own list is the only source.
  await page.route('**/leads/agenda/**', (route) => route.abort());
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/profile/10002?tab=3');
  const task = page.locator('#clientTask0');
  await expect(task).toBeVisible();
  await goOffline(context, appUrl);
  await page.reload();
  await task.click();
  await expect(page.locator('app-task-details')).toContainText('Margaret Whitlock');
  await page.goto(AGENDA);
  await expect(page.getByText('You are in offline mode')).toBeVisible();
  await expect(toDo(page)).toHaveText('Todo');
  await page.locator('#usPlus').click();
  await page.locator('#usTask').click();
  await page.getByLabel('Start time').fill('08:00');
  await page.getByLabel('Office task').check();
  await page.locator('#formButton_submit').click();
  await expect(page.locator('#formButton_submit')).toHaveCount(0);
  await page.locator('#usAgenda').click();
  // The check takes a single card, so it also proves that nothing but the new task is listed.
  await expect(cards(page)).toHaveText(/Waiting to be sent/);
  await expect(toDo(page)).toHaveText('Todo');
});

test('a task that waits to be sent can be corrected and deleted, and leaves as it is in the end', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto(AGENDA);
  await expect(toDo(page)).toHaveText('Todo (5)');
  await goOffline(context, appUrl);
  const save = page.locator('#formButton_submit');
  const details = page.locator('#formWTextarea_details');
  // Serves new and existing tasks alike. The form must have closed before the agenda is opened, or
  // the tap could interrupt the saving.
  const saveAt = async (time: string) => {
    await page.getByLabel('Start time').fill(time);
    await save.click();
    await expect(save).toHaveCount(0);
    await page.locator('#usAgenda').click();
  };
  for (const text of ['Count the ropes', 'Sharpen the saws']) {
    await page.locator('#usPlus').click();
    await page.locator('#usTask').click();
    await page.getByLabel('Office task').check();
    await details.fill(text);
    await saveAt('08:00');
  }
  // Five tasks from the server and two that wait. Deleting one of those two brings the count to 6.
  await expect(toDo(page)).toHaveText('Todo (7)');
  const choose = async (task: string, action: string) => {
    await cards(page).filter({ hasText: task }).locator('.task-menu').click();
    await page.getByRole('button', { name: action }).click();
  };
  await choose('Sharpen the saws', 'Delete');
  await answer(page, 'Yes');
  await expect(toDo(page)).toHaveText('Todo (6)');
  await choose('Count the ropes', 'Edit');
  await expect(details).toHaveValue('Count the ropes');
  // The address of the form for the waiting task, needed at the end, when that task is no longer
  // waiting.
  const form = page.url();
  await saveAt('16:30');
  // Finds the card by its text at each use, so it follows the task through both corrections and
  // the sending.
  const corrected = cards(page).filter({ hasText: 'Count the ropes' });
  await expect(corrected).toContainText(/04:30 PM.*Waiting to be sent/s);
  await corrected.locator('.agenda-open').click();
  await page.getByRole('button', { name: 'Edit Count the ropes' }).click();
  await saveAt('15:30');
  await expect(corrected).toContainText(/03:30 PM.*Waiting to be sent/s);

  await goOnline(context);
  await expect(corrected).not.toContainText('Waiting to be sent');
  await expect(corrected).toContainText('03:30 PM');
  // Five and the one corrected task: the deleted one was not sent, and the corrections made no
  // second copy.
  await expect(toDo(page)).toHaveText('Todo (6)');
  // the app may have been ended in this form, and starts with it
  await stepTo(page, form);
  await expectTold(page, 'This task has been sent meanwhile');
});

test('the days up to yesterday show what is still to do', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto(AGENDA);
  await done(page).click();
  await page.locator('#agendaDates button').click();
  await page.getByRole('button', { name: 'Up to today' }).click();
  await expect(cards(page)).toHaveCount(3);
  await expect(toDo(page)).toHaveCount(0);
  await page.reload();
  await expect(cards(page)).toHaveCount(3);
});

test('a pin frames its task', async ({ page, companyPort }) => {
  await signIn(page, 'olivia.hart');
  // two tasks, west and east of the office
  await page.route('**/leads/agenda/**', async (route) => {
    // Fetches the real answer from the company's port, so that only the tasks in it are replaced.
    const url = `http://127.0.0.1:${companyPort}${new URL(route.request().url()).pathname}`;
    const reply = await (await route.fetch({ url })).json();
    const office = reply.data[0];
    // Takes the second and third task and puts them 0.02 degrees of longitude to either side of
    // the first one, at its latitude. The western one comes first and so gets the first card.
    const data = [-1, 1].map((side, place) => ({
      ...reply.data[place + 1],
      task_lead_id: '',
      task_latitude: office.task_latitude,
      task_longitude: office.task_longitude + side * 0.02,
    }));
    await route.fulfill({ json: { ...reply, data } });
  });
  await page.goto(AGENDA);
  await expect(cards(page)).toHaveCount(2);
  const canvas = page.locator('wmap canvas').first();
  await expect(async () => {
    // The pins are drawn on a canvas and cannot be located as elements, so the test clicks its way
    // along the left third. In a canvas 600 wide it clicks 13 times, from 10 to 190. A canvas that
    // has no box yet throws here, and the block is tried again.
    const { x, y, width, height } = (await canvas.boundingBox())!;
    for (let from = x + 10; from < x + width / 3; from += 15) {
      await page.mouse.click(from, y + height / 2 - 20);
    }
    await expect(cards(page).first()).toHaveClass(/_framed/, { timeout: 1000 });
  }).toPass();
  // Nothing is clicked any more: the frame has to go away by itself.
  await expect(page.locator('._framed')).toHaveCount(0);
});

test.describe('on a device that is a day ahead', () => {
  // This zone is 14 hours ahead of UTC, so the device can already have the next date while the
  // company is still at today.
  test.use({ timezoneId: 'Pacific/Kiritimati' });

  test('today is the company’s day', async ({ page }) => {
    await signIn(page, 'olivia.hart');
    await page.goto(AGENDA);
    await expect(page.locator('#agendaDates')).toHaveText('Today');
    // The labels on the cards must follow the company's day just as the date button does. With the
    // device's date, these five tasks would count as yesterday's.
    await expect(cards(page).filter({ hasText: 'Today' })).toHaveCount(5);
  });
});
