/*
 * Takes a project through its stages in a browser, from the estimate over the work order to the
 * invoice. The first test does so with network by setting a status, then deletes the records from
 * the last to the first. The second signs the estimate and makes the other two records offline,
 * then asks the server how many there are. In both, a tab whose record doesn't exist yet leads to
 * questions, and the record is made when they are answered with yes.
 */
import type { Page } from '@playwright/test';
import type { Estimate } from '../../server/estimates/records.ts';
import { drawSignature } from '../estimates/signature.ts';
import { answer, expect, expectTold, offlineNote, signIn, test } from '../fixtures.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';

/** The editor's address for a lead without an estimate. */
const NEW = '/estimator/estimate/create?type=estimate&client_id=10036&lead_id=20068';

const yes = (page: Page) => answer(page, 'Yes');

/**
 * Opens the menu and picks the entry by a part of its text. That part must fit a single entry, or
 * the click fails.
 */
async function choose(page: Page, menu: string, entry: string): Promise<void> {
  await page.locator(menu).click();
  await page.locator('.popmenu_item').filter({ hasText: entry }).click();
}

test('a project goes on from its estimate to an invoice, and back again by the menus', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto(NEW);
  await page.getByRole('button', { name: 'Bundle', exact: true }).click();
  await page.getByRole('dialog').getByText('Bed clean-up', { exact: true }).click();
  await page.locator('#estimateSubmit').click();
  await page.locator('#openStatus').click();
  await page.getByRole('dialog').getByText('Confirmed', { exact: true }).click();
  await page.locator('#applyBtn').click();
  await expect(page.locator('#openSign')).toBeHidden();

  // the status has made the work order
  await page.locator('#openEstimate').click();
  await page.locator('#prTabWorkorder').click();
  await choose(page, '#woMenu', 'Edit notes');
  await page.getByLabel('Crew notes').fill('Mind the dog');
  await page.locator('#applyBtn').click();
  await expect(page.getByRole('dialog')).toHaveCount(0);

  // There is no invoice yet, so the tab asks two things in turn: first whether to go on, then what
  // happens to the services. The s flag in the pattern lets it run across line breaks.
  await page.locator('#prTabInvoice').click();
  await yes(page);
  const question = page.getByRole('alertdialog');
  await expect(question).toContainText(/Bed clean-up.*Change status of all services/s);
  await yes(page);
  await expect(page).toHaveURL(/project\/invoice\/20068\/\d+/);
  // The notes were entered on the work order and must have come along to the invoice.
  await expect(page.getByText('Mind the dog')).toBeVisible();

  // Deletes from the last stage backwards. Each deletion must land on the stage before it, because
  // the next round looks for that stage's menu there.
  for (const [menu, left] of [
    ['#invoiceMenu', 'workorder'],
    ['#woMenu', 'estimate'],
    ['#estimateMenu', 'lead'],
  ] as const) {
    await choose(page, menu, 'Delete');
    await yes(page);
    await expect(page).toHaveURL(new RegExp(`project/${left}/20068`));
  }
  await expect(page.getByRole('button', { name: 'Create estimate' })).toBeVisible();
});

test('a signature, a work order and its invoice that are made without network are on the server once', async ({
  page,
  context,
  appUrl,
  server,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/estimate/20036');
  // The estimate has to be on screen before the network goes, as nothing could be fetched for it
  // afterwards.
  await expect(page.locator('#estimateMenu')).toBeVisible();
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  // Without a work order the invoice tab just reports the offline mode. The same click succeeds
  // further down, after the signature and the work order.
  await page.locator('#prTabInvoice').click();
  await expectTold(page, 'You are in offline mode');

  await page.getByRole('button', { name: 'Open sign page' }).click();
  await drawSignature(page);
  // The double click must yield one signature, which is counted on the server at the end.
  await page.locator('#estimateSignConfirm').dblclick();
  await page.locator('#prTabWorkorder').click();
  await yes(page);
  await expect(page).toHaveURL(/project\/workorder/);
  await page.locator('#prTabInvoice').click();
  await yes(page);
  await expect(page.getByText('Change status of all services')).toBeVisible();
  await yes(page);
  await expect(page.getByText('Finished', { exact: true })).toBeVisible();

  await goOnline(context);
  // Waits until nothing is left to be sent; asking the server earlier could find the invoice
  // missing.
  await expect(page.locator('#usWaiting')).toBeHidden({ timeout: 60_000 });
  await expect(page.locator('#prTabInvoice')).toContainText('(1)');
  const office = await new Office(server.port, 'olivia.hart').signIn();
  // Read in a session of its own, so the counts are the server's and not those the page keeps.
  // More than one invoice or signature file would mean that something was sent twice.
  const { estimate } = await office.ask<{ estimate: Estimate }>('/project/details/20036');
  expect(estimate.invoices).toHaveLength(1);
  expect(estimate.files.filter((path) => path.includes('signature'))).toHaveLength(1);
});
