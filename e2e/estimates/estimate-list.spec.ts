/*
 * Drives the estimate list in a real browser and checks what its rows, total and menus show under
 * a normal, a refusing, a silent and an absent network. Each test goes through `open`, which
 * returns once a first row is visible, so nothing is read from a list that is still empty. Trouble
 * is staged with page routes or the context's offline switch, and these are set after the list has
 * loaded, because the tests depend on what that first load left on the device. Where a change has
 * to reach the server, a separate `Office` session reads it back instead of trusting the page.
 */
import type { Page } from '@playwright/test';
import type { Estimate } from '../../server/estimates/records.ts';
import { changeConfiguration } from '../configuration.ts';
import { keptOnDevice, keysWith } from '../device.ts';
import { expect, settled, signIn, test } from '../fixtures.ts';
import { Office } from '../office.ts';

const rows = (page: Page) => page.locator('#estList .est');
const row = (page: Page, client: string) => rows(page).filter({ hasText: client });
const openMenu = (page: Page, client: string) =>
  row(page, client).getByRole('button', { name: 'Menu' }).click();
const choose = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).click();

async function open(page: Page): Promise<void> {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/estimate/list');
  await expect(rows(page).first()).toBeVisible();
}

test('estimates are filtered, explained and deleted, unless the server refuses @wide', async ({
  page,
}) => {
  await open(page);
  const total = page.locator('#estListTotal');
  // Read before the filter is cleared: the list opens already narrowed, and the check against 46
  // below proves that clearing it brought in more estimates.
  const own = Number(await total.innerText());
  await page.locator('#estListFilter').click();
  await choose(page, 'Clear');
  await choose(page, 'Apply');
  await expect(total).toHaveText('46');
  expect(own).toBeLessThan(46);

  await row(page, 'Wei Zhang').locator('.row-email button').click();
  await expect(page.getByRole('dialog')).toContainText('Bounce');
  await page.keyboard.press('Escape');

  const refusal = { status: false, message: 'This estimate is invoiced' };
  // With `times: 1` the first delete gets this refusal and the second goes on to the server, hence
  // 46 left after the first round and 45 after the second.
  await page.route('**/estimates/delete', (route) => route.fulfill({ json: refusal }), {
    times: 1,
  });
  for (const left of [46, 45]) {
    await openMenu(page, 'Sofia Marinescu');
    await choose(page, 'Delete');
    // The wait is set up before the click, or a quick answer could be missed. Awaiting it matters
    // most in the refused round, where the total of 46 would also hold before any answer.
    const answered = page.waitForResponse('**/estimates/delete');
    await choose(page, 'Yes');
    await answered;
    if (left === 46) await expect(page.getByText(refusal.message)).toBeVisible();
    await expect(total).toHaveText(String(left));
    await expect(row(page, 'Sofia Marinescu')).toHaveCount(left === 46 ? 1 : 0);
  }
});

test('what was listed is there without network, and on a network that never answers', async ({
  page,
  context,
}) => {
  await open(page);
  // The digit in the pattern leaves out keys that merely start with the same word. The count is
  // polled because the copies may still be being written when the rows are visible.
  const copies = async () =>
    Object.keys(await keptOnDevice(page)).filter((key) => /estimate_\d/.test(key)).length;
  await expect.poll(copies).toBe(20);
  // A handler that neither fulfils nor continues leaves the request pending, so the rows after the
  // reload can't come from this call.
  await page.route('**/estimates/get_with_filters/**', () => undefined);
  await page.reload();
  await expect(row(page, 'Ruth Abernathy')).toContainText('$ 2,040.00');
  await openMenu(page, 'Ruth Abernathy');
  await expect(page.getByRole('button', { name: 'Delete' })).toBeVisible();
  await page.keyboard.press('Escape');
  await context.setOffline(true);
  await expect(page.getByText('You are in offline mode')).toBeVisible();
  await expect(row(page, 'Ruth Abernathy')).toBeVisible();
  await openMenu(page, 'Ruth Abernathy');
  await expect(page.getByRole('button', { name: 'Call' })).toBeVisible();
  // Delete was offered while the server was merely silent; once the browser reports that it is
  // offline, the same menu keeps Call but drops Delete.
  await expect(page.getByRole('button', { name: 'Delete' })).toBeHidden();
});

test('an estimate that was only listed can be changed while the server gives no answer', async ({
  page,
  company,
}) => {
  await open(page);
  // The copy must be on the device before requests are cut off below, since the editor then has
  // nothing else to load this estimate from.
  await expect.poll(() => keysWith(page, /estimate_30042/)).not.toEqual([]);
  await settled(page);
  await page.route(/localhost:3000/, (route) => route.abort());
  await openMenu(page, 'Ruth Abernathy');
  await choose(page, 'Edit');
  await page.getByLabel('Office notes').fill('Gate code 12');
  await page.locator('#estimateSubmit').click();
  await expect(page.locator('estimate-navigate strong')).toContainText('Ruth Abernathy');
  await page.unroute(/localhost:3000/);
  // Polling is needed here: the change can leave the device only after the route is removed, at a
  // moment that the test doesn't control.
  const office = await new Office(company.port, 'olivia.hart').signIn();
  const saved = () => office.get<{ data: Estimate }>('/estimates/fetch/30042');
  await expect.poll(async () => (await saved()).data.estimate_office_notes).toBe('Gate code 12');
});

test('an amount is read from left to right beside an Arabic currency sign', async ({
  page,
  context,
  company,
}) => {
  const dirhams = { currency_symbol: 'د.م.', currency_digit_separator: ' ' };
  await changeConfiguration(context, company, dirhams);
  await open(page);
  const amount = row(page, 'Ruth Abernathy').getByText('2 040.00');
  // The text reads the same however it is drawn, so the test measures it: if the Arabic sign
  // turned the amount around, "040" would stand to the left of "2".
  const places = await amount.evaluate((element) => {
    // A range set on a text node counts characters, while one set on the element would count child
    // nodes, so the text node itself is looked up.
    const text = [...element.childNodes].find((node) => node.textContent!.includes('2 040'))!;
    return ['2', '040'].map((part) => {
      const range = document.createRange();
      range.setStart(text, text.textContent!.indexOf(part));
      range.setEnd(text, text.textContent!.indexOf(part) + part.length);
      return range.getBoundingClientRect().left;
    });
  });
  expect(places[0]).toBeLessThan(places[1]!);

  await page.goto('/estimator/estimate/create?type=estimate&client_id=10002&lead_id=20072');
  await page.locator('#favourite109').click();
  await page.locator('#servTotal').click();
  await page.keyboard.type('1250,5');
  // The two escapes are Unicode's first strong isolate and pop directional isolate, which keep the
  // sign's direction from affecting the digits. The typed comma is taken as the decimal mark:
  // 1250,5 becomes 1 250.5.
  await expect(page.locator('#servTotal')).toHaveValue('\u2068د.م.\u2069 1 250.5');
});
