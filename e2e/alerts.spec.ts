/*
 * Shows that the login page's alert and confirm still appear when the scripts that match
 * `chunk-*.js` fail to load.
 */
import { expect, test } from './fixtures.ts';

test('messages and questions come through when the network went right after the start', async ({
  page,
}) => {
  await page.route('**/chunk-*.js', (route) => route.abort());
  await page.goto('/');
  for (const [button, type] of [
    ['#loginForgotPassword', 'alert'],
    ['#loginClearAppCache', 'confirm'],
  ]) {
    // The click hangs until the dialog is dismissed, so the waiting starts alongside it.
    const [dialog] = await Promise.all([
      page.waitForEvent('dialog').then(async (dialog) => {
        await dialog.dismiss();
        return dialog;
      }),
      page.locator(button).click(),
    ]);
    expect([dialog.type(), dialog.message().length > 10]).toEqual([type, true]);
  }
});
