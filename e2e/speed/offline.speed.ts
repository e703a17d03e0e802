/*
 * Compares the replay of a stored queue with plain `fetch` posts of as many bodies, once for each
 * entry of the table of kinds. Each test posts half of the bare bodies, cuts the network, writes
 * the queue straight into `localStorage`, restores the network, times the replay and posts the
 * other half. The two are recorded as a ratio, so the speed of the machine largely cancels out.
 * The three batches use separate ranges of places, so no two bodies are alike.
 */
import type { Page } from '@playwright/test';
import { expect, offlineNote, signIn, test } from '../fixtures.ts';
import { otherScreensLoaded, record } from './benchmark.ts';

/**
 * Has to be even, as each bare batch takes half of it: with 5, each half would be cut to 2 posts,
 * and the expected 10 accepted replies would never come together.
 */
const COUNT = Number(process.env['WAITING'] ?? 1000);
/** The first temporary id. Such ids are times in milliseconds. */
const FIRST_ID = 1_800_000_000_000;

const client = (place: number) => ({
  id: FIRST_ID + place,
  client_id: FIRST_ID + place,
  pending: true,
  new_client_name: `Client ${place}`,
  new_client_address: '12 Weir Cottages',
  client_name: ['First contact'],
  client_phone: ['7055550100'],
  client_print: ['1'],
  new_client_lead: 'Fell the ash',
  lead_call: 0,
});

const task = (place: number) => ({
  category: 1,
  assigned_id: 1,
  client_id: 10001,
  start_date: '2030-05-06',
  start_time: '09:00',
  end_time: '10:00',
  description: `Task ${place}`,
});

/**
 * Counts up from a start: `places(1000, 500)` gives 1000 to 1499.
 */
const places = (from: number, count: number) => Array.from({ length: count }, (_, n) => from + n);

const KINDS = [
  {
    name: 'waiting clients',
    path: '/clients/create',
    body: client,
    list: 'requests',
    // Each is queued as the screen queues it, with its first lead.
    stored: (url: string) => ({
      gmt: '+0000',
      requests: places(0, COUNT)
        .reverse()
        .map((place) => ({
          id: FIRST_ID + place,
          created_at: '2030-5-6 9:0',
          url: `${url}/clients/create`,
          post: true,
          obj: client(place),
          syncSeparately: true,
          nextToSync: {
            type: 'client',
            singleUploadUrl: '/clients/create',
            clearOptions: { holds: [`lead_${FIRST_ID + place}`] },
          },
        })),
    }),
  },
  {
    name: 'held posts',
    path: '/tasks/create_task',
    body: task,
    list: 'post_requests',
    // These stand in rising order of place, while the clients above start with the highest.
    stored: () =>
      places(0, COUNT).map((place) => ({ url: '/tasks/create_task', doc: task(place) })),
  },
];

/** Measures the milliseconds that the page needs to post the bodies one after another with `fetch`. */
function postBare(page: Page, path: string, bodies: object[]): Promise<number> {
  // The whole loop runs inside the page, so that no round trip between the test and the browser is
  // counted for a post.
  return page.evaluate(
    async ({ path, bodies }) => {
      const url = localStorage['quorv_http_url'] + path;
      const headers = JSON.parse(localStorage['quorv_http_headers']);
      headers['content-type'] = 'application/json';
      const start = performance.now();
      for (const body of bodies) {
        const reply = await fetch(url, { method: 'POST', headers, body: JSON.stringify(body) });
        const { status, message } = await reply.json();
        // A refusal ends the test, since refused posts would make the bare figure look better than
        // it is.
        if (status !== true) throw new Error(`Refused: ${message}`);
      }
      return performance.now() - start;
    },
    { path, bodies },
  );
}

for (const { name, path, body, list, stored } of KINDS) {
  test(`a replay of ${name}`, async ({ page, context }) => {
    await signIn(page, 'olivia.hart');
    await page.goto('/profile');
    await otherScreensLoaded(page);
    const url: string = await page.evaluate(() => localStorage['quorv_http_url']);
    let accepted = 0;
    // Counts the bare posts as well as the replayed ones, so the listener has to be there before
    // the first batch.
    page.on('response', (reply) => (accepted += Number(reply.ok() && reply.url() === url + path)));

    // The server slows down as it fills, so half of the bare posts come before the replay and half after it.
    const before = await postBare(page, path, places(COUNT, COUNT / 2).map<object>(body));
    await context.setOffline(true);
    await expect(offlineNote(page)).toBeVisible();
    const queue = [`quorvin_${list}`, JSON.stringify(stored(url))] as const;
    await page.evaluate(([key, text]) => localStorage.setItem(key, text), queue);
    // the app may take seconds to notice that the network is back
    const begun = page.waitForRequest(url + path);
    // The wait for the first request is set up before this, or a replay that starts at once could
    // be missed.
    await context.setOffline(false);
    await begun;
    const start = performance.now();
    await page.getByText('All delayed requests have been saved.').waitFor({ timeout: 300_000 });
    const replay = performance.now() - start;
    const after = await postBare(page, path, places(2 * COUNT, COUNT / 2).map<object>(body));

    await expect(page.locator('#usWaiting')).toBeHidden();
    // With 1000 waiting, that is 500 bare, 1000 replayed and 500 bare again. It polls because the
    // replies' events reach the test apart from the page's own progress.
    await expect.poll(() => accepted).toBe(2 * COUNT);
    console.log(`${name}: replay ${Math.round(replay)} ms, bare ${Math.round(before + after)} ms`);
    record(`Replay of ${COUNT} ${name}, against posting them bare`, replay / (before + after), {
      atMost: 3,
      unit: 'times',
    });
  });
}
