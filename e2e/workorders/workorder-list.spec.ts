/*
 * Drives the work order list in a browser as one signed-in user: search, opening, deletion, and
 * what the list shows without network or with a stalled one. The helpers build locators and clicks
 * from a page. Each test starts with open(), which signs in and waits for the first row, so that
 * later counts don't start from an empty list. Before that, a hook clears the lock date of the
 * company, on which deletion depends.
 */
import type { Page } from '@playwright/test';
import { changeConfiguration } from '../configuration.ts';
import { keptOnDevice } from '../device.ts';
import { expect, signIn, test } from '../fixtures.ts';
import { goOffline, goOnline } from '../media/strip.ts';

const rows = (page: Page) => page.locator('#workorderList .wo');
const row = (page: Page, text: string) => rows(page).filter({ hasText: text });
const choose = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).click();

// a work order of a closed period can't be deleted, and the seed's grow older than that on the first days of a month
test.beforeEach(({ context, company }) =>
  changeConfiguration(context, company, { lock_financial_period_date: '' }),
);

async function open(page: Page): Promise<void> {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/workorder/list');
  await expect(rows(page).first()).toBeVisible();
}

test('a work order is found, opened in its project, and deleted from its menu @wide', async ({
  page,
}) => {
  await open(page);
  const total = page.locator('#workorderListTotal');
  // The total is read from the page, so that what follows is relative to it: with 12 work orders,
  // No must leave 12 and Yes 11.
  const own = Number(await total.innerText());
  await page.getByRole('searchbox').fill('kettle');
  await expect(rows(page)).toHaveText([/20035-W.*Joan Kettle.*Waiting for permit.*491\.55/s]);
  await rows(page).locator('.row-open').click();
  await expect(page).toHaveURL(/project\/workorder\/20035$/);
  await page.goBack();
  await page.getByRole('searchbox').fill('');
  await expect(total).toHaveText(String(own));

  // No comes first because it leaves the work order in place for the round with Yes.
  for (const [answer, left] of [
    ['No', own],
    ['Yes', own - 1],
  ] as const) {
    await row(page, 'Joan Kettle').getByRole('button', { name: 'Menu' }).click();
    await expect(page.getByRole('button', { name: 'Edit notes' })).toBeHidden();
    await choose(page, 'Delete');
    await choose(page, answer);
    await expect(total).toHaveText(String(left));
    await expect(row(page, 'Joan Kettle')).toHaveCount(left === own ? 1 : 0);
  }
});

test('without network the work orders of the device are there, and those that wait stand apart', async ({
  page,
  context,
  appUrl,
}) => {
  await open(page);
  await goOffline(context, appUrl);
  await choose(page, 'Pending');
  await expect(page.getByText('Nothing found')).toBeVisible();
  await choose(page, 'Workorders');
  await expect(row(page, 'Joan Kettle')).toBeVisible();
  await goOnline(context);
  await expect(page.locator('#workorderListTotal')).toBeVisible();
  await expect(row(page, 'Joan Kettle')).toBeVisible();
});

test('a slow network shows the copies of the device, and not what was deleted', async ({
  page,
}) => {
  await open(page);
  const copies = async () =>
    Object.entries(await keptOnDevice(page)).filter(([key]) => key.includes('workorder_'));
  // The reload below can only show copies that are already written, so this waits until Joan
  // Kettle's is among them.
  await expect.poll(async () => JSON.stringify(await copies())).toContain('Joan Kettle');
  // The handler neither answers nor continues the request, so it stays open and the rows after the
  // reload can't come from its reply.
  await page.route('**/workorders/get/*', () => undefined);
  await page.reload();
  await row(page, 'Joan Kettle').getByRole('button', { name: 'Menu' }).click();
  await choose(page, 'Delete');
  await choose(page, 'Yes');
  await expect(row(page, 'Joan Kettle')).toHaveCount(0);
  // Other rows must remain, or a list that came up empty would pass for a deletion.
  await expect(rows(page)).not.toHaveCount(0);
});
