/*
 * Checks that a decision taken on an outdated screen is met with a question, a refusal or a notice
 * that tells the present state. The tests load a page, often open a dialog on it, and only then
 * let the colleague change the record through the server; done earlier, the page would already
 * know. Afterwards they compare what the page shows with what the server holds, which projectOf
 * reads afresh. In some tests the change waits without network and is compared with the office's
 * data when it is finally sent.
 */
import type { Page } from '@playwright/test';
import type { Estimate } from '../../server/estimates/records.ts';
import { answer, expect, expectTold, offlineNote, settled, signIn, test } from '../fixtures.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';
import { StoryOffice } from '../offline/chaos/office.ts';

// Olivia has a project on the screen; Marcus goes on with it at the same time.

const press = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).last().click();
/**
 * The role "dialog" does not match an alertdialog, so tests can check separately that the form has
 * closed and that a question is open.
 */
const question = (page: Page) => page.getByRole('alertdialog');

/**
 * Gives undefined for a lead without an estimate. Callers that go on with "!" must have made sure
 * that there is one.
 */
const projectOf = async (office: Office, lead: number) =>
  (await office.ask<{ estimate?: Estimate }>(`/project/details/${lead}`)).estimate;

/** Confirms a new estimate for a lead at once, over 508.50 with tax. */
async function sell(office: Office, lead_id: number): Promise<Estimate> {
  // With 13% tax, 450 becomes 450 × 1.13 = 508.50, the sum that the questions quote.
  const estimates_service = [{ service_id: 101, service_price: 450 }];
  await office.ask('/workorder/create_force', { lead_id, estimates_service });
  // The estimate is read again after the sale, so that it comes with its new work order.
  return (await projectOf(office, lead_id))!;
}

/**
 * Uses nothing but the work order, which must exist. Callers look for the project's invoice
 * afterwards, so they have to read the project again.
 */
async function finish(office: Office, { workorder }: Estimate): Promise<void> {
  const change = { workorder_id: workorder!.id, workorder_status_id: 0 };
  await office.ask('/workorders/update_status', change);
}

