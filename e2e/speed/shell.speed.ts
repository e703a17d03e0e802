import { expect, signIn, test } from '../fixtures.ts';
import { record, slowDown } from './benchmark.ts';

test('the start of a signed-in user', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  // The start's loader covers the page until the first screen has been rendered.
  await page.addInitScript(() => {
    const look = () => {
      if (document.querySelector('#usLogout') && !document.querySelector('#initialPageLoader')) {
        performance.mark('firstScreen');
      } else requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  });
  await slowDown(page);
  await page.goto('/');
  const shownAt = await page.waitForFunction(
    () => performance.getEntriesByName('firstScreen')[0]?.startTime,
  );
  await expect(page.getByRole('main').getByText('Olivia Hart')).toBeVisible();
  record('Signed-in start until the first screen, CPU slowed 4 times', await shownAt.jsonValue(), {
    atMost: 500,
    unit: 'ms',
  });
});
