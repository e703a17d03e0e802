/*
 * Opens work orders by address, without going through the list, and checks how the page copes with
 * a failed save, an unknown id and a failed fetch. The steps share one page and build on each
 * other: the notes go to the work order that the loop opened last.
 */
import { expect, FAULT, signIn, test, tryAgain } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';

test("a work order opens alone by its id, and its notes are kept when they can't be saved", async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  const tab = page.locator('app-client-project-workorder');
  // The project path carries the work order's number, while the profile path carries an id that
  // differs from it: 60012 opens 20015-W.
  for (const [path, number] of [
    ['client/project/workorder/20017', '20017-W'],
    ['workorder/profile/60012', '20015-W'],
    ['workorder/profile/60014', '20018-W'],
  ]) {
    await stepTo(page, `/estimator/${path}`);
    await expect(tab).toContainText(number);
  }
  await page.locator('#woMenu').click();
  await page.getByRole('button', { name: 'Notes' }).click();
  const notes = page.getByLabel('Crew notes');
  await notes.fill('Mind the dog');
  // The status claims success, yet the app must report an error and keep the typed text.
  const json = { status: true, message: 'Nothing was saved' };
  // Only the first save is intercepted; the second Apply goes through with the same text.
  await page.route('**/update_notes', (call) => call.fulfill({ json }), { times: 1 });
  const apply = page.getByRole('button', { name: 'Apply' });
  await apply.click();
  await expect(page.getByText('Something went wrong')).toBeVisible();
  await expect(notes).toHaveValue('Mind the dog');
  await apply.click();
  await expect(notes).toHaveCount(0);
  await page.reload();
  await expect(tab).toContainText('Mind the dog');

  await stepTo(page, '/estimator/workorder/profile/99');
  await expect(page.getByText('Project profile is not available.')).toBeVisible();

  const fetched = '**/workorders/fetch/**';
  await page.route(fetched, (call) => call.fulfill(FAULT));
  await stepTo(page, '/estimator/workorder/profile/60010');
  await tryAgain(page, fetched);
  await expect(tab).toContainText('-W');
});
