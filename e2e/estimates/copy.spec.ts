/*
 * Copies estimates from the list through a dialog that takes the client, the kind of record and
 * the lead contact, and checks what happens when the answer is lost, a question comes first or the
 * user cancels. Failures and delays are made by intercepting `copyFast`, which has to be set up
 * before the dialog's Copy button sends the request. A copy that succeeds leads to the page of the
 * new record.
 */
import { expect, FAULT, holdNext, signIn, test } from '../fixtures.ts';

test('an estimate is copied for another client, once, although the first answers are lost @wide', async ({
  page,
  companyPort,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/estimate/list');
  const rows = page.locator('#estList .est');
  const total = page.locator('#estListTotal');
  // Read before copying, as Copy is pressed three times but the list may grow by one alone: 12
  // would become 13.
  const before = Number(await total.innerText());
  const source = rows.filter({ hasText: 'Amara Diallo' });
  await source.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('button', { name: 'Copy', exact: true }).click();

  const dialog = page.getByRole('dialog').filter({ hasText: 'Lead contact' });
  await expect(dialog.getByRole('radio', { name: 'Invoice' })).toBeDisabled();
  await dialog.getByText('Workorder', { exact: true }).click();
  await expect(dialog.getByRole('combobox', { name: 'Workorder status' })).toHaveText('Confirmed');
  await dialog.getByRole('combobox', { name: 'Client' }).click();
  await page.keyboard.type('Town of');
  await page.getByRole('option', { name: 'Town of Fernhollow' }).click();
  // The contact follows from the chosen client, so this waits until it has been filled in before
  // anything is copied.
  await expect(dialog.getByRole('combobox', { name: 'Lead contact' })).toHaveText('Priya Raman');

  let tries = 0;
  await page.route(
    '**/estimates/copyFast',
    async (route) => {
      const url = `http://127.0.0.1:${companyPort}/app/estimates/copyFast`;
      // The server answers the request before that answer is lost, so the copy may exist although
      // the app sees a failure. The first try (`tries` is 0) is aborted, the second (`tries` is 1)
      // gets the fault, and with `times: 2` a third goes past this route.
      await route.fetch({ url });
      await (tries++ ? route.fulfill(FAULT) : route.abort());
    },
    { times: 2 },
  );
  const copy = dialog.getByRole('button', { name: 'Copy', exact: true });
  await copy.click();
  await expect(page.getByText(/Something wrong/)).toBeVisible();
  await copy.click();
  await expect(page.getByText(/Something went wrong/)).toBeVisible();
  await copy.click();
  await expect(dialog).toHaveCount(0);
  await expect(page).toHaveURL(/client\/project\/workorder\/\d+$/);
  await expect(page.locator('#prTabWorkorder')).toHaveAttribute('aria-current', 'page');
  await page.goBack();
  await expect(total).toHaveText(String(before + 1));
  await expect(rows.first()).toContainText(/Town of Fernhollow.*Confirmed.*1,690.00/s);
});

test('who copies an estimate for a client with another tax, and with a discount, is asked first', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/estimate/list');
  const source = page.locator('#estList .est').filter({ hasText: 'Wei Zhang' });
  await source.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('button', { name: 'Copy', exact: true }).click();

  const dialog = page.getByRole('dialog').filter({ hasText: 'Lead contact' });
  await dialog.getByRole('combobox', { name: 'Client' }).click();
  await page.keyboard.type('Chapel Street');
  await page.getByRole('option', { name: 'Chapel Street Public School' }).click();
  await expect(dialog.getByRole('combobox', { name: 'Lead contact' })).toHaveText('Nadia Petrenko');
  const copy = dialog.getByRole('button', { name: 'Copy', exact: true });
  await copy.click();
  const question = page.getByRole('alertdialog').filter({ hasText: 'The copy keeps the tax and' });
  await expect(question).toContainText(
    /Chapel Street.*Tax: .*HST \(13%\).*Client tax: .*GST \(5%\).*Discount: .*5%/s,
  );
  // No leaves the dialog open with Copy enabled, and the next press asks the same question again.
  await question.getByRole('button', { name: 'No' }).click();
  await expect(copy).toBeEnabled();

  // Unlike in the test above, this request is dropped before it reaches the server. `times: 1`
  // lets the retry through.
  await page.route('**/estimates/copyFast', (route) => route.abort(), { times: 1 });
  await copy.click();
  await question.getByRole('button', { name: 'Yes' }).click();
  await expect(page.getByText(/Something wrong/)).toBeVisible();
  // a retry doesn't ask again
  await copy.click();
  await expect(page).toHaveURL(/client\/project\/estimate\/\d+$/);
});

test('who cancels a copy that has been sent is told that it was made, and gets to it', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/estimate/list');
  const source = page.locator('#estList .est').filter({ hasText: 'Amara Diallo' });
  await source.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('button', { name: 'Copy', exact: true }).click();
  const dialog = page.getByRole('dialog').filter({ hasText: 'Lead contact' });
  await dialog.getByText('Workorder', { exact: true }).click();
  // Set up before the press, or the request could already be gone. It isn't awaited yet, as there
  // is nothing to hold until Copy is pressed.
  const held = holdNext(page, '**/estimates/copyFast');
  await dialog.getByRole('button', { name: 'Copy', exact: true }).click();
  const copy = await held;
  await dialog.getByRole('button', { name: 'Cancel' }).click();
  await expect(dialog).toHaveCount(0);
  // The request goes on only after the dialog has closed, so the cancel comes before the server
  // has made the copy.
  await copy.continue();
  await page.getByRole('button', { name: /Amara Diallo.*-E.*\sIt was too late to cancel/ }).click();
  await expect(page).toHaveURL(/client\/project\/workorder\/\d+$/);
});
