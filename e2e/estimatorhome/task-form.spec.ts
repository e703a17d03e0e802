/*
 * Exercises the form that creates and edits tasks, from opening it to the record the server ends
 * up with. Helpers find the fields and carry out the recurring steps; the tests combine them with
 * a colleague's requests, held or faked answers, a replaced clock and spells without network. They
 * check that drafts and corrections survive, that clashing times are refused, and that finished
 * forms do not return through the back button. Where saving brings up a question, the answer
 * decides what is stored.
 */
import type { Page } from '@playwright/test';
import type { Task } from '../../server/estimatorhome/records.ts';
import { create, fillClient, fillLead, next } from '../clients/client-form.ts';
import { beAway } from '../device.ts';
import {
  expect,
  expectTold,
  offlineNote,
  saveAllTheSame,
  settled,
  signIn,
  test,
} from '../fixtures.ts';
import { showNextMonth } from '../formengine/calendar.ts';
import { stepTo } from '../media/documents.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';

/** Id of a user of the seed company. */
const MARCUS = 2;

/**
 * The exact name matters: a looser match would accept any box whose name merely contains "Client"
 * or "Lead".
 */
const field = (page: Page, name: string) => page.getByRole('combobox', { name, exact: true });
const save = (page: Page) => page.locator('#formButton_submit');
const start = (page: Page) => page.getByLabel('Start time');
const finish = (page: Page) => page.getByLabel('Finish time');
const info = (page: Page) => page.locator('#taskInfo');

async function choose(page: Page, name: string, option: string | RegExp): Promise<void> {
  await field(page, name).click();
  // A pattern may fit several options, and the topmost is taken.
  await page.getByRole('option', { name: option }).first().click();
}

async function assignTo(page: Page, name: string): Promise<void> {
  await field(page, 'Assigned to').click();
  // The last dialog in the page is the one on top, which keeps the search for the name out of
  // anything beneath it.
  await page.getByRole('dialog').last().getByText(name).first().click();
  await expect(field(page, 'Assigned to')).toHaveText(name);
}

async function openForm(page: Page): Promise<void> {
  await page.locator('#usPlus').click();
  await page.locator('#usTask').click();
  await expect(start(page)).toBeVisible();
}

/** Saves the task that is open, after a change of its form. */
async function edit(page: Page, change: () => Promise<unknown>): Promise<void> {
  await page.locator('#taskEdit').click();
  // The label shows that the form for an existing task is up before the change touches it. The
  // callback may also check what the form was filled with.
  await expect(save(page)).toHaveText('Save task');
  await change();
  await save(page).click();
  await expect(info(page)).toBeVisible();
}

/** Makes a lead in the dialog above the task's form. */
async function addLead(page: Page, description: string): Promise<void> {
  await page.getByRole('button', { name: 'New lead' }).click();
  const dialog = page.getByRole('dialog').last();
  await dialog.getByRole('combobox', { name: 'Referred by' }).click();
  await page.getByRole('option', { name: 'Website' }).click();
  await dialog.getByLabel('Lead description').fill(description);
  await dialog.getByRole('button', { name: 'Create' }).click();
  // The locator is looked up anew, so this waits until no dialog at all is open, and the task's
  // form can be used again.
  await expect(dialog).toHaveCount(0);
}

