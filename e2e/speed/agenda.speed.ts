/*
 * Measures how smoothly a long list scrolls next to a map. The server's agenda reply is stretched
 * to `COUNT` tasks, the test waits for the list, the map and the app's other screens, and only
 * then scrolls for five seconds of phone time and records the longest frame.
 */
import type { Task } from '../../server/estimatorhome/records.ts';
import { expect, signIn, test } from '../fixtures.ts';
import { otherScreensLoaded, record, scrollOnPhone } from './benchmark.ts';

const COUNT = 500;

test('a month of 500 tasks scrolls beside its map', async ({ page, companyPort }) => {
  await signIn(page, 'olivia.hart');
  await page.route('**/leads/agenda/**', async (route) => {
    const url = `http://127.0.0.1:${companyPort}${new URL(route.request().url()).pathname}`;
    const reply = await (await route.fetch({ url })).json();
    const tasks = (reply.data as Task[]).filter(({ category_id }) => category_id);
    // Repeats the server's tasks in turn under new ids, on a grid of 25 latitudes by 20
    // longitudes, 0.002 degrees apart: place 26 lies at 44.002, -78.998.
    const data = Array.from({ length: COUNT }, (_, place) => ({
      ...tasks[place % tasks.length],
      ...{ task_id: 80_000 + place, task_status: 'new' },
      task_latitude: 44 + (place % 25) / 500,
      task_longitude: -79 + Math.floor(place / 25) / 500,
    }));
    await route.fulfill({ json: { ...reply, data } });
  });
  await page.goto('/estimator/agenda');
  await expect(page.locator(`[aria-setsize="${COUNT}"]`).first()).toBeAttached({ timeout: 60_000 });
  await expect(page.locator('wmap canvas').first()).toBeVisible();
  await otherScreensLoaded(page);
  let time = 0;
  const frames = await scrollOnPhone(
    page,
    'agenda-page',
    2000,
    ({ length }) => (time += length) < 5000,
  );
  record(
    `The longest frame while a month of ${COUNT} tasks is scrolled beside its map on a phone`,
    Math.max(...frames.map(({ length }) => length)),
    { atMost: 50, unit: 'ms' },
  );
});
