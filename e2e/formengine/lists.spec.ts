/*
 * Follows the paged lists and the client picker through failed pages, late answers, pulling,
 * stepping back and loss of network. The tests compare three things: the rows in the DOM, the
 * positions and sizes given in the ARIA attributes, and the page numbers recorded by `watch`. As
 * `watch` hears only what is requested after it is called, its place in a test decides which calls
 * are counted. `settled` is awaited where a position is about to be measured or relied on.
 */
import type { Page } from '@playwright/test';
import { expect, offlineNote, settled, signIn, test } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';

const rows = (page: Page) => page.locator('wlist').getByRole('listitem');
const options = (page: Page) => page.getByRole('option');
const field = (page: Page, name: string) => page.getByRole('combobox', { name, exact: true });
/**
 * The browser cuts `scrollTop` down to the greatest possible value, so this reaches the end of
 * what is loaded so far, which may not be the end of the whole list.
 */
const toEnd = (page: Page, box: string) =>
  page.locator(box).evaluate((element) => (element.scrollTop = element.scrollHeight));

/** Collects the page numbers and search texts that are asked for. */
function watch(page: Page, path: string): string[] {
  const asked: string[] = [];
  page.on('request', (request) => {
    // What follows the path is the page number: ".../clients/get/2" gives "2", and with the search
    // "a" the entry for page 1 is "1 a". A URL without the path leaves `number` undefined and is
    // passed over.
    const [, number] = request.url().split(path);
    if (!number || request.method() !== 'POST') return;
    asked.push(`${number} ${request.postDataJSON().filters?.search ?? ''}`.trim());
  });
  // The array goes on filling after the return, so tests can poll it or empty it.
  return asked;
}

test.beforeEach(({ page }) => signIn(page, 'olivia.hart'));

test('a list fills a tall screen, and a page that failed is asked for again @wide', async ({
  page,
}) => {
  // A page brings 20 rows, so the 25th can be in view only if the second page was fetched without
  // any scrolling.
  await page.setViewportSize({ width: 1440, height: 1400 });
  await page.route('**/clients/get/2', (route) => route.abort(), { times: 1 });
  const asked = watch(page, '/clients/get/');
  await page.goto('/estimator/client/list');
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect(rows(page).nth(24)).toBeInViewport();
  // One aborted call and one retry: a third would mean the list had also asked by itself.
  expect(asked.filter((number) => number === '2')).toHaveLength(2);
});

test('a list is scrolled to its end, pulled, and read without network', async ({
  page,
  context,
}) => {
  await page.goto('/estimator/client/list');
  await expect(rows(page).first()).toBeVisible();
  const total = await page.locator('#clientListTotal').innerText();
  // Reaching the end loads another page and moves the end further down, so the scroll is repeated
  // until the row numbered with the total is in view.
  await expect(async () => {
    await toEnd(page, 'wlist .scroll-box');
    await expect(page.locator(`[aria-posinset="${total}"]`)).toBeInViewport({ timeout: 500 });
  }).toPass();
  // Even at the end of the list only the rows near the view are in the DOM.
  expect(await rows(page).count()).toBeLessThan(25);

  await page.locator('wlist .scroll-box').evaluate((box) => (box.scrollTop = 0));
  await expect(rows(page).first()).toHaveAttribute('aria-posinset', '1');
  const asked = watch(page, '/clients/get/');
  const finger = await context.newCDPSession(page);
  // Three hand-made touch events pull the list down by 120 pixels; the release is sent apart, so
  // that the loader can be seen while the finger is still down.
  for (const y of [200, 240, 320]) {
    const type = y === 200 ? 'touchStart' : 'touchMove';
    await finger.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x: 200, y }] });
  }
  await expect(page.locator('.pull-loader')).toBeVisible();
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  // The refresh drops the pages loaded earlier: the list is back to its first 20 rows, after one
  // call for page 1.
  await expect(rows(page).first()).toHaveAttribute('aria-setsize', '20');
  expect(asked).toEqual(['1']);

  const first = await rows(page).first().innerText();
  await settled(page);
  // Measured once the page is at rest, to show that the offline note does not push the rows from
  // under a finger.
  const place = await rows(page).first().boundingBox();
  await context.setOffline(true);
  await expect(page.getByText('You are in offline mode.')).toBeVisible();
  await expect(rows(page).first()).toHaveText(first, { useInnerText: true });
  // the user may just tap a row
  expect((await rows(page).first().boundingBox())!.y).toBeCloseTo(place!.y, 0);

  const further = page.locator('[aria-posinset="12"]');
  // Row 12 has to be readable offline, and coming online must not throw the list back to its top.
  await page.locator('wlist .scroll-box').evaluate((box) => (box.scrollTop = 1000));
  await expect(further).toBeInViewport();
  await context.setOffline(false);
  await expect(page.getByText('You are in offline mode.')).toBeHidden();
  await settled(page);
  await expect(further).toBeInViewport();
});

