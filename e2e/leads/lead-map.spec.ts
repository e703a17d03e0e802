/*
 * Checks the lead map mostly through its counters of leads, tasks and users, which change with
 * filters, search, user and reported positions. The pins are not looked up as elements; the one
 * test that needs a pin clicks the middle of the canvas instead. Filters are set in a dialog and
 * take effect with Apply, so the tests open it, change fields, apply and then read the counters
 * again. The exact numbers rest on the data that the test users start with.
 */
import type { Page } from '@playwright/test';
import { expect, offlineNote, signIn, signOut, test } from '../fixtures.ts';

const MAP = '/estimator/lead/map';
/** Id of Olivia's emergency of today, at 305 Elm Street. */
const EMERGENCY = 20072;
/** The counters on the map as Olivia first finds them. */
const ALL = 'Leads: 18Tasks: 17Users: 3';

/**
 * The counters are separate pieces of text that are read without a gap, hence expected values such
 * as "Leads: 7Users: 3".
 */
const note = (page: Page) => page.locator('.map-note');
const filters = (page: Page) => page.getByRole('dialog', { name: 'Filters' });
const openFilters = (page: Page) => page.getByRole('button', { name: 'Filters' }).click();
/**
 * Looked up inside the dialog, so a button of the same name elsewhere on the page does not matter.
 */
const apply = (page: Page) => filters(page).getByRole('button', { name: 'Apply' }).click();

test('filters narrow the map, count on their button, and are there the next time', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.locator('#usLeadMap').click();
  await expect(note(page)).toHaveText(ALL);

  await openFilters(page);
  await filters(page).getByRole('checkbox', { name: 'Tasks' }).uncheck();
  const status = filters(page).getByRole('combobox', { name: 'Status' });
  await expect(status).toHaveText('Draft, New');
  await status.click();
  await page.getByRole('option', { name: 'Follow up (Not for Lead map)' }).click();
  // The list of options stays open after a choice and has to be closed before the next field is
  // used.
  await page.keyboard.press('Escape');
  await filters(page).getByRole('combobox', { name: 'Assigned to' }).click();
  for (const name of ['Unassigned', 'Marcus Lind']) {
    await page.getByRole('option', { name }).click();
  }
  await page.getByRole('button', { name: 'Save' }).click();
  await apply(page);
  // With tasks unchecked their counter disappears instead of showing zero.
  await expect(note(page)).toHaveText('Leads: 7Users: 3');
  await expect(page.locator('.sub .count')).toHaveText('2');

  const search = page.getByPlaceholder('Search');
  await search.fill('elm');
  await search.press('Enter');
  // The search works on top of the filters: of the 7 leads they leave, one matches. The reload
  // must bring back both.
  await expect(note(page)).toHaveText('Leads: 1Users: 3');
  await page.reload();
  await expect(note(page)).toHaveText('Leads: 1Users: 3');

  await openFilters(page);
  await filters(page).getByRole('button', { name: 'Clear', exact: true }).click();
  await apply(page);
  // Clear empties the filters but not the search field, which is why the task counter is checked
  // here and not the full set of numbers.
  await expect(search).toHaveValue('elm');
  await expect(note(page)).toContainText('Tasks');
  await expect(page.locator('.sub .count')).toHaveCount(0);
});

test('the filters keep what was just typed, and cleared days of tasks count no more', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto(MAP);
  await expect(note(page)).toContainText('Tasks: 17');
  const days = filters(page).locator('#taskFilters');
  const chooseDays = async (name: string) => {
    await days.getByRole('combobox', { name: 'Select date' }).click();
    await page.getByRole('option', { name }).click();
  };
  // Enter is not pressed, so the text is merely typed when the dialog opens and must still be
  // there after Apply.
  await page.getByPlaceholder('Search').fill('fernhollow');
  await openFilters(page);
  await chooseDays('Yesterday');
  await chooseDays('Custom date');
  // The date depends on the day of the run, so the pattern asks just for a digit after the label.
  await expect(days.getByRole('button', { name: /^Custom date: \d/ })).toBeVisible();
  await apply(page);
  await expect(note(page)).not.toContainText('Tasks: 17');
  await expect(page.getByPlaceholder('Search')).toHaveValue('fernhollow');

  await openFilters(page);
  await days.getByRole('button', { name: 'Clear: Custom date' }).click();
  await apply(page);
  await expect(note(page)).toContainText('Tasks: 17');
});

test('a lead in the address is in the middle of the map, and a tap on it opens it', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto(`${MAP}?lead_id=${EMERGENCY}`);
  await expect(page.locator('#usLeadMap')).toHaveAttribute('aria-current', 'page');
  const canvas = page.locator('wmap canvas').first();
  await expect(async () => {
    // an earlier tap may have opened the lead a little late
    const map = await canvas.boundingBox({ timeout: 1000 }).catch(() => null);
    // Measured anew in each round. A canvas at 0, 100 that is 800 wide and 600 high is clicked at
    // 400, 385, which is 15 pixels above its middle.
    if (map) await page.mouse.click(map.x + map.width / 2, map.y + map.height / 2 - 15);
    await expect(page).toHaveURL(new RegExp(`/project/lead/${EMERGENCY}$`), { timeout: 3000 });
  }).toPass();
  await page.locator('#leadMap').click();
  await expect(page).toHaveURL(new RegExp(`/lead/map\\?lead_id=${EMERGENCY}$`));

  // Gives the map a known page to return to: a lead id that cannot be shown must end there and not
  // on an empty map.
  await page.goto('/profile');
  await page.goto(`${MAP}?lead_id=29999`);
  await expect(page).toHaveURL(/profile$/);
});

test('without network the map has its pins, and the next user sees only their own', async ({
  page,
  context,
}) => {
  await signIn(page, 'olivia.hart');
  await page.locator('#usLeadMap').click();
  // The full counters have to be there before the network goes, as the offline visit below must
  // show the same ones.
  await expect(note(page)).toHaveText(ALL);
  await context.setOffline(true);
  await page.locator('#usBack').click();
  await page.locator('#usLeadMap').click();
  await expect(offlineNote(page)).toBeVisible();
  await expect(note(page)).toHaveText(ALL);
  await context.setOffline(false);

  await signOut(page);
  await signIn(page, 'marcus.lind');
  await page.locator('#usLeadMap').click();
  // An exact match, so anything left over from Olivia's 18 leads and 17 tasks would fail it.
  await expect(note(page)).toHaveText('Leads: 4Tasks: 3Users: 3');
});

test('a user who starts to report a position shows on the open map', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto(MAP);
  await expect(note(page)).toContainText('Users: 3');
  // as a phone's tracker does it
  const report = () =>
    page.evaluate(async () => {
      // Reuses the header and address that the app keeps in local storage, so the position counts
      // as that of the signed-in user.
      const { authorization } = JSON.parse(localStorage.getItem('quorv_http_headers')!);
      await fetch(`${localStorage.getItem('quorv_http_url')}/gps/create`, {
        method: 'POST',
        headers: { Authorization: authorization, 'Content-Type': 'application/json' },
        body: JSON.stringify({ latitude: 44.35, longitude: -79.55, time: Date.now() }),
      });
    });
  await report();
  // Nothing is reloaded in between: the open map has to pick up the new position by itself. A
  // report that the server rejects would not throw in fetch, but show here as a count that stays
  // at 3.
  await expect(note(page)).toContainText('Users: 4');
});
