/*
 * Drives the app in a browser through the forms that crews and estimators fill in, and compares
 * what the page shows with what the server then holds. A form is reached after sign-in, by
 * clocking in, from the list of forms, from a job or after an estimate. Several job tests begin
 * with a helper that sets the company's safety form before anyone signs in, so that the app loads
 * the changed form. They then reopen it from the job's menu, or correct its answers from outside
 * the browser as the office would. Tests that reload or cut the network first wait until the
 * device has kept what they rely on.
 */
import type { Page } from '@playwright/test';
import type { AgendaEntry, FormComponent } from '../../server/fieldwork/records.ts';
import type { Company } from '../company.ts';
import { keptOnDevice, keysWith } from '../device.ts';
import { drawOn } from '../estimates/signature.ts';
import {
  answer,
  expect,
  expectSignedIn,
  offlineNote,
  settled,
  signIn,
  submitSignIn,
  test,
} from '../fixtures.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { addressOf, todaysJobs } from './jobs.ts';

const title = (page: Page) => page.locator('form-fill h1');
/**
 * The exact name keeps out buttons whose names merely contain "Send", since a locator that matches
 * two buttons fails on click.
 */
const send = (page: Page) => page.getByRole('button', { name: 'Send', exact: true });
const closeForm = (page: Page) => page.locator('#formClose').click();

/** Opens the safety form that was sent. The job's menu has it once the server has told the job's page of it. */
async function editSafetyForm(page: Page): Promise<void> {
  const menu = page.getByRole('dialog', { name: 'Menu' });
  const entry = menu.getByText('Edit Pre-Job Safety form');
  // One try: opens the menu, looks, and closes it again if the entry is missing. On success the
  // menu stays open, because the click after the poll needs it.
  const isListed = async () => {
    await page.locator('#jobMenu').click();
    await expect(menu).toBeVisible();
    if (await entry.isVisible()) return true;
    await page.keyboard.press('Escape');
    // The next try clicks the menu button again, so it has to start from a closed menu.
    await expect(menu).toHaveCount(0);
    return false;
  };
  // isVisible looks once and doesn't wait, so the waiting is done here, by opening the menu anew
  // each time.
  await expect.poll(isListed).toBe(true);
  await entry.click();
}

/** Collects what the form service is sent from now on. */
function submissionsOf(page: Page): string[] {
  // The caller gets this very array, and the listener goes on filling it. To start counting
  // afresh, set its length to 0; a new array would stay empty.
  const sent: string[] = [];
  page.on('request', (request) => {
    // The pattern ends at "submission", so a change of a sent form, which goes to an address with
    // an id behind it, isn't counted. A request without a body counts as an empty text.
    if (request.method() === 'POST' && /\/forms\/form\/\w+\/submission$/.test(request.url()))
      sent.push(request.postData() ?? '');
  });
  return sent;
}

test('what is owed at the start comes in a row, and nothing typed is lost', async ({ page }) => {
  const sent = submissionsOf(page);
  await signIn(page, 'lea.martin');
  await expect(title(page)).toHaveText('Emergency contact');
  await page.getByLabel('Whom shall we call?').fill('Ada');
  // the cursor follows the mask at once, also on a phone, and with an Arabic keyboard
  await page.getByLabel('Phone').focus();
  // Six Latin digits and four Arabic ones, 0100, must together come out as (416) 555-0100. The
  // keys go to whatever has the focus, so a mask that moved the cursor would spoil the order.
  await page.keyboard.type('416555٠١٠٠');
  // The reload would lose the number if it came before the app had written it to the device.
  await expect.poll(() => keysWith(page, '555-0100')).not.toEqual([]);
  await page.reload();
  await expect(page.getByLabel('Phone')).toHaveValue('(416) 555-0100');

  // the server has changed its mind about a field
  const address = '**/forms/form/*/submission';
  // Message and path are empty, so the label in the context is all that the app can name the field
  // by.
  const details = [{ message: '', path: [], context: { label: 'Phone' } }];
  await page.route(address, (route) =>
    route.request().method() === 'POST'
      ? route.fulfill({
          ...{ status: 400, json: { message: 'No', details } },
          headers: { 'access-control-allow-origin': '*' },
        })
      : route.continue(),
  );
  await send(page).click();
  await expect(page.getByText('Form is invalid, check: Phone')).toBeVisible();
  // From here on the form service answers again, so the next sending is a real one.
  await page.unroute(address);
  // The refused sending was recorded as well. Without this the list below would hold two entries.
  sent.length = 0;

  await send(page).dblclick();
  await expect(title(page)).toHaveText('Heat and cold');
  // A list of exactly one entry: a second submission from the double click would fail here. The
  // next form's title is awaited first, so the sending is over by then.
  expect(sent).toEqual([expect.stringContaining('555-0100')]);
  await closeForm(page);
  await expect(page).toHaveURL(/dashboard$/);

  // the next start asks anew, but not for what was closed
  await page.reload();
  await expect(title(page)).toHaveText('Emergency contact');
  await expect(page.getByLabel('Whom shall we call?')).toHaveValue('');
  // Closing this one leads straight to the dashboard: "Heat and cold", which was closed before the
  // reload, doesn't come up again.
  await closeForm(page);
  await expect(page).toHaveURL(/dashboard$/);
});

