/*
 * Checks the dialog that writes e-mails and text messages to clients: who gets them, with which
 * words, and what happens when the network, the server or the app fails. Letters start from a
 * server's template, are kept on the device as drafts, and wait in a queue if they can't leave. A
 * second office user changes totals, contacts and estimates behind the page's back, so that what
 * the page has loaded is out of date. The final proof is mostly the company's outbox, which lists
 * the newest message first. Before a reload a test waits until the browser has stored what must
 * outlast it.
 */
import type { APIResponse, Page, Route } from '@playwright/test';
import type { Company } from '../company.ts';
import { beAway, keysWith } from '../device.ts';
import { drawSignature } from '../estimates/signature.ts';
import {
  answer,
  expect,
  expectTold,
  holdNext,
  offlineNote,
  settled,
  signIn,
  test,
} from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';

const dialog = (page: Page) => page.getByRole('dialog', { name: 'Send Email/SMS' });
const text = (page: Page) => page.frameLocator('#emailText').locator('body');
/**
 * The name must match exactly, since a part of it would do otherwise, and "Send" is also a part of
 * longer names.
 */
const button = (page: Page, name: string) =>
  dialog(page).getByRole('button', { name, exact: true });

/** The places from which the dialog opens: the screen, its menu and the entry there. */
const openers = {
  client: ['client/profile/10001', '#clientMenu', 'Send email/SMS'],
  estimate: ['client/project/estimate/20047', '#estimateMenu', 'Send email/SMS'],
  invoice: ['client/project/invoice/20017/50024', '#invoiceMenu', 'Send email/SMS'],
  task: ['task/70005', '#taskMenu', 'Send Reminder'],
} as const;

/**
 * Goes to the screen unless the page is there already. So a test can reopen the dialog after a
 * reload, or on a page that is out of date on purpose, without loading the screen anew.
 */
async function open(page: Page, opener: keyof typeof openers): Promise<void> {
  const [screen, menu, entry] = openers[opener];
  if (!page.url().endsWith(screen)) await stepTo(page, `/estimator/${screen}`);
  await page.locator(menu).click();
  await page.getByRole('button', { name: entry, exact: true }).click();
  // while the dialog rises, a click into the letter's frame would miss it
  await button(page, 'Cancel').click({ trial: true });
}

/** Replaces the e-mail's text. */
async function write(page: Page, letter: string): Promise<void> {
  // The click puts the focus into the frame. Without it the keys would select and overwrite
  // something outside the letter.
  await text(page).click();
  await page.keyboard.press('ControlOrMeta+a');
  await page.keyboard.type(letter);
  await expect(text(page)).toHaveText(letter);
}

/** Gets the server's answer to a held request, by its port: only the browser finds the server by its name. */
function answerOf(route: Route, port: number): Promise<APIResponse> {
  const url = new URL(route.request().url());
  // The method, the headers and the body are taken over from the page's request. Just the host and
  // the port are replaced.
  return route.fetch({ url: `http://127.0.0.1:${port}${url.pathname}` });
}

async function choose(page: Page, select: string, template: string | RegExp): Promise<void> {
  await dialog(page).getByRole('combobox', { name: select }).click();
  // The options are looked for in the whole page and not within the dialog.
  await page.getByRole('option', { name: template }).click();
}

async function add(page: Page, field: string, value: string): Promise<void> {
  // The last field of that name is the one for a further recipient. Enter then adds what was
  // filled in.
  await dialog(page).getByLabel(field).last().fill(value);
  await page.keyboard.press('Enter');
}

test.beforeEach(({ page }) => signIn(page, 'olivia.hart'));

test('a client gets one of the company’s own e-mails, as it was edited', async ({
  page,
  company,
}) => {
  await open(page, 'client');
  await expect(button(page, 'Send')).toBeDisabled();
  await choose(page, 'Choose template', /Watering/);
  await expect(text(page)).toContainText('Priya Raman');
  await text(page).click();
  // The cursor goes to the start, so that the typed words stand before the template's text instead
  // of within it.
  await page.keyboard.press('ControlOrMeta+Home');
  await page.keyboard.type('A & B. ');
  await add(page, 'Email to', 'm.ellis@example.com');
  await button(page, 'Send').click();
  await expect(dialog(page)).toBeHidden();
  const [mail] = await company.outbox();
  expect(mail.to).toBe('priya.raman@example.com, m.ellis@example.com');
  // The letter is HTML, so the typed "&" has to arrive escaped, or it could be read as the start
  // of an entity.
  expect(mail.mail?.body).toContain('A &amp; B. ');
});

