/*
 * Measures the rows drawn and the longest frame while a list of 10,000 clients scrolls on. A fast
 * scroll first loads 50 pages, and only the slower one after it is measured.
 */
import { expect, signIn, test } from '../fixtures.ts';
import { otherScreensLoaded, record, scrollOnPhone } from './benchmark.ts';

const PAGES = 50;

test('scrolling on among 10,000 clients', async ({ page, company }) => {
  await company.addClients(10_000);
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/list');
  const row = page.locator('#clientList [role=listitem]').first();
  await expect(row).toBeVisible();
  const pageSize = Number(await row.getAttribute('aria-setsize'));
  await otherScreensLoaded(page);
  await scrollOnPhone(page, '#clientList', 10_000, ({ rows }) => rows < PAGES * pageSize);

  // further pages join while the names pass as fast as one can read them
  let time = 0;
  // Adds up the frame lengths and stops at five seconds: with frames of 20 ms, the 250th brings
  // the sum to 5000 and ends the scroll.
  const goesOn = ({ length }: { length: number }) => (time += length) < 5000;
  const frames = await scrollOnPhone(page, '#clientList', 2000, goesOn);
  const most = (figure: 'drawn' | 'length') => Math.max(...frames.map((frame) => frame[figure]));
  const where = `after ${PAGES} pages of clients, on a phone`;
  record(`Rows drawn at once ${where}`, most('drawn'), { atMost: 59, unit: 'rows' });
  record(`Longest frame ${where}`, most('length'), { atMost: 50, unit: 'ms' });
});
