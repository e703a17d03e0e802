/*
 * Checks the fields that reshape what is typed: amounts, phone numbers and lists of recipients.
 * Most tests run a table of inputs through one field and compare the text shown, then read a
 * request or the outbox to see the plain value behind it. Soft checks let the rest of a table run
 * after one row fails. `paste` goes through the real clipboard, which is why the permissions are
 * granted for all tests here.
 */
import type { Locator } from '@playwright/test';
import { changeConfiguration } from '../configuration.ts';
import { expect, signIn, test } from '../fixtures.ts';

test.use({ permissions: ['clipboard-read', 'clipboard-write'] });
test.beforeEach(({ page }) => signIn(page, 'olivia.hart'));

/**
 * Replaces the field's whole content, since everything is selected before the paste. The field is
 * focused first because the browser lets only a focused document write to the clipboard.
 */
async function paste(field: Locator, text: string): Promise<void> {
  await field.focus();
  await field.evaluate((_, text) => navigator.clipboard.writeText(text), text);
  await field.press('ControlOrMeta+a');
  await field.press('ControlOrMeta+v');
}

test('an amount comes out right however it is typed or pasted, also in another currency', async ({
  page,
  companyPort,
}) => {
  await page.goto('/estimator/estimate/list');
  await page.locator('#estListFilter').click();
  const price = page.getByRole('textbox', { name: 'Price from' });
  const highest = page.getByRole('textbox', { name: 'Price to' });
  // Signs and letters fall away, and a third decimal is cut, not rounded: 345.678 ends in 345.67.
  // Where point and comma both occur, the last one is the decimal mark, so "1.234,56" and
  // "1,234.56" mean the same. A lone comma before one digit is a decimal mark too.
  for (const [how, text, shown] of [
    ['type', '-12a345.678', '$ 12,345.67'],
    ['type', '12,5', '$ 12.50'],
    ['type', '1,234,567.5', '$ 1,234,567.50'],
    ['type', '١٢٣٤٫٥', '$ 1,234.50'],
    ['type', '1.234,56', '$ 1,234.56'],
    ['type', '1.234.567,89', '$ 1,234,567.89'],
    ['type', ',05', '$ 0.05'],
    ['paste', '$1,234.50', '$ 1,234.50'],
    ['paste', '2 234,50', '$ 2,234.50'],
  ] as const) {
    // The field is not cleared between rows: the click has to select the old amount so that typing
    // replaces it.
    if (how === 'paste') await paste(price, text);
    else await price.click().then(() => page.keyboard.type(text));
    await price.blur();
    await expect.soft(price).toHaveValue(shown);
  }
  await highest.fill('9000');
  await highest.blur();
  // The tap selects the whole amount, so a single Backspace empties the field.
  await highest.tap();
  await page.keyboard.press('Backspace');
  const asked = page.waitForRequest('**/estimates/get_with_filters/1');
  await page.getByRole('button', { name: 'Apply' }).click();
  // `toEqual` shows that the emptied upper price is left out altogether, and that the lower one is
  // sent as a number without its symbol.
  expect((await asked).postDataJSON().filters).toEqual({
    estimator_id: [1],
    total_from: 2234.5,
  });

  const abroad = { currency_symbol: 'kr.', currency_digit_separator: '.' };
  // Fetches the company's real configuration and overrides two of its values. Only the path is
  // passed on, without the query.
  await page.route(/\/configurations\b/, async (route) => {
    const { pathname } = new URL(route.request().url());
    const response = await route.fetch({ url: `http://127.0.0.1:${companyPort}${pathname}` });
    await route.fulfill({ response, json: { ...(await response.json()), ...abroad } });
  });
  // The route affects only later requests, so the page has to read its configuration again.
  await page.reload();
  await page.locator('#estListFilter').click();
  // The configured separator is a point, yet "12.5" is still twelve and a half, as one digit
  // cannot be a group of thousands. In "12.345,67" the point does group.
  for (const [text, shown] of [
    ['12.345,67', 'kr. 12\u00a0345.67'],
    ['1234,567', 'kr. 1\u00a0234.56'],
    ['12.5', 'kr. 12.50'],
  ]) {
    await price.click();
    await page.keyboard.type(text);
    await price.blur();
    await expect.soft(price).toHaveValue(shown);
  }
});

