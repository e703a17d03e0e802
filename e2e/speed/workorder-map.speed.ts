import { expect, signIn, test } from '../fixtures.ts';
import { otherScreensLoaded, record, slowDown } from './benchmark.ts';

/**
 * Notes when the map has drawn its first page of pins: their layer is the only one that is drawn without an index. One work
 * order in ten has no position.
 */
function watchPins(): void {
  const draw = WebGL2RenderingContext.prototype.drawArrays;
  const drawn = Object.assign(globalThis, { firstPinsAt: 0 });
  WebGL2RenderingContext.prototype.drawArrays = function (mode, first, count) {
    draw.call(this, mode, first, count);
    if (mode === this.TRIANGLES && count / 6 >= 90) drawn.firstPinsAt ||= performance.now();
  };
}

/** Time at which the request for a page of work orders began. */
function askedAt(page: number): number {
  const isIt = ({ name }: PerformanceEntry) => name.includes(`/workorders/list/${page}/`);
  const entries = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
  // with CORS the first entry may be that of a preflight
  return entries.filter(isIt).at(-1)?.fetchStart ?? NaN;
}

test('of 2,000 work orders the first 100 are on the map before more are asked for', async ({
  page,
  company,
}) => {
  await company.addWorkorders(2000);
  await page.addInitScript(watchPins);
  await signIn(page, 'olivia.hart');
  // at first the user sees their own work orders
  await page.goto('/estimator/workorder/map');
  await page.getByRole('button', { name: 'Filters' }).click();
  await page.getByRole('button', { name: 'Clear', exact: true }).click();
  await page.getByRole('button', { name: 'Apply' }).click();
  await expect(page.locator('#workorderMapTotal')).toHaveText(/1\d{3}/, { timeout: 90_000 });

  await page.goto('/estimator/workorder/list');
  await otherScreensLoaded(page);
  await slowDown(page);
  await page.locator('#workorderListMap').click();
  await expect(page.locator('#workorderMapTotal')).toHaveText(/1\d{3}/, { timeout: 90_000 });
  const pins = await page.evaluate<number>('firstPinsAt');
  record(
    'The first 100 pins show before the second page is asked for',
    pins - (await page.evaluate(askedAt, 2)),
    {
      atMost: 0,
      unit: 'ms',
    },
  );
});
