import type { Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';
import { record } from './benchmark.ts';

const [olivia, diego] = [1, 4];

/** Scrolls to the start of what is loaded until the talk is that long. */
async function loadMessages(page: Page, count: number): Promise<void> {
  const messages = page.locator('.chat .msg');
  await expect(messages.first()).toBeAttached();
  await page.locator('.chat').evaluate(
    (box, length) =>
      new Promise<void>((resolve) => {
        const step = () => {
          if (box.querySelectorAll('.msg').length >= length) return resolve();
          box.scrollTop = 0;
          requestAnimationFrame(step);
        };
        step();
      }),
    count,
  );
}

/** Scrolls from end to end in ten seconds. Gives the longest frame. */
const longestFrame = (page: Page) =>
  page.locator('.chat').evaluate(async (box) => {
    const nextFrame = () => new Promise<number>(requestAnimationFrame);
    const way = box.scrollHeight - box.clientHeight;
    const start = await nextFrame();
    let longest = 0;
    for (let last = start; last - start < 10_000;) {
      box.scrollTop = way * (1 - Math.abs(1 - (last - start) / 5000));
      const now = await nextFrame();
      longest = Math.max(longest, now - last);
      last = now;
    }
    return longest;
  });

test('a talk of 2,000 messages', async ({ page, company }) => {
  await company.addMessages(diego, olivia, 2000);
  await signIn(page, 'olivia.hart');
  await page.goto(`/chat/${diego}`);
  await loadMessages(page, 2000);
  record('Scrolling 2,000 messages, the longest frame', await longestFrame(page), {
    atMost: 50,
    unit: 'ms',
  });
});
