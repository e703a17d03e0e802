/*
 * Tries the forms of the bench page: a draft that outlives a reload, Enter inside a dialog's form,
 * and a text area that is full. Each test signs in and opens the page itself, so none depends on
 * another's draft.
 */
import { expect, signIn, test } from '../fixtures.ts';

test('a form keeps what was typed, and Enter submits only what the button would', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/bench/forms');
  await page.getByLabel('Start').fill('10:30');
  await page.getByRole('radio', { name: 'Emergency' }).check();
  // The reload has to wait until the draft is in storage, or the last choice could be lost with
  // the page.
  await expect.poll(() => page.evaluate(() => JSON.stringify(localStorage))).toContain('Emergency');
  await page.reload();
  await expect(page.getByLabel('Start')).toHaveValue('10:30');
  await expect(page.getByRole('radio', { name: 'Emergency' })).toBeChecked();

  await page.getByRole('button', { name: 'In a dialog' }).click();
  const dialog = page.getByRole('dialog', { name: 'Referred by' });
  await dialog.getByRole('combobox', { name: 'Source' }).click();
  await page.getByText('Other', { exact: true }).click();
  await dialog.getByRole('textbox', { name: 'Contact name' }).fill('Marianne');
  await page.keyboard.press('Enter');
  // With the comment still empty, Enter leads to it and reports nothing. Once it is filled, Enter
  // in Trees submits, and the single report shows the untouched number as null.
  await expect(dialog.getByLabel('Reference comment')).toBeFocused();
  await page.keyboard.type('A neighbour');
  await dialog.getByLabel('Trees').press('Enter');
  await expect(page.locator('#reports li')).toHaveText([
    'dialog {"name":"Marianne","source":"Other","trees":null,"comment":"A neighbour","isPrimary":false}',
  ]);
});

test('a full text area refuses a letter in its middle, and keeps its text and its caret', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/bench/forms');
  const note = page.getByLabel('Note').first();
  // 3 + 249 + 3 = 255 characters, a length at which one more letter is refused.
  const full = 'oak' + '.'.repeat(249) + 'ash';
  await note.fill(full);
  await note.evaluate((box: HTMLTextAreaElement) => box.setSelectionRange(3, 3));
  await page.keyboard.type('s');
  await expect(note).toHaveValue(full);
  // Proves the caret stayed at 3: Backspace takes the "k" and "r" makes "oar". A caret thrown to
  // the end would have cost the "h" of "ash".
  await page.keyboard.press('Backspace');
  await page.keyboard.type('r');
  await expect(note).toHaveValue(full.replace('oak', 'oar'));
});
