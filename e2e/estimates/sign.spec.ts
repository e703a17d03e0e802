/*
 * Plays the signing of an estimate in the browser and checks what the server ends up with. Several
 * tests load the page first, cut the network, sign, and then see the signature arrive once the
 * network is back. Others let a colleague change the sum, the tax or the contact in the meantime,
 * through an Office session, to check that a signature counts only for what the client saw.
 * Waiting for a page to be loaded before going offline matters throughout, as the rest of the test
 * lives on what the device has by then.
 */
import type { Estimate } from '../../server/estimates/records.ts';
import { changeConfiguration } from '../configuration.ts';
import { beAway } from '../device.ts';
import { addressOf, todaysJobs } from '../fieldwork/jobs.ts';
import {
  answer,
  expect,
  expectTold,
  FAULT,
  holdNext,
  settled,
  signIn,
  signInByForm,
  test,
  tryAgain,
} from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';
import { drawOn, drawSignature } from './signature.ts';

// one of Olivia's, of the lead 20046, that nobody has signed yet
const estimate = 30045;

/** Reads the estimate's status from the server, and how many signatures it has. */
async function onServer(port: number, lead = 20046): Promise<[string?, number?]> {
  // Signs in apart from the page, so the answer shows the server's state and not what the page
  // believes.
  const office = await new Office(port, 'olivia.hart').signIn();
  const project = await office.ask<{ estimate?: Estimate }>(`/project/details/${lead}`);
  // A lead without an estimate gives an empty list, which differs from ['New', 0], an estimate
  // that nobody has signed. The tests use this to show that an offline save hasn't arrived yet.
  if (!project.estimate) return [];
  const { estimate_status, files } = project.estimate;
  const signatures = files.filter((path) => path.includes('signature'));
  return [estimate_status.est_status_name, signatures.length];
}

/** Gives the estimate a discount in percent. */
const takeOff = (office: Office, discount_amount: number) =>
  office.ask('/estimates/updateDiscount', {
    ...{ estimate_id: estimate, discount_amount, discount_percents: 1, discount_comment: '' },
  });

test(
  'a client reads the terms, signs, and gets the confirmed estimate',
  { tag: '@wide' },
  async ({ page, company }) => {
    await signIn(page, 'olivia.hart');
    const fetched = '**/estimates/fetch/**';
    // The first load fails on purpose, so the test begins with the page's way of trying again.
    await page.route(fetched, (route) => route.fulfill(FAULT));
    await stepTo(page, `/estimator/estimate/sign/${estimate}`);
    await tryAgain(page, fetched);
    await expect(page.locator('#estimateSignStatus')).toHaveText('New');
    await page.locator('#estimateSignItems .row').first().click();
    await expect(page.locator('#estimateSignItems .line-in')).toBeVisible();
    await page.locator('#estimateSignTerms').click();
    await expect(page.getByRole('dialog')).toContainText('This estimate holds for 30 days.');
    await page.getByRole('button', { name: 'Close' }).last().click();

    await drawSignature(page);
    // Going back with a drawn signature must ask first. "No" keeps the page, and the steps below
    // go on there.
    await page.goBack();
    await expect(page.getByText('Leave without saving your changes?')).toBeVisible();
    await answer(page, 'No');
    await page.locator('#estimateSignEmail').check();
    // Without an address the confirmation has to be refused while the mail is wanted. The next
    // click must therefore send nothing.
    await page.locator('#emailsEmailRemove0').click();
    await page.locator('#estimateSignConfirm').click();
    await expectTold(page, 'Please enter a valid email address');
    await page.locator('#emailsEmailField').fill('ada@example.com');
    // A double click is the test of repeated sending: the server must have 1 signature afterwards,
    // not 2.
    await page.locator('#estimateSignConfirm').dblclick();

    await expect.poll(() => onServer(company.port)).toEqual(['Confirmed', 1]);
    await expect.poll(async () => (await company.lastMail())?.to).toBe('ada@example.com');
    await expect(page.locator('#estimateSignConfirm')).toHaveCount(0);
  },
);