test('a phone number comes out right however it is typed or pasted', async ({ page }) => {
  await page.goto('/estimator/client/profile/10003?tab=1');
  await page.getByRole('button', { name: 'Edit contact' }).click();
  const phone = page.getByRole('textbox', { name: 'Phone' });
  await expect(phone).toHaveValue('(705) 555-0132');
  // The home country's +1 is dropped, "ext 7" becomes "#7", the "(0)" within the British number
  // vanishes, and Arabic digits are turned into Latin ones.
  for (const [text, shown] of [
    ['+1 (416) 555-0142', '(416) 555-0142'],
    ['416.555.0142 ext 7', '(416) 555-0142 #7'],
    ['Tel: +44 (0)20 7946 0958', '+442079460958'],
    ['٧٠٥٥٥٥٠١٧٧', '(705) 555-0177'],
  ]) {
    await paste(phone, text);
    await expect.soft(phone).toHaveValue(shown);
    await expect.soft(phone).toHaveAttribute('aria-invalid', 'false');
  }

  // Equal ends only place the caret; different ones select the text that the digits replace.
  const typeAt = async (from: number, to: number, digits: string) => {
    await phone.evaluate((box: HTMLInputElement, at) => box.setSelectionRange(...at), [
      from,
      to,
    ] as const);
    await page.keyboard.type(digits);
  };
  await phone.selectText();
  await page.keyboard.type('1-416-555 0142 poste 12');
  await expect(phone).toHaveValue('(416) 555-0142 #12');
  // a correction in the middle, beginning with the digit that follows it
  await typeAt(1, 4, '519');
  // Positions 1 to 4 hold "416". The 5 of "519" equals the digit after the selection and must
  // still be entered, not taken as already there.
  await expect(phone).toHaveValue('(519) 555-0142 #12');
  // a digit before its like counts where there is room, and only there
  await phone.clear();
  await page.keyboard.type('41x6555123', { delay: 20 });
  // The x was dropped, leaving nine digits as "(416) 555-123". Position 10 lies before the 1, so
  // another 1 makes "1123".
  await typeAt(10, 10, '1');
  await expect(phone).toHaveValue('(416) 555-1123');
  // Now all ten digits are there, so a 5 before the first 5 has no place and is ignored.
  await typeAt(6, 6, '5');
  await expect(phone).toHaveValue('(416) 555-1123');

  for (const exit of ['+', '011 ']) {
    await phone.clear();
    await page.keyboard.type(`${exit}44 20 7946 0958`, { delay: 20 });
    await expect(phone).toHaveValue('+442079460958');
  }
  // the next one may be a number at home again
  await phone.clear();
  await page.keyboard.type('7055550177');
  await expect(phone).toHaveValue('(705) 555-0177');

  await phone.clear();
  await page.keyboard.type('+1 416 555 0142');
  await expect(phone).toHaveValue('+14165550142');
  const abroad = page.getByRole('button', { name: 'Out of country number' });
  await abroad.tap();
  // The button turns the same number from its foreign form into the home form and back, without
  // losing a digit.
  await expect(phone).toHaveValue('(416) 555-0142');
  await abroad.tap();
  await expect(phone).toHaveValue('+14165550142');
  // "+14165550142" has 11 digits, so the plus has to go along with the last of them.
  for (let left = 11; left; left--) await page.keyboard.press('Backspace');
  await expect(phone).toHaveValue('');
  await page.keyboard.type('0044 20 7946 0958');
  await expect(phone).toHaveValue('+442079460958');
  const saved = page.waitForRequest('**/contacts/update/*');
  await page.getByRole('button', { name: 'Update' }).click();
  // The number is saved as bare digits, without the plus shown in the field.
  expect((await saved).postDataJSON()).toMatchObject({ cc_phone: '442079460958' });
});