test('a task for a lead that is made on the way becomes one of each other kind', async ({
  page,
}) => {
  await saveAllTheSame(page);
  await signIn(page, 'olivia.hart');
  await openForm(page);
  await start(page).fill('13:00');
  // The finish follows the start at a distance of one hour: 13:00 gives 14:00.
  await expect(finish(page)).toHaveValue('14:00');
  await choose(page, 'Client', /Jamal Carter/);
  await addLead(page, 'Two ash trees');
  await expect(field(page, 'Lead')).toHaveText(/-L$/);
  // The number is not known beforehand, so it is read from the field and compared with the saved
  // task and the reopened form.
  const no = await field(page, 'Lead').innerText();
  await save(page).click();
  await expect(page.locator('#taskLeadNo')).toHaveText(no);
  await expect(page.locator('client-info')).toContainText('Jamal Carter');

  await edit(page, async () => {
    await expect(field(page, 'Lead')).toHaveText(no);
    // Without a client, an office task takes the office's address, 12 Millrace Road, and the
    // details no longer show a client.
    await page.locator('form-client').getByRole('button', { name: 'Clear' }).click();
    await page.getByLabel('Office task').check();
  });
  await expect(info(page)).toContainText('12 Millrace Road');
  await expect(page.locator('client-info .client')).toHaveCount(0);

  await edit(page, async () => {
    await expect(page.getByLabel('Office task')).toBeChecked();
    await page.getByLabel('Office task').uncheck();
    await page.getByRole('button', { name: 'Address in separate fields' }).click();
    // The parts are typed separately and appear joined by commas in the details. Unticking the
    // office box first is what lets the task have an address of its own.
    for (const [part, text] of Object.entries({ Street: '5 Mill Lane', City: 'Ayr', State: 'ON' }))
      await page.getByLabel(part).fill(text);
  });
  await expect(info(page)).toContainText('5 Mill Lane, Ayr, ON');

  await edit(page, async () => {
    // A busy time has no place: the office box disappears, and the address entered before must not
    // be shown any more.
    await choose(page, 'Task category', 'Busy');
    await expect(page.getByLabel('Office task')).toHaveCount(0);
  });
  await expect(page.locator('#taskCategory')).toHaveText('Busy');
  await expect(info(page)).not.toContainText('Mill Lane');
  // back from the form and its details, never to a form that is done
  await page.locator('#usBack').click();
  await expect(page).not.toHaveURL(/task/);
});

test('no form that is done comes back: after a client made on the way, and when a save is left', async ({
  page,
}) => {
  const details = page.locator('#formWTextarea_details');
  await signIn(page, 'olivia.hart');
  // The list goes into the history beneath the task, which gives the last step back a known page
  // to arrive at.
  await stepTo(page, '/estimator/lead/list');
  await stepTo(page, '/estimator/task/70014');
  await edit(page, async () => {
    await details.fill('Mind the dog');
    // The client form takes over in the middle of the edit. The text typed before it must still be
    // there when the task's form returns, because it is saved together with the new client.
    await page.locator('form-client').getByRole('button', { name: 'Create client' }).click();
    await fillClient(page, 'Mill Lofts');
    await next(page).click();
    await fillLead(page, 'Two ash trees');
    await create(page).click();
    await expect(field(page, 'Client')).toHaveText('Mill Lofts');
  });
  await expect(page.locator('client-info')).toContainText('Mill Lofts');
  await expect(page.locator('#taskNote')).toHaveValue('Mind the dog');

  // Holding the answer keeps the save unfinished for as long as the test needs to leave the form.
  const held = Promise.withResolvers<void>();
  await page.route('**/leads/update_task', async (route) => {
    await held.promise;
    await route.fallback();
  });
  await page.locator('#taskEdit').click();
  await details.fill('Mind the cat');
  const sent = page.waitForRequest('**/leads/update_task');
  await save(page).click();
  await sent;
  // Back is pressed while the save is under way and leads to the details. When the answer arrives,
  // the new text must appear there, and the next step back must reach the list instead of the
  // form.
  await page.locator('#usBack').click();
  await expect(page).toHaveURL(/task\/70014$/);
  held.resolve();
  await expect(page.locator('#taskNote')).toHaveValue('Mind the cat');
  await page.waitForTimeout(500); // no double tap
  await page.locator('#usBack').click();
  await expect(page).toHaveURL(/lead\/list$/);
});

