/*
 * Drives the address combobox of the lead and task forms and checks both what the page shows and
 * what the form posts. Routes hold back, abort or answer chosen requests, so that the order of
 * events is fixed and not left to chance. A call to `sent` has to be started before the click that
 * saves, since it sees only requests made from then on, and is awaited after it.
 */
import type { Page, Request } from '@playwright/test';
import { expect, offlineNote, signIn, test } from '../fixtures.ts';

const line = (page: Page) => page.getByRole('combobox', { name: 'Address' });
const part = (page: Page, name: string) => page.getByRole('textbox', { name });

/** Waits for the next call to a path, and gives what it sends. */
async function sent(page: Page, path: string): Promise<Record<string, unknown>> {
  // The path has to end the URL: a call with a query behind it would not match, and the wait would
  // time out.
  const isCall = (request: Request) => request.url().endsWith(path) && request.method() === 'POST';
  return (await page.waitForRequest(isCall)).postDataJSON();
}

test("a lead's address is picked by a slow tap, or by the keys from the client's own", async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  // Keeps the client's details unanswered until an address has been picked. The route has to stand
  // before `goto`, or the request could slip past it.
  const gate = Promise.withResolvers<void>();
  await page.route('**/clients/details/10008', (route) =>
    gate.promise.then(() => route.continue()),
  );
  await page.goto('/estimator/lead/create?client_id=10008');
  await page.getByLabel("Lead address (if different from client's address)").check();
  await line(page).pressSequentially('61 lark');
  const larkspur = page.getByRole('option', { name: /^61 Larkspur Crescent/ });
  // 400 ms lie between press and release. A list that closed on the press, or on the blur it
  // causes, would be gone before the click counts.
  await larkspur.click({ delay: 400 });
  // the client's own address comes too late to replace it
  gate.resolve();
  // The line already holds the picked address, so checking that alone would pass at once. Waiting
  // for the tax first gives the late answer time to do its harm.
  await expect(page.getByRole('combobox', { name: 'Project tax' })).toHaveText('GST (5%)');
  await expect(line(page)).toHaveValue('61 Larkspur Crescent, Fernhollow, Ontario, L9F 3A1');

  await line(page).fill('7');
  await expect(page.getByRole('option')).toHaveCount(5 + 1);
  await line(page).press('Escape');
  await expect(page.getByRole('listbox')).toBeHidden();
  await line(page).press('ArrowDown');
  await expect(page.getByRole('option')).toHaveCount(5 + 1);
  // The arrow before only reopened the list. This one lands on 740 Chapel, the next on the row
  // that Enter takes as 7 Main Street.
  await line(page).press('ArrowDown');
  await expect(page.getByRole('option', { selected: true })).toHaveAccessibleName(/^740 Chapel/);
  await line(page).press('ArrowDown');
  await line(page).press('Enter');
  await expect(line(page)).toBeFocused();
  await expect(line(page)).toHaveValue('7 Main Street, Fernhollow, Ontario, L9F 1A1');
  // Enter has sent nothing
  const lead = sent(page, '/leads/create_lead');
  await page.locator('#formButton_createLeadCreate').click();
  // The street goes out without the city, province and postal code shown in the line, and the
  // latitude proves that the place's position came along with the pick.
  expect(await lead).toMatchObject({ new_address: '7 Main Street', new_lat: 44.345837 });
});

test('what was guessed of a typed address can be checked, and goes on without the provider', async ({
  page,
  context,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/task/create');
  const save = page.locator('#formButton_submit');
  // the next full hour may be taken
  await page.getByLabel('Start time').fill('15:00');
  // With the details call aborted, the city below can only come from what the suggestion itself
  // holds.
  await page.route('**/place/details/**', (route) => route.abort());
  await line(page).pressSequentially('61 lark');
  await page.getByRole('option', { name: /^61 Larkspur Crescent/ }).tap();
  await expect(part(page, 'City')).toHaveValue('Fernhollow');
  await page.getByRole('button', { name: 'Address in separate fields' }).click();

  // the parts unfold without costing the click that left the line
  await page.route(
    '**/tasks/create_task',
    (route) => route.fulfill({ json: { status: 'error', errors: {} } }),
    { times: 1 },
  );
  // Nothing is picked here, so the text has to be taken apart: "12 Elm St, Unit 4" becomes the
  // street, "Ayr" the city and "N0B 1E0" the zip.
  await line(page).fill('12 Elm St, Unit 4, Ayr, ON N0B 1E0');
  await page.keyboard.press('Escape');
  const task = sent(page, '/tasks/create_task');
  // The press takes the focus from the line and the parts unfold, which can move the button during
  // the 300 ms before the release. The submit must still happen.
  await save.click({ delay: 300 });
  expect(await task).toMatchObject({ address: '12 Elm St, Unit 4', zip: 'N0B 1E0' });
  // The route's error answer leaves the form open, so the guessed city can still be read.
  await expect(part(page, 'City')).toHaveValue('Ayr');

  await page.getByRole('button', { name: 'Address in separate fields' }).click();
  await line(page).fill('5 Gravel Pit');
  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  // Typed at whatever has the focus: were the field replaced or blurred on going offline, " Road,
  // Utopia" would be lost.
  await page.keyboard.type(' Road, Utopia');
  await expect(line(page)).toHaveValue('5 Gravel Pit Road, Utopia');
});
