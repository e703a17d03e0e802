/*
 * Counts the frames with a gap while 5,000 leads or invoices scroll past. The real reply for the
 * first page is fetched and its few records are repeated under new ids, so the app receives the
 * whole list at once. Both lists go through the same test, driven by a table of their addresses,
 * selectors and functions.
 */
import type { Page } from '@playwright/test';
import type { Invoice } from '../../server/clients/invoices/records.ts';
import type { Lead } from '../../server/leads/records.ts';
import { expect, signIn, test } from '../fixtures.ts';
import { otherScreensLoaded, record, scrollOnPhone } from './benchmark.ts';

/**
 * The ids run down from 90000 to 85001 without duplicates.
 */
const ids = Array.from({ length: 5000 }, (_, place) => 90_000 - place);

/** Makes the first page as long as the list gets for a user who scrolls to its end. */
async function lengthenPage(
  page: Page,
  companyPort: number,
  path: string,
  lengthen: (data: never) => unknown,
): Promise<void> {
  // The route must be set before the screen is opened, since it changes only later requests. A
  // last_page of 1 marks the long page as the only one.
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

/** Makes many invoices without what the rows don't show, as Playwright can't pass on as many whole ones. */
const manyInvoices = (invoices: Invoice[]) =>
  ids.map((id, place) => {
    // Records are reused in turn: with 20 invoices, place 20 takes the first again. An empty reply
    // would fail at the next line.
    const invoice = invoices[place % invoices.length];
    const { client } = invoice.estimate!;
    return { ...invoice, id, invoice_no: `${id}-I`, services: [], estimate: { client } };
  });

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
    // The sum starts at zero for each list, as it belongs to the single test.
    let time = 0;
    const frames = await scrollOnPhone(page, list, 4000, ({ length }) => (time += length) < 5000);
    record(
      `Frames with a gap while 5,000 ${records} pass on a phone at 4,000 pixels a second`,
      frames.filter(({ hasGap }) => hasGap).length,
      { atMost: 0, unit: 'frames' },
    );
  });
}
