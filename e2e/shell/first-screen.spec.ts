/*
 * Guards how soon the first screen appears. One test adds up the scripts fetched before the
 * sign-in form shows, and the other holds back the main script to prove that the part for a user's
 * role doesn't wait for it.
 */
import { expect, expectSignedIn, signIn, test } from '../fixtures.ts';

declare global {
  interface Window {
    shownAt?: number;
  }
}

test('sign-in shows with little script', async ({ page }) => {
  await page.addInitScript(() => {
    // Looks once per frame until the company field is there and the loader is gone, then notes the
    // time. It is installed before the page's own scripts run, so no early moment is missed.
    const look = () => {
      const isThere = document.querySelector('#formTextInput_company');
      if (isThere && !document.querySelector('#initialPageLoader')) {
        window.shownAt = performance.now();
      } else requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  });
  await page.goto('/');
  await page.waitForFunction(() => window.shownAt);

  const fetched = await page.evaluate(() =>
    (performance.getEntriesByType('resource') as PerformanceResourceTiming[])
      .filter(({ startTime }) => startTime < window.shownAt!)
      .map(({ name, encodedBodySize }) => ({ url: name, bytes: encodedBodySize })),
  );
  const scripts = fetched.filter(({ url }) => url.endsWith('.js'));
  const sum = scripts.reduce((bytes, script) => bytes + script.bytes, 0);
  // A sum of zero would meet the limit below without anything having been measured.
  expect(sum).toBeGreaterThan(0);
  expect(sum, JSON.stringify(scripts, null, 2)).toBeLessThanOrEqual(150_000);
});

for (const [role, user] of [
  ['an estimator', 'olivia.hart'],
  ['a field worker', 'diego.ramos'],
]) {
  test(`the first screen of ${role} loads beside the main script`, async ({ page, context }) => {
    await signIn(page, user);
    const next = await context.newPage();
    const part = next.waitForRequest(/\/chunk-/);
    await next.route('**/main-*.js', async (route) => {
      // The main script is let through only once a chunk has been requested. If the chunk were
      // asked for by the main script itself, each would wait for the other and the test would time
      // out.
      await part;
      await route.continue();
    });
    await next.goto('/');
    await expectSignedIn(next);
  });
}
