/*
 * Measures how long a key in the calculator takes until the new price is drawn, in an estimate of
 * 40 lines on a device that holds 50 drafts. The data comes first: one line is added by hand, its
 * request is replayed for the others, and the draft stored on the device is then copied under
 * other leads' keys. The copying needs a stored draft, so it follows the reload that shows all the
 * lines. After that, 24 keys are timed one by one, and the sorted times give a middle and a
 * slowest figure.
 */
import type { Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';
import { otherScreensLoaded, phoneClock, record } from './benchmark.ts';

const LINES = 40;
const DRAFTS = 50;

/** Repeats the estimate's only line on the server, as often as a large estimate has lines. */
async function addLines(page: Page): Promise<void> {
  // The wait begins before the clicks, because a request that went out earlier would not be
  // caught.
  const sent = page.waitForRequest('**/setEstimateDraftService');
  await page.getByRole('button', { name: 'Tree removal', exact: true }).click();
  await page.getByRole('button', { name: 'Save' }).click();
  const request = await sent;
  const { authorization } = request.headers();
  const call = { url: request.url(), authorization, body: request.postDataJSON(), count: LINES };
  await page.evaluate(async ({ url, authorization, body, count }) => {
    const { estimates_service: line, ...ids } = body;
    // The line added by hand has index 0, so indexes 1 to 39 bring the total to 40. Each request
    // is awaited before the next, which keeps the lines arriving in the order of their positions.
    for (let serviceIndex = 1; serviceIndex < count; serviceIndex++) {
      const tempId = line.tempId + serviceIndex;
      const estimates_service = { ...line, tempId, serviceIndex, position: serviceIndex };
      const headers = { authorization, 'content-type': 'application/json' };
      await fetch(url, {
        method: 'POST',
        headers,
        body: JSON.stringify({ ...ids, estimates_service }),
      });
    }
  }, call);
  await page.reload();
  await expect(page.locator('estimate-line')).toHaveCount(LINES);
}

/** Puts copies of the draft beside it on the device, as those of other leads. */
async function addDrafts(page: Page): Promise<void> {
  const count = await page.evaluate(async (count) => {
    const settled = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error);
      });
    const database = await settled(indexedDB.open('quorvin_copies'));
    // Each call opens a transaction of its own, so no step depends on an earlier one still being
    // active.
    const table = () => database.transaction('copies', 'readwrite').objectStore('copies');
    const isDraft = (key: IDBValidKey) => String(key).includes('estimateDraft_20068');
    const key = (await settled(table().getAllKeys())).find(isDraft)!;
    const draft = await settled(table().get(key));
    for (let lead = 1; lead < count; lead++) {
      // With 50 drafts the new keys carry 90001 to 90049, and the original is the fiftieth. A put
      // under an existing key overwrites it, so repeating this adds nothing.
      await settled(table().put(draft, String(key).replace('20068', String(90000 + lead))));
    }
    const keys = await settled(table().getAllKeys());
    database.close();
    return keys.filter((key) => String(key).includes('estimateDraft_')).length;
  }, DRAFTS);
  expect(count).toBe(DRAFTS);
}

/** Milliseconds from a key to the frame that shows the new price. */
async function type(page: Page, key: string, clock: () => Promise<number>): Promise<number> {
  const drawn = await page.evaluateHandle(() => {
    const frame = new Promise<void>((resolve) => {
      const observer = new MutationObserver(() => {
        observer.disconnect();
        // the first message after a frame's callbacks comes when it has been drawn
        requestAnimationFrame(() => {
          const { port1, port2 } = new MessageChannel();
          port1.onmessage = () => resolve();
          port2.postMessage(0);
        });
      });
      const price = document.querySelector('#servSuggested')!;
      observer.observe(price, { subtree: true, characterData: true, childList: true });
    });
    // The promise is wrapped in an object because evaluateHandle would otherwise wait for it, and
    // it can't resolve before the key is pressed. If a key left the price unchanged, the wait for
    // this frame would not end.
    return { frame };
  });
  const before = await clock();
  await page.keyboard.press(key);
  await drawn.evaluate(({ frame }) => frame);
  return (await clock()) - before;
}

test('typing in the calculator', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/estimate/create?type=estimate&client_id=10036&lead_id=20068');
  await addLines(page);
  await addDrafts(page);
  await page.locator('estimate-line').first().getByRole('button', { name: 'Tree removal' }).click();
  await page.getByRole('switch', { name: 'Calc.' }).check();
  await otherScreensLoaded(page);

  await page.locator('#servHours').click();
  const clock = await phoneClock(page);
  const times: number[] = [];
  for (const key of '12345678'.repeat(3)) {
    // Selecting everything before each 1 makes a round replace the last one, so the value grows
    // from 1 to 12345678 three times instead of reaching 24 digits. This happens outside the timed
    // span.
    if (key === '1') await page.keyboard.press('Control+A');
    times.push(await type(page, key, clock));
    // in this time the draft is written, and then sent
    await page.waitForTimeout(key === '4' ? 1300 : 150);
  }
  times.sort((a, b) => a - b);
  const goal = { atMost: 50, unit: 'ms' };
  // Of 24 sorted times, index 12 is the thirteenth, the upper of the two middle ones.
  record('A key in the calculator, until its price is drawn on a phone', times[12], goal);
  record('… the slowest of 24', times[23], goal);
});
