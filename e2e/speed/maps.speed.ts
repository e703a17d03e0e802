import type { Page } from '@playwright/test';
import { expect, test } from '../fixtures.ts';
import { openMapPage, pointOf, press } from '../maps/map-page.ts';
import { record } from './benchmark.ts';

/** From the click that hands the list over until the page reports that all of it is on the screen. */
function timeToDrawCrowd(page: Page): Promise<number> {
  return page.getByRole('button', { name: 'Crowd' }).evaluate((button: HTMLElement) => {
    const reports = document.querySelector('#reports')!;
    const start = performance.now();
    button.click();
    return new Promise<number>((resolve) =>
      new MutationObserver(() => {
        if (reports.textContent.includes('drawn 5000')) resolve(performance.now() - start);
      }).observe(reports, { childList: true, subtree: true, characterData: true }),
    );
  });
}

/** Drags the map in circles for ten seconds, a step in each frame. Gives each frame's length and its time in script. */
function panInCircles(page: Page, middle: { x: number; y: number }) {
  return page.locator('main canvas').evaluate(async (canvas, { x, y }) => {
    const send = (type: string, angle: number) => {
      const at = { clientX: x + 120 * Math.sin(angle), clientY: y + 120 * (Math.cos(angle) - 1) };
      canvas.dispatchEvent(new MouseEvent(type, { ...at, bubbles: true, buttons: 1 }));
    };
    const nextFrame = window.requestAnimationFrame.bind(window);
    let script = 0;
    window.requestAnimationFrame = (draw) =>
      nextFrame((time) => {
        const start = performance.now();
        draw(time);
        script += performance.now() - start;
      });

    const frames: { length: number; script: number }[] = [];
    const start = await new Promise<number>(nextFrame);
    send('mousedown', 0);
    for (let last = start; last - start < 10_000;) {
      send('mousemove', (last - start) / 500);
      const now = await new Promise<number>(nextFrame);
      frames.push({ length: now - last, script });
      [last, script] = [now, 0];
    }
    send('mouseup', 0);
    return frames;
  }, middle);
}

const percentile95 = (values: number[]) =>
  values.sort((a, b) => a - b)[Math.ceil(values.length * 0.95) - 1];

async function measureCrowd(page: Page, screen: string): Promise<void> {
  const map = await openMapPage(page);
  // At this zoom no pins are clustered.
  await press(page, 'Town');
  await press(page, 'Every pin');
  await expect(page.locator('#reports li', { hasText: 'drawn' })).toHaveCount(2);
  record(`5,000 pins in 500 looks are drawn, ${screen}`, await timeToDrawCrowd(page), {
    atMost: 1000,
    unit: 'ms',
  });

  const frames = await panInCircles(page, await pointOf(map, [0, 120]));
  await expect(page.locator('#reports li', { hasText: 'camera' })).toHaveCount(2);
  const goal = { atMost: 20, unit: 'ms' };
  record(
    `Panning among them, 95 of 100 frames, ${screen}`,
    percentile95(frames.map((f) => f.length)),
    goal,
  );
  // Without a graphics chip the frames are as slow as the processor draws; this figure leaves the drawing out.
  record(`The script in those frames, ${screen}`, percentile95(frames.map((f) => f.script)), goal);
}

test('5,000 pins in 500 looks on a dense screen', ({ page }) => measureCrowd(page, 'dense screen'));

// Without a graphics chip a frame's time grows with its pixels, and this screen has a quarter of them.
test.describe(() => {
  test.use({ deviceScaleFactor: 1 });
  test('5,000 pins in 500 looks on a plain screen', ({ page }) => measureCrowd(page, 'density 1'));
});
