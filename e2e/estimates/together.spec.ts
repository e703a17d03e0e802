/*
 * Runs the app in a browser as one user while requests straight to the server at `company.port`
 * play a colleague, the client or the same user's second device. A typical test opens an editor or
 * begins a draft, lets the other side change the same estimate, and then saves or restores the
 * network. After that it answers the app's questions and reads the result back from the server.
 * The order of steps decides what each side can know, so the helpers wait for traffic to settle
 * before they cut the network. The badge `#usWaiting` shows what is still queued on the device: it
 * disappears once that has gone through, and says "Not saved" when the user must decide.
 */
import type { BrowserContext, Page } from '@playwright/test';
import type { Estimate, Line } from '../../server/estimates/records.ts';
import type { Lead } from '../../server/leads/records.ts';
import type { Company } from '../company.ts';
import { changeConfiguration } from '../configuration.ts';
import { keptOnDevice, keysWith } from '../device.ts';
import { answer, expect, expectTold, offlineNote, settled, signIn, test } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { add, expectDrawn, goOffline, goOnline, pdf, photo, saveInEditor } from '../media/strip.ts';
import { Office } from '../office.ts';
import { drawSignature } from './signature.ts';

// Olivia has an estimate open in the app while Marcus changes it at a desk.

/** The smallest possible PNG picture, in Base64. */
const PIXEL =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

/** A lead without an estimate, and the address at which Olivia makes one. */
const LEAD = { client_id: 10036, lead_id: 20068 };
/**
 * The address names no estimate, so it opens the draft as long as the lead has none. Once somebody
 * has saved an estimate for the lead, the app moves on to an address with `estimate_id`, which
 * many tests wait for.
 */
const NEW = '/estimator/estimate/create?type=estimate&client_id=10036&lead_id=20068';

/**
 * The parameters run estimate, lead, client, while the address lists the client first. All three
 * are plain numbers, so a call with two of them swapped still compiles and simply opens the wrong
 * thing.
 */
const editorOf = (estimate: number, lead: number, client: number) =>
  `/estimator/estimate/create?type=estimate&client_id=${client}&lead_id=${lead}&estimate_id=${estimate}`;

/**
 * Saves an estimate that exists already, for the wait is for "is updated". A first save reports
 * "is created", so tests of new estimates click `#estimateSubmit` themselves. Without network the
 * same words appear as soon as the save is queued, so they don't prove that the server has it. If
 * the app asks a question instead, this waits in vain and fails, which makes it a check that
 * nothing was asked.
 */
const save = async (page: Page) => {
  await page.locator('#estimateSubmit').click();
  // soon after its start the app still loads its other screens, which a busy machine takes long for
  const told = page.locator('estimate-navigate strong');
  await expect(told).toContainText('is updated', { timeout: 60_000 });
};

/**
 * The desk has a session of its own and no browser page. What it does reaches the page only
 * through the server, so a page that is already open doesn't know of it until it asks.
 */
const atDesk = (company: Company) => new Office(company.port, 'marcus.lind').signIn();

/**
 * Asks the server anew on each call, so it can be polled, and a value read earlier stays as it was
 * for comparison.
 */
const read = async (office: Office, id: number) =>
  (await office.get<{ data: Estimate }>(`/estimates/fetch/${id}`)).data;

/** Reads the draft that the server keeps of the new estimate for `LEAD`. */
async function readDraft(office: Office): Promise<Estimate> {
  // The draft is looked up by client and lead, as it has no estimate id yet.
  const answer = await office.ask<{ lead: { estimate?: Estimate } }>(
    '/estimates/getDraftEstimate',
    LEAD,
  );
  return answer.lead.estimate ?? ({ estimates_service: [] as Line[] } as Estimate);
}

/** Saves the estimate for `LEAD` at a desk, with these lines, and gives its id. */
async function saveNew(office: Office, estimates_service: object[]): Promise<number> {
  // Only the ids of the lead and the lines are sent. Tests that also need notes, tax, discount or
  // photos in the colleague's estimate call `/estimates/save` on their own.
  const save = { ...LEAD, estimates_service };
  return (await office.ask<{ estimate_id: number }>('/estimates/save', save)).estimate_id;
}

/** Sends the client an e-mail about an estimate. */
async function sendTo(office: Office, entityId: number): Promise<void> {
  const from = 'olivia.hart@example.com';
  const mail = { from, to: ['ann@example.com'], subject: 'Your estimate', body: 'Hello' };
  // Ties the mail to the estimate. Two tests build on this: in one the app no longer ticks "Send
  // email" for a client who has the mail, and in the other it holds back a second one.
  const app_data = { mail: { entityType: 'estimate', entityId } };
  await office.ask('/templates/sendEmail', { ...mail, app_data });
}

/** Saves a colleague's change of an estimate, with all of the estimate, as the editor does. */
async function saveAtDesk(
  office: Office,
  id: number,
  change: (lines: Line[], estimate: Estimate) => object | void,
): Promise<void> {
  // Reads the estimate right before changing it, so the desk always saves on top of the latest
  // state and never undoes what the page has saved before.
  const saved = await read(office, id);
  const { client_id, lead_id, discount, estimates_service } = saved;
  const body = { estimate_id: id, client_id, lead_id, discount, estimates_service };
  // `change` may edit the lines in place, which works although `body` is built already, because
  // both hold the same array. Fields outside the lines have to be returned, as `{ discount }` is
  // in one test, and then replace those of `body`. When nothing is returned, spreading `undefined`
  // adds nothing.
  const more = change(estimates_service, saved);
  await office.ask('/estimates/save', { ...body, ...more });
}

/** Cuts the network once the app has loaded and sent all that it can. */
async function loseNetwork(page: Page, appUrl: string): Promise<void> {
  // Requests still under way would fail when the network goes, and the test could no longer tell
  // what the server has received. The wait for the note at the end matters as well: only then does
  // the app know that it is offline and queue what follows.
  await settled(page);
  await goOffline(page.context(), appUrl);
  await expect(offlineNote(page)).toBeVisible();
}

/** Signs Olivia in, opens an editor, and then cuts the network. */
async function openOffline(page: Page, appUrl: string, editor: string): Promise<void> {
  await signIn(page, 'olivia.hart');
  await page.goto(editor);
  // The editor must have loaded its estimate while there is still a network. The field with the
  // notes serves as the sign of that.
  await expect(page.getByLabel('Crew notes')).toBeVisible();
  await loseNetwork(page, appUrl);
}

/**
 * `exact` is needed since Playwright otherwise matches part of a name and ignores case, so "Save"
 * would also find other buttons with that word in them. The line is only in the editor after this;
 * saving the estimate is a separate step.
 */
async function addLine(page: Page, service: string, price: string): Promise<void> {
  await page.getByRole('button', { name: service, exact: true }).click();
  await page.locator('#servTotal').fill(price);
  await page.getByRole('button', { name: 'Save', exact: true }).click();
}

/** Signs Olivia in, and begins an estimate for `LEAD` with a first line. */
async function beginEstimate(page: Page): Promise<void> {
  await signIn(page, 'olivia.hart');
  await page.goto(NEW);
  await addLine(page, 'Crown cleaning', '500');
}

/** Begins an estimate on her phone whose draft the server has, and signs her in on a laptop too. */
async function beginShared(page: Page, port: number) {
  // The laptop signs in as the same user, so this is one person with two devices and not a
  // colleague.
  const laptop = await new Office(port, 'olivia.hart').signIn();
  await beginEstimate(page);
  // Gives the lines afresh at each call. The poll below waits until the draft has reached the
  // server, because the app sends it in the background after the line is entered. The array in
  // `toMatchObject` must have the same length, so exactly one line is expected.
  const drafted = async () => (await readDraft(laptop)).estimates_service;
  await expect.poll(drafted).toMatchObject([{ service_price: 500 }]);
  return { laptop, drafted };
}

/**
 * The amount is in dollars here: 40 off a line of 500 leaves 460. The one test that needs a
 * percentage clicks `#discountPercent` itself before it fills the amount.
 */
async function giveDiscount(page: Page, amount: string): Promise<void> {
  await page.getByRole('button', { name: 'Discount' }).click();
  await page.locator('#discountAmount').fill(amount);
  await page.getByRole('button', { name: 'Apply' }).click();
}

/**
 * Picks a rate that differs from the 13% of HST used elsewhere in these tests, so the saved
 * `tax_value` tells whose tax has won: 5 for the phone, 13 for the desk.
 */
async function chooseGst(page: Page): Promise<void> {
  await page.locator('#estimateTaxModal').click();
  await page.getByRole('combobox', { name: 'Choose the tax' }).click();
  await page.getByRole('option', { name: 'GST (5%)' }).click();
  await page.getByRole('button', { name: 'Apply' }).click();
}

/**
 * Opens a line by its text and closes it again with its own Save button. The text must occur in
 * one line only, as Playwright refuses to click a locator that matches several elements.
 */
async function setPrice(page: Page, line: string, price: string): Promise<void> {
  await page.locator('estimate-line').getByText(line).click();
  await page.getByLabel('Total:').fill(price);
  await page.getByRole('button', { name: 'Save', exact: true }).click();
}

/**
 * Turns an estimate into short texts such as "Tree removal 1600", in the order of its lines.
 * Comparing the whole list with `toEqual` therefore also shows lines that are lost, doubled or
 * moved. A bundle appears as one entry with its own price, without its contents.
 */
const brief = ({ estimates_service }: Estimate) =>
  estimates_service.map(({ service_name, service_price }) => `${service_name} ${service_price}`);

// Each row gives estimate, lead and client in the order that `editorOf` expects. `as const` keeps
// the rows as tuples, so the ids are typed as numbers and not as a mix of text and number.
for (const [what, id, lead, client] of [
  ['bundles, machines and expenses', 30020, 20020, 10020],
  ['trees', 30025, 20026, 10026],
  ['an invoiced line', 30017, 20017, 10017],
  ['an invoiced bundle', 30003, 20003, 10003],
] as const) {
  test(`an estimate that is opened and saved stays as it was: ${what}`, async ({
    page,
    company,
  }) => {
    const office = await atDesk(company);
    // `lastemail` is taken out, so a difference in it doesn't count. All other fields are
    // compared.
    const { lastemail: _, ...before } = await read(office, id);
    await signIn(page, 'olivia.hart');
    await stepTo(page, editorOf(id, lead, client));
    await expect(page.getByLabel('Crew notes')).toBeVisible({ timeout: 60_000 });
    await save(page);
    // Each field read before must come back with the same value, and lists must keep their length.
    // Only additional fields in the objects would go unnoticed.
    expect(await read(office, id)).toMatchObject(before);
  });
}

test('a crew note undoes nothing that a colleague and the client have changed meanwhile', async ({
  page,
  company,
}) => {
  // The editor is opened and the note typed before the desk does anything, so the page still holds
  // the old line status, discount and tags. If saving sent those back as they were, the
  // colleague's changes would be undone.
  const marcus = await atDesk(company);
  await signIn(page, 'olivia.hart');
  await page.goto(editorOf(30042, 20043, 10043));
  await page.getByLabel('Crew notes').fill('Beware of the dog');

  // Takes the second line. Status 1 marks it as left out by the client, which also lowers the
  // total.
  const [, stump] = (await read(marcus, 30042)).estimates_service;
  const line = { estimates_services_id: stump!.id, estimates_services_status_id: 1 };
  await marcus.ask('/estimatesservices/update_status', line);
  const discount = { discount_amount: 10, discount_percents: 1, discount_comment: 'Neighbour' };
  await marcus.ask('/estimates/updateDiscount', { estimate_id: 30042, ...discount });
  await marcus.ask('/leads/update_lead', { lead_id: 20043, tags: ['Hazard'] });
  // The total is read after all changes at the desk and before the note is saved. It has to be the
  // same afterwards, since a note costs nothing.
  const { total_with_tax } = (await read(marcus, 30042)).calculate;

  await save(page);
  const saved = await read(marcus, 30042);
  // The list of statuses must match line by line: only the second one has changed, and the others
  // are still at 0.
  expect(saved).toMatchObject({
    ...{ estimate_crew_notes: 'Beware of the dog', discount, calculate: { total_with_tax } },
    estimates_service: [{ service_status: 0 }, { service_status: 1 }, { service_status: 0 }],
    lead: { tags: [{ name: 'Hazard' }] },
  });
});

test('work that the crew adds to its job stays when somebody saves a note', async ({
  page,
  company,
}) => {
  // The crew member's session adds a line while the editor is already open with a list that lacks
  // it. A save that took the editor's list as complete would delete that line.
  const diego = await new Office(company.port, 'diego.ramos').signIn();
  await signIn(page, 'olivia.hart');
  await page.goto(editorOf(30018, 20018, 10018));
  await page.getByLabel('Office notes').fill('Wants a call before');
  const line = { service_name: 'Extra limb', service_price: 150, is_additional_work: true };
  const added = { estimate_id: 30018, estimates_service: [line] };
  await diego.ask('/estimatesservices/add_additional_services', added);
  // Read after the crew's line was added and before the note is saved, so the comparison covers
  // the new line along with the old ones.
  const before = await read(diego, 30018);

  await save(page);
  const saved = await read(diego, 30018);
  expect(brief(saved)).toEqual(brief(before));
  expect(saved.estimates_service.at(-1)).toMatchObject(line);
  expect(saved.estimate_office_notes).toBe('Wants a call before');
});

