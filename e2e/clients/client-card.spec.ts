/*
 * Chooses another contact in the card of a project's client and follows the choice to the phone
 * number, the other tabs and the recipients of an estimate. The new contact shows before the
 * server has answered, and a refusal brings the old one back. The first test takes this through a
 * refusal, a save and a lost network; the second delays the save until the user has left the page.
 */
import { expect, expectTold, offlineNote, signIn, test } from '../fixtures.ts';

test('another contact is chosen for a project, unless the server refuses, and also without network', async ({
  page,
  context,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/lead/20001');
  const card = page.locator('client-info');
  const chosen = card.getByRole('combobox');
  // Picks the row by "555", which the expected numbers share, so the same locator follows the
  // contact from one number to the next.
  const phone = card.locator('button.row').filter({ hasText: '555' });
  const unfold = () => card.getByRole('button', { name: 'Details' }).click();
  const choose = async (name: string) => {
    await chosen.click();
    await page.getByRole('option', { name }).click();
  };
  await unfold();
  await expect(chosen).toContainText('Priya Raman');

  const refusal = { status: false, message: 'The office has this lead open' };
  await page.route('**/leads/update_lead', (route) => route.fulfill({ json: refusal }), {
    times: 1,
  });
  await choose('Mei Tanaka');
  await expect(page.getByText(refusal.message)).toBeVisible();
  await expect(chosen).toContainText('Priya Raman');

  const saved = page.waitForResponse('**/leads/update_lead');
  await choose('Mei Tanaka');
  // The number is checked before the answer is awaited, and the reload comes only after it, as it
  // could otherwise cut the save short.
  await expect(phone).toHaveText('(249) 555-0111');
  await saved;
  await page.reload();
  await unfold();
  await expect(chosen).toContainText('Mei Tanaka');
  await expect(phone).toHaveText('(249) 555-0111'); // what formats it is loaded

  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  await choose('Luc Fortier');
  await expect(phone).toHaveText('(249) 555-0112');
  // the other tabs call the same contact
  await page.locator('#prTabEstimate').click();
  await unfold();
  await expect(chosen).toContainText('Luc Fortier');
});

test('an estimate goes to the new contact, even if its page was left before the contact was saved', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/estimate/create?type=estimate&client_id=10001&lead_id=20058');
  await page.getByRole('button', { name: 'Details' }).click();
  await page.locator('client-info').getByRole('combobox').click();
  // Holds the save until the service page is open, so the estimate's own page is gone when the
  // answer arrives.
  const gate = Promise.withResolvers<void>();
  await page.route('**/leads/update_lead', (route) => gate.promise.then(() => route.continue()));
  await page.getByRole('option', { name: 'Mei Tanaka' }).click();
  await page.getByRole('button', { name: 'Crown cleaning', exact: true }).click();
  await expect(page).toHaveURL(/\/service\//);
  // The wait has to begin before the gate opens. It ends when a draft request carries the new
  // address, which shows that the change reaches the draft without the page.
  const told = page.waitForRequest(
    (it) => it.url().endsWith('/setEstimateDraftField') && !!it.postData()?.includes('mei.tanaka'),
  );
  gate.resolve();
  await told;
  await page.goBack();
  await page.getByLabel('Send email').check();
  await expect(page.locator('estimate-sending')).toContainText('mei.tanaka@example.com');
  await page.getByRole('button', { name: 'Details' }).click();
  const chosen = page.getByRole('combobox').first();
  await expect(chosen).toContainText('Mei Tanaka');

  // a refused change leaves the recipients as they are
  await page.locator('#emailsEmailField').fill('board@example.com');
  await page.keyboard.press('Enter');
  // If the app calls the server from another origin, the browser withholds an answer without this
  // header, and the app would see a failed request instead of the refusal.
  const headers = { 'access-control-allow-origin': '*' };
  const refusal = { status: false, message: 'Luc has left' };
  await page.route('**/leads/update_lead', (route) => route.fulfill({ json: refusal, headers }));
  await chosen.click();
  await page.getByRole('option', { name: 'Luc Fortier' }).click();
  await expectTold(page, 'Luc has left');
  await expect(chosen).toContainText('Mei Tanaka');
  // The address typed by hand is still there, so going back to the old contact didn't reset the
  // list.
  await expect(page.locator('estimate-sending')).toContainText('board@example.com');
});
