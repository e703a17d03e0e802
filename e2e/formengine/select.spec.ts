/*
 * Works the select popups and the date picker by keyboard and over a dialog. The first test fills
 * a task form without touching a list by pointer and compares the posted values. The second closes
 * a popup in three ways and requires each time that the dialog below is still there, then shrinks
 * the visible area as a phone's keyboard would. Both start signed in through the shared hook.
 */
import type { Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';

/**
 * `exact` keeps a short name such as "Lead" from matching longer names that contain it.
 */
const field = (page: Page, name: string) => page.getByRole('combobox', { name, exact: true });
const option = (page: Page, name?: string | RegExp) => page.getByRole('option', { name });

test.beforeEach(({ page }) => signIn(page, 'olivia.hart'));

test('the keyboard alone chooses a category, a day and one of many leads @wide', async ({
  page,
  company,
}) => {
  await company.addEstimates(300, 10003);
  await page.goto('/estimator/task/create?client_id=10003');
  const [lead, search] = [field(page, 'Lead'), page.locator('#selectSearch')];
  await lead.press('ArrowDown');
  await expect(search).toBeFocused();
  // 300 leads were added to the few already there. The attribute gives the full number, though
  // only some rows are drawn.
  await expect(option(page).first()).toHaveAttribute('aria-setsize', /^30\d$/);
  const list = page.getByRole('listbox');
  await list.evaluate((box) => (box.scrollTop = box.scrollHeight));
  await expect(page.locator('[aria-posinset="300"]')).toBeVisible();
  // A row from the far end, so that the search has to reach beyond what is drawn at the top.
  const no = /\d+-L/.exec(await option(page).last().innerText())![0];
  await page.keyboard.press('Escape');
  // a letter begins the search
  await page.keyboard.press(no[0]);
  // The first character opened the popup. The rest is typed only once the search box has the
  // focus, or it could go to the closed field.
  await expect(search).toBeFocused();
  await page.keyboard.type(no.slice(1));
  await expect(option(page)).toHaveCount(1);
  await page.keyboard.press('Enter');
  await expect(lead).toHaveText(no);
  await expect(lead).toBeFocused();
  await lead.press('ArrowDown');
  // Reopening has to bring the chosen row into view at the far end, still with fewer than 60 rows
  // drawn.
  await expect(page.getByRole('option', { selected: true })).toBeInViewport();
  expect(await option(page).count()).toBeLessThan(60);
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('Enter');
  await expect(lead).not.toHaveText(no);

  await page.getByRole('button', { name: /^Date/ }).press('Enter');
  const focused = page.getByRole('dialog', { name: 'Date' }).locator('[role=gridcell]:focus');
  // The focused day's label is a full date that `Date` can read, so the reckoning starts from the
  // picker's own day.
  const today = new Date((await focused.getAttribute('aria-label'))!);
  // One month on, then a week and a day back: 8 days in all.
  for (const key of ['PageDown', 'ArrowUp', 'ArrowLeft']) await page.keyboard.press(key);
  const [year, month] = [today.getFullYear(), today.getMonth()];
  // Day 0 of a month is the last day of the one before, so `month + 2` gives the length of next
  // month.
  const lastOfNext = new Date(year, month + 2, 0).getDate();
  // From January 31 the month step stops at February 28, and 8 days less is the 20th. From January
  // 5 it gives day -3 of February, which `Date` turns into January 28.
  const later = new Date(year, month + 1, Math.min(today.getDate(), lastOfNext) - 8);
  const name = later.toLocaleDateString('en-US', { dateStyle: 'full' });
  await expect(focused).toHaveAccessibleName(name);
  await page.keyboard.press('Enter');
  await expect(page.getByRole('button', { name: /^Date: / })).toBeFocused();

  const category = field(page, 'Task category');
  await category.press('Space');
  await expect(page.getByRole('listbox')).toBeFocused();
  await page.keyboard.press('b');
  await page.keyboard.press('Enter');
  await expect(category).toHaveText('Busy');
  // within working hours, whenever the test runs
  await page.getByLabel('Start time').fill('15:00');
  await page.getByLabel('Finish time').fill('16:00');
  const sent = page.waitForRequest('**/tasks/create_task');
  await page.locator('#formButton_submit').click();
  // This locale writes year-month-day in local time; an ISO string would be in UTC and could name
  // the neighbouring day.
  const start_date = later.toLocaleDateString('en-CA');
  // "Busy" goes out as 0, a value that a mere truth test would drop.
  expect((await sent).postDataJSON()).toMatchObject({ category: 0, start_date });
});

test('over a dialog, escape, the step back and a double tap close the popup alone', async ({
  page,
  context,
}) => {
  await page.goto('/estimator/lead/list');
  // Gives the step back an entry within the same document, so taking it does not load another
  // page.
  await page.evaluate(() => history.pushState(null, '', '?here'));
  // `page.goBack` would wait for the step to be taken
  const browser = await context.newCDPSession(page);
  const back = async () => {
    const { entries, currentIndex } = await browser.send('Page.getNavigationHistory');
    await browser.send('Page.navigateToHistoryEntry', { entryId: entries[currentIndex - 1].id });
  };
  const escape = () => page.keyboard.press('Escape');
  // the dialog's backdrop lies under this row
  const doubleTap = () => option(page).first().dblclick();

  await page.locator('#leadListFilter').click();
  const priority = field(page, 'Priority');
  // The double tap comes last because it also chooses a row, which the text "Regular" then
  // confirms.
  for (const leave of [escape, back, doubleTap]) {
    await priority.click();
    await expect(page.getByRole('listbox')).toBeVisible();
    await leave();
    await expect(page.getByRole('listbox')).toBeHidden();
    await expect(priority).toBeVisible();
  }
  await expect(priority).toHaveText('Regular');

  // several are ticked, and the search box and the last row stay above a phone's keyboard
  await field(page, 'Status').press('Space');
  await expect(page.locator('#selectSearch')).toBeFocused();
  for (const key of ['ArrowDown', 'Enter']) await page.keyboard.press(key);
  await page.evaluate(() => {
    // An own property hides the browser's real height. As nothing was truly resized, the event has
    // to be sent by hand.
    Object.defineProperty(visualViewport, 'height', { value: 480 });
    visualViewport!.dispatchEvent(new Event('resize'));
  });
  await option(page).last().click();
  for (const part of [page.locator('#selectSearch'), option(page).last()]) {
    const { y, height } = (await part.boundingBox())!;
    // Both edges count: the part must start below the top and end above 480.
    expect([y > 0, y + height < 480]).toEqual([true, true]);
  }
  await escape();
  // Escape closes the popup but does not take back the ticks.
  await expect(field(page, 'Status')).not.toHaveText('Draft, New');
});
