import type { Locator, Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';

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
  await price.focus();
  await price.blur();
  await expect(reports).toHaveCount(0);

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

test('a phone number comes out right however it is typed or pasted', async ({ page }) => {
  const reports = await openBench(page, 'contacts');
  const mobile = page.getByRole('textbox', { name: 'Mobile' });
  await expect(mobile).toHaveValue('(705) 555-0100');
  await expect(reports).toHaveCount(0);

  for (const [text, shown] of [
    ['+1 (416) 555-0142', '(416) 555-0142'],
    ['416.555.0142 ext 7', '(416) 555-0142 #7'],
    ['Tel: +44 (0)20 7946 0958', '+442079460958'],
    ['٧٠٥٥٥٥٠١٧٧', '(705) 555-0177'],
  ]) {
    await paste(mobile, text);
    await expect.soft(mobile).toHaveValue(shown);
    await expect.soft(reports.last()).toHaveText(`mobile "${shown}"`);
    await expect.soft(mobile).toHaveAttribute('aria-invalid', 'false');
  }

  await page.locator('#phoneDefault').clear();
  await page.keyboard.type('1-519-555-0142 ext 7');
  await expect(reports.last()).toHaveText('phone "(519) 555-0142 #7"');

  await mobile.selectText();
  await page.keyboard.type('1-416-555 0142#12');
  await expect(reports.last()).toHaveText('mobile "(416) 555-0142 #12"');
  // a correction in the middle, beginning with the digit that follows it
  await mobile.evaluate((box: HTMLInputElement) => box.setSelectionRange(1, 4));
  await page.keyboard.type('519');
  await expect(reports.last()).toHaveText('mobile "(519) 555-0142 #12"');
  await mobile.clear();
  await expect(reports.last()).toHaveText('mobile ""');
  await page.keyboard.type('+1 416 555 0142');
  await expect(reports.last()).toHaveText('mobile "+14165550142"');
  const abroad = page.getByRole('button', { name: 'Out of country number' }).nth(1);
  await abroad.tap();
  await expect(reports.last()).toHaveText('mobile "(416) 555-0142"');
  await abroad.tap();
  await expect(reports.last()).toHaveText('mobile "+14165550142"');
  for (let left = 11; left; left--) await page.keyboard.press('Backspace');
  await expect(reports.last()).toHaveText('mobile ""');
});

test('recipients are typed, pasted, picked and removed', async ({ page }) => {
  const reports = await openBench(page, 'contacts');
  const email = page.getByRole('textbox', { name: 'Email to' });
  await page.getByRole('button', { name: 'Delete marianne@example.com' }).tap();
  await expect(reports.last()).toHaveText('emails []');
  await paste(email, 'Ann Lee <ann@example.com>\nbob@example, cy@example.com');
  await expect(reports.last()).toHaveText('emails ["ann@example.com","cy@example.com"]');
  await expect(page.getByText('Please enter a valid email address.')).toBeVisible();
  await expect(email).toHaveValue('bob@example');
  // as a phone's keyboard does: no keys
  await page.keyboard.insertText('.com ');
  await expect(reports.last()).toContainText('"bob@example.com"]');
  await page.keyboard.type('ANN@example.com,');
  await expect(page.getByText('Email address already exists.')).toBeVisible();
  await email.clear();

  const sms = page.getByRole('textbox', { name: 'SMS to' });
  await sms.tap();
  await page.keyboard.type('416 555 0142\n');
  await expect(reports.last()).toHaveText('phones ["7055550100","4165550142"]');
  await expect(sms).toHaveValue('');
  await page.getByRole('button', { name: "Client's phones" }).tap();
  await expect(page.getByRole('button', { name: '(705) 555-0100 (Added)' })).toBeDisabled();
  await page.getByRole('button', { name: '(705) 555-0177 (Add)' }).tap();
  await expect(reports.last()).toContainText('"7055550177"]');
  await paste(sms, '+1 416 555 0142');
  await sms.blur();
  await expect(page.getByText('Phone already exists')).toBeVisible();
  await expect(sms).toHaveValue('(416) 555-0142');
});
