/*
 * Plays out conflicts between two people on one task: Olivia works in the browser while Marcus
 * changes the same record through requests to the server. The steps share that one record and
 * build on each other, so their order matters: each starts from the values the previous one left,
 * and the last one deletes the task. Changes to different fields are merged without asking, while
 * a clash brings up a question. The result is checked both on the page and in the record on the
 * server.
 */
import type { Task } from '../../server/estimatorhome/records.ts';
import { expect, offlineNote, settled, signIn, test } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';

const task_id = 70014;

test('two people who change one task keep what only one of them has changed', async ({
  page,
  context,
  appUrl,
  companyPort,
}) => {
  const marcus = await new Office(companyPort, 'marcus.lind').signIn();
  // Reads the record from the server in Marcus's session, so it shows what was stored, whatever
  // the page displays.
  const taskNow = async () => (await marcus.get<{ task: Task }>(`/tasks/fetch/${task_id}`)).task;
  // Sends the id and just the fields given, so that a change by the colleague touches nothing
  // else.
  const update = (change: object) => marcus.ask('/leads/update_task', { task_id, ...change });
  const note = page.locator('#taskNote');
  const finish = page.getByLabel('Finish time');
  const save = page.locator('#formButton_submit');

  // Known values are set before the page loads the task, since the page's later changes are
  // measured against them.
  await update({ description: 'Look', start_time: '09:00', end_time: '10:00', assigned_id: 1 });
  await signIn(page, 'olivia.hart');
  await stepTo(page, `/estimator/task/${task_id}`);
  await expect(note).toHaveValue('Look');

  await test.step('the form', async () => {
    await page.locator('#taskEdit').click();
    await expect(finish).toHaveValue('10:00');
    // The form already holds 09:00 to 10:00 when these changes arrive, and the user then alters
    // the finish alone. The merged record takes start 08:30, the text, the assignee and the status
    // from Marcus, and finish 11:00 from Olivia.
    await update({ description: 'Bring the plans', start_time: '08:30', assigned_id: 2 });
    await marcus.ask('/tasks/change_status', { task_id, status: 'done' });
    await finish.fill('11:00');
    await save.click();
    await expect(note).toHaveValue('Bring the plans');
    await expect(page.locator('#taskEstimator')).toContainText('Marcus Lind');
    expect(await taskNow()).toMatchObject({
      ...{ task_status: 'done', task_start: '08:30:00', task_end: '11:00:00', ass_id: 2 },
    });
  });

  await test.step('status and description', async () => {
    await marcus.ask('/tasks/change_status', { task_id, status: 'new' });
    await note.fill('Bring the plans\nand a ladder');
    await note.blur();
    await expect(page.locator('#taskComplete')).toBeVisible();
    // The page still shows the text without the new first line. Completing the task must send the
    // status without putting that older text over the colleague's.
    await update({ description: 'Ask for Ann\nBring the plans\nand a ladder' });
    await page.locator('#taskComplete').click();
    await expect(note).toHaveValue(/^Ask for Ann\n/);
    expect((await taskNow()).task_status).toBe('done');
  });

  await test.step('a time on a day from which the colleague has moved it', async () => {
    await marcus.ask('/tasks/change_status', { task_id, status: 'new' });
    await page.reload();
    await page.locator('#taskEdit').click();
    await expect(finish).toHaveValue('11:00');
    await update({ start_date: '2030-05-07' });
    await page.getByLabel('Start time').fill('16:30');
    await save.click();
    const question = page.getByRole('dialog').last();
    // Day and start time are settled together, hence a single group of choices. Olivia's 04:30 PM
    // belongs to the old day, Marcus's 08:30 AM to 05/07/2030. Picking his gives 08:30 to 11:00,
    // as the finish was not in dispute.
    await expect(question.getByRole('radiogroup')).toHaveCount(1);
    await expect(question).toContainText(/04:30 PM.*05\/07\/2030 – 08:30 AM/s);
    await question.getByText('05/07/2030').click();
    await question.getByRole('button', { name: 'Save' }).click();
    await expect(page.locator('#taskDate')).toContainText('05/07/2030 / 08:30 AM - 11:00 AM');
  });

  await test.step('a time for a task that the colleague has cancelled', async () => {
    await page.locator('#taskEdit').click();
    await expect(finish).toHaveValue('11:00');
    await settled(page);
    await marcus.ask('/tasks/change_status', { task_id, status: 'cancelled' });
    await page.getByLabel('Start time').fill('16:00');
    await save.click();
    const question = page.getByRole('dialog').last();
    await expect(question).toContainText(/New.*now.*Canceled/s);
    // Going on revives the task: its status returns to new along with the start of 16:00. The
    // times are then put back to 08:30 and 11:00 for the steps that follow.
    await question.getByRole('button', { name: 'Go on all the same' }).click();
    await expect(save).toHaveCount(0);
    expect(await taskNow()).toMatchObject({ task_status: 'new', task_start: '16:00:00' });
    await update({ start_time: '08:30', end_time: '11:00' });
    await page.reload();
  });

  await test.step('the status of a task that the colleague has moved to another day', async () => {
    await marcus.ask('/tasks/change_status', { task_id, status: 'new' });
    await page.reload();
    await expect(page.locator('#taskDate')).toContainText('05/07/2030');
    await settled(page);
    await update({ start_date: '2030-05-08' });
    await page.locator('#taskComplete').click();
    const question = page.getByRole('dialog').last();
    await expect(question).toContainText(/05\/07\/2030.*now.*05\/08\/2030/s);
    // Cancelling leaves the status at new, yet the page must still take over the day it has just
    // learned of.
    await question.getByRole('button', { name: 'Cancel' }).click();
    await expect(page.locator('#taskDate')).toContainText('05/08/2030');
    expect((await taskNow()).task_status).toBe('new');
  });

  await test.step('a form that has waited', async () => {
    await goOffline(context, appUrl);
    await expect(offlineNote(page)).toBeVisible();
    await stepTo(page, `/estimator/task/edit/${task_id}`);
    await finish.fill('12:00');
    await page.locator('#formWTextarea_details').fill('Ask for Ann\nBring the plans');
    await save.click();
    await expect(save).toHaveCount(0);
    // The waiting form was filled from 08:30 to 11:00 and changes the finish to 12:00 and the
    // text. Marcus sets start 10:00 and finish 13:00, so the finish is the one field both have
    // changed, and the one asked about. Taking his 01:00 PM gives 10:00 to 13:00 with Olivia's
    // text.
    await update({ end_time: '13:00', start_time: '10:00' });
    await goOnline(context);
    await page.locator('#usWaiting', { hasText: 'Not saved' }).click();
    await page.getByRole('button', { name: 'Ask for Ann' }).first().click();
    const question = page.getByRole('dialog').last();
    await expect(question.getByRole('radiogroup')).toHaveCount(1);
    await expect(question).toContainText('Finish time');
    await expect(question).toContainText('12:00 PM');
    await question.getByText('01:00 PM').click();
    await question.getByRole('button', { name: 'Save' }).click();
    await expect(page.locator('#usWaiting')).toBeHidden();
    expect(await taskNow()).toMatchObject({
      ...{ task_start: '10:00:00', task_end: '13:00:00' },
      task_desc: 'Ask for Ann\nBring the plans',
    });
  });

  await test.step('a deletion of what the colleague has changed', async () => {
    await stepTo(page, `/estimator/task/${task_id}`);
    await expect(page.locator('#taskDate')).toContainText('10:00 AM');
    // Opens the confirmation and, if asked to, lets the colleague change the task before Yes is
    // pressed. The user then confirms the deletion of something that differs from what they saw.
    const remove = async (meanwhile?: object) => {
      await page.locator('#taskMenu').click();
      await page.getByRole('button', { name: 'Delete' }).click();
      const yes = page.getByRole('button', { name: 'Yes' });
      await expect(yes).toBeVisible();
      if (meanwhile) await update(meanwhile);
      await yes.click();
    };
    await remove({ start_time: '11:00' });
    const question = page.getByRole('dialog').last();
    await expect(question).toContainText('11:00 AM');
    await question.getByRole('button', { name: 'Cancel' }).click();
    await expect(page.locator('#taskDate')).toContainText('11:00 AM');
    // After the cancelled attempt the page shows 11:00 AM, which matches the server, so this
    // deletion goes through without a question.
    await remove();
    await expect(page.locator('#taskDate')).toHaveCount(0);
    await expect(taskNow()).rejects.toThrow('task');
  });
});
