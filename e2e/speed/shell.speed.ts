import { expect, signIn, test } from '../fixtures.ts';
import { otherScreensLoaded, record, slowDown } from './benchmark.ts';

test('the start of a signed-in user', async ({ page, app }) => {
  // who comes back has the bundles in the browser's cache
  app.isCached = true;
  await signIn(page, 'olivia.hart');
  await expect(page.getByText('Quoted').first()).toBeVisible();
  await otherScreensLoaded(page);
  await page.addInitScript(() => {
    // The figures are the device's own: the server doesn't answer. A route of the test would turn the cache off.
    const { open } = XMLHttpRequest.prototype;
    XMLHttpRequest.prototype.open = function (this: XMLHttpRequest, ...request: unknown[]) {
      if (String(request[1]).includes('/leads/stat')) this.send = () => undefined;
      open.apply(this, request as never);
    };
    // The start's loader covers the page until the first screen has been rendered.
    const look = () => {
      const isShown =
        document.body &&
        !document.querySelector('#initialPageLoader') &&
        document.querySelector('main')?.textContent?.includes('$');
      if (isShown) console.log(`shown after ${performance.now()}`);
      else requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  });
  await slowDown(page);
  // a start has no running app to close
  await page.goto('/assets/img/loading.svg');
  const shown = page.waitForEvent('console', (message) => message.text().startsWith('shown'));
  await page.goto('/', { waitUntil: 'commit' });
  const time = Number((await shown).text().split(' ').at(-1));
  await expect(page).toHaveURL(/dashboard$/);
  app.isCached = false;
  record('Signed-in start until the dashboard shows its stored figures, CPU slowed 4 times', time, {
    atMost: 500,
    unit: 'ms',
  });
});
