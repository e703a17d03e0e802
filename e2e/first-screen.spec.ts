/*
 * Adds up the response bodies of the scripts that the start page loads, and keeps the sum within
 * 120,000 bytes.
 */
import { expect, test } from './fixtures.ts';

const most = 120_000;

test('the first screen comes with little script', async ({ page }) => {
  const scripts: { address: string; bytes: number }[] = [];
  page.on('requestfinished', async (request) => {
    if (request.resourceType() !== 'script') return;
    const { responseBodySize } = await request.sizes();
    scripts.push({ address: request.url(), bytes: responseBodySize });
  });
  await page.goto('/', { waitUntil: 'networkidle' });
  // An empty list would add up to 0 and pass the limit.
  expect(scripts.length).toBeGreaterThan(0);
  const sum = scripts.reduce((bytes, script) => bytes + script.bytes, 0);
  expect(sum, JSON.stringify(scripts, null, 2)).toBeLessThanOrEqual(most);
});
