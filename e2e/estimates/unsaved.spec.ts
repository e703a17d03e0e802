/*
 * Drives the estimate editor in a browser and checks what becomes of changes that are not saved
 * yet: they outlast a refused exit and a reload, merge with what a colleague saved in between, and
 * go away when the user agrees to drop them. The tests share one stored estimate and come to its
 * editor through the list, signed in beforehand. Prices are set in the line dialog, and the
 * totals, the questions asked and the server's own copy show the result.
 */
import type { Page } from '@playwright/test';
import type { Estimate } from '../../server/estimates/records.ts';
import { beAway } from '../device.ts';
import { answer, expect, expectTold, holdNext, signIn, test } from '../fixtures.ts';
import { Office } from '../office.ts';
import { sign } from './signature.ts';

const [ID, NO] = [30042, '20043-E'];

const due = (page: Page) => page.locator('#estimateTotalDue');
const notes = (page: Page) => page.getByLabel('Crew notes');

/** Opens the editor from the list, so that "back" leads there. */
async function openEditor(page: Page): Promise<void> {
  await page.locator('#usMenu').click();
  await page.locator('#usEstimates').click();
  await page.locator(`[id="estListMenu${NO}"]`).click();
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  await expect(notes(page)).toBeVisible();
}

/**
 * Changes the first line only, and returns once the dialog is gone, so that a following "back"
 * acts on the editor itself.
 */
async function setPrice(page: Page, price: string): Promise<void> {
  await page.locator('estimate-line').first().click();
  await page.getByLabel('Total:').fill(price);
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  // while the dialog is open, "back" closes only that
  await expect(page.getByLabel('Total:')).toBeHidden();
}

test.beforeEach(({ page }) => signIn(page, 'olivia.hart'));

test('changes of a saved estimate outlast a wrong tap and a restart, and undo nothing', async ({
  page,
  company,
}) => {
  await openEditor(page);
  await setPrice(page, '1700');
  for (const leave of [() => page.goBack(), () => page.locator('#usAgenda').click()]) {
    await leave();
    await expect(page.getByText('Leave without saving your changes?')).toBeVisible();
    await answer(page, 'No');
    await expect(page).toHaveURL(/create/);
  }

  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  // Reads the server's copy through a second user, apart from whatever the browser still holds.
  const read = async () => (await marcus.get<{ data: Estimate }>(`/estimates/fetch/${ID}`)).data;
  const { client_id, lead_id, discount, estimates_service } = await read();
  // The colleague changes the second line only. The list sent back still has the old price of the
  // first line, since 1700 exists just in the open editor.
  estimates_service[1]!.service_price = 300;
  const save = { estimate_id: ID, client_id, lead_id, discount, estimates_service };
  await marcus.ask('/estimates/save', save);
  await notes(page).fill('Beware of the dog');
  await page.reload();
  await expect(page.getByText('Your changes from last time')).toBeVisible();
  await expect(notes(page)).toHaveValue('Beware of the dog');
  // Both changes count: 1700 from the restored draft, 300 from the colleague and 240 untouched
  // make 2240, and with 13 % tax 2531.20.
  await expect(due(page)).toHaveText('$ 2,531.20');
  await page.locator('#estimateSubmit').click();
  await expect(page.locator('estimate-navigate strong')).toContainText('is updated');
  expect((await read()).estimates_service.map((line) => line.service_price)).toEqual([
    1700, 300, 240,
  ]);

  await openEditor(page);
  await notes(page).fill('Never mind');
  await page.goBack();
  await answer(page, 'Yes');
  await expect(page).toHaveURL(/list/);
  // The dropped text must not return as a draft, so the editor shows the notes of the last save.
  await openEditor(page);
  await expect(notes(page)).toHaveValue('Beware of the dog');
});

test('an estimate that the app’s end keeps from being saved is sent to those chosen for it, once it is saved', async ({
  page,
  company,
}) => {
  await openEditor(page);
  await notes(page).fill('Beware of the dog');
  await page.locator('#estimateSendEmail').check();
  await page.locator('#emailsEmailField').fill('site@example.com');
  // Set up before the click, so that the request cannot pass before anyone waits for it.
  const look = holdNext(page, '**/clients/details/*');
  await page.locator('#estimateSubmit').click();
  await look;
  await beAway(page, 11, false);
  await page.reload();
  await expect(notes(page)).toHaveValue('Beware of the dog');
  // The draft has to keep the choice to send as well as the notes, because the second submit
  // relies on it without ticking the box again.
  await expect(page.locator('#estimateSendEmail')).toBeChecked();
  await page.locator('#estimateSubmit').click();
  await expectTold(page, 'Email was successfully sent');
  expect((await company.lastMail())?.to).toContain('site@example.com');
});

test('a signed estimate says so, and asks before its total changes', async ({ page }) => {
  await page.goto(`/estimator/estimate/sign/${ID}`);
  await sign(page);
  await page.locator('#estimateSignConfirm').click();
  await expect(page).not.toHaveURL(/sign/);

  await openEditor(page);
  await expect(page.locator('#estimateSigned')).toContainText('$ 2,305.20');
  await setPrice(page, '1700');
  const question = page.getByText('The client has signed this estimate');
  await page.locator('#estimateSubmit').click();
  // The other two lines make 460. The signed total is (1580 + 460) × 1.13 = 2305.20, the new one
  // (1700 + 460) × 1.13 = 2440.80.
  await expect(question).toContainText(/2,305.20 → .*2,440.80/);
  await answer(page, 'No');
  await expect(page).toHaveURL(/create/);
  // With 1580 the total is the signed one again, so the save goes through without a question
  // although the notes have changed.
  await setPrice(page, '1580');
  await notes(page).fill('Gate code 12');
  await page.locator('#estimateSubmit').click();
  await expect(page.locator('estimate-navigate strong')).toContainText('is updated');

  await page.goto('/estimator/client/project/estimate/20043');
  await page.getByRole('button', { name: 'Discount' }).click();
  await page.locator('#discountAmount').fill('100');
  await page.getByRole('button', { name: 'Apply', exact: true }).click();
  // The discount comes off before the tax: (2040 − 100) × 1.13 = 2192.20. The project page asks
  // the same question as the editor.
  await expect(question).toContainText(/2,305.20 → .*2,192.20/);
  await answer(page, 'No');
  await expect(page.locator('client-project-calculation')).toContainText('Discount $ 0.00');
});