test('a signature that is given without network reaches the server', async ({
  page,
  context,
  appUrl,
  company,
}) => {
  const [job] = await todaysJobs(company);
  // What remains after the prefix is the job's own part of the address, which the signing page
  // takes at its end.
  const place = addressOf(job).replace('/fieldworker/job/', '');
  // Takes the second entry of the pair, the number of signatures. It is undefined if the lead has
  // no estimate.
  const signatures = async () => (await onServer(company.port, job.lead_id))[1];
  await company.setRights(4, { fwAdditionalWork: 1 }); // this crew sees prices
  await signInByForm(page, 'diego.ramos');
  await stepTo(page, `/fieldworker/estimate/sign/${job.estimate_id}/${place}`);
  // The sums have to be on the page before the network goes.
  await expect(page.locator('#estimateSignSums')).toContainText('Total');
  await goOffline(context, appUrl);
  await expect(page.locator('#estimateSignEmail')).toBeDisabled();
  await drawSignature(page);
  await page.locator('#estimateSignConfirm').click();
  await expectTold(page, 'An estimate successfully confirmed');
  // The page has already reported success, yet the server has nothing. The signature waits on the
  // device until the network is back.
  expect(await signatures()).toBe(0);
  await goOnline(context);
  await expect.poll(signatures).toBe(1);
});

test('an estimate shows as signed although the app has ended while the signature was being sent', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await stepTo(page, `/estimator/estimate/sign/${estimate}`);
  await drawSignature(page);
  // Catches the request and never lets it go on, so the first attempt doesn't reach the server.
  const lost = holdNext(page, '**/estimates/confirm');
  await page.locator('#estimateSignConfirm').click();
  await lost;
  // Has to be set before the reload, because the app sends the signature again by itself when it
  // starts.
  const repeat = holdNext(page, '**/estimates/confirm');
  await page.reload();
  // The status stays "New" as long as the repeated request is held. After its release it changes
  // without another reload.
  await expect(page.locator('#estimateSignStatus')).toHaveText('New');
  await (await repeat).continue();
  await expect(page.locator('#estimateSignStatus')).toHaveText('Confirmed');
});

test('an estimate that was just saved is signed, all without network', async ({
  page,
  context,
  appUrl,
  company,
}) => {
  await signIn(page, 'olivia.hart');
  const lead = 20071; // it has a draft
  await stepTo(page, `/estimator/estimate/create?client_id=10014&lead_id=${lead}`);
  await expect(page.locator('#estimateSubmit')).toBeEnabled();
  await goOffline(context, appUrl);
  await page.locator('#estimateSubmit').click();
  // Signing is offered right after the offline save, when the server doesn't know the estimate
  // yet.
  await page.getByRole('button', { name: 'Sign estimate' }).click();
  await drawSignature(page);
  await page.locator('#estimateSignConfirm').click();
  await expect(page.locator('#estimateSignConfirm')).toHaveCount(0);
  await stepTo(page, '/estimator/estimate/list');
  const row = page.locator('#estList .est').filter({ hasText: 'Tobias Lindqvist' });
  await expect(row).toContainText('Confirmed');
  // Neither the estimate nor the signature has arrived, although the list on the device already
  // says "Confirmed".
  expect(await onServer(company.port, lead)).toEqual([]);
  await goOnline(context);
  // Both have to arrive, and the save must come before the signature that refers to it.
  await expect.poll(() => onServer(company.port, lead)).toEqual(['Confirmed', 1]);
});

