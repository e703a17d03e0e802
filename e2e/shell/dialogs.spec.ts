/*
 * Opens the app's dialogs one by one, as an estimator and as a field worker, and collects
 * accessibility barriers and page errors for each. The ways to the dialogs are maps from an
 * address to dialog keys and the taps that open them, which `visit` walks through. The second test
 * also compares those keys with the registered dialogs, so a dialog that nobody has given a way to
 * makes it fail.
 */
import type { Page } from '@playwright/test';
import { addressOf, todaysJobs } from '../fieldwork/jobs.ts';
import { expect, settled, signIn } from '../fixtures.ts';
import { estimator, fieldworker, LEFT_OUT, registered, tapAll, type Ways } from './ways.ts';
import { barriers, errorsIn, open, test } from './whole.ts';

test.use({ actionTimeout: 20_000 });

const dialogs = (page: Page) => page.locator('lib-modal');

/** Opens one dialog after the other, and expects each to be without faults. */
async function visit(page: Page, ways: Ways, errors: () => string[]): Promise<void> {
  // Faults are gathered by dialog and compared at the end, so one run reports all of them instead
  // of stopping at the first.
  const found: Record<string, string[]> = {};
  const names: Record<string, string> = {};
  for (const [address, keys] of Object.entries(ways)) {
    await open(page, address);
    for (const [key, taps] of Object.entries(keys)) {
      await tapAll(page, taps);
      // The last dialog is the one that counts, as the taps may open one on top of another.
      await expect(dialogs(page).getByRole('dialog').last()).toBeVisible();
      await settled(page);
      const content = dialogs(page).last().locator('.modal-content > :first-child');
      names[key] = await content.evaluate(({ localName }) => localName);
      const faults = [...(await barriers(page)), ...errors()];
      if (faults.length) found[key] = faults;
      // Escape is pressed until no dialog is left, because one press may close only the topmost.
      // The next taps need the bare page, and the pause gives a closing dialog time to go.
      while (await dialogs(page).count()) {
        await page.keyboard.press('Escape');
        await page.waitForTimeout(100);
      }
    }
  }
  expect(found).toEqual({});
  // Each key must have shown a different component. If the taps for two keys opened the same one,
  // the set would hold one name fewer than there are keys, and a dialog would have gone unchecked.
  expect(new Set(Object.values(names)).size, JSON.stringify(names)).toBe(Object.keys(names).length);
}

test('an estimator finds every dialog whole, with nothing left to fetch for it', async ({
  page,
  leaveWithFiles,
}) => {
  test.slow();
  const errors = errorsIn(page);
  await signIn(page, 'olivia.hart');
  await leaveWithFiles(page);
  await visit(page, estimator, errors);
});

test('a field worker finds every dialog whole, with nothing left to fetch for it', async ({
  page,
  company,
  leaveWithFiles,
}) => {
  test.slow();
  const job = (await todaysJobs(company)).find((one) => one.require_start_form)!;
  const ways = fieldworker(addressOf(job));
  const known = [estimator, ways].flatMap((all) => Object.values(all).flatMap(Object.keys));
  // The two roles' keys and `LEFT_OUT` must together name each registered dialog exactly once.
  // Sorting makes the order irrelevant, but a key listed twice fails too.
  expect([...known, ...LEFT_OUT].sort()).toEqual(registered().sort());

  await signIn(page, 'diego.ramos');
  // refused with each try, of which some come later
  const refusal = { status: false, message: 'Nobody lives there' };
  await page.route('**/clients/nowhere', (route) => route.fulfill({ json: refusal }));
  // Puts a request into the queue that the route above refuses on each try, so "Not saved 1" stays
  // on the screen during the visit.
  const refused = [{ url: '/clients/nowhere', doc: {} }];
  await page.evaluate(
    (list) => localStorage.setItem('quorvin_post_requests', list),
    JSON.stringify(refused),
  );
  await page.goto('/profile');
  await expect(page.locator('#usWaiting')).toHaveText('Not saved 1');
  const errors = errorsIn(page);
  await leaveWithFiles(page);
  await visit(page, ways, errors);
});