test('a sent form leaves the page in its place, also where it runs from right to left', async ({
  page,
}) => {
  await signIn(page, 'lea.martin');
  await page.getByLabel('Whom shall we call?').fill('Ada');
  await page.getByLabel('Phone').fill('4165550100');
  // The direction is turned just before sending, so that the change from one form to the next runs
  // from right to left.
  await page.evaluate(() => (document.documentElement.dir = 'rtl'));
  await send(page).click();
  await expect(title(page)).toHaveText('Heat and cold');
  await closeForm(page);
  await expect(page).toHaveURL(/dashboard$/);
  // The difference is 0 when the document is as wide as the window. A form left standing beside
  // the page would make it larger.
  expect(await page.evaluate(() => document.documentElement.scrollWidth - innerWidth)).toBe(0);
});

test('a clock-in waits for its forms, and one that is left half-way clocks nobody in', async ({
  page,
  context,
}) => {
  await context.setGeolocation({ latitude: 44.35, longitude: -79.55 });
  await context.grantPermissions(['geolocation']);
  await signIn(page, 'lea.martin');
  await expect(title(page)).toHaveText('Emergency contact');
  // a second tap, as with gloves, is neither for this form nor for the next one
  await page.locator('#formClose').dblclick();
  // Had the second tap reached this form, it would be closed already and the dashboard would be
  // open.
  await expect(title(page)).toHaveText('Heat and cold');
  await settled(page);
  await closeForm(page);
  await expect(page).toHaveURL(/dashboard$/);
  await page.goto('/profile');

  const clockIn = page.getByRole('button', { name: 'Clock in' });
  await clockIn.click();
  await expect(title(page)).toHaveText('Fit for work');
  await page.getByLabel('Yes').check();
  await send(page).click();
  await expect(title(page)).toHaveText('Truck check');
  await page.goBack();
  // The button still offers to clock in, so sending the first of the two forms hasn't clocked
  // anyone in.
  await expect(clockIn).toBeEnabled();
  const owed = page.locator('#usForms .count').first();
  // Of the two forms of this clock-in, "Fit for work" is sent and "Truck check" is still owed.
  await expect(owed).toHaveText('1');

  // what was filled for this clock-in isn't asked for again
  await clockIn.click();
  await expect(title(page)).toHaveText('Truck check');
  // Without a close button, the form can't be skipped to get clocked in.
  await expect(page.locator('#formClose')).toHaveCount(0);
  await page.getByLabel('Truck').selectOption('Pickup');
  // a phone may end the app now, and the clock-in goes on all the same
  await expect.poll(() => keysWith(page, /"truck\W+pickup/i)).not.toEqual([]);
  await page.reload();
  await expect(page.getByLabel('Truck')).toHaveValue('pickup');
  await page.getByLabel('Yes').check();
  // before eight o'clock, the company asks first
  await page.addLocatorHandler(page.getByText("You're going to track time"), () =>
    answer(page, 'Yes'),
  );
  await send(page).click();
  await expect(page.getByRole('button', { name: 'Clock out' })).toBeVisible();
  await expect(page).toHaveURL(/profile$/);
  // With nothing owed the count is gone from the page altogether; it doesn't show 0.
  await expect(owed).toHaveCount(0);
});

test('a clock-in form that was left half filled is empty on the next morning', async ({
  page,
  context,
}) => {
  await context.grantPermissions(['geolocation']);
  await signIn(page, 'lea.martin');
  // Both forms of the start have to be closed before the dashboard comes. Waiting for each title
  // makes sure that the click closes the form that is meant.
  for (const name of ['Emergency contact', 'Heat and cold']) {
    await expect(title(page)).toHaveText(name);
    await closeForm(page);
  }
  await expect(page).toHaveURL(/dashboard$/);
  await page.goto('/profile');
  await page.getByRole('button', { name: 'Clock in' }).click();
  const isUnwell = page.getByLabel('No', { exact: true });
  await isUnwell.check();
  await page.getByLabel('What is wrong?').fill('Tired');
  await expect.poll(() => keysWith(page, 'Tired')).not.toEqual([]);
  await page.reload();
  // On the same day the answer survives a reload. Only with this check does the empty form further
  // down show that the new day made the difference.
  await expect(isUnwell).toBeChecked();

  // Moves the date in the browser by 24 hours, while the server keeps its own time. The reload
  // lets the app start with the new date.
  await page.clock.setSystemTime(Date.now() + 24 * 3600_000);
  await page.reload();
  await expect(title(page)).toHaveText('Fit for work');
  await expect(isUnwell).toBeVisible();
  await expect(isUnwell).not.toBeChecked();
});

test('a form that was left half filled says so on another day', async ({ page }) => {
  await signIn(page, 'diego.ramos');
  await page.goto('/forms');
  await page.getByText('Equipment handover').click();
  const equipment = page.getByLabel('Equipment');
  await equipment.fill('Chipper');
  await expect.poll(() => keysWith(page, 'Chipper')).not.toEqual([]);
  const notice = page.getByText('What you had entered is here again');
  await page.reload();
  await expect(equipment).toHaveValue('Chipper');
  // On the same day the entry comes back without a word; the notice is for a later day.
  await expect(notice).toBeHidden();

  await page.clock.setSystemTime(Date.now() + 24 * 3600_000);
  await page.reload();
  // Unlike a clock-in form, which starts empty on the next day, this one keeps its entry and tells
  // the user so.
  await expect(equipment).toHaveValue('Chipper');
  await expect(notice).toBeVisible();
  await page.getByRole('button', { name: 'Start over' }).click();
  // Starting over throws the entry away, so the app asks first.
  await page.getByRole('button', { name: 'Yes', exact: true }).click();
  await expect(equipment).toHaveValue('');
  await expect(notice).toBeHidden();
});

test('a job that is started and ended without network reaches the server with both forms', async ({
  page,
  context,
  appUrl,
  server,
}) => {
  // Asks the server anew at each call, since the end of the test needs the job as it is then, with
  // its forms.
  const find = async () => (await todaysJobs(server)).find((job) => job.require_start_form)!;
  const job = await find();
  await signIn(page, 'diego.ramos');
  await page.goto(addressOf(job));
  const start = page.getByRole('button', { name: 'Start work' });
  await expect(start).toBeVisible();
  // what the job's forms ask comes at once, also while the user goes on
  const finishForm = '1134efb3cf77dace3f39660d';
  // Shift is a keystroke that types nothing. Pressed at each try, it makes the user look busy, so
  // a download that waited for a quiet moment would fail here.
  const isFormKept = async () => {
    await page.keyboard.press('Shift');
    return Object.keys(await keptOnDevice(page)).includes(`quorvin_form_${finishForm}`);
  };
  // The short interval leaves hardly a pause between the keystrokes. The network may go only after
  // this, as the finish form is opened without it.
  await expect.poll(isFormKept, { intervals: [100] }).toBe(true);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();

  await start.click();
  await expect(title(page)).toHaveText('Pre-Job Safety form');
  // scripts of the form calculate, show and check
  const measures = page.getByLabel('What makes the work safe enough?');
  // The risk is the product of the leading numbers: 4 × 2 = 8 leaves the measures hidden, and 4 ×
  // 3 = 12 further down makes them appear.
  await page.getByLabel('Likelihood').selectOption('4 Likely');
  await page.getByLabel('Severity').selectOption('2 First aid');
  await expect(page.getByLabel('Risk')).toHaveValue('8');
  await expect(measures).toBeHidden();
  await page.getByLabel('Severity').selectOption('3 Doctor');
  await expect(page.getByLabel('Risk')).toHaveValue('12');
  await send(page).click();
  // The check runs on the device, without network: the form stays open and marks two fields.
  await expect(page.getByText('Fill this in')).toHaveCount(2);
  await measures.fill('Close the road');
  await page.getByLabel('Day of the briefing').click();
  // Picks the day by flatpickr's own mark for today, so the test holds no fixed date. The "open"
  // class singles out the calendar that has just been opened.
  await page.locator('.flatpickr-calendar.open .flatpickr-day.today').click();
  await drawOn(page.locator('.signature-pad-canvas'));
  await send(page).click();

  await page.getByRole('button', { name: 'Finish work' }).click();
  await expect(title(page)).toHaveText('Job Finish form');
  await page.getByLabel('All tools and ropes are back').check();
  await page.getByLabel('No', { exact: true }).check();
  await send(page).click();
  await expect(page).toHaveURL(/summary$/);
  // The server hasn't heard of the ending yet, but the device has: the finish form of this job
  // leads away to the dashboard.
  await page.goto(`/form/finish/${job.id}/${job.client_id}`);
  await expect(page).toHaveURL(/dashboard$/);

  await goOnline(context);
  // What has waited is sent after the network is back, without another click, hence the long
  // timeout. The names are sorted because the order in which the forms are listed doesn't matter.
  await expect
    .poll(async () => Object.keys((await find()).forms).sort(), { timeout: 60_000 })
    .toEqual(['finish', 'safety']);
});

test('a colleague can be chosen without network in a job’s form that was never opened on this phone', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  // A select that takes its options from an address: the answer is the colleague's id, the text
  // shown is the first name. Keeping the form alone isn't enough offline, the list has to be on
  // the device too. As the field is required, the form can't be sent without a choice.
  const briefedBy: FormComponent = {
    ...{
      type: 'select',
      key: 'by',
      label: 'Briefed by',
      input: true,
      validate: { required: true },
    },
    ...{ dataSrc: 'url', selectValues: 'data', valueProperty: 'id' },
    template: '<span>{{ item.firstname }}</span>',
    data: { url: '{{ form.properties.baseUrl }}app/users' },
  };
  // Answers for whichever form is asked for. The pattern ends after the id, so submissions aren't
  // caught. It is set before the sign-in, because the app loads a job's forms ahead of their use.
  await page.route(/\/forms\/form\/\w+$/, async (route) => {
    const json = { _id: 'own', title: 'Safety', components: [briefedBy] };
    await route.fulfill({ headers: { 'access-control-allow-origin': '*' }, json });
  });
  const job = (await todaysJobs(company)).find((job) => job.require_start_form)!;
  await signIn(page, 'diego.ramos');
  await page.goto(addressOf(job));
  const start = page.getByRole('button', { name: 'Start work' });
  await expect(start).toBeVisible();
  const isListKept = async () =>
    Object.keys(await keptOnDevice(page)).includes('quorvin_form_list /users');
  // The list of users has its own key on the device. Going offline before it is there would leave
  // the select without options.
  await expect.poll(isListKept).toBe(true);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await start.click();
  await page.getByLabel('Briefed by').selectOption('Nia');
  await send(page).click();
  await expect(page.getByRole('button', { name: 'Finish work' })).toBeVisible();
});

test('a form that is refused holds nobody, and one that may be left out ends no job', async ({
  page,
  company,
}) => {
  const job = (await todaysJobs(company)).find((job) => job.require_start_form)!;
  await signIn(page, 'diego.ramos');
  await page.goto(addressOf(job));
  const start = page.getByRole('button', { name: 'Start work' });
  await start.click();
  const likelihood = page.getByLabel('Likelihood');
  await likelihood.selectOption('1 Rare');
  await page.getByLabel('Severity').selectOption('1 Scratch');
  await drawOn(page.locator('.signature-pad-canvas'));
  // As long as nothing is refused, the form can't be closed. After the refusal below it can, so
  // that nobody is stuck in it.
  await expect(page.locator('#formClose')).toHaveCount(0);
  const json = { status: false, message: 'Only the leader of the crew can do this' };
  // Only the start of the job is refused here; the address of the form service isn't touched.
  await page.route('**/jobs/start/*', (route) => route.fulfill({ status: 403, json }));
  await send(page).click();
  await expect(page.getByText(json.message)).toBeVisible();
  await expect(page.locator('#formClose')).toBeVisible();

  await page.reload();
  await expect(page).toHaveURL(addressOf(job));
  await start.click();
  // The answers outlast the reload, and so does the refusal: the next line finds the close button
  // at once.
  await expect(likelihood).not.toHaveValue('');
  await expect(page.locator('#formClose')).toBeVisible();
  await page.unroute('**/jobs/start/*');
  await send(page).click();

  await page.getByRole('button', { name: 'Finish work' }).click();
  await expect(title(page)).toHaveText('Job Finish form');
  // The finish form can be closed from the beginning, without a refusal. Saving then happens on
  // the page behind it.
  await closeForm(page);
  await page.getByRole('button', { name: 'Save' }).click();
  await expect.poll(async () => (await todaysJobs(company))[2]!.event_state).toBe(3);
});

/** Starts a job whose safety form has text fields of these names. */
async function openSafetyForm(
  page: Page,
  company: Company,
  fields: (string | FormComponent)[],
): Promise<AgendaEntry> {
  // A plain name becomes a text field labelled with its key: 'place' gives the label "place", so
  // getByLabel finds it by that name. A component is spread last, so its own label or type wins
  // over these defaults.
  const components = fields.map((field) => {
    const known = typeof field === 'string' ? { type: 'textfield', key: field } : field;
    return { label: known.key, input: true, ...known };
  });
  // Comes before the sign-in, so that the app can't have kept an earlier form.
  await company.setForm('Job site safety', components);
  // Only a job that requires a start form opens one on "Start work". The job is returned as it was
  // before the start; for its later state, look it up again by id.
  const job = (await todaysJobs(company)).find((job) => job.require_start_form)!;
  await signIn(page, 'diego.ramos');
  await page.goto(addressOf(job));
  await page.getByRole('button', { name: 'Start work' }).click();
  return job;
}

test('a form that the company changes while a crew fills it shows the new question, and one that it drops holds nobody', async ({
  page,
  company,
}) => {
  const job = await openSafetyForm(page, company, ['place']);
  await page.getByLabel('place').fill('School Street');
  const text = { type: 'textfield', input: true, validate: { required: true } };
  await company.setForm('Job site safety', [
    { ...text, key: 'place', label: 'place' },
    { ...text, key: 'exit', label: 'exit' },
  ]);
  // The form on the page lacks the required "exit", so this sending doesn't go through. The form
  // stays open with the new question, and "place" keeps its answer because its key is the same.
  await send(page).click();
  await page.getByLabel('exit').fill('Gate');
  await expect(page.getByLabel('place')).toHaveValue('School Street');

  // Without components, the company has no such form any more.
  await company.setForm('Job site safety');
  await send(page).click();
  await expect(page.getByText('There is no such form')).toBeVisible();
  await settled(page); // the app looks which form the job has now
  await closeForm(page);
  await page.getByRole('button', { name: 'Start work' }).click();
  await expect(page.getByRole('button', { name: 'Finish work' })).toBeVisible();
  // Looks for the id, which holds even if the job no longer asks for a form.
  const find = async () => (await todaysJobs(company)).find(({ id }) => id === job.id)!;
  await expect.poll(async () => (await find()).event_state).toBe(2);
});

test('a sent safety form can be changed after the company has chosen another one', async ({
  page,
  company,
}) => {
  const job = await openSafetyForm(page, company, ['place']);
  await page.getByLabel('place').fill('School Street');
  await send(page).click();
  await expect(page.getByRole('button', { name: 'Finish work' })).toBeVisible();
  // Passes on the real agenda with one change: the safety form gets the id of the finish form, as
  // if the company had chosen another. This relies on the order in the reply, safety first and
  // finish second.
  await page.route(/\/jobs\/agenda\//, async (route) => {
    const { pathname } = new URL(route.request().url());
    const response = await route.fetch({ url: `http://127.0.0.1:${company.port}${pathname}` });
    const json = await response.json();
    const [safety, finish] = json.data.jobs.events[0].formsConfig.event;
    safety.form_id = finish.form_id;
    await route.fulfill({ response, json });
  });
  // Waiting starts before the page is opened, so the reply can't slip by. The job is opened only
  // after it, when the app has been given the changed agenda.
  const agenda = page.waitForResponse(/\/jobs\/agenda\//);
  await page.goto('/fieldworker/agenda');
  await agenda;
  await page.goto(addressOf(job));
  await editSafetyForm(page);
  // The field "place" belongs to the form that was sent, so the app opened that one and not the
  // form the agenda now names.
  await expect(page.getByLabel('place')).toHaveValue('School Street');
});

test('a crew that gives up a refused safety form fills it anew, and its job begins', async ({
  page,
  context,
  appUrl,
  company,
}) => {
  const job = await openSafetyForm(page, company, ['place']);
  await page.getByLabel('place').fill('School Street');
  await goOffline(context, appUrl);
  await send(page).click();
  await expect(page.getByRole('button', { name: 'Finish work' })).toBeVisible();
  const exit = { type: 'textfield', key: 'exit', label: 'exit', input: true };
  // Changed while the sent form still waits on the phone: it has no "exit", so the server refuses
  // it once the network is back. After goOnline this would come too late.
  await company.setForm('Job site safety', [{ ...exit, validate: { required: true } }]);
  await goOnline(context);
  const waiting = page.locator('#usWaiting');
  await expect(waiting).toHaveText('Not saved 1', { timeout: 60_000 });
  await waiting.click();
  // The first button only begins with "Delete"; the second, with the exact name, confirms.
  await page.getByRole('button', { name: /^Delete/ }).click();
  await page.getByRole('button', { name: 'Delete', exact: true }).click();

  // With the refused form deleted, the job can be started again, and this time the form has the
  // new question.
  await page.getByRole('button', { name: 'Start work' }).click();
  await page.getByLabel('exit').fill('Gate');
  await send(page).click();
  await expect(page.getByRole('button', { name: 'Finish work' })).toBeVisible();
  const find = async () => (await todaysJobs(company)).find(({ id }) => id === job.id)!;
  await expect.poll(async () => (await find()).forms.safety).toBeTruthy();
});

/** Sends the form that is open. Returns what the office then uses to read its answers, and to correct some. */
async function sendForOffice(page: Page, company: Company) {
  // Set up before the click, or a quick reply could be missed. The ending leaves out requests to a
  // single submission, which have an id behind it.
  const sending = page.waitForResponse(
    (reply) => reply.request().method() === 'POST' && reply.url().endsWith('/submission'),
  );
  await send(page).click();
  const sent = await sending;
  // The reply to the sending holds the new id; added to the address, it names this one submission.
  const path = `${new URL(sent.url()).pathname}/${(await sent.json())._id}`;
  // Uses the token of the page's own request, so the calls count as those of the signed-in user.
  const headers = {
    'x-jwt-token': sent.request().headers()['x-jwt-token']!,
    'content-type': 'application/json',
  };
  // Reads when called without arguments. In both cases only the answers are returned, not the
  // submission around them.
  const ask = async (init: RequestInit = {}) => {
    const reply = await fetch(`http://127.0.0.1:${company.port}${path}`, { headers, ...init });
    return (await reply.json()).data;
  };
  // Writes all answers back, so it reads the current ones first. The merge goes one level deep: a
  // survey is replaced as a whole, and the caller has to pass its unchanged questions too.
  const correct = async (answers: object) =>
    ask({ method: 'PUT', body: JSON.stringify({ data: { ...(await ask()), ...answers } }) });
  return { ask, correct };
}

test('a safety form that has waited replaces the one from the other phone only if the leader wants that', async ({
  page,
  context,
  browser,
  appUrl,
  company,
}) => {
  const job = await openSafetyForm(page, company, ['place']);
  await page.getByLabel('place').fill('Back yard');
  await goOffline(context, appUrl);
  await send(page).click();
  await expect(page.getByRole('button', { name: 'Finish work' })).toBeVisible();

  // A new context shares no storage or sign-in with the first, so it behaves like a second phone,
  // and this one has network.
  const other = await (await browser.newContext()).newPage();
  await signIn(other, 'diego.ramos');
  await other.goto(addressOf(job));
  await other.getByRole('button', { name: 'Start work' }).click();
  await other.getByLabel('place').fill('School Street');
  await send(other).click();
  await expect(other.getByRole('button', { name: 'Finish work' })).toBeVisible();
  // Undefined until the server has a safety form for the job, which is what the first poll waits
  // out.
  const sent = async () =>
    (await todaysJobs(company)).find(({ id }) => id === job.id)!.forms.safety?.submission_id;
  await expect.poll(sent).toBeTruthy();
  const first = await sent();

  await goOnline(context);
  const waiting = page.locator('#usWaiting');
  await expect(waiting).toHaveText('Not saved 1', { timeout: 60_000 });
  // Checked only after "Not saved" is shown, when the sending has been tried: the other phone's
  // form is still in place.
  expect(await sent()).toBe(first);
  await waiting.click();
  await expect(page.getByText('Edit and send this one to replace it')).toBeVisible();
  await page.getByRole('button', { name: /^Edit/ }).click();
  await expect(page.getByLabel('place')).toHaveValue('Back yard');
  await send(page).click();
  // Replacing gives the job another submission, so a changed id is the sign that it has happened.
  await expect.poll(sent).not.toBe(first);
  await expect(waiting).toBeHidden();
});

test('a change of a sent form keeps what the office corrects before it, and while it is open', async ({
  page,
  company,
}) => {
  const option = (value: string) => ({ value, label: value });
  // Both questions start as "good", so each "bad" at the end comes from one side only: "saddle"
  // from the crew, "rope" from the office.
  const climb = { rope: 'good', saddle: 'good' };
  const questions = Object.keys(climb).map(option);
  const survey = { questions, values: ['good', 'bad'].map(option), defaultValue: climb };
  const job = await openSafetyForm(page, company, [
    ...['Road', 'Hospital', 'Wind'],
    { type: 'survey', key: 'climb', ...survey },
  ]);
  const { ask, correct } = await sendForOffice(page, company);

  await editSafetyForm(page);
  await page.getByLabel('saddle: bad').check();
  await page.getByLabel('Road').fill('Closed');
  // The change must be on the device before the form is closed, as it is expected back when the
  // form is opened again.
  await expect.poll(() => keysWith(page, 'Closed')).not.toEqual([]);
  await closeForm(page);
  await correct({ Hospital: 'Ayr', climb: { ...climb, rope: 'bad' } });
  await editSafetyForm(page);
  await expect(page.getByLabel('Road')).toHaveValue('Closed');
  await expect(page.getByLabel('Hospital')).toHaveValue('Ayr');
  // This correction comes while the crew has the form open, so the page doesn't show it; sending
  // must not overwrite it with the old empty answer.
  await correct({ Wind: 'Strong' });
  await send(page).click();
  await expect(page).toHaveURL(addressOf(job));
  // The survey is merged question by question. Taking either side's whole answer would lose one
  // "bad".
  expect(await ask()).toMatchObject({
    ...{ Road: 'Closed', Hospital: 'Ayr', Wind: 'Strong' },
    climb: { rope: 'bad', saddle: 'bad' },
  });
});

test('a total in a sent form counts what the crew and the office have changed at the same time', async ({
  page,
  company,
}) => {
  // The field shows only at a cost of exactly 4, a sum that neither side gets alone: the office
  // has 3 × 1 = 3, the crew 4 × 5 = 20.
  const hidden = { type: 'textfield', customConditional: 'show = data.cost === 4;' };
  const job = await openSafetyForm(page, company, [
    { type: 'number', key: 'trees' },
    { type: 'number', key: 'price' },
    { type: 'number', key: 'cost', calculateValue: 'value = data.trees * data.price;' },
    { ...hidden, key: 'reason', validate: { required: true } },
  ]);
  await page.getByLabel('trees').fill('3');
  await page.getByLabel('price').fill('5');
  const { ask, correct } = await sendForOffice(page, company);
  await expect(page).toHaveURL(addressOf(job));
  await editSafetyForm(page);
  await expect(page.getByLabel('cost')).toHaveValue('15');
  await correct({ price: 1, cost: 3 });
  await page.getByLabel('trees').fill('4');
  // Sending brings both changes together, 4 × 1 = 4. That makes the required reason appear, so the
  // form stays open and has to be sent a second time.
  await send(page).click();
  await expect(page.getByLabel('cost')).toHaveValue('4');
  await page.getByLabel('reason').fill('Stumps only');
  await send(page).click();
  await expect(page).toHaveURL(addressOf(job));
  expect(await ask()).toMatchObject({ trees: 4, price: 1, cost: 4, reason: 'Stumps only' });
});

test('a sent form can be changed again while its first change still waits', async ({
  page,
  company,
}) => {
  const job = await openSafetyForm(page, company, ['Road', 'Hospital']);
  await send(page).click();

  // photos take long on a weak line, on which the form itself still loads
  const submission = /\/submission\/\w+$/;
  // Stops only changes, which are sent with PUT. Loading the form passes, and the first sending
  // goes to an address without an id.
  await page.route(submission, (route) =>
    route.request().method() === 'PUT' ? route.abort() : route.continue(),
  );
  const change = async (name: string, text: string) => {
    await editSafetyForm(page);
    await page.getByLabel(name).fill(text);
    await send(page).click();
    await expect(page).toHaveURL(addressOf(job));
  };
  // The form closes and leads back to the job although its PUT was cut off; the change waits on
  // the device.
  await change('Road', 'Closed');
  await expect(page.getByText('Waiting to be sent')).toBeVisible();
  await change('Hospital', 'Bracebridge');
  // A request that is cut off has no response, so this catches the first change that gets through.
  // It has to be set up before the way is free.
  const taken = page.waitForResponse((response) => response.request().method() === 'PUT');
  await page.unroute(submission);
  const sent = (await taken).request().postDataJSON();
  // One request carries both texts: the second change was built on the waiting first one, not on
  // the older answers of the server.
  expect(sent.data).toMatchObject({ Road: 'Closed', Hospital: 'Bracebridge' });
});

test('a new estimate has its form, and the way goes on from there', async ({ page, company }) => {
  await page.goto('/');
  await submitSignIn(page, 'sana.okafor');
  const passcode = page.getByLabel('Verification passcode');
  await expect(passcode).toBeFocused();
  // Takes the first word of six characters from the latest mail. The passcode field is awaited
  // before, so the mail is looked up only after the sign-in was submitted.
  await passcode.fill(/\b\w{6}\b/.exec((await company.lastMail())!.text)![0]);
  await page.getByRole('button', { name: 'Sign in' }).click();
  await expectSignedIn(page);
  await page.goto('/estimator/estimate/create?type=estimate&client_id=10036&lead_id=20068');
  await page.getByRole('button', { name: 'Bundle', exact: true }).click();
  await page.getByRole('dialog').getByText('Bed clean-up', { exact: true }).click();
  await expect(page.locator('#bundleQuantity0')).toBeVisible();
  await page.locator('#estimateSubmit').click();
  // Creating the estimate may take long, hence the longer timeout before its form comes up.
  await expect(title(page)).toHaveText('After the visit', { timeout: 45_000 });
  await page.getByLabel('Remark').fill('Call again in May');
  await send(page).click();
  // Only after the form is sent does the page report the new estimate and offer the way on.
  await expect(page.locator('estimate-navigate strong')).toContainText('is created');
});
