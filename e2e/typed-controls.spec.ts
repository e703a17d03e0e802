/*
 * Checks date and money fields in a real browser: what a field shows, and what value it hands on.
 * Each test signs in and opens its bench through openBench, works the field by keyboard, clipboard
 * or touch, and compares the last line of the page's report list. That list is a locator, which is
 * looked up anew at each check, so it also finds lines added later.
 */
import type { Locator, Page } from '@playwright/test';
import { expect, signIn, test } from './fixtures.ts';

test.use({ permissions: ['clipboard-read', 'clipboard-write'] });

async function openBench(page: Page, name: string): Promise<Locator> {
  await signIn(page, 'olivia.hart');
  await page.goto(`/bench/${name}`);
  return page.locator('#reports li');
}

async function paste(field: Locator, text: string): Promise<void> {
  await field.focus();
  await field.evaluate((_, text) => navigator.clipboard.writeText(text), text);
  await field.press('ControlOrMeta+a');
  await field.press('ControlOrMeta+v');
}

test('a day is chosen with the keyboard alone', async ({ page }) => {
  const reports = await openBench(page, 'dates');
  await page.getByRole('button', { name: 'Due: 03/14/2025' }).press('Enter');
  const calendar = page.getByRole('dialog', { name: 'Due' });
  await expect(calendar.getByRole('gridcell', { name: 'Friday, March 14, 2025' })).toBeFocused();
  // PageDown goes from March 14 to April 14, ArrowUp a week back to April 7, and ArrowLeft a day
  // back to April 6.
  for (const key of ['PageDown', 'ArrowUp', 'ArrowLeft']) await page.keyboard.press(key);
  await expect(calendar.getByRole('gridcell', { name: 'Sunday, April 6, 2025' })).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(reports.last()).toHaveText('due "2025-04-06"');
  await expect(page.getByRole('button', { name: 'Due: 04/06/2025' })).toBeFocused();
});

test('an amount comes out right however it is typed or pasted', async ({ page }) => {
  const reports = await openBench(page, 'money');
  const price = page.getByLabel('Price');
  await expect(price).toHaveValue('$ 3,480.00');
  // Focus and blur without an edit must leave the report list empty.
  await price.focus();
  await price.blur();
  await expect(reports).toHaveCount(0);

  // Decimals beyond the second are cut, not rounded: 12345.678 becomes 12345.67. A lone comma is
  // the decimal mark, but commas before a point separate thousands.
  for (const [how, text, shown, amount] of [
    ['type', '-12a345.678', '$ 12,345.67', 12345.67],
    ['type', '12,5', '$ 12.50', 12.5],
    ['type', '1,234,567.5', '$ 1,234,567.50', 1234567.5],
    ['type', '١٢٣٤٫٥', '$ 1,234.50', 1234.5],
    ['type', ',05', '$ 0.05', 0.05],
    ['paste', '$1,234.50', '$ 1,234.50', 1234.5],
    ['paste', '2 234,50', '$ 2,234.50', 2234.5],
  ] as const) {
    if (how === 'paste') await paste(price, text);
    else await price.click().then(() => page.keyboard.type(text));
    await price.blur();
    // Soft checks let the remaining rows run after one fails.
    await expect.soft(price).toHaveValue(shown);
    await expect.soft(reports.last()).toHaveText(`price ${amount}`);
  }
  await price.tap();
  await page.keyboard.press('Backspace');
  await expect(reports.last()).toHaveText('price null');

  const abroad = page.getByLabel('Abroad');
  await abroad.pressSequentially('1234,567');
  await expect(abroad).toHaveValue('kr. 1\u00a0234.56 net');
  await expect(reports.last()).toHaveText('abroad 1234.56');
});
