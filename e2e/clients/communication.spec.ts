/*
 * Checks the communication notes of an estimate: that a note is stored once and shown literally,
 * and that the counter on the page follows a colleague's note. Both tests start from the three
 * notes of project 20003, so neither may see what the other has added.
 */
import { expect, settled, signIn, test } from '../fixtures.ts';
import { Office } from '../office.ts';

test('a communication note is kept once, as it was typed; a refused one stays in its field', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/estimate/20003');
  const openNotes = async () => {
    await page.locator('#estimateMenu').click();
    await page.getByText('Communication notes').click();
  };
  const dialog = page.getByRole('dialog', { name: 'Communication notes' });
  const [field, notes] = [dialog.getByLabel('Note'), dialog.getByRole('article')];
  // Holds markup that would change the page's title if it ran, along with an ampersand, a line
  // break and a lone "<".
  const typed = '<img src=x onerror="document.title=1"> Tom & Ann\nring at 8 < 9';
  await openNotes();
  await expect(notes).toHaveCount(3);
  await expect(notes.last().locator('b', { hasText: 'before the holidays' })).toBeVisible();

  const refusal = { status: false, message: 'Not now' };
  await page.route('**/clientsNotes/addNote', (route) => route.fulfill({ json: refusal }), {
    times: 1,
  });
  await field.fill(typed);
  await dialog.getByRole('button', { name: 'Apply' }).click();
  await expect(page.getByText(refusal.message)).toBeVisible();
  await expect(field).toHaveValue(typed);
  // The refusal was good for one request, so this one is saved. The double click must add a single
  // note, making four and not five.
  await dialog.getByRole('button', { name: 'Apply' }).dblclick();
  await expect(dialog).toBeHidden();

  await openNotes();
  await expect(notes).toHaveCount(4);
  await expect(notes.first()).toContainText('<img src=x onerror="document.title=1"> Tom & Ann');
  await expect(notes.first()).toContainText('ring at 8 < 9');
  // The typed image has no alt text, so it would be found here if it had become a real element.
  await expect(notes.first().locator('img:not([alt])')).toHaveCount(0);
});

test('an open estimate counts the note that a colleague adds', async ({ page, company }) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/estimate/20003');
  const count = page.locator('.count._light');
  await expect(count).toHaveText('3');
  // Lets pending requests finish first, so that the rise from 3 to 4 comes from the focus event.
  await settled(page);
  const project = { client_id: 10003, lead_id: 20003, log_name: 'client_info' };
  await marcus.ask('/clientsNotes/addNote', { ...project, description: 'Rang back' });
  await page.evaluate(() => dispatchEvent(new Event('focus'))); // as when the user returns to the app
  await expect(count).toHaveText('4');
});
