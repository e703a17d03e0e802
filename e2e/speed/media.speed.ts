import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import type { Browser, Locator, Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';
import { open, tiles } from '../media/strip.ts';
import { record } from './benchmark.ts';

const MB = 1024 * 1024;

/**
 * Makes files of 12 megapixels on the disk, as a phone has them, with about as much detail as a photo of a tree. Each
 * is different, because the browser would keep equal pictures only once.
 */
async function takePhotos(browser: Browser, count: number): Promise<string[]> {
  const page = await browser.newPage();
  const tree = await page.evaluateHandle(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 4000, height: 3000 });
    const pen = canvas.getContext('2d', { willReadFrequently: true })!;
    for (let leaf = 0; leaf < 150_000; leaf++) {
      pen.fillStyle = `hsl(${70 + (leaf % 70)} 45% ${20 + (leaf % 41)}%)`;
      pen.fillRect(Math.random() * 4040 - 40, Math.random() * 3020 - 20, 40, 20);
    }
    return pen;
  });
  const paths = Array.from({ length: count }, (_, i) => test.info().outputPath(`tree-${i}.jpg`));
  for (const [i, path] of paths.entries()) {
    const dataUrl = await tree.evaluate((pen, i) => {
      pen.clearRect(i * 30, 0, 30, 100);
      return pen.canvas.toDataURL('image/jpeg', 0.92);
    }, i);
    writeFileSync(path, Buffer.from(dataUrl.split(',')[1], 'base64'));
  }
  await page.close();
  return paths;
}

/**
 * Stops Playwright from having the browser record all requests and replies with their bodies, which adds over 100 MB
 * here that no user's browser holds. It has no public switch for that.
 */
async function stopRecordingNetwork(page: Page): Promise<void> {
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- its internals have no types
  const { delegate } = (page as any)._connection.toImpl(page);
  await delegate._mainFrameSession._client.send('Network.disable');
}

/** Scrolls to each tile, as a tile loads its picture only when it comes near the view. */
async function lookThrough(strip: Locator): Promise<void> {
  for (const tile of await tiles(strip).all()) {
    await tile.scrollIntoViewIfNeeded();
    await expect(tile.locator('img')).toHaveAttribute('src', /\/uploads\//);
    await expect(tile.locator('img')).toHaveJSProperty('complete', true);
  }
}

/** Measures the scripts' heap, and what the browser's processes keep resident, in MB after it has freed what it can. */
async function memory(browser: Browser, page: Page) {
  const tab = await page.context().newCDPSession(page);
  await tab.send('Memory.simulatePressureNotification', { level: 'critical' });
  for (let round = 0; round < 3; round++) {
    await tab.send('HeapProfiler.collectGarbage');
    await page.waitForTimeout(1000);
  }
  const { usedSize, embedderHeapUsedSize, backingStorageSize } =
    await tab.send('Runtime.getHeapUsage');
  const system = await browser.newBrowserCDPSession();
  const { processInfo } = await system.send('SystemInfo.getProcessInfo');
  const sizes = execFileSync('ps', ['-o', 'rss=', '-p', processInfo.map(({ id }) => id).join()]);
  const kilobytes = `${sizes}`.split('\n').reduce((sum, size) => sum + Number(size), 0);
  return {
    heap: (usedSize + embedderHeapUsedSize + backingStorageSize) / MB,
    resident: kilobytes / 1024,
  };
}

test('a hundred photos, twenty at a time', async ({ browser, page }) => {
  test.slow();
  await signIn(page, 'olivia.hart');
  const photos = await takePhotos(browser, 100);
  const lead = await open(page);
  await stopRecordingNetwork(page);
  const before = await tiles(lead).count();
  const after = [];
  for (let pick = 1; pick <= 5; pick++) {
    await lead.locator('#fileSelect').setInputFiles(photos.splice(0, 20));
    await page.locator('#ieToggleStickers').click();
    await page.locator('#ieAddSticker0').click();
    await page.locator('#ieCloseBtn').click();
    await expect(tiles(lead)).toHaveCount(before + pick * 20, { timeout: 120_000 });
    await expect(lead.locator('[aria-busy]')).toHaveCount(0, { timeout: 120_000 });
    if (pick !== 1 && pick !== 5) continue;
    await lookThrough(lead);
    after.push(await memory(browser, page));
  }
  const goal = { atMost: 50, unit: 'MB' };
  const name = 'from 20 to 100 photos of 12 megapixels';
  record(`Growth of the scripts' memory ${name}`, after[1].heap - after[0].heap, goal);
  record(`Growth of the whole browser ${name}`, after[1].resident - after[0].resident, goal);
});