test('a line that goes after the client has signed, all without network, goes without another question', async ({
  page,
  context,
  appUrl,
  company,
}) => {
  await signIn(page, 'olivia.hart');
  const lead = 20072;
  await stepTo(page, `/estimator/estimate/create?client_id=10002&lead_id=${lead}`);
  await expect(page.getByRole('button', { name: 'Crown cleaning', exact: true })).toBeVisible();
  await settled(page);
  await goOffline(context, appUrl);
  // Two lines are needed so that one remains when the other is deleted. Going back closes the
  // line's editor.
  for (const name of ['Crown cleaning', 'Stump grinding']) {
    await page.getByRole('button', { name, exact: true }).click();
    await page.locator('#servTotal').fill('250');
    await page.goBack();
  }
  await page.locator('#estimateSubmit').click();
  await page.getByRole('button', { name: 'Sign estimate' }).click();
  await drawSignature(page);
  await page.locator('#estimateSignConfirm').click();
  await expect(page.locator('#estimateSignConfirm')).toHaveCount(0);
  await stepTo(page, `/estimator/estimate/create?client_id=10002&lead_id=${lead}`);
  await page.locator('#estimateLineMenu1').click();
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  await answer(page, 'Yes');
  await expect(page.locator('estimate-line')).toHaveCount(1);
  await page.locator('#estimateSubmit').click();
  // The question comes when the changed estimate is saved, still offline. Its answer has to hold
  // for the later sending, which must not stop to ask again.
  await expect(page.getByText('The client has signed this estimate')).toBeVisible();
  await answer(page, 'Yes');
  await expect(page.locator('estimate-navigate strong')).toContainText('is updated');
  await goOnline(context);
  const office = await new Office(company.port, 'olivia.hart').signIn();
  const lines = async () => {
    const { estimate } = await office.ask<{ estimate?: Estimate }>(`/project/details/${lead}`);
    return estimate?.estimates_service.length;
  };
  // The count is undefined until the estimate exists on the server and may be 2 in between, so it
  // is polled until the deletion has arrived too.
  await expect.poll(lines).toBe(1);
});

test('without network an estimate has the usual tax, and gets the local one later, or after a question once it is signed', async ({
  page,
  context,
  appUrl,
  company,
}) => {
  await company.changeSettings({ autocomplete_restriction: 'us', auto_tax: 1 });
  const office = await new Office(company.port, 'marcus.lind').signIn();
  // Three stages of the same case: one estimate is saved offline, one is saved and signed, and one
  // is still open in the editor when the network returns.
  const [saved, signed, open] = [20072, 20050, 20048];
  for (const lead_id of [saved, signed, open])
    await office.ask('/leads/update_lead', { lead_id, lead_state: 'NY' });
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/lead/list');
  await expect(page.locator(`#leadListItemMenu${open}-L`)).toBeVisible();
  // The leads must be on the device before the network goes, since the three estimates are begun
  // without it.
  await settled(page);
  await goOffline(context, appUrl);
  // Begins an estimate with one line of 100. The local tax can't be found offline, so the usual 13
  // percent applies: 100 + 13 = 113.00. The page notes that the tax isn't known yet.
  const begin = async (lead: number, client: number) => {
    await stepTo(page, `/estimator/estimate/create?client_id=${client}&lead_id=${lead}`);
    await expect(page.locator('#estimateTaxUnknown')).toBeVisible();
    await page.getByRole('button', { name: 'Crown cleaning', exact: true }).click();
    await page.locator('#servTotal').fill('100');
    await page.goBack();
    await expect(page.locator('#estimateTotalDue')).toHaveText('$ 113.00');
  };
  await begin(saved, 10002);
  await page.locator('#estimateSubmit').click();
  await expect(page.locator('estimate-navigate strong')).toContainText('is created');
  await begin(signed, 10011);
  await page.locator('#estimateSubmit').click();
  await page.getByRole('button', { name: 'Sign estimate' }).click();
  await expect(page.locator('#estimateSignTaxUnknown')).toBeVisible();
  await drawSignature(page);
  await page.locator('#estimateSignConfirm').click();
  await expect(page.locator('#estimateSignConfirm')).toHaveCount(0);
  await begin(open, 10001);

  await goOnline(context);
  // The estimate that is still open takes the local tax by itself: 100 + 4 = 104.00.
  await expect(page.locator('#estimateTotalDue')).toHaveText('$ 104.00');
  const totalOf = async (lead: number) => {
    const { estimate } = await office.ask<{ estimate?: Estimate }>(`/project/details/${lead}`);
    return estimate?.calculate.total_with_tax;
  };
  await expect.poll(() => totalOf(saved)).toBe(104);
  // Found by the new sum, so that another alert can't be taken for it.
  const question = page.getByRole('alertdialog').filter({ hasText: '$ 104.00' });
  await expect(question).toContainText('The client has signed this estimate');
  // A single look is enough here: the unsigned estimate has reached 104 by now, while the signed
  // one must keep 113 until the question is answered.
  expect(await totalOf(signed)).toBe(113);
  // one that goes without an answer comes again
  await question.getByRole('button', { name: 'Close' }).click();
  await expect(question).toHaveCount(0);
  // Coming back to the app after a while away brings up the question that was closed without an
  // answer.
  await beAway(page, 1, false);
  await expect(question).toBeVisible();
  await answer(page, 'Yes');
  await expect.poll(() => totalOf(signed)).toBe(104);
});

