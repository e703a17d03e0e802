/*
 * Checks the invoices of a project, both in their list and one at a time: how dates are changed,
 * what a paid invoice still allows, and when work without an invoice is mentioned. Changes are
 * made through the page or by a second user who talks to the server directly, and a reload then
 * shows what was stored.
 */
import type { Estimate } from '../../server/estimates/records.ts';
import { expect, signIn, test } from '../fixtures.ts';
import { showNextMonth } from '../formengine/calendar.ts';
import { Office } from '../office.ts';

const PROJECT = '/estimator/client/project';

test('an invoice opens from the list of its project, and a refused date goes back', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto(`${PROJECT}/invoices/20014`);
  await expect(page.locator('.project-invoices .list-row')).toHaveCount(2);
  await expect(page.locator('.project-invoices .sums')).toContainText('$ 203.40');
  await page.getByRole('button', { name: '20014-I-2' }).click();
  await expect(page).toHaveURL(/\/project\/invoice\/20014\/\d+$/);

  const due = page.locator('#invoiceDate2 button');
  // The pattern takes the whole text of the cell, so that only the day 15 fits.
  const fifteenth = page.getByRole('gridcell').filter({ hasText: /^\s*15\s*$/ });
  const before = await due.textContent();
  const refusal = { status: false, message: 'The books are being closed' };
  await page.route('**/invoices/saveDate', (route) => route.fulfill({ json: refusal }), {
    times: 1,
  });
  // Picks the 15th of the next month as the due date and returns the body of the request this
  // sends, so that a caller can check what was posted as well as what is shown.
  const postpone = async () => {
    const sent = page.waitForRequest('**/invoices/saveDate');
    await due.click();
    await showNextMonth(page);
    await fifteenth.click();
    return (await sent).postDataJSON();
  };
  await postpone();
  await expect(page.getByText(refusal.message)).toBeVisible();
  // The refused date must not stay on the button, which shows its earlier text again.
  await expect(due).toHaveText(before!);

  // The stubbed refusal is used up, so this second attempt goes to the server.
  const taken = page.waitForResponse('**/invoices/saveDate');
  expect(await postpone()).toMatchObject({
    date_created: expect.stringMatching(/^\d{4}-\d\d-\d\d$/),
    due_date: expect.stringMatching(/^\d{4}-\d\d-15$/),
  });
  // The answer is read to its end before the reload, which could otherwise cut the saving short.
  await (await taken).finished();
  await page.reload();
  await expect(due).toContainText('/15/');

  // an invoice isn't due before its own day
  await due.click();
  for (let month = 0; month < 4; month++)
    await page.getByRole('button', { name: 'Previous month' }).click();
  await expect(fifteenth).toHaveAttribute('aria-disabled', 'true');
});

test('a paid invoice of closed books stays as it is', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto(`${PROJECT}/invoices/20003`);
  await expect(page.locator('#invoiceStatus0')).toHaveText('Paid');
  // The status has the same id whether or not it can be changed. Here it must not be a button.
  await expect(page.locator('button#invoiceStatus0')).toHaveCount(0);
  await page.locator('#invoice0').click();
  await expect(page.locator('span#invoiceStatus')).toHaveText('Paid');
  await expect(page.locator('#invoiceDate1 button')).toBeDisabled();
  await expect(page.locator('#invoiceDate2 button')).toBeDisabled();
  await page.locator('#invoiceMenu').click();
  // Seeing this entry first proves that the menu is open, without which the missing entry below
  // would mean nothing.
  await expect(page.getByRole('button', { name: 'Invoice PDF' })).toBeVisible();
  await expect(page.getByRole('button', { name: 'Change status' })).toHaveCount(0);
});

test('the invoices of a project tell which work is on none of them, once it is done', async ({
  page,
  company,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto(`${PROJECT}/invoices/20015`);
  const tab = page.locator('.project-invoices');
  await expect(tab.locator('.sums')).toContainText('Total due');
  // The project has a line without an invoice already, but it isn't mentioned while its work is
  // not done.
  await expect(tab).not.toContainText('Not on an invoice yet');

  const office = await new Office(company.port, 'marcus.lind').signIn();
  const { data } = await office.get<{ data: { estimate: Estimate } }>('/project/details/20015');
  const cabling = data.estimate.estimates_service.find((line) => !line.invoice_id)!;
  const done = { estimates_services_id: cabling.id, estimates_services_status_id: 2 };
  await office.ask('/estimatesservices/update_status', done);
  // The colleague's change was made outside this page, so the page is loaded again to get it.
  await page.reload();
  await expect(tab).toContainText('Not on an invoice yet: Steel cabling');
});