test('whoever steps back finds the list as far down as they left it', async ({ page, company }) => {
  await company.addTrees(10030, 60);
  // A low screen makes sure there is more list than fits, so that 150 pixels can be scrolled.
  await page.setViewportSize({ width: 400, height: 560 });
  const box = page.locator('wlist .scroll-box');
  const place = () => box.evaluate(({ scrollTop }) => Math.round(scrollTop));
  for (const address of [
    '/estimator/tree_inventory_scheme/90003?clientId=10030',
    '/messenger',
    '/estimator/search',
  ]) {
    await page.goto(address);
    if (address.endsWith('search')) await page.getByRole('searchbox').fill('Fernhollow');
    await expect(rows(page).nth(2)).toBeVisible();
    await settled(page);
    await box.evaluate((list) => (list.scrollTop = 150));
    await expect.poll(place).toBe(150);
    await stepTo(page, '/estimator/task/create');
    // Without this the position could be read from the old box before the page had changed.
    await expect(box).toHaveCount(0);
    await page.goBack();
    await expect.poll(place, address).toBe(150);
    await settled(page);
    // Checked a second time at rest, since rows that arrive or are measured late could still shift
    // the list.
    expect(await place(), address).toBe(150);
  }
});

test('a client is found among 10,000, whatever comes late, and again without network', async ({
  page,
  company,
  context,
}) => {
  await company.addClients(10_000);
  await page.goto('/estimator/fill/estimate');
  await field(page, 'Client').click();
  await expect(options(page)).toHaveCount(20);
  const asked = watch(page, '/clients/get/');
  await page.route('**/clients/get/2', (route) => route.abort(), { times: 1 });
  await toEnd(page, '#selectList');
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect(options(page)).toHaveCount(40);
  // `splice(0)` reads the entries and empties the array, so the retry's two calls are not met
  // again by later checks.
  expect(asked.splice(0)).toEqual(['2', '2']);
  // the end of the list brings more, also once it is long
  await expect(async () => {
    await page.getByRole('listbox').press('End');
    const count = await options(page).first().getAttribute('aria-setsize');
    expect(Number(count)).toBeGreaterThanOrEqual(100);
  }).toPass({ intervals: [100] });

  // The promise's function runs at once, so `release` is the real resolver before anything calls
  // it; the first value only satisfies the type.
  let release = () => undefined as void;
  const held = new Promise<void>((resolve) => (release = resolve));
  await page.route('**/clients/get/1', (route) => held.then(() => route.continue()), { times: 1 });
  const search = page.locator('#selectSearch');
  await search.fill('a');
  // The held route serves one call. Unless "a" is seen to have taken it, the second search could
  // be held in its place.
  await expect.poll(() => asked).toContain('1 a');
  await search.fill('Town of Fernhollow');
  await expect(options(page)).toHaveCount(1);
  // The wait is set up before the release, or the answer could pass unnoticed.
  const late = page.waitForResponse('**/clients/get/1');
  release();
  await late;
  // Clicking needs exactly one option, so it fails if the late rows for "a" have replaced the
  // match.
  await options(page).click();
  await expect(field(page, 'Client')).toHaveText('Town of Fernhollow');
  // Entries with a search text contain a space and plain page numbers do not.
  expect(asked.filter((one) => / /.test(one))).toEqual(['1 a', '1 Town of Fernhollow']);

  await field(page, 'Lead').click();
  await page.getByRole('option', { disabled: false }).last().click();
  await expect(field(page, 'Lead')).toHaveText(/^200\d\d-L$/);

  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  await field(page, 'Client').click();
  // The words are in reverse order, and the match has to be found offline.
  await search.fill('fernhollow town');
  await expect(options(page)).toHaveText([/Town of Fernhollow/]);
});
