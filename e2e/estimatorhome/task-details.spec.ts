/*
 * Checks the page that shows one task: its status and note, its menu, the client's wishes and the
 * address. Small helpers open a task, pick a status and read the menu, while requests to the
 * server prepare tasks or play a colleague. The tests cover refused and delayed saving, work
 * without network, menus that depend on the kind of task and its invoices, and a page that
 * refreshes while it stays open.
 */
import type { Page } from '@playwright/test';
import { Books } from '../clients/books.ts';
import { answer, expect, expectTold, offlineNote, signIn, test } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';

const note = (page: Page) => page.locator('#taskNote');
const status = (page: Page) => page.locator('#taskStatusSelect').getByRole('combobox');

async function openTask(page: Page, id: number): Promise<void> {
  await stepTo(page, `/estimator/task/${id}`);
  // Waiting for the number in the head keeps later checks from reading a task that was open
  // before.
  await expect(page.locator('.task-head')).toContainText(`#${id}`);
}

async function choose(page: Page, name: string): Promise<void> {
  await status(page).click();
  await page.getByRole('option', { name }).click();
}

/**
 * Reads the menu's texts in the order shown, then closes it and waits until it has gone, so that
 * it cannot cover what the caller clicks next.
 */
async function entries(page: Page): Promise<string[]> {
  await page.locator('#taskMenu').click();
  await expect(page.locator('.popmenu')).toBeVisible();
  const found = await page.locator('.popmenu .popmenu_item').allInnerTexts();
  await page.keyboard.press('Escape');
  await expect(page.locator('.popmenu')).toHaveCount(0);
  return found;
}

/**
 * Creates the task by a request instead of the form, on a fixed day in 2030, and returns the id
 * that the server gave it.
 */
async function addTask(companyPort: number, lead_id: number): Promise<number> {
  const office = await new Office(companyPort, 'olivia.hart').signIn();
  const { task_id } = await office.ask<{ task_id: number }>('/tasks/create_task', {
    ...{ category: 1, assigned_id: 1, lead_id },
    ...{ start_date: '2030-01-02', start_time: '12:30', end_time: '13:30' },
  });
  return task_id;
}

test('after a refusal the status goes back and the text stays; what was typed last is sent on leaving', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await stepTo(page, '/estimator/lead/list');
  await openTask(page, 70013);
  await page.route('**/tasks/change_status', (route) => {
    const { status, task_desc } = route.request().postDataJSON();
    return route.fulfill({ json: { status: false, message: `Not ${status}: ${task_desc}` } });
  });
  await choose(page, 'Canceled');
  await expect(page.getByText('Not cancelled')).toBeVisible();
  await expect(status(page)).toHaveText('New');
  await note(page).fill('Bring the long ladder');
  await note(page).blur();
  await expect(page.getByText('Not new: Bring the long ladder')).toBeVisible();
  await expect(note(page)).toHaveValue('Bring the long ladder');
  await page.unroute('**/tasks/change_status');

  await note(page).fill('Bring two ladders');
  // The note still has the focus, so no blur was triggered by the test itself. Going back must
  // send the text, or the reopened task would show the old one.
  await page.evaluate(() => history.back());
  await expect(page.locator('#leadList')).toBeVisible();
  await openTask(page, 70013);
  await expect(note(page)).toHaveValue('Bring two ladders');
  await page.locator('#taskComplete').click();
  await expect(status(page)).toHaveText('Done');
  await expect(page.locator('#taskComplete')).toHaveCount(0);
});

