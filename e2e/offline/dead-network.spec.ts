/** The device says that it is online, and the company's server can't be reached. The page's clock is hurried on. */
import type { Page, Request } from '@playwright/test';
import { answer, expect, expectSignedIn, offlineNote, settled, signIn, test } from '../fixtures.ts';

/**
 * Only addresses with /app/ straight after port 3000 match, so a route on this pattern leaves the
 * page's other requests alone.
 */
const SERVER = /:3000\/app\//;
/**
 * A route handler that neither continues, fulfils nor aborts leaves the request pending, so the
 * app sees a hang and not an error.
 */
const swallow = () => undefined;

test.beforeEach(async ({ page, context }) => {
  // Installed before the first page loads, so that the app's timers run on this clock; it is
  // shared by every tab of the context.
  await context.clock.install();
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/task/70014');
  await settled(page);
  await page.clock.runFor(4000); // what an idle app fetches ahead
  await settled(page);
});

const complete = (page: Page) => page.locator('#taskComplete').click();

/** Lets the page's time pass in steps, so that what a timer sends can leave in between. */
async function pass(page: Page, seconds: number): Promise<void> {
  // One long jump would fire the timers without a return to the test in between; 14 seconds become
  // 14 awaited steps.
  for (let second = 0; second < seconds; second++) await page.clock.runFor(1000);
}

/**
 * failure() stays null until the browser reports the request as failed, which can come after the
 * clock has moved, hence the poll.
 */
const isAborted = (request: Request) => expect.poll(() => request.failure()).not.toBeNull();

test('a change that hangs is aborted, waits, and goes under its mark when the server is back', async ({
  page,
  context,
}) => {
  await context.route(SERVER, swallow);
  // the task is read before it is changed
  const asked = page.waitForRequest('**/tasks/fetch/*');
  await complete(page);
  const first = await asked;
  await pass(page, 14);
  await isAborted(first);
  await expect(offlineNote(page)).toBeVisible();
  await expect(page.locator('#usWaiting')).toHaveText('Waiting to be sent 1');

  await page.locator('#usMenu').click();
  await page.locator('#usLogout').click();
  await expect(page.getByText('Some of your work has not been sent yet.')).toBeVisible();
  // Signing out has to be declined, because the steps below need the same session and its waiting
  // change.
  await answer(page, 'No');

  await context.unroute(SERVER);
  const again = page.waitForRequest('**/change_status');
  await pass(page, 16);
  expect((await again).postDataJSON().request_mark).toBeTruthy();
  await expect(page.locator('#usWaiting')).toBeHidden();
  await expect(offlineNote(page)).toBeHidden();
});

test('another tab leaves a first try alone, takes it over, and has its own ended by "Try again"', async ({
  page,
  context,
}) => {
  const [second, third] = [await context.newPage(), await context.newPage()];
  await second.goto('/profile');
  await expectSignedIn(second);
  const tries: Request[] = [];
  await context.route('**/change_status', (route) => {
    // push returns the new length: tries 1 and 2 are held, and the third, made by "Try again",
    // reaches the server.
    if (tries.push(route.request()) > 2) void route.continue();
  });
  await complete(page);
  await expect.poll(() => tries.length).toBe(1);
  // The shared clock moves the second tab on as well, so a single try afterwards shows that it
  // left the first one alone.
  await pass(page, 5);
  expect(tries).toHaveLength(1);

  await page.close();
  // Each poll passes one more second before it counts, since the takeover depends on timers in the
  // second tab.
  await expect.poll(() => pass(second, 1).then(() => tries.length), { intervals: [50] }).toBe(2);
  await third.goto('/profile');
  await third.locator('#usWaiting').click();
  await third.getByRole('button', { name: 'Try again' }).click();
  await expect(third.locator('#usWaiting')).toBeHidden();
  // Equal bodies collapse in the set, so size 1 means that every try sent the same data, whichever
  // tab it came from.
  expect(new Set(tries.map((request) => request.postData())).size).toBe(1);
});

for (const path of ['/token/refresh', '/configurations', '/allUsers']) {
  test(`${path} is asked for again after it has hung`, async ({ page, context, company }) => {
    const tries: Request[] = [];
    await context.route(`**/app${path}*`, (route) => {
      if (tries.push(route.request()) > 1) void route.continue();
    });
    // Must come before the reload, so that the app starts with expired tokens and has to ask for a
    // refresh.
    if (path === '/token/refresh') await company.expireTokens();
    let answers = 0;
    page.on('response', (response) => {
      // Counts only successful responses to the recorded requests; a repeated try alone doesn't
      // prove that an answer arrived.
      if (tries.includes(response.request()) && response.ok()) answers++;
    });
    await page.reload();
    await expect.poll(() => tries.length).toBe(1);
    await page.clock.runFor(9000);
    await expect
      .poll(() => pass(page, 2).then(() => tries.length), { intervals: [50], timeout: 15_000 })
      .toBeGreaterThan(1);
    await isAborted(tries[0]!);
    // on a busy machine the next try may be late too, and is followed by another
    await expect
      .poll(() => pass(page, 1).then(() => answers), { intervals: [500], timeout: 15_000 })
      .toBeGreaterThan(0);
  });
}

test('a browser reloads itself only when the page can be fetched', async ({ page, context }) => {
  const comeBackLater = () =>
    page.evaluate(() => {
      localStorage.setItem('lastTimeUsed', '1');
      document.dispatchEvent(new Event('visibilitychange'));
    });
  await context.route('**/*', (route) => route.abort());
  const failed = page.waitForEvent('requestfailed', (request) => request.url() === page.url());
  await comeBackLater();
  // A failed request for the page's own address that isn't a navigation came from a script, so the
  // open page was not replaced.
  expect((await failed).isNavigationRequest()).toBe(false);
  await expectSignedIn(page);

  await context.unrouteAll();
  // The wait for the load starts before the event is sent, otherwise a quick reload could be
  // missed.
  await Promise.all([page.waitForEvent('load'), comeBackLater()]);
});