test('in flight mode tasks are made with what the device has, and arrive later', async ({
  page,
  context,
  appUrl,
  companyPort,
}) => {
  await saveAllTheSame(page);
  await signIn(page, 'olivia.hart');
  // the cache is filled
  await stepTo(page, '/estimator/agenda');
  // These visits leave the agenda, client 10003 and task 70018 on the device for the part without
  // network. Each is awaited, since moving on too early could leave its data unloaded.
  await expect(page.locator('.agenda-card')).not.toHaveCount(0);
  await stepTo(page, '/estimator/client/profile/10003');
  await expect(page.locator('.strip._top')).toBeVisible();
  await stepTo(page, '/estimator/task/70018');
  await expect(info(page)).toContainText('Marcus Lind');
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();

  // for a lead that is made on the way
  await stepTo(page, '/estimator/task/create?client_id=10003');
  await expect(field(page, 'Client')).toBeDisabled();
  await start(page).fill('08:00');
  await field(page, 'Lead').click();
  // The leads offered here come from the device, thanks to the client's profile visited earlier.
  await expect(page.getByRole('option')).not.toHaveCount(0);
  await page.keyboard.press('Escape');
  await addLead(page, 'Storm damage');
  await page.locator('#formWTextarea_details').fill('See the birch');
  await save(page).click();
  await expect(save(page)).toHaveCount(0);
  // at the office, at the same time
  await openForm(page);
  await start(page).fill('08:00');
  await page.getByLabel('Office task').check();
  await page.locator('#formWTextarea_details').fill('Count the ropes');
  await save(page).click();
  await expect(save(page)).toHaveCount(0);
  await stepTo(page, '/estimator/agenda');
  const made = page.locator('.agenda-card', { hasText: 'Count the ropes' });
  // A task that the server has not seen yet stands in the agenda as well, marked as waiting.
  await expect(made).toContainText('Waiting to be sent');
  // one that is there becomes a busy time, which is in the way of others at once
  await stepTo(page, '/estimator/task/edit/70018');
  await choose(page, 'Task category', 'Busy');
  await start(page).fill('16:00');
  await save(page).click();
  await expect(save(page)).toHaveCount(0);
  await stepTo(page, '/estimator/task/70018');
  await expect(page.locator('#taskCategory')).toHaveText('Busy');
  // nobody has seen this one
  await stepTo(page, '/estimator/task/70020');
  await expectTold(page, 'The task could not be loaded');
  // A task never opened on this device cannot be shown, so the user is told and stays on the page
  // of 70018.
  await expect(page).toHaveURL(/70018$/);

  await goOnline(context);
  const { token } = await new Office(companyPort, 'olivia.hart').signIn();
  // Fetches the task straight from the company's server with a token from a separate sign-in, so
  // that nothing kept in the browser can pass for a stored record.
  const taskOf = async (id: number): Promise<Task> => {
    const address = `http://127.0.0.1:${companyPort}/app/tasks/fetch/${id}`;
    return (await (await fetch(address, { headers: { authorization: token } })).json()).task;
  };
  // Sending happens in the background, so the server is asked repeatedly until the change appears.
  // Category 0 is the busy time. This change was entered last, which is why the test waits for it
  // before reading the two new tasks.
  await expect.poll(async () => (await taskOf(70018)).task_category).toBe(0);
  // The ids follow the order of entry: the visit with the new lead becomes 70033 and the office
  // task 70034. A further task created earlier in this test would shift both.
  const [first, second] = [await taskOf(70033), await taskOf(70034)];
  expect([first.task_desc, first.lead?.lead_body]).toEqual(['See the birch', 'Storm damage']);
  expect([second.task_desc, second.task_address]).toEqual(['Count the ropes', '12 Millrace Road']);
});