test('a client who is shown no tax sees what is left of the price', async ({
  page,
  context,
  company,
}) => {
  await changeConfiguration(context, company, { display_tax_in_estimate: 0 });
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  // The discount is set before the page opens. $ 805.50 is what 10 percent off leaves of 895.
  await takeOff(marcus, 10);
  await signIn(page, 'olivia.hart');
  await page.goto(`/estimator/estimate/sign/${estimate}`);
  const sums = page.locator('#estimateSignSums');
  await expect(sums).toContainText('Total$ 805.50');
  await expect(sums).toContainText('TAX is extra');
  // Makes the price include its tax. The sum must stay the same, and only the remark that tax is
  // extra has to go.
  const tax = { estimate_id: estimate, inclTax: 1, disabled: 'HST (13%)' };
  await marcus.ask('/estimates/updateTax', tax);
  await page.reload();
  await expect(sums).toContainText('Total$ 805.50');
  await expect(sums).not.toContainText('TAX is extra');
});

test('the date beside the signature is that of the day on which the client signs', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  // Installed before the page loads, so that the page takes its date from the clock that is moved
  // below.
  await page.clock.install();
  await page.goto(`/estimator/estimate/sign/${estimate}`);
  const agreement = page.getByText('By signing below');
  // Reads the date from the page and doesn't work it out, so the test doesn't depend on the time
  // zone or on the order of day and month.
  const today = /\d+\/\d+\/\d+/.exec(await agreement.innerText())![0];
  // No reload follows: a page that stays open over midnight has to change its date by itself.
  await page.clock.fastForward('24:00:00');
  await expect(agreement).not.toContainText(today);
});