test('a task without network: as it was seen last, completed and deleted later', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'olivia.hart');
  await stepTo(page, '/estimator/lead/list');
  await openTask(page, 70014);
  await expect(page.locator('#taskLeadNo')).toBeVisible();
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  // Without network the note is locked, while status and deletion remain possible and wait to be
  // sent.
  await expect(note(page)).toBeDisabled();
  await page.locator('#taskComplete').click();
  await expect(status(page)).toHaveText('Done');
  // Leaving and reopening shows that the waiting status is part of the task as the device knows
  // it, not just of the page that was open.
  await stepTo(page, '/estimator/lead/list');
  await openTask(page, 70014);
  await expect(status(page)).toHaveText('Done');
  await expect(page.locator('#taskLeadNo')).toBeVisible();
  await page.locator('#taskMenu').click();
  await page.getByRole('button', { name: 'Delete' }).click();
  await answer(page, 'Yes');
  await expect(page.locator('#leadList')).toBeVisible();
  await goOnline(context);
  await expect(page.locator('#usWaiting')).toBeHidden();
  // Once nothing waits any more, the failure to load shows that the deletion has reached the
  // server.
  await stepTo(page, '/estimator/task/70014');
  await expectTold(page, 'The task could not be loaded');
});

test('the menu offers what the stage of the project allows', async ({ page, companyPort }) => {
  await signIn(page, 'olivia.hart');
  const always = ['Navigate', 'Call', 'Send Reminder', 'Edit', 'Delete'];
  await openTask(page, 70013);
  expect(await entries(page)).toEqual([
    ...['Client profile', 'Lead profile', 'Add estimate', 'Change lead status', ...always],
  ]);
  // a busy time
  await openTask(page, 70015);
  await expect(page.locator('#taskStatusSelect')).toHaveCount(0);
  expect(await entries(page)).toEqual(['Send Reminder', 'Edit', 'Delete']);

  const books = await Books.open(companyPort, 20017);
  const id = await addTask(companyPort, 20017);
  const each = ['Invoice profile', 'Change invoice status', 'Invoice PDF'];
  const after = ['Navigate', 'Call', 'Send email/SMS', 'Send Reminder', 'Edit', 'Delete'];
  await openTask(page, id);
  expect(await entries(page)).toEqual(['Client profile', ...each, ...after]);
  await books.addInvoice();
  await page.reload();
  await openTask(page, id);
  // Entries are grouped by action, then by invoice: "Invoice profile 20017-I-1", "Invoice profile
  // 20017-I-2", then "Change invoice status 20017-I-1" and so on. With a single invoice the number
  // is left out, as in the check above.
  const both = each.flatMap((entry) => [`${entry} 20017-I-1`, `${entry} 20017-I-2`]);
  expect(await entries(page)).toEqual(['Client profile', ...both, ...after]);
});

test('what the client wants stands in the lines in which it was written', async ({
  page,
  companyPort,
}) => {
  await signIn(page, 'olivia.hart');
  await openTask(page, await addTask(companyPort, 20002));
  await page.locator('#taskLeadToogle').click();
  // The inner text contains line breaks as they are rendered. The plain text content would have
  // them even where the page runs the lines together.
  await expect(page.locator('#taskLeadDesc')).toHaveText(
    /eight years ago\.\n+One stem has a crack at the fork\.\n+Please ring before you come\.$/,
    { useInnerText: true },
  );
});

test('on a phone held sideways, the menu button covers nothing of the next step', async ({
  page,
}) => {
  await page.setViewportSize({ width: 844, height: 390 });
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/task/70008');
  const next = page.locator('#taskCreateEstimate');
  const { width, height } = (await next.boundingBox())!;
  // Aims 10 pixels from the right edge at half height; on a button of 300 by 48 that is the point
  // (290, 24). Playwright does not click while another element would receive it, so an overlapping
  // menu button makes the test fail.
  await next.click({ position: { x: width - 10, y: height / 2 } });
  await expect(page).toHaveURL(/estimate\/create/);
});

test('a visit that stays open shows where its lead is now', async ({
  page,
  context,
  companyPort,
}) => {
  // Installed before the page starts its timers, so that the minute skipped below triggers the
  // refresh without a reload.
  await context.clock.install();
  await signIn(page, 'olivia.hart');
  await openTask(page, 70013);
  const address = page.locator('#taskAddress');
  await expect(address).toContainText('61 Larkspur Crescent');
  const office = await new Office(companyPort, 'marcus.lind').signIn();
  await office.ask('/leads/update_lead', { lead_id: 20072, lead_address: '54 Elm Street' });
  await page.clock.fastForward(60_000);
  await expect(address).toContainText('54 Elm Street');
});
