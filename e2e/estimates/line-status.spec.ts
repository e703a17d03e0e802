/*
 * Takes one line's status dialog through a cancelled, a refused and an accepted choice, and reads
 * the line's text to see what came of it.
 */
import { expect, signIn, test } from '../fixtures.ts';

test('a line gets the status that was applied, unless the server refuses it', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/bench/line-status');
  const line = page.getByRole('button', { name: 'Crown cleaning' });
  const dialog = page.getByRole('dialog');
  const status = (name: string) => dialog.getByRole('radio', { name });
  const apply = dialog.getByRole('button', { name: 'Apply' });

  await line.click();
  await status('Completed').check();
  await dialog.getByRole('button', { name: 'Cancel' }).click();
  await line.click();
  await expect(status('New')).toBeChecked();

  const refusal = { status: false, message: 'The line is on an invoice' };
  // The route answers one request and then steps aside, so the second Apply goes past it with
  // Declined still chosen.
  await page.route('**/update_status', (route) => route.fulfill({ json: refusal }), { times: 1 });
  await status('Declined').check();
  await apply.click();
  await expect(page.getByText(refusal.message)).toBeVisible();
  await expect(line).toHaveText('Crown cleaning: 0');

  await apply.click();
  await expect(dialog).toHaveCount(0);
  await expect(line).toHaveText('Crown cleaning: 1');
  // The reload drops the page's memory, so the 1 must come from what was stored.
  await page.reload();
  await expect(line).toHaveText('Crown cleaning: 1');
});