test('a letter of the user’s own is theirs: no key sends it, and no template takes it', async ({
  page,
  company,
}) => {
  await open(page, 'client');
  const subject = dialog(page).getByLabel('Email subject');
  await expect(dialog(page).getByLabel('Email from')).toHaveValue('olivia.hart@example.com');
  await write(page, 'See you on Monday');
  await dialog(page).getByRole('button', { name: 'CC/BCC' }).click();
  await dialog(page)
    .getByRole('group', { name: 'CC', exact: true })
    .getByRole('textbox')
    .fill('nia@example.com');
  await subject.fill('Monday');
  // Enter in the subject must not send the letter. The empty outbox further down confirms it.
  await subject.press('Enter');

  await choose(page, 'Choose template', /Watering/);
  await expect(text(page)).toContainText('Priya Raman');
  // The user's own letter is put aside when a template takes its place. It has to be stored before
  // the reload, or the test would lose it by its own haste.
  await expect.poll(() => keysWith(page, '"ownLetter"')).not.toEqual([]);
  await page.reload();
  await open(page, 'client');
  await expect(text(page)).toContainText('Priya Raman');
  // Without the template the user's own text comes back, from storage, as the page was loaded anew
  // in between.
  await dialog(page).getByRole('button', { name: 'Clear: Choose template' }).click();
  await expect(text(page)).toHaveText('See you on Monday');
  await dialog(page).getByLabel('Send SMS').check();
  await dialog(page).getByLabel('SMS text').fill('See you');
  // Eight digits are too few for a phone number. The wrong number has to stop the whole message,
  // so the e-mail doesn't leave without its text message either.
  await add(page, 'SMS to', '70555501');
  await button(page, 'Send').click();
  await expectTold(page, 'valid phone number');
  expect(await company.outbox()).toEqual([]);
  await dialog(page).locator('[id^=phoneRemove]').last().click();
  // The ten digits are accepted, after the wrong number was removed.
  await add(page, 'SMS to', '7055550143');
  await button(page, 'Send').click();
  await expect(dialog(page)).toBeHidden();
  // the town's own number has an extension, so that it receives no text messages
  expect(await company.outbox()).toMatchObject([
    { kind: 'sms', to: '7055550143' },
    { subject: 'Monday', mail: { cc: ['nia@example.com'] } },
  ]);
});

test('a half-written letter outlasts the app, and closing its dialog asks first', async ({
  page,
}) => {
  await open(page, 'estimate');
  await expect(text(page)).toContainText('Jamal Carter');
  await text(page).click();
  await page.keyboard.press('ControlOrMeta+Home');
  await page.keyboard.type('Good news! ');
  // The draft is stored some time after the typing, so the reload must wait for it.
  await expect.poll(() => keysWith(page, 'Good news!')).not.toEqual([]);
  await page.reload();
  await open(page, 'estimate');
  await expect(text(page)).toContainText('Good news!');
  await page.keyboard.press('Escape');
  // "No" keeps the dialog open with the letter as it was.
  await answer(page, 'No');
  await expect(text(page)).toContainText('Good news!');
  // "Cancel" closes the dialog without a question here and drops the draft, so the next opening
  // starts from the template again.
  await button(page, 'Cancel').click();
  await open(page, 'estimate');
  await expect(text(page)).toContainText('Jamal Carter');
  await expect(text(page)).not.toContainText('Good news!');
});

test('a letter that names an old total is read again before it goes out, also when it was left or has waited', async ({
  page,
  context,
  company,
}) => {
  // Another user of the office changes the estimate, so that this page isn't told by its own
  // doing.
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  // Sets the discount in percent of the full 1,220.40, not on top of the last one: 10 gives
  // 1,098.36, 20 gives 976.32 and 30 gives 854.28.
  const giveDiscount = (percents: number) =>
    marcus.ask('/estimates/updateDiscount', {
      ...{ estimate_id: 30046, discount_amount: percents, discount_percents: 1 },
      discount_comment: '',
    });
  const notice = dialog(page).getByRole('status').filter({ hasText: 'changed since you saw it' });
  await open(page, 'estimate');
  await dialog(page).getByLabel('Send SMS').check();
  await expect(dialog(page).getByLabel('SMS text')).toHaveValue(/1,220\.40/);
  await text(page).click();
  await page.keyboard.press('ControlOrMeta+Home');
  await page.keyboard.type('Good news! ');
  await giveDiscount(10);
  // This click sends nothing. It finds the new total, shows what has changed and leaves the
  // decision to the user.
  await button(page, 'Send').click();
  await expect(notice).toContainText('Email text: you saw 1,220.40, now 1,098.36');
  // The typed words stay while the number in the text is replaced. The flag lets the dot match
  // line breaks between the two.
  await expect(text(page)).toContainText(/Good news!.*1,098\.36/s);
  await expect(dialog(page).getByLabel('SMS text')).toHaveValue(/1,098\.36/);

  // The draft with the second total must be stored before the third one comes, as the notice after
  // the reload compares with 1,098.36.
  await expect.poll(() => keysWith(page, '1,098.36')).not.toEqual([]);
  await giveDiscount(20);
  // a text message that stays here leaves the queue a moment after its e-mail
  await expect.poll(() => keysWith(page, '/templates/sendSms')).toEqual([]);
  await page.reload();
  await open(page, 'estimate');
  await expect(notice).toContainText('you saw 1,098.36, now 976.32');
  await expect(text(page)).toContainText(/Good news!.*976\.32/s);
  // From here on the e-mail goes alone, so that one entry waits and one message is expected in the
  // end.
  await dialog(page).getByLabel('Send SMS').uncheck();
  expect(await company.outbox()).toEqual([]);

  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  // Without network the total can't be compared, so the letter goes into the queue and the dialog
  // closes.
  await button(page, 'Send').click();
  await expect(dialog(page)).toBeHidden();
  await giveDiscount(30);
  await context.setOffline(false);
  // Back online, the letter is held back instead of sent, because the total changed while it
  // waited. The user has to look at it again.
  await expect(page.locator('#usWaiting')).toHaveText('Not saved 1');
  await page.locator('#usWaiting').click();
  await page.getByRole('button', { name: /^Edit jamal.carter@example.com/ }).click();
  await expect(notice).toContainText('you saw 976.32, now 854.28');
  await button(page, 'Send').click();
  await expect(page.locator('#usWaiting')).toBeHidden();
  await expect.poll(() => company.outbox()).not.toEqual([]);
  // Three attempts have been made by now, but a single e-mail may have left, with the typed words
  // and the last total.
  const [mail, ...others] = await company.outbox();
  expect([mail.text, others]).toEqual([expect.stringMatching(/Good news!.*854\.28/s), []]);
});

