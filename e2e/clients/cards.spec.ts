/*
 * Drives the server's card form, which sits in an iframe inside the payment dialog. Both tests
 * begin with `open`, which stops once credit card is chosen as the method. The first goes through
 * a refused card and foreign window messages to a saved card; the second takes the form away, then
 * the whole network.
 */
import type { Page } from '@playwright/test';
import { expect, expectTold, offlineNote, signIn, test } from '../fixtures.ts';
import { goOffline } from '../media/strip.ts';

const frame = (page: Page) => page.frameLocator('#addCreditIframe');

/** Opens the payment by card for a client without cards. */
async function open(page: Page): Promise<void> {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/estimate/20001');
  await page.locator('#estimateAddPayment').click();
  await page.getByRole('dialog').getByRole('combobox').first().click();
  await page.getByRole('option', { name: 'Credit card' }).click();
}

test('a card is added on the page of the server, which refuses one that has expired', async ({
  page,
  company,
}) => {
  await open(page);
  await company.expireTokens();
  await page.getByRole('button', { name: 'Add credit card' }).click();
  const expired = frame(page).getByLabel('Mastercard credit that has expired');
  // the dialog grows with its page, and the first click may miss
  await expect(() => expired.check({ timeout: 1000 })).toPass();
  await frame(page).getByRole('button', { name: 'Save card' }).click();
  await expect(page.getByText('This card has expired')).toBeVisible();

  // any window may post such a message, this one too
  await page.evaluate(() => {
    // Counts down from 2, once for the window's own message and once for the iframe's, so the test
    // goes on only after the dialog's listener has had both.
    let left = 2;
    const heard = new Promise<void>((resolve) => {
      // the dialog's own listener is called before this one
      addEventListener('message', ({ data }) => {
        if (data.cancel && !--left) resolve();
      });
    });
    const other = document.body.appendChild(document.createElement('iframe'));
    other.srcdoc = `<script>parent.postMessage({ pay: true, cancel: true }, '*')</script>`;
    window.postMessage({ pay: true, cancel: true }, '*');
    return heard;
  });
  await frame(page).getByLabel('Mastercard debit').check();
  await frame(page).getByRole('button', { name: 'Save card' }).dblclick();
  await expect(page.locator('#addCreditIframe')).toHaveCount(0);
  // The locator is strict: if the double click saved the card twice and two rows showed this
  // number, the check would fail.
  await expect(page.getByText('XXXX XXXX XXXX 5556')).toBeVisible();
});

test('the user is told when the page for a card, or any answer of the server, cannot be had', async ({
  page,
  context,
  appUrl,
}) => {
  await open(page);
  // With `times: 1` only this first request fails.
  await page.route('**/get_card_form/**', (route) => route.abort(), { times: 1 });
  await page.getByRole('button', { name: 'Add credit card' }).click();
  await expectTold(page, 'Something wrong. Please check your internet');
  await page.keyboard.press('Escape');
  // One dialog must survive Escape: the payment that `open` began.
  await expect(page.getByRole('dialog')).toHaveCount(1);

  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await page.getByRole('button', { name: 'Add credit card' }).click();
  await expectTold(page, 'You are in offline mode');
  await expect(page.getByRole('dialog')).toHaveCount(1);
});
