/*
 * Checks the estimate editor from both sides: office users price, preview, save and send an
 * estimate, and a crew adds work to the estimate of its job. The tests drive the page and then ask
 * the server, through the company's outbox or an Office client, what has really arrived. Several
 * hold a request open to act while it is under way, by leaving, closing or going offline. Waits
 * for a request or response are set up before the click that causes it, since it could otherwise
 * pass unseen.
 */
import type { Page } from '@playwright/test';
import type { Estimate } from '../../server/estimates/records.ts';
import type { Lead } from '../../server/leads/records.ts';
import { beAway } from '../device.ts';
import { addressOf, openAdditionalWork, todaysJobs } from '../fieldwork/jobs.ts';
import { skipAroundMidnight } from '../fieldwork/midnight.ts';
import {
  answer,
  expect,
  expectTold,
  holdNext,
  saveUnpriced,
  settled,
  signIn,
  test,
} from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { add, goOffline, goOnline, pdf, photo, saveInEditor } from '../media/strip.ts';
import { Office } from '../office.ts';

/**
 * Serves new and saved estimates alike: with a client and a lead it opens a new one, and with an
 * estimate_id added it updates that one.
 */
const EDITOR = '/estimator/estimate/create?type=estimate';
/** A lead without an estimate, which asks for the bundle "Storm set" and has two photos. */
const LEAD = 'client_id=10002&lead_id=20072';

const note = (page: Page) => page.getByLabel('Office notes');
/**
 * An anchored pattern such as /^elm/ picks the button whose name begins with the file's name, and
 * not one that merely contains it.
 */
const file = (page: Page, name: RegExp) => page.locator('photos').getByRole('button', { name });
const save = (page: Page) => page.locator('#estimateSubmit');
const total = (page: Page) => page.locator('#estimateTotalDue');

async function pick(page: Page, ...files: ReturnType<typeof pdf>[]): Promise<void> {
  await page.locator('photos').getByRole('button', { name: 'Add file' }).click();
  // The wait is started without await, because the chooser opens with the next click and the event
  // would be gone afterwards.
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Upload files' }).click();
  await (await chooser).setFiles(files);
  // Images open in an editor first and aren't added until that is saved, whereas a PDF goes
  // straight in. With elm.jpg and permit.pdf together the step is needed; with permit.pdf alone it
  // would wait for an editor that doesn't come.
  if (files.some(({ mimeType }) => mimeType.startsWith('image/'))) await saveInEditor(page);
}

/** Holds back all calls to a path until the returned function is called. */
async function hold(page: Page, path: string): Promise<() => void> {
  const gate = Promise.withResolvers<void>();
  // The route stays in place after the release, but its promise is then resolved, so later calls
  // pass at once.
  await page.route(path, (route) => gate.promise.then(() => route.continue()));
  return gate.resolve;
}