test('a lead that was sold since is neither put back nor deleted without a word', async ({
  page,
  company,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/lead/list');
  const menu = (lead: number) => page.locator(`#leadListItemMenu${lead}-L`);
  await menu(20068).click();
  await press(page, 'Change status');
  await sell(marcus, 20068);
  await page.getByLabel('Follow up').check();
  await press(page, 'Apply');
  // The dialog was opened while the lead was unsold. The question must therefore name the new
  // status and everything that would be deleted along with the change.
  await expect(question(page)).toContainText(
    /status is now: Estimated.*deletes: Estimate 20068-E \(\$\s508\.50\), Workorder 20068-W\./,
  );
  await press(page, 'No');
  // the list has no estimated leads, and shows what is true now
  await expect(page.getByRole('dialog')).toBeHidden();
  await expect(menu(20068)).toBeHidden();

  // Here the sale comes before the menu is opened, but the list on the screen was loaded earlier
  // and doesn't know of it.
  await sell(marcus, 20058);
  await menu(20058).click();
  await press(page, 'Delete');
  await expect(question(page)).toContainText(
    'delete this Lead? The status is now: Estimated. This also deletes: Estimate 20058-E ($ 508.50), Workorder 20058-W.',
  );
  await press(page, 'No');
  // Both questions were answered with No, so both leads must still have their work orders on the
  // server.
  for (const lead_id of [20068, 20058])
    expect(await projectOf(marcus, lead_id)).toMatchObject({ workorder: { lead_id } });
});

/** Confirms the estimate 20046-E, and plans its work for May 6, 2031. */
async function confirmAndPlan(office: StoryOffice): Promise<void> {
  // Confirming comes first because it brings about the work order, whose id the job needs. The
  // project is read only after that.
  await office.ask('/estimates/update_status', { estimate_id: 30045, status_id: 6 });
  const { workorder, estimates_service } = (await projectOf(office, 20046))!;
  // Ties the job to the estimate's first line alone. Lines added later are in no job, which is
  // what several notices below depend on.
  const line = { workorder_id: workorder!.id, estimate_service_id: estimates_service[0]!.id };
  await office.addJob(await office.addCrew('Elm Street'), 8, line);
}

/** Opens that estimate in the editor once its work is planned. */
async function editPlanned(page: Page, port: number): Promise<void> {
  // The planning is finished before the page is opened, so the editor loads the estimate with its
  // visits already there.
  await confirmAndPlan(await new StoryOffice(port, 'marcus.lind').signIn());
  await signIn(page, 'olivia.hart');
  const ids = 'client_id=10046&lead_id=20046&estimate_id=30045';
  await page.goto(`/estimator/estimate/create?type=estimate&${ids}`);
}

// The status dialog is opened first and the estimate confirmed and planned behind it. Going back
// to "Sent" would now delete a work order and a visit, so the question has to list both.
test('an estimate that was confirmed since loses its work order and its visits only after a yes', async ({
  page,
  company,
}) => {
  const marcus = await new StoryOffice(company.port, 'marcus.lind').signIn();
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/estimate/20046');
  await page.locator('#estimateStatus').click();
  await confirmAndPlan(marcus);

  await page.getByRole('radio', { name: 'Sent', exact: true }).check();
  await press(page, 'Apply');
  await expect(question(page)).toContainText(
    /now: Confirmed.*deletes: Workorder 20046-W, Jobs \(05\/06\/2031\)/,
  );
  await press(page, 'Yes');
  await expect(page.locator('#estimateStatus')).toHaveText('Sent');
  // The estimate itself must still exist; just its work order is gone.
  expect((await projectOf(marcus, 20046))!.workorder).toBeUndefined();
});

test('whoever puts work on hold is told for which days its crews are still planned', async ({
  page,
  company,
}) => {
  await confirmAndPlan(await new StoryOffice(company.port, 'marcus.lind').signIn());
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/workorder/20046');
  await page.locator('#woStatus').click();
  await page.getByRole('radio', { name: 'On hold' }).check();
  await press(page, 'Apply');
  await expectTold(page, 'Crews are still planned for this work: 05/06/2031');
});

// Registers the same steps twice, with and without network. The title differs by one word, since
// test titles in a file must be unique.
for (const isOnline of [true, false])
  test(`whoever deletes planned work from its estimate is told for which day its crew is still planned, ${isOnline ? 'with' : 'without'} network`, async ({
    page,
    company,
    context,
    appUrl,
  }) => {
    await editPlanned(page, company.port);
    await expect(page.locator('estimate-line').first()).toBeVisible();
    // The editor must have loaded what it needs before the network goes, or the steps without
    // network could fail for want of data.
    await settled(page);
    if (!isOnline) await goOffline(context, appUrl);
    // The line deleted is the one the crew is planned for, and "Stump grinding" takes its place.
    // That calls for two notices: the new line is in no job, and the crew is still planned.
    await page.locator('#estimateLineMenu0').click();
    await press(page, 'Delete');
    await answer(page, 'Yes');
    await page.getByRole('button', { name: 'Stump grinding' }).click();
    await page.locator('#servSave').click();
    await page.locator('#estimateSubmit').click();
    // Without network too, the estimate must be shown as updated at once. The notices are looked
    // for after the network has returned.
    await expect(page.locator('estimate-navigate strong')).toContainText('is updated');
    if (!isOnline) await goOnline(context);
    await expectTold(page, "Not in the crews' planned jobs yet: Stump grinding (05/06/2031)");
    await expectTold(page, 'Crews are still planned for this work: 05/06/2031');
  });

test('whoever changes or finishes planned work is told if its jobs lack a line, or have none left to do', async ({
  page,
  company,
}) => {
  await editPlanned(page, company.port);
  await page.getByRole('button', { name: 'Stump grinding' }).click();
  await page.locator('#servSave').click();
  await page.locator('#estimateSubmit').click();
  await expectTold(page, "Not in the crews' planned jobs yet: Stump grinding (05/06/2031)");

  await page.goto('/estimator/client/project/workorder/20046');
  await page.locator('#serviceToogle0').click();
  await page.locator('#serviceStatus0').click();
  await page.getByRole('radio', { name: 'Declined' }).check();
  await press(page, 'Apply');
  const needless = 'Crews are still planned for this work: 05/06/2031';
  await expectTold(page, needless);

  // the client takes the other line after all, which no crew knows of
  const stump = async (status: string) => {
    // Reloading clears earlier notices from the screen, so the one expected afterwards must be
    // new.
    await page.reload();
    await page.locator('#serviceToogle1').click();
    await page.locator('#serviceStatus1').click();
    await page.getByRole('radio', { name: status, exact: true }).check();
    await press(page, 'Apply');
    await expect(page.getByRole('dialog')).toBeHidden();
  };
  // The line is declined first so that setting it to "New" is a real change, which then brings the
  // notice.
  await stump('Declined');
  await stump('New');
  await expectTold(page, "Not in the crews' planned jobs yet: Stump grinding (05/06/2031)");

  // The notice expected at the end has the same words as an earlier one. After the reload it can't
  // be mistaken for that.
  await page.reload();
  await page.locator('#woStatus').click();
  await page.getByRole('radio', { name: 'Finished' }).check();
  await press(page, 'Apply');
  await answer(page, 'Yes');
  await expectTold(page, needless);
});

test('with a work order go its invoices, but not those that money was paid on, and nothing without network', async ({
  page,
  context,
  company,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/workorder/20041');
  await page.locator('#woStatus').click();
  await page.getByRole('radio', { name: 'On hold' }).check();
  await expect(page.locator('app-alert-wrapper')).toBeAttached(); // it loads in idle time
  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  await press(page, 'Apply');
  await expectTold(page, 'You are in offline mode');
  await press(page, 'Cancel');
  // The change was turned down, not stored for later: nothing may be waiting when the network
  // returns.
  await expect(page.locator('#usWaiting')).toBeHidden();
  await context.setOffline(false);
  await expect(offlineNote(page)).toBeHidden();
  // what is still on its way would tell the user of the change
  await settled(page);

  const choose = async (entry: string) => {
    await page.locator('#woMenu').click();
    await press(page, entry);
  };
  // The colleague finishes the work order while the page still shows the old state. The question
  // must then name the invoice that has come about since.
  await finish(marcus, (await projectOf(marcus, 20041))!);
  await choose('Delete');
  await expect(question(page)).toContainText(
    'The status is now: Finished. This also deletes: Invoice 20041-I ($ 1,090.45).',
  );
  await press(page, 'No');
  // the screen shows by then what the question has told
  await expect(page.locator('#prTabInvoice')).toHaveText('Invoices (1)');

  const { estimate_id, invoices } = (await projectOf(marcus, 20041))!;
  // A payment of 5 towards 1,090.45 is enough: the deletion is now refused outright, and no
  // question offers to go on.
  const invoice = { estimate_id, invoice_id: invoices[0]!.id, amount: 5, type: 'invoice' };
  // The list of payments travels as a JSON string within the request, and the amount is given both
  // there and for the whole payment.
  await marcus.ask('/projects/process-payment', {
    ...{ client_id: 10041, amount: 5, payment_method_int: 1, projects: JSON.stringify([invoice]) },
  });
  await choose('Delete');
  await expect(page.getByText('Invoice 20041-I ($ 1,090.45): It has payments')).toBeVisible();
  await expect(question(page)).toBeHidden();
});

test('whoever confirms an estimate, deletes an invoice or says that it was sent hears what a colleague has made of it', async ({
  page,
  company,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  await signIn(page, 'olivia.hart');
  const choose = async (status: string) => {
    await page.getByRole('radio', { name: status, exact: true }).check();
    await press(page, 'Apply');
  };
  await page.goto('/estimator/client/project/estimate/20046');
  await page.locator('#estimateStatus').click();
  const discount = { discount_amount: 95, discount_percents: 0 };
  // The discount arrives while the status dialog is open. It leaves 800 before tax, and 800 × 1.13
  // gives the 904.00 in the question.
  await marcus.ask('/estimates/updateDiscount', { estimate_id: 30045, ...discount });
  await choose('Confirmed');
  await expect(question(page)).toContainText('total with tax is now: $ 904.00.');
  await press(page, 'No');
  await expect(page.locator('.sums')).toContainText('$ 904.00');
  // Answering No keeps the status, though the sums on the page are already the new ones.
  await expect(page.locator('#estimateStatus')).toHaveText('New');

  const { estimate_id, workorder } = await sell(marcus, 20068);
  await finish(marcus, { workorder } as Estimate);
  // The estimate that sell returned is older than the invoice, so the project is read again to get
  // the invoice's id.
  const { id } = (await projectOf(marcus, 20068))!.invoices[0]!;
  await page.goto(`/estimator/client/project/invoice/20068/${id}`);
  await expect(page.locator('#invoiceStatus')).toHaveText('New');
  await settled(page);
  // The menu is opened before the colleague changes the status, so "Delete" is chosen on an
  // invoice that still looks new.
  await page.locator('#invoiceMenu').click();
  await marcus.ask('/invoices/update_status', { id, status_id: 3 });
  await press(page, 'Delete');
  await expect(question(page)).toContainText('The status is now: Overdue.');
  await press(page, 'No');
  // The filter on "Overdue" makes the click wait until the page has taken over the status that the
  // question told.
  await page.locator('#invoiceStatus', { hasText: 'Overdue' }).click();
  // Pays the full 508.50 while the status dialog is open, so "Sent" would now replace "Paid".
  const invoice = { estimate_id, invoice_id: id, amount: 508.5, type: 'invoice' };
  await marcus.ask('/projects/process-payment', {
    ...{ client_id: 10036, amount: 508.5, payment_method_int: 1 },
    projects: JSON.stringify([invoice]),
  });
  await choose('Sent');
  await expect(question(page)).toContainText('The status is now: Paid.');
  await press(page, 'No');
  await expect(page.locator('#invoiceStatus')).toHaveText('Paid');
});

test('work that is sold after the user has looked is not invoiced without a word, nor after a time without network', async ({
  page,
  context,
  appUrl,
  company,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  // Each call adds 100 before tax, which is 113 with it. The total goes from 1,090.45 to 1,203.45
  // and, after the second call, to 1,316.45.
  const add = async (service_name: string) => {
    const line = { service_name, service_price: 100, is_additional_work: true };
    const added = { estimate_id: 30040, estimates_service: [line] };
    await marcus.ask('/estimatesservices/add_additional_services', added);
  };
  const invoices = async () => (await projectOf(marcus, 20041))!.invoices;
  const changed = page.getByRole('dialog', { name: 'This has changed since you saw it' });
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/workorder/20041');
  await page.locator('#woStatus').click();
  await page.getByRole('radio', { name: 'Finished' }).check();
  await add('Extra limb');
  await press(page, 'Apply');
  await press(page, 'Yes');
  // The flag s lets the dots run across line breaks, so the added line, the old total and the new
  // total are checked in this order.
  await expect(changed).toContainText(/Extra limb\s\$\s100\.00.*1,090\.45.*1,203\.45/s);
  await press(page, 'Cancel');
  await expect(page.locator('.sums')).toContainText('$ 1,203.45');
  // Cancelling must leave the server without an invoice, while the page already shows the new
  // total.
  expect(await invoices()).toEqual([]);

  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await page.locator('#prTabInvoice').click();
  await press(page, 'Yes');
  await expect(page.getByText('Change status of all services')).toBeVisible();
  await press(page, 'Yes');
  await expect(page.locator('#woStatus')).toHaveText('Finished');
  // Added while the user's invoice is waiting to be sent, so the change is outdated by the time it
  // reaches the server.
  await add('Second limb');
  await goOnline(context);
  await page.locator('#usWaiting', { hasText: 'Not saved' }).click();
  await expect(page.getByRole('dialog')).toContainText('now Second limb $ 100.00');
  // The held-back change must not have made an invoice before the user decides.
  expect(await invoices()).toEqual([]);
  await page.getByRole('button', { name: /^What counts/ }).click();
  await press(page, 'Go on all the same');
  await expect(page.locator('#usWaiting')).toBeHidden();
  // Exactly one invoice is expected. Its total covers both added limbs, so it is made from the
  // work as it stands now, not as it was when the user agreed.
  expect(await invoices()).toMatchObject([{ calculate: { total_with_tax: 1316.45 } }]);
});

test('an estimate that was declined since is not confirmed, nor after a time without network', async ({
  page,
  context,
  appUrl,
  company,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  // Declines by default. The same helper called with 1 later puts the estimate back to "New" for
  // the second half.
  const decline = (status_id = 4) =>
    marcus.ask('/estimates/update_status', { estimate_id: 30045, status_id });
  const status = async () => (await projectOf(marcus, 20046))!.status;
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/estimate/20046');
  await expect(page.locator('#estimateStatus')).toHaveText('New');
  // what is still on its way would tell the user of the change
  await settled(page);
  await decline();
  await page.locator('#prTabWorkorder').click();
  await press(page, 'Yes');
  const changed = page.getByRole('dialog', { name: 'This has changed since you saw it' });
  await expect(changed).toContainText(/Status.*New.*now.*Declined/s);
  await press(page, 'Cancel');
  await expect(page.locator('#estimateStatus')).toHaveText('Declined');

  await decline(1);
  await page.reload();
  await expect(page.locator('#estimateStatus')).toHaveText('New');
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await page.locator('#prTabWorkorder').click();
  await press(page, 'Yes');
  // Without network the work order is shown at once, as if the confirmation had gone through. The
  // colleague declines only after this.
  await expect(page).toHaveURL(/project\/workorder/);
  await decline();
  await goOnline(context);
  await expect(page.locator('#usWaiting')).toContainText('Not saved');
  // When the change is held back, the page must give up its provisional state and show the
  // office's decision, as the server has it.
  await expect(page.locator('#estimateStatus')).toHaveText('Declined');
  expect(await status()).toBe(4);
  await page.locator('#usWaiting').click();
  await page.getByRole('button', { name: /^What counts/ }).click();
  // After this explicit choice the waiting confirmation overrides the decline, and the status goes
  // from 4 to 6.
  await press(page, 'Go on all the same');
  await expect(page.locator('#usWaiting')).toBeHidden();
  await expect(page.locator('#estimateStatus')).toHaveText('Confirmed');
  expect(await status()).toBe(6);
});

test('a confirmation whose answer was lost does not undo what the office has decided since', async ({
  page,
  company,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  const status = async () => (await projectOf(marcus, 20046))!.status;
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/estimate/20046');
  let isBad = true;
  // While isBad holds, the request is carried out on the server but its answer is dropped. The
  // page sees a failed request although the estimate is confirmed.
  await page.route('**/estimates/update_status', async (route) => {
    // The request is sent to the server's own port, where the path begins with /app.
    const url = `http://127.0.0.1:${company.port}/app/estimates/update_status`;
    if (isBad) await route.fetch({ url });
    return isBad ? route.abort() : route.continue();
  });
  await page.locator('#prTabWorkorder').click();
  await press(page, 'Yes');
  await expect(page.locator('#usWaiting')).toContainText(/Waiting to be sent\s*1/);
  await expect.poll(status).toBe(6);
  // Has to come after the poll has seen 6. Otherwise the first confirmation could arrive later and
  // overwrite the 5.
  await marcus.ask('/estimates/update_status', { estimate_id: 30045, status_id: 5 });
  isBad = false;
  // The page sends the change again in its own time, hence the long wait. The repeat must end as
  // "Not saved" and leave the office's status 5 in place.
  await expect(page.locator('#usWaiting')).toContainText('Not saved', { timeout: 60_000 });
  expect(await status()).toBe(5);
});