test('an estimate goes to the contact’s corrected address, also from an old page or editor', async ({
  page,
  company,
}) => {
  const correct = await correctionOf(company);
  const editor = 'create?type=estimate&client_id=10047&lead_id=20047&estimate_id=30046';
  await stepTo(page, `/estimator/estimate/${editor}`);
  // The editor must have loaded the old address before the correction, or the test would prove
  // nothing about an old page.
  await expect(page.locator('#estimateSendEmail')).toBeVisible();
  await correct('jamal@example.com');
  await page.locator('#estimateSendEmail').check();
  await expect(page.getByText('jamal@example.com')).toBeVisible();

  await stepTo(page, '/estimator/client/project/estimate/20047');
  await expect(page.locator('#estimateMenu')).toBeVisible();
  // The second correction comes after the project's screen is shown, so the page again holds an
  // address that is no longer right.
  await correct('carter@example.com');
  await open(page, 'estimate');
  await expect(dialog(page).getByText('carter@example.com')).toBeVisible();
  await button(page, 'Send').click();
  await expect(dialog(page)).toBeHidden();
  expect((await company.outbox()).map(({ to }) => to)).toEqual(['carter@example.com']);
});

test('an estimate whose e-mail is worded first goes to those whom the user has chosen, at their corrected addresses', async ({
  page,
  company,
}) => {
  const correct = await correctionOf(company);
  await stepTo(
    page,
    '/estimator/estimate/create?type=estimate&client_id=10047&lead_id=20047&estimate_id=30046',
  );
  await page.locator('#estimateSendEmail').check();
  await page.getByLabel('Custom email').check();
  // This address is typed by the user, which makes the choice of recipients a deliberate one. It
  // is to survive the correction of the contact's own address.
  await page.locator('#emailsEmailField').fill('wife.carter@example.com');
  await page.locator('#estimateSubmit').click();
  // The subject is empty until the template has come.
  await expect(dialog(page).getByLabel('Subject')).not.toHaveValue('');
  await settled(page);
  await expect(dialog(page)).toContainText('jamal.carter@example.com');
  await expect(dialog(page)).toContainText('wife.carter@example.com');
  await dialog(page).locator('#emailsEmailField').fill('son.carter@example.com');
  // Leaving the field takes over the address that was just typed there, without Enter.
  await dialog(page).getByLabel('Subject').focus();
  await correct('carter@example.com');
  // The first "Send" shows that the contact's address has changed, the second one sends. A letter
  // must not go to an address that the user hasn't seen.
  await button(page, 'Send').click();
  await expect(dialog(page).locator('app-seen-and-now')).toContainText('Email to');
  await button(page, 'Send').click();
  await expect(dialog(page)).toBeHidden();
  const sent = (await company.outbox()).map(({ to }) => to);
  // One e-mail to three recipients: the contact's address is replaced in its place, and the two
  // that were typed are unchanged.
  expect(sent).toEqual(['carter@example.com, wife.carter@example.com, son.carter@example.com']);
});