test('a task that is sent while the user corrects it gets the correction', async ({
  page,
  context,
  appUrl,
  companyPort,
}) => {
  const details = page.locator('#formWTextarea_details');
  const office = await new Office(companyPort, 'marcus.lind').signIn();
  // Lists the texts of the tasks on the server that contain the given words. As the whole list is
  // compared, a task that was sent twice would show up as a second entry.
  const textsOn = async (about: string) => {
    const { data } = await office.get<{ data: { tasks: Task[] } }>('/leads/get');
    return data.tasks.map(({ task_desc }) => task_desc).filter((text) => text.includes(about));
  };
  await signIn(page, 'olivia.hart');
  // The same course is run for a busy time of Olivia's own and for an office task of a colleague.
  for (const [category, assignee, text] of [
    ['Busy', 'Olivia Hart', 'Count the ropes'],
    ['Office', 'Marcus Lind', 'Sharpen the saws'],
  ]) {
    await goOffline(context, appUrl);
    await openForm(page);
    await choose(page, 'Task category', category);
    await assignTo(page, assignee);
    await start(page).fill('16:30');
    // The form offers this box for the office task, but not for a busy time.
    if (category === 'Office') await page.getByLabel('Office task').check();
    await details.fill(text);
    await save(page).click();
    await expect(save(page)).toHaveCount(0);
    await page.locator('#usWaiting').click();
    // Reopened from the list of waiting entries, the task has not been sent yet, and the
    // correction is typed while it still waits.
    await page.getByRole('button', { name: `Edit ${text}` }).click();
    await details.fill(`${text} twice`);

    await goOnline(context);
    // The task goes out with the old text although its form is open. From here on, saving has to
    // change a task that exists on the server.
    await expect.poll(() => textsOn(text)).toEqual([text]);
    // the time that it takes is known by now
    await beAway(page, 1, false);
    await settled(page);
    await save(page).click();
    await expect(page.locator('#taskNote')).toHaveValue(`${text} twice`);
    // "Count the ropes twice" also contains "Count the ropes", so a leftover of the first version
    // would be listed too. A single entry proves that the correction did not create a second task.
    expect(await textsOn(text)).toEqual([`${text} twice`]);
  }
});

test('a task for a colleague that waits to be sent can be deleted', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'olivia.hart');
  await settled(page);
  await goOffline(context, appUrl);
  await openForm(page);
  await assignTo(page, 'Marcus Lind');
  await start(page).fill('16:30');
  await page.getByLabel('Office task').check();
  await page.locator('#formWTextarea_details').fill('Sharpen the saws');
  await save(page).click();
  await expect(save(page)).toHaveCount(0);
  await page.locator('#usWaiting').click();
  await page.getByRole('button', { name: 'Delete Sharpen the saws' }).click();
  // The exact name is needed because "Delete Sharpen the saws" contains the same word.
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  await expect(page.locator('#usWaiting')).toBeHidden();
});

test('a time that a colleague blocks while the form is open is taken', async ({
  page,
  companyPort,
}) => {
  await signIn(page, 'marcus.lind');
  await openForm(page);
  await start(page).fill('16:00');
  await expect(page.locator('.busy-times')).toContainText('01:00 PM-03:00 PM');
  // A start at 16:00 is clear of the time from 01:00 PM to 03:00 PM, so there is no fault before
  // the colleague acts.
  await expect(page.locator('.busy-times.fault')).toHaveCount(0);
  const office = await new Office(companyPort, 'olivia.hart').signIn();
  // Both times have to fall on the same day to clash, so the day is read from a stored task
  // instead of being worked out here.
  const { task } = await office.get<{ task: Task }>('/tasks/fetch/70018');
  await office.ask('/tasks/create_task', {
    ...{ category: 0, assigned_id: MARCUS, start_date: task.task_date },
    ...{ start_time: '15:30', end_time: '17:00' },
  });
  await beAway(page, 1, false);
  // The new time from 15:30 to 17:00 covers the start at 16:00. The open form has to notice this
  // by itself and block saving, without any further input.
  await expect(page.locator('.busy-times.fault')).toContainText('03:30 PM-05:00 PM');
  await expect(save(page)).toBeDisabled();
});

