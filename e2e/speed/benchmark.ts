/** Helpers that benchmarks share. A benchmark is a browser test that calls `record` and never asserts a time. */
import { type Page, test } from '@playwright/test';
import { type Figure, FIGURE } from './figures.ts';

/** Records the figure of this run. `npm run speed` prints the median of all runs beside the goal. */
export function record(name: string, value: number, goal: Figure['goal']): void {
  if (!Number.isFinite(value)) throw new Error(`"${name}" was not measured: ${value}`);
  const figure: Figure = { name, value, goal };
  test.info().annotations.push({ type: FIGURE, description: JSON.stringify(figure) });
}

/** How many times slower a phone's processor is than this machine's. */
const PHONE = 4;

/** Slows the page's processor down, to stand in for a phone. */
export async function slowDown(page: Page, rate = PHONE): Promise<void> {
  const session = await page.context().newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate });
}

/**
 * Waits until the app has loaded its other screens, which costs frames. It does so in idle time, from three seconds
 * after a start.
 */
export async function otherScreensLoaded(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const count = () => performance.getEntriesByType('resource').length;
    for (let before = -1; before !== count();) {
      before = count();
      await new Promise((resolve) => setTimeout(resolve, 4000));
    }
  });
}

/**
 * Returns a clock of the milliseconds that a phone's processor would have worked for the page so far. What else runs on
 * the machine doesn't count.
 */
export async function phoneClock(page: Page): Promise<() => Promise<number>> {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  return async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000 * PHONE;
  };
}

interface Frame {
  /** Milliseconds that the frame would take on a phone. */
  length: number;
  /** Whether a part of the list had no row. */
  hasGap: boolean;
  /** Number of rows that were drawn. The list has `rows`. */
  drawn: number;
  rows: number;
}

/**
 * Scrolls a list as on a phone until `goesOn` says no. A frame shows the new place with the rows that were drawn for the one
 * before, and lasts as long as the page has used the processor for it: what else runs on the machine doesn't count.
 */
export async function scrollOnPhone(
  page: Page,
  list: string,
  pixelsPerSecond: number,
  goesOn: (frame: Frame) => boolean,
): Promise<Frame[]> {
  const busy = await phoneClock(page);
  const box = await page.locator(`${list} .scroll-box`).elementHandle();
  const move = (pixels: number) =>
    box!.evaluate(async (box, pixels) => {
      await new Promise(requestAnimationFrame);
      box.scrollTop += pixels;
      const rows = box.querySelector('.list-rows')!;
      const [view, all, first, last] = [
        box,
        rows,
        rows.firstElementChild!,
        rows.lastElementChild!,
      ].map((element) => element.getBoundingClientRect());
      return {
        hasGap: first.top > Math.max(view.top, all.top) || last.bottom < view.bottom,
        drawn: rows.childElementCount,
        rows: Number(rows.firstElementChild!.getAttribute('aria-setsize')),
      };
    }, pixels);

  const frames: Frame[] = [];
  let [before, length] = [await busy(), 1000 / 60];
  do {
    const seen = await move((pixelsPerSecond * length) / 1000);
    const now = await busy();
    length = Math.max(now - before, 1000 / 60);
    before = now;
    frames.push({ ...seen, length });
  } while (goesOn(frames.at(-1)!));
  return frames;
}