test('an estimate whose e-mail is worded first goes to the project’s new contact if nobody has chosen whom', async ({
  page,
  company,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  const cc_email = 'ada.carter@example.com';
  // The new contact exists from the start, but belongs to the project only after the dialog has
  // been filled.
  const { contact_id } = await marcus.ask<{ contact_id: number }>('/contacts/create', {
    ...{ cc_client_id: 10047, cc_name: 'Ada Carter', cc_email, cc_title: '', cc_phone: '' },
  });
  await stepTo(
    page,
    '/estimator/estimate/create?type=estimate&client_id=10047&lead_id=20047&estimate_id=30046',
  );
  await page.locator('#estimateSendEmail').check();
  await page.getByLabel('Custom email').check();
  await page.locator('#estimateSubmit').click();
  await expect(dialog(page).getByLabel('Subject')).not.toHaveValue('');
  await settled(page);
  await expect(dialog(page)).toContainText('jamal.carter@example.com');
  // The project changes its contact while the dialog still shows Jamal. As the user has typed no
  // recipient, the letter has to follow the project, and not stay with the person it was first
  // meant for.
  await marcus.ask('/leads/update_lead', { lead_id: 20047, lead_contact_id: contact_id });
  await button(page, 'Send').click();
  await expect(dialog(page).locator('app-seen-and-now')).toContainText(cc_email);
  await button(page, 'Send').click();
  await expect(dialog(page)).toBeHidden();
  expect((await company.outbox()).map(({ to }) => to)).toEqual([cc_email]);
});

test('a reminder goes to the corrected address of the project’s own contact, not to the client’s primary one', async ({
  page,
  company,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  const { data } = await marcus.get<{ data: { contacts: { cc_id: number; cc_name: string }[] } }>(
    '/clients/details/10001',
  );
  const gordon = data.contacts.find(({ cc_name }) => cc_name === 'Gordon Teale')!;
  // Gordon is made the contact of the project, so that the project's contact and the client's
  // primary one are two different people.
  await marcus.ask('/leads/update_lead', { lead_id: 20058, lead_contact_id: gordon.cc_id });
  await stepTo(page, '/estimator/task/70016');
  await expect(page.locator('#taskMenu')).toBeVisible();
  await settled(page);
  const cc_email = 'teale@example.com';
  // Corrected after the task is on screen, so the page still has the old address. The whole
  // contact is sent along, with the e-mail alone replaced.
  await marcus.ask(`/contacts/update/${gordon.cc_id}`, { ...gordon, cc_email });
  // Opened by hand, as the helper would go to another task.
  await page.locator('#taskMenu').click();
  await page.getByRole('button', { name: 'Send Reminder', exact: true }).click();
  await settled(page);
  // The list must hold this one address and nothing else, so neither the old one nor the primary
  // contact's may be left beside it.
  await expect(dialog(page).getByRole('listitem')).toHaveText([cc_email]);
});

/** Lets a colleague correct the address of the contact in the project 20047. */
async function correctionOf(company: Company): Promise<(cc_email: string) => Promise<unknown>> {
  // Reads the client's first contact once and returns a function that writes it back with another
  // address. It can be called several times in a test, and each call replaces the address of the
  // one before.
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  const { data } = await marcus.get<{ data: { contacts: { cc_id: number }[] } }>(
    '/clients/details/10047',
  );
  const [contact] = data.contacts;
  return (cc_email) => marcus.ask(`/contacts/update/${contact!.cc_id}`, { ...contact, cc_email });
}

for (const device of ['the same device', 'another one'])
  test(`a new estimate that was begun before a correction goes to the contact’s present address from ${device}`, async ({
    page,
    browser,
    company,
  }) => {
    const correct = await correctionOf(company);
    const marcus = await new Office(company.port, 'marcus.lind').signIn();
    // A new project without an estimate, so that the editor starts a new one instead of opening a
    // stored one.
    const lead = await marcus.ask<{ lead_id: number }>('/leads/create_lead', {
      ...{ client_id: 10047, lead_estimator: 1, new_add: 0, new_client_lead: 'Two maples' },
    });

    const editor = `/estimator/estimate/create?type=estimate&client_id=10047&lead_id=${lead.lead_id}`;
    await stepTo(page, editor);
    await page.getByRole('button', { name: 'Crown cleaning', exact: true }).click();
    await page.locator('#servTotal').click();
    await page.keyboard.type('100');
    await page.locator('#servSave').click();
    await page.locator('#estimateSendEmail').check();
    // Asks the server, not the page, for the draft of this project.
    const draft = async () =>
      (await marcus.ask<{ lead: object }>('/estimates/getDraftEstimate', lead)).lead;
    // Another device can find the draft only on the server, so the test waits until it has arrived
    // there with the wish to send an e-mail.
    await expect.poll(draft).toMatchObject({ estimate: { send: true } });
    await stepTo(page, '/estimator/dashboard');
    await correct('jamal@example.com');
    const isSame = device === 'the same device';
    // A new browser context shares no storage with the first one. It knows the draft from the
    // server alone, while the same device may also have its own copy.
    const next = isSame ? page : await (await browser.newContext()).newPage();
    if (!isSame) await signIn(next, 'olivia.hart');
    await stepTo(next, editor);
    await expect(next.getByText('jamal@example.com')).toBeVisible();
    // Corrected a second time while the editor is open, so the address must be looked up at the
    // sending and not just at the opening.
    await correct('carter@example.com');
    await next.locator('#estimateSubmit').click();
    await expect(next.getByText('Email was successfully sent')).toBeVisible();
    expect((await company.outbox()).map(({ to }) => to)).toEqual(['carter@example.com']);
  });

test('a letter that waits for the network or for a signature goes to the contact’s corrected address', async ({
  page,
  context,
  company,
}) => {
  const correct = await correctionOf(company);
  const recipients = async () => (await company.outbox()).map(({ to }) => to);
  await open(page, 'estimate');
  await expect(text(page)).toContainText('Jamal Carter');
  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  await button(page, 'Send').click();
  await expect(dialog(page)).toBeHidden();
  // The letter is in the queue with the old address by now. It must not leave with it once the
  // network is back.
  await correct('carter@example.com');
  await context.setOffline(false);
  await expect.poll(recipients).toEqual(['carter@example.com']);

  await stepTo(page, '/estimator/estimate/sign/30046');
  await page.locator('#estimateSignEmail').check();
  await expect(page.locator('#estimateSignTo')).toContainText('carter@example.com');
  // The signing screen has already shown the earlier address when this correction comes, so the
  // letter that follows the signature has to look again.
  await correct('jamal@example.com');
  await drawSignature(page);
  await page.locator('#estimateSignConfirm').click();
  // The newest stands first: the letter after the signature, then the one that had waited for the
  // network.
  await expect.poll(recipients).toEqual(['jamal@example.com', 'carter@example.com']);
});

test('a letter that waits goes to the address that the user corrects without network', async ({
  page,
  context,
  appUrl,
  company,
}) => {
  // The profile is visited while there is network, since the test comes back to it without any.
  await stepTo(page, '/estimator/client/profile/10047');
  await expect(page.getByRole('button', { name: 'Edit contact' })).toBeVisible();
  await open(page, 'estimate');
  await expect(text(page)).toContainText('Jamal Carter');
  await settled(page);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await button(page, 'Send').click();
  await expect(dialog(page)).toBeHidden();
  // The letter already waits when the contact is edited, and the correction has to wait as well.
  // The waiting letter must still take the new address.
  await stepTo(page, '/estimator/client/profile/10047');
  await page.getByRole('button', { name: 'Edit contact' }).click();
  const contact = page.getByRole('dialog');
  await contact.getByLabel('Email').fill('carter@example.com');
  await contact.locator('#saveBtn').click();
  await expect(contact).toBeHidden();
  // Both the correction and the letter go out now. The old address would show in the outbox if the
  // letter didn't follow the correction.
  await goOnline(context);
  await expect
    .poll(async () => (await company.outbox()).map(({ to }) => to))
    .toEqual(['carter@example.com']);
});

test('an e-mail that bounces comes back, and refused numbers are named', async ({
  page,
  company,
}) => {
  await open(page, 'estimate');
  // One recipient will bounce and one number will be refused, each next to a good one, so that the
  // good ones must still be served.
  await add(page, 'Email to', 'bounce.carter@example.com');
  await dialog(page).getByLabel('Send SMS').check();
  await add(page, 'SMS to', '7055550000');
  await dialog(page).getByLabel('SMS text').fill('Your estimate is on its way.');
  // Registered before the click. The request is needed later for its authorization header.
  const sent = page.waitForRequest('**/templates/sendEmail');
  await button(page, 'Send').click();
  await expect(page.getByText('7055550000 cannot receive text messages')).toBeVisible();
  await expect(dialog(page)).toBeHidden();
  const [sms, mail] = await company.outbox();
  // The refused number is left out, and the text message still reaches the other one.
  expect([sms.to, sms.text]).toEqual(['7055550176', 'Your estimate is on its way.']);
  expect(mail.mail?.attachment).toBe(true);

  await expect(page.locator('#estimateStatus')).toHaveText('Sent');

  // Asks the server for the notifications as the same signed-in user, with the header of the
  // page's own request.
  const { authorization } = await (await sent).allHeaders();
  const url = `http://127.0.0.1:${company.port}/app/notifications`;
  const { data } = await (await fetch(url, { headers: { authorization } })).json();
  // The bounce is reported as the newest notification, with the project that the letter belongs
  // to.
  expect(data[0]).toMatchObject({ action: 'Email/fail', params: { mail: { leadId: 20047 } } });
});

test('a refused text message is tried again without its e-mail, after a restart too', async ({
  page,
  company,
}) => {
  // The first text message is answered with errors though its e-mail has gone out. The second
  // attempt reaches the server.
  await page.route('**/templates/sendSms', (route) => route.fulfill({ json: { errors: [] } }), {
    times: 1,
  });
  await open(page, 'invoice');
  await dialog(page).getByLabel('Email subject').fill('Good news');
  await dialog(page).getByLabel('Send SMS').check();
  await dialog(page).getByLabel('SMS text').fill('See your mailbox');
  await button(page, 'Send').click();
  await expectTold(page, "SMS wasn't sent");
  // The e-mail is unticked because it has left already, so another "Send" can't repeat it.
  await expect(dialog(page).getByLabel('Send email')).not.toBeChecked();
  // That state has to be in the stored draft too, or the e-mail would go out twice after the
  // restart.
  await expect.poll(() => keysWith(page, '"email":false')).toHaveLength(1);
  await page.reload();
  await open(page, 'invoice');
  await expect(dialog(page).getByLabel('SMS text')).toHaveValue('See your mailbox');
  await dialog(page).getByLabel('Send email').check();
  // Ticked again, the e-mail starts from the template and not from the subject "Good news", whose
  // letter is gone.
  await expect(dialog(page).getByLabel('Email subject')).toHaveValue(/^Invoice for/);
  await dialog(page).getByLabel('Send email').uncheck();
  await button(page, 'Send').click();
  await expect(dialog(page)).toBeHidden();
  // One of each kind in spite of two attempts, the text message being the later one.
  expect((await company.outbox()).map(({ kind }) => kind)).toEqual(['sms', 'email']);
});

test('a template runs nothing and breaks no layout, and goes out as it is', async ({
  page,
  company,
}) => {
  const asked: string[] = [];
  // Each trick in the template would open an alert with its own number. The alerts are noted, and
  // dismissed so that they don't block the page.
  page.on('dialog', (alert) => {
    asked.push(alert.message());
    return alert.dismiss();
  });
  // A link, an image's error handler, a script and a frame try to run code. The fixed box and the
  // 21,000 letters without a break try to spread over the dialog.
  const body =
    `<p><a href="javascript:parent.alert(1)">link</a><img src="x:" onerror="parent.alert(2)"></p>` +
    `<script>parent.alert(3)</script><iframe srcdoc="<script>top.alert(4)</script>"></iframe>` +
    `<div style="position: fixed; inset: 0">${'oak'.repeat(7000)}</div>`;
  await page.route('**/templates/getEmailTemplate', async (route) => {
    // The server's own answer is used with its text replaced, so that the subject and the
    // recipients stay real.
    const { data } = await (await answerOf(route, company.port)).json();
    await route.fulfill({ json: { status: true, data: { ...data, email_template_text: body } } });
  });
  await open(page, 'estimate');
  await expect(text(page)).toContainText('oakoak');
  // Forced, because the fixed box of the template may cover the link, and Playwright would then
  // wait in vain.
  await text(page).getByText('link').click({ force: true });
  const width = await page.evaluate(() => document.documentElement.scrollWidth);
  expect(width).toBe(page.viewportSize()!.width);
  await button(page, 'Send').click();
  await expect(dialog(page)).toBeHidden();
  expect(asked).toEqual([]);
  // What protects the page from the template must not change the letter: the client gets the very
  // same HTML.
  expect((await company.outbox())[0].mail?.body).toBe(body);
});

test('a late template leaves alone what the user has typed since, and only the last one comes', async ({
  page,
}) => {
  await open(page, 'task');
  // the sender comes by the same call
  await expect(dialog(page).getByLabel('Email from')).not.toHaveValue('');
  // Holds one function per template request. Calling it lets that request go on, so the test can
  // choose the order of the answers.
  const held: (() => void)[] = [];
  await page.route('**/templates/getEmailTemplate', async (route) => {
    await new Promise<void>((resolve) => held.push(resolve));
    await route.continue();
  });
  await choose(page, 'Choose template', 'New appointment');
  // Waits until the first request is held before the second template is chosen, so that held[0] is
  // surely the earlier one.
  await expect.poll(() => held.length).toBe(1);
  await choose(page, 'Choose template', 'Our appointment');
  await expect.poll(() => held.length).toBe(2);
  // Typed while both templates are still on their way, so neither may overwrite it.
  await dialog(page).getByLabel('Email subject').fill('See you soon');
  // The later choice is answered first, and its text fills the letter.
  held[1]();
  await expect(text(page)).toContainText('Karen Boyle');
  const earlier = page.waitForResponse('**/templates/getEmailTemplate');
  held[0]();
  // Without this wait the checks below would pass before the outdated answer had a chance to do
  // harm.
  await earlier;
  await expect(dialog(page).getByLabel('Email subject')).toHaveValue('See you soon');
  await expect(text(page)).toContainText('Karen Boyle');
});

test('a reminder that does not come leaves the recipients as they are', async ({ page }) => {
  await open(page, 'task');
  await choose(page, 'Choose template', 'New appointment');
  await expect(text(page)).toContainText('Karen Boyle');
  await page.route('**/templates/getEmailTemplate', (route) => route.abort());
  // This template's request fails. The recipients may change only along with the text that was
  // meant for them.
  await choose(page, 'Choose template', 'Our appointment');
  await expect(page.locator('.qix-alert._error')).toBeVisible();
  await expect(dialog(page).getByText('olivia.hart@example.com')).toBeVisible();
  await expect(dialog(page).getByText('karen.boyle@example.com')).toBeHidden();
  await button(page, 'Cancel').click();

  // one that is to be there from the start leaves an empty form
  await open(page, 'estimate');
  // The route still fails, so the estimate's own template doesn't come either.
  await expect(dialog(page).getByLabel('Email subject')).toHaveValue('');
});

test('a letter goes out although the user has put the phone away while it was being looked over', async ({
  page,
  company,
}) => {
  await open(page, 'estimate');
  await expect(text(page)).toContainText('Jamal Carter');
  // After "Send" the app asks for the template once more, to compare it with the letter. The test
  // holds that request, which keeps the sending in its middle.
  const look = holdNext(page, '**/templates/getEmailTemplate');
  await button(page, 'Send').click();
  const held = await look;
  await beAway(page, 11, false);
  await held.continue();
  await expect(dialog(page)).toBeHidden();
  // Being put away during the check must neither stop the letter nor send it twice.
  expect(await company.outbox()).toHaveLength(1);
});

test('a letter that is cancelled before it has left stays here, for another time', async ({
  page,
  company,
}) => {
  await open(page, 'estimate');
  await expect(text(page)).not.toBeEmpty();
  // A change by the user, by which the kept letter can be told from a fresh template.
  await dialog(page).getByLabel('Email subject').fill('Good news');
  // the app looks once more whether the company writes the same
  const held = holdNext(page, '**/templates/getEmailTemplate');
  await button(page, 'Send').click();
  const look = await held;
  // what is typed now would be in no letter
  await expect(dialog(page).locator('.modal-scroll')).toHaveAttribute('inert');
  // The letter is still being compared and hasn't been sent, so "Cancel" can stop it in time.
  await button(page, 'Cancel').click();
  await expect(page.getByText("Your message wasn't sent.")).toBeVisible();
  await expect(dialog(page)).toBeHidden();
  const looked = page.waitForResponse('**/templates/getEmailTemplate');
  await look.continue();
  // The late answer of the comparison must be in before the outbox is checked, as it could still
  // set off the sending.
  await looked;
  await open(page, 'estimate');
  await expect(dialog(page).getByLabel('Email subject')).toHaveValue('Good news');
  expect(await company.outbox()).toEqual([]);
});

test('a letter leaves although the app ends while it is being looked over', async ({
  page,
  company,
}) => {
  await open(page, 'estimate');
  await expect(text(page)).toContainText('Jamal Carter');
  const held = holdNext(page, '**/templates/getEmailTemplate');
  await button(page, 'Send').click();
  // This request is never continued. The reload ends it, so the letter can't leave by the way it
  // was started on.
  await held;
  // The letter has to be stored for sending before the app ends. After the reload it leaves from
  // there, without another click.
  await expect.poll(() => keysWith(page, '/templates/sendEmail')).not.toEqual([]);
  await page.reload();
  await expect.poll(() => company.outbox()).toHaveLength(1);
});

test('who closes the dialog when the letter has left already is told that it is being sent', async ({
  page,
  company,
}) => {
  await open(page, 'estimate');
  await expect(text(page)).not.toBeEmpty();
  // This time the sending itself is held and not the check before it, so it is too late to take
  // the letter back.
  const held = holdNext(page, '**/templates/sendEmail');
  await button(page, 'Send').click();
  const letter = await held;
  await button(page, 'Cancel').click();
  // Closing the dialog doesn't stop the request, and the user must not believe that it did.
  await expect(page.locator('app-alert-wrapper').getByText('Sending')).toBeVisible();
  await letter.continue();
  await expect.poll(() => company.outbox()).toHaveLength(1);
});

test('an e-mail does not leave without an address that was mistyped', async ({ page, company }) => {
  await open(page, 'estimate');
  const address = dialog(page).getByLabel('Email to').last();
  // Filled in without Enter. An address that was typed but not added still counts, so it has to
  // stop the letter rather than be dropped silently.
  await address.fill('jane@exam');
  await button(page, 'Send').click();
  await expectTold(page, 'valid email address');
  await address.fill('jane@example.com');
  await button(page, 'Send').click();
  await expect(dialog(page)).toBeHidden();
  const mails = (await company.outbox()).map(({ to }) => to);
  // Both recipients stand in one e-mail, the corrected address behind the contact's.
  expect(mails).toEqual(['jamal.carter@example.com, jane@example.com']);
});

test('a tap on "Send" sends the letter to the only recipient, who was just typed', async ({
  page,
  company,
}) => {
  await open(page, 'estimate');
  // Removes the recipient that came with the template, so that the typed address is the only one
  // left.
  await dialog(page).getByRole('button', { name: 'Delete' }).first().click();
  await dialog(page).getByLabel('Email to').last().fill('jane@example.com');
  // it still looks disabled, until the tap has left the field
  await button(page, 'Send').tap({ force: true });
  await expect(dialog(page)).toBeHidden();
  expect(await company.outbox()).toMatchObject([{ to: 'jane@example.com' }]);
});

test('a refusal is told, and a message whose answer is lost goes out once', async ({
  page,
  company,
}) => {
  await open(page, 'estimate');
  // A refusal comes as an ordinary answer with a status of false. The dialog has to read its
  // content, as the request itself succeeds.
  const refusal = { status: false, errors: { to: 'No such address', from: 'No such sender' } };
  await page.route('**/templates/sendEmail', (route) => route.fulfill({ json: refusal }), {
    times: 1,
  });
  await button(page, 'Send').click();
  await expect(page.getByText('No such address', { exact: true })).toBeVisible();

  await page.route(
    '**/templates/sendEmail',
    async (route) => {
      // The server handles the e-mail before the abort, so from here on it has been sent although
      // the page knows nothing of it.
      await answerOf(route, company.port);
      await route.abort();
    },
    { times: 1 },
  );
  // The aborted request gets no response in the page, so the response waited for here belongs to
  // the repeated one.
  const repeated = page.waitForResponse('**/templates/sendEmail');
  await button(page, 'Send').click();
  await expectTold(page, 'will be synchronized');
  await expect(dialog(page)).toBeHidden();
  await repeated;
  // The server got the same letter twice and has to recognise the second as a repetition.
  expect(await company.outbox()).toHaveLength(1);
});

test('a text message goes out as its template has it, and names the address of its e-mail', async ({
  page,
  company,
}) => {
  await open(page, 'task');
  await dialog(page).getByLabel('Send email').uncheck();
  await dialog(page).getByLabel('Send SMS').check();
  await choose(page, 'Choose template', /client/);
  // The pattern matches any text, so this waits until the first template is in the field.
  await expect(dialog(page).getByLabel('SMS text')).toHaveValue(/./);
  const held = holdNext(page, '**/templates/getSmsTemplate');
  await choose(page, 'Choose template', /estimator/);
  const template = await held;
  // Until the chosen template is there, "Send" would send the text of the previous one.
  await expect(button(page, 'Send')).toBeDisabled();
  await template.continue();
  await button(page, 'Send').click();
  await expect(dialog(page)).toBeHidden();
  const [{ to, text }] = await company.outbox();
  expect([to, text]).toEqual(['7055550111', expect.stringContaining('Phone: ')]);

  await open(page, 'estimate');
  await dialog(page).getByLabel('Send SMS').check();
  await expect(dialog(page).getByLabel('SMS text')).toHaveValue(/jamal.carter@example.com/);
  // The text message names the address to which the estimate is mailed. When the recipient is
  // replaced, the sentence has to follow, or it would send the client to the wrong mailbox.
  await dialog(page).locator('[id^=emailsEmailRemove]').click();
  await add(page, 'Email to', 'board@example.com');
  await expect(dialog(page).getByLabel('SMS text')).toHaveValue(/to board@example.com/);
});

test('without network the e-mail waits, and its text message behind it', async ({
  page,
  context,
  company,
}) => {
  await open(page, 'invoice');
  await dialog(page).getByLabel('Send SMS').check();
  await expect(dialog(page).getByLabel('SMS text')).toHaveValue(/20017-I/);
  await expect(page.locator('app-alert-wrapper')).toBeAttached(); // it loads in idle time
  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  await button(page, 'Send').click();
  await expect(dialog(page)).toBeHidden();
  // The e-mail and the text message count as two entries in the queue.
  await expect(page.locator('#usWaiting')).toContainText('2');
  await context.setOffline(false);
  await expect.poll(async () => (await company.outbox()).length).toBe(2);
  // The text message is the newer one, so the e-mail went out before it.
  expect((await company.outbox()).map(({ kind }) => kind)).toEqual(['sms', 'email']);
});

test('a letter that waits is taken back before it goes to the wrong client', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  await open(page, 'invoice');
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await button(page, 'Send').click();
  await page.locator('#usWaiting').click();
  await page.getByRole('button', { name: /^Delete colin.macrae@example.com/ }).click();
  // The first "Delete" belongs to the entry and this one to the question that follows. The exact
  // name keeps the two apart.
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  await expect(page.locator('#usWaiting')).toBeHidden();
  await goOnline(context);
  await expect(offlineNote(page)).toBeHidden();
  // The reload shows that the letter is gone from storage too, and not just from the list on
  // screen.
  await page.reload();
  await expect(page.locator('#invoiceMenu')).toBeVisible();
  expect(await company.outbox()).toEqual([]);
});

test('a text message about an estimate that the office has deleted stays here, with and without network', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  await open(page, 'estimate');
  await dialog(page).getByLabel('Send SMS').check();
  await dialog(page).getByLabel('Send email').uncheck();
  // The text must name the estimate before it is deleted, so that the message is really about a
  // record that no longer exists.
  await expect(dialog(page).getByLabel('SMS text')).toHaveValue(/20047-E/);
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  // The estimate's id is read from its project on the server, as the deletion needs that and not
  // the number in the text.
  const { data } = await marcus.get<{ data: { lead: { estimate: { estimate_id: number } } } }>(
    '/leads/fetch/20047',
  );
  await marcus.ask('/estimates/delete', { id: data.lead.estimate.estimate_id });
  await button(page, 'Send').click();
  await expect(page.getByText('There is no such record')).toBeVisible();

  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  // Offline, nobody can tell that the estimate is gone, so the message is queued and the dialog
  // closes as usual.
  await button(page, 'Send').click();
  await expect(dialog(page)).toBeHidden();
  await goOnline(context);
  // The refusal comes once the network is back. The message stays in the list as not saved, and
  // doesn't go out.
  await expect(page.locator('#usWaiting')).toContainText('Not saved');
  expect(await company.outbox()).toEqual([]);
});