test('a form that stays open overnight is for the new day, unless the user has chosen one', async ({
  page,
  context,
}) => {
  // The clock has to be in place before the page loads, or the skipped days would not reach its
  // timers.
  await context.clock.install();
  await signIn(page, 'olivia.hart');
  await openForm(page);
  await page.locator('#formWTextarea_details').fill('Count the ropes');
  const date = page.getByRole('button', { name: /^Date: / });
  await expect(date).toHaveText('Today');
  await page.clock.fastForward('24:00:00');
  // The label is relative: a form that had kept yesterday's date would no longer say "Today".
  await expect(date).toHaveText('Today');

  await date.click();
  await showNextMonth(page);
  // The pattern admits the number 15 alone, with spaces around it at most. The 15th of the next
  // month is at least 15 days ahead, even on the last day of a month, so skipping another day
  // cannot turn the choice into "Today".
  await page
    .getByRole('gridcell')
    .filter({ hasText: /^\s*15\s*$/ })
    .click();
  await expect(date).not.toHaveText('Today');
  const chosen = await date.innerText();
  await page.clock.fastForward('24:00:00');
  await expect(date).toHaveText(chosen);
});

test('each fault has its own warning, and what was typed stays until the server has taken it', async ({
  page,
}) => {
  await signIn(page, 'marcus.lind');
  await openForm(page);
  // Marcus cannot hand tasks to others: the field is locked on himself, unlike in Olivia's form.
  await expect(field(page, 'Assigned to')).toBeDisabled();
  await expect(field(page, 'Assigned to')).toHaveText('Marcus Lind');
  await page.locator('#formWTextarea_details').fill('Bring <the> plans');

  // into Marcus's time at the dentist's
  await start(page).fill('14:30');
  await expect(page.locator('.busy-times.fault')).toContainText('01:00 PM-03:00 PM');
  await expect(save(page)).toBeDisabled();
  // The blocked time runs from 13:00 to 15:00. A start at 14:30 falls inside it, while one at
  // exactly 15:00 just touches its end and is allowed.
  await start(page).fill('15:00');
  await expect(page.locator('.busy-times.fault')).toHaveCount(0);
  // Neither a client nor the office has been chosen yet, which is what the warning is about.
  // Ticking the office box next removes this fault, so that the times can be tested alone.
  await save(page).click();
  await expectTold(page, 'Please fill in required fields');
  await page.getByLabel('Office task').check();
  // Each row breaks one rule: equal times leave no duration, 07:59 is too early, and 18:01 is too
  // late. The neighbouring time in the row is within bounds, so the expected warning can be told
  // from the others.
  for (const [from, to, warning] of [
    ['15:00', '15:00', 'must be earlier than finish'],
    ['07:59', '08:30', 'after the start of working hours'],
    ['17:30', '18:01', 'earlier than the end of working hours'],
  ]) {
    await start(page).fill(from);
    await finish(page).fill(to);
    await save(page).click();
    await expectTold(page, warning);
  }

  // The last row left a finish of 18:01. It is not filled in again, because the finish moves along
  // with the start.
  await start(page).fill('15:00');
  // Refusals are grouped by field, each with a list of texts, and the first text of each list has
  // to reach the user.
  const errors = { end_time: ['The gate is locked by then'], address: ['Nobody is there'] };
  const bodies: Record<string, unknown>[] = [];
  let taps: Promise<void> | undefined;
  const tapTwice = () => (taps = save(page).dblclick());
  await page.route('**/tasks/create_task', async (route) => {
    // Counts nothing but the sending of the form; other methods at this address pass through
    // untouched.
    if (route.request().method() !== 'POST') return route.fallback();
    bodies.push(route.request().postDataJSON());
    // The answer waits until both taps have been made, so the second one meets a save still in
    // progress.
    await taps; // a second tap after the answer would rightly send the form again
    // The first body gets the faked refusal and later ones reach the server. With one request per
    // double tap that makes two bodies in all; a second tap that also sent the form would raise
    // the number.
    if (bodies.length > 1) return route.fallback();
    await route.fulfill({ json: { status: 'error', errors } });
  });
  await tapTwice();
  for (const [text] of Object.values(errors)) await expectTold(page, text);
  // After the refusal the form still holds the text, angle brackets included, and can be sent
  // again as it stands.
  await expect(page.locator('#formWTextarea_details')).toHaveValue('Bring <the> plans');
  await tapTwice();
  await expect(page.locator('#taskNote')).toHaveValue('Bring <the> plans');
  expect(bodies).toHaveLength(2);
});

