/*
 * Follows one piece of work through the whole business, from the lead to the paid invoice, with
 * two people in two browser contexts. The office user takes the lead, prices and signs the
 * estimate and books the crew; the crew member then does the job on a phone; the office user makes
 * the invoice and takes the payment. The helpers depend on the page that the one before leaves
 * open, so their order is fixed. At the end the server's books, the job, the notes, the dashboard
 * and the search are compared with what was entered.
 */
import type { Page } from '@playwright/test';
import { Books } from './clients/books.ts';
import { drawSignature, drawOn } from './estimates/signature.ts';
import { todaysJobs } from './fieldwork/jobs.ts';
import { answer, expect, signIn, test } from './fixtures.ts';
import { add, photo } from './media/strip.ts';

const CLIENT = 'Astrid Nyberg';
const WORK = ['Tree removal', 'Stump grinding'];

async function choose(page: Page, name: string, option: string): Promise<void> {
  // Takes the last field of that name, since a dialog opened later may repeat one that is already
  // on the page.
  await page.getByRole('combobox', { name, exact: true }).last().click();
  await page.keyboard.type(option);
  await page.getByRole('option', { name: option }).first().click();
}

/** Makes a lead, and gives the project's number. */
async function takeLead(page: Page): Promise<number> {
  await page.locator('#usPlus').click();
  await page.locator('#usCreateLead').click();
  await choose(page, 'Client', CLIENT);
  await choose(page, 'Referred by', 'Website');
  await page.getByLabel('Lead description').fill('The old ash leans over the roof');
  await add(page.locator('photos'), await photo(page, 'ash.jpg'));
  await page.locator('#formButton_createLeadCreate').click();
  // Waits for the address of the new lead, because its last part is the result: a path ending in
  // lead/20080 gives 20080.
  await expect(page).toHaveURL(/project\/lead\/\d+$/);
  return Number(page.url().split('/').pop());
}

async function price(page: Page, name: string, amount: string): Promise<void> {
  await page.getByRole('button', { name, exact: true }).click();
  await page.locator('#servTotal').click();
  await page.keyboard.type(amount);
  await page.locator('#servSave').click();
  await expect(page.locator('#estimateSubmit')).toBeVisible();
}

/** Books the work into the free hour of Diego's crew. */
async function book(page: Page): Promise<void> {
  await page.locator('#prTabWorkorder').click();
  // The requirement must be saved before the job is booked, as the job later has to ask for the
  // safety form. The wait begins before the switch is set, so that a quick answer is not missed.
  const isAsked = page.waitForResponse('**/workorders/change_require_forms');
  await page.getByRole('switch', { name: 'Require start form' }).check();
  await isAsked;
  await page.locator('#woSchedule').click();
  // The test looks for the job in this same first column again when it returns to the schedule.
  const crew = page.locator('crew-column').first();
  await crew.getByRole('button', { name: '12:00 PM', exact: true }).click();
  for (const name of WORK) await page.getByRole('checkbox', { name }).check();
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(crew.getByText(CLIENT)).toBeVisible();
}

/** Clocks Diego out and in again, after a lunch break. */
async function clockIn(page: Page): Promise<void> {
  await page.getByRole('link', { name: 'User profile' }).click();
  await page.getByRole('button', { name: 'Clock out' }).click();
  await page.getByRole('button', { name: 'Clock in' }).click();
  await expect(page.getByRole('button', { name: 'Clock out' })).toBeVisible();
}

async function work(page: Page): Promise<void> {
  const state = page.locator('#jobStatus');
  await page.getByRole('link', { name: 'Agenda' }).click();
  await page.getByRole('link', { name: CLIENT }).click();
  await expect(state).toHaveText('Scheduled');
  await page.locator('#jobRide').click();
  await answer(page, 'Yes');
  const message = page.getByRole('dialog');
  await message.getByLabel('Send email').uncheck();
  await message.getByLabel('Send SMS').check();
  // Sending the message also opens a new window with the route. It is awaited from before the
  // click and then closed, so that the work goes on in the first page.
  const route = page.waitForEvent('popup');
  await message.getByRole('button', { name: 'Send', exact: true }).click();
  await (await route).close();
  await expect(state).toHaveText('On my way');

  await page.locator('#jobStartWork').click();
  // This form appears because a start form was required when the job was booked; the job is in
  // progress only after it has been sent.
  await page.getByLabel('Likelihood').selectOption('1 Rare');
  await page.getByLabel('Severity').selectOption('5 Fatal');
  await drawOn(page.locator('.formio-component-signature canvas'));
  await page.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(state).toHaveText('In progress');

  await page.locator('#jobFinishWork').click();
  await page.getByLabel('Work is done').check();
  await page.getByLabel('Job report note').fill('Raked and swept');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByText('What to do next?')).toBeVisible();
}

async function invoice(page: Page): Promise<void> {
  await page.locator('#prTabInvoice').click();
  // The two questions come one after the other. Waiting for the text of each makes sure that the
  // second Yes does not go to the first question.
  for (const question of ['create a new Invoice', 'Change status of all services']) {
    await expect(page.getByText(question)).toBeVisible();
    await answer(page, 'Yes');
  }
  await expect(page).toHaveURL(/project\/invoice\/\d+\/\d+$/);
}