test('a signed estimate keeps its sum when a note is saved later that waited without network', async ({
  page,
  company,
  context,
  appUrl,
}) => {
  // The note is queued offline with the estimate as the page knew it, with the recommended line
  // still counted. The client declines that line and signs only afterwards, so the queued save
  // arrives with outdated knowledge.
  const marcus = await atDesk(company);
  await openOffline(page, appUrl, editorOf(30043, 20044, 10044));
  await page.getByLabel('Crew notes').fill('Beware of the dog');
  await save(page);

  // the client leaves out a recommended line, and signs
  const [, , recommended] = (await read(marcus, 30043)).estimates_service;
  // Must come before the signature, so that the sum which the client signs is already the one
  // without this line.
  const declined = { estimates_services_id: recommended!.id, estimates_services_status_id: 1 };
  await marcus.ask('/estimatesservices/update_status', declined);
  const data = `data:image/png;base64,${PIXEL}`;
  await marcus.ask('/estimates/confirm', { lead_id: 20044, data, is_email: 0, emails: [] });
  const signed = await read(marcus, 30043);

  await goOnline(context);
  // The badge disappears only when the queue has been dealt with. Reading the estimate earlier
  // could find the signed state simply because the note had not arrived yet.
  await expect(page.locator('#usWaiting')).toBeHidden({ timeout: 60_000 });
  const saved = await read(marcus, 30043);
  expect(saved.estimate_crew_notes).toBe('Beware of the dog');
  // Compares the whole calculation with the one at the time of signing, so a shift of the tax or a
  // subtotal would be noticed too, not just one of the total.
  expect(saved.calculate).toEqual(signed.calculate);
  expect(saved.estimate_status).toEqual(signed.estimate_status);
});

test('a total that the client has signed since, and a line that the crew has done, change only after a question', async ({
  page,
  company,
  context,
  appUrl,
}) => {
  // Two conflicts meet in one queued save. The user has deleted a line that the crew completes
  // meanwhile, and has raised a price in an estimate that the client then signs. Each needs an
  // answer of its own, the first about the line and the second about the total.
  const marcus = await atDesk(company);
  const total = async () => (await read(marcus, 30042)).calculate.total_with_tax;
  const sign = () => {
    const data = `data:image/png;base64,${PIXEL}`;
    return marcus.ask('/estimates/confirm', { lead_id: 20043, data, is_email: 0, emails: [] });
  };
  // The locator is evaluated anew at each use, so it finds whichever dialog is open. Later steps
  // add `last()` because a second dialog may lie on top of the first.
  const question = page.getByRole('dialog');
  const editor = editorOf(30042, 20043, 10043);
  await openOffline(page, appUrl, editor);
  await setPrice(page, 'Tree removal', '1700');
  // The number in the id is the place of the line, counted from 0, so this is the menu of the
  // second line, "Stump grinding".
  await page.locator('#estimateLineMenu1').click();
  await page.getByRole('button', { name: 'Delete' }).click();
  await answer(page, 'Yes');
  await save(page);
  const [, stump] = (await read(marcus, 30042)).estimates_service;
  const done = { estimates_services_id: stump!.id, estimates_services_status_id: 2 };
  await marcus.ask('/estimatesservices/update_status', done);
  await sign();

  await goOnline(context);
  await page.locator('#usWaiting', { hasText: 'Not saved' }).click();
  await expect(question).toContainText(
    'Stump grinding: yours deleted, saved meanwhile $ 220.00, Completed',
  );
  await question.getByRole('button', { name: 'What counts' }).click();
  // Choosing "Completed" takes the desk's side and keeps the line that the user had deleted.
  await page.getByRole('radio', { name: 'Completed' }).check();
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await expect(question.last()).toContainText('signed this estimate');
  // With 13% tax, the signed total is (1580 + 220 + 240) × 1.13 = 2,305.20. With the new price of
  // 1700 and the completed line kept, it becomes (1700 + 220 + 240) × 1.13 = 2,440.80.
  await expect(question.last()).toContainText('$ 2,305.20 → $ 2,440.80');
  // As long as the question is open, the server must still have the signed total. Only the answer
  // below lets the new one through.
  expect(await total()).toBe(2305.2);
  await page.getByRole('button', { name: 'Go on all the same' }).click();
  await expect(page.locator('#usWaiting')).toBeHidden();
  expect(await total()).toBe(2440.8);
});

test("an estimate whose new total the user has agreed to goes to the client, although a colleague's discount is in it", async ({
  page,
  company,
}) => {
  // The client signs first, then the user changes a price, and then the desk grants 10%. The
  // discount comes after the editor was opened, so the total that the page shows differs from the
  // one that the server will calculate.
  const marcus = await atDesk(company);
  const data = `data:image/png;base64,${PIXEL}`;
  await marcus.ask('/estimates/confirm', { lead_id: 20043, data, is_email: 0, emails: [] });
  await signIn(page, 'olivia.hart');
  await page.goto(editorOf(30042, 20043, 10043));
  await setPrice(page, 'Tree removal', '1700');
  await page.getByLabel('Send email').check();
  const discount = { discount_amount: 10, discount_percents: 1, discount_comment: 'Winter' };
  await marcus.ask('/estimates/updateDiscount', { estimate_id: 30042, ...discount });

  await page.locator('#estimateSubmit').click();
  // Both sums contain the colleague's discount: 2040 × 0.9 × 1.13 = 2,074.68 before and 2160 × 0.9
  // × 1.13 = 2,196.72 after. The question thus shows only what the user's own price does.
  await expect(page.getByRole('dialog')).toContainText('$ 2,074.68 → $ 2,196.72');
  await page.getByRole('button', { name: 'Go on all the same' }).click();
  await expectTold(page, 'Email was successfully sent');
  // The mail has to state the total that the user has agreed to. That one answer covers both
  // saving and sending, as no further question is answered here.
  expect((await company.outbox())[0]?.text).toContain('$ 2,196.72');
});

test('an estimate in which a colleague has changed a price goes to the client once the user has agreed to its total', async ({
  page,
  company,
}) => {
  const marcus = await atDesk(company);
  await signIn(page, 'olivia.hart');
  await page.goto(editorOf(30042, 20043, 10043));
  await page.getByLabel('Crew notes').fill('Beware of the dog');
  await page.getByLabel('Send email').check();
  await page.getByLabel('Send SMS').check();
  // `void` matters here: `Object.assign` returns the line, and `saveAtDesk` would spread its
  // fields over the estimate that it sends.
  await saveAtDesk(marcus, 30042, ([line]) => void Object.assign(line!, { service_price: 1600 }));
  const { total_with_tax } = (await read(marcus, 30042)).calculate;
  // Messages are counted from here, so mail that was already in the outbox doesn't disturb the
  // checks.
  const sent = (await company.outbox()).length;

  await page.locator('#estimateSubmit').click();
  const question = page.getByRole('dialog');
  // The `s` flag lets the dot match line breaks, since the heading and the button may stand on
  // different lines. The user has only typed a note, but the message would state a price that they
  // haven't seen, hence the question.
  await expect(question).toContainText(/This has changed since you saw it.*Send email/s);
  // Nothing may leave while the question is open; otherwise the client would get a total that the
  // user has not agreed to.
  expect(await company.outbox()).toHaveLength(sent);
  await question.getByRole('button', { name: 'Go on all the same' }).click();
  await expectTold(page, 'Email was successfully sent');
  // the text message follows without another question
  await expect.poll(async () => (await company.outbox()).length).toBe(sent + 2);
  // The total is (1600 + 220 + 240) × 1.13 = 2,327.80. Without two fixed decimals it would be
  // written as "2,327.8" and not be found in the messages.
  const total = total_with_tax.toLocaleString('en-US', { minimumFractionDigits: 2 });
  // Looks at the first two entries of the outbox, which are the new e-mail and text message only
  // if the outbox lists the latest first.
  for (const { text } of (await company.outbox()).slice(0, 2)) expect(text).toContain(total);
  await expect(page.locator('#usWaiting')).toBeHidden();
});

test('who gives up the messages about an estimate that costs something else by now is asked once', async ({
  page,
  company,
}) => {
  // The situation is that of the test above, but the user cancels. Both messages depend on the
  // same outdated total, so one refusal has to do for both.
  const marcus = await atDesk(company);
  await signIn(page, 'olivia.hart');
  await page.goto(editorOf(30042, 20043, 10043));
  await page.getByLabel('Send email').check();
  await page.getByLabel('Send SMS').check();
  await saveAtDesk(marcus, 30042, ([line]) => void Object.assign(line!, { service_price: 1600 }));
  const sent = (await company.outbox()).length;
  await page.locator('#estimateSubmit').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();
  // Both messages are still waiting after the refusal. The missing dialog below shows that the
  // second one doesn't ask again, and the outbox that neither was sent.
  await expect(page.locator('#usWaiting')).toContainText('2');
  await expect(page.getByRole('dialog')).toHaveCount(0);
  expect(await company.outbox()).toHaveLength(sent);
});

test('what two tabs save of one estimate without network is all kept', async ({
  page,
  company,
  context,
  appUrl,
}) => {
  const editor = editorOf(30020, 20020, 10020);
  // A second tab in the same context shares the sign-in, the storage and the lost network. It
  // opens the editor after the cut, so it lives on what the device has kept.
  const other = await context.newPage();
  await openOffline(page, appUrl, editor);
  await other.goto(editor);
  const texts = ['Beware of the dog', 'Gate code 1234'];
  for (const [place, tab] of [page, other].entries())
    await tab.getByLabel('Crew notes').fill(texts[place]!);
  // Both editors were open before either one saved, so the second save knows nothing of the first.
  // It must be queued next to it and not in its place.
  for (const tab of [page, other]) await save(tab);
  // one that knows what is queued replaces it
  await other.goto(editor);
  // This tab was opened again after its first save and has seen what is queued, so "Gate code
  // 5678" takes the place of "Gate code 1234". The note of the other tab must survive that.
  await other.getByLabel('Crew notes').fill('Gate code 5678');
  await save(other);

  await goOnline(context);
  await expect(page.locator('#usWaiting')).toBeHidden({ timeout: 60_000 });
  const { estimate_crew_notes: notes } = await read(await atDesk(company), 30020);
  // The two notes are joined with a line break. They are sorted before the comparison, so the test
  // doesn't depend on which one arrived first.
  expect(notes?.split('\n').sort()).toEqual(['Beware of the dog', 'Gate code 5678']);
});

test('two prices for one line: the user says which counts', async ({ page, company }) => {
  const marcus = await atDesk(company);
  await signIn(page, 'olivia.hart');
  await page.goto(editorOf(30042, 20043, 10043));
  // The stump's price goes from 220 to 240 here and to 260 at the desk, so both sides have changed
  // it. The tree's price is changed only by the desk and the note only by the user, and these two
  // need no question.
  await setPrice(page, 'Stump grinding', '240');
  await page.getByLabel('Crew notes').fill('Beware of the dog');
  await saveAtDesk(marcus, 30042, (lines) => {
    Object.assign(lines[0]!, { service_price: 1600 });
    Object.assign(lines[1]!, { service_price: 260 });
  });

  await page.locator('#estimateSubmit').click();
  const question = page.getByRole('dialog');
  await expect(question).toContainText('Stump grinding');
  // Two radio buttons mean a single disputed value with its two sides. More of them would show
  // that the app also asks about what only one side has changed.
  await expect(question.getByRole('radio')).toHaveCount(2);
  await question.getByRole('button', { name: 'Cancel' }).click();
  // nothing is saved, and nothing of hers is gone
  await expect(page.getByLabel('Crew notes')).toHaveValue('Beware of the dog');
  // Cancel stops the whole save, including the note that nobody disputes. The server still has the
  // empty note.
  expect((await read(marcus, 30042)).estimate_crew_notes).toBe('');

  await page.locator('#estimateSubmit').click();
  // The second attempt asks again, so the cancelled question has left no decision behind. This
  // time the desk's 260 is chosen, against the user's own 240.
  await question.getByRole('radio', { name: '$ 260.00' }).check();
  await question.getByRole('button', { name: 'Save' }).click();
  await expect(page.locator('estimate-navigate strong')).toContainText('is updated');
  const saved = await read(marcus, 30042);
  expect(brief(saved)).toEqual(['Tree removal 1600', 'Stump grinding 260', 'Firewood cutting 240']);
  expect(saved.estimate_crew_notes).toBe('Beware of the dog');
});

