/** What benchmarks share. A benchmark is a browser test that calls `record` and never asserts a time. */
import { type Page, test } from '@playwright/test';
import { type Figure, FIGURE } from './figures.ts';

/** Records the figure of this run. `npm run speed` prints the median of all runs beside the goal. */
export function record(name: string, value: number, goal: Figure['goal']): void {
  if (!Number.isFinite(value)) throw new Error(`"${name}" was not measured: ${value}`);
  const figure: Figure = { name, value, goal };
  test.info().annotations.push({ type: FIGURE, description: JSON.stringify(figure) });
}

/** Slows the page's processor down, to stand in for a phone. */
export async function slowDown(page: Page, rate = 4): Promise<void> {
  const session = await page.context().newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate });
}

/** The app loads its other screens in idle time after a start, which costs frames. Ends when nothing more comes. */
export async function otherScreensLoaded(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const count = () => performance.getEntriesByType('resource').length;
    for (let before = -1; before !== count();) {
      before = count();
      await new Promise((resolve) => setTimeout(resolve, 2000));
    }
  });
}
