/*
 * Times how long the map needs to draw a large project, first from the server's reply and then
 * from a change of the filters. A hook on WebGL, installed before the app loads, notes the moment
 * in a global of the page, and the test polls that global. Both ends of each span are read from
 * the page's own clock.
 */
import { expect, signIn, test } from '../fixtures.ts';
import { otherScreensLoaded, record } from './benchmark.ts';

const TREES = 1000;

/** Notes when the map has last drawn as many pins as there are trees: their layer alone is drawn without an index. */
function watchPins(): void {
  const draw = WebGL2RenderingContext.prototype.drawArrays;
  const drawn = Object.assign(globalThis, { pinsAt: 0 });
  WebGL2RenderingContext.prototype.drawArrays = function (mode, first, count) {
    draw.call(this, mode, first, count);
    // A pin is two triangles, so 1,000 pins are 6,000 vertices. The number is written out because
    // this function runs in the page, where the constant above doesn't exist. `||=` keeps the
    // first such draw until the value is set back to 0.
    if (mode === this.TRIANGLES && count / 6 >= 1000) drawn.pinsAt ||= performance.now();
  };
}

const repliedAt = () =>
  (performance.getEntriesByType('resource') as PerformanceResourceTiming[])
    .filter(({ name }) => name.includes('/Treeinventory/fetch/'))
    .at(-1)!.responseEnd;

test('a project of 1,000 trees', async ({ page, company }) => {
  await company.addTrees(10030, TREES);
  await page.addInitScript(watchPins);
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/tree_inventory/10030');
  await otherScreensLoaded(page);
  await page.getByRole('button', { name: 'Forest' }).click();
  const pins = () => page.evaluate<number>('pinsAt');
  await expect.poll(pins, { timeout: 60_000 }).toBeGreaterThan(0);
  record(
    '1,000 trees drawn, from their reply on',
    (await pins()) - (await page.evaluate(repliedAt)),
    {
      atMost: 1500,
      unit: 'ms',
    },
  );

  await page.locator('#treeFilters').click();
  await page.getByRole('combobox', { name: 'Priority' }).click();
  await page.getByRole('option', { name: 'High' }).click();
  // The reset and the click share one script, so no draw of the old pins can slip in between and
  // be taken for the new one.
  const changedAt = await page.evaluate(() => {
    Object.assign(globalThis, { pinsAt: 0 });
    const now = performance.now();
    document.querySelector<HTMLElement>('#applyBtn')!.click();
    return now;
  });
  await expect.poll(pins, { timeout: 60_000 }).toBeGreaterThan(0);
  record('1,000 trees drawn anew after a change of the filters', (await pins()) - changedAt, {
    atMost: 500,
    unit: 'ms',
  });
});