/** Saves a visit of Olivia's at a client's home, while their lead is elsewhere. */
async function planAtHome(page: Page, office: Office): Promise<void> {
  // Moving the lead gives it an address other than the client's own, which is what makes the form
  // ask. It has to happen before the form loads the client.
  await office.ask('/leads/update_lead', { lead_id: 20071, lead_address: '17 Pavilion Way' });
  await signIn(page, 'olivia.hart');
  await stepTo(page, '/estimator/task/create?client_id=10014');
  await start(page).fill('13:00');
  await settled(page);
  // Returns without waiting for the details, because the question about the address comes first
  // and each caller answers it in its own way.
  await save(page).click();
}

test('a visit without a lead, which would be at another address, is asked about; one that was cancelled can be planned again', async ({
  page,
  server,
}) => {
  const office = await new Office(server.port, 'marcus.lind').signIn();
  await planAtHome(page, office);
  // Matches the whole name, since "No" is also part of longer names such as "Note".
  const answer = (name: string) => page.getByRole('button', { name, exact: true }).click();
  const question = page.getByText("No lead is chosen, so this is at the client's own address");
  await expect(question).toContainText('17 Pavilion Way');
  // No closes the question and leaves the form as it was, so the same visit can be saved again and
  // confirmed with Yes.
  await answer('No');
  await expect(question).toHaveCount(0);
  await save(page).click();
  await answer('Yes');
  await expect(info(page)).toBeVisible();

  // The id is the last part of the address: a page ending in task/70014 would give 70014.
  const task_id = Number(page.url().split('/').at(-1));
  // Yes brings the visit back as new at 14:00. The second round starts from that record, and No
  // stores the start of 13:00 while the visit stays cancelled. The answer thus decides the status,
  // not whether the time is saved.
  for (const [time, reply, task_status] of [
    ['14:00', 'Yes', 'new'],
    ['13:00', 'No', 'cancelled'],
  ]) {
    // what was entered before the cancelling is there again
    await page.locator('#taskEdit').click();
    await start(page).fill(time);
    // The typed time is left unsaved before the colleague cancels and moves the visit. The form
    // opened after the reload therefore meets a record that has changed since the entry was made.
    await page.goBack();
    await office.ask('/tasks/change_status', { task_id, status: 'cancelled', task_desc: '' });
    await office.ask('/leads/update_task', { task_id, start_date: '2030-05-07' });
    await page.reload();
    await page.locator('#taskEdit').click();
    await start(page).fill(time);
    await save(page).click();
    await expect(page.getByText('Plan it again?')).toBeVisible();
    await answer(reply);
    await expect(info(page)).toBeVisible();
    const { task } = await office.get<{ task: Task }>(`/tasks/fetch/${task_id}`);
    expect(task).toMatchObject({ task_status, task_start: `${time}:00` });
  }
});

test('a visit is planned also when the user has gone on before they answer the question about it', async ({
  page,
  server,
}) => {
  await planAtHome(page, await new Office(server.port, 'marcus.lind').signIn());
  const yes = page.getByRole('button', { name: 'Yes', exact: true });
  await expect(yes).toBeVisible();
  // The question stays open although its form has gone, and answering it later must still send
  // what the form contained.
  await page.locator('#usBack').click();
  await expect(save(page)).toHaveCount(0);
  // Listening begins before the answer, as the request may go out at once.
  const sent = page.waitForRequest('**/tasks/create_task');
  await yes.click();
  // The client's id is compared as text, the form in which it stands in the address that opened
  // the page.
  expect((await sent).postDataJSON()).toMatchObject({ client_id: '10014', start_time: '13:00' });
});
