import type { Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';
import { record } from './benchmark.ts';

/** Counts the triangles of the pins' layer, the only one that is drawn without an index. */
function countPins(): void {
  const draw = WebGL2RenderingContext.prototype.drawArrays;
  const counted = Object.assign(globalThis, { pins: 0 });
  WebGL2RenderingContext.prototype.drawArrays = function (mode, first, count) {
    if (mode === this.TRIANGLES) counted.pins = count / 6;
    draw.call(this, mode, first, count);
  };
}

/** From the tap on "Apply" to the frame in which the pins on the screen change for the last time. */
function timeToApply(page: Page): Promise<number> {
  return page.getByRole('button', { name: 'Apply' }).evaluate(async (button: HTMLElement) => {
    const drawn = globalThis as unknown as { pins: number };
    const start = performance.now();
    let [pins, changedAt] = [drawn.pins, 0];
    button.click();
    while (!changedAt || performance.now() - changedAt < 1000) {
      await new Promise(requestAnimationFrame);
      if (drawn.pins !== pins) [pins, changedAt] = [drawn.pins, performance.now()];
    }
    return changedAt - start;
  });
}

test('filters over 5,000 leads', async ({ page, company }) => {
  await company.addLeads(5000);
  await page.addInitScript(countPins);
  await signIn(page, 'olivia.hart');
  await page.locator('#usLeadMap').click();
  await expect(page.locator('.map-note')).toContainText('Leads: 5018', { timeout: 120_000 });
  await expect.poll(() => page.evaluate('pins')).toBeGreaterThan(4000);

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