// Each row becomes a test of its own. In the masks a 9 takes a digit while the leading 0 stands
// for itself.
for (const [country_code, phone_country_code, mask, number, shown] of [
  ['GB', '+44', '099 9999 9999', '20 7946 0958', '020 7946 0958'],
  ['AU', '+61', '(09) 9999 9999', '2 9123 4567', '(02) 9123 4567'],
] as const) {
  test(`a phone number can be typed where all begin with a 0, as ${shown}`, async ({
    page,
    context,
    company,
  }) => {
    const phone_mask = JSON.stringify([mask]);
    const changes = { country_code, phone_country_code, phone_format: '2' as const, phone_mask };
    // Changed before the page is opened, so that the form starts with the other country's mask.
    await changeConfiguration(context, company, changes);
    await page.goto('/estimator/client/create');
    const phone = page.getByRole('textbox', { name: 'Phone' });
    // With or without the leading 0 the result is the same: "20 7946 0958" gains it and "020 7946
    // 0958" does not get a second.
    for (const text of [`0${number}`, number]) {
      await phone.clear();
      await phone.pressSequentially(text);
      await expect.soft(phone).toHaveValue(shown);
      await expect.soft(phone).toHaveAttribute('aria-invalid', 'false');
    }
  });
}

test('recipients are typed, pasted, picked and removed', async ({ page, company }) => {
  await page.goto('/estimator/client/list');
  await page.getByRole('searchbox').fill('Chapel Street Public School');
  const client = page.locator('.client-row').filter({ hasText: 'Chapel Street Public School' });
  await client.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('button', { name: /^Send email/i }).click();
  const email = page.getByRole('textbox', { name: 'Email to' });
  const chosen = (name: string) => page.getByRole('group', { name }).getByRole('listitem');
  await page.getByRole('button', { name: /^Delete .*@/ }).tap();
  await expect(chosen('Email to')).toHaveCount(0);
  // A line break and a comma both separate entries, and a name around an address is stripped. The
  // invalid one alone stays in the field, where it can be completed.
  await paste(email, 'Ann Lee <ann@example.com>\nbob@example, cy@example.com');
  await expect(chosen('Email to')).toHaveText(['ann@example.com', 'cy@example.com']);
  await expect(page.getByText('Please enter a valid email address.')).toBeVisible();
  await expect(email).toHaveValue('bob@example');
  // as a phone's keyboard does: no keys
  await page.keyboard.insertText('.com ');
  // The space ends the entry. Bob comes last because he was completed after the others, and the
  // mail keeps that order.
  await expect(chosen('Email to').last()).toHaveText('bob@example.com');
  // Capitals make no difference when an address is compared with those already chosen.
  await page.keyboard.type('ANN@example.com,');
  await expect(page.getByText('Email address already exists.')).toBeVisible();
  await email.clear();

  await page.getByLabel('Send SMS').check();
  const sms = page.getByRole('textbox', { name: 'SMS to' });
  await sms.tap();
  // The line break is pressed as Enter, which turns the number into a recipient and empties the
  // field.
  await page.keyboard.type('416 555 0142\n');
  await expect(chosen('SMS to').last()).toHaveText('(416) 555-0142');
  await expect(sms).toHaveValue('');
  await page.getByRole('button', { name: "Client's phones" }).tap();
  await expect(page.getByRole('button', { name: /\(Added\)/ })).toBeDisabled();
  await page.getByRole('button', { name: /\(Add\)/ }).tap();
  // The number that was there at first, the typed one and the one just added from the client's
  // phones.
  await expect(chosen('SMS to')).toHaveCount(3);
  // The same number as one already chosen, in another spelling: it is compared after being brought
  // into shape, and stays in the field.
  await paste(sms, '+1 416 555 0142');
  await sms.blur();
  await expect(page.getByText('Phone already exists')).toBeVisible();
  await expect(sms).toHaveValue('(416) 555-0142');
  await sms.clear();

  await page.getByLabel('Email from').fill('office@example.com');
  await page.getByLabel('Email subject').fill('Your trees');
  await page.getByLabel('SMS text').fill('See your mail');
  await page.frameLocator('#emailText').locator('body').fill('Hello');
  await page.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  // Turned round, the outbox has the mail first and then one message for each number, in the order
  // in which they were chosen.
  const [mail, ...messages] = (await company.outbox()).reverse();
  expect(mail.to).toBe('ann@example.com, cy@example.com, bob@example.com');
  expect(messages.map(({ to }) => to)).toEqual(['7055550137', '4165550142', '2495550115']);
});
