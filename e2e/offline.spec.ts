/*
 * Puts a queue of waiting calls into the device's storage, opens three tabs on it at once and
 * records what they post. The calls carry their place in the queue, which shows both doubles and a
 * wrong order.
 */
import type { Page } from '@playwright/test';
import { expect, signIn, test } from './fixtures.ts';

const path = '/clients/get_us_autotax';

/** Leaves calls on the device as they wait there after a day without network. */
async function leaveCalls(page: Page, owner: string, count: number): Promise<void> {
  const calls = Array.from({ length: count }, (_, place) => ({ url: path, doc: { place } }));
  const owners = { [count]: calls.map(() => `http://fernhollow.localhost:3000/app ${owner}`) };
  await page.evaluate(
    ([list, marks]) => {
      // The owners go in first, so that the list is never there without them.
      localStorage.setItem('quorvin_post_requests_owners', marks);
      localStorage.setItem('quorvin_post_requests', list);
    },
    [JSON.stringify(calls), JSON.stringify(owners)],
  );
}

test('work that waited is sent once and in order, however many tabs are open', async ({
  page,
  context,
}) => {
  await signIn(page, 'olivia.hart');
  const me = await page.evaluate(() => localStorage.getItem('quorv_user_id') ?? '');
  const tabs = [page, await context.newPage(), await context.newPage()];
  const sent: number[] = [];
  // Listens on the context, so posts from all three tabs land in one list.
  context.on('request', (request) => {
    if (request.method() === 'POST' && request.url().endsWith(path)) {
      sent.push(request.postDataJSON().place);
    }
  });

  await leaveCalls(page, me, 20);
  await Promise.all(tabs.map((tab) => tab.goto('/profile')));
  const left = () => page.evaluate(() => localStorage.getItem('quorvin_post_requests'));
  await expect.poll(left).toBeNull();
  // An empty queue doesn't prove that the tabs are done: a second sending could still be under
  // way.
  await Promise.all(tabs.map((tab) => tab.waitForLoadState('networkidle')));
  expect(sent).toEqual(Array.from({ length: 20 }, (_, place) => place));
});
