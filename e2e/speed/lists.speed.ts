import type { Page } from '@playwright/test';
import type { Invoice } from '../../server/estimates/invoices/records.ts';
import type { Lead } from '../../server/leads/records.ts';
import { expect, signIn, test } from '../fixtures.ts';
import { otherScreensLoaded, record } from './benchmark.ts';

const ids = Array.from({ length: 5000 }, (_, place) => 90_000 - place);

/** Makes the first page as long as the list gets for a user who scrolls to its end. */
async function lengthenPage(
  page: Page,
  companyPort: number,
  path: string,
  lengthen: (data: never) => unknown,
): Promise<void> {
  await page.route(`**${path}`, async (route) => {
    const url = `http://127.0.0.1:${companyPort}/app${path}`;
    const reply = await (await route.fetch({ url })).json();
    const data = lengthen(reply.data as never);
    await route.fulfill({ json: { ...reply, data, total: ids.length, last_page: 1 } });
  });
}

const manyLeads = ({ leads }: { leads: Lead[] }) => ({
  leads: ids.map((id, place) => ({
    ...leads[place % leads.length],
    ...{ id, lead_id: id, lead_no: `${id}-L`, latitude: 44 },
  })),
});

/** Playwright can't pass on as many whole invoices, so what the rows don't show is left out. */
const manyInvoices = (invoices: Invoice[]) =>
  ids.map((id, place) => {
    const invoice = invoices[place % invoices.length];
    const { client } = invoice.estimate!;
    return { ...invoice, id, invoice_no: `${id}-I`, services: [], estimate: { client } };
  });

/** How much slower a phone's processor is. */
const PHONE = 4;

/**
 * Scrolls for five seconds of a phone's time, and gives the number of frames in which a part of the list had no row. A
 * frame shows the new place with the rows that were drawn for the one before, and lasts as long as the page has used
 * the processor for it: what else runs on the machine doesn't count.
 */
async function scroll(page: Page, list: string, pixelsPerSecond: number): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const busy = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * PHONE;
  };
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

const lists = [
  ['leads', '#leadList', '/leads/list/1', '/estimator/lead/list', manyLeads],
  ['invoices', '#invoiceList', '/invoices/get/1', '/estimator/invoice/list', manyInvoices],
] as const;

for (const [records, list, path, screen, lengthen] of lists) {
  test(`scrolling through 5,000 ${records}`, async ({ page, companyPort }) => {
    await signIn(page, 'olivia.hart');
    await lengthenPage(page, companyPort, path, lengthen);
    await page.goto(screen);
    await expect(page.locator('[aria-setsize="5000"]').first()).toBeAttached({ timeout: 60_000 });
    await otherScreensLoaded(page);
    record(
      `Frames with a gap while 5,000 ${records} pass on a phone at 4,000 pixels a second`,
      await scroll(page, list, 4000),
      { atMost: 0, unit: 'frames' },
    );
  });
}
