/*
 * Checks what happens to the sums of an estimate and the dates of an invoice when a colleague
 * changes them while the user has a dialog open. Most steps open the dialog, let the colleague
 * write to the server, and then apply the user's entry. Changes to different fields are merged,
 * changes to the same field lead to a question, and a total that has moved is shown before
 * anything is saved. The steps share one project and build on each other: the discount, tax and
 * signature that one step leaves behind decide the sums that the next ones expect, so they cannot
 * be reordered or run alone.
 */
import type { Estimate } from '../../server/estimates/records.ts';
import type { Invoice } from '../../server/clients/invoices/records.ts';
import { answer, expect, settled, signIn, test } from '../fixtures.ts';
import { showNextMonth } from '../formengine/calendar.ts';
import { Office } from '../office.ts';

/** The smallest possible PNG picture, in Base64. */
const PIXEL =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

const PROJECT = '/estimator/client/project';

test('what a colleague changes of an invoice’s dates, a discount or a tax stays as it is', async ({
  page,
  companyPort,
}) => {
  const marcus = await new Office(companyPort, 'marcus.lind').signIn();
  // Reads the project from the server at each call, so the checks do not depend on what the page
  // has cached.
  const details = (lead: number) =>
    marcus.ask<{ estimate: Estimate; invoices: Invoice[] }>(`/project/details/${lead}`);
  const { estimate_id } = (await details(20043)).estimate;
  const sums = page.locator('.sums');
  const dialog = page.getByRole('dialog');
  const apply = dialog.getByRole('button', { name: 'Apply' });
  await signIn(page, 'olivia.hart');
  await page.goto(`${PROJECT}/estimate/20043`);

  await test.step('a comment on the discount', async () => {
    await sums.getByRole('button', { name: 'Discount' }).click();
    // With discount_percents at 1 the amount is a percentage, here 15%; with 0, as further down,
    // it is a sum of money.
    const discount = { estimate_id, discount_amount: 15, discount_percents: 1 };
    await marcus.ask('/estimates/updateDiscount', discount);
    await dialog.getByRole('textbox', { name: 'Comment' }).fill('Good neighbours');
    await apply.click();
    await expect(sums).toContainText('Discount (15%)');
    // the sums may have shown the colleague's discount before
    const saved = async () => (await details(20043)).estimate.discount;
    const both = { discount_amount: 15, discount_comment: 'Good neighbours' };
    await expect.poll(saved).toMatchObject(both);
  });

  await test.step('a tax that is included', async () => {
    await sums.getByRole('button', { name: 'Tax (13%)' }).click();
    // The dialog was opened with the 13% tax. Ticking the box must change nothing but the
    // inclusion, and must not bring back the old tax over the colleague's 5%.
    await marcus.ask('/estimates/updateTax', { estimate_id, inclTax: 0, disabled: 'GST (5%)' });
    await dialog.getByLabel('Tax included').check();
    await apply.click();
    await expect(sums).toContainText('Tax (5%)');
    const saved = async () => (await details(20043)).estimate;
    await expect.poll(saved).toMatchObject({ tax_name: 'GST', estimate_hst_disabled: 2 });
  });

  await test.step('both discounts', async () => {
    await sums.getByRole('button', { name: 'Discount' }).click();
    const discount = { estimate_id, discount_amount: 90, discount_percents: 0 };
    await marcus.ask('/estimates/updateDiscount', discount);
    // Both have now changed the amount itself, so it cannot be merged. The dialog was opened while
    // the discount was 15%, so the 20 is also a percentage, and the question offers 20% against
    // the colleague's $ 90.00.
    await dialog.locator('#discountAmount').fill('20');
    await apply.click();
    const question = page.getByRole('radiogroup', { name: 'Discount' });
    await expect(question).toContainText('20%');
    await question.getByText('$ 90.00').click();
    await page.locator('#applyBtn').click();
    await expect(sums).toContainText('- $ 90.00');
  });

  await test.step('a discount on lines of which the client has declined one since', async () => {
    const { id } = (await details(20043)).estimate.estimates_service[1]!;
    const setStatus = (estimates_services_status_id: number) =>
      marcus.ask('/estimatesservices/update_status', {
        estimates_services_id: id,
        estimates_services_status_id,
      });
    await sums.getByRole('button', { name: 'Discount' }).click();
    await setStatus(1);
    await dialog.locator('#discountAmount').fill('50');
    await apply.click();
    // The lines add up to 2,040, and the tax is included since the step before last. With the new
    // discount the user expects 2,040 - 50 = 1,990. The declined line is worth 220, so the total
    // is now 1,820 - 50 = 1,770.
    await expect(dialog.last()).toContainText('Total with taxyou saw$ 1,990.00now$ 1,770.00');
    await dialog.getByRole('button', { name: 'Cancel' }).click();
    expect((await details(20043)).estimate.discount.discount_amount).toBe(90);
    // Takes the line back into the estimate, because the sums in the later steps count on the full
    // 2,040.
    await setStatus(0);
    await page.reload();
    await settled(page); // the screen knows no later answer of the client
  });

  await test.step('a discount after the client has signed', async () => {
    await sums.getByRole('button', { name: 'Discount' }).click();
    const data = `data:image/png;base64,${PIXEL}`;
    await marcus.ask('/estimates/confirm', { lead_id: 20043, data, is_email: 0, emails: [] });
    await dialog.locator('#discountAmount').fill('50');
    await apply.click();
    await expect(dialog.last()).toContainText('The client has signed this estimate');
    await dialog.getByRole('button', { name: 'Cancel' }).click();
    await expect(sums).toContainText('- $ 90.00');
  });

  await test.step('one question, with the sums of now, when a colleague has changed what the client signed', async () => {
    await sums.getByRole('button', { name: 'Discount' }).click();
    await marcus.ask('/estimates/updateTax', { estimate_id, inclTax: 0, disabled: 'GST (5%)' });
    await dialog.locator('#discountAmount').fill('50');
    await apply.click();
    // The colleague has just taken the tax out of the prices, so 5% is added on top. The 90
    // discount gives 1,950 × 1.05 = 2,047.50 and the new one 1,990 × 1.05 = 2,089.50. Both sides
    // must use the new tax, or the question would mix its effect with that of the discount.
    await expect(dialog.last()).toContainText('$ 2,047.50 → $ 2,089.50');
    await dialog.getByRole('button', { name: 'Cancel' }).click();
    await expect(sums).toContainText('$ 2,047.50');
  });

  await test.step('a line that is declined after that', async () => {
    // The 1 in these ids is the place of the line, the same one that estimates_service[1] reads
    // below.
    await page.locator('#serviceToogle1').click();
    await page.locator('#serviceStatus1').click();
    await dialog.getByRole('radio', { name: 'Declined' }).check();
    await apply.click();
    await expect(page.getByRole('alertdialog')).toContainText('signed this estimate');
    await answer(page, 'No');
    // The refusal closes the alert but leaves the status dialog open. The alert has the role
    // alertdialog, which the locator for dialog does not match.
    await dialog.getByRole('button', { name: 'Cancel' }).click();
    expect((await details(20043)).estimate.estimates_service[1]!.service_status).toBe(0);
  });

  await test.step('a discount since an invoice was begun', async () => {
    await page.locator('#prTabWorkorder').click();
    await page.locator('#woMenu').click();
    await page.getByRole('button', { name: 'Create partial invoice' }).click();
    await dialog.getByRole('button', { name: 'All' }).click();
    const discount = { estimate_id, discount_amount: 200, discount_percents: 0 };
    await marcus.ask('/estimates/updateDiscount', discount);
    const create = dialog.getByRole('button', { name: 'Create' });
    // The first click creates nothing, as the discount has grown from 90 to 200 since the dialog
    // was opened: 2,040 - 90 = 1,950 becomes 2,040 - 200 = 1,840. The second click accepts the new
    // sum.
    await create.click();
    await expect(page.getByText('$ 1,950.00 → $ 1,840.00')).toBeVisible();
    expect((await details(20043)).estimate.invoices).toEqual([]);
    await create.click();
    await expect(dialog).toBeHidden();
    const [invoice] = (await details(20043)).estimate.invoices!;
    expect(invoice!.calculate).toMatchObject({ sum_for_services: 1840 });
  });

  await test.step('the dates of an invoice', async () => {
    const invoice = async () => (await details(20014)).estimate.invoices!.at(-1)!;
    const { id, date_created } = await invoice();
    await page.goto(`${PROJECT}/invoice/20014/${id}`);
    await page.locator('#invoiceDate2 button').click();
    // A date without a time is parsed as midnight UTC and written back in UTC, so the time zone of
    // the machine cannot shift the day: 2026-03-01 gives 2026-02-28.
    const earlier = new Date(Date.parse(date_created.slice(0, 10)) - 24 * 3600_000);
    const day = earlier.toISOString().slice(0, 10);
    // Sent while the calendar for the due date is open, so the page still holds the old creation
    // date when it saves.
    await marcus.ask('/invoices/saveDate', { id, date_created: day });
    await showNextMonth(page);
    // The pattern covers the whole text of the cell, so that no other cell containing these digits
    // is clicked.
    await page
      .getByRole('gridcell')
      .filter({ hasText: /^\s*15\s*$/ })
      .click();
    await expect.poll(async () => (await invoice()).due_date).toMatch(/-15$/);
    expect((await invoice()).date_created).toContain(day);
    await expect(page.locator('#invoiceDate1')).toContainText(`/${day.slice(8)}/`);
  });
});