test('a bundle that both change costs what its lines cost, and a disputed quantity leaves their prices apiece', async ({
  page,
  company,
}) => {
  const marcus = await atDesk(company);
  // Builds a line from a price apiece: `service_price` is the price times the quantity.
  // `priced('Pruning', 110, 2)` gives a cost of 110 and a price of 220.
  const priced = (service_name: string, one: number, quantity = 1) => ({
    ...{ service_name, quantity, cost: one, service_price: one * quantity },
  });
  const contents = [{ ...priced('Pruning', 100), service_id: 101, tempId: 2 }];
  const bundle = {
    ...priced('Hedge set', 100),
    is_bundle: 1,
    tempId: 1,
    bundles_services: contents,
  };
  const made = { ...LEAD, estimates_service: [bundle] };
  const { estimate_id: id } = await marcus.ask<{ estimate_id: number }>('/estimates/save', made);
  // Gives quantity and price of the bundle itself, which is the only line of this estimate. The
  // prices of its contents show up only in that sum.
  const saved = async () => {
    const [line] = (await read(marcus, id)).estimates_service;
    return [line!.quantity, line!.service_price];
  };
  const quantity = page.locator('#bundleQuantity0');
  await signIn(page, 'olivia.hart');
  await page.goto(editorOf(id, 20068, 10036));
  await quantity.fill('3');
  await saveAtDesk(marcus, id, ([own]) => {
    // The new line goes into the bundle's own list, which is part of what `saveAtDesk` sends. The
    // price of the bundle isn't adjusted here, so the final sum shows whether it was worked out
    // again from the contents.
    own!.bundles_services!.push({ ...priced('Extra limb', 350), tempId: 3 } as unknown as Line);
  });
  await save(page);
  // The user has set the quantity to 3 and the desk has added a line for 350, which don't
  // contradict each other. The price is 3 × (100 + 350) = 1350, a number that neither side had on
  // its own.
  expect(await saved()).toEqual([3, 1350]);

  // Opens the editor afresh, so the second round starts from the merged bundle with quantity 3 and
  // two lines inside.
  await page.goto(editorOf(id, 20068, 10036));
  await quantity.fill('4');
  await page.locator('estimate-bundle').getByText('Pruning').click();
  // With a quantity of 4, a total of 480 means 120 apiece. That price apiece has to outlast the
  // dispute about the quantity.
  await page.getByLabel('Total:').fill('480');
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await saveAtDesk(marcus, id, ([own]) => {
    // The desk sets the quantity to 2 and prices both contents for it, with pruning at 110 apiece.
    // Quantity and pruning are now disputed, while the limb stays at 350 apiece.
    const [pruning, limb] = own!.bundles_services!;
    Object.assign(own!, { quantity: 2 });
    Object.assign(pruning!, priced('Pruning', 110, 2));
    Object.assign(limb!, priced('Extra limb', 350, 2));
  });
  await page.locator('#estimateSubmit').click();
  const question = page.getByRole('dialog');
  await question.getByRole('radio', { name: 'saved meanwhile 2' }).check();
  // Once the quantity of 2 is chosen, the question compares the prices apiece, 120 and 110, and
  // not totals for different quantities. `\s` also matches a no-break space, which matters because
  // Playwright evens out whitespace for plain text but not for a regular expression.
  await expect(question).toContainText(/1 × \$\s120\.00.*1 × \$\s110\.00/s);
  await question.getByRole('button', { name: 'Save' }).click();
  await expect(page.locator('estimate-navigate strong')).toContainText('is updated');
  // Only the quantity was picked, so the user's own 120 for pruning stays selected. The bundle
  // costs 2 × (120 + 350) = 940.
  expect(await saved()).toEqual([2, 940]);
});

test('two wordings for one sentence that the client signs: the user says which counts', async ({
  page,
  company,
}) => {
  const marcus = await atDesk(company);
  // Called once before the editor opens, to set the common starting text, and once after the user
  // has typed, to create the conflict. Both calls change the first line only.
  const describe = (service_description: string) =>
    saveAtDesk(marcus, 30043, ([line]) => void Object.assign(line!, { service_description }));
  await describe('Limbs over 5 cm.\nRake up.');
  await signIn(page, 'olivia.hart');
  await page.goto(editorOf(30043, 20044, 10044));
  await page.locator('estimate-line').getByText('Hedge trimming').click();
  await page.getByLabel('Description').fill('Limbs over 3 cm.\nRake up and mow.');
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await describe('Limbs over 8 cm.\nRake up.');

  await page.locator('#estimateSubmit').click();
  const question = page.getByRole('dialog');
  // Both have changed the first sentence, from 5 cm to 3 cm here and to 8 cm at the desk. The
  // second sentence was changed by the user alone.
  await expect(question).toContainText('Hedge trimming, Description');
  await question.getByRole('radio', { name: 'Limbs over 8 cm.' }).check();
  await question.getByRole('button', { name: 'Save' }).click();
  await expect(page.locator('estimate-navigate strong')).toContainText('is updated');
  const [line] = (await read(marcus, 30043)).estimates_service;
  // The outcome mixes both sides: the first sentence as the desk wrote it, and the second with the
  // user's addition. Choosing a side for one sentence must not replace the whole description.
  expect(line!.service_description).toBe('Limbs over 8 cm.\nRake up and mow.');
});

test('a save that has waited keeps what a colleague has done, and asks about what both have changed', async ({
  page,
  company,
  context,
  appUrl,
}) => {
  const marcus = await atDesk(company);
  await openOffline(page, appUrl, editorOf(30042, 20043, 10043));
  await setPrice(page, 'Stump grinding', '240');
  await page.getByLabel('Crew notes').fill('Beware of the dog');
  await save(page);
  const discount = { discount_amount: 10, discount_percents: 1, discount_comment: 'Neighbour' };
  // Changes the lines in place and returns the discount, which `saveAtDesk` puts into the request
  // in place of the old one. The tree's price and the discount are the desk's alone, and only the
  // stump's price clashes with the queued save.
  await saveAtDesk(marcus, 30042, (lines) => {
    Object.assign(lines[0]!, { service_price: 1600 });
    Object.assign(lines[1]!, { service_price: 260 });
    return { discount };
  });

  await goOnline(context);
  const outcome = page.locator('estimate-navigate strong');
  // The first word about the save was "is updated", as it was only queued. When it meets the
  // desk's change, the same element has to take that back.
  await expect(outcome).toContainText('is not saved');
  await page.locator('#usWaiting', { hasText: 'Not saved' }).click();
  const waiting = page.getByRole('dialog');
  await expect(waiting).toContainText('Stump grinding: yours $ 240.00, saved meanwhile $ 260.00');
  // Closes the list of waiting saves, so the question is opened from the page itself. Other tests
  // take the way through the list.
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'What counts' }).click();
  await page.getByRole('radio', { name: '$ 240.00' }).check();
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await expect(page.locator('#usWaiting')).toBeHidden();
  await expect(outcome).toContainText('is updated');
  const saved = await read(marcus, 30042);
  // The user's 240 wins for the stump, while the desk's 1600 for the tree and its discount stay.
  // Neither of those was asked about.
  expect(brief(saved)).toEqual(['Tree removal 1600', 'Stump grinding 240', 'Firewood cutting 240']);
  expect(saved).toMatchObject({ estimate_crew_notes: 'Beware of the dog', discount });

  // the device has what both have made of it, too
  const copy = async () => (await keptOnDevice(page))['quorvin_estimate_30042'];
  // The copy on the device must have the merged prices before the network is cut, because from
  // then on the estimate is shown from that copy.
  await expect.poll(copy).toContain('1600');
  await goOffline(context, appUrl);
  await page.locator('#openEstimate').click();
  await expect(page.getByText('$ 1,600.00')).toBeVisible();
  // The lines add up to 1600 + 240 + 240 = 2080. Less 10% and with 13% tax, that is 1872 × 1.13 =
  // 2,115.36, so the copy contains the discount as well.
  await expect(page.getByText('$ 2,115.36').first()).toBeVisible();
});

test('what is saved twice without network arrives whole, and can be taken back while it is sent', async ({
  page,
  company,
  context,
  appUrl,
}) => {
  const marcus = await atDesk(company);
  // Reads the price of the second line from the server at each call, for polling now and for the
  // comparison at the end.
  const stump = async () => (await read(marcus, 30042)).estimates_service[1]!.service_price;
  const before = await stump();
  const editor = editorOf(30042, 20043, 10043);
  await openOffline(page, appUrl, editor);
  await page.getByRole('button', { name: 'Discount' }).click();
  // Switches from an amount to a percentage, so the 10 below means 10%.
  await page.locator('#discountPercent').click();
  await page.locator('#discountAmount').fill('10');
  await page.getByRole('button', { name: 'Apply' }).click();
  await save(page);
  // Loads the app again between the two saves. The second one therefore starts from what the
  // device has kept of the first, and the discount must not get lost on the way.
  await page.goto(editor);
  await setPrice(page, 'Stump grinding', '999');
  await save(page);

  await page.goto(editor);
  // With a list, Playwright looks for elements that contain these texts in this order. An empty
  // text fits any line, so the price has to be in a line with one before and one after it: the
  // second of three.
  await expect(page.locator('estimate-line')).toContainText(['', '999.00', '']);
  await goOnline(context);
  await expect.poll(stump).toBe(999);
  await expect(page.locator('#usWaiting')).toBeHidden();
  const discount = { discount_amount: 10, discount_percents: 1 };
  expect(await read(marcus, 30042)).toMatchObject({ discount });

  // The editor has been open since before the queue was sent. Going back to the first price must
  // count as a change against the 999 that has just been saved; if it were taken for "unchanged",
  // 999 would stay.
  await setPrice(page, 'Stump grinding', String(before));
  await save(page);
  expect(await stump()).toBe(before);
  expect(await read(marcus, 30042)).toMatchObject({ discount });
});