test('an estimate is priced, looked at, saved once and sent, and can be changed later @wide', async ({
  page,
  company,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto(`${EDITOR}&${LEAD}`);
  await expect(page.getByRole('heading', { name: 'Create estimate' })).toBeVisible();
  // Without a line there is nothing to save yet.
  await expect(save(page)).toBeDisabled();
  await page.getByRole('button', { name: 'Storm set' }).first().click();
  await pick(page, await photo(page, 'elm.jpg'), pdf('permit.pdf'));

  await page.getByRole('button', { name: 'Tree removal' }).first().click();
  await page.getByLabel('Total:').fill('1000');
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await expect(file(page, /^elm/)).toBeVisible();

  await page.getByRole('button', { name: 'Discount' }).click();
  const dialog = page.getByRole('dialog');
  // Switches the discount from an amount to a percentage, so that the 10 typed next means 10%.
  await dialog.getByText('%').click();
  await dialog.getByRole('textbox', { name: 'Discount' }).fill('10');
  await dialog.getByRole('button', { name: 'Apply' }).click();
  await expect(page.getByRole('button', { name: 'Discount (10%)' })).toBeVisible();
  // Kept to compare with the total of the saved estimate, which has to come out the same after it
  // is loaded again.
  const due = await total(page).textContent();

  // the server draws what was typed a moment ago
  const calls: string[] = [];
  // Notes the order of two kinds of calls: those that carry the new note and those for the
  // preview. The first has to be the draft's, or the preview would be drawn without the note.
  page.on('request', (request) => {
    const isNote = request.postData()?.includes('Board meets in May');
    if (isNote || request.url().includes('get_preview')) calls.push(request.url());
  });
  await note(page).fill('Board meets in May');
  await page.getByRole('button', { name: 'Preview' }).click();
  await expect(page).toHaveURL(/\/pdf/);
  expect(page.url()).not.toContain('authorization');
  await expect(page.locator('canvas').first()).toBeVisible();
  expect(calls[0]).toContain('setEstimateDraftField');
  await page.goBack();
  await expect(note(page)).toHaveValue('Board meets in May');

  await page.getByLabel('Send email').check();
  const saves: string[] = [];
  // Records the methods and not just a count, so that a request of another kind to the same
  // address isn't taken for a second save.
  page.on('request', (request) => {
    if (request.url().endsWith('/estimates/save')) saves.push(request.method());
  });
  const saved = page.waitForResponse(
    (it) => it.url().endsWith('/estimates/save') && it.request().method() === 'POST',
  );
  await expect(save(page)).toHaveText('Save & Send');
  // The second click of the pair must not save the estimate again; the count of POST requests
  // further down has to be one.
  await save(page).dblclick();
  await answer(page, 'Yes'); // the work after the storm has no price
  const { data } = await (await saved).json();
  await expectTold(page, 'Email was successfully sent');
  expect(saves.filter((method) => method === 'POST')).toHaveLength(1);
  expect(await company.lastMail()).toMatchObject({ to: 'margaret.whitlock@example.com' });

  await page.goto(`${EDITOR}&${LEAD}&estimate_id=${data.estimate_id}`);
  await expect(page.getByRole('heading', { name: 'Update estimate' })).toBeVisible();
  await expect(note(page)).toHaveValue('Board meets in May');
  await expect(total(page)).toHaveText(due!);
  for (const name of [/^elm/, /^permit/]) await expect(file(page, name)).toBeVisible();
  await note(page).fill('Board meets in June');
  await expect(save(page)).toHaveText('Update');
  await save(page).click();
  // Leaving the editor's address is the sign that the update went through. Opening the estimate
  // before that could cut the call short.
  await expect(page).not.toHaveURL(/create/);
  await page.goto(`${EDITOR}&${LEAD}&estimate_id=${data.estimate_id}`);
  await expect(note(page)).toHaveValue('Board meets in June');
});

test("a new estimate can lose its lead's only tag", async ({ page, company }) => {
  await signIn(page, 'olivia.hart');
  await page.goto(`${EDITOR}&${LEAD}`);
  await page.getByRole('button', { name: 'Storm set' }).first().click();
  const tags = page.getByRole('combobox', { name: 'Tags' });
  // The lead brings this tag along, so choosing it in the list takes it away.
  await expect(tags).toHaveText('Storm');
  await tags.click();
  await page.getByRole('option', { name: 'Storm' }).click();
  await page.getByRole('button', { name: 'Done' }).click();
  await expect(tags).toHaveText('Not selected');
  await saveUnpriced(page);
  await expect(page.locator('estimate-navigate strong')).toContainText('is created');
  const office = await new Office(company.port, 'olivia.hart').signIn();
  const { data } = await office.get<{ data: { lead: Lead } }>('/leads/fetch/20072');
  // Read from the lead, where the tags are kept. An empty list shows that removing the last tag
  // was saved as a change and not passed over as nothing chosen.
  expect(data.lead.tags).toEqual([]);
});

test('the client gets what was chosen, and an e-mail can be worded first', async ({
  page,
  company,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto(`${EDITOR}&${LEAD}`);
  await page.getByRole('button', { name: 'Storm set' }).first().click();
  await page.getByLabel('Send email').check();
  await page.getByLabel('Custom email').check();
  // The name matches as a substring, so the start of the client's address is enough to find its
  // delete button.
  const margaret = page.getByRole('button', { name: 'Delete margaret' });
  await margaret.click();
  await settled(page);
  // the draft is read again when the user comes back
  await beAway(page, 1, false);
  await settled(page);
  // Reading the draft again must not bring back the reader that was just taken out.
  await expect(margaret).toHaveCount(0);
  await save(page).click();
  await expect(page.getByText('Please enter a valid email address')).toBeVisible();
  // a slip in one address doesn't leave its reader out
  await page.locator('#emailsEmailField').fill('margaret@example.com, board@exam');
  await save(page).click();
  // The good address is accepted and the incomplete one stays in the field to be corrected. The
  // save is refused until then, instead of sending to one of the two.
  await expect(page.locator('#emailsEmailField')).toHaveValue('board@exam');
  await expect(page.getByText('Please enter a valid email address')).toBeVisible();
  await page.locator('#emailsEmailField').fill('');

  // an e-mail that isn't sent needs no wording
  await page.getByLabel('Send email').uncheck();
  await page.getByLabel('Send SMS').check();
  const saved = page.waitForResponse('**/estimates/save');
  await saveUnpriced(page);
  // The message may follow the save with some delay, hence the poll. The kind sms shows that the
  // e-mail, which was unchecked again, isn't what went out last.
  await expect.poll(async () => (await company.lastMail())?.kind).toBe('sms');
  const { data } = await (await saved).json();

  await page.goto(`${EDITOR}&${LEAD}&estimate_id=${data.estimate_id}`);
  await page.getByLabel('Send email').check();
  await page.getByLabel('Custom email').check();
  await save(page).click();
  const dialog = page.getByRole('dialog');
  // The saved estimate proposes the client's own address again, and the subject is filled in, so
  // the user changes a wording and doesn't start from nothing.
  await expect(dialog).toContainText('margaret.whitlock@example.com');
  await expect(dialog.getByLabel('Subject')).not.toHaveValue('');
});

test('an e-mail that was worded and sent as the app ended goes out once with its text message, and isn’t asked for again', async ({
  page,
  context,
  company,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto(`${EDITOR}&client_id=10046&lead_id=20046&estimate_id=30045`);
  await page.getByLabel('Send email').check();
  await page.getByLabel('Custom email').check();
  await page.getByLabel('Send SMS').check();
  await save(page).click();
  await page.getByRole('dialog').getByLabel('Subject').fill('Your willow');
  // Held so that the app can be closed at the point where the e-mail has left but no answer has
  // come.
  const release = await hold(page, '**/templates/sendEmail');
  const leaves = page.waitForRequest('**/templates/sendEmail');
  await page.getByRole('button', { name: 'Send', exact: true }).click();
  await leaves;
  const waiting = (key: string) =>
    page.evaluate((key) => localStorage[`quorvin_post_requests${key}`] as string, key);
  // The list on the device has to name both messages, the e-mail before the text message, while
  // the first is still unanswered. This is what the next start of the app goes by.
  await expect.poll(() => waiting('')).toMatch(/sendEmail.*sendSms/);
  // the notes of the list: the e-mail is no longer one that the user has to word
  await expect.poll(() => waiting('_owners')).not.toContain('by the user');
  // Closed before the release, so the app cannot learn how its request ended.
  await page.close();
  release();

  // A page of the same context finds the list that the closed one left. The route was set on the
  // closed page, so calls from here aren't held.
  const next = await context.newPage();
  await next.goto('/estimator/estimate/list');
  // Two messages are due: one e-mail and one text message.
  await expect.poll(async () => (await company.outbox()).length).toBe(2);
  await expect(next.locator('#usWaiting')).toBeHidden();
  await expect(next.getByRole('dialog')).toHaveCount(0);
  const sent = (await company.outbox()).map(({ kind, subject }) => [kind, subject]);
  expect(sent).toContainEqual(['email', 'Your willow']);
});

test('a file that arrives after the page was left is with its own estimate', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto(`${EDITOR}&${LEAD}`);
  await page.getByRole('button', { name: 'Storm set' }).first().click();
  const release = await hold(page, '**/estimates/preupload');
  await pick(page, pdf('permit.pdf'));
  await expect(file(page, /^permit/)).toHaveAttribute('aria-busy', 'true');
  // While a file is still being uploaded, the estimate can't be saved without it.
  await expect(save(page)).toBeDisabled();

  // The way to the other lead goes through the app's own menu. A page.goto would load the page
  // anew and end the upload that is to arrive late.
  await page.locator('#usMenu').click();
  await page.locator('#usLeads').click();
  await page.locator('#leadListItemMenu20050-L').click();
  await page.getByRole('button', { name: 'Add estimate' }).click();
  await expect(page.getByText('20050-L')).toBeVisible();
  const told = page.waitForRequest(
    (it) =>
      it.url().endsWith('/setEstimateDraftField') && /preupload|permit/.test(it.postData() ?? ''),
  );
  release();
  // The upload ends while lead 20050 is open, yet it has to be recorded for 20072, where it was
  // started.
  expect((await told).postDataJSON()).toMatchObject({ lead_id: 20072 });
  await expect(file(page, /^permit/)).toHaveCount(0);

  await page.goto(`${EDITOR}&${LEAD}`);
  await expect(file(page, /^permit/)).toBeVisible();
  await expect(save(page)).toBeEnabled();
});

test("a crew adds work to its job's estimate, and leaves alone what stands there", async ({
  page,
  company,
}) => {
  const [, , job] = await todaysJobs(company);
  await signIn(page, 'diego.ramos');
  await openAdditionalWork(page, job!);
  await expect(page.getByRole('heading', { name: 'Additional work' })).toBeVisible();
  const editor = page.url();
  const line = (name: string) => page.locator('services-view').getByRole('button', { name });
  // What the office has sold is shown to the crew but can't be opened, and it has no price. Lines
  // that the crew adds do show theirs.
  await expect(line('Hedge trimming')).toBeDisabled();
  await expect(line('Hedge trimming')).not.toContainText('$');
  await expect(save(page)).toBeDisabled();
  await page.getByRole('button', { name: 'Storm set' }).click();
  await page.getByRole('button', { name: 'Stump grinding' }).click();
  await expect(page).toHaveURL(/\/fieldworker\/service/);
  // nor does it see what the company's hours and machines cost
  await expect(page.getByLabel('Total:')).toBeVisible();
  await expect(page.getByRole('switch')).toHaveCount(0);
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await expect(line('Stump grinding')).toContainText('$ 220.00');

  await save(page).click();
  await answer(page, 'No');
  // Saying No has to leave the added lines in place, so the same button can be used again.
  await save(page).click();
  const sent = page.waitForRequest('**/add_additional_services');
  // Held to see the page while the lines are on their way; without this the cover might be gone
  // before it is looked for.
  const release = await hold(page, '**/add_additional_services');
  await answer(page, 'Yes');
  const { estimates_service, ...body } = (await sent).postDataJSON();
  // what is changed now would be lost, or added twice
  await expect(page.locator('.cover')).toBeVisible();
  release();
  expect(body).toMatchObject({ estimate_id: job!.estimate_id, schedule_event_id: String(job!.id) });
  // An array in toMatchObject has to agree in length too, so the line that was already there,
  // Hedge trimming, must not be sent along.
  expect(estimates_service).toMatchObject([
    { service_name: 'Storm set', is_additional_work: true },
    { service_name: 'Stump grinding', is_additional_work: true },
  ]);
  await expect(page).toHaveURL(new RegExp(addressOf(job!)));
  await page.goto(editor);
  await expect(page.locator('estimate-bundle')).toContainText('Additional');
  // Two steps back have to lead out of the editor, so that the crew isn't returned to a form it
  // has already sent.
  await page.goBack();
  await page.goBack();
  await expect(page).not.toHaveURL(/create/);
});

test('work that a crew adds as the network goes waits, and arrives once with its photo and as done as the job', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  // The job is taken from today's list and its times are typed as 00:02, which a change of day
  // during the run would upset.
  skipAroundMidnight();
  const [, job] = await todaysJobs(company); // it is in progress
  await signIn(page, 'diego.ramos');
  await openAdditionalWork(page, job!);
  await page.getByRole('button', { name: 'Stump grinding', exact: true }).click();
  await expect(page).toHaveURL(/\/fieldworker\/service/);
  // What the line's editor needs has to be loaded before the network goes.
  await settled(page);
  await goOffline(context, appUrl);
  await add(page.locator('line-files'), await photo(page, 'stump.jpg'));
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await save(page).click();
  await answer(page, 'Yes');
  await expect(page).toHaveURL(new RegExp(addressOf(job!)));
  await expect(page.locator('#usWaiting')).toHaveText('Waiting to be sent 2');
  const line = page.locator('#jobServices').getByRole('button', { name: 'Stump grinding' });
  await expect(line).toContainText('Waiting to be sent');
  // The job is finished while the added work still waits, so the server hears of both after the
  // fact and the order in which they arrive matters.
  await page.locator('#jobFinishWork').click();
  for (const time of ['Ride time', 'Start work', 'Finish work'])
    await page.getByLabel(time).fill('00:02');
  await page.getByLabel('Work is done').check();
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await expect(page.getByText('What to do next?')).toBeVisible();

  await goOnline(context);
  await expect(page.locator('#usWaiting')).toBeHidden();
  const office = await new Office(company.port, 'olivia.hart').signIn();
  const { data } = await office.get<{ data: Estimate }>(`/estimates/fetch/${job!.estimate_id}`);
  const added = data.estimates_service.filter((line) => line.is_additional_work);
  // Expects exactly one line, so work that was sent twice would fail. Its status and photo show
  // that what happened to the line after it was added has arrived as well.
  expect(added).toMatchObject([
    { service_name: 'Stump grinding', service_status: 2, files: [{ filename: 'stump.jpg' }] },
  ]);
});

test("the browser's history never opens a line of another client's estimate", async ({ page }) => {
  await signIn(page, 'olivia.hart');
  const own = `${EDITOR}&client_id=10046&lead_id=20046&estimate_id=30045`;
  await stepTo(page, own);
  await page.locator('estimate-line').first().click();
  await expect(page).toHaveURL(/\/estimator\/service/);
  await page.getByRole('link', { name: 'Agenda' }).click();
  await expect(page).toHaveURL(/agenda/);
  await stepTo(page, `${EDITOR}&client_id=10036&lead_id=20036&estimate_id=30035`);
  await expect(page.locator('estimate-create')).toContainText('Orchard Street Dental');
  // Goes back to the first client's part of the history while the second client's estimate was the
  // last one loaded. The app has to end on the first estimate itself, and not on a line looked up
  // in the wrong one.
  await page.evaluate(() => history.go(-2));
  await expect(page.locator('estimate-create')).toContainText('Sofia Marinescu');
  await expect(page).toHaveURL(own);
});

test('a crew that goes back while its added work is being sent isn’t asked whether to lose it', async ({
  page,
  company,
}) => {
  const [, job] = await todaysJobs(company);
  await signIn(page, 'diego.ramos');
  await openAdditionalWork(page, job!);
  await page.getByRole('button', { name: 'Stump grinding', exact: true }).click();
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  const hanging = holdNext(page, '**/add_additional_services');
  await save(page).click();
  await answer(page, 'Yes');
  const sending = await hanging;
  // Goes back while the request hangs. A question about losing the work would keep the page from
  // reaching the job's address.
  await page.goBack();
  await expect(page).toHaveURL(new RegExp(addressOf(job!)));
  const line = page.locator('#jobServices').getByRole('button', { name: 'Stump grinding' });
  // The job may already have a line of that name, so the last one is taken as the added one.
  await expect(line.last()).toContainText('Waiting to be sent');
  await sending.continue();
  // The same line changes from waiting to added once the answer is in, without a reload.
  await expect(line.last()).toContainText('Additional');
});

test('a crew that adds more after the app has ended on a line that hangs adds each line once', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  const [, job] = await todaysJobs(company);
  const line = (name: string) => page.locator('services-view').getByRole('button', { name });
  const addLine = async (name: string) => {
    await page.getByRole('button', { name, exact: true }).click();
    await page.getByRole('button', { name: 'Save', exact: true }).click();
    // Lines that the estimate already had are disabled for a crew, so an enabled one shows that
    // the new line is in the list before it is saved.
    await expect(line(name).last()).toBeEnabled();
    await save(page).click();
    await answer(page, 'Yes');
  };
  await signIn(page, 'diego.ramos');
  await openAdditionalWork(page, job!);
  const hanging = holdNext(page, '**/add_additional_services');
  await addLine('Stump grinding');
  // The request has to be on its way before the network goes; otherwise it would merely be
  // waiting, and not be one whose fate is unknown.
  await hanging;
  await goOffline(context, appUrl);
  // Ends the app while the first request is unanswered. The next start finds it on the device and
  // counts it as waiting.
  await page.reload();
  await expect(page.locator('#usWaiting')).toHaveText('Waiting to be sent 1');
  await addLine('Crown cleaning');
  await expect(page).toHaveURL(new RegExp(addressOf(job!)));

  await goOnline(context);
  await expect(page.locator('#usWaiting')).toBeHidden();
  const office = await new Office(company.port, 'olivia.hart').signIn();
  const { data } = await office.get<{ data: Estimate }>(`/estimates/fetch/${job!.estimate_id}`);
  const added = data.estimates_service.filter((line) => line.is_additional_work);
  // Compares the whole list in order, so a first line sent twice, or one swallowed by the second
  // request, would show here.
  expect(added.map((line) => line.service_name)).toEqual(['Stump grinding', 'Crown cleaning']);
});
