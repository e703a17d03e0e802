import { expect, signIn, test } from '../fixtures.ts';
import { otherScreensLoaded, record, slowDown } from './benchmark.ts';

test('the start of a signed-in user', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await expect(page.getByText('Quoted').first()).toBeVisible();
  await otherScreensLoaded(page);
  // The start's loader covers the page until the first screen has been rendered.
  await page.addInitScript(() => {
    const look = () => {
      const isShown = document.querySelector('main')?.textContent?.includes('$');
      if (isShown && !document.querySelector('#initialPageLoader')) performance.mark('figures');
      else requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  });
  // these figures are the device's own: the server doesn't answer
  await page.route('**/app/leads/stat*', () => undefined);
  await slowDown(page);
  await page.goto('/');
  const shownAt = await page.waitForFunction(
    () => performance.getEntriesByName('figures')[0]?.startTime,
  );
  await expect(page).toHaveURL(/dashboard$/);
  record(
    'Signed-in start until the dashboard shows its stored figures, CPU slowed 4 times',
    await shownAt.jsonValue(),
    { atMost: 500, unit: 'ms' },
  );
});