test('a refused save opens with what a colleague has done meanwhile', async ({
  page,
  company,
  context,
  appUrl,
}) => {
  const marcus = await atDesk(company);
  await openOffline(page, appUrl, editorOf(30042, 20043, 10043));
  await setPrice(page, 'Stump grinding', '240');
  await page.getByLabel('Crew notes').fill('Too long');
  await save(page);
  // Plays a server that refuses the save for its note. It must be in place before the network
  // returns, as the queued save goes out at once.
  await page.route('**/estimates/save', async (route) => {
    // Requests without this note, or without a body, go on to the real server, so the later save
    // with the note "Short" succeeds.
    if (!route.request().postData()?.includes('Too long')) return route.continue();
    // Lets the page read the made-up answer even when the server has another origin than the app.
    // Without it the browser would report a failed request and not a refusal.
    const headers = { 'access-control-allow-origin': '*' };
    await route.fulfill({ json: { status: false, errors: ['Too long'] }, headers });
  });
  const raise = (service_price: number) =>
    saveAtDesk(marcus, 30042, (lines) => void Object.assign(lines[0]!, { service_price }));
  // The desk raises the first line while the user's save is waiting, so the editor that opens
  // after the refusal must already show 1600.
  await raise(1600);
  await goOnline(context);

  await page.locator('#usWaiting', { hasText: 'Not saved' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Edit' }).click();
  const notes = page.getByLabel('Crew notes');
  await expect(notes).toHaveValue('Too long');
  // The first price is the desk's, the second the user's, and the third is unchanged. The editor
  // thus opens with the merged state and not with what was queued.
  await expect(page.locator('estimate-line')).toContainText(['1,600.00', '240.00', '240.00']);
  await notes.fill('Short');
  // The price returns to the value that the user's first editor had, though the editor that is
  // open now shows 1600. The next save must compare with what this editor was opened with, or 1600
  // would come back.
  await raise(1580); // as it was at first
  await page.locator('#estimateSubmit').click();
  await expect.poll(async () => (await read(marcus, 30042)).estimate_crew_notes).toBe('Short');
  expect(brief(await read(marcus, 30042))).toEqual([
    ...['Tree removal 1580', 'Stump grinding 240', 'Firewood cutting 240'],
  ]);
});

test('a discount that comes after an invoice does not keep the rest from being saved', async ({
  page,
  company,
}) => {
  const office = await atDesk(company);
  await signIn(page, 'olivia.hart');
  await page.goto(editorOf(30040, 20041, 10041));
  await giveDiscount(page, '100');
  const note = page.getByLabel('Office notes');
  await note.fill('Gate code 12');
  const { workorder, estimates_service } = await read(office, 30040);
  // Puts only the first line on an invoice. That is enough to block the discount, which was typed
  // before the invoice existed.
  const items = [estimates_service[0].id];
  await office.ask('/workorder/create_invoice', { workorder_id: workorder!.id, items });
  await page.locator('#estimateSubmit').click();
  await expectTold(page, 'Tax and discount cannot be changed once a line is invoiced');

  await page.reload();
  await expect(note).toHaveValue('Gate code 12');
  // The reload drops the refused discount and keeps the note. With 13% tax, 1,090.45 stands for
  // 965.00 before tax; with 100 off, the total would be 977.45.
  await expect(page.locator('#estimateTotalDue')).toHaveText('$ 1,090.45');
  // The same save that was refused above goes through now, because the discount is no longer part
  // of it.
  await save(page);
  expect(await read(office, 30040)).toMatchObject({ estimate_office_notes: 'Gate code 12' });
});

for (const way of ['its tab', "the work order's status"]) {
  test(`who has made an invoice by ${way} without network, and then adds a line, is not asked about their own`, async ({
    page,
    context,
    company,
    appUrl,
  }) => {
    await signIn(page, 'olivia.hart');
    await page.goto('/estimator/client/project/workorder/20041');
    if (way === 'its tab') {
      await expect(page.locator('#woMenu')).toBeVisible();
      // The menu of the work order is waited for first, so the page has loaded before the network
      // goes.
      await loseNetwork(page, appUrl);
      await page.locator('#prTabInvoice').click();
      // This way brings up two questions, one here and one that both ways answer further down. The
      // text awaited in between shows that the second one is open.
      await answer(page, 'Yes');
      await expect(page.getByText('Change status of all services')).toBeVisible();
    } else {
      await page.locator('#woStatus').click();
      // The sheet with the statuses is opened while there is still a network, and only "Apply"
      // happens without it. The invoice is therefore queued on the device.
      await page.getByRole('radio', { name: 'Finished' }).check();
      await loseNetwork(page, appUrl);
      await page.getByRole('button', { name: 'Apply' }).click();
    }
    await answer(page, 'Yes');
    await expect(page.locator('#woStatus')).toHaveText('Finished');
    await page.locator('#prTabEstimate').click();
    await page.locator('#estimateMenu').click();
    // The line is added in the same offline spell as the invoice, so both wait in the queue and
    // reach the server one after the other.
    await page.locator('.popmenu_item').filter({ hasText: 'Edit' }).first().click();
    await addLine(page, 'Brush hauling', '130');
    await save(page);
    await goOnline(context);
    const office = await atDesk(company);
    // The line gets to the server although the estimate has an invoice by then. It is the user's
    // own, so the app must not treat it as something that happened behind their back. `invoice_id:
    // null` shows that the line was not slipped onto that invoice.
    await expect
      .poll(async () => (await read(office, 30040)).estimates_service.at(-1))
      .toMatchObject({ service_name: 'Brush hauling', invoice_id: null });
    // Exactly one invoice: sending the queue must not make it a second time.
    expect((await read(office, 30040)).invoices).toHaveLength(1);
  });
}

test('who has added a line without network to work that was invoiced meanwhile is asked before it is sent', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  const office = await atDesk(company);
  await signIn(page, 'olivia.hart');
  await page.goto(editorOf(30040, 20041, 10041));
  await expect(page.locator('estimate-line').first()).toBeVisible();
  await loseNetwork(page, appUrl);
  await addLine(page, 'Brush hauling', '130');
  await save(page);
  const { workorder } = await read(office, 30040);
  const finish = { workorder_id: workorder!.id, workorder_status_id: 0 };
  // The desk finishes the work order after the user's save was queued. Unlike in the test above,
  // the user can't know of this, so they have to be asked.
  await office.ask('/workorders/update_status', finish);
  await goOnline(context);
  await page.locator('#usWaiting').filter({ hasText: 'Not saved' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'What counts' }).click();
  // The list of waiting saves may still be open underneath, so the question is the last dialog.
  const question = page.getByRole('dialog').last();
  await expect(question).toContainText('Not on an invoice yet: Brush hauling');
  await question.getByRole('button', { name: 'Go on all the same' }).click();
  await expect
    .poll(async () => (await read(office, 30040)).estimates_service.at(-1))
    .toMatchObject({ service_name: 'Brush hauling', invoice_id: null });
});

test('nor does one that was typed before the period of the estimate was closed', async ({
  page,
  context,
  company,
}) => {
  // Lets the page believe that no period is closed, so it allows a discount that the server will
  // refuse.
  await changeConfiguration(context, company, { lock_financial_period_date: '' });
  await signIn(page, 'olivia.hart');
  await page.goto(editorOf(30026, 20027, 10027));
  await giveDiscount(page, '100');
  await page.getByLabel('Office notes').fill('Gate code 12');
  await page.locator('#estimateSubmit').click();
  await expectTold(page, 'in a financial period that is closed');

  await context.unroute('**/app/configurations*');
  // The wait is set up before the reload; set up afterwards, it could miss the answer.
  const configured = page.waitForResponse('**/app/configurations*');
  await page.reload();
  await configured;
  // The first reload fetches the real configuration, and this second one starts with it already at
  // hand.
  await page.reload();
  // The note belongs to no closed period and must still be in the field, and saving it succeeds.
  // The discount that was refused above no longer stands in its way.
  await expect(page.getByLabel('Office notes')).toHaveValue('Gate code 12');
  await save(page);
});

test('two people draft for one lead: the second one adds to what the first has saved', async ({
  page,
  company,
}) => {
  const marcus = await atDesk(company);
  await signIn(page, 'olivia.hart');
  await page.goto(NEW);
  // The draft gets a line, a bundle, a note, a wish to send mail and its own tax setting. Each of
  // these is treated in its own way when the draft joins the colleague's estimate.
  await addLine(page, 'Stump grinding', '120');
  await page.getByRole('button', { name: 'Bundle', exact: true }).click();
  await page.getByRole('dialog').getByText('Bed clean-up', { exact: true }).click();
  await page.getByLabel('Crew notes').fill('Beware of the dog');
  await page.getByLabel('Send email').check();
  await page.locator('#estimateTaxModal').click();
  await page.getByLabel('Tax included').check();
  await page.getByRole('button', { name: 'Apply' }).click();
  await marcus.ask('/estimates/save', {
    ...LEAD,
    estimate_crew_notes: 'Gate code 12',
    estimates_service: [{ service_name: 'Pruning', service_price: 70, tempId: 1 }],
  });

  const button = page.locator('#estimateSubmit');
  await button.click();
  const question = page.getByText('Estimate already exists');
  await expect(question).toBeVisible();
  // "No" has to leave the draft as it is; the same question comes again at the next click.
  await answer(page, 'No');
  await expect(question).toBeHidden();
  await expect(page.getByLabel('Crew notes')).toHaveValue('Beware of the dog');
  await button.click();
  await answer(page, 'Yes');
  const lines = page.locator('services-view');
  // The colleague's line stands first and the draft's lines follow. The two notes are joined the
  // same way, with a line break between them.
  await expectTold(page, 'Your draft was added');
  // its prices contain the tax, and those of the estimate don't
  await expectTold(page, 'tax of your draft: \u2066HST (13%)\u2069, Tax included');
  await expect(lines).toContainText(/Pruning.*Bed clean-up/s);
  await expect(page.getByLabel('Crew notes')).toHaveValue('Gate code 12\nBeware of the dog');

  // After joining, the places are 0 for "Pruning", 1 for "Stump grinding" and 2 for the bundle, so
  // this deletes a line that came from the draft.
  await page.locator('#estimateLineMenu1').click();
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  await answer(page, 'Yes');
  // The list form is used because several lines may match, and Playwright accepts a single text
  // only for a locator that finds one element.
  await expect(page.locator('estimate-line')).not.toContainText(['Stump grinding']);

  // it isn't saved yet, and waits among the drafts
  await page.goto('/estimator/estimate/drafts');
  await page.getByText('Orchard Street Dental').click();
  await expect(lines).toContainText(/Pruning.*Bed clean-up/s);
  // The deletion has to be remembered with the draft. If the lines were merged anew on opening,
  // the deleted one would come back.
  await expect(lines).not.toContainText('Stump grinding');
  await expect(button).toHaveText('Update & Send');
  await save(page);
  // The wish to send the mail was made before the joining and is still in force, and it leads to
  // one mail only.
  await expect.poll(() => company.outbox()).toHaveLength(1);
  const { data } = await marcus.get<{ data: { lead: { estimate: Estimate } } }>(
    '/leads/fetch/20068',
  );
  const saved = await read(marcus, data.lead.estimate.estimate_id);
  expect(brief(saved)).toEqual(['Pruning 70', 'Bed clean-up 294']);
  await page.goto('/estimator/estimate/drafts');
  // Saving ends the draft, so the list of drafts must be empty. A leftover would offer the same
  // lines to be added once more.
  await expect(page.getByText('Nothing found')).toBeVisible();
});

test('a line that was added from a draft and is deleted stays deleted after a restart, though nothing else is changed', async ({
  page,
  company,
}) => {
  await beginEstimate(page);
  const marcus = await atDesk(company);
  // The colleague's estimate has one line. After joining there are two, and deleting the user's
  // own leaves exactly what the server already has, so nothing seems to have changed.
  await saveNew(marcus, [{ service_name: 'Pruning', service_price: 70, tempId: 1 }]);
  await page.locator('#estimateSubmit').click();
  await answer(page, 'Yes');
  await expectTold(page, 'Your draft was added');
  const lines = page.locator('estimate-line');
  await expect(lines).toContainText(['Pruning', 'Crown cleaning']);
  await page.locator('#estimateLineMenu1').click();
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  await answer(page, 'Yes');
  await expect(lines).toHaveCount(1);
  await page.reload();
  await expect(lines).toContainText(['Pruning']);
  // The list check above would also pass with a second line present. Only after the app has
  // finished loading does the count show that the deleted line wasn't added again.
  await settled(page);
  await expect(lines).toHaveCount(1);
});

/** Makes a new estimate for Orchard Street Dental without network, with one line and a discount of $ 40. */
async function estimateOffline(page: Page, appUrl: string): Promise<void> {
  await openOffline(page, appUrl, NEW);
  await addLine(page, 'Crown cleaning', '500');
  // One photo goes to the estimate and another to its line, so later checks can tell whether both
  // places keep theirs. Neither can be uploaded yet.
  await add(page.locator('estimate-files'), await photo(page, 'oak.jpg'));
  await page.locator('estimate-line').getByText('Crown cleaning').click();
  await add(page.locator('line-files photos'), await photo(page, 'crown.jpg'));
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  // With 40 off 500 and 13% tax, the total is 460 × 1.13 = 519.80, which the test with the deleted
  // lead reads again.
  await giveDiscount(page, '40');
  // The app reports "is created" though the estimate exists only on the device. What becomes of it
  // is decided when the network returns.
  await page.locator('#estimateSubmit').click();
  await expect(page.locator('estimate-navigate strong')).toContainText('is created');
}

/**
 * Opens a save that the server or the app has turned down. The click waits until the badge says
 * "Not saved", so this can directly follow `goOnline`.
 */
const correctRefused = async (page: Page) => {
  await page.locator('#usWaiting', { hasText: 'Not saved' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Edit' }).click();
};

for (const how of ['with network', 'without network', 'from a draft that is opened again']) {
  test(`a new estimate leaves the lead's contact and tags as a colleague has changed them, ${how}`, async ({
    page,
    company,
    context,
    appUrl,
  }) => {
    const marcus = await atDesk(company);
    // Reads the lead from the server at each call, both for the tags it has now and for the result
    // at the end.
    const leadNow = async () =>
      (await marcus.get<{ data: { lead: Lead } }>(`/leads/fetch/${LEAD.lead_id}`)).data.lead;
    await beginEstimate(page);
    // Only the draft case adds a tag of the user's own. It has to be kept next to the colleague's
    // tag, while the other two cases only check that nothing is overwritten.
    const own = how.includes('draft') ? ['Two climbers'] : [];
    for (const tag of own) {
      await page.locator('selector-tag').click();
      const dialog = page.getByRole('dialog');
      await dialog.getByLabel('Type tag').fill(tag);
      await dialog.getByRole('button', { name: 'Create' }).click();
      await dialog.getByRole('button', { name: 'Done' }).click();
      await expect(page.locator('selector-tag')).toContainText(tag);
      // The page is loaded again later, so the tag must be on the device by then.
      await expect.poll(() => keysWith(page, tag)).not.toEqual([]);
    }
    if (how === 'with network') {
      // Ticking the box makes the app read the contact. The wait is set up first and finished
      // before the colleague changes the contact, so the page is certain to hold the old address.
      const contactRead = page.waitForResponse(/leads\/fetch/);
      await page.getByLabel('Send email').check();
      await contactRead;
    }
    if (how === 'without network') {
      await goOffline(context, appUrl);
      await expect(offlineNote(page)).toBeVisible();
    }
    const email = 'ann@example.com';
    const { contact_id } = await marcus.ask<{ contact_id: number }>('/contacts/create', {
      ...{ cc_client_id: LEAD.client_id, cc_name: 'Ann Bell', cc_email: email },
    });
    // Sends the names of the tags that the lead has, plus a new one, so the existing tags stay in
    // the list.
    const names = [...(await leadNow()).tags.map(({ name }) => name), 'Dog in the yard'];
    const change = { lead_id: LEAD.lead_id, lead_contact_id: contact_id, tags: names };
    await marcus.ask('/leads/update_lead', change);

    if (own.length) {
      await page.reload();
      await expect(page.locator('selector-tag')).toContainText(own[0]!);
    }
    await page.locator('#estimateSubmit').click();
    if (how === 'with network') {
      // nobody sends prices to somebody whom they haven't seen there
      await expect(page.locator('.qix-alert')).toContainText(`send the estimate to: ${email}`);
      // The first click only brings the alert with the new address, and nothing is saved yet. The
      // second click confirms it.
      await page.locator('#estimateSubmit').click();
    }
    await expect(page.locator('estimate-navigate strong')).toContainText('is created');
    if (how === 'without network') await goOnline(context);
    const saved = async () => {
      const { estimate, lead_contact, tags } = await leadNow();
      // Until the estimate has arrived the result is `undefined`, so the poll goes on and doesn't
      // fail on a lead without an estimate.
      if (!estimate) return undefined;
      const lines = brief(await read(marcus, estimate.estimate_id));
      return [lines, lead_contact?.cc_name, tags.map(({ name }) => name).sort()];
    };
    // Both lists are sorted, as only the set of tags matters and not their order.
    const all = [...names, ...own].sort();
    await expect.poll(saved).toEqual([['Crown cleaning 500'], 'Ann Bell', all]);
    if (how === 'with network')
      await expect.poll(async () => (await company.lastMail())?.to).toBe(email);
  });
}

test('an estimate that was made without network joins the one that a colleague has made meanwhile', async ({
  page,
  company,
  context,
  appUrl,
}) => {
  const marcus = await atDesk(company);
  await estimateOffline(page, appUrl);
  // The colleague's estimate is made while the user's is still queued, so the server already has
  // one for this lead when the queue is sent.
  const estimate_id = await saveNew(marcus, [
    { service_name: 'Stump grinding', service_price: 250, tempId: 1 },
  ]);
  await goOnline(context);
  await correctRefused(page);
  // The lines can simply be added to the colleague's, but the discount would lower the price of
  // those too. It is left out, and the user is told the amount.
  await expectTold(page, 'Your discount is not in it: $ 40.00');
  await expect(page.locator('estimate-line')).toContainText(['250.00', '500.00']);
  await save(page);
  // Saving the joined estimate also settles the refused one, so nothing is left in the queue that
  // could add the line again.
  await expect(page.locator('#usWaiting')).toBeHidden();
  expect(brief(await read(marcus, estimate_id))).toEqual([
    ...['Stump grinding 250', 'Crown cleaning 500'],
  ]);
});

test('a new estimate that is changed again before it was sent goes out as it was saved last, without a question', async ({
  page,
  company,
  context,
  appUrl,
}) => {
  const marcus = await atDesk(company);
  await beginEstimate(page);
  await addLine(page, 'Stump grinding', '70');
  // The server must have both lines in its draft before the network goes. The second one is
  // deleted offline later, and the test shows that it doesn't return from that draft.
  await expect
    .poll(async () => (await readDraft(marcus)).estimates_service)
    .toMatchObject([{ service_price: 500 }, { service_price: 70 }]);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await page.locator('#estimateSubmit').click();
  // Opens the estimate again while its first save is still queued. It has no id from the server at
  // this point.
  await page.getByRole('button', { name: 'Edit' }).click();
  await setPrice(page, 'Crown cleaning', '550');
  await giveDiscount(page, '40');
  await page.locator('#estimateLineMenu1').click();
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  await answer(page, 'Yes');
  await expect(page.locator('estimate-line')).toHaveCount(1);
  await page.locator('#estimateSubmit').click();
  // The second save counts as an update for the user, though the server hasn't seen the first.
  // Sent one by one as two new estimates, the second would meet the first as a stranger.
  await expect(page.locator('estimate-navigate strong')).toContainText('is updated');
  await goOnline(context);
  await expect(page.locator('#usWaiting')).toBeHidden();
  const { data } = await marcus.get<{ data: { lead: { estimate: Estimate } } }>(
    '/leads/fetch/20068',
  );
  const saved = await read(marcus, data.lead.estimate.estimate_id);
  // Only the last state arrives: the new price, the discount and no stump. The badge has
  // disappeared without an answer from the user.
  expect(brief(saved)).toEqual(['Crown cleaning 550']);
  expect(saved.discount).toMatchObject({ discount_amount: 40 });
});

test('what was typed into a draft without network joins the estimate that a colleague has made of it, also right after another save', async ({
  page,
  company,
  context,
  appUrl,
}) => {
  const marcus = await atDesk(company);
  await beginEstimate(page);
  await addLine(page, 'Brush hauling', '80');
  const drafted = async () => (await readDraft(marcus)).estimates_service;
  // An empty object fits any line, so this only demands that there are two and that the second
  // costs 80.
  await expect.poll(drafted).toMatchObject([{}, { service_price: 80 }]);
  // without the answer the app couldn't know that the server has had 80, and would ask whose price counts
  await settled(page);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await setPrice(page, 'Crown cleaning', '550');
  await page.getByLabel('Crew notes').fill('Beware of the dog');
  await page.locator('#estimateSubmit').click();
  const told = page.locator('estimate-navigate strong');
  await expect(told).toContainText('is created');
  const [crown, brush] = await drafted();
  // The desk saves the draft's own lines and changes just the second, from 80 to 90. The user has
  // changed only the first, from 500 to 550.
  const estimate_id = await saveNew(marcus, [crown, { ...brush, service_price: 90 }]);
  await goOnline(context);
  await expect(page.locator('#usWaiting')).toContainText('Not saved');

  // Saves an estimate for another lead while the first one is still refused. This must neither
  // replace the refused one nor change what "Edit" opens afterwards.
  await page.goto('/estimator/estimate/create?type=estimate&client_id=10010&lead_id=20067');
  await addLine(page, 'Stump grinding', '70');
  await page.locator('#estimateSubmit').click();
  await expect(told).toContainText('Rosa Álvarez');
  await correctRefused(page);
  await expect(page.getByLabel('Crew notes')).toHaveValue('Beware of the dog');
  // each has changed another line, so there is nothing to ask
  await save(page);
  // The result has one change from each side. As the draft's lines were recognised in the
  // colleague's estimate, there are two lines and not four.
  expect(brief(await read(marcus, estimate_id))).toEqual([
    'Crown cleaning 550',
    'Brush hauling 90',
  ]);
});

test('an estimate whose lead a colleague has deleted can still be read, and saved as a new one', async ({
  page,
  company,
  context,
  appUrl,
}) => {
  const marcus = await atDesk(company);
  const address = '30 Pavilion Way';
  // Gives the lead an address that it didn't have before. The lead is deleted later, so finding
  // this address again shows that it came from what the device had kept.
  await marcus.ask('/leads/update_lead', { lead_id: 20068, lead_address: address });
  await estimateOffline(page, appUrl);
  await marcus.ask('/leads/delete', { id: 20068 });
  await goOnline(context);
  await correctRefused(page);
  await expect(page.locator('estimate-line')).toContainText('500.00');
  // The user can still see the full estimate, with its discount: (500 − 40) × 1.13 = 519.80.
  await expect(page.locator('#estimateTotalDue')).toHaveText('$ 519.80');
  await page.locator('#estimateSubmit').click();
  await expectTold(page, 'no longer exists');
  await answer(page, 'Yes');
  const link = page.locator('estimate-navigate strong a').first();
  await expect(link).toHaveText(/^\d+-E$/);
  await expect(page.locator('estimate-navigate strong')).toContainText('is created');
  await expect(page.locator('#usWaiting')).toBeHidden();
  const { data } = await marcus.get<{ data: { lead: { address: string; estimate: Estimate } } }>(
    `/leads/fetch/${parseInt(await link.innerText())}`,
  );
  expect(data.lead.address).toBe(address);
  const saved = await read(marcus, data.lead.estimate.estimate_id);
  expect(brief(saved)).toEqual(['Crown cleaning 500']);
  // a photo may follow the save
  await expect
    .poll(() => read(marcus, saved.estimate_id))
    .toMatchObject({
      client_files: [{ name: 'oak.jpg' }],
      estimates_service: [{ files: [{ name: 'crown.jpg' }] }],
    });
  // Going back must show the estimate as it is and not fail on the lead that was deleted.
  await page.goBack();
  await expect(page.locator('estimate-line')).toContainText('500.00');
});

test('an estimate that the office deletes while it is open here is made anew only if the user wants that', async ({
  page,
  company,
}) => {
  const marcus = await atDesk(company);
  // Gives the id of the lead's present estimate, or `undefined` when there is none, which is the
  // state between deletion and the user's consent.
  const estimates = async () => {
    const { data } = await marcus.get<{ data: { lead: { estimate?: Estimate } } }>(
      '/leads/fetch/20046',
    );
    return data.lead.estimate?.estimate_id;
  };
  const [line] = (await read(marcus, 30045)).estimates_service;
  // One line is declined before the editor opens, and the total below is read without it. The new
  // estimate must reach the same total, so the status has to be carried over along with the line.
  await marcus.ask('/estimatesservices/update_status', {
    estimates_services_id: line!.id,
    estimates_services_status_id: 1,
  });
  const { total_with_tax } = (await read(marcus, 30045)).calculate;
  await signIn(page, 'olivia.hart');
  await page.goto(editorOf(30045, 20046, 10046));
  await expect(page.locator('estimate-line').first()).toBeVisible();
  await marcus.ask('/estimates/delete', { id: 30045 });
  // The first click only reveals that the estimate is gone. The question whether to make a new one
  // comes with the next click.
  await page.locator('#estimateSubmit').click();
  await expectTold(page, 'There is no such estimate');
  // "No" must leave the lead without an estimate, which the check at the start of the second round
  // proves. Only "Yes" makes one.
  for (const choice of ['No', 'Yes'] as const) {
    await page.locator('#estimateSubmit').click();
    await expect(page.getByText('no longer exists')).toBeVisible();
    expect(await estimates()).toBeUndefined();
    await answer(page, choice);
  }
  await expect(page.locator('estimate-navigate strong')).toContainText('is created');
  const id = (await estimates())!;
  // A higher id shows that a new estimate was made and the deleted one wasn't revived.
  expect(id).toBeGreaterThan(30045);
  // what the client has declined isn't charged
  expect((await read(marcus, id)).calculate.total_with_tax).toBe(total_with_tax);

  // a screen from before may still lead to the deleted one
  await page.goto(editorOf(30045, 20046, 10046));
  await expectTold(page, 'A colleague has deleted: Estimate');
});

test('what an estimate showed when the office deleted it is in the new one, and what is lost is named', async ({
  page,
  company,
}) => {
  const marcus = await atDesk(company);
  await signIn(page, 'olivia.hart');
  await page.goto(editorOf(30044, 20045, 10045));
  await add(page.locator('estimate-files'), await photo(page, 'oak.jpg'));
  await add(page.locator('estimate-files'), pdf('permit.pdf'));
  // A name that contains "scheme" is cut down to that word, so such a file counts as the same even
  // if the rest of its name differs in the new estimate.
  const names = async (id: number) =>
    (await read(marcus, id)).client_files.map(({ name }) => name.replace(/.*(scheme).*/, '$1'));
  await expect.poll(() => names(30044)).toEqual(expect.arrayContaining(['oak.jpg', 'permit.pdf']));
  const before = await names(30044);
  // a slow upload is queued, and the app has to hear of its end before it starts anew
  await settled(page);
  // The upload is over only when the device's queue no longer mentions the file. Otherwise it
  // would start again after the reload.
  await expect.poll(() => keysWith(page, 'permit.pdf')).not.toContain('quorvin_uploadRequests');
  await page.reload();
  // Both pictures must really be drawn before the estimate is deleted, since afterwards the server
  // may no longer provide them.
  for (const place of [0, 1]) await expectDrawn(page.locator('estimate-files img').nth(place));
  await marcus.ask('/estimates/delete', { id: 30044 });
  await page.locator('#estimateSubmit').click();
  await expectTold(page, 'There is no such estimate');
  await page.locator('#estimateSubmit').click();
  // The document can't be carried over, so the app has to name it before the user agrees. The
  // photo isn't named, because it can.
  await expectTold(page, 'will be missing: permit.pdf');
  await answer(page, 'Yes');
  await expect(page.locator('estimate-navigate strong')).toContainText('is created');
  const { data } = await marcus.get<{ data: { lead: { estimate: Estimate } } }>(
    '/leads/fetch/20045',
  );
  const after = await names(data.lead.estimate.estimate_id);
  // Everything except the document is in the new estimate, including the files that it had before
  // the test. Sorting makes the order irrelevant.
  expect(after.sort()).toEqual(before.filter((name) => name !== 'permit.pdf').sort());
});

test('photos that were taken without network for an estimate that the office has deleted are in the new one', async ({
  page,
  company,
  context,
  appUrl,
}) => {
  const marcus = await atDesk(company);
  await openOffline(page, appUrl, editorOf(30043, 20044, 10044));
  await add(page.locator('estimate-files'), await photo(page, 'oak.jpg'));
  await page.locator('estimate-line').first().click();
  await add(page.locator('line-files photos'), await photo(page, 'crown.jpg'));
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  // The save and both photos are queued for an estimate that is deleted only afterwards. They have
  // to be redirected to the new one.
  await save(page);
  await marcus.ask('/estimates/delete', { id: 30043 });
  await goOnline(context);
  await correctRefused(page);
  await page.locator('#estimateSubmit').click();
  await answer(page, 'Yes');
  await expect(page.locator('estimate-navigate strong')).toContainText('is created');
  await expect(page.locator('#usWaiting')).toBeHidden();
  const { data } = await marcus.get<{ data: { lead: { estimate: Estimate } } }>(
    '/leads/fetch/20044',
  );
  // Polls because photos may arrive after the estimate itself.
  await expect
    .poll(async () => {
      const { client_files, estimates_service } = await read(
        marcus,
        data.lead.estimate.estimate_id,
      );
      // Puts the files of the estimate before those of its first line. The expected order
      // therefore also proves that each photo went to its proper place.
      return [client_files, estimates_service[0]!.files].flat().map(({ name }) => name);
    })
    .toEqual(['oak.jpg', 'crown.jpg']);
});

test('whoever makes a deleted estimate anew after a colleague has done so chooses whose prices count', async ({
  page,
  company,
}) => {
  const marcus = await atDesk(company);
  await beginEstimate(page);
  await page.locator('#estimateSubmit').click();
  await page.getByRole('button', { name: 'Edit' }).click();
  // The address gets its id only after the editor has opened. Read too early, `get` would give
  // `null`, which `Number` turns into 0.
  await expect(page).toHaveURL(/estimate_id=\d{5}/);
  const id = Number(new URL(page.url()).searchParams.get('estimate_id'));
  await setPrice(page, 'Crown cleaning', '550');
  const [line] = (await read(marcus, id)).estimates_service;
  await marcus.ask('/estimates/delete', { id });
  // Copies the line without its id, so the colleague's estimate has the same line at the first
  // price of 500 but as a new record.
  const estimate_id = await saveNew(marcus, [{ ...line, id: undefined }]);

  // Three messages follow each other: the save finds no estimate, the next attempt offers to make
  // it anew, and that attempt finds the colleague's. The last "Yes" moves the user into the
  // colleague's estimate.
  await page.locator('#estimateSubmit').click();
  await expectTold(page, 'There is no such estimate');
  await page.locator('#estimateSubmit').click();
  await expectTold(page, 'no longer exists');
  await answer(page, 'Yes');
  await expectTold(page, 'Estimate already exists');
  await answer(page, 'Yes');
  await expect(page).toHaveURL(new RegExp(`estimate_id=${estimate_id}`));
  await page.locator('#estimateSubmit').click();
  const question = page.getByRole('dialog');
  // The colleague's 500 and the user's 550 are now two prices for one line, so the app has to ask.
  // Joining alone must not decide that.
  await expect(question.getByRole('radio', { name: '$ 500.00' })).toBeVisible();
  await question.getByRole('radio', { name: '$ 550.00' }).check();
  await question.getByRole('button', { name: 'Save' }).click();
  await expect(page.locator('estimate-navigate strong')).toContainText('is updated');
  expect(brief(await read(marcus, estimate_id))).toEqual(['Crown cleaning 550']);
});

test('a photo that was in the editor when a colleague saved the draft joins their estimate', async ({
  page,
  company,
}) => {
  const marcus = await atDesk(company);
  await beginEstimate(page);
  // Hides the `save` of this module within the test: here it is the button that finishes a picture
  // in its editor.
  const save = page.locator('#ieCloseBtn');
  await page.locator('estimate-files input[type=file]').setInputFiles(await photo(page, 'oak.jpg'));
  // The picture is open in its editor but not finished when the page is left, so it is not yet
  // part of the draft.
  await save.waitFor();
  await page.goto('/estimator/dashboard');
  const estimate_id = await saveNew(marcus, [
    { service_name: 'Stump grinding', service_price: 250, tempId: 1 },
  ]);
  await page.goto(NEW);
  await expect(page).toHaveURL(new RegExp(`estimate_id=${estimate_id}`));
  // The picture's editor is open again, now on the colleague's estimate. Finishing it must attach
  // the photo there.
  await save.click();
  await expect(page.locator('estimate-files').getByRole('button', { name: /oak/ })).toBeVisible();
  await expect
    .poll(async () => (await read(marcus, estimate_id)).client_files)
    .toMatchObject([{ name: 'oak.jpg' }]);
});

/**
 * Begins a draft, and adds a photo to it and one to its line without network. Returns the user's laptop, which can save the draft
 * as it was before.
 */
async function takePhotos(page: Page, port: number, context: BrowserContext, appUrl: string) {
  const { laptop, drafted } = await beginShared(page, port);
  await loseNetwork(page, appUrl);
  await add(page.locator('estimate-files'), await photo(page, 'oak.jpg'));
  await page.locator('estimate-line').getByText('Crown cleaning').click();
  await add(page.locator('photos'), await photo(page, 'crown.jpg'));
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  // The list of lines is visible again, so the line with its photo has been closed.
  await expect(page.locator('estimate-line')).toBeVisible();
  // from now on the app may end
  await expect.poll(() => keysWith(page, 'crown.jpg')).toContain('quorvin_uploadRequests');
  // Reads the draft only when called. The phone is offline by then, so the lines that the server
  // knows have no photos, and the desk saves the estimate without them.
  const saveDraft = async () => saveNew(laptop, await drafted());
  return { laptop, saveDraft };
}

/** What `takePhotos` has added, as the server stores it. */
const TAKEN = {
  client_files: [{ name: 'oak.jpg' }],
  estimates_service: [{ files: [{ name: 'crown.jpg' }] }],
};

for (const isEnded of [false, true])
  test(`photos that a phone had not sent when its draft was saved at a desk follow to the estimate by themselves, ${isEnded ? 'after the app has ended' : 'from another screen'}`, async ({
    page,
    company,
    context,
    appUrl,
  }) => {
    // In both cases the desk saves after the user has left the editor. The link keeps the app
    // running, while `goto` loads it anew, so that only what the device has stored is left.
    const { laptop, saveDraft } = await takePhotos(page, company.port, context, appUrl);
    // the user doesn't open the estimate there again
    if (isEnded) await page.goto('/estimator/dashboard');
    else await page.getByRole('link', { name: 'Dashboard' }).click();
    await expect(page).toHaveURL(/dashboard/);
    const estimate_id = await saveDraft();

    await goOnline(context);
    // Nobody opens the estimate on the phone before this, so the photos must find it by
    // themselves.
    await expect.poll(() => read(laptop, estimate_id)).toMatchObject(TAKEN);
    // the estimate is as it was saved, and has each photo once
    await page.goto(NEW);
    await expect(page).toHaveURL(new RegExp(`estimate_id=${estimate_id}`));
    await save(page);
    // `toMatchObject` demands lists of equal length, so a photo that was uploaded twice would fail
    // here.
    expect(await read(laptop, estimate_id)).toMatchObject(TAKEN);
  });

test('a photo that a phone is just sending when its draft is saved at a desk follows, too', async ({
  page,
  company,
  context,
  appUrl,
}) => {
  const { laptop, saveDraft } = await takePhotos(page, company.port, context, appUrl);
  await page.getByRole('link', { name: 'Dashboard' }).click();
  await expect(page).toHaveURL(/dashboard/);
  // Carries the id out of the route handler, which runs only once the phone sends its first photo.
  const saved = Promise.withResolvers<number>();
  await page.route(
    '**/estimates/preupload',
    async (route) => {
      // The upload is held back until the desk has saved. The photo thus reaches the server when
      // its draft has just become an estimate, and `times: 1` lets the later uploads pass
      // untouched.
      saved.resolve(await saveDraft());
      await route.continue();
    },
    { times: 1 },
  );
  await goOnline(context);
  // Waits until the handler has run, so what follows is certain to come after the save at the
  // desk.
  const estimate_id = await saved.promise;
  await expect.poll(() => read(laptop, estimate_id)).toMatchObject(TAKEN);
  // after the next start, too, the estimate has each photo once
  await settled(page);
  await page.goto(NEW);
  await expect(page).toHaveURL(new RegExp(`estimate_id=${estimate_id}`));
  await save(page);
  expect(await read(laptop, estimate_id)).toMatchObject(TAKEN);
});

for (const [what, call, change, result] of [
  [
    'photo',
    'setEstimateDraftField',
    async (page: Page) => add(page.locator('estimate-files'), await photo(page, 'oak.jpg')),
    { client_files: [{ name: 'oak.jpg' }] },
  ],
  [
    'price',
    'setEstimateDraftService',
    (page: Page) => setPrice(page, 'Crown cleaning', '550'),
    { estimates_service: [{ service_price: 550 }] },
  ],
] as const)
  test(`a ${what} that reaches the draft too late, as a desk has just saved that, joins the estimate`, async ({
    page,
    company,
  }) => {
    const { laptop, drafted } = await beginShared(page, company.port);
    // Earlier requests of the draft must be over, or the route below would catch one of them and
    // not the change that this test makes.
    await settled(page);
    const saved = Promise.withResolvers<number>();
    // Set up before the change, so the answer can't be missed.
    const answered = page.waitForResponse(`**/estimates/${call}`);
    await page.route(
      `**/estimates/${call}`,
      async (route) => {
        // The desk saves the draft as it was before the change, while the request with the change
        // is held back. That request then arrives for a draft that has already been used.
        saved.resolve(await saveNew(laptop, await drafted()));
        await route.continue();
      },
      { times: 1 },
    );
    await change(page);
    const estimate_id = await saved.promise;
    await answered;
    // the phone has looked whether the server still has the draft
    await expect.poll(() => keysWith(page, 'partedAt')).not.toEqual([]);

    await page.goto(NEW);
    // Opening the lead's address leads to the desk's estimate, and the app adds what had come too
    // late. The save after it asks nothing.
    await expect(page).toHaveURL(new RegExp(`estimate_id=${estimate_id}`));
    await expectTold(page, 'Your draft was added');
    await save(page);
    expect(await read(laptop, estimate_id)).toMatchObject(result);
  });

for (const isChanged of [false, true])
  test(`what was deleted at a desk before it saved a phone's draft stays deleted on the phone${isChanged ? ', whose later changes join the estimate' : ''}`, async ({
    page,
    company,
  }) => {
    const laptop = await new Office(company.port, 'olivia.hart').signIn();
    const files = page.locator('estimate-files');
    // the draft is older than the estimate
    await page.clock.install({ time: Date.now() - 10 * 60_000 });
    await beginEstimate(page);
    const line = page.locator('estimate-line').getByText('Crown cleaning');
    await line.click();
    // Two photos in the line, two lines and two photos in the estimate: one of each pair is left
    // out at the desk below, and the other one stays.
    for (const name of ['crown.jpg', 'bark.jpg'])
      await add(page.locator('line-files'), await photo(page, name));
    await page.getByRole('button', { name: 'Save', exact: true }).click();
    await addLine(page, 'Brush hauling', '90');
    for (const name of ['oak.jpg', 'elm.jpg']) await add(files, await photo(page, name));
    type Draft = Estimate & { pre_uploaded_client_files?: { name: string }[] };
    const draft = async (): Promise<Draft> => readDraft(laptop);
    // Both uploads must be known to the server, so that the desk can leave one out on purpose. A
    // photo that the server never had would count as new and follow to the estimate.
    await expect.poll(async () => (await draft()).pre_uploaded_client_files).toHaveLength(2);
    await settled(page); // the phone knows that the server has them
    const { estimates_service, pre_uploaded_client_files: photos = [] } = await draft();
    const { pre_uploaded_files: pictures } = estimates_service[0] as {
      pre_uploaded_files?: File[];
    };
    const crown = pictures?.filter(({ name }) => name === 'crown.jpg');
    // Saves only the first line with "crown.jpg", and "oak.jpg" for the estimate. "Brush hauling",
    // "bark.jpg" and "elm.jpg" are thereby deleted at the desk.
    const { estimate_id } = await laptop.ask<{ estimate_id: number }>('/estimates/save', {
      ...LEAD,
      estimates_service: [{ ...estimates_service[0], files: [], pre_uploaded_files: crown }],
      pre_uploaded_client_files: photos.filter(({ name }) => name === 'oak.jpg'),
    });

    if (isChanged) {
      // These changes come after the desk has saved, so they are newer than the estimate and must
      // join it. The deleted things are older and must not come along with them.
      await setPrice(page, 'Crown cleaning', '550');
      await add(files, await photo(page, 'ash.jpg'));
      await expect(files.locator('[aria-busy]')).toHaveCount(0);
    }
    await page.goto(NEW);
    await expect(page).toHaveURL(new RegExp(`estimate_id=${estimate_id}`));
    await expect(page.locator('estimate-line')).toHaveCount(1);
    await expect(page.locator('estimate-line')).toContainText(isChanged ? '550.00' : '500.00');
    // "oak.jpg" stays in both cases, and "ash.jpg" joins it in the second, which makes two photos
    // or one.
    await expect(files.getByRole('button', { name: /\.jpg/ })).toHaveCount(isChanged ? 2 : 1);
    await expect(files.getByRole('button', { name: 'elm.jpg' })).toHaveCount(0);
    await line.click();
    // Only "crown.jpg" is left in the line, also when its price was changed on the phone
    // afterwards.
    await expect(page.locator('line-files').getByRole('button', { name: /\.jpg/ })).toHaveCount(1);
  });

test('who saves an estimate that the client has accepted or declined meanwhile is asked, unless they only write a note', async ({
  page,
  company,
}) => {
  const marcus = await atDesk(company);
  // Finds the question by its name, so other dialogs can't be mistaken for it.
  const changed = page.getByRole('dialog', { name: /changed since you saw it/ });
  const notes = page.getByLabel('Office notes');
  const setStatus = (status_id: number) =>
    marcus.ask('/estimates/update_status', { estimate_id: 30045, status_id });
  const open = () => page.goto(editorOf(30045, 20046, 10046));
  await signIn(page, 'olivia.hart');
  await open();
  await notes.fill('Gate code 12');
  await settled(page);
  await setStatus(6);
  // The status has changed since the editor was opened, but only a note is saved. `save` would
  // fail on a question, so this shows that none comes.
  await save(page);

  // Sets the estimate back to "New" before it is opened again, so that is the status that the user
  // has seen. The added line then changes the price, which makes the later status matter.
  await setStatus(1);
  await open();
  await addLine(page, 'Brush hauling', '700');
  await settled(page);
  // Runs through acceptance and refusal with the same editor open. Cancel has to keep the typed
  // line and the status seen first, since the second round again shows "New" as the old one.
  for (const [status, name] of [
    [6, 'Confirmed'],
    [4, 'Declined'],
  ] as const) {
    await setStatus(status);
    await page.locator('#estimateSubmit').click();
    await expect(changed).toContainText(new RegExp(`Estimate status.*New.*${name}`, 's'));
    await changed.getByRole('button', { name: 'Cancel' }).click();
  }
  // The estimate is still declined here. The user saves it knowingly, and the question doesn't
  // come a third time.
  await page.locator('#estimateSubmit').click();
  await changed.getByRole('button', { name: 'Go on all the same' }).click();
  await expect(page.locator('estimate-navigate strong')).toContainText('is updated');
});

test('who makes an estimate for a lead that the client has declined meanwhile is asked', async ({
  page,
  company,
}) => {
  const marcus = await atDesk(company);
  await beginEstimate(page);
  await settled(page);
  const { lead_id } = LEAD;
  // The draft has no estimate whose status could change, so here the lead's own status is what the
  // app has to compare.
  await marcus.ask('/leads/update_status', { lead_id, status_id: 4, lead_reason_status_id: 1 });
  await page.locator('#estimateSubmit').click();
  const changed = page.getByRole('dialog', { name: /changed since you saw it/ });
  await expect(changed).toContainText(/Lead status.*No go/s);
  await changed.getByRole('button', { name: 'Cancel' }).click();
  // The draft must still be there after Cancel.
  await expect(page.locator('estimate-line')).toBeVisible();
});

test('a tab that was left open on a draft takes over the prices and notes with which a phone has saved that', async ({
  page,
  company,
}) => {
  const phone = await new Office(company.port, 'olivia.hart').signIn();
  // the draft is older than the estimate
  await page.clock.install({ time: Date.now() - 10 * 60_000 });
  await beginEstimate(page);
  const notes = page.getByLabel('Crew notes');
  await notes.fill('Gate code 1234');
  const drafted = async () => (await readDraft(phone)).estimates_service;
  await expect.poll(drafted).toMatchObject([{ service_price: 500 }]);
  const estimate_crew_notes = 'Gate code 1234';
  // The server has to know the price and the note before the phone saves. The tab then has nothing
  // that is newer, and can take over the phone's values without a question.
  await expect.poll(() => readDraft(phone)).toMatchObject({ estimate_crew_notes });
  await settled(page);
  const [line] = await drafted();
  // Changes the price from 500 to 600 and the note, and sends the mail afterwards. The open tab
  // hears of none of this.
  const { estimate_id } = await phone.ask<{ estimate_id: number }>('/estimates/save', {
    ...{ ...LEAD, estimate_crew_notes: 'Gate code 9999' },
    estimates_service: [{ ...line, service_price: 600 }],
  });
  await sendTo(phone, estimate_id);

  // The wish to send is made in ignorance of the mail that has gone out. It has to be dropped when
  // the tab takes over the estimate, or the client would get a second one.
  await page.getByLabel('Send email').check();
  await page.locator('#estimateSubmit').click();
  await expectTold(page, 'Estimate already exists');
  await answer(page, 'Yes');
  await expect(page).toHaveURL(new RegExp(`estimate_id=${estimate_id}`));
  await expect(page.locator('estimate-line')).toContainText('600.00');
  await expect(notes).toHaveValue('Gate code 9999');
  // the client has it already
  await expect(page.getByLabel('Send email')).not.toBeChecked();
  await save(page);
  expect(brief(await read(phone, estimate_id))).toEqual(['Crown cleaning 600']);
});

test('photos of a draft without lines follow to the estimate that its user has made at a desk', async ({
  page,
  company,
  context,
  appUrl,
}) => {
  await openOffline(page, appUrl, NEW);
  // The draft consists of one photo and no line, and was begun offline, so the server has never
  // heard of it.
  await add(page.locator('estimate-files'), await photo(page, 'oak.jpg'));
  await page.getByRole('link', { name: 'Dashboard' }).click();
  await expect(page).toHaveURL(/dashboard/);
  const laptop = await new Office(company.port, 'olivia.hart').signIn();
  // The estimate from the laptop has nothing in common with the draft but the lead. That must be
  // enough for the photo to find it.
  const estimate_id = await saveNew(laptop, [
    { service_name: 'Pruning', service_price: 70, tempId: 1 },
  ]);
  await goOnline(context);
  await expect
    .poll(async () => (await read(laptop, estimate_id)).client_files)
    .toMatchObject([{ name: 'oak.jpg' }]);
});

for (const isFromList of [false, true])
  test(`photos that were taken for a draft without network join the estimate that another device has made of it, opened from ${isFromList ? 'the list' : 'the lead'}`, async ({
    page,
    company,
    context,
    appUrl,
  }) => {
    const { laptop, saveDraft } = await takePhotos(page, company.port, context, appUrl);
    const estimate_id = await saveDraft();

    await page.goto('/estimator/dashboard');
    await goOnline(context);
    await expect(offlineNote(page)).toBeHidden();
    // From the list, the address already contains the estimate's id; from the lead, the app has to
    // find out that the draft has become an estimate. The photos must join in both cases.
    await page.goto(isFromList ? editorOf(estimate_id, 20068, 10036) : NEW);
    await expect(page).toHaveURL(new RegExp(`estimate_id=${estimate_id}`));
    // also if the user only looks at the estimate
    await expect.poll(() => read(laptop, estimate_id)).toMatchObject(TAKEN);
    await save(page);
    expect(await read(laptop, estimate_id)).toMatchObject(TAKEN);
  });

for (const isOnline of [false, true])
  test(`what a phone has changed in a draft joins the estimate that a desk had made of it, ${isOnline ? 'with' : 'without'} network`, async ({
    page,
    company,
    context,
    appUrl,
  }) => {
    const laptop = await new Office(company.port, 'olivia.hart').signIn();
    // Changes the price and adds a photo in one go, so both belong to the same line. It is called
    // once before the draft is shared and once after.
    const changeCrown = async (price: string, name: string) => {
      await page.locator('estimate-line').getByText('Crown cleaning').click();
      await page.getByLabel('Total:').fill(price);
      await add(page.locator('photos'), await photo(page, name));
      await page.getByRole('button', { name: 'Save', exact: true }).click();
      await expect(page.locator('estimate-line').first()).toBeVisible();
    };
    await beginEstimate(page);
    await addLine(page, 'Brush hauling', '90');
    await changeCrown('510', 'oak.jpg');
    const drafted = async () => (await readDraft(laptop)).estimates_service;
    const uploaded = { service_price: 510, pre_uploaded_files: [{ name: 'oak.jpg' }] };
    // Waits until the server has the first price together with its photo. The desk will save that
    // state, so "oak.jpg" is already in the estimate and must not be added twice.
    await expect.poll(drafted).toMatchObject([uploaded, {}]);
    await settled(page);
    const saveDraft = async () => saveNew(laptop, await drafted());

    // With network, the desk saves before the phone's changes, and without it after them. In the
    // first case this is the id, in the second `false`.
    const early = isOnline && (await saveDraft());
    if (!isOnline) await loseNetwork(page, appUrl);
    await changeCrown('650', 'crown.jpg');
    await page.getByLabel('Crew notes').fill('Beware of the dog');
    await add(page.locator('estimate-files'), await photo(page, 'elm.jpg'));
    if (isOnline) await expect(page.locator('estimate-files [aria-busy]')).toHaveCount(0);
    await page.getByRole('link', { name: 'Dashboard' }).click();
    await expect(page).toHaveURL(/dashboard/);
    // Uses the id from above or saves now. The phone is offline in the second case, so the
    // server's draft still has the old price and photo.
    const estimate_id = early || (await saveDraft());
    if (!isOnline) await goOnline(context);
    const photos = async () => (await read(laptop, estimate_id)).client_files;
    // The photo of the estimate follows as soon as the network is back, before the editor is
    // opened. Price, note and the line's photo are checked only after the draft was added.
    if (!isOnline) await expect.poll(photos).toMatchObject([{ name: 'elm.jpg' }]);

    await page.goto(NEW);
    await expect(page).toHaveURL(new RegExp(`estimate_id=${estimate_id}`));
    await expectTold(page, 'Your draft was added');
    await expect(page.locator('estimate-line').first()).toContainText('650.00');
    await page.locator('#estimateSubmit').click();
    await expect(page.locator('estimate-navigate strong')).toContainText('is updated');
    await expect
      .poll(() => read(laptop, estimate_id))
      .toMatchObject({
        estimate_crew_notes: 'Beware of the dog',
        client_files: [{ name: 'elm.jpg' }],
        estimates_service: [
          { service_price: 650, files: [{ name: 'oak.jpg' }, { name: 'crown.jpg' }] },
          { service_price: 90 },
        ],
      });
  });

test('a draft that was left without network reaches the desk by itself, and keeps its new photos on the phone', async ({
  page,
  company,
  context,
  appUrl,
}) => {
  const laptop = await new Office(company.port, 'olivia.hart').signIn();
  await beginEstimate(page);
  const drafted = async () => brief(await readDraft(laptop));
  await expect.poll(drafted).toEqual(['Crown cleaning 500']);
  // The first price is already on the server, so the changes below are the only thing that the
  // draft there lacks.
  await loseNetwork(page, appUrl);
  await page.locator('estimate-line').getByText('Crown cleaning').click();
  await page.getByLabel('Total:').fill('650');
  await add(page.locator('photos'), await photo(page, 'crown.jpg'));
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await addLine(page, 'Brush hauling', '90');
  await page.getByLabel('Crew notes').fill('Beware of the dog');
  // Leaves the editor by loading another page, so the changes have to be sent from what the device
  // has stored.
  await page.goto('/estimator/dashboard');

  await goOnline(context);
  // The lines arrive while the dashboard is open. The empty list of photos below matches only an
  // empty one, so the photo is still on the phone at that point.
  await expect.poll(drafted).toEqual(['Crown cleaning 650', 'Brush hauling 90']);
  await expect
    .poll(() => readDraft(laptop))
    .toMatchObject({
      estimate_crew_notes: 'Beware of the dog',
      estimates_service: [{ pre_uploaded_files: [] }, {}],
    });
  // Opening the draft again is what sends the photo.
  await page.goto(NEW);
  await expect
    .poll(() => readDraft(laptop))
    .toMatchObject({ estimates_service: [{ pre_uploaded_files: [{ name: 'crown.jpg' }] }, {}] });
});

test('a price that reaches the draft while another device saves it with the old one is asked about', async ({
  page,
  company,
}) => {
  const laptop = await new Office(company.port, 'olivia.hart').signIn();
  await beginEstimate(page);
  const drafted = async () => brief(await readDraft(laptop));
  await expect.poll(drafted).toEqual(['Crown cleaning 500']);
  // Keeps the lines with the price of 500. They are saved later, when the draft on the server
  // already says 800, as a device would that had read the draft before.
  const { estimates_service } = await readDraft(laptop);
  await setPrice(page, 'Crown cleaning', '800');
  await expect.poll(drafted).toEqual(['Crown cleaning 800']);
  const estimate_id = await saveNew(laptop, estimates_service);

  await page.locator('#estimateSubmit').click();
  await answer(page, 'Yes');
  await expectTold(page, 'Your draft was added');
  await expect(page.locator('estimate-line')).toContainText('800.00');
  await page.locator('#estimateSubmit').click();
  const question = page.getByRole('dialog');
  // The server had heard of 800 before the estimate was saved with 500, so it isn't clear which is
  // meant. The app asks and doesn't quietly take either.
  await expect(question.getByRole('radio', { name: '$ 500.00' })).toBeVisible();
  // No radio button is chosen, so the user's own price is the one that was selected beforehand,
  // and 800 is saved.
  await question.getByRole('button', { name: 'Save' }).click();
  await expect(page.locator('estimate-navigate strong')).toContainText('is updated');
  expect(brief(await read(laptop, estimate_id))).toEqual(['Crown cleaning 800']);
});

for (const saves of [0, 1, 2])
  test(`what a desk has corrected in a draft before it saved that stays, though a phone goes on without network${['', ' and saves it, too', ' and saves it twice'][saves]}`, async ({
    page,
    company,
    context,
    appUrl,
  }) => {
    const laptop = await new Office(company.port, 'olivia.hart').signIn();
    const notes = page.getByLabel('Crew notes');
    const submit = page.locator('#estimateSubmit');
    // the draft is older than the estimate
    await page.clock.install({ time: Date.now() - 10 * 60_000 });
    await beginEstimate(page);
    await addLine(page, 'Stump grinding', '120');
    await notes.fill('Gate code 1234');
    await chooseGst(page);
    // These values are on the server before the network goes, and the phone doesn't touch them
    // again. The desk's corrections of them must therefore win in the end.
    const told = { estimate_crew_notes: 'Gate code 1234', estimate_tax_value: 5 };
    const drafted = { ...told, estimates_service: [{}, {}] };
    await expect.poll(() => readDraft(laptop)).toMatchObject(drafted);
    const chosen = { estimate_brand_id: 2, tags: [{ name: 'Hedge' }] };
    // Brand and tag are put into the draft from the laptop, and the reload brings them to the
    // phone. The desk then takes both back, which the phone must not undo.
    await laptop.ask('/estimates/setEstimateDraftField', { ...LEAD, ...chosen });
    await page.reload();
    await expect(page.locator('selector-tag')).toContainText('Hedge');
    await loseNetwork(page, appUrl);
    // Only the price and the new line are the phone's own later changes, and only these may join
    // the estimate.
    await setPrice(page, 'Crown cleaning', '550');
    await addLine(page, 'Brush hauling', '90');
    // Without a save the user just leaves the draft. With one or two, a complete estimate with all
    // the outdated values is queued, which is the harder case.
    await (saves ? submit : page.getByRole('link', { name: 'Dashboard' })).click();
    await expect(page).toHaveURL(saves ? /navigation/ : /dashboard/);
    if (saves === 2) {
      await page.getByRole('button', { name: 'Edit' }).click();
      await submit.click();
      await expect(page.locator('estimate-navigate strong')).toContainText('is updated');
    }

    const corrected = { estimate_brand_id: 1, estimate_crew_notes: 'Gate code 9999' };
    const tax = { estimate_tax_name: 'HST', estimate_tax_value: 13, estimate_tax_rate: 1.13 };
    // The desk drops the stump, the tag and the second brand, and sets another note and tax. It
    // saves the server's draft, so the crown still costs 500 there.
    const { estimate_id } = await laptop.ask<{ estimate_id: number }>('/estimates/save', {
      ...{ ...LEAD, ...corrected, ...tax, lead_tags: [] },
      // without the stump
      estimates_service: (await readDraft(laptop)).estimates_service.slice(0, 1),
    });
    await goOnline(context);
    if (saves) await correctRefused(page);
    else await page.goto(NEW);
    await expectTold(page, 'Your draft was added');
    await expect(notes).toHaveValue('Gate code 9999');
    await save(page);
    const saved = await read(laptop, estimate_id);
    // The new price and line come from the phone. The stump that the desk left out stays away,
    // although the phone still had it in its own copy.
    expect(brief(saved)).toEqual(['Crown cleaning 550', 'Brush hauling 90']);
    expect(saved).toMatchObject({ ...corrected, tax_value: 13, lead: { tags: [] } });
  });

for (const isSent of [false, true])
  test(`an estimate that was saved without network is done if a desk has saved the same${isSent ? ', and its client gets no second e-mail unasked' : ', and the signature follows'}`, async ({
    page,
    company,
    context,
    appUrl,
  }) => {
    const { laptop, drafted } = await beginShared(page, company.port);
    await loseNetwork(page, appUrl);
    // The wish to send the mail is queued along with the estimate. Whether it may still be carried
    // out depends on what the desk does meanwhile.
    await page.getByLabel('Send email').check();
    await page.locator('#estimateSubmit').click();
    await expect(page.locator('estimate-navigate strong')).toContainText('is created');
    if (!isSent) {
      await page.locator('#openSign').click();
      // The client signs an estimate that so far exists only on the phone, so the signature has to
      // wait for an id as well.
      await drawSignature(page);
      await page.locator('#estimateSignConfirm').click();
      await expect(page.locator('#estimateSignConfirm')).toHaveCount(0);
    }
    // The tax is spelled out, so that the desk's estimate is the same as the one waiting on the
    // phone.
    const { estimate_id } = await laptop.ask<{ estimate_id: number }>('/estimates/save', {
      ...{ ...LEAD, estimate_tax_name: 'HST', estimate_tax_value: 13, estimate_tax_rate: 1.13 },
      estimates_service: await drafted(),
    });
    if (isSent) await sendTo(laptop, estimate_id);

    await goOnline(context);
    const waiting = page.locator('#usWaiting');
    if (isSent) {
      // Saving is settled, but the client has had a mail in the meantime, so the second one needs
      // the user's consent.
      await waiting.filter({ hasText: 'Not saved' }).click();
      await expect(page.getByRole('dialog')).toContainText('state of the last email');
      expect(await company.outbox()).toHaveLength(1);
    } else {
      await expect(waiting).toBeHidden();
      // The signature was queued for the phone's estimate and ends up as a file of the desk's.
      const signed = { client_files: [{ name: 'signature.png' }] };
      expect(await read(laptop, estimate_id)).toMatchObject(signed);
    }
    // One line only: the two equal estimates have become one, and the line isn't there twice.
    expect(brief(await read(laptop, estimate_id))).toEqual(['Crown cleaning 500']);
  });

test('a tax that was all that changed in a draft without network joins the estimate that a desk has made of it', async ({
  page,
  company,
  context,
  appUrl,
}) => {
  const { laptop, drafted } = await beginShared(page, company.port);
  await loseNetwork(page, appUrl);
  // Changes nothing but the tax. A comparison that looked only at lines, notes and photos would
  // take the draft for unchanged and drop this.
  await chooseGst(page);
  await page.getByRole('link', { name: 'Dashboard' }).click();
  await expect(page).toHaveURL(/dashboard/);
  const estimate_id = await saveNew(laptop, await drafted());

  await goOnline(context);
  await page.goto(NEW);
  await expectTold(page, 'Your draft was added');
  await save(page);
  expect(await read(laptop, estimate_id)).toMatchObject({ tax_value: 5 });
});

for (const isReplaced of [false, true])
  test(`a line that was ${isReplaced ? 'replaced by another' : 'deleted'} in a draft without network leaves the estimate that a desk has made of it`, async ({
    page,
    company,
    context,
    appUrl,
  }) => {
    const laptop = await new Office(company.port, 'olivia.hart').signIn();
    await beginEstimate(page);
    // For a deletion the draft needs a second line that remains. For a replacement it starts with
    // one, and the new line is added only offline.
    if (!isReplaced) await addLine(page, 'Brush hauling', '90');
    const drafted = async () => brief(await readDraft(laptop));
    const lines = ['Crown cleaning 500', 'Brush hauling 90'];
    await expect.poll(drafted).toEqual(isReplaced ? lines.slice(0, 1) : lines);
    await loseNetwork(page, appUrl);
    // Opens the menu of the first line, "Crown cleaning", which the server's draft still has.
    await page.locator('#estimateLineMenu0').click();
    await page.getByRole('button', { name: 'Delete', exact: true }).click();
    await answer(page, 'Yes');
    if (isReplaced) await addLine(page, 'Brush hauling', '90');
    await expect(page.locator('estimate-line')).toContainText(['Brush hauling']);
    await page.goto('/estimator/dashboard');

    const { estimates_service } = await readDraft(laptop);
    // The desk saves the server's draft, in which the deleted line is still present. The estimate
    // therefore contains it until the phone's draft joins.
    const estimate_id = await saveNew(laptop, estimates_service);
    await goOnline(context);
    await page.goto(NEW);
    await expectTold(page, 'Your draft was added');
    // The deletion on the phone has to carry over to the estimate, so only "Brush hauling" is
    // left, and only once, even if both sides have it.
    await expect(page.locator('estimate-line')).toHaveCount(1);
    await save(page);
    expect(brief(await read(laptop, estimate_id))).toEqual(['Brush hauling 90']);
  });

test('a photo that was being marked in a line when the app ended joins the estimate that a desk has made of the draft', async ({
  page,
  company,
  context,
}) => {
  const laptop = await new Office(company.port, 'olivia.hart').signIn();
  await beginEstimate(page);
  await expect.poll(async () => brief(await readDraft(laptop))).toEqual(['Crown cleaning 500']);
  await page.locator('estimate-line').getByText('Crown cleaning').click();
  await page.locator('line-files #fileSelect').setInputFiles(await photo(page, 'oak.jpg'));
  await expect(page.locator('#ieCloseBtn')).toBeVisible();
  // The unfinished picture must be stored on the device before the page closes. The key that is
  // looked for contains or leads to `typed_pictures`, apart from the finished uploads.
  await expect.poll(() => keysWith(page, /typed_pictures.*oak.jpg/)).not.toEqual([]);
  await page.close();
  const estimate_id = await saveNew(laptop, (await readDraft(laptop)).estimates_service);

  // A new tab of the same context shares the storage of the closed one, so this stands for the
  // next start of the app.
  const tab = await context.newPage();
  await tab.goto(editorOf(estimate_id, LEAD.lead_id, LEAD.client_id));
  // The picture is still being marked, so the click doesn't save the estimate yet. The picture has
  // to be finished first, then its line, and then the estimate is saved.
  await tab.locator('#estimateSubmit').click();
  await saveInEditor(tab);
  await tab.getByRole('button', { name: 'Save', exact: true }).click();
  await save(tab);
  const [line] = (await read(laptop, estimate_id)).estimates_service;
  expect(line.files.map(({ name }) => name)).toEqual(['oak.jpg']);
});

test('a photo of a line that was added after a desk had saved the draft is still there when the app has started twice', async ({
  page,
  company,
}) => {
  const { laptop, drafted } = await beginShared(page, company.port);
  await settled(page);
  // The desk saves while the draft is still open on the phone, and the photo below is added to a
  // line of which an estimate has already been made.
  const estimate_id = await saveNew(laptop, await drafted());
  const line = page.locator('estimate-line').getByText('Crown cleaning');
  await line.click();
  await add(page.locator('line-files photos'), await photo(page, 'oak.jpg'));
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await expect(line).toBeVisible();
  await settled(page);
  // One start could still show the photo from the draft while it joins the estimate. The second
  // shows whether it has a lasting place after the draft is gone.
  for (let starts = 0; starts < 2; starts++) {
    await page.goto(NEW);
    await expect(page).toHaveURL(new RegExp(`estimate_id=${estimate_id}`));
    await expect(line).toBeVisible();
    await settled(page);
  }
  await save(page);
  const [saved] = (await read(laptop, estimate_id)).estimates_service;
  // Comparing the full list of names finds a lost photo as well as a doubled one.
  expect(saved.files.map(({ name }) => name)).toEqual(['oak.jpg']);
});

test('one draft on two devices: what is typed or picked after the other one has saved it is not lost', async ({
  page,
  company,
}) => {
  const laptop = await new Office(company.port, 'olivia.hart').signIn();
  const draft = () => readDraft(laptop);
  await beginEstimate(page);
  await addLine(page, 'Brush hauling', '90');
  await giveDiscount(page, '10');
  // Recognises the request by the note in its body. The quotes belong to the search, so only the
  // complete text "Dog" counts.
  const sent = page.waitForResponse((reply) => !!reply.request().postData()?.includes('"Dog"'));
  // after that, the phone looks whether the server still has the draft
  const isHeard = sent.then(() => page.waitForResponse('**/estimates/getDraftEstimate'));
  await page.getByLabel('Crew notes').fill('Dog');
  await isHeard;
  const drafted = async () => brief(await draft());
  await expect.poll(drafted).toEqual(['Crown cleaning 500', 'Brush hauling 90']);
  const { estimates_service, discount } = await draft();
  // The laptop changes one price from 90 to 95 and leaves all else as the draft had it. The phone
  // doesn't know that this has happened.
  const { estimate_id } = await laptop.ask<{ estimate_id: number }>('/estimates/save', {
    ...{ ...LEAD, discount, estimate_crew_notes: 'Dog' },
    estimates_service: estimates_service.map((line) =>
      line.service_name === 'Brush hauling' ? { ...line, service_price: 95 } : line,
    ),
  });

  // All of this is typed into a draft that no longer exists on the server, and none of it may be
  // lost when it joins the estimate.
  await setPrice(page, 'Crown cleaning', '800');
  await giveDiscount(page, '20');
  await page.getByLabel('Crew notes').fill('Beware of the dog');
  const files = page.locator('estimate-files');
  await add(files, pdf('permit.pdf'));
  await expect(files.locator('[aria-busy]')).toHaveCount(0);
  await page.locator('#estimateSubmit').click();
  await answer(page, 'Yes');
  await expectTold(page, 'Your draft was added');
  await expect(page.locator('estimate-line')).toContainText(['800.00', '90.00']);
  await expect(page.getByLabel('Crew notes')).toHaveValue('Beware of the dog');

  const data = `data:image/png;base64,${PIXEL}`;
  // The client signs the laptop's version, so the user's changes now touch a signed total as well.
  await laptop.ask('/estimates/confirm', { lead_id: 20068, data, is_email: 0, emails: [] });
  // the laptop has left the first price and the discount alone; of the other one it may not have heard, so she says which counts
  await page.locator('#estimateSubmit').click();
  const question = page.getByRole('dialog');
  await expect(question.getByRole('radio')).toHaveCount(2);
  await question.getByRole('radio', { name: '$ 90.00' }).check();
  await question.getByRole('button', { name: 'Save' }).click();
  // The signed total is (500 + 95 − 10) × 1.13 = 661.05. With the user's price, discount and
  // choice it becomes (800 + 90 − 20) × 1.13 = 983.10. The question about the signature comes only
  // after the one about the line, since the new total depends on that choice.
  await expect(question).toContainText(/client has signed.*\$\s661\.05 → \$\s983\.10/);
  await question.getByRole('button', { name: 'Go on all the same' }).click();
  await expect(page.locator('estimate-navigate strong')).toContainText('is updated');
  const saved = await read(laptop, estimate_id);
  expect(brief(saved)).toEqual(['Crown cleaning 800', 'Brush hauling 90']);
  expect(saved.estimate_crew_notes).toBe('Beware of the dog');
  // The document that was added on the phone and the client's signature are both kept, each of
  // them once.
  expect(saved.client_files.map(({ name }) => name)).toEqual(['permit.pdf', 'signature.png']);
});
