import type { Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';
import { otherScreensLoaded, record } from './benchmark.ts';

const [olivia, diego] = [1, 4];
const LENGTH = 2000;

/** Scrolls up until the chat has loaded `count` messages, and gives the longest frame. */
const loadMessages = (page: Page, count: number) =>
  page.locator('.chat').evaluate(async (box, count) => {
    const nextFrame = () => new Promise<number>(requestAnimationFrame);
    let longest = 0;
    for (let last = await nextFrame(); box.querySelectorAll('.msg').length < count;) {
      box.scrollTop = 0;
      const now = await nextFrame();
      longest = Math.max(longest, now - last);
      last = now;
    }
    return longest;
  }, count);

/** Scrolls from the end almost to the start and back, in ten seconds. Gives the longest frame. */
const scrollThrough = (page: Page) =>
  page.locator('.chat').evaluate(async (box) => {
    const nextFrame = () => new Promise<number>(requestAnimationFrame);
    // a screen above the start would load more
    const start = 2 * box.clientHeight;
    const way = box.scrollHeight - box.clientHeight - start;
    const begin = await nextFrame();
    let longest = 0;
    for (let last = begin; last - begin < 10_000;) {
      box.scrollTop = start + way * Math.abs(1 - (last - begin) / 5000);
      const now = await nextFrame();
      longest = Math.max(longest, now - last);
      last = now;
    }
    return longest;
  });

test('a talk of 2,000 messages', async ({ page, company }) => {
  await company.addMessages(diego, olivia, LENGTH + 100);
  await signIn(page, 'olivia.hart');
  await page.goto(`/chat/${diego}`);
  await expect(page.locator('.msg').first()).toBeAttached();
  await loadMessages(page, LENGTH);
  await otherScreensLoaded(page);
  const goal = { atMost: 50, unit: 'ms' };
  record('Scrolling through 2,000 messages, longest frame', await scrollThrough(page), goal);
  const arrival = await loadMessages(page, LENGTH + 60);
  record('Older messages joining them, longest frame', arrival, goal);
});