test('a letter that is worded before the estimate is signed goes out with that estimate alone', async ({
  page,
  context,
  company,
}) => {
  const word = (page: Page) => page.getByRole('button', { name: 'Customize' }).click();
  const write = async (page: Page, estimate: number, subject: string) => {
    await page.goto(`/estimator/estimate/sign/${estimate}`);
    await drawSignature(page);
    await page.locator('#estimateSignEmail').check();
    await word(page);
    await dialog(page).getByLabel('Email subject').fill(subject);
    await button(page, 'Save').click();
    await expect(dialog(page)).toBeHidden();
  };
  // A second tab in the same context shares its storage with the first one. The two letters have
  // to be kept apart by their estimates, or the later would replace the earlier.
  const other = await context.newPage();
  await write(page, 30045, 'Thank you, Sofia!');
  await write(other, 30046, 'Thank you, Jamal!');

  // after a restart the letter is still there
  await page.reload();
  await drawSignature(page);
  await page.locator('#estimateSignEmail').check();
  await word(page);
  await expect(dialog(page).getByLabel('Email subject')).toHaveValue('Thank you, Sofia!');
  await add(page, 'Email to', 'board@example.com');
  // The worded letter outlasts "Cancel", and so does the recipient just added: the first e-mail
  // below is expected to go to that address.
  await button(page, 'Cancel').click();
  for (const [tab, subject, to] of [
    [page, 'Thank you, Sofia!', 'board@example.com'],
    [other, 'Thank you, Jamal!', 'jamal.carter@example.com'],
  ] as const) {
    await tab.locator('#estimateSignConfirm').click();
    // Polls the last e-mail, since it leaves some time after the click. The first tab's letter is
    // confirmed before the second tab signs, so the two can't be mixed up.
    await expect
      .poll(() => company.lastMail())
      .toMatchObject({ subject, to: expect.stringContaining(to) });
  }
});

test('a letter that is worded before the signature keeps its words when the total changes before "Confirm"', async ({
  page,
  company,
}) => {
  // Loads the signing screen anew and gets it ready for "Confirm", before the letter is worded and
  // again after the total has changed.
  const openSigning = async () => {
    await page.goto('/estimator/estimate/sign/30046');
    await drawSignature(page);
    await page.locator('#estimateSignEmail').check();
  };
  await openSigning();
  await page.getByRole('button', { name: 'Customize' }).click();
  await dialog(page).getByLabel('Email subject').fill('Thank you, Jamal!');
  await button(page, 'Save').click();
  await expect(dialog(page)).toBeHidden();
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  const discount = { discount_amount: 10, discount_percents: 1, discount_comment: '' };
  // Ten percent off 1,220.40 makes 1,098.36, after the letter was saved with the old total.
  await marcus.ask('/estimates/updateDiscount', { estimate_id: 30046, ...discount });
  await openSigning();
  await settled(page);
  await page.locator('#estimateSignConfirm').click();
  // The subject that the user wrote is kept, while the text names the new total.
  await expect
    .poll(() => company.lastMail())
    .toMatchObject({ subject: 'Thank you, Jamal!', text: expect.stringContaining('1,098.36') });
});
