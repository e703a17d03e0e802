import type { Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';
import { record } from './benchmark.ts';

/** How many pins were drawn last, and since when it is this number. */
interface Drawn {
  pins: number;
  changedAt: number;
}

/** Watches the pins' layer, the only one that is drawn without an index. */
function watchPins(): void {
  const draw = WebGL2RenderingContext.prototype.drawArrays;
  const drawn = Object.assign(globalThis, { pins: 0, changedAt: 0 });
  WebGL2RenderingContext.prototype.drawArrays = function (mode, first, count) {
    draw.call(this, mode, first, count);
    if (mode !== this.TRIANGLES || drawn.pins === count / 6) return;
    Object.assign(drawn, { pins: count / 6, changedAt: performance.now() });
  };
}

/**
 * From the tap on "Apply" until the graphics chip has its orders for the last change. What it takes to carry them out is
 * left out: without a chip the processor does that, many times slower.
 */
function timeToApply(page: Page): Promise<number> {
  return page.getByRole('button', { name: 'Apply' }).evaluate(async (button: HTMLElement) => {
    const drawn = globalThis as unknown as Drawn;
    const start = performance.now();
    button.click();
    while (drawn.changedAt < start || performance.now() - drawn.changedAt < 1000) {
      await new Promise(requestAnimationFrame);
    }
    return drawn.changedAt - start;
  });
}

test('filters over 5,000 leads', async ({ page, company }) => {
  await company.addLeads(5000);
  await page.addInitScript(watchPins);
  await signIn(page, 'olivia.hart');
  await page.locator('#usLeadMap').click();
  await expect(page.locator('.map-note')).toContainText('Leads: 5018', { timeout: 120_000 });
  await expect.poll(() => page.evaluate('pins'), { timeout: 60_000 }).toBeGreaterThan(4000);
  // the screens and dialogs that the app fetches after its start
  await page.waitForLoadState('networkidle');

  const goal = { atMost: 200, unit: 'ms' };
  const filters = page.getByRole('dialog', { name: 'Filters' });
  await page.getByRole('button', { name: 'Filters' }).click();
  await filters.getByRole('combobox', { name: 'Priority' }).click();
  await page.getByRole('option', { name: 'Emergency' }).click();
  record('A filter that leaves 700 of 5,000 leads on the map', await timeToApply(page), goal);
  await page.getByRole('button', { name: 'Filters' }).click();
  await filters.getByRole('button', { name: 'Clear', exact: true }).click();
  record('Without filters all 5,000 are back', await timeToApply(page), goal);
});