test('the client signs the sum that counts, whenever a colleague changes it', async ({
  page,
  context,
  appUrl,
  company,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  // The last child of the sums is the total, the figure that the client agrees to.
  const total = page.locator('#estimateSignSums .sums > :last-child');
  const confirm = page.locator('#estimateSignConfirm');
  await signIn(page, 'olivia.hart');
  await stepTo(page, `/estimator/estimate/sign/${estimate}`);
  const first = (await total.textContent())!;
  await drawSignature(page);
  // The discount comes after the signature is drawn and before it is confirmed, which is the
  // moment at stake.
  await takeOff(marcus, 10);
  await confirm.click();
  const changes = page.locator('#estimateSignChanges');
  // The old sum is named as well as the new one, so the client sees what has changed and not just
  // a different figure.
  await expect(changes).toContainText(first);
  await expect(total).not.toHaveText(first);
  const second = (await total.textContent())!;
  await expect(changes).toContainText(second);
  // The signature given for the old sum no longer counts. Confirming is possible again only after
  // a new one is drawn.
  await expect(confirm).toBeDisabled();
  expect(await onServer(company.port)).toEqual(['New', 0]);

  await goOffline(context, appUrl);
  await drawOn(page.locator('signature canvas'));
  await confirm.click();
  await expectTold(page, 'An estimate successfully confirmed');
  // The same conflict again, but now the signature is already waiting on the device when the sum
  // changes, so it can come to light only when the network is back.
  await takeOff(marcus, 20);
  await goOnline(context);
  await expect(page.locator('#usWaiting')).toContainText('Not saved');
  await page.locator('#usWaiting').click();
  // Compares with the sum after the first discount, the one that was on the page for this
  // signature, and not with the very first sum.
  await expect(page.getByRole('dialog')).toContainText(`you saw ${second}, now`);
  expect(await onServer(company.port)).toEqual(['New', 0]);
  await page.getByRole('button', { name: 'Sign estimate' }).click();
  await expect(total).not.toHaveText(second);
  await drawSignature(page);
  await confirm.click();
  await expect.poll(() => onServer(company.port)).toEqual(['Confirmed', 1]);
  // The earlier signature must be gone from the waiting changes. One that stayed there could be
  // sent after the new one.
  await expect(page.locator('#usWaiting')).toBeHidden();
});

test('an estimate goes to the contact whom a colleague has chosen while the client was signing', async ({
  page,
  company,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  const email = 'ada@example.com';
  // The contact exists from here on but isn't the lead's contact yet. That happens further down,
  // after the signature is drawn.
  const { contact_id } = await marcus.ask<{ contact_id: number }>('/contacts/create', {
    ...{ cc_client_id: 10046, cc_name: 'Ada Bell', cc_email: email },
  });
  await signIn(page, 'olivia.hart');
  await stepTo(page, `/estimator/estimate/sign/${estimate}`);
  await page.locator('#estimateSignEmail').check();
  await page.locator('#emailsEmailField').fill('site@example.com');
  await drawSignature(page);
  await marcus.ask('/leads/update_lead', { lead_id: 20046, lead_contact_id: contact_id });
  // The first confirmation is stopped by the change of contact, so no mail may go out, neither to
  // the old address nor to the added one.
  await page.locator('#estimateSignConfirm').click();
  await expect(page.locator('#estimateSignChanges')).toContainText(`now ${email}`);
  expect(await company.outbox()).toEqual([]);
  await drawSignature(page);
  await page.locator('#estimateSignConfirm').click();
  // The colleague's new contact takes the first place, and the address that was typed in by hand
  // is kept beside it.
  await expect.poll(async () => (await company.lastMail())?.to).toBe(`${email}, site@example.com`);
});

test("a signature under a save that is joined with a colleague's waits for the client", async ({
  page,
  context,
  appUrl,
  company,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  const saved = async () =>
    (await marcus.get<{ data: Estimate }>(`/estimates/fetch/${estimate}`)).data;
  const { client_id, lead_id } = await saved();
  await signIn(page, 'olivia.hart');
  const ids = `client_id=${client_id}&lead_id=${lead_id}&estimate_id=${estimate}`;
  await stepTo(page, `/estimator/estimate/create?${ids}`);
  await expect(page.locator('#estimateSubmit')).toBeEnabled();
  await goOffline(context, appUrl);
  // Changes a field other than the one the colleague changes, so the two saves can be joined
  // without a question about either.
  await page
    .getByRole('textbox', { name: /office/i })
    .first()
    .fill('Ring first');
  await page.locator('#estimateSubmit').click();
  await page.getByRole('button', { name: 'Sign estimate' }).click();
  await drawSignature(page);
  await page.locator('#estimateSignConfirm').click();
  await expect(page.locator('#estimateSignConfirm')).toHaveCount(0);
  // Changes the sum after the client has signed and before the save is sent.
  await takeOff(marcus, 10);
  await goOnline(context);
  await expect(page.locator('#usWaiting')).toContainText('Not saved');
  // The joined save has arrived with both changes, the note and the discount of 10. The status is
  // still "New", because the client signed without knowing of the discount.
  expect(await saved()).toMatchObject({
    estimate_office_notes: expect.stringContaining('Ring first'),
    discount: { discount_amount: 10 },
    estimate_status: { est_status_name: 'New' },
  });
});
