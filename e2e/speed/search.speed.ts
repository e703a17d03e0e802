/*
 * Searches a company of 10,000 clients for names, numbers and streets, and records for each text
 * how long the server's answer took.
 */
import { expect, signIn, test } from '../fixtures.ts';
import { record } from './benchmark.ts';

test('searching among 10,000 clients', async ({ page, company }) => {
  await company.addClients(10_000);
  await signIn(page, 'olivia.hart');
  await page.locator('#usSearch').click();
  const field = page.locator('#globalSearchSearch input');
  const results = page.locator('#globalSearchResults');

  for (const text of ['oak', 'maple', 'marin', '20046', '705 555', 'wei zhang', 'elm street']) {
    // Set up before the field is filled, so that a quick answer isn't missed.
    const answered = page.waitForResponse('**/app/search');
    await field.fill(text);
    await field.press('Enter');
    const reply = await answered;
    await reply.finished();
    // Counted from the start of the request; known only once the reply has finished.
    const time = reply.request().timing().responseEnd;
    record('Answer to a search among 10,000 clients', time, { atMost: 300, unit: 'ms' });
    await expect(results).toBeVisible();
  }
});
