/*
 * Checks the ways to reach support: the contact sheet gives way to the browser's back button
 * before the screen does, and the support number remains a working link without network.
 */
import { expect, signIn, test } from '../fixtures.ts';

test('the browser’s back button closes the sheet, and only the next time leaves the screen', async ({
  page,
  context,
}) => {
  await page.goto('/');
  const opener = page.getByRole('button', { name: 'Contact support' });
  await opener.waitFor();
  // Adds a step within the same page, so there is somewhere to go back to. The first step back
  // must close the sheet and keep `?here`, and the second must remove it.
  await page.evaluate(() => history.pushState(null, '', '?here'));
  // `page.goBack` would wait for the step to be taken
  const browser = await context.newCDPSession(page);
  // Goes to the entry just before the current one, for example from index 2 to index 1. It needs
  // an earlier entry to exist, and Chromium, as it speaks the browser's debugging protocol.
  const back = async () => {
    const { entries, currentIndex } = await browser.send('Page.getNavigationHistory');
    await browser.send('Page.navigateToHistoryEntry', { entryId: entries[currentIndex - 1].id });
  };

  await opener.click();
  const sheet = page.getByRole('dialog', { name: 'Contact support' });
  await expect(sheet).toBeFocused();
  await back();
  await expect(sheet).toBeHidden();
  await expect(opener).toBeFocused();
  await expect(page).toHaveURL(/\?here$/);
  await back();
  await expect(page).not.toHaveURL(/\?here$/);
});

test('the company’s support number can be dialled without network', async ({ page, context }) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/profile');
  await expect(page.getByRole('button', { name: '(705) 555-0111' })).toBeVisible();
  // The network is cut only after the profile has loaded, so the number in the menu must come from
  // what the page already has.
  await context.setOffline(true);
  await page.locator('#usMenu').click();
  await page.locator('#usShowSupMenu').click();
  await expect(page.getByRole('link', { name: '(705) 555-0100' })).toHaveAttribute(
    'href',
    'tel:+17055550100',
  );
});