async function payByCard(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Add payment' }).click();
  await choose(page, 'Payment method', 'Credit card');
  await choose(page, 'Payment account', 'Tree services');
  await page.getByRole('button', { name: 'Add credit card' }).click();
  const save = page.frameLocator('#addCreditIframe').getByRole('button', { name: 'Save card' });
  // the dialog grows with its page, and the first click may miss; one that is slow has closed it
  await expect(async () => {
    // If an earlier click did work, the button has gone with its frame and this one fails. The
    // error is swallowed, and the count below decides whether another try is needed.
    await save.click({ timeout: 1000 }).catch(() => undefined);
    await expect(page.locator('#addCreditIframe')).toHaveCount(0);
  }).toPass();
  // Clicks twice as an impatient user would. The books are later expected to hold exactly one
  // payment, so the second click must not pay again.
  await page.getByRole('dialog').getByRole('button', { name: 'Add payment' }).dblclick();
  await expect(page.locator('#invoiceStatus')).toHaveText('Paid');
}

test(
  "a client's call becomes a paid invoice in one day, and nobody reloads the app",
  { tag: '@wide' },
  async ({ page: olivia, browser, baseURL, storageState, company, companyPort }) => {
    test.setTimeout(240_000);
    // A separate context gives the crew member a session, a screen size and a touch screen of
    // their own. The location is granted in advance, so no permission prompt can hold up the job.
    const phone = await browser.newContext({
      ...{ baseURL, storageState, viewport: { width: 390, height: 844 }, hasTouch: true },
      ...{ permissions: ['geolocation'], geolocation: { latitude: 44.6, longitude: -79.4 } },
    });
    const diego = await phone.newPage();
    await signIn(diego, 'diego.ramos');
    await signIn(olivia, 'olivia.hart');
    for (const page of [diego, olivia]) {
      // Leaves a mark on the window object, which a reload would wipe out. Finding it at the end
      // proves that both pages have lived through the day without one.
      await page.evaluate(() => Object.assign(window, { isSamePage: true }));
    }

    const project = await takeLead(olivia);
    await olivia.locator('#prTabEstimate').click();
    await answer(olivia, 'Yes');
    await price(olivia, WORK[0], '600');
    await price(olivia, WORK[1], '400');
    await olivia.locator('#estimateSubmit').click();
    await olivia.getByRole('button', { name: 'Sign estimate' }).click();
    await drawSignature(olivia);
    await olivia.locator('#estimateSignConfirm').click();
    await expect(olivia.locator('app-client-project-estimate')).toContainText('Confirmed');
    await book(olivia);

    await clockIn(diego);
    await work(diego);

    // from the schedule over the client to their project
    await olivia.locator('crew-column').first().getByText(CLIENT).click();
    await olivia.getByRole('button', { name: 'Projects', exact: true }).click();
    await olivia.getByText(`#${project}`).click();
    await invoice(olivia);
    await payByCard(olivia);

    // all screens agree with the server
    const { paid, due } = await (await Books.open(companyPort, project)).read();
    const [bill] = Object.keys(due).map(Number);
    // The two lines make 600 + 400 = 1,000, and 13% tax brings that to 1,130. The books must show
    // one payment of this sum and nothing left to pay on the same invoice.
    expect([paid, due]).toEqual([[[bill, 1130]], { [bill!]: 0 }]);
    // The job must carry what the crew member entered on the phone, and the id of the safety form
    // shows that it was stored with the job.
    expect(
      (await todaysJobs(company)).find(({ client_name }) => client_name === CLIENT),
    ).toMatchObject({
      ...{ event_state: 3, event_report: { ev_description: 'Raked and swept', work_done: 'yes' } },
      forms: { safety: { submission_id: expect.any(String) } },
    });
    await olivia.getByRole('button', { name: 'Notes', exact: true }).click();
    const notes = olivia.getByRole('article');
    // The notes run from the newest to the oldest: the change to Paid is at place 0, the payment
    // that caused it at place 1, and the creation of the lead comes last.
    for (const [place, text] of [
      `Invoice ${project}-I is now "Paid"`,
      `Invoice ${project}-I: $ 1,130.00 paid (Credit card)`,
    ].entries()) {
      await expect(notes.nth(place)).toContainText(text);
    }
    await expect(notes.last()).toContainText(`Lead ${project}-L was created`);
    await olivia.getByRole('link', { name: 'Dashboard' }).first().click();
    await expect(olivia.getByText('Estimates today: 2')).toBeVisible();
    // One of the two estimates counted for today is confirmed, the one signed here, which gives
    // 50%.
    await expect(olivia.locator('main')).toContainText('Confirmed 50%');
    await olivia.getByRole('link', { name: 'Global search' }).click();
    await expect(olivia.getByRole('searchbox')).toBeFocused();
    await olivia.getByRole('searchbox').fill('Nyberg');
    for (const [record, state] of [
      ...[
        ['Lead', 'Estimated'],
        ['Estimate', 'Confirmed'],
      ],
      ...[
        ['Workorder', 'Finished'],
        ['Invoice', 'Paid'],
      ],
    ]) {
      // The search must find the four records under the one project number, with the state that
      // the day has brought each of them to.
      const found = olivia.getByRole('listitem').filter({ hasText: `${record} ${project}` });
      await expect(found).toContainText(state!);
    }
    for (const page of [diego, olivia]) {
      expect(await page.evaluate(() => 'isSamePage' in window)).toBe(true);
    }
    // The test opened this context itself, so it also has to close it.
    await phone.close();
  },
);
