import type { Page } from '@playwright/test';
import type { Lead } from '../../server/leads/records.ts';
import { expect, signIn, test } from '../fixtures.ts';
import { otherScreensLoaded, record } from './benchmark.ts';

/** Makes the first page as long as the list gets for a user who scrolls to its end. */
async function lengthenPage(page: Page, companyPort: number): Promise<void> {
  await page.route('**/leads/list/1', async (route) => {
    const url = `http://127.0.0.1:${companyPort}/app/leads/list/1`;
    const reply = await (await route.fetch({ url })).json();
    const { leads } = reply.data as { leads: Lead[] };
    reply.data.leads = Array.from({ length: 5000 }, (_, place) => {
      const id = 90_000 - place;
      return { ...leads[place % leads.length], id, lead_id: id, lead_no: `${id}-L`, latitude: 44 };
    });
    await route.fulfill({ json: { ...reply, total: 5000, last_page: 1 } });
  });
}

/** How much slower a phone's processor is. */
const PHONE = 4;

/**
 * Scrolls for five seconds of a phone's time, and gives the number of frames in which a part of the list had no row. A
 * frame shows the new place with the rows that were drawn for the one before, and lasts as long as the page has used
 * the processor for it: what else runs on the machine doesn't count.
 */
async function scroll(page: Page, pixelsPerSecond: number): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const busy = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * PHONE;
  };
  const box = await page.locator('#leadList .scroll-box').elementHandle();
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
      return first.top > Math.max(view.top, all.top) || last.bottom < view.bottom;
    }, pixels);

  let gaps = 0;
  let before = await busy();
  for (let [seconds, frame] = [0, 1 / 60]; seconds < 5; seconds += frame) {
    if (await move(pixelsPerSecond * frame)) gaps++;
    const now = await busy();
    frame = Math.max(now - before, 1 / 60);
    before = now;
  }
  return gaps;
}

test('scrolling through 5,000 leads', async ({ page, companyPort }) => {
  await signIn(page, 'olivia.hart');
  await lengthenPage(page, companyPort);
  await page.goto('/estimator/lead/list');
  await expect(page.locator('[aria-setsize="5000"]').first()).toBeAttached({ timeout: 60_000 });
  await otherScreensLoaded(page);
  record(
    'Frames with a gap while 5,000 leads pass on a phone at 4,000 pixels a second',
    await scroll(page, 4000),
    { atMost: 0, unit: 'frames' },
  );
});
