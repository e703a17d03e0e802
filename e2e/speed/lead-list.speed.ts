import type { Page } from '@playwright/test';
import type { Lead } from '../../server/leads/records.ts';
import { expect, signIn, test } from '../fixtures.ts';
import { record, slowDown } from './benchmark.ts';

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

/**
 * Scrolls for five seconds, however long the frames take. Gives for each frame how many pixels of the list had no row: a
 * frame shows the new place with the rows that were drawn for the one before.
 */
function scroll(page: Page, pixelsPerSecond: number): Promise<number[]> {
  return page.locator('#leadList .scroll-box').evaluate(async (box, speed) => {
    const rows = box.querySelector('.list-rows')!;
    const edges = (element: Element) => element.getBoundingClientRect();
    const gaps: number[] = [];
    const start = await new Promise<number>(requestAnimationFrame);
    for (let now = start; now - start < 5000;) {
      now = await new Promise<number>(requestAnimationFrame);
      box.scrollTop = ((now - start) / 1000) * speed;
      const [view, first, last] = [box, rows.firstElementChild!, rows.lastElementChild!].map(edges);
      gaps.push(
        Math.max(first.top - Math.max(view.top, edges(rows).top), view.bottom - last.bottom, 0),
      );
    }
    return gaps;
  }, pixelsPerSecond);
}

test('scrolling through 5,000 leads', async ({ page, companyPort }) => {
  await signIn(page, 'olivia.hart');
  await lengthenPage(page, companyPort);
  await page.goto('/estimator/lead/list');
  await expect(page.locator('[aria-setsize="5000"]').first()).toBeAttached({ timeout: 60_000 });

  await slowDown(page);
  const gaps = await scroll(page, 4000);
  record(
    'Frames with a gap while 5,000 leads pass at 4,000 pixels a second',
    gaps.filter((gap) => gap > 0).length,
    { atMost: 0, unit: 'frames' },
  );
});
